// The keyboards, as sequences of keys and of the firmware's questions.
#include "nut_machine.h"

namespace {

// Steps: +N and -N press and release key N, "up" releases all; RST and CHK are the instructions,
// DISP toggles the display, OFF sleeps, "wait" runs 32 cycles. The answers: 0 or 1 of each CHK,
// "k" and the key code for "key", "on" or "off" for "awake".
struct sequence {
    const char* name;
    // Either "coconut" or "voyager"; NutMachine also picks the display by it.
    const char* platform;
    const char* steps;
    // Compared as one text, so the answers stand in the order of asking, with single blanks
    // between them.
    const char* answers;
};
// The platform comes first because names such as "a key" and "a held key stays" are used for a
// case on each platform.
void PrintTo(const sequence& s, std::ostream* out) { *out << s.platform << ", " << s.name; }

class NutKeyboard : public testing::TestWithParam<sequence> {};

// The coconut lets go of a released key at the third RST: "+18 -18 RST RST CHK" still answers 1,
// and after one more RST the answer is 0. The voyager needs one RST but then holds new keys back
// for a while: with +19 in that time "key" already gives k19, yet CHK answers 0 until "wait" has
// run, and 1 after it.
INSTANTIATE_TEST_SUITE_P(
    sequences, NutKeyboard,
    testing::Values(
        sequence{"a key", "coconut", "CHK +18 CHK key", "0 1 k18"},
        sequence{"three resets clear a released key", "coconut", "+18 -18 RST RST CHK RST CHK CHK",
                 "1 0 0"},
        sequence{"a held key stays", "coconut", "+18 RST RST RST RST CHK", "1"},
        sequence{"two keys of a row hide the release", "coconut",
                 "+18 +20 +21 -18 RST RST RST RST CHK -20 RST CHK CHK key", "1 0 1 k21"},
        sequence{"a key held through a release comes next", "coconut",
                 "+18 +33 -18 RST RST RST CHK CHK key -33 RST RST RST CHK CHK", "0 1 k33 0 0"},
        sequence{"only ON wakes it when it is off", "coconut", "OFF +18 awake -18 +24 awake key",
                 "off on k24"},
        sequence{"any key wakes it when the display is on", "coconut",
                 "DISP OFF awake +18 awake CHK key", "off on 1 k18"},
        sequence{"a waiting key keeps it awake", "coconut", "DISP +18 OFF awake", "on"},
        sequence{"fast fingers lose no key to sleep", "coconut",
                 "DISP +18 +33 -18 RST RST RST CHK OFF awake CHK key", "0 on 1 k33"},
        sequence{"only ON keeps it awake when it is off", "coconut",
                 "+18 +33 -18 RST RST RST CHK OFF awake -33 +24 OFF awake", "0 off on"},

        sequence{"a key", "voyager", "CHK +18 CHK key -18 CHK RST CHK", "0 1 k18 1 0"},
        sequence{"a held key stays", "voyager", "+18 RST CHK", "1"},
        sequence{"a key during the wait is told after it", "voyager",
                 "+18 -18 RST CHK +19 key CHK wait CHK", "0 k19 0 1"},
        sequence{"nothing after the wait", "voyager", "+18 -18 RST CHK wait CHK", "0 0"},
        sequence{"a second key waits for the first", "voyager", "+18 +19 key -18 key CHK",
                 "k18 k19 1"},
        sequence{"two more keys wait for each other", "voyager", "+18 +19 +20 -18 key -19 key",
                 "k18 k20"},
        sequence{"only ON wakes it when it is off", "voyager", "OFF +18 awake -18 +24 awake key",
                 "off on k24"},
        sequence{"a key pressed while ON is held follows it", "voyager",
                 "OFF +24 +18 key -24 key CHK", "k24 k18 1"},
        sequence{"a key held before ON follows it", "voyager", "OFF +18 +24 key -24 key CHK",
                 "k24 k18 1"},
        sequence{"ON alone has no second key", "voyager", "OFF +24 -24 key CHK RST CHK", "k24 1 0"},
        sequence{"sleep ends the wait", "voyager", "+18 -18 RST CHK +19 DISP OFF awake CHK",
                 "0 on 1"},
        sequence{"all keys up", "voyager", "+18 +19 up RST CHK wait CHK +18 CHK", "0 0 1"}));

// One machine goes through all steps of a sequence, so each step meets the keys, the display and
// the sleep state that the earlier ones left. An unknown step ends the test through FAIL, so a
// mistyped one can't pass as a step without effect.
TEST_P(NutKeyboard, answers) {
    NutMachine m(GetParam().platform);
    std::istringstream steps(GetParam().steps);
    std::ostringstream answers;
    // Instruction steps start at the same pc, wherever the step before left it.
    const auto run = [&](std::initializer_list<int> words) {
        m.r().pc = 0x100;
        m.run(words);
    };
    for (std::string step; steps >> step;) {
        // The sign only chooses between press and release, and substr(1) cuts it off, so "-18"
        // releases key 18 and never becomes a negative code.
        const bool down = step[0] == '+';
        if (down || step[0] == '-')
            sim_event(*m.sim, m.cpu(), event_key, static_cast<uint32_t>(std::stoi(step.substr(1))),
                      down);
        else if (step == "up")
            sim_event(*m.sim, m.cpu(), event_key, all_keys_up, 0);
        else if (step == "RST")
            run({0x3C8});
        else if (step == "DISP")
            run({0x320});
        else if (step == "OFF")
            run({0x060, 0x000});
        else if (step == "wait")
            sim_advance(*m.sim, 32);
        else if (step == "CHK")
            run({0x3CC}), answers << ' ' << m.r().carry;
        else if (step == "key")
            answers << " k" << int{m.r().key_buf};
        else if (step == "awake")
            answers << (m.r().awake ? " on" : " off");
        else
            FAIL() << step;
    }
    // Each answer was written with a blank before it, so the expected text gets one too: "0 1 k18"
    // is compared as " 0 1 k18".
    EXPECT_EQ(answers.str(), std::string(" ") + GetParam().answers);
}

// Key 18 goes down and is never released. The restore has to drop it, or the first CHK would still
// set carry.
TEST(nut_keyboard, a_restored_hp41_forgets_held_keys) {
    NutMachine m("coconut");
    sim_event(*m.sim, m.cpu(), event_key, 18, 1);
    sim_event(*m.sim, event_restore_done);
    EXPECT_EQ(m.r().kb_state, kb_released);
    m.run({0x3CC});
    EXPECT_FALSE(m.r().carry);
    // No release came in between, yet this must count as a new press, because the restore left the
    // keyboard in kb_released.
    sim_event(*m.sim, m.cpu(), event_key, 18, 1);
    m.run({0x3CC});
    EXPECT_TRUE(m.r().carry);
}

TEST(nut_keyboard, codes_outside_the_matrix_do_nothing) {
    NutMachine m("voyager");
    // 256 no longer fits eight bits and 70000 no longer fits sixteen; cut to eight bits they would
    // turn into 0 and 112. all_keys_up has a meaning as a release but is no key that can be
    // pressed.
    for (uint32_t code : {0u, 256u, 70000u, all_keys_up})
        sim_event(*m.sim, m.cpu(), event_key, code, 1);
    sim_event(*m.sim, m.cpu(), event_key, 256, 0);
    EXPECT_FALSE(m.r().key_down);
}

}  // namespace
