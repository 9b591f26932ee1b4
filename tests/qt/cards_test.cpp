// Magnetic cards by the menus alone, on calculators that read and write them.
#include <gtest/gtest.h>

#include <QAction>
#include <QApplication>
#include <QCheckBox>
#include <QDir>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QTreeView>

#include "bridge/cards.h"
#include "bridge/program_editor.h"
#include "card_catalog.h"
#include "core/app.h"
#include "core/calculator.h"
#include "engine/memory.h"
#include "face_widget.h"
#include "main_window.h"
#include "settings.h"
#include "state_files.h"
#include "tools/card_library_window.h"

namespace {

// Drives a main window through its menu entries, once for each model at the end of the file. The
// tests look at the drawn face, at the files written and at the states put aside, and less often
// at the bridge.
class CardMenus : public testing::TestWithParam<const char*> {
protected:
    void SetUp() override {
        // Settings outlive a window, so they are cleared before the window is made and can read
        // them.
        qdq::settings().clear();
        const QString folder = CARD_CALCULATORS;
        window.emplace(folder);
        window->show();
        ASSERT_TRUE(window->openDocument(folder + GetParam() + "/" + GetParam() + ".kml"));
        face = window->findChild<qdq::FaceWidget*>();
        pass();
    }
    // Lets half a second of calculator time go by, ten steps of 0.05 s, so that the simulation
    // takes up a change before anything is looked at.
    void pass() const {
        for (int i = 0; i < 10; ++i) face->step(0.05);
    }
    // What the user does with the dialog that the entry opens.
    void choose(const char* name, std::function<void(QWidget&)> use = {}) {
        // trigger() may not return while a dialog runs its own event loop, so the dialog has to be
        // answered from a timer. The first tick that finds one hands it to use. A dialog found
        // after that, or without a use, is a failure, and it is closed so that trigger() can
        // return.
        QAction* entry = window->action(name);
        ASSERT_TRUE(entry && entry->isVisible()) << name;
        bool asked = false;
        QTimer answer;
        QObject::connect(&answer, &QTimer::timeout, [&] {
            QWidget* dialog = QApplication::activeModalWidget();
            if (!dialog) return;
            if (use && !asked) {
                asked = true;
                return use(*dialog);
            }
            // A message box says most in its text; other dialogs are named by their title.
            const auto* box = qobject_cast<QMessageBox*>(dialog);
            ADD_FAILURE() << name << ": "
                          << (box ? box->text() : dialog->windowTitle()).toStdString();
            dialog->close();
        });
        // It must run before the entry is triggered, or nothing would answer a dialog that blocks.
        answer.start(20);
        entry->trigger();
        // Fails too if a dialog was expected and none came.
        EXPECT_EQ(asked, bool(use)) << name;
        pass();
    }
    static void press(QWidget& dialog, QMessageBox::StandardButton button) {
        // The cast is unchecked: the caller must know that the dialog is a message box and that it
        // has this button.
        static_cast<QMessageBox&>(dialog).button(button)->click();
    }
    static void pick(QWidget& dialog, const QString& path) {
        dialog.findChild<QLineEdit*>()->setText(path);
        // Called by name because QFileDialog makes its accept() protected. The label dialog is
        // accepted in the same way.
        QMetaObject::invokeMethod(&dialog, "accept");
    }
    QImage picture() const { return face->grab().toImage(); }
    // What the calculator was before something else took its place.
    qsizetype oldStates() const {
        const QDir states(qdq::StateFiles::folder(qdq::StateFiles::Saved));
        // States put aside have two more parts in their names. The current one, such as 65.qsv,
        // does not match the pattern and is not counted.
        return states.entryList({GetParam() + QString("-*-*.qsv")}).size();
    }
    void setMode(bool program) const {
        // The switch has index 2 on the 97 and 1 on the others, and its positions are the other
        // way round on the 65: program mode is true there and false on the 67 and 97.
        const bool hp65 = GetParam() == std::string("65");
        sim_set_switch(*face->app()->machine.sim, GetParam() == std::string("97") ? 2 : 1,
                       program == hp65);
        pass();
    }

    // Declared before the window, so the folder is removed after the window is gone.
    QTemporaryDir files;
    std::optional<qdq::MainWindow> window;
    // Belongs to the window and is valid only as long as the window keeps it.
    qdq::FaceWidget* face = nullptr;
};

TEST_P(CardMenus, WriteLetterSaveAndReadACard) {
    const auto insert = [&](const QString& path) {
        // The path comes without an ending. The file must exist under the ending of the model,
        // .prog for the 65 and .xml for the others, before the dialog is asked to open it.
        const QString file = path + (qdq_is_hp65(face->app()) ? ".prog" : ".xml");
        ASSERT_TRUE(QFileInfo::exists(file)) << qPrintable(file);
        choose("Insert Card...", [&](QWidget& dialog) { pick(dialog, file); });
    };
    // The whole round is made in a tall and in a square window, since the pictures depend on the
    // size.
    for (const QSize size : {QSize(420, 800), QSize(900, 900)}) {
        window->resize(size);
        // The dot is there on purpose: 420.5 must become 420.5.xml or 420.5.prog, and .5 must not
        // be taken for an ending.
        const QString path = files.filePath(QString("%1.5").arg(size.width()));
        setMode(true);
        // Taken in program mode. Later pictures are compared with it for equality, so they have to
        // be taken in the same mode and at the same size.
        const QImage empty = picture();
        choose("Insert Blank Card");
        const QImage blank = picture();
        EXPECT_NE(blank, empty);
        choose("Write to Card", [](QWidget& box) { press(box, QMessageBox::Discard); });
        choose("Label Card...", [](QWidget& dialog) {
            dialog.findChild<QLineEdit*>()->setText("Title");
            // The second of the text fields is the one that comes back as labels[1] below.
            dialog.findChildren<QPlainTextEdit*>()[1]->setPlainText("two\nlines");
            QMetaObject::invokeMethod(&dialog, "accept");
        });
        const QImage lettered = picture();
        EXPECT_NE(lettered, blank);
        setMode(false);
        choose("Write to Card");  // says that it cannot, and asks nothing
        setMode(true);
        // It is in no file yet.
        choose("Remove Card", [](QWidget& box) { press(box, QMessageBox::Cancel); });
        EXPECT_EQ(picture(), lettered);
        choose("Save Returned Card...", [&](QWidget& dialog) { pick(dialog, path); });
        // Now the card is in a file, so removing it must not ask. choose() gets no use here and
        // fails on any dialog.
        choose("Remove Card");
        EXPECT_EQ(picture(), empty);
        insert(path);
        EXPECT_EQ(picture(), lettered);
        // The card has come back from its file, so these texts show what the file kept, line break
        // included.
        const auto texts = qdq_card_texts_get(face->app());
        ASSERT_TRUE(texts);
        EXPECT_EQ(texts->title, "Title");
        EXPECT_EQ(texts->labels[1], "two\nlines");
        if (qdq_card_unsaved(face->app()))  // it was written again
            choose("Remove Card", [](QWidget& box) { press(box, QMessageBox::Discard); });
        else
            choose("Remove Card");
    }
    EXPECT_EQ(oldStates(), 0) << "it has only written on cards";
    // In program mode the insertions above replaced no program. In run mode the card is read, and
    // the state before it has to be put aside.
    setMode(false);
    insert(files.filePath("420.5"));
    window->close();
    EXPECT_GT(oldStates(), 0) << "with the program that the card replaced";
}

// Both sides have the same title. A name for both would have the second one replace the first.
TEST_P(CardMenus, OfferEachSideAFileOfItsOwn) {
    if (GetParam() == std::string("65")) return;  // its cards have one side
    setMode(true);
    for (const uint64_t kind : {3, 4}) {  // the two sides of a program
        // Shifting by 52 bits puts the kind into the fourteenth hex digit of register 0, counted
        // from the lowest: 3 gives 0x30000000000000.
        sim_write_ram(*face->app()->machine.sim, 0, kind << 52);
        choose("Insert Blank Card");
        choose("Save Returned Card...", [&](QWidget& dialog) {
            // Only the suggestion is compared. The cards are saved as 3 and 4, so the -2 does not
            // come from a card.xml that this test has written.
            EXPECT_EQ(dialog.findChild<QLineEdit*>()->text(),
                      kind == 3 ? "card.xml" : "card-2.xml");
            pick(dialog, files.filePath(QString::number(kind)));
        });
        choose("Remove Card");
    }
}

// The collection that comes with the program is there, and a card of it goes into the calculator.
TEST_P(CardMenus, OpenTheLibrary) {
    // Without a use, choose() would report a modal dialog, so this also checks that the library
    // lets the user go on with the calculator.
    choose("Card Library...");
    const auto window_of = [&]() -> QWidget* {
        for (QWidget* one : QApplication::topLevelWidgets())
            if (one->windowTitle() == "Card Library") return one;
        return nullptr;
    };
    QWidget* library = window_of();
    ASSERT_TRUE(library);
    auto* cards = library->findChild<QTreeView*>();
    auto* search = library->findChild<QLineEdit*>();
    // Tells whether the button can be pressed; a button that is not there counts as disabled.
    const auto button = [&](const char* text) {
        for (auto* one : library->findChildren<QPushButton*>())
            if (one->text() == text) return one->isEnabled();
        return false;
    };
    const auto says = [&](const QString& text) {
        const auto labels = library->findChildren<QLabel*>();
        return std::ranges::any_of(labels, [&](QLabel* one) { return one->text().contains(text); });
    };
    const bool hp65 = GetParam() == std::string("65");
    // The three cards are for the 65. The other models see them after All models is checked.
    EXPECT_EQ(cards->model()->rowCount(), hp65 ? 3 : 0);
    if (!hp65) {
        EXPECT_TRUE(says("No cards for this calculator. Choose All models to see every card."));
        library->findChild<QCheckBox*>()->click();
        EXPECT_EQ(cards->model()->rowCount(), 3);
        cards->setCurrentIndex(cards->model()->index(2, 0));
        // Unchecking empties the list and checking fills it again. The third card must be selected
        // afterwards, though there was no row to select in between.
        for (const int rows : {0, 3}) {
            library->findChild<QCheckBox*>()->click();
            EXPECT_EQ(cards->model()->rowCount(), rows);
        }
        EXPECT_EQ(cards->currentIndex().row(), 2);
    }
    // Spaces around the text, capitals and unfinished words must not matter, and both words have
    // to lead to the same single card.
    search->setText("  hp-65 CYLinder");
    ASSERT_EQ(cards->model()->rowCount(), 1);
    // The buttons follow the selection a little later, so they are waited for. A card of the 65
    // can be loaded there but has to be translated for the others.
    EXPECT_TRUE(QTest::qWaitFor([&] { return button(hp65 ? "Load card" : "Translate card"); }));
    EXPECT_TRUE(button("Show card"));
    EXPECT_TRUE(says("Key in the radius"));
    search->setText("nothing like it");
    EXPECT_TRUE(says("No cards match your search."));
    EXPECT_FALSE(button("Show card"));
    search->clear();
    // The 65 gets a program of its own first, so that loading the library card has something to
    // replace.
    const auto editor = qdq_pm_create();
    if (hp65) {
        ASSERT_TRUE(qdq_pm_open(*editor, face->app(), 0) && qdq_pm_convert(*editor, "1\n2\n+"));
        ASSERT_TRUE(qdq_pm_apply(*editor)) << qdq_pm_message(*editor);
    }
    const QImage empty = picture();
    EXPECT_TRUE(QTest::qWaitFor([&] { return button("Show card"); }));
    // On the 65 the card is loaded, on the others it is just shown above the keys. The picture
    // changes in both cases, but only the loaded card can be saved afterwards.
    for (auto* one : library->findChildren<QPushButton*>())
        if (one->text() == (hp65 ? "Load card" : "Show card")) one->click();
    EXPECT_TRUE(says(hp65 ? "Loaded FC-" : "is shown above A–E."));
    EXPECT_NE(picture(), empty);
    EXPECT_TRUE(window->action("Remove Card")->isVisible());
    EXPECT_EQ(window->action("Save Returned Card...")->isVisible(), hp65) << "only shown";
    qdq_pm_close(*editor);
    if (hp65) {
        choose("Remove Card");
        choose("Insert Blank Card");
        // The entry returns with its question still open, so the box is answered here and not by
        // choose().
        press(*window->findChild<QMessageBox*>(), QMessageBox::Yes);
    }
    window->close();
    EXPECT_EQ(oldStates(), hp65 ? 2 : 0) << "with the programs that it and a blank card replaced";
}

// The user mends a manifest and opens the library again.
TEST(CardCatalog, FollowsItsFiles) {
    const QTemporaryDir folder;
    // The catalog is given the calculators folder and finds the cards in the folder beside it, so
    // both are needed.
    ASSERT_TRUE(QDir(folder.path()).mkpath("calculators"));
    ASSERT_TRUE(QDir(folder.path()).mkpath("cards/mine"));
    const auto write = [&](const char* text) {
        // The stream is a temporary and closes at the end of the statement, so the text is in the
        // file before anyone reads it.
        std::ofstream(folder.filePath("cards/mine/manifest.xml").toStdString()) << text;
    };
    // This card has no title. It is left out of the total and the message names it by its number
    // and id.
    write("<library version='1'><pac id='p'/><card><pac>p</pac><id>A</id></card></library>");
    qdq::CardCatalog catalog(folder.filePath("calculators"));
    EXPECT_EQ(qdq_cards_total(catalog.get()), 0u);
    EXPECT_TRUE(catalog.message().contains("Card 1, A: \"title\" is missing."));
    // Nothing has changed since the catalog was made, so there is nothing to follow; after the
    // next write there is.
    EXPECT_FALSE(catalog.follow());
    write(
        "<library version='1'><pac id='p'/><card><pac>p</pac><id>A</id><title>T</title>"
        "<file>f</file><provenance>me</provenance></card></library>");
    EXPECT_TRUE(catalog.follow());
    EXPECT_EQ(qdq_cards_total(catalog.get()), 1u);
    EXPECT_EQ(catalog.message(), "");

    std::string error;
    const auto hp65 = qd_open(CARD_CALCULATORS "65/65.kml", error);
    ASSERT_TRUE(hp65) << error;
    // Asked anew each time: the card file written below is noticed without another follow(), as
    // the manifest stays the same.
    const auto says = [&] { return qdq_cards_state(catalog.get(), hp65.get(), {0, 0}).message; };
    EXPECT_EQ(says(), "T. me\nIts file, f, is missing or holds no such card.");
    std::ofstream(folder.filePath("cards/mine/f").toStdString()) << "PROG 1\n23\n";
    EXPECT_EQ(says(), "T. me");
}

TEST(CardCatalog, KeepsTheSelectedCardWhenAnotherComesBeforeIt) {
    const QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkpath("calculators"));
    // A link keeps the calculator beside the cards of this test, away from the collection that
    // comes with the program.
    ASSERT_TRUE(QFile::link(CARD_CALCULATORS "65", folder.filePath("calculators/65")));
    ASSERT_TRUE(QDir(folder.path()).mkpath("cards/mine"));
    // Each letter becomes a card. The titles are all the same, so the id alone tells the cards
    // apart.
    const auto write = [&](const std::string& ids) {
        std::ofstream file(folder.filePath("cards/mine/manifest.xml").toStdString());
        file << "<library version='1'><pac id='p'/>";
        for (const char id : ids)
            file << "<card><pac>p</pac><id>" << id
                 << "</id><title>T</title><file>f</file><provenance>me</provenance></card>";
        file << "</library>";
    };
    write("BC");
    qdq::MainWindow window(folder.filePath("calculators"));
    window.show();
    ASSERT_TRUE(window.openDocument(folder.filePath("calculators/65/65.kml")));
    window.action("Card Library...")->trigger();
    auto* library = window.findChild<qdq::CardLibraryWindow*>();
    // The window must have become active before the manifest changes, so that its first activation
    // does not pick up the change.
    ASSERT_TRUE(library && QTest::qWaitForWindowActive(library));
    auto* cards = library->findChild<QTreeView*>();
    cards->setCurrentIndex(cards->model()->index(1, 0));
    write("ABC");
    // Stands for the user coming back to the window. sendEvent() returns when it has been handled,
    // so the list can be checked at once.
    QEvent back(QEvent::ActivationChange);
    QApplication::sendEvent(library, &back);
    EXPECT_EQ(cards->model()->rowCount(), 3);
    // C was in row 1 of BC and is in row 2 of ABC. A selection kept by row would now be on B.
    EXPECT_EQ(cards->currentIndex().siblingAtColumn(1).data(), "C");
}

INSTANTIATE_TEST_SUITE_P(Models, CardMenus, testing::Values("65", "67", "97"),
                         [](const auto& model) { return std::string("HP") + model.param; });

}  // namespace
