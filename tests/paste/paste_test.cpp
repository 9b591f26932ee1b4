/*
 * Pastes text into simulated calculators and compares the display, or the sentence that explains a
 * refusal. Where a calculator has only number keys, qd_paste_begin does all the work before it
 * returns, so the display can be read at once. Where it takes text, the job goes on and is driven
 * by qd_paste_tick. The tests also cover copying, keys that are still waiting, and calculators
 * that are busy, off or paused. A replaced localeconv lets each case choose the computer's decimal
 * sign, which has to be set back to a point afterwards.
 */
#include "core/paste.h"

#include <clocale>

#include "../core/families.h"
#include "base/text.h"
#include "core/keymap.h"
#include "core/rebuild.h"
#include "core/sockets.h"
#include "digit_machine.h"
#include "display/text.h"
#include "engine/memory.h"

// The computer's, in place of a locale that few machines have.
static std::string decimal_point = ".";
// Defined in the program itself, this takes the place of the C library's function. The pointer is
// fetched on each call, so a new value of decimal_point counts from the next call on. The other
// fields stay null or zero.
extern "C" lconv* localeconv() noexcept {
    static lconv computer;
    computer.decimal_point = decimal_point.data();
    return &computer;
}

namespace {
constexpr double frame = 0.016;  // between two ticks of a window

std::string shown(qdq_app& app) {
    return std::string(trim(qd_display_text(*app.machine.sim, app.machine.display)));
}
// Time passes in whole frames and is rounded up: 0.1 seconds make 7 ticks.
void run(qdq_app& app, double seconds) {
    for (; seconds > 0; seconds -= frame) qd_tick(app, frame);
}
// Each key is held and then released for a while, so that the calculator sees both before the next
// one comes. A name that the keymap does not have throws at value().
void press(qdq_app& app, std::initializer_list<const char*> names) {
    for (const auto* name : names) {
        qd_hold(app, 1, {qd_keymap(app).find(name).value()});
        run(app, 0.1);
        qd_key_release(app, 1);
        run(app, 0.2);
    }
}
class PasteIntoRpn : public testing::Test {
protected:
    // Some tests call this again in their loops to get a newly opened calculator for each case.
    void SetUp() override {
        std::string error;
        app = qd_open(RPN_SKIN, error);
        ASSERT_TRUE(app) << error;
        run(*app, 0.3);
    }
    // Gives back either the refusal or the display after the paste, so that a table needs only one
    // column for both. The first tick must already report done, and no key may be left down.
    std::string paste(const std::string& text) {
        std::string error;
        const auto job = qd_paste_begin(*app, text, error);
        if (!job) return error;
        EXPECT_EQ(qd_paste_tick(*job, *app, 0), PasteState::done);
        EXPECT_TRUE(app->machine.keys_down.empty());
        return shown(*app);
    }
    std::unique_ptr<qdq_app> app;
};

TEST_F(PasteIntoRpn, EntersNumbers) {
    const struct {
        const char* text;
        const char* entry;
        const char* value;  // after ENTER
    } cases[] = {
        {"5", "5", "5.000000000"},
        {" 1,234.50\n", "1,234.5", "1,234.500000"},
        {"-12.5", "-12.5", "-12.50000000"},
        {"−3", "-3", "-3.000000000"},
        {"0.05", "0.05", "0.050000000"},
        {"1.5E3", "1,500", "1,500.000000"},
        {"1234567890", "1,234,567,890", "1,234,567,890."},
        {"6.02E23", "6.02     23", "6.020000 23"},
        {"-1.6e-19", "-1.6     -19", "-1.600000-19"},
        {"1.5      -12", "1.5     -12", "1.500000-12"},  // as the display shows it
        {"0", "0", "0.000000000"},
        {"two", "Enter a number, such as 12.5, -3E-7 or 6.02E23.", ""},
        {"", "Clipboard text is empty, invalid Unicode, or exceeds 4096 UTF-8 bytes.", ""},
        {"1\xff", "Clipboard text is empty, invalid Unicode, or exceeds 4096 UTF-8 bytes.", ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(paste(c.text), c.entry) << c.text;
        // An empty value marks a text that was refused; there is no entry to finish with ENTER.
        if (!*c.value) continue;
        press(*app, {"ENTER↑"});
        EXPECT_EQ(shown(*app), c.value) << c.text;
        // Clears X, so that the next number starts from an empty entry.
        press(*app, {"CLx"});
    }
}

// Where people write 1.234 as 1,234, nobody knows what a pasted 1,234 is.
TEST_F(PasteIntoRpn, TakesNoFractionForThousands) {
    const std::string refused = "The calculator writes fractions with a point, as in 12.5.";
    const struct {
        const char* computer;
        std::string text, shown;
    } cases[] = {
        {".", "1,234", "1,234"},         {",", "1,234", refused},     {".", "0,125", "0.125"},
        {",", "12,5", "12.5"},           {",", "1.234,5", "1,234.5"}, {",", "1,234.5", "1,234.5"},
        {",", "1,234,567", "1,234,567"}, {",", "1234", "1,234"},      {",", "1,5E3", refused},
    };
    // A lone comma before three digits is refused only where the computer itself writes fractions
    // with a comma. 1,234,567 is clear because a number has just one decimal sign, and 0,125
    // because no group of thousands follows a single 0.
    for (const auto& c : cases) {
        decimal_point = c.computer;
        EXPECT_EQ(paste(c.text), c.shown) << c.text;
        const std::string now = shown(*app);
        // What is copied from the display must give the same display when it is pasted, whatever
        // sign the computer uses.
        EXPECT_EQ(paste(qd_display_value(*app)), now) << "copied";
    }
    press(*app, {"CLx", "1", "2", "3", "4"});
    // With a comma as the computer's decimal sign the copy leaves out the grouping, since 1,234
    // could be taken for a fraction there. With a point it keeps it.
    EXPECT_EQ(qd_display_value(*app), "1234");
    decimal_point = ".";
    EXPECT_EQ(qd_display_value(*app), "1,234");
}

TEST_F(PasteIntoRpn, HoldsAtEverySpeed) {
    for (const auto& speed : speeds) {
        ASSERT_TRUE(qd_set_speed(*app, speed.factor));
        EXPECT_EQ(paste("12345.67"), "12,345.67") << speed.label;
        // press counts its times in seconds for normal speed, so the speed is set back before CLx.
        ASSERT_TRUE(qd_set_speed(*app, 1));
        press(*app, {"CLx"});
    }
}

// X and Y are what they would be if the number had been typed alone.
TEST_F(PasteIntoRpn, GivesTheNumberWhateverTheCalculatorWaitsFor) {
    const struct {
        std::initializer_list<const char*> keys;
        const char* text;
        const char* after_plus;
    } cases[] = {
        {{"1", "0", "ENTER↑"}, "3.141592653", "13.14159265"},
        {{"1", "0", "ENTER↑", "2", "×"}, "5", "25.00000000"},
        {{"1", ".", "2"}, "3.4", "4.600000000"},
        {{"2", "EEX"}, "3", "5.000000000"},
        {{"8", "ENTER↑", "0", "÷"}, "0.5", "0.500000000"},  // an error, and 0 stays in X
        {{"5", "STO"}, "5", "10.00000000"},
        {{"0", "ENTER↑", "RCL"}, "0", "0.000000000"},
        {{"7", "FIX"}, "12", "19.00000000"},
    };
    // Each case leaves something open: an entry, an exponent, an error, or a key that waits for a
    // digit. The paste must end that first and then enter its number above what was in X. After 10
    // ENTER 2 × the 20 moves to Y, and plus gives 25. After 5 STO the pasted 5 must not be taken
    // as the memory's number, so the sum is 10.
    for (const auto& c : cases) {
        SetUp();
        press(*app, c.keys);
        // The refusals contain a t and no number does, so this tells that the paste was taken.
        EXPECT_EQ(paste(c.text).find_first_of("Tt"), std::string::npos) << c.text;
        press(*app, {"+"});
        EXPECT_EQ(shown(*app), c.after_plus) << c.text;
        // Memory 5 must still be empty, above all after STO, where a pasted 5 would have named it.
        press(*app, {"RCL", "5"});
        EXPECT_EQ(shown(*app), "0.000000000") << c.text << " went to a memory";
    }
}

TEST_F(PasteIntoRpn, ComesAfterWhatWasTypedJustBefore) {
    int id = 0;
    // No time passes between these keys, so they are still waiting when the paste begins. It has
    // to let 2 ENTER 3 × finish first: 6, then 4, and plus makes 10.
    for (const char key : std::string("2\r3*")) {
        qd_key(*app, ++id, key);
        qd_key_release(*app, id);
    }
    EXPECT_EQ(paste("4"), "4");
    qd_key(*app, ++id, '+');
    qd_finish_input(*app);  // the key is still held
    EXPECT_EQ(qd_display_value(*app), "10.00000000");
}

// Copying comes at any moment, and behind any number of keys.
TEST_F(PasteIntoRpn, WaitsForTheLastKey) {
    // The moment of copying moves from 0 to 29 frames after the last key, nearly half a second. In
    // odd rounds plus is released before, in even rounds it is still held.
    for (int ticks = 0; ticks < 30; ++ticks) {
        int id = 0;
        for (const char key : std::string("2\r3*4+")) {
            qd_key(*app, ++id, key);
            if (key != '+') qd_key_release(*app, id);
        }
        run(*app, ticks * frame);
        if (ticks % 2) qd_key_release(*app, id);
        qd_finish_input(*app);
        EXPECT_EQ(qd_display_value(*app), "10.00000000") << ticks;
        qd_key_release(*app, id);
    }
}

TEST_F(PasteIntoRpn, WantsACalculatorThatIsReady) {
    qd_key(*app, 1, '7');
    EXPECT_EQ(paste("1"), "Release keys and finish the card transaction before pasting.");
    qd_key_release(*app, 1);
    run(*app, 0.2);
    press(*app, {"ON"});
    EXPECT_EQ(shown(*app), "");
    EXPECT_EQ(paste("1"), "The calculator shows nothing. Turn it on, or wait until it is ready.");
    press(*app, {"ON"});
    // Both refused pastes must have left X alone; a digit that slipped in would show here.
    EXPECT_EQ(shown(*app), "7.000000000") << "and nothing was pressed";
    qd_pause(*app);
    EXPECT_EQ(paste("1"), "Open and resume the calculator before pasting.");
}

// An HP-41 writes fractions with a comma while its flag 28 is clear.
TEST(Paste, ReadsNumbersAsTheCalculatorWritesThem) {
    const MiniCalculator place;
    const Family& hp41 = families()[1];
    hp41.write(place);
    std::string error;
    const auto app = qd_open(hp41.path(place), error);
    ASSERT_TRUE(app) << error;
    const std::string comma = "The calculator writes fractions with a comma, as in 12,5.",
                      point = "The calculator writes fractions with a point, as in 12.5.";
    const struct {
        const char *computer, *text;
        std::string with_comma, with_point;
    } cases[] = {
        {".", "0,125", "01250000000999", "01250000000999"},
        {".", "0.125", "01250000000999", "01250000000999"},
        {".", "1,234", "01234000000000", "01234000000003"},
        {",", "1,234", "01234000000000", point},
        {".", "1.234", comma, "01234000000000"},
        {",", "1.234", "01234000000003", "01234000000000"},
        {".", "1.234,5", "01234500000003", "01234500000003"},
        {",", "1234", "01234000000003", "01234000000003"},
    };
    for (const bool with_point : {false, true}) {
        // The flags are counted from the top bit of a 56-bit register, so flag 28 is bit 55 - 28 =
        // 27. Writing 0 clears all the others too.
        sim_write_ram(*app->machine.sim, 14, with_point ? uint64_t{1} << (55 - 28) : 0);
        for (const auto& c : cases) {
            decimal_point = c.computer;
            const auto entry = plan_entry(*app, c.text, error);
            // The 14 hex digits are a sign, ten digits and a three-digit exponent, in which 999
            // stands for -1. So 0.125 is 0 1250000000 999, while 1,234 ends in 003 if read as
            // thousands and in 000 as a fraction.
            EXPECT_EQ(entry ? format_text("%014llx", (unsigned long long)entry->real) : error,
                      with_point ? c.with_point : c.with_comma)
                << c.text;
        }
    }
    decimal_point = ".";
}

TEST(Paste, DisturbsNoRunningProgram) {
    const MiniCalculator place;
    std::string busy = MiniCalculator::definition, error;
    busy.replace(busy.find("0x060"), 5, "0x3BB");  // back to the start in place of sleep
    place.write("mini/mini.qcf", busy);
    const auto app = qd_open(place.path(), error);
    ASSERT_TRUE(app) << error;
    // The key wakes the machine, which from then on runs in a circle and never sleeps. Releasing
    // it leaves the running program as the only thing that can stand against a paste.
    qd_key(*app, 1, '7');
    run(*app, 0.2);
    qd_key_release(*app, 1);
    run(*app, 0.2);
    EXPECT_FALSE(qd_paste_begin(*app, "7", error));
    EXPECT_EQ(error, "The calculator is busy. Wait until it is done, or stop its program.");
}

TEST(Paste, LosesNoDigitOnASlowCalculator) {
    const MiniCalculator place;
    for (const auto& speed : speeds) {
        const auto app = digit_machine::open(place);
        ASSERT_TRUE(app);
        run(*app, 0.3);
        ASSERT_TRUE(qd_set_speed(*app, speed.factor));
        std::string error;
        EXPECT_TRUE(qd_paste_begin(*app, "1122334455", error)) << error;
        // No tick lies between the paste and this line, so qd_paste_begin itself must have waited
        // through the dark time after each digit. The doubled digits would show a press that was
        // lost or merged with the one before.
        EXPECT_EQ(shown(*app), "1122334455") << speed.label;
        // Without a key that ends an entry, a 6 would be added to the digits already there, so the
        // paste is refused and the display stays as it is.
        EXPECT_FALSE(qd_paste_begin(*app, "6", error)) << "it has no key that ends an entry";
        EXPECT_EQ(error,
                  "The calculator would not take this as a number now. Finish or cancel what it "
                  "waits for, leave program mode, and paste again.");
        EXPECT_EQ(shown(*app), "1122334455");
        // A missing key is found before anything is pressed.
        EXPECT_FALSE(qd_paste_begin(*app, "1.5", error));
        EXPECT_EQ(error, "This calculator has no key \".\".");
    }
}

// A machine with a keyboard for text gets the text itself, as fast as it takes it.
class PasteText : public PasteIntoRpn {
protected:
    // The typewriter is put in after the calculator is open. It accepts each character except an
    // exclamation mark, which plays a machine that takes no more for now.
    void SetUp() override {
        PasteIntoRpn::SetUp();
        typed.clear();
        sockets().typewriter = {[](const qdq_app&) { return true; },
                                [](qdq_app&, char32_t c) {
                                    if (c == U'!') return false;
                                    typed += c;
                                    return true;
                                }};
    }
    // The sockets outlive the fixture, so the typewriter must go, or later tests would paste text
    // instead of pressing keys.
    void TearDown() override { sockets().typewriter = {}; }
    // Static because the typewriter's functions capture nothing and cannot reach the fixture.
    static inline std::u32string typed;
};

TEST_F(PasteText, TypesItAndSaysWhyItStops) {
    const struct {
        const char* reason;
        void (*happens)(qdq_app&);
    } cases[] = {
        {"The HP-75C stopped accepting text. Press EDIT (F4) and try again.", [](qdq_app&) {}},
        {"Manual key input interrupted the paste.",
         [](qdq_app& app) {
             qd_key(app, 7, '3');
             qd_key_release(app, 7);
         }},
        {"Calculator paused or reached a breakpoint.", [](qdq_app& app) { qd_pause(app); }},
        {"Calculator state was restored or reset.", [](qdq_app& app) { qd_reset(app); }},
        {"Calculator I/O became busy.", [](qdq_app& app) { app.machine.sim->io_pause = true; }},
    };
    // The happenings leave the calculator paused, reset or busy, so each case starts with a new
    // one.
    for (const auto& c : cases) {
        SetUp();
        std::string error;
        const auto job = qd_paste_begin(*app, "10 A=π!", error);
        ASSERT_TRUE(job) << error;
        EXPECT_FALSE(qd_paste_begin(*app, "1", error));
        EXPECT_EQ(error, "A paste is already in progress.");
        // The exclamation mark is not taken yet, but the job does not give up at once; it keeps
        // the character and goes on.
        ASSERT_EQ(qd_paste_tick(*job, *app, 5), PasteState::goes_on);
        EXPECT_EQ(typed, U"10 A=π");
        c.happens(*app);
        // In the first case nothing happens but time: from 5 to 2010 the same character was
        // refused, and that is long enough to stop. In the others the event gives the reason,
        // though as much time has passed.
        EXPECT_EQ(qd_paste_tick(*job, *app, 2010), PasteState::stopped);
        EXPECT_EQ(job->reason, c.reason);
        // The stop is reported once; after that the job is only over.
        EXPECT_EQ(qd_paste_tick(*job, *app, 2020), PasteState::over);
    }
}
}  // namespace
