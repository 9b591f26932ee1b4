// A new HP-41, and HP-41s in files of other programs, from the File menu.
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QAction>
#include <QComboBox>
#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QTest>
#include <QTimer>

#include "bridge/modules.h"
#include "face_widget.h"
#include "inspection/own_hp41.h"
#include "main_window.h"
#include "settings.h"
#include "tools/program_memory_window.h"

namespace {

// Gives each test a main window with an HP-41 in it, without settings or saved states from the
// test before, which could otherwise bring back registers or modules.
struct Hp41Files : testing::Test {
    void SetUp() override {
        qdq::settings().clear();
        for (const auto kind : {qdq::StateFiles::Recovery, qdq::StateFiles::Saved})
            QDir(qdq::StateFiles::folder(kind)).removeRecursively();
        window.emplace(folder);
        window->show();
        ASSERT_TRUE(window->openDocument(folder + "41c/41c.kml"));
        run();
        // No programs yet.
        constexpr int data = 0xFA, end = data - 1;
        // The shift comes before the "|", so 0xFA and 0xF9 are packed into 0xFA0F9. The next write
        // fills the register 0xF9 that the low digits point to.
        sim_write_ram(sim(), register_c, data << 12 | end);
        sim_write_ram(sim(), end, 0xC0002D);
    }
    void run() {
        for (int i = 0; i < 30; ++i) window->findChild<qdq::FaceWidget*>()->step(0.016);
    }
    sim_handle& sim() { return *window->app()->machine.sim; }
    // A register that cannot be read counts as 0.
    uint64_t x() { return sim_read_ram(sim(), register_x).value_or(0); }
    // Answers the file dialog of a menu entry without touching its controls. This works for
    // entries whose dialog does not block trigger(); pick() below is for those that do.
    void choose(const QString& entry, const QString& path) {
        window->action(entry)->trigger();
        auto* dialog = window->findChild<QFileDialog*>();
        ASSERT_TRUE(dialog) << qPrintable(entry);
        // value(0) is an empty string if nothing is selected, so a dialog for opening proposes
        // nothing.
        const bool proposes = dialog->selectedFiles().value(0).contains("/41c.");
        EXPECT_EQ(proposes, dialog->acceptMode() == QFileDialog::AcceptSave) << qPrintable(entry);
        // The desktop's own would write over a file whose ending was not typed.
        EXPECT_EQ(proposes, dialog->testOption(QFileDialog::DontUseNativeDialog));
        // The signal is sent directly, which leaves the dialog open. It must be deleted, or the
        // next choose() could find it instead of its own.
        emit dialog->fileSelected(path);
        delete dialog;
    }
    // Takes the message away as it reads it, so that a later call cannot return an old one.
    // Without a box the answer is empty.
    QString said() {
        QTest::qWait(10);
        auto* box = window->findChild<QMessageBox*>();
        const QString text = box ? box->text() : QString();
        delete box;
        return text;
    }

    // The order matters: the folder is taken from this member, and the window, declared last, is
    // destroyed before the files it uses.
    OwnHp41 own;  // its folder is the catalog
    QString folder = QString::fromStdString(own.mini.root);
    std::optional<qdq::MainWindow> window;
};

}  // namespace

TEST_F(Hp41Files, GoOutAndComeBack) {
    for (const QString& kind : {QString("V41 Configuration"), QString("HP-41 DM41 Dump")}) {
        const QString file = folder + (kind.startsWith("V41") ? "mine.lod" : "mine.d41");
        sim_write_ram(sim(), register_x, 0x42);
        choose("Export " + kind + "...", file);
        EXPECT_EQ(said(), "");
        // Cleared in between, so that 0x42 can come back from nowhere but the file.
        sim_write_ram(sim(), register_x, 0);
        choose("Import " + kind + "...", file);
        EXPECT_EQ(x(), 0x42u) << qPrintable(kind);
        const QString told = said();
        EXPECT_TRUE(told.isEmpty() || told.startsWith("Dump imported.")) << qPrintable(told);
    }
    sim_write_ram(sim(), register_x, 7);
    QMenu* recent = window->action("Recent Calculators")->menu();
    // The dump was imported after it, yet the configuration is on top.
    ASSERT_EQ(recent->actions()[0]->text(), "mine.lod");
    recent->actions()[0]->trigger();
    EXPECT_EQ(x(), 0x42u) << "it is imported again";
}

TEST_F(Hp41Files, OfOtherKindsLeaveTheCalculatorAlone) {
    // One file names a model that the catalog lacks, the other has nothing after its first line.
    // Both must be refused before the calculator changes, so X keeps its 0x42.
    own.mini.write("other.lod", "$MODULE NUT-CX\n");
    own.mini.write("other.d41", "DM41\n");
    sim_write_ram(sim(), register_x, 0x42);
    choose("Import V41 Configuration...", folder + "other.lod");
    EXPECT_TRUE(said().contains("There is no HP-41CX among the calculators."));
    choose("Import HP-41 DM41 Dump...", folder + "other.d41");
    EXPECT_TRUE(said().startsWith("Cannot import dump."));
    EXPECT_EQ(x(), 0x42u);
}

TEST_F(Hp41Files, AreNotNeededForANewSession) {
    for (const auto button : {QMessageBox::Cancel, QMessageBox::NoButton, QMessageBox::No}) {
        sim_write_ram(sim(), register_x, 0x42);
        window->action("New HP-41 Session...")->trigger();
        auto* box = window->findChild<QMessageBox*>();
        ASSERT_TRUE(box);
        // NoButton is 0 and therefore closes the box without an answer, which has to count as
        // Cancel. The cast to void gives both branches the same type.
        button ? box->button(button)->click() : void(box->close());
        QTest::qWait(10);
        run();
        // One comparison for both outcomes: X is still 0x42 after Cancel or closing, and is
        // something else after No.
        EXPECT_EQ(x() == 0x42u, button != QMessageBox::No);
    }
}

TEST_F(Hp41Files, BringBackWhatTheirModulesOffer) {
    written_module printer;
    printer.hardware = hardware_printer;
    std::string error;
    ASSERT_TRUE(
        qdq_module_install(window->app(), own.module("printer.mod", printer.with("1F")), 1, error))
        << error;
    sim_write_ram(sim(), register_x, 0x42);
    // Opening the same calculator again has to bring back its registers and also the module, whose
    // printer hardware makes the menu entry visible.
    ASSERT_TRUE(window->openDocument(folder + "41c/41c.kml"));
    EXPECT_EQ(x(), 0x42u);
    EXPECT_TRUE(window->action("82143A Printer UDP...")->isVisible());
}

// The card that is read is the program of the one that was written.
TEST_F(Hp41Files, AreCardsOfItsPrograms) {
    // The length is given because the bytes contain zeros; without it the string would end after
    // the first byte.
    own.mini.write("area.raw", std::string("\xC0\0\xF5\0AREAQ\xC0\0\x0D", 12));
    // The dialog runs its own event loop inside trigger(), so it has to be answered by a timer
    // started beforehand. The timer tries again every 20 ms until a file dialog is the active
    // modal window. If the entry shows a message instead, nothing is filled in and said() returns
    // its text.
    const auto pick = [&](const char* entry, const QString& file) {
        QTimer answer;
        QObject::connect(&answer, &QTimer::timeout, [&] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            if (!dialog) return;
            dialog->findChild<QLineEdit*>()->setText(file);
            // Called by name, since accept() is protected in QFileDialog.
            QMetaObject::invokeMethod(dialog, "accept");
        });
        answer.start(20);
        window->action(entry)->trigger();
        return said();
    };
    window->action("Program Memory...")->trigger();
    // Kept through the reads below: the open window has to follow the memory by itself.
    const auto* shown =
        window->findChild<qdq::ProgramMemoryWindow*>()->findChildren<QComboBox*>()[0];
    EXPECT_EQ(pick("Write Card...", ""), "There are no programs in memory to write to a card.");
    EXPECT_EQ(pick("Read Card...", folder + "area.raw"), "Program card read into program memory.");
    EXPECT_TRUE(shown->currentText().startsWith("AREA")) << qPrintable(shown->currentText());
    // The "5" after the dot is no ending to be kept in place of the real one: the file becomes
    // "again 1.5.raw".
    EXPECT_EQ(pick("Write Card...", folder + "again 1.5"), "Program written to a card dump.");
    ASSERT_TRUE(QFileInfo::exists(folder + "again 1.5.raw"));
    EXPECT_EQ(pick("Read Card...", folder + "again 1.5.raw"),
              "Program card read into program memory.");
    // Reading the copy has put a second program beside the first, so there is no longer an obvious
    // one to write.
    EXPECT_TRUE(pick("Write Card...", "").startsWith("Several programs: choose one"));
    EXPECT_TRUE(window->action("Card Library...")->isVisible());
}
