// The watch in the HP-01: clock, alarm, stopwatch, sleep and display, on a host whose time the test
// moves.
#include <cmath>

#include "cricket_machine.h"
#include "engine/beeper.h"

namespace {

// Moves the host's clocks by hand and checks what the watch makes of them: day and time in cl, the
// stopwatch in sw, alarm, waking and the displayed text. Most tests load registers, run a few
// words and call wait, which moves both clocks and makes the processor look at once. The clocks
// are static and the constructor sets them back, so a second machine would disturb one still in
// use. The last tests check which ROM words, register values and saved states are accepted.
constexpr int64_t second = CricketMachine::second;
// Octal words. The two that set the clock differ in the running second: a_to_cl keeps the part
// already gone, a_to_cl_rs starts the second afresh.
enum : int {
    cl_to_a = 00074,
    a_to_cl_rs = 00174,
    a_to_cl = 00274,
    a_to_al = 00474,
    sw_to_a = 00574,
    a_to_sw = 00674,
    sw_dec = 01074,
    sw_start = 01574,
};

// On the first day of 1970, which is the 25567th after the first of 1900.
constexpr uint64_t at(uint64_t time) { return 0x025567'000000 | time; }

TEST(cricket_clock, writes_day_and_time) {
    // Seconds from the start of 1970. Minus 1 is the last second of the day before; 30000 days
    // back would fall before day 0, since only 25567 are there, and gives 0.
    const std::pair<int64_t, uint64_t> cases[] = {{0, at(0)},
                                                  {86399, at(0x235959)},
                                                  {86400, 0x025568'000000},
                                                  {-1, 0x025566'235959},
                                                  {-86400LL * 30000, 0}};
    CricketMachine m;
    for (const auto& [time, cl] : cases) {
        cricket_write_clock(m.r(), time);
        EXPECT_EQ(m.r().cl, cl) << time;
    }
    // The result counts whole hours from day 0, and 7200 seconds add two.
    EXPECT_EQ(cricket_write_clock(m.r(), 7200), 25567 * 24 + 2);
}

TEST(cricket_clock, follows_the_host) {
    CricketMachine m;
    EXPECT_EQ(m.r().cl, at(0x120000));
    m.wait(second - 1);
    EXPECT_EQ(m.r().cl, at(0x120000));
    m.wait(1);
    EXPECT_EQ(m.r().cl, at(0x120001));
    // Unlike wait, this leaves cycles_to_look alone, so the processor must come to its next look
    // by running.
    CricketMachine::wall_us += second;
    sim_advance(*m.sim, 16);  // it looks often enough by itself
    EXPECT_EQ(m.r().cl, at(0x120002));
}

TEST(cricket_clock, is_set_with_or_without_its_fraction) {
    for (const bool keep : {false, true}) {
        CricketMachine m;
        // With the fraction kept, the clock is set to 58.75 seconds and a quarter more makes 59.
        // With it dropped, the same quarter only reaches 58.25.
        m.wait(second * 3 / 4);
        set_registers(m.cpu(), "a=025568235958");
        m.run({keep ? a_to_cl : a_to_cl_rs});
        m.wait(second / 4);
        EXPECT_EQ(m.r().cl & 0xFF, keep ? 0x59u : 0x58u);
        m.wait(second);
        EXPECT_EQ(m.r().cl, keep ? 0x025569'000000u : 0x025568'235959u);
    }
}

TEST(cricket_clock, frozen_it_follows_the_instructions) {
    CricketMachine m;
    cricket_set_frozen_clock(*m.sim, 3600.5);
    // 3200 instructions make a second. From half a second, 1600 fill it up and the next one shows
    // the change; likewise 4800 in all are not yet enough for the second after, but 4801 are.
    sim_advance(*m.sim, 1601);
    EXPECT_EQ(m.r().cl, at(0x010001));
    sim_advance(*m.sim, 3199);
    EXPECT_EQ(m.r().cl, at(0x010001));
    sim_advance(*m.sim, 1);
    EXPECT_EQ(m.r().cl, at(0x010002));
    // Neither value is taken: the clock stays frozen, and the time reached so far is kept, as the
    // last check shows.
    cricket_set_frozen_clock(*m.sim, std::nan(""));
    cricket_set_frozen_clock(*m.sim, 9e10);
    EXPECT_TRUE(m.r().frozen_time);

    // A negative time ends the freezing. The clock does not jump to the host's noon but adds ten
    // seconds to 01:00:02.
    cricket_set_frozen_clock(*m.sim, -1);
    m.wait(10 * second);
    EXPECT_EQ(m.r().cl, at(0x010012)) << "the host goes on from there";
}

TEST(cricket_clock, wakes_the_processor) {
    CricketMachine m;
    m.run({00620});  // sleep
    // Asleep, the processor still counts the one step that wait makes, however much time the host
    // lets pass.
    const uint64_t cycles = m.sim->cycle_count;
    m.wait(3599 * second);
    EXPECT_TRUE(m.r().sleeping);
    EXPECT_EQ(m.sim->cycle_count, cycles + 1);
    m.wait(second);
    EXPECT_FALSE(m.r().sleeping) << "every hour";
    // Waking by the clock leaves 63 here, where a key leaves its own code.
    EXPECT_EQ(m.r().key_buf, 63);

    m.run({01434, 00620});  // wakeup every second
    m.wait(second);
    EXPECT_FALSE(m.r().sleeping);
}

TEST(cricket_alarm, sounds_once) {
    CricketMachine m;
    set_registers(m.cpu(), "a=120002");
    m.run({a_to_al});
    // The count of sounds belongs to no machine, so only its growth from here says anything.
    const uint32_t sounds = qd_audio_events();
    m.wait(second);
    EXPECT_EQ(qd_audio_events(), sounds);
    m.wait(second);
    EXPECT_EQ(qd_audio_events(), sounds + 1);
    EXPECT_EQ(m.r().beep_count, 1u);
    EXPECT_FALSE(m.r().alarm_active);
    // The same time a day later finds the alarm no longer armed.
    m.wait(86400 * second);
    EXPECT_EQ(m.r().beep_count, 1u);
}

TEST(cricket_stopwatch, counts_up_for_a_day) {
    CricketMachine m;
    m.run({sw_start});
    // 3723 seconds are 1:02:03, and the last two digits are hundredths.
    m.wait(3723 * second + 450'000);
    EXPECT_EQ(m.r().sw, 0x01020345u);
    // The rest of the 24 hours brings it round to 0, not to 24:00:00.
    m.wait((86400 - 3723) * second - 450'000);
    EXPECT_EQ(m.r().sw, 0u);
    // Setting the clock does not touch it.
    m.wait(5 * second);
    set_registers(m.cpu(), "a=025568235958");
    m.run({a_to_cl_rs, sw_to_a});
    EXPECT_EQ(m.r().a, 0x500u);
}

TEST(cricket_stopwatch, counts_down_beeps_and_goes_on) {
    CricketMachine m;
    // Five hundredths of a second. After 20 ms 3 are left, at 50 ms it reaches 0 and beeps, and at
    // 120 ms it has counted up to 7 without a second beep.
    set_registers(m.cpu(), "a=5");
    m.run({a_to_sw, sw_dec, sw_start});
    m.wait(20'000);
    EXPECT_EQ(m.r().sw, 3u);
    EXPECT_EQ(m.r().beep_count, 0u);
    m.wait(30'000);
    EXPECT_EQ(m.r().sw, 0u);
    EXPECT_EQ(m.r().beep_count, 1u);
    m.wait(70'000);
    EXPECT_EQ(m.r().sw, 7u);
    EXPECT_EQ(m.r().beep_count, 1u);
}

TEST(cricket_stopwatch, runs_while_the_state_is_saved) {
    for (const bool frozen : {false, true}) {
        CricketMachine m;
        if (frozen) cricket_set_frozen_clock(*m.sim, 0);
        m.run({sw_start});
        if (frozen) sim_advance(*m.sim, 3200);
        if (!frozen) m.wait(second);
        // Saving brings sw up to date, so the state holds the time counted so far.
        sim_event(*m.sim, event_save_start);
        EXPECT_EQ(m.r().sw, 0x100u);
        // The start time and the cycle count are spoiled on purpose: restoring must not measure
        // from either. A live stopwatch adds the minute that the wall clock moved, 1 s + 60 s =
        // 1:01.00, while a frozen one stays at one second.
        m.r().sw_start_us = 0;
        CricketMachine::wall_us += 60 * second;
        m.sim->cycle_count = 1'000'000;
        sim_event(*m.sim, event_restore_done);
        sim_advance(*m.sim, 1);
        EXPECT_EQ(m.r().sw, frozen ? 0x100u : 0x10100u);
        EXPECT_EQ(m.r().cl, frozen ? at(1) : at(0x120101));
    }
}

TEST(cricket_display, shows_digits_and_signs_until_nobody_looks) {
    CricketMachine m;
    // The first nine digits are shown: a is a point, b a minus, c a colon and f a blank.
    set_registers(m.cpu(), "dsp=12a34c5b7fff p=0");
    m.run({00734});
    EXPECT_EQ(m.shown, "12.34:5-7");
    // Here e is a minus with a point and d another blank; the three nines at the end must not
    // appear.
    set_registers(m.cpu(), "dsp=8e90d6fff999");
    m.run({00000});
    EXPECT_EQ(m.shown, "8^90 6   ");
    m.run({01134});  // blink
    // Blinking changes between dark and lit every 125 ms.
    m.wait(125'000);
    EXPECT_EQ(m.shown, "         ");
    m.wait(125'000);
    EXPECT_EQ(m.shown, "8^90 6   ");
    // Switching off also ends the blinking, which would otherwise blur the timeout of 6.25 seconds
    // measured next.
    m.run({01034, 00734});
    m.wait(6'250'000);
    EXPECT_EQ(m.shown, "         ");

    sim_key(*m.sim, '3', true);  // this key lights it for a shorter time
    m.wait(2'999'999);
    EXPECT_EQ(m.shown, "8^90 6   ");
    m.wait(1);
    EXPECT_EQ(m.shown, "         ");
}

TEST(cricket_display, shows_the_running_stopwatch_longer) {
    CricketMachine m;
    // The leading digit of c says what is on show, 2 for the stopwatch and 3 for the time. The
    // display then follows by itself, with no further word that copies sw to dsp.
    set_registers(m.cpu(), "dsp=f00c00c00fff c=200000000000");
    sim_key(*m.sim, '<', true);
    m.run({00734, sw_start});
    m.wait(62 * second + 340'000);
    EXPECT_EQ(m.shown, " 01:02:34");
    set_registers(m.cpu(), "c=300000000000");
    // No time passes, but the processor looks again and finds the usual timeout long over.
    m.wait(0);
    EXPECT_EQ(m.shown, "         ") << "the register says that it shows the time";
}

TEST(cricket_display, shows_the_time_as_it_goes_by) {
    CricketMachine m;
    set_registers(m.cpu(), "dsp=12c00c00ffff c=300000000000");
    m.run({00734});
    // Five seconds stay within the 6.25 after which the display goes dark.
    m.wait(5 * second);
    EXPECT_EQ(m.shown, "12:00:05 ");
}

TEST(cricket_keys, wake_the_processor) {
    for (const bool patent : {false, true}) {
        // In variant 1 a key also sets bit 0 of s for as long as it is down; in variant 0 s stays
        // untouched.
        CricketMachine m({}, patent ? "1" : "0");
        m.run({00620});
        sim_key(*m.sim, 42, true);
        EXPECT_FALSE(m.r().sleeping);
        EXPECT_EQ(m.r().key_buf, 42);
        EXPECT_EQ(m.r().s, patent ? 1 : 0);
        sim_key(*m.sim, 42, false);
        EXPECT_EQ(m.r().s, 0);
        EXPECT_FALSE(m.r().key_down);
    }
}

TEST(cricket_reset, starts_the_firmware_and_keeps_the_time) {
    // The firmware sets the clock to 0, calculates and sleeps.
    const std::vector<rom_line> firmware = {
        {1, 0, 00034}, {1, 1, a_to_cl_rs}, {1, 2, 00120}, {1, 3, 01112}, {1, 4, 00620}};
    // All five words have run by the time the constructor returns, hence pc=5. The firmware's own
    // setting of the clock to 0 must not last, so cl shows noon again.
    CricketMachine m(firmware);
    EXPECT_TRUE(m.r().sleeping);
    EXPECT_EQ(m.r().pc, 5);
    EXPECT_EQ(m.r().a, 1u);
    EXPECT_EQ(m.r().cl, at(0x120000));
    m.wait(second);
    EXPECT_EQ(m.r().cl, at(0x120001));
    EXPECT_TRUE(m.r().sleeping);

    cricket_set_frozen_clock(*m.sim, 60);
    sim_reset(*m.sim);
    EXPECT_TRUE(m.r().frozen_time);
    EXPECT_EQ(m.r().cl, at(0x000100));
}

TEST(cricket_memory, is_rom_alone) {
    CricketMachine m;
    // Words have ten bits, addresses twelve, and there is only bank 0.
    EXPECT_TRUE(sim_write_rom(*m.sim, 0, 0x205, 0x3FF));
    EXPECT_FALSE(sim_write_rom(*m.sim, 0, 0x205, 0x400));
    EXPECT_FALSE(sim_write_rom(*m.sim, 0, 0x1000, 0));
    EXPECT_FALSE(sim_write_rom(*m.sim, 1, 0, 0));
    EXPECT_EQ(sim_read_rom(*m.sim, 0, 0x205), 0x3FF);
    EXPECT_FALSE(sim_read_rom(*m.sim, 0, 0x204));
    // A page has 256 words, so 0x205 made page 2 exist and no other.
    EXPECT_TRUE(sim_get_page_info(*m.sim, 0, 2));
    EXPECT_FALSE(sim_get_page_info(*m.sim, 0, 3));
    EXPECT_FALSE(sim_get_page_info(*m.sim, 0, 16));
    // The first address of this page would be 2 to the 32nd, which must not wrap round to 0.
    EXPECT_FALSE(sim_get_page_info(*m.sim, 0, 1 << 24));
    EXPECT_FALSE(sim_create_ram(*m.sim, 0, 1));
}

TEST(cricket_registers, refuse_what_the_processor_cannot_hold) {
    CricketMachine m;
    const std::string before = all_registers(m.cpu());
    const std::pair<const char*, uint64_t> impossible[] = {{"a", uint64_t{1} << 48},
                                                           {"p", 12},
                                                           {"sp", 2},
                                                           {"pc", 4096},
                                                           {"rom_page", 16},
                                                           {"clock_offset_us", uint64_t{1} << 63},
                                                           {"sw_base", 1 << 30}};
    for (const auto& [name, value] : impossible)
        EXPECT_FALSE(sim_write_register(m.cpu(), sim_find_register(m.cpu(), name), 0, value))
            << name;
    EXPECT_EQ(all_registers(m.cpu()), before);
    // The offset is signed: all ones mean -1 and are accepted, while the top bit alone, the most
    // negative number, was refused above.
    set_registers(m.cpu(), "clock_offset_us=ffffffffffffffff");
    EXPECT_EQ(m.r().clock_offset_us, -1);
}

// A state with other values would not open, and all that the watch holds would be gone.
TEST(cricket_registers, are_saved_with_values_that_they_take) {
    CricketMachine m;
    // Names the registers whose present value their own check would turn down. The save event
    // comes first because it changes some of them.
    const auto refused = [&] {
        sim_event(*m.sim, event_save_start);
        std::string names;
        for (size_t n = 0; n < m.cpu().detail->regs.size(); ++n) {
            uint64_t value = 0;
            sim_read_register(m.cpu(), static_cast<int>(n), 0, value);
            if (!sim_register_accepts(m.cpu(), static_cast<int>(n), 0, value))
                names += m.cpu().detail->regs[n].name;
        }
        return names;
    };
    set_registers(m.cpu(), "a=999999235959");
    m.run({a_to_cl});
    EXPECT_EQ(m.r().cl, 0x999999'235959u);
    EXPECT_EQ(refused(), "") << "the last day that it can be set to";
    m.r().clock_offset_us = cricket_latest_us;
    EXPECT_EQ(refused(), "") << "as changed in the debugger";
}

}  // namespace
