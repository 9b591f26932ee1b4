// What the debugger remembers of a run, and the stops that it asks for.
#include "engine/record.h"

#include "engine/debug.h"
#include "toy_machine.h"

namespace {
// Runs small programs on the toy machine and compares what its record holds afterwards:
// instructions, calls and returns, changes from outside, device hits and the cycle profile. The
// fixture advances by whole cycles, so exact counts can be expected. stop_message reads through
// sim->record, so the record must have been opened first.
struct Record : ToyMachine {
    void run(uint64_t cycles = 100) {
        sim_start(*sim);
        sim_advance(*sim, cycles);
    }
    std::string stop_message() {
        return sim->record->stop_message ? sim->record->stop_message : "";
    }
};
}  // namespace

TEST_F(Record, KeepsInstructionsAndFlow) {
    open();
    program({toy_long + 5, 0x123, toy_call + 9, toy_jump + 0, 0, 0, 0, 0, 0, 0, toy_return});
    const sim_record& record = sim_record_open(*sim);
    // Five cycles make four instructions: two cycles for the long one, one each for the call to
    // 10, the return to 3 and the jump. newest counts backwards, so newest(3) is the first. The
    // jump does not enter the flow ring.
    run(5);
    ASSERT_EQ(record.retire_ring.count, 4u);
    const record_entry& first = record.retire_ring.newest(3);
    EXPECT_EQ(first.fetches, 2u);
    EXPECT_EQ(first.words[0], toy_long + 5);
    EXPECT_EQ(first.words[1], 0x123);
    ASSERT_EQ(record.flow_ring.count, 2u);
    EXPECT_EQ(record.flow_ring.newest(1).note, note_call);
    EXPECT_EQ(record.flow_ring.newest(1).next_address, 10u);
    EXPECT_EQ(record.flow_ring.newest(0).next_address, 3u);
    run(1000);
    EXPECT_EQ(record.retire_ring.count, 256u);
}

TEST_F(Record, MarksAChangeOnce) {
    open();
    const sim_record& record = sim_record_open(*sim);
    sim_write_ram(*sim, 0, 1);
    sim_write_ram(*sim, 0, 2);
    sim_write_snapshot_ram(*sim, 0, 3);
    // No instruction runs between the three writes, so they share one entry. The flow ring has it
    // too, hence two there after the reset.
    EXPECT_EQ(record.retire_ring.count, 1u);
    sim_reset(*sim);
    EXPECT_STREQ(record.flow_ring.newest().message, "Reset");
    EXPECT_EQ(record.flow_ring.count, 2u);
    sim_write_rom(*sim, 0, 0, 1);
    EXPECT_EQ(record.rom_changes, 1u);
}

TEST_F(Record, RunsUntilTheSubroutineReturns) {
    open();
    // 0 calls 4, which calls 8 and returns.
    program({toy_call + 3, toy_nop, toy_jump + 0, toy_nop, toy_call + 7, toy_return, toy_nop,
             toy_nop, toy_return});
    sim_start(*sim);
    sim_advance(*sim, 1);
    ASSERT_EQ(pc(), 4);
    sim_debug_until_return(*sim, 0, 1);
    // The inner return, from 8 to 5, does not end the wait; the outer one, from 5 to 1, does.
    sim_advance(*sim, 100);
    EXPECT_FALSE(sim->running);
    EXPECT_EQ(pc(), 1);
    EXPECT_EQ(stop_message(), "Returned to continuation");

    sim_advance(*sim, 1);
    sim_start(*sim);
    sim_advance(*sim, 3);
    ASSERT_EQ(pc(), 4);
    // The return goes to address 1 again, but in bank 0 instead of the bank 1 asked for.
    sim_debug_until_return(*sim, 1, 1);
    sim_advance(*sim, 100);
    EXPECT_EQ(stop_message(), "Returned to a different address or bank");

    // Two levels are all that this architecture's hardware stack holds.
    program({toy_call + 3, toy_nop, toy_nop, toy_nop, toy_call + 3});
    sim_debug_set_pc(*sim, 0, 0);
    // Address 4 calls itself, so the pushes overwrite the awaited return and the wait has to end
    // without it.
    sim_debug_until_return(*sim, 0, 9);
    sim_advance(*sim, 100);
    EXPECT_EQ(stop_message(), "Hardware return slot overwritten");

    // A change from outside ends the wait.
    sim_debug_until_return(*sim, 0, 9);
    sim_write_ram(*sim, 0, 1);
    EXPECT_FALSE(sim->running);
    EXPECT_EQ(stop_message(), "RAM write");
}

TEST_F(Record, DeviceEventStopsAfterItsInstruction) {
    open();
    program({toy_nop, toy_device, toy_nop, toy_jump + 0});
    sim_record& record = sim_record_open(*sim);
    run();
    EXPECT_TRUE(sim->running);
    record.device_mask = 1;
    // The device instruction at 1 completes before the stop, which leaves the counter at 2.
    sim_advance(*sim, 100);
    EXPECT_FALSE(sim->running);
    EXPECT_EQ(pc(), 2);
    EXPECT_EQ(record.device_hits, 1u);
    EXPECT_EQ(stop_message(), "Device breakpoint");
    sim_start(*sim);
    EXPECT_EQ(record.device_hits, 0u);
}

TEST_F(Record, ProfilesUntilItsTableIsFull) {
    open();
    program({toy_long, toy_nop, toy_jump + 0});
    sim_profile_start(*sim);
    run(9);
    sim_record& record = *sim->record;
    EXPECT_EQ(record.profile_used, 2u);
    uint64_t cycles = 0;
    // Nine cycles are three rounds of a two-cycle and a one-cycle instruction. Unused slots have a
    // count of 0.
    for (const profile_entry& entry : record.profile_table) {
        EXPECT_TRUE(entry.count == 0 || entry.count == 3);
        cycles += entry.cycles;
    }
    EXPECT_EQ(cycles, 9u);

    const auto execute = [&](int address) {
        sim_record_fetch(*sim, true, 0, address, 0);
        sim_record_retire(*sim, address + 1);
    };
    sim_profile_start(*sim);
    for (int address = 0; address < 49152; ++address) execute(address);
    // A known address needs no new slot, so the full table still takes it; only the 49153rd
    // address ends profiling.
    execute(0);
    EXPECT_TRUE(record.profiling);
    execute(49152);
    EXPECT_FALSE(record.profiling);
    EXPECT_STREQ(record.profile_message, "Address table full");
}
