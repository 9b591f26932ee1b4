// The Stack and Registers window beside the calculator that comes with the program.
#include <gtest/gtest.h>

#include <QAction>
#include <QCheckBox>
#include <QClipboard>
#include <QGuiApplication>
#include <QLineEdit>
#include <QMessageBox>
#include <QTest>
#include <QTreeWidget>

#include "bridge/display.h"
#include "bridge/memory.h"
#include "face_widget.h"
#include "inspection/own_hp41.h"
#include "main_window.h"
#include "tools/stack_window.h"
#include "tools/value_field.h"

namespace {

// Keeps the calculator, its face and the tool together for each test. The tool is opened once here
// and stays the same object when a test closes and reopens it.
struct RegisterWindow : testing::Test {
    void SetUp() override {
        window.emplace(FACES);
        window->show();
        ASSERT_TRUE(window->openDocument(FACES "/rpn/rpn.kml"));
        face = window->findChild<qdq::FaceWidget*>();
        face->step(0.2);
        window->action("Stack and Registers...")->trigger();
        tool = window->findChild<qdq::StackWindow*>();
        ASSERT_TRUE(QTest::qWaitForWindowActive(tool)) << "its messages are to belong to it";
    }
    void TearDown() override { window.reset(); }

    // Every key gets time to be taken before the next one follows. The window is refreshed once at
    // the end, so the checks see the calculator's present state.
    void key(const QString& keys) {
        for (const QChar one : keys) {
            QTest::keyClick(face, one.toLatin1());
            face->step(0.3);
        }
        tool->refresh();
    }
    // Finds a line by its accessible name. It returns a reference and therefore throws when there
    // is none, which a test also uses to show that a calculator lacks a line.
    QLineEdit& line(const QString& name) {
        for (auto* one : tool->findChildren<QLineEdit*>())
            if (one->accessibleName() == name) return *one;
        throw std::runtime_error("no " + name.toStdString());
    }
    void edit(bool on) {
        for (auto* box : tool->findChildren<QCheckBox*>())
            if (box->text() == "Edit Mode") box->setChecked(on);
    }
    // Selecting everything first makes the new text replace the old; Return hands it to the
    // calculator.
    static void type(QLineEdit& in, const char* text) {
        in.selectAll();
        QTest::keyClicks(&in, text);
        QTest::keyClick(&in, Qt::Key_Return);
    }

    std::optional<qdq::MainWindow> window;
    qdq::FaceWidget* face = nullptr;
    qdq::StackWindow* tool = nullptr;
};

TEST_F(RegisterWindow, FollowsTheCalculatorAndChangesIt) {
    // 12, Enter, 3 leaves the unfinished 3 in X and 12 in Y. The + makes 15 of them and keeps the
    // 3 as Last X.
    key("12\r3");
    EXPECT_EQ(line("X").text(), "3") << "as it is typed";
    EXPECT_EQ(line("Y").text(), "12.00000000");
    key("+");
    EXPECT_EQ(line("X").text(), "15.00000000");
    EXPECT_EQ(line("Last X").text(), "3.000000000");

    QTest::keyClicks(&line("X"), "7");
    EXPECT_EQ(line("X").text(), "15.00000000") << "only in edit mode";
    edit(true);
    type(line("X"), "-1234.5");
    EXPECT_EQ(line("X").text(), "-1,234.500000");
    EXPECT_NE(qdq_display_text(face->app()).find("-1,234.500000"), std::string::npos)
        << "the display follows";
    auto* registers = tool->findChild<QTreeWidget*>();
    // One field serves all registers and writes to the selected one. It is told from the stack's
    // lines by its placeholder.
    registers->setCurrentItem(registers->topLevelItem(3));
    QLineEdit* value = nullptr;
    for (auto* one : tool->findChildren<QLineEdit*>())
        if (one->placeholderText() == "Select a register") value = one;
    ASSERT_TRUE(value);
    type(*value, "2E3");
    EXPECT_EQ(registers->topLevelItem(3)->text(1), "2,000.000000");

    // Two decimal points make no number. The text stays in the line after the refusal, so that it
    // can be corrected.
    type(line("T"), "1.2.3");
    QMessageBox* refusal = nullptr;
    for (QWidget* one : QApplication::topLevelWidgets())
        if (auto* box = qobject_cast<QMessageBox*>(one); box && box->isVisible()) refusal = box;
    ASSERT_TRUE(refusal) << "Return does not close it again";
    EXPECT_EQ(refusal->text(), "This is not a number the calculator can hold.");
    refusal->close();
    EXPECT_EQ(line("T").text(), "1.2.3");

    // What is being typed stays while the calculator goes on.
    QTest::keyClicks(&line("Z"), "5");
    // The key makes the calculator run and the window refresh while the 5 in Z is not entered yet.
    // Leaving edit mode drops it, and Z shows the calculator's value again.
    key("1");
    EXPECT_TRUE(line("Z").text().contains('5'));
    edit(false);
    EXPECT_EQ(line("Z").text(), "0.000000000");

    edit(true);
    QTest::keyClicks(&line("Z"), "5");
    tool->close();
    window->action("Stack and Registers...")->trigger();
    EXPECT_EQ(line("Z").text(), "0.000000000") << "given up with the window";
}

TEST_F(RegisterWindow, GoesAlongWithAnotherCalculator) {
    // This calculator has no such line. The next one does, so the lines have to be built anew when
    // the calculator changes.
    EXPECT_THROW(line("Angle"), std::runtime_error);
    ASSERT_TRUE(window->openDocument(KEYED_SKIN));
    tool->refresh();
    EXPECT_FALSE(line("Angle").text().isEmpty());
    ASSERT_TRUE(window->openDocument(FACES "/../firmware/75c/75c.kml"));
    tool->refresh();
    EXPECT_FALSE(tool->isVisible()) << "an HP-75 has no stack";
    EXPECT_FALSE(window->offers("Stack and Registers..."));
}

// The sums are listed before the registers, as long as they lie in memory.
TEST(Hp41Registers, AreWrittenWhereTheUserChose) {
    OwnHp41 calculator("41cv");
    qdq::MainWindow window(QString::fromStdString(calculator.mini.root));
    window.show();
    ASSERT_TRUE(window.openDocument(QString::fromStdString(calculator.skin())));
    auto* face = window.findChild<qdq::FaceWidget*>();
    face->step(0.2);
    // The address of the first data register stands at bit 12 and the one below it at bit 0:
    // 0xF00EF.
    constexpr uint64_t data = 0xF0, pointers = data << 12 | (data - 1);
    // Sets where the sums begin, at bit 44 of the same register, and leaves the other addresses as
    // they are.
    const auto sums = [&](uint64_t at) {
        EXPECT_EQ(qdq_mem_write_register(face->app(), register_c, at << 44 | pointers), "");
    };
    sums(data);
    window.action("Stack and Registers...")->trigger();
    auto* tool = window.findChild<qdq::StackWindow*>();
    tool->findChild<QCheckBox*>()->setChecked(true);
    auto* registers = tool->findChild<QTreeWidget*>();
    // Chosen by name, as its row depends on whether the sums are listed above it.
    registers->setCurrentItem(registers->findItems("R03", Qt::MatchExactly).value(0));
    for (auto* line : tool->findChildren<QLineEdit*>()) {
        if (line->placeholderText() != "Select a register") continue;
        QTest::keyClicks(line, "42");
        // Takes the sums out of memory while 42 is being typed. Their rows go and R03 moves up,
        // but the number must still reach R03 and not the register that now has its old row.
        sums(0);
        tool->refresh();
        EXPECT_TRUE(line->text().contains("42")) << "it is still being typed";
        QTest::keyClick(line, Qt::Key_Return);
    }
    // R03 lies at 0xF0 + 3, and its 15 neighbours must still be zero. 42 is 4.2 times ten to the
    // first, so the digits 4 and 2 stand in front and the exponent 1 at the end.
    for (int n = 0; n < 16; ++n) {
        uint64_t value = 0;
        EXPECT_EQ(qdq_mem_read_register(face->app(), static_cast<int>(data) + n, value), "");
        EXPECT_EQ(value, n == 3 ? 0x04200000000001 : 0) << n;
    }
}

}  // namespace
