// Saved states of the HP-75: it goes on as if nothing had happened, wherever it stood.
#include "hp75/state.h"

#include "core/snapshot.h"
#include "hp75/keyboard.h"
#include "hp75/memory.h"
#include "hp75/pod.h"
#include "hp75/ports.h"
#include "hp75/snapshot.h"
#include "hp75_machine.h"

namespace {

// Saves the state of one machine, loads it into a fresh one and checks that it goes on from there.
// There are two ways to do it: snapshot_of() with restore_contents(), and hp75_snapshot() with
// hp75_load_snapshot(), which keeps everything in one block of bytes. Other tests write single
// values and expect those out of range to be refused. restored() returns null when restoring fails
// and leaves the reason in error.
struct Hp75State : Hp75Machine {
    std::unique_ptr<sim_handle> restored(const MachineSnapshot& state) {
        auto other = fresh();
        if (!restore_contents(*other, state, error)) return nullptr;
        return other;
    }
};

TEST_F(Hp75State, GoesOnFromAnyInstruction) {
    type("Hel");
    std::vector<MachineSnapshot> states;
    capricorn_type(*sim, 'l');
    // This makes 100 states, 7 apart, spread over the time in which one key is handled.
    for (int n = 0; n < 700; n += 7) {
        sim_advance(*sim, 7);
        states.push_back(snapshot_of(*sim));
    }
    int caught = 0;  // states that were saved while the key was being worked on
    for (const auto& state : states) {
        sim = restored(state);
        ASSERT_TRUE(sim) << error;
        // This must be asked before run(), which gives the machine time to fall asleep again.
        // Without the count, the test could pass on sleeping states alone.
        if (!machine().light_sleep) ++caught;
        run(0.2);
        const std::string before = shown();
        EXPECT_TRUE(before == "Hell" || before == "Hel") << before;
        type("o");
        EXPECT_EQ(shown(), before + "o");
    }
    EXPECT_GT(caught, 20);
}

TEST_F(Hp75State, HoldsWhatIsBesideTheMemory) {
    hp75_set_pod(machine(), 32);
    machine().pod.memory[7] = 0x55;
    machine().pod.pointers[1] = {1, 2, 3, 4};
    machine().video.emplace(40, 20).terminal.put('!');
    // hp75_state_end is one past the last place, so this is the final byte of diagnostic.io,
    // number 255.
    hp75_write_state(machine(), hp75_state_end - 1, 9);  // the Diagnostic ROM had displaced this
    const MachineSnapshot state = snapshot_of(*sim);
    sim = fresh();
    machine().rom_folder += "../no-pod/";
    // The restore reports a failure and still loads the rest, as the checks below require.
    EXPECT_FALSE(restore_contents(*sim, state, error)) << "the Pod's ROM is missing";
    EXPECT_EQ(machine().pod.kb, 32);
    EXPECT_EQ(machine().pod.memory[7], 0x55);
    EXPECT_EQ(machine().pod.pointers[1][3], 4);
    EXPECT_EQ(machine().diagnostic.io[255], 9);
    ASSERT_TRUE(machine().video);
    EXPECT_EQ(machine().video->terminal.at(0, 0), '!');
    EXPECT_EQ(machine().hpil.devices.size(), 1u);
}

// The first versions wrote the letters beyond ASCII with a sign.
TEST_F(Hp75State, TakesOldNamesOfModules) {
    const chip& processor = *sim->chips.front();
    const int names = sim_find_register(processor, "port_files");
    // C3 9C is Ü in UTF-8, each byte widened to 32 bits with its sign. C3 is odd and goes to place
    // 0, 9C is even and goes to place 1.
    for (const uint64_t byte : {0xFFFF'FFC3u, 0xFFFF'FF9Cu})
        EXPECT_TRUE(sim_write_register(*sim->chips.front(), names, byte & 1 ? 0 : 1, byte));
    EXPECT_EQ(hp75_port_file(machine(), 1), "Ü");
    // 1C3 is neither a byte nor a byte widened with its sign.
    EXPECT_FALSE(qd_register_value_valid(processor, "port_files", 0x1C3));
}

TEST_F(Hp75State, RefusesValuesThatNoMachineHas) {
    // Registers are numbered 0 to 63, so 64 is one too many for arp; 48 lies between 32 and 64 KB,
    // which the Pod does take.
    const std::pair<const char*, uint64_t> wrong[] = {
        {"arp", 64}, {"len_dr", 8}, {"key", 256}, {"pod_memic", 4}, {"pod_kb", 48}, {"e", 16}};
    for (const auto& [name, value] : wrong)
        EXPECT_FALSE(qd_register_value_valid(*sim->chips.front(), name, value)) << name;
    EXPECT_FALSE(hp75_write_state(machine(), 5, 256));
    EXPECT_FALSE(hp75_write_state(machine(), hp75_plain_state_end, 4)) << "there is no Pod";
    EXPECT_FALSE(hp75_write_state(machine(), hp75_state_end, 0));
}

TEST_F(Hp75State, FitsIntoOnePieceOfMemory) {
    hp75_set_pod(machine(), 32);
    machine().pod.memory.back() = 0x77;
    type("Hello");
    const auto all = hp75_snapshot(machine());
    // A fixed part of 25026 bytes and the Pod's 32768 make 57794.
    EXPECT_EQ(all.size(), 25'026u + 32 * 1024);
    EXPECT_EQ(all[24'998], 32);
    sim = fresh();
    auto damaged = all;
    // 7F is 127, and register numbers end at 63. Both this block and the one cut short by a byte
    // must be refused before anything is loaded, or the check of the empty display would fail.
    damaged[80] = 0x7F;  // no register of that number
    EXPECT_FALSE(hp75_load_snapshot(machine(), damaged));
    EXPECT_FALSE(hp75_load_snapshot(machine(), std::span(all).first(all.size() - 1)));
    EXPECT_EQ(shown(), "") << "nothing has changed";
    EXPECT_TRUE(hp75_load_snapshot(machine(), all));
    EXPECT_EQ(machine().pod.memory.back(), 0x77);
    type("!");
    EXPECT_EQ(shown(), "Hello!");
}

}  // namespace
