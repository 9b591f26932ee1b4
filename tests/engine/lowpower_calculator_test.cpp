// A calculator on the low-power board, from its files to its display, with firmware of our own.
#include <unistd.h>

#include <cmath>
#include <ctime>
#include <filesystem>
#include <fstream>

#include "engine/debug.h"
#include "engine/lowpower/calculator.h"
#include "engine/record.h"
#include "engine/woodstock/woodstock.h"
#include "pic_assembler.h"

namespace {

// Lights row 1 with a "0", or with a "1" while the key in its third column is down, and sleeps when
// that in the fifth is.
constexpr const char* firmware = R"(
        MOVLB 7
        MOVLW 0x20
        MOVWF IOCBN      ; the fifth column wakes it
        BSF INTCON,3
  scan: MOVLB 2
        CLRF LATA
        CLRF LATD
        MOVLW 0x84
        MOVWF LATA
        MOVLB 0
        MOVLW 0x3F
        BTFSS PORTB,3
        MOVLW 0x06
        BTFSC PORTB,5
        BRA show
        CLRF INTCON
        MOVLB 7
        CLRF 0x16        ; IOCBF
        BSF INTCON,3
        SLEEP
  show: MOVLB 2
        MOVWF LATD
        MOVLW 60
  wait: DECFSZ WREG,F    ; most of the time the digit is lit
        BRA wait
        BRA scan)";

constexpr size_t flash_bytes = 458753;

// The fixture builds a complete calculator from files. The constructor writes a program and a
// flash image for both firmware families, open() adds a definition and starts the calculator, and
// the display callback records what was lit in digit and updates. The callback holds a pointer to
// the fixture, so a calculator must not outlive it.
struct LowPower : testing::Test {
    // The process number keeps test programs that run side by side out of each other's files.
    // Within one process the tests follow one another, and each removes the folder when it is
    // done.
    std::filesystem::path folder = testing::TempDir() + "lowpower-" + std::to_string(getpid());
    std::string error;
    std::unique_ptr<sim_handle> sim;
    uint64_t digit = 0;  // the last one that was lit
    int updates = 0;

    LowPower() {
        std::filesystem::create_directories(folder);
        std::string program;
        for (const uint16_t word : assemble(firmware)) {
            // Each word goes out low byte first: MOVLW 0x20 is 0x3020 and becomes the bytes 20 30.
            program += static_cast<char>(word);
            program += static_cast<char>(word >> 8);
        }
        // Zero bytes, which the core reads as NOP, fill the program up to 32768 words. The length
        // has to be exact: OpensOnlyWithItsFirmware has files of two bytes less and two bytes more
        // refused.
        program.resize(65536);
        std::string flash(flash_bytes, '\xFF');
        // The HP-25's keys 11 and 12 stand in row 1, columns 3 and 5, the HP-34C's 11 in row 3.
        flash[2 * 128 + 7] = 11;
        // A model's key table is found at 128 times its type number, which is 2 for the 25C and 8
        // for the 34C. Here the offset within it is the column plus 4, so column 5 gives 2 * 128 +
        // 9 = 265. Key 13 gets no place in these tables, and ShowsADigitAndAnswersAKey depends on
        // that.
        flash[2 * 128 + 9] = 12;
        flash[8 * 128 + 17] = 11;
        // The text must be exactly 12 characters long, or all that follows it would move. With the
        // byte 0x34 at 0x4000 + 8 it makes "HP-34C" the name of type 8. Type 9 finds 0xFF at
        // 0x4009, which has no decimal digits, so its name is empty.
        flash.replace(0x37D5C, 12, "  HP-00C    ");
        flash[0x4008] = 0x34;
        for (const char* family : {"lp-woodstock", "lp-spice"}) {
            write(std::string(family) + ".bin", program);
            write(std::string(family) + "-flash.bin", flash);
        }
    }
    // A member is destroyed only after this body has run, so without the reset the calculator
    // would still be open while its folder is removed.
    ~LowPower() override {
        sim.reset();
        std::filesystem::remove_all(folder);
    }
    // The stream is a temporary, closed at the end of the statement, so the bytes can be read back
    // by the next call. The overload with three arguments writes a register instead of a file.
    void write(const std::string& name, const std::string& bytes) {
        std::ofstream(folder / name, std::ios::binary) << bytes;
    }
    // Returns null when the calculator is refused, with the reason in error. In "sim = open(...)"
    // the new calculator is made while the old one still exists, so a test that needs the old one
    // closed first has to reset sim itself. The model decides which firmware family is loaded, not
    // the platform: "34c" takes lp-spice.bin even with the default platform.
    std::unique_ptr<sim_handle> open(const std::string& model,
                                     const std::string& platform = "woodstock") {
        const std::string display = platform == "spice" ? "act" : "rom_0_anode_driver";
        write("calculator.qcf",
              "<calcdef version='1.0' arch='woodstock' arch_variant='0x88' platform='" + platform +
                  "' model='" + model + "'><chip id='" + display +
                  "' type='woodstock_act'><inst_clock freq='1000000'/>"
                  "<chargen type='segment' count='8'><char id='48'>abcdef..</char></chargen></chip>"
                  "<keyboard><key user_keycode='1' hw_keycode='11'/>"
                  "<key user_keycode='2' hw_keycode='12'/><key user_keycode='3' hw_keycode='13'/>"
                  "<switch number='1'><switch_pos position='1'><flag number='f2' value='1'/>"
                  "</switch_pos></switch></keyboard></calcdef>");
        auto opened = sim_init((folder / "calculator.qcf").string(),
                               [this](int, const segment_words& words) {
                                   // Counting updates apart from digit lets a test see that a
                                   // sleeping calculator reports nothing at all, not even a dark
                                   // display.
                                   if (words[0])
                                       digit = words[0];  // dark for a moment between two scans
                                   ++updates;
                               },
                               error);
        if (opened) sim_start(*opened);
        return opened;
    }
    // The reference belongs to the calculator now in sim. Fetch it again after each new open().
    lp_calc& calc() { return *lp_calc_of(*sim); }
    chip& board_chip() { return *sim_find_chip(*sim, "Rezirorev LP"); }
    uint64_t read(const char* name, int n = 0) {
        return sim_register(board_chip(), name, n).value();
    }
    // Returns whether the board accepted the value. A refusal is a normal answer here, which
    // RegistersRefuseWhatTheBoardCannotHold relies on.
    bool write(const char* name, int n, uint64_t value) {
        return sim_write_register(board_chip(), sim_find_register(board_chip(), name), n, value);
    }
};

TEST_F(LowPower, ShowsADigitAndAnswersAKey) {
    sim = open("25C");
    ASSERT_TRUE(sim) << error;
    // Ten words are 2240 core cycles. One round of the firmware's scan takes a little under 200,
    // so the digit has been lit several times by then.
    sim_advance(*sim, 10);
    EXPECT_EQ(digit, 0x3F);
    EXPECT_EQ(sim->cycle_count, 10u);
    // 4 million core cycles a second against 1 MHz with 56 bits a word.
    EXPECT_EQ(calc().board.pic.cycle / 224, 10u);

    sim_key(*sim, 1, true);
    // Two words give the core 448 cycles, enough for a whole scan after the key has changed,
    // wherever in the scan the change fell.
    sim_advance(*sim, 2);
    EXPECT_EQ(digit, 0x06);
    sim_key(*sim, 1, false);
    sim_advance(*sim, 2);
    EXPECT_EQ(digit, 0x3F);

    sim_key(*sim, 2, true);
    sim_advance(*sim, 2);
    EXPECT_TRUE(qd_lp_asleep(*sim));
    EXPECT_EQ(qd_lp_display(*sim), segment_words{});
    const uint64_t awake_cycles = sim->cycle_count;
    const int told = updates;
    // Letting go does not wake the firmware: IOCBN holds 0x20, which reacts to a falling level in
    // the fifth column, and a released key lets the level rise. Pressing it again makes it fall,
    // and the board is awake as soon as that call returns, without an advance.
    sim_key(*sim, 2, false);
    sim_advance(*sim, 5);
    EXPECT_EQ(sim->cycle_count, awake_cycles);
    EXPECT_EQ(updates, told) << "nothing changed";
    sim_key(*sim, 2, true);
    EXPECT_FALSE(qd_lp_asleep(*sim));

    // A key that the firmware does not know goes to the processor, which stands still.
    sim_key(*sim, 3, true);
    EXPECT_TRUE(woodstock(*sim).key_flag);
    EXPECT_EQ(woodstock(*sim).pc, 0);
}

TEST_F(LowPower, KnowsWhereItsProgramStands) {
    sim = open("25C");
    ASSERT_TRUE(sim) << error;
    EXPECT_EQ(sim_debug_user_step_limit(*sim), 49);
    // The version tells whether the stored program may have changed. Writing the position in M1
    // must leave it alone, while writing memory register 9, which starts at 0x120 + 7 * 9 because
    // a register takes seven bytes, must change it.
    const uint64_t version = sim_program_storage_version(*sim);
    write("mem", 0xE7, 0x70);  // the digits of M1, two a byte
    write("mem", 0xE8, 0x02);
    // The step's units are the high digit of 0xE7 and its tens the low digit of 0xE8: 7 and 2 give
    // 27.
    EXPECT_EQ(sim_program_position_now(*sim).step, 27u);
    EXPECT_EQ(sim_program_storage_version(*sim), version);
    write("mem", 0x120 + 7 * 9, 1);
    EXPECT_NE(sim_program_storage_version(*sim), version);
    EXPECT_FALSE(sim_program_open(*sim).program.firmware) << "its processor cannot be stopped";
}

TEST_F(LowPower, OpensOnlyWithItsFirmware) {
    const auto refusal = [&](const std::string& model) {
        // Emptied first, so that a message left by an earlier refusal cannot pass for this one.
        error.clear();
        EXPECT_FALSE(open(model));
        return error;
    };
    // The board can take on the guise of a 67, as type 11 in TellsWhichModelItPlays, but a
    // definition cannot start out as one.
    EXPECT_EQ(refusal("67"), "There is no low-power board for the \"67\".");
    std::filesystem::remove(folder / "lp-woodstock.bin");
    EXPECT_EQ(refusal("21"),
              "The low-power board's firmware is missing. Put lp-woodstock.bin into the folder of "
              "the calculator's definition.");
    std::filesystem::remove(folder / "lp-woodstock-flash.bin");
    EXPECT_NE(refusal("21").find("lp-woodstock.bin and lp-woodstock-flash.bin"), std::string::npos);
    EXPECT_TRUE(open("34c")) << "the other family has its own";

    const std::string good(65536, '\0');
    // Two wrong lengths, 65534 and 65538 bytes, and one right length filled with 0x4040, which
    // does not fit the 14 bits of a program word.
    for (const std::string& program : {good.substr(2), good + "  ", std::string(65536, '\x40')}) {
        write("lp-spice.bin", program);
        EXPECT_TRUE(refusal("34c").starts_with("lp-spice.bin is not a program"));
    }
    // The program has to be acceptable again, or the refusal would name it and not the flash
    // image.
    write("lp-spice.bin", good);
    // One byte more than 512 KiB.
    write("lp-spice-flash.bin", std::string(524289, ' '));
    EXPECT_TRUE(refusal("34c").starts_with("lp-spice-flash.bin is not a flash image"));
}

TEST_F(LowPower, StateGoesOutAndComesBack) {
    sim = open("25c");
    ASSERT_TRUE(sim) << error;
    EXPECT_EQ(board_chip().detail->regs.size(), 62u);
    sim_key(*sim, 1, true);
    sim_advance(*sim, 3);
    calc().board.flash[0x1234] = 0x56;
    // Compared with the file, this byte would look unchanged and be left out of the state. It has
    // to be compared with what the calculator had after opening.
    calc().board.flash[lp_model_at] = 0xFF;  // as in the file, but the calculator began as a 25C
    calc().board.rtc.registers[10] = 0x59;

    // As a saved state does it: what the factory gives anyway is left out.
    struct saved {
        int reg, element;
        uint64_t value;
    };
    std::vector<saved> state;
    const auto regs = board_chip().detail->regs;
    for (int reg = 0; reg < static_cast<int>(regs.size()); ++reg)
        for (int n = 0; n < regs[static_cast<size_t>(reg)].count; ++n) {
            uint64_t value = 0;
            ASSERT_TRUE(sim_read_register(board_chip(), reg, n, value));
            if (!qd_lp_factory_value(*sim, board_chip(), reg, n, value))
                state.push_back({reg, n, value});
        }
    // The limit shows that the leaving out works. The memory alone has thousands of elements.
    EXPECT_LT(state.size(), 250u);
    const auto before = static_cast<lp_pic_state>(calc().board.pic);

    sim = open("25c");
    // These 77 words change memory and the cycle count, so the elements left out above match at
    // the end only if the restore brings back their factory values too.
    sim_advance(*sim, 77);
    sim_event(*sim, event_restore_start);
    for (const saved& one : state)
        EXPECT_TRUE(sim_write_register(board_chip(), one.reg, one.element, one.value))
            << regs[static_cast<size_t>(one.reg)].name;
    sim_event(*sim, event_restore_done);
    EXPECT_EQ(sim_restore_fault(*sim, true), "");
    EXPECT_EQ(calc().board.pic.mem, before.mem);
    EXPECT_EQ(calc().board.pic.cycle, before.cycle);
    EXPECT_EQ(calc().board.flash[0x1234], 0x56);
    EXPECT_EQ(calc().board.flash[lp_model_at], 0xFF);
    EXPECT_EQ(calc().board.rtc.registers[10], 0x59);
    // The new calculator had no key down and last lit 0x3F. Nothing has been advanced since the
    // restore, so the 0x06 comes from the restore itself.
    EXPECT_EQ(digit, 0x06);

    write("image", 0, 1);
    EXPECT_NE(sim_restore_fault(*sim, false), "") << "of another firmware";
}

TEST_F(LowPower, RegistersRefuseWhatTheBoardCannotHold) {
    sim = open("34c", "spice");
    ASSERT_TRUE(sim) << error;
    // Each value lies outside its register's range. The program counter, for one, has 15 bits, so
    // 0x8000 is the first it cannot hold. The balance is zero or a debt of cycles, so 1 is refused
    // and ~0, which is -1, is taken.
    const std::pair<const char*, uint64_t> cases[] = {
        {"slot", 12},       {"row", 13},
        {"sst_count", 257}, {"ir_length", 49},
        {"balance", 1},     {"t1cki_hz", 32769},
        {"t1_presc", 8},    {"t1cki_phase", 4'000'000},
        {"pc", 0x8000},     {"rtc_offset", 1ull << 62}};
    for (const auto& [name, value] : cases) EXPECT_FALSE(write(name, 0, value)) << name;
    EXPECT_TRUE(write("balance", 0, ~uint64_t{0}));
    // The register holds signed microseconds and the clock's offset seconds, so -1'500'000 becomes
    // -1.5.
    EXPECT_TRUE(write("rtc_offset", 0, static_cast<uint64_t>(-1'500'000)));
    EXPECT_EQ(calc().board.rtc.offset, -1.5);
    EXPECT_EQ(read("rtc_offset"), static_cast<uint64_t>(-1'500'000));
    // Whatever memory and stack hold, the core keeps to them.
    for (int n = 0; n < 4096; ++n) write("mem", n, 0xFF);
    write("fresh", 0, 1);
    // There is nothing to compare: the test passes if the core gets through 50 words without
    // reaching outside its arrays.
    sim_advance(*sim, 50);
}

TEST_F(LowPower, ClockShowsLocalTimeAndOutlivesTheCalculator) {
    // POSIX counts this sign westward, so XYZ-3 is three hours ahead of UTC: 3 * 3600 = 10800
    // seconds.
    setenv("TZ", "XYZ-3", 1);
    tzset();
    sim = open("34c", "spice");
    ASSERT_TRUE(sim) << error;
    const auto offset = [&] { return std::lround(calc().board.rtc.offset); };
    EXPECT_EQ(offset(), 10800);
    calc().board.rtc.registers[10] = 0x42;
    qd_lp_publish(*sim);
    // Closed before the next one opens, so that the 33e can only find what was published and not a
    // calculator still running.
    sim.reset();
    sim = open("33e", "spice");
    EXPECT_EQ(calc().board.rtc.registers[10], 0x42);
    // A restored state may bring an old offset with it. The end of the restore sets the clock to
    // local time again, so the 5 does not stay.
    calc().board.rtc.offset = 5;
    sim_event(*sim, event_restore_done);
    EXPECT_EQ(offset(), 10800);
    sim.reset();
    sim = open("25c");
    EXPECT_EQ(calc().board.rtc.registers[10], 0) << "the other family's";
    // The time zone belongs to the whole process and would otherwise reach the tests that follow.
    unsetenv("TZ");
    tzset();
}

TEST_F(LowPower, WritingFlashRunsFaster) {
    sim = open("25c");
    ASSERT_TRUE(sim) << error;
    // The first word falls within this time and gives the core 16 * 224 cycles, the second gives
    // it the usual 224: 16, then 17.
    calc().board.flash_active_until = 1;
    sim_advance(*sim, 1);
    EXPECT_EQ(calc().board.pic.cycle / 224, 16u);
    sim_advance(*sim, 1);
    EXPECT_EQ(calc().board.pic.cycle / 224, 17u);
}

TEST_F(LowPower, TellsWhichModelItPlays) {
    sim = open("25c");
    ASSERT_TRUE(sim) << error;
    // This reference ends with the calculator it came from, so the Spice part below goes through
    // calc() again.
    auto& mem = calc().board.pic.mem;
    EXPECT_EQ(qd_lp_own_type(*sim), 2);
    EXPECT_EQ(qd_lp_running(*sim), 2);
    mem[sfr::intcon] |= pic_bit::peie;
    // A key of the calculator in hand becomes a list of keys of the model being played: key 13
    // needs two on the 67, and key 18 has no counterpart on the 35, which gives an empty list.
    // Type 17 is no model, so both its name and its list are empty.
    struct {
        int type;
        const char* model;
        int key;
        std::vector<int> keys;
    } const cases[] = {{3, "27", 25, {25}},  {11, "67", 13, {21, 13}}, {12, "35", 25, {15}},
                       {12, "35", 13, {13}}, {12, "35", 18, {}},       {17, "", 13, {}}};
    for (const auto& c : cases) {
        mem[0x4D3] = static_cast<uint8_t>(c.type);
        EXPECT_EQ(qd_lp_active_model(*sim), c.model);
        EXPECT_EQ(qd_lp_model_keys(*sim, c.key), c.keys) << c.model << ", " << c.key;
    }
    EXPECT_EQ(qd_lp_model_name(*sim, 8), "HP-34C");
    EXPECT_EQ(qd_lp_model_name(*sim, 9), "") << "no digits";
    EXPECT_STREQ(qd_lp_guise_face(*sim, 11).labels, "ABCDE");

    // One digit a byte, the lowest first: the bytes 0 to 9 and then 0 to 3 read as
    // 0x32109876543210.
    for (int n = 0; n < 14; ++n) mem[0xBC + static_cast<size_t>(n)] = static_cast<uint8_t>(n % 10);
    EXPECT_EQ(qd_lp_act_register(*sim, "c"), 0x32109876543210u);
    // Register 11 lies across the end of a bank: places 77 to 83.
    for (size_t n = 0; n < 3; ++n) mem[0x120 + 77 + n] = static_cast<uint8_t>(n + 1);
    // A bank holds 80 of these bytes. Register 11 starts at 11 * 7 = 77, so three bytes end the
    // bank at 0x16F and four go on at 0x1A0, with the lowest byte first.
    for (size_t n = 0; n < 4; ++n) mem[0x1A0 + n] = static_cast<uint8_t>(n + 4);
    EXPECT_EQ(qd_lp_act_ram(*sim, 11), 0x07060504030201u);
    EXPECT_EQ(qd_lp_act_ram(*sim, 64), 0u);

    sim = open("34c", "spice");
    calc().board.pic.mem[sfr::intcon] |= pic_bit::peie;
    calc().board.pic.mem[0x4D3] = 3;
    EXPECT_EQ(qd_lp_running(*sim), -1) << "not a Spice";
    // Row 3 of the Spice counts its columns from the left again.
    EXPECT_EQ(calc().keymap[11], 0x32);
}

TEST_F(LowPower, SwitchesSetPowerAndRun) {
    sim = open("25c");
    ASSERT_TRUE(sim) << error;
    EXPECT_TRUE(qd_lp_run_slide_right(*sim));
    // Switch 1 is the run slide, which the firmware sees as bit 4 of the first port. Switch 0,
    // further down, is the power.
    sim_set_switch(*sim, 1, 0);
    EXPECT_FALSE(qd_lp_run_slide_right(*sim));
    EXPECT_EQ(calc().board.pic.pins[0] & 0x10, 0);
    sim_set_switch(*sim, 1, 1);
    EXPECT_EQ(calc().board.pic.pins[0] & 0x10, 0x10);
    qd_lp_run_slide(*sim, false);
    EXPECT_FALSE(qd_lp_run_slide_right(*sim));
    // The mode comes from the firmware's own memory and not from the slide, which stands on the
    // left for both of these checks.
    calc().board.pic.mem[0x5D] = 0;
    EXPECT_TRUE(qd_lp_program_mode(*sim));
    calc().board.pic.mem[0x5D] = 1;
    EXPECT_FALSE(qd_lp_program_mode(*sim));
    sim_set_switch(*sim, 0, 0);
    EXPECT_FALSE(qd_lp_powered(*sim));
    EXPECT_EQ(calc().board.ts, 1);
}

TEST_F(LowPower, GoesBackToWhatTheFactoryGave) {
    sim = open("25c");
    ASSERT_TRUE(sim) << error;
    // Taken after opening, as opening already changes the image from what the file holds.
    const auto flash = calc().board.flash;
    calc().board.flash[0x1234] = 0x56;
    calc().board.type = 3;
    sim_advance(*sim, 5);
    qd_lp_factory_reset(*sim);
    EXPECT_EQ(calc().board.flash, flash);
    EXPECT_EQ(qd_lp_running(*sim), 2);
    EXPECT_EQ(calc().board.pic.cycle, 0u);
}

TEST_F(LowPower, HostsSettingsReachEveryBoard) {
    sim = open("25c");
    ASSERT_TRUE(sim) << error;
    uint8_t& may_sleep = calc().board.pic.mem[0x4D0];
    may_sleep = 0x03;
    // These two calls name no calculator. They hold for the process, and a board takes them over
    // when it is next advanced.
    qd_lp_set_keep_awake(true);
    qd_lp_set_host_sensors(1.5, 200);
    sim_advance(*sim, 1);
    // Only bit 0 is cleared while the host keeps the board awake. The other bit stays, and bit 0
    // returns once the setting is withdrawn.
    EXPECT_EQ(may_sleep, 0x02);
    // The board does not pass on 1.5 volts and 200 degrees but works with 3.0 and 20.0.
    EXPECT_EQ(calc().board.volts, 3.0);
    EXPECT_EQ(calc().board.celsius, 20.0);
    qd_lp_set_keep_awake(false);
    sim_advance(*sim, 1);
    EXPECT_EQ(may_sleep, 0x03);
}

TEST_F(LowPower, DoubleRunsInSilence) {
    sim = open("25c");
    ASSERT_TRUE(sim) << error;
    int bytes = 0;
    qd_lp_transport(board_chip(), [&](uint8_t, bool, bool) { ++bytes; });
    sim_key(*sim, 1, true);
    sim_advance(*sim, 5);
    auto copy = open("25c");
    ASSERT_TRUE(qd_lp_copy_for_readback(*copy, *sim));
    sim_advance(*copy, 1);
    sim_advance(*copy, 1);
    // Both calculators report to the same digit, so each display is asked for directly. The held
    // key of the original does not go over to the copy.
    EXPECT_EQ(qd_lp_display(*copy)->at(0), 0x3F) << "no key is down";
    EXPECT_EQ(qd_lp_display(*sim)->at(0), 0x06);
    EXPECT_FALSE(lp_calc_of(*copy)->board.on.infrared);
    // The original keeps its transport, and this one call makes the count 1, so the copy has sent
    // nothing through it.
    calc().board.on.infrared(65, false, false);
    EXPECT_EQ(bytes, 1);
    EXPECT_FALSE(qd_lp_copy_for_readback(*open("27"), *sim));
}

TEST_F(LowPower, BreakpointsOfTheStandingProcessorDoNotStopIt) {
    sim = open("25c");
    ASSERT_TRUE(sim) << error;
    // The processor stands at address 0 the whole time, so a breakpoint there would stop the
    // calculator at once if it were heeded.
    sim_set_breakpoint(*sim, 0);
    sim_advance(*sim, 10);
    EXPECT_TRUE(sim->running);
}

}  // namespace
