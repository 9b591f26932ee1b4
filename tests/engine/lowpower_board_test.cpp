// What surrounds the core on the low-power board, driven from its pins as firmware would.
#include <cmath>
#include <memory>

#include "engine/lowpower/board.h"
#include "engine/lowpower/board_parts.h"
#include "engine/lowpower/clock.h"

#include <gtest/gtest.h>

namespace {

// Drives the board by writing port registers and exchanging SPI bytes, then looks at what its
// parts made of that: display, keys, flash, infrared, buzzer, sensors and clock chip. Two times
// are moved separately: wait adds processor cycles, on which display and flash depend, and wall is
// the host's time in seconds, which the clock chip reads. Every test must call open first, since
// the board does not exist before.
struct Board : testing::Test {
    std::unique_ptr<lp_board> b;
    double wall = 1'700'000'000;  // 2023-11-14 22:13:20

    void open(lp_board_type type = lp_woodstock) {
        b = std::make_unique<lp_board>(type);
        b->on.wall_clock = [this] { return wall; };
    }
    void put(unsigned address, int value) {
        pic_write(b->pic, address, static_cast<uint8_t>(value));
    }
    // One transaction with a chip, with the bytes that came back.
    std::vector<int> flash(std::vector<int> sent) { return transaction(1, sent); }
    std::vector<int> clock(std::vector<int> sent) { return transaction(2, sent); }
    // A low bit in LATE selects a chip: 1 leaves bit 1 low for the flash, 2 leaves bit 0 low for
    // the clock, and 3 releases both and ends the transaction. One byte comes back for each sent,
    // so an answer starts after the command and address bytes.
    std::vector<int> transaction(int late, const std::vector<int>& sent) {
        std::vector<int> received;
        put(sfr::late, late);
        for (const int byte : sent)
            received.push_back(b->pic.hooks.spi(static_cast<uint8_t>(byte)));
        put(sfr::late, 3);
        return received;
    }
    void wait(uint64_t cycles) { b->pic.cycle += cycles; }
    // The clock chip asks for attention by pulling this pin low.
    bool clock_interrupts() { return !(b->pic.pins[1] & 1); }
};

TEST_F(Board, WoodstockDisplayAndKeysShareTheirRows) {
    open();
    wait(100000);
    EXPECT_EQ(lp_board_display(*b)[0], 0);
    put(sfr::latd, 0x06);
    put(sfr::lata, 0x84);  // row 1
    put(sfr::latd, 0x5B);
    // The blank must not count for row 1, which keeps the last segments lit while it was selected,
    // 0x5B.
    put(sfr::latd, 0x00);  // blanked before the next row
    put(sfr::lata, 0x42);  // row 6
    put(sfr::latd, 0x7F);
    EXPECT_EQ(lp_board_display(*b)[0], 0x5B);
    EXPECT_EQ(lp_board_display(*b)[5], 0x7F);

    lp_board_key(*b, 1, 3, true);
    EXPECT_EQ(b->pic.pins[1] & 0x3E, 0x3E) << "another row is selected";
    put(sfr::lata, 0x84);
    // Columns are bits 1 to 5 and a pressed key pulls its bit low: 0x3E without 0x08 is 0x36.
    EXPECT_EQ(b->pic.pins[1] & 0x3E, 0x36);
    lp_board_key(*b, 1, 3, false);
    EXPECT_EQ(b->pic.pins[1] & 0x3E, 0x3E);
    // Places outside the matrix must leave the key state alone.
    for (const auto& [row, column] : {std::pair{0, 1}, {13, 1}, {1, 0}, {1, 6}, {-1, -1}})
        lp_board_key(*b, row, column, true);
    EXPECT_EQ(b->keys, decltype(b->keys){});

    // Row 6 was last lit before this wait. It stays for exactly 80000 cycles and is gone one
    // later.
    wait(80000);
    EXPECT_EQ(lp_board_display(*b)[5], 0x7F);
    wait(1);
    EXPECT_EQ(lp_board_display(*b)[5], 0) << "nobody lights it";
}

TEST_F(Board, WoodstockDigitsStayWhileTheirRowIsDark) {
    open();
    const auto digit = [&](uint64_t dark, int segments, uint64_t lit) {
        put(sfr::latd, 0);
        put(sfr::lata, 0x84);
        wait(dark);
        EXPECT_EQ(lp_board_display(*b)[0], 0x5B);
        put(sfr::latd, segments);
        wait(lit);
        put(sfr::lata, 0);
    };
    put(sfr::lata, 0x84);
    put(sfr::latd, 0x5B);
    put(sfr::lata, 0);
    digit(5, 0x5B, 500);
    // Twenty-five dark cycles are too few to take the digit away; the 500 below are enough.
    digit(5, 0, 20);
    EXPECT_EQ(lp_board_display(*b)[0], 0x5B);
    digit(5, 0, 500);
    EXPECT_EQ(lp_board_display(*b)[0], 0) << "a place without a digit";
}

TEST_F(Board, SpiceDisplayLatchesAPositionWhenItIsLeft) {
    open(lp_spice);
    // Blanks first and selects last, so that no position gets its neighbour's segments.
    const auto light = [&](int lata, int latd, int late, uint64_t cycles) {
        put(sfr::lata, 0);
        put(sfr::late, late);
        put(sfr::latd, latd);
        put(sfr::lata, lata);
        wait(cycles);
    };
    wait(1000);
    light(0xB0, 0xF4, 7, 30);  // all nine segments of position 7
    EXPECT_EQ(b->scan.row, 1);
    // One cycle less than above, which is too short to be shown.
    light(0x40, 0x06, 0, 29);
    // Leaves the last position, since nothing is taken over before that.
    light(0, 0, 0, 0);
    EXPECT_EQ(lp_board_display(*b)[7], 0x1FF);
    EXPECT_EQ(lp_board_display(*b)[1], 0);
    EXPECT_EQ(b->scan.row, 0);
}

TEST_F(Board, FlashProgramsOnlyWhenItIsAllowedTo) {
    open();
    const auto ready = [&] { wait(200000); };
    // Without the write enable, 0x06, the byte stays erased, though the chip still counts as
    // active.
    flash({0x02, 0, 0, 0, 0x12});
    EXPECT_EQ(b->flash[0], 0xFF);
    EXPECT_TRUE(lp_board_flash_active(*b));

    // 300 bytes: the first 256 count, and go round within the page.
    std::vector<int> page{0x02, 0x01, 0x00, 0xF0};
    for (int n = 0; n < 300; ++n) page.push_back(n < 256 ? n : 0);
    flash({0x06});
    flash(page);
    EXPECT_EQ(b->flash[0x100F0], 0);
    // Sixteen bytes fill 0xF0 to 0xFF, so byte 16 goes to the start of the page and byte 255 ends
    // at 0xEF. The zeros after it would show here if they counted.
    EXPECT_EQ(b->flash[0x10000], 0x10);
    EXPECT_EQ(b->flash[0x100EF], 0xFF);
    EXPECT_EQ(b->flash[0x10100], 0xFF);
    EXPECT_EQ(flash({0x05, 0}), (std::vector{0, 1})) << "busy, and disabled again";
    EXPECT_EQ(flash({0x03, 1, 0, 0, 0}).back(), 0xFF) << "busy";
    ready();
    // Reading does not go round as programming does: after 0x100FF comes 0x10100, still erased.
    EXPECT_EQ(flash({0x03, 1, 0, 0xFF, 0, 0}), (std::vector{0, 0, 0, 0, 0x0F, 0xFF}));

    flash({0x06});
    // Any address within the 4096 bytes will do; 0x10FFF erases 0x100F0 as well.
    flash({0x20, 0x01, 0x0F, 0xFF});
    EXPECT_EQ(b->flash[0x100F0], 0xFF);
    // The program and the erase; the refused command is not counted.
    EXPECT_EQ(b->writes, 2u);
    ready();

    // All protected, then none.
    for (const auto& [protection, expected] : {std::pair{7, 0xFF}, {13, 0x00}}) {
        flash({0x06});
        flash({0x01, protection << 2});
        ready();
        // The status write has used up the first enable, so the program needs its own.
        flash({0x06});
        flash({0x02, 0, 0, 0, 0});
        EXPECT_EQ(b->flash[0], expected);
        ready();
    }
}

TEST_F(Board, FlashKnowsTheFirmwaresHabits) {
    open();
    // Of two blocks of 128 zeros only the one at 0x6D080 reads as erased. A single other byte,
    // even its last at 0x6D0FF, brings the stored zeros back.
    std::fill_n(b->flash.begin() + 0x6D080, 128, 0);
    std::fill_n(b->flash.begin() + 0x6DA00, 128, 0);
    EXPECT_EQ(flash({0x03, 0x06, 0xD0, 0x80, 0}).back(), 0xFF);
    EXPECT_EQ(flash({0x03, 0x06, 0xDA, 0x00, 0}).back(), 0);
    b->flash[0x6D0FF] = 1;
    EXPECT_EQ(flash({0x03, 0x06, 0xD0, 0x80, 0}).back(), 0);
    // The model that the firmware chooses.
    for (const auto& [model, type] : {std::pair{16, 16}, {0, 0}}) {
        // Programming only clears bits, so the byte is erased before each new model.
        b->flash[0x6F003] = 0xFF;
        wait(200000);
        flash({0x06});
        flash({0x02, 0x06, 0xF0, 0x00, 0xFF, 0xFF, 0xFF, model});
        EXPECT_EQ(b->type, type);
    }
    b->flash[0x6F003] = 0xFF;
    wait(200000);
    flash({0x06});
    // 17 is no model, so the type stays as it was.
    flash({0x02, 0x06, 0xF0, 0x03, 17});
    EXPECT_EQ(b->type, 0);
}

TEST_F(Board, ACoreThatRestartsIsNotBlockedByOldTimes) {
    open();
    // The erase then ends at a cycle far ahead of a count that begins again, and must not look
    // busy until that is reached.
    wait(1'000'000);
    flash({0x06});
    flash({0x20, 0, 0, 0});
    lp_pic_reset(b->pic);
    EXPECT_EQ(flash({0x05, 0}).back() & 1, 0);
    EXPECT_FALSE(lp_board_flash_active(*b));
}

TEST_F(Board, InfraredFramesBecomeBytes) {
    open();
    std::string bytes, line;
    b->on.infrared = [&](uint8_t byte, bool, bool) { bytes += static_cast<char>(byte); };
    b->on.infrared_line = [&](std::string_view text) { line = text; };
    put(sfr::pr2, 121);
    // A half bit lasts 14 periods of the timer, each of PR2 + 1 = 122 cycles.
    constexpr uint64_t half_bit = 122 * 14;
    const auto send = [&](char character, uint32_t extra = 0) {
        // Three bursts open the frame, then come twelve bits of two halves: four that are 0 here
        // and the character, highest bit first. A 1 has its burst in the first half and a 0 in the
        // second, which makes 3 + 24 = 27 slots.
        uint32_t slots = 7;
        for (int n = 0; n < 12; ++n)
            slots |= (n >= 4 && character >> (11 - n) & 1 ? 1u : 2u) << (3 + 2 * n);
        slots |= extra;
        for (int n = 0; n < 27; ++n) {
            if (slots >> n & 1) {
                put(sfr::latc, 2);
                put(sfr::latc, 0);
            }
            wait(half_bit);
        }
        // A silence longer than any within a frame ends it.
        wait(4 * half_bit);
        lp_infrared_after_run(*b);
    };
    wait(1000);
    for (const char character : {'H', 'P'}) send(character);
    // Slots 17 and 18 are the two halves of one bit. With a burst in both the bit has no value,
    // and the character must be dropped.
    send('x', 3u << 17);  // a bit with both its halves
    send('\n');
    EXPECT_EQ(bytes, "HP\n");
    EXPECT_EQ(line, "HP");
}

TEST_F(Board, BuzzerFollowsItsPwm) {
    open();
    std::string heard;
    b->on.sound = [&](bool on, double hz) {
        heard += on ? "on " + std::to_string(std::lround(hz)) + " " : "off ";
    };
    put(sfr::pr2, 249);
    put(sfr::ccpr1l, 125);
    put(sfr::ccp1con, 0x0C);
    // The duty is set but the timer stands still, so nothing is heard yet.
    lp_board_run(*b, 10);
    // 250 counts of 4 cycles make 1000 cycles, which is 4000 Hz at four million cycles a second.
    // Later runs report nothing until the sound changes.
    put(sfr::t2con, 0x05);  // 1:4
    lp_board_run(*b, 10);
    lp_board_run(*b, 10);
    lp_board_reset(*b);
    lp_board_run(*b, 10);
    EXPECT_EQ(heard, "on 4000 off ");
}

// The firmware's own arithmetic gets the values back.
TEST_F(Board, BatteryAndTemperatureAreReadBackAsTheyAre) {
    open();
    for (const double volts : {2.1, 2.5, 3.0, 3.3, 5.5})
        for (const double celsius : {-10.0, 20.0, 45.0}) {
            lp_board_set_sensors(*b, volts, celsius);
            const int supply = lp_adc_reading(*b, 31), indicator = lp_adc_reading(*b, 30);
            // The reading falls as the supply rises: 699 gives 174 and then 301 for 3.0 volts.
            // Near 5.5 volts one step of the divisor is worth over 5, hence the wider tolerance.
            EXPECT_NEAR(52429 / (supply / 4), 100 * volts, volts < 5 ? 2 : 4);
            EXPECT_NEAR(512 - (2095104 - 2048 * indicator) / supply * 128 / 338, celsius, 1);
        }
    // Neither value gets through: 5.5 volts and 45 degrees are still those of the loop's last
    // round.
    lp_board_set_sensors(*b, -1, 150);
    EXPECT_EQ(b->celsius, 45);
    EXPECT_EQ(b->volts, 5.5);
    EXPECT_EQ(lp_adc_reading(*b, 5), 0);
}

TEST_F(Board, ClockTellsTheTime) {
    open();
    // Bit 7 of the first byte means reading, the rest is the first register, here the seconds.
    EXPECT_EQ(clock({0x83, 0, 0, 0, 0, 0, 0, 0}),
              (std::vector{0, 0x20, 0x13, 0x22, 0x14, 0, 0x11, 0x23}));
    // In twelve-hour mode 0x20 marks the afternoon, so 22 hours read as 0x30, midnight as 0x12 and
    // 13 hours as 0x21.
    clock({0x00, 0x04});  // twelve hours
    EXPECT_EQ(clock({0x85, 0}).back(), 0x30);
    wall -= 79200;  // 00:13:20
    EXPECT_EQ(clock({0x85, 0}).back(), 0x12);
    wall += 13 * 3600;
    EXPECT_EQ(clock({0x85, 0}).back(), 0x21);
    EXPECT_EQ(b->pic.hooks.spi(0), 0xFF) << "nobody is selected";
}

TEST_F(Board, ClockTakesADateAsAWhole) {
    open();
    // 2024-02-29 23:59:58 in one transaction: field by field, the 29th would have met November.
    clock({0x03, 0x58, 0x59, 0x23, 0x29, 0x04, 0x02, 0x24});
    // Three seconds pass midnight and, in a leap year, lead from 29 February to 1 March.
    wall += 3;
    EXPECT_EQ(clock({0x83, 0, 0, 0, 0, 0, 0, 0}),
              (std::vector{0, 0x01, 0, 0, 0x01, 0x04, 0x03, 0x24}));
    clock({0x08, 0x31});  // no such month
    EXPECT_EQ(clock({0x88, 0}).back(), 0x03);
    // In twelve-hour mode an afternoon stays one.
    clock({0x00, 0x04});
    // Nine in the evening, 0x20 + 0x09, which reads as 21 hours once the mode is back.
    clock({0x05, 0x29});
    clock({0x00, 0x00});
    EXPECT_EQ(clock({0x85, 0}).back(), 0x21);
}

TEST_F(Board, ClockReturnsToTheHostsTimeAfterAFullDate) {
    open();
    int calls = 0;
    // During the call the new date must still be readable, before the host's time takes over
    // again.
    b->on.clock_set = [&] {
        ++calls;
        EXPECT_EQ(lp_civil_of(lp_rtc_time(b->rtc, wall)).year, 2030);
    };
    clock({0x03, 0, 0, 0, 1, 0, 1, 0x30});
    EXPECT_EQ(calls, 0);
    // Only a transaction that runs from register 0 through the year counts as a full setting; the
    // one above began at the seconds.
    clock({0x00, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0x30});
    EXPECT_EQ(calls, 1);
}

TEST_F(Board, ClockInterruptsBySecondMinuteAndAlarm) {
    open();
    const auto after = [&](double seconds) {
        wall += seconds;
        lp_board_run(*b, 1);
        const bool interrupts = clock_interrupts();
        // Clears the flags but keeps the alarm's enable bit, so that each call sees only its own
        // interrupt.
        clock({0x01, b->rtc.registers[1] & 0x02});  // the flags
        EXPECT_FALSE(clock_interrupts());
        return interrupts;
    };
    EXPECT_FALSE(after(0));
    clock({0x00, 0x01});
    EXPECT_FALSE(after(0.5));
    EXPECT_TRUE(after(0.5));
    // With both bits set the interrupt comes by the minute and no longer by the second.
    clock({0x00, 0x03});
    EXPECT_FALSE(after(38));  // 22:13:59
    EXPECT_TRUE(after(1));
    clock({0x00, 0x00});
    EXPECT_FALSE(after(60));

    // 23:59:59 every day.
    clock({0x0A, 0x59, 0x59, 0x23});
    clock({0x01, 0x02});
    // From 22:15:00 this leads to 23:55:00. The next 400 seconds jump over 23:59:59, and the alarm
    // must be noticed although nobody looked at that very second.
    EXPECT_FALSE(after(6000));
    EXPECT_TRUE(after(400));  // past midnight
    EXPECT_FALSE(after(400));
    // Any hour and minute, at second 30.
    clock({0x0A, 0x30, 0x80, 0x80});
    wall = std::floor(wall / 60) * 60 + 29;
    EXPECT_FALSE(after(0) && after(0));
    EXPECT_TRUE(after(1));
}

TEST_F(Board, ClockDrivesTimer1AndRemembersWhenPowerWent) {
    open();
    EXPECT_EQ(b->pic.t1cki_hz, 32768u);
    // Register 0x0F switches off the clock output that feeds the timer.
    clock({0x0F, 0x07});
    EXPECT_EQ(b->pic.t1cki_hz, 0u);
    clock({0x01, 0x04});
    lp_board_set_power(*b, true);
    EXPECT_FALSE(clock_interrupts());
    lp_board_set_power(*b, false);
    EXPECT_TRUE(clock_interrupts());
    // Registers 0x13 to 0x18 hold the moment of the power loss, from seconds to year and without a
    // weekday.
    EXPECT_EQ(clock({0x93, 0, 0, 0, 0, 0, 0}),
              (std::vector{0, 0x20, 0x13, 0x22, 0x14, 0x11, 0x23}));
    EXPECT_EQ(b->rtc.registers[0], 0x10);
    wall += 60;
    lp_board_set_power(*b, true);
    // The stamp's minute has gone from 13 to 14 with the minute that passed before power came
    // back.
    EXPECT_EQ(b->rtc.registers[0x14], 0x14);
    EXPECT_EQ(b->rtc.registers[1], 0x24);
}

}  // namespace
