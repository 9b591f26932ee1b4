// Installs the low-power board into a simulator, and runs it in the place of the processor.
#include "engine/lowpower/calculator.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "base/files.h"
#include "base/text.h"
#include "engine/beeper.h"
#include "engine/calcdef.h"
#include "engine/printer_font.h"
#include "engine/woodstock/woodstock.h"

namespace {

// Puts a low-power board into a simulator as a chip and replaces the processor's operations, so
// that each word cycle runs a share of PIC cycles instead of microcode. qd_lp_install finds the
// model by name, loads the firmware and hands over an lp_calc, which owns the board and connects
// its callbacks to sound, printer and clock. From then on lp_execute_cycle drives the board, and
// lp_chip_event handles reset, restore and removal. Calculators of one board type pass their clock
// settings on through lp_clock_of.
struct model_row {
    const char* name;
    lp_board_type board;
    int type;
};
constexpr model_row models[] = {
    {"21", lp_woodstock, 0},  {"22", lp_woodstock, 1}, {"25", lp_woodstock, 2},
    {"25c", lp_woodstock, 2}, {"27", lp_woodstock, 3}, {"29c", lp_woodstock, 4},
    {"31e", lp_spice, 5},     {"32e", lp_spice, 6},    {"33e", lp_spice, 7},
    {"33c", lp_spice, 7},     {"34c", lp_spice, 8},    {"37e", lp_spice, 9},
    {"38e", lp_spice, 10},    {"38c", lp_spice, 10},
};

constexpr size_t may_sleep_at = 0x4D0;   // in the firmware's RAM
constexpr uint64_t whole_cycle = 65536;  // of cycle_acc

double wall_clock() {
    timespec now{};
    clock_gettime(CLOCK_REALTIME, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}

// The firmware's table of hardware key codes: five columns from row 1 on.
void build_keys(lp_calc& c) {
    c.keymap = {};
    // Each model has 128 bytes at the start of the flash. Entry 12 lies in row 2, column 3, so its
    // code maps to 2 * 16 + 3 = 35. The flash must be filled before this runs.
    const auto table = c.board.flash.begin() + c.own_type * 128;
    for (int i = 5; i < 40; ++i) {
        const uint8_t code = table[i];
        // Neither value is a key code: 0xFF is what erased flash holds.
        if (code == 0 || code == 0xFF) continue;
        const int row = i / 5;
        int column = i % 5 + 1;
        // The Spice's upper two rows and its third are wired in turned order.
        if (c.board.board_type == lp_spice && row <= 2) column = i % 5 ? i % 5 : 5;
        // In this row entries 0 and 1 both lead to column 1, and entries 2 to 4 to columns 2 to 4.
        if (c.board.board_type == lp_spice && row == 3) column = i % 5 ? i % 5 : 1;
        c.keymap[code] = static_cast<uint8_t>(row * 16 + column);
    }
}

void sound(lp_calc& c, bool on, double hz) {
    // The old tone ends first, so a calculator has at most one sounding; -1 means that there is
    // none.
    if (c.sound_id >= 0) stop_sound(c.sound_id);
    c.sound_id = on && hz > 0 && !c.sim.silent ? synth_sound(static_cast<float>(hz), 0.1f, 0) : -1;
}

// An infrared printer has 24 characters a line.
void print(sim_handle& sim, std::string_view text) {
    constexpr size_t places = 24, width = 7;
    // Longer text goes on in further lines: 50 characters make lines of 24, 24 and 2.
    for (; !text.empty(); text.remove_prefix(std::min(text.size(), places))) {
        printed_line line;
        line.columns.resize(places * width);
        for (size_t n = 0; n < std::min(text.size(), places); ++n) {
            const auto code = static_cast<uint8_t>(text[n]);
            // The first of a character's seven columns stays blank as a gap, so character 2 starts
            // at column 15. A code beyond the font leaves its whole place blank.
            if (code < std::size(helios_chargen))
                std::ranges::copy(helios_chargen[code], line.columns.data() + n * width + 1);
        }
        sim_send_chip_msg_to_gui(*sim_find_chip_of_type(sim, chip_type::rezirorev_lp),
                                 std::move(line));
    }
}

void apply_keep_awake(lp_calc& c) {
    // The firmware may set bit 0 again at any time, so it is cleared before each run while the
    // host wants the calculator awake. When that wish ends, the bit is set once, and after that
    // the firmware alone decides.
    uint8_t& may_sleep = c.board.pic.mem[may_sleep_at];
    const bool wanted = lp_host_settings().keep_awake;
    if (wanted)
        may_sleep &= 0xFE;
    else if (c.sleep_forced)
        may_sleep |= 1;
    c.sleep_forced = wanted;
}

bool lp_execute_cycle(sim_handle& sim) {
    constexpr int flash_speed = 16;  // writing all programs at once would keep the user waiting
    lp_calc& c = *lp_calc_of(sim);
    c.cycle_acc += c.cycles_per_tick * (lp_board_flash_active(c.board) ? flash_speed : 1);
    c.board.volts = lp_host_settings().volts;
    c.board.celsius = lp_host_settings().celsius;
    apply_keep_awake(c);
    // Only whole cycles are run and the fraction is carried over. With 98304 per tick, which is
    // 1.5 cycles, the first tick runs 1 cycle and keeps 32768, and the second runs 2.
    lp_board_run(c.board, static_cast<int64_t>(c.cycle_acc / whole_cycle));
    c.cycle_acc %= whole_cycle;
    if (const lp_display now = lp_board_display(c.board); now != c.shown) {
        c.shown = now;
        sim_send_display_update_to_gui(sim);
    }
    // The board has still run, clock chip included, so an interrupt can reach the sleeping core;
    // just the count of word cycles stands still.
    if (c.board.pic.sleeping) return false;
    ++sim.cycle_count;
    return true;
}

// The Woodstock's microcode stands still, and so there is nothing to stop at.
const processor_ops& lp_processor() {
    // Built once, at the first call, as a copy of the Woodstock's table with the entries below
    // replaced. All simulators with a board share it.
    static const processor_ops table = [] {
        processor_ops ops = woodstock_processor;
        ops.execute_cycle = ops.execute_instruction = lp_execute_cycle;
        ops.run_cycles = nullptr;
        ops.debug_set_pc = [](sim_handle&, int) {};
        ops.debug_target = [](sim_handle&, int) -> std::optional<int> { return std::nullopt; };
        ops.debug_boundary = [](sim_handle&) { return false; };
        ops.debug_pc = [](sim_handle&) -> std::optional<int> { return std::nullopt; };
        return ops;
    }();
    return table;
}

void lp_chip_event(sim_handle& sim, chip& from, chip_event_code code, uint32_t, uint32_t) {
    lp_calc& c = chip_data<lp_calc>(from);
    switch (code) {
        case event_reset:
            lp_board_reset(c.board);
            c.cycle_acc = 0;
            return;
        case event_clear_memory:
            // Programs in the flash go back to the factory state, but the clock chip keeps its
            // time, unlike at event_restore_start.
            lp_factory_flash(c);
            return lp_power_on(c);
        case event_stop:
            return lp_board_quiet(c.board);
        case event_restore_start:
            lp_factory_flash(c);
            c.board.rtc = {};
            lp_clock_sync(c);
            return lp_power_on(c);
        case event_restore_done:
            lp_board_quiet(c.board);
            // The restored offset dates from the time of saving, so it is set anew from the host.
            // The key table is rebuilt because the flash contents may have changed.
            lp_clock_sync(c);
            build_keys(c);
            return sim_send_display_update_to_gui(sim);
        case event_remove:
            // The handlers and operations from qd_lp_install need the chip that is now going away,
            // so both are withdrawn.
            sim.board = {};
            sim.ops = &woodstock_processor;
            return;
        default:
            return;
    }
}

std::string lp_restore_fault(const chip& board, bool) {
    const lp_calc& c = chip_data<lp_calc>(const_cast<chip&>(board));
    // An empty answer means that the state fits: same firmware image, and a model that this type
    // of board can play.
    if (c.image == c.firmware->image && lp_model_fits(c.board.board_type, c.board.type)) return {};
    return "The saved state belongs to another version of the firmware.";
}

const chip_detail lp_detail{"Rezirorev LP", chip_type::rezirorev_lp, lp_registers, lp_chip_event,
                            nullptr,        lp_restore_fault};

}  // namespace

lp_calc* lp_calc_of(const sim_handle& sim) {
    // The address of lp_detail identifies the chip, which is what makes the cast of its data
    // valid.
    for (const auto& one : sim.chips)
        if (one->detail == &lp_detail) return &chip_data<lp_calc>(*one);
    return nullptr;
}

lp_family_clock& lp_clock_of(lp_board_type board) {
    static std::array<lp_family_clock, 2> clocks;
    return clocks[board];
}

void lp_factory_flash(lp_calc& c) {
    c.board.flash = c.firmware->flash;
    // One firmware serves several models; this byte tells it which one to play.
    c.board.flash[lp_model_at] = static_cast<uint8_t>(c.own_type);
}

void lp_power_on(lp_calc& c) {
    // Clears the board's state, model, power and run switch among it, so these can be set only
    // afterwards.
    lp_board_init(c.board);
    c.board.type = static_cast<uint8_t>(c.own_type);
    c.board.ts = c.powered ? 0 : 1;
    c.cycle_acc = 0;
    lp_board_set_run(c.board, true);
}

void lp_clock_sync(lp_calc& c) { lp_rtc_sync(c.board.rtc, c.board.on.wall_clock()); }

lp_calc::lp_calc(sim_handle& owner, lp_board_type type, int model,
                 std::shared_ptr<const lp_firmware> files)
    : sim(owner), firmware(std::move(files)), own_type(model), board(type), image(firmware->image) {
    const lp_family_clock& clock = lp_clock_of(type);
    // A calculator that is open now has the latest settings; otherwise those left by the last one
    // count.
    board.rtc = clock.published ? *clock.published : clock.stored;
    board.pic.program = &firmware->program;
    board.on.wall_clock = wall_clock;
    board.on.infrared = [this](uint8_t byte, bool bit_25, bool bit_24) {
        // Tested at each byte, so a receiver may be attached or removed later; without one the
        // byte is dropped.
        if (transport) transport(byte, bit_25, bit_24);
    };
    board.on.infrared_line = [this](std::string_view text) { print(sim, text); };
    board.on.sound = [this](bool on, double hz) { sound(*this, on, hz); };
    board.on.clock_set = [this] { lp_clock_sync(*this); };
    // The order matters: the sync needs the wall_clock callback set above, and build_keys reads
    // the flash that lp_factory_flash fills.
    lp_clock_sync(*this);
    lp_factory_flash(*this);
    lp_power_on(*this);
    build_keys(*this);
    // Definitions may have a clock slower than one word cycle a second; the board does not wait.
    const double cycles = std::min(pic_hz / 1e6 / sim.cycles_per_us, double{pic_hz});
    // PIC cycles in one word cycle, as a fixed-point number with 16 fraction bits: 285.714 cycles
    // become 18724571 or close to it.
    cycles_per_tick = static_cast<uint64_t>(std::llround(cycles * whole_cycle));
}

lp_calc::~lp_calc() {
    lp_board_quiet(board);
    lp_family_clock& clock = lp_clock_of(board.board_type);
    // Only the calculator whose clock is published leaves its settings behind. The pointer must be
    // cleared, since it leads into this object.
    if (clock.published != &board.rtc) return;
    clock.stored = board.rtc;
    clock.published = nullptr;
}

bool qd_lp_install(sim_handle& sim, std::string& error) {
    const std::string& name = calcdef_get_model_name(*sim.definition);
    const auto* model = std::find_if(std::begin(models), std::end(models), [&](const auto& row) {
        return equal_ignoring_case(row.name, name);
    });
    if (model == std::end(models)) {
        error = "There is no low-power board for the \"" + printable(name) + "\".";
        return false;
    }
    // Up to here the simulator is unchanged, so a failure leaves it with its own processor.
    auto firmware = lp_load_firmware(folder_of(sim.qcf_path), model->board, error);
    if (!firmware) return false;
    install_chip(sim, nullptr, lp_detail,
                 {new lp_calc(sim, model->board, model->type, std::move(firmware)),
                  [](void* data) { delete static_cast<lp_calc*>(data); }});
    sim.ops = &lp_processor();
    sim.board = {[&sim](int key, bool down) { return qd_lp_key(sim, key, down); },
                 [&sim](int number, int position) { return qd_lp_switch(sim, number, position); },
                 [&sim](segment_words& words) {
                     const auto shown = qd_lp_display(sim);
                     if (shown) words = *shown;
                     return shown.has_value();
                 }};
    return true;
}
