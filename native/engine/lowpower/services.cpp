// What the rest of the program asks of a low-power board, and does with it.

#include "engine/calcdef.h"
#include "engine/lowpower/board_parts.h"
#include "engine/lowpower/calculator.h"

namespace {

int valid_or_none(const lp_calc& c, int type) {
    return lp_model_fits(c.board.board_type, type) ? type : -1;
}

}  // namespace

lp_host& lp_host_settings() {
    static lp_host settings;
    return settings;
}

bool qd_lp_present(const sim_handle& sim) { return lp_calc_of(sim) != nullptr; }

// The clock gets a pointer into this calculator's board, not a copy of the time, so the pointer is
// good only as long as the calculator exists.
void qd_lp_publish(sim_handle& sim) {
    if (lp_calc* c = lp_calc_of(sim)) lp_clock_of(c->board.board_type).published = &c->board.rtc;
}

void qd_lp_factory_reset(sim_handle& sim) {
    lp_calc* c = lp_calc_of(sim);
    if (!c) return;
    lp_factory_flash(*c);
    lp_power_on(*c);
}

// The span looks straight into the board's flash, so it shows later writes and must not outlive
// the calculator. It is empty when the simulator has no low-power board.
std::span<const uint8_t> qd_lp_flash(const sim_handle& sim) {
    const lp_calc* c = lp_calc_of(sim);
    return c ? std::span<const uint8_t>(c->board.flash) : std::span<const uint8_t>();
}

int qd_lp_own_type(const sim_handle& sim) {
    const lp_calc* c = lp_calc_of(sim);
    return c ? c->own_type : -1;
}

int qd_lp_running(const sim_handle& sim) {
    constexpr size_t model_at = 0x4D3;
    const lp_calc* c = lp_calc_of(sim);
    if (!c) return -1;
    // The firmware's own variable counts once it has started and allowed interrupts.
    const auto& mem = c->board.pic.mem;
    // Until the firmware sets the peie bit, its variable in mem may hold anything, so the board's
    // own type answers. Either number is then tested against the board, and one that does not fit
    // gives -1.
    return valid_or_none(*c, mem[sfr::intcon] & pic_bit::peie ? mem[model_at] : c->board.type);
}

bool qd_lp_hp55_without_ram(const sim_handle& sim) { return qd_lp_running(sim) == 14; }

bool qd_lp_program_mode(const sim_handle& sim) {
    constexpr size_t mode_at = 0x5D;
    const lp_calc* c = lp_calc_of(sim);
    return c && !(c->board.pic.mem[mode_at] & 1);
}

// A key goes from the user's code through the definition to a hardware code, and from there
// through keymap to a place whose high and low four bits are the two coordinates: 0x23 becomes 2
// and 3. A place of 0 means that no key is there. False tells that the board was not touched.
bool qd_lp_key(sim_handle& sim, int user_keycode, bool down) {
    lp_calc* c = lp_calc_of(sim);
    const auto key = c ? calcdef_get_key(*sim.definition, user_keycode) : std::nullopt;
    if (!key || key->hw_keycode < 0 || key->hw_keycode > 0xFF) return false;
    const int place = c->keymap[static_cast<size_t>(key->hw_keycode)];
    if (!place) return false;
    // Only a press that finds the processor asleep needs this, and it comes before the board sees
    // the key, so that the clock is already set when the firmware reacts.
    if (down && c->board.pic.sleeping) lp_clock_sync(*c);
    lp_board_key(c->board, place >> 4, place & 15, down);
    return true;
}

bool qd_lp_switch(sim_handle& sim, int number, int position) {
    lp_calc* c = lp_calc_of(sim);
    if (!c) return false;
    if (number == 0) {
        c->powered = position != 0;
        if (c->powered) lp_clock_sync(*c);
        lp_board_set_power(c->board, c->powered);
        return true;
    }
    // A switch counts as the run switch if the definition sets its flag 0 at position 2 or 1.
    // Position 2 is tried first and wins if both have the flag; with it, position 2 means run and
    // the others do not.
    for (const int run : {2, 1})
        if (calcdef_get_switch_position_flag(*sim.definition, number, run, 0)) {
            lp_board_set_run(c->board, position == run);
            return true;
        }
    return false;
}

void qd_lp_run_slide(sim_handle& sim, bool right) {
    if (lp_calc* c = lp_calc_of(sim)) lp_board_set_run(c->board, right);
}
bool qd_lp_run_slide_right(const sim_handle& sim) {
    const lp_calc* c = lp_calc_of(sim);
    return c && c->board.run;
}
bool qd_lp_powered(const sim_handle& sim) {
    const lp_calc* c = lp_calc_of(sim);
    return c && c->powered;
}
bool qd_lp_asleep(const sim_handle& sim) {
    const lp_calc* c = lp_calc_of(sim);
    return c && c->board.pic.sleeping;
}

void qd_lp_set_keep_awake(bool on) { lp_host_settings().keep_awake = on; }
bool qd_lp_keep_awake() { return lp_host_settings().keep_awake; }

void qd_lp_set_host_sensors(double volts, double celsius) {
    lp_host& host = lp_host_settings();
    // Values out of range fall back to 3 volts and 20 degrees. So does a NaN, since its
    // comparisons are false.
    host.volts = volts >= 2.1 && volts <= 5.5 ? volts : 3;
    host.celsius = celsius > -60 && celsius < 150 ? celsius : 20;
}

std::optional<segment_words> qd_lp_display(const sim_handle& sim) {
    constexpr uint64_t minus = 64;
    const lp_calc* c = lp_calc_of(sim);
    if (!c) return std::nullopt;
    segment_words words{};
    const lp_display shown = lp_board_display(c->board);
    std::copy(shown.begin(), shown.end(), words.begin());
    // The Spice's first position has no more than a sign.
    if (c->board.board_type == lp_spice) words[0] = words[0] ? minus : 0;
    return words;
}

void qd_lp_transport(chip& board, lp_infrared_receiver receiver) {
    if (lp_calc* c = lp_calc_of(*board.sim)) c->transport = std::move(receiver);
}

// Makes one calculator a copy of another of the same own_type. When it returns false, nothing has
// been changed.
bool qd_lp_copy_for_readback(sim_handle& to_sim, const sim_handle& from_sim) {
    lp_calc* to = lp_calc_of(to_sim);
    const lp_calc* from = lp_calc_of(from_sim);
    if (!to || !from || to->own_type != from->own_type) return false;
    lp_board_quiet(to->board);
    to->board.on = {};
    to->board.on.wall_clock = from->board.on.wall_clock;
    // Assigning through the base class copies only the plain state and leaves the other members of
    // the board and the processor alone. That is why flash, rtc and program are handled one by one
    // below.
    static_cast<lp_board_state&>(to->board) = from->board;
    static_cast<lp_pic_state&>(to->board.pic) = from->board.pic;
    to->firmware = from->firmware;
    // This has to follow the firmware's assignment, because the processor must run the program of
    // the firmware that `to` now holds.
    to->board.pic.program = &to->firmware->program;
    to->board.flash = from->board.flash;
    to->board.rtc = from->board.rtc;
    to->image = from->image;
    to->keymap = from->keymap;
    to->powered = from->powered;
    to->sleep_forced = from->sleep_forced;
    to->cycle_acc = from->cycle_acc;
    // Keys held in the source are not held in the copy. They are cleared after the state has been
    // copied, and then presented again so that the board's inputs agree.
    to->board.keys = {};
    lp_present_keys(to->board);
    return true;
}

// Tells whether a register element holds the value that it has in a fresh calculator. Flash is
// compared with the firmware's image, mem and stack with a new processor, and the registers named
// in `zero` with 0. Other names give false, even for a value of 0.
bool qd_lp_factory_value(const sim_handle& sim, const chip& of, int reg, int element,
                         uint64_t value) {
    // Built once, at the first call, and cut down to the processor's state; later calls compare
    // with the same copy.
    static const lp_pic_state fresh = lp_board(lp_woodstock).pic;
    constexpr std::string_view zero[] = {"sleep_forced", "keys",  "pwm",  "sst_data", "segments",
                                         "ir_line",      "comma", "slot", "pattern",  "since"};
    const lp_calc* c = lp_calc_of(sim);
    if (!c || of.data.get() != c || reg < 0 || element < 0) return false;
    if (static_cast<size_t>(reg) >= of.detail->regs.size()) return false;
    const auto at = static_cast<size_t>(element);
    const std::string_view name = of.detail->regs[static_cast<size_t>(reg)].name;
    const auto equals = [&](const auto& values) {
        return at < values.size() && values[at] == value;
    };
    // The calculator's own model takes the place of the one that the firmware came with.
    if (name == "flash") return at != lp_model_at && equals(c->firmware->flash);
    if (name == "mem") return equals(fresh.mem);
    if (name == "stack") return equals(fresh.stack);
    return value == 0 && std::find(std::begin(zero), std::end(zero), name) != std::end(zero);
}
