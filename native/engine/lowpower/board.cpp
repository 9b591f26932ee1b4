// The board as a whole: how its parts hang together, and time passing.
#include "engine/lowpower/board.h"

#include "engine/lowpower/board_parts.h"

namespace {

// Connects the PIC core to the parts around it. The core's hooks lead each change of its pins to
// the display scan, the chip selects and the infrared diode, and each SPI byte to the selected
// chip. lp_board_run lets the core go first and then brings infrared, buzzer and clock up to its
// new time.
constexpr unsigned port_a = 0, port_b = 1, port_c = 2;

uint8_t spi_byte(lp_board& b, uint8_t sent) {
    if (b.sst_selected) return lp_flash_byte(b, sent);
    return b.clk_selected ? lp_clock_byte(b, sent) : 0xFF;
}

void select_chips(lp_board& b) {
    const auto& mem = b.pic.mem;
    // A pin selects its chip when it is an output (TRIS bit 0) and its latch holds 0; as an input
    // it selects nothing.
    const auto driven_low = [&](unsigned tris, unsigned lat, int bit) {
        return !((mem[tris] | mem[lat]) >> bit & 1);
    };
    if (b.board_type == lp_spice) {
        lp_select_flash(b, driven_low(sfr::trisd, sfr::latd, 3));
        lp_select_clock(b, driven_low(sfr::trisa, sfr::lata, 2));
    } else {
        lp_select_flash(b, !(mem[sfr::late] & 2));
        lp_select_clock(b, !(mem[sfr::late] & 1));
    }
}

// The core counts its cycles from 0 again, and so nothing lies in the future.
void forget_times(lp_board& b) {
    b.sst_busy_until = b.flash_active_until = 0;
    b.scan.driven = b.scan.since = 0;
    b.infrared.ir_active = false;
    b.infrared.ir_start = b.infrared.ir_edge = 0;
}

void present_run(lp_board& b) {
    const uint8_t pin = b.board_type == lp_spice ? 0x08 : 0x10;
    lp_pic_set_pins(b.pic, port_a, b.run ? pin : 0, pin);
}

}  // namespace

lp_board::lp_board(lp_board_type type) : board_type(type), flash(lp_flash_size, 0xFF) {
    static const pic_program no_program{};
    pic.program = &no_program;
    pic.hooks.pins = [this] {
        lp_scan_display(*this);
        select_chips(*this);
        lp_infrared_level(*this);
    };
    pic.hooks.spi = [this](uint8_t sent) { return spi_byte(*this, sent); };
    pic.hooks.adc = [this](int channel) { return lp_adc_reading(*this, channel); };
    pic.hooks.restarted = [this] { forget_times(*this); };
    lp_board_init(*this);
}

void lp_board_init(lp_board& b) {
    lp_board_quiet(b);
    // Assigns only the base part, so flash, clock chip, callbacks and core are not touched by this
    // line.
    static_cast<lp_board_state&>(b) = {};
    lp_pic_init(b.pic);
    lp_pic_set_pins(b.pic, port_c, 0x80, 0x80);
    lp_board_reset(b);
}

void lp_board_reset(lp_board& b) {
    constexpr uint8_t key_lines = 0x3E;
    lp_board_quiet(b);
    lp_pic_reset(b.pic);
    b.sst_selected = b.clk_selected = false;
    b.sst_pos = b.clk_pos = 1;
    b.sst_command = 0;
    b.sst_count = 0;
    b.sst_address = 0;
    b.scan = {};
    b.infrared = {};
    b.pic.t1cki_hz = lp_clock_output_hz(b.rtc);
    // Bits 1 to 5 of port B. Bit 0 is the clock chip's interrupt line, which lp_update_interrupt
    // sets below.
    lp_pic_set_pins(b.pic, port_b, key_lines, key_lines);
    present_run(b);
    lp_update_interrupt(b);
}

void lp_board_run(lp_board& b, int64_t cycles) {
    lp_pic_run(b.pic, cycles);
    lp_infrared_after_run(b);
    lp_buzzer_after_run(b);
    // Comes last, so an interrupt raised here meets the core in the next run.
    lp_clock_step(b);
}

void lp_board_set_run(lp_board& b, bool on) {
    b.run = on;
    present_run(b);
}

void lp_board_set_sensors(lp_board& b, double volts, double celsius) {
    // A value out of range, or NaN, fails the comparison and the old reading stays.
    if (volts > 0) b.volts = volts;
    if (celsius > -60 && celsius < 150) b.celsius = celsius;
}

bool lp_board_flash_active(const lp_board& b) { return b.pic.cycle < b.flash_active_until; }
