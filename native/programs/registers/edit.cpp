/*
 * Takes text typed for one row of the register report and puts it into the calculator.
 * qd_register_set looks the row up in a fresh report, refuses rows that cannot be changed or that
 * hold program steps, and turns the text into bits. These go to the row's places in RAM or in
 * processor registers, while ALPHA text has its own path and some flags are changed by pressing
 * the calculator's keys. After a success the idle time starts again and the display is refreshed
 * where needed. Failures return false with a reason in error.
 */
#include "programs/registers/edit.h"

#include <algorithm>

#include "base/hp41_characters.h"
#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/display_text.h"
#include "core/keymap.h"
#include "core/numbers.h"
#include "engine/lowpower/lowpower.h"
#include "engine/memory.h"
#include "engine/record.h"
#include "engine/tables.h"
#include "hp41/memory.h"
#include "hp41/register_value.h"
#include "programs/program_memory.h"
#include "programs/redisplay.h"
#include "programs/registers/flags.h"
#include "programs/registers/sheets.h"
#include "programs/registers/source.h"
#include "programs/registers/status_16c.h"
#include "translation/models.h"

namespace {

constexpr register_location status = in_processor("s");

// A program that was stopped in front of a step goes on from there, with the new value.
class StaysAtStep {
public:
    // Applies only while the simulation is not running; otherwise record is null and the
    // destructor has nothing to put back.
    explicit StaysAtStep(const sim_handle& sim) : record(sim.running ? nullptr : sim.record.get()) {
        if (!record) return;
        run = record->program;
        timer = record->timer;
    }
    // Runs at each return of qd_register_set, so the saved position comes back after a refusal as
    // well as after a change.
    ~StaysAtStep() {
        if (!record) return;
        // The cast limits the assignment to the program_run part, which is all that was saved.
        static_cast<program_run&>(record->program) = run;
        record->timer = timer;
    }

private:
    sim_record* record;
    program_run run;
    program_timer timer;
};

// RAM is reached by address, anything else as a named register of the first chip.
bool write(sim_handle& sim, const register_location& at, uint64_t value) {
    if (at.in == register_location::ram) return sim_write_ram(sim, at.address, value);
    chip& cpu = *sim.chips.front();
    return sim_write_register(cpu, sim_find_register(cpu, at.name), 0, value);
}

// Only the bits that the row shows; the others stay.
bool store(qdq_app& app, const register_row& row, const wide_integer& value, std::string& error) {
    const register_source source(app);
    const std::span places(row.places.data(), static_cast<size_t>(row.place_count));
    // All places are read before the first is written, so an unreadable piece is noticed while
    // memory is still unchanged.
    if (!std::ranges::all_of(places, [&](const auto& at) { return source.read(at).has_value(); })) {
        error = "The calculator's memory could not be read.";
        return false;
    }
    for (const auto& at : places) {
        // value_bit says where this piece starts in the 128-bit value, counted from the lowest
        // bit.
        uint64_t bits =
            at.value_bit < 64 ? value.low >> at.value_bit : value.high >> (at.value_bit - 64);
        // A piece may straddle the two halves: with value_bit 60, low gives the lowest 4 bits and
        // high, shifted left by 4, those above. Zero is left out because shifting a 64-bit word by
        // 64 is undefined.
        if (at.value_bit > 0 && at.value_bit < 64) bits |= value.high << (64 - at.value_bit);
        // With count 4 and bit 8 the mask is 0xF00. count has to stay below 64 for the shift to be
        // defined.
        const uint64_t mask = ((uint64_t{1} << at.count) - 1) << at.bit;
        const uint64_t before = *source.read(at);  // with the pieces written so far
        if (!write(source.sim(), at, (before & ~mask) | (bits << at.bit & mask))) {
            error = "The calculator's memory could not be written.";
            return false;
        }
    }
    return true;
}

std::optional<std::string> alpha_codes(std::string_view text, std::string_view before,
                                       std::string& error) {
    auto codes = qd_hp41_alpha_codes(text, before);
    if (!codes) error = "The calculator has no such character.";
    return codes;
}

// Six characters at most, the last one on the right.
std::optional<uint64_t> alpha_value(std::string_view text, uint64_t before, std::string& error) {
    // parse() calls this only for text that starts with a quote, so there is a first character to
    // remove. The closing quote may be missing.
    constexpr size_t most = 6;
    text.remove_prefix(1);
    if (text.ends_with('"')) text.remove_suffix(1);
    const auto codes = alpha_codes(text, hp41_alpha_codes(before), error);
    if (!codes) return std::nullopt;
    // The limit applies to the calculator's codes, not to the bytes of the typed text, where one
    // character can take several.
    if (codes->size() > most) {
        error = "An HP-41 register holds at most six ALPHA characters.";
        return std::nullopt;
    }
    uint64_t value = 0;
    // The first character ends up highest: codes 41 and 42 (hex) give 4142. Six codes fill 48
    // bits, just below the mark that is added next.
    for (const char c : *codes) value = value << 8 | static_cast<uint8_t>(c);
    return value | hp41_alpha_data << 48;
}

bool store_alpha(qdq_app& app, std::string_view text, std::string& error) {
    const auto codes = alpha_codes(text, *qd_mem_alpha_read(*app.machine.sim), error);
    if (!codes) return false;
    // Text that is too long is refused as a whole, not cut, and the register keeps what it had.
    if (codes->size() > qd_mem_alpha_length) {
        error = "The ALPHA register holds at most 24 characters.";
        return false;
    }
    if (qd_mem_alpha_write(*app.machine.sim, *codes) == QD_MEM_OK) return true;
    error = "The calculator's memory could not be written.";
    return false;
}

// A display that is full has no blank before the exponent: "2.500000-20".
std::string with_exponent(std::string number, char mark) {
    constexpr size_t exponent = 3;  // its sign and two digits
    // In "2.500000-20" the sign is at 8 and the mark at 1, so the result is "2.500000E-20". For
    // text shorter than three characters, max keeps the unsigned subtraction from wrapping round;
    // at is then 0 and nothing is inserted. Without a radix mark, find gives npos, which is not
    // below at, so "5-20" stays as typed.
    const size_t at = std::max(number.size(), exponent) - exponent, point = number.find(mark);
    const bool full = point < at && number[at] == '-' && all_digits(number.substr(at + 1)) &&
                      number.find_first_of(" Ee") == number.npos;
    return full ? number.insert(at, "E") : number;
}

std::optional<wide_integer> parse(const qdq_app& app, const register_row& row,
                                  const register_format& format, std::string_view text,
                                  std::string& error) {
    const std::string typed = plain_number(text);
    if (row.kind == row_kind::flag) {
        // The result is 1 or 0 in the low half, which press_flag later takes as its set argument.
        if (typed == "1" || typed == "0") return wide_integer{typed == "1", 0};
        error = "A flag is 1 (set) or 0 (clear).";
        return std::nullopt;
    }
    if (row.integer) return qd_register_parse_integer(format, typed, error);
    // Only an HP-41 takes a leading quote as ALPHA data; on others such text goes to the number
    // parser.
    const bool alpha = app.machine.sim->platform == platform_coconut && typed.starts_with('"');
    const auto value = alpha
                           ? alpha_value(typed, register_source(app).bits(row.places[0]), error)
                           : qd_register_parse_real(with_exponent(typed, format.comma ? ',' : '.'),
                                                    format.comma, error);
    if (!value) return std::nullopt;
    return wide_integer{*value, 0};
}

// The HP-38E and HP-38C make steps of their last registers, and their memory does not tell of how
// many. A number would be other steps there.
bool holds_steps(const qdq_app& app, const register_row& row) {
    const std::string model = qd_active_model(app);
    if (row.kind != row_kind::user || !has_word("38e 38c", model)) return false;
    std::string ignored;
    const auto program = qd_progmem_read(app, ignored);
    if (!program) return false;
    const register_sheet& sheet = *register_sheet_of(model);
    // The first of those without use ends the program.
    const int all = static_cast<int>(program->steps.size());
    // Of 98 steps with 20 unused, 79 count: the 78 used ones and the one that ends the program.
    // With none unused, min keeps the sum from exceeding the number there are.
    const int steps = std::min(all, all - qd_progmem_unused(model, program->steps) + 1);
    // Checks the registers from the first one that a program of this length takes up to the last
    // on the sheet.
    for (int n = translated_numbered_registers(model, steps); n < sheet.registers; ++n)
        if (row.places[0].address == address_of(sheet, n)) return true;
    return false;
}

// Busy or paused: in both cases key presses would not be taken as a command now.
bool works(const register_source& source) { return !source.sim().running || source.awake(); }

// Some flags are more than a bit: the calculator's own SF and CF change them.
bool press_flag(qdq_app& app, const register_report& report, const register_row& row, bool set,
                std::string& error) {
    constexpr uint64_t kept = 1 << 9;
    const register_source source(app);
    const auto x = std::ranges::find_if(report.rows, [](const auto& one) {
        return one.kind == row_kind::value && one.label == "X";
    });
    // X must have a place in memory. While a number is keyed in, its row can be plain text without
    // one.
    const bool shows_x = x != report.rows.end() && x->place_count;
    // This bit lets a 15C through although X is not shown, so that a blinking display does not
    // prevent clearing flag 9.
    const bool blinks = source.model().starts_with("15") && source.bits(in_ram(26, 17, 1));
    if (works(source) || (!shows_x && !blinks)) {
        error =
            "The calculator must be on, idle and showing X: finish entering the number, leave "
            "program mode or clear the message first.";
        return false;
    }
    std::vector<int> keys;
    // Setting flag 8 presses g, 4, 8, and clearing it g, 5, 8. The label has to be the name of a
    // key, which holds for the single digits of the flags marked by_keys.
    for (const std::string& name : {std::string("g"), std::string(set ? "4" : "5"), row.label})
        if (const auto key = qd_keymap(app).find(name)) keys.push_back(*key);
    // A key that is not found is left out of the list, so a count other than three stops the
    // sequence before anything is pressed.
    if (keys.size() != 3) {
        error = "This calculator's SF and CF keys were not found.";
        return false;
    }
    const uint64_t before = source.bits(status);
    for (const int key : keys) qd_press(app, keys_to_press(app, key));
    // The keys may change other status bits, and those changes stay; only the kept bit returns to
    // its earlier value.
    write(source.sim(), status, (source.bits(status) & ~kept) | (before & kept));
    // Reads the flag again, because the calculator can refuse: a 15C answers Error 10 when it has
    // no registers free for Complex mode. The message then quotes the display.
    if ((source.bits(row.places[0]) != 0) == set) return true;
    error =
        format_text("The calculator did not %s flag %s: it shows \"%s\".", set ? "set" : "clear",
                    row.label.c_str(), std::string(trim(qd_display_text(app))).c_str());
    return false;
}

}  // namespace

bool qd_register_writable(const qdq_app& app, const register_row& row) {
    // Rows without places are text only, and low-power models take no changes at all.
    return row.place_count > 0 && !qd_lp_present(*app.machine.sim);
}

bool qd_register_set(qdq_app& app, row_kind kind, std::string_view label, std::string_view text,
                     std::string& error) {
    // Declared first, so that it saves the position before anything here touches the calculator
    // and restores it last.
    const StaysAtStep program(*app.machine.sim);
    ask_integer_modes(app);
    const register_report report = qd_register_report(app);
    const auto row = std::ranges::find_if(report.rows, [&](const register_row& one) {
        return one.kind == kind && one.label == label;
    });
    if (row == report.rows.end()) {
        error = "The calculator no longer shows this value. Look again and retry.";
        return false;
    }
    // Its elements may be marked in ways that a number has not.
    if (kind == row_kind::element && row->value == text) return true;
    if (!qd_register_writable(app, *row)) {
        error = std::string(label) + " can't be changed here.";
        return false;
    }
    if (holds_steps(app, *row)) {
        error = std::string(label) + " holds steps of the program.";
        return false;
    }
    if (label == "Alpha") {
        if (!store_alpha(app, text, error)) return false;
    } else {
        const auto value = parse(app, *row, report.format, text, error);
        if (!value) return false;
        // Remembers the new value together with the display as it reads before the change; after
        // store() the old text could be gone.
        if (label == "X" && row->place_count == 1 && row->places[0].name == std::string_view("c"))
            app.attached.get<typed_x>() = {value->low, std::string(trim(qd_display_text(app)))};
        const bool by_keys = kind == row_kind::flag && qd_flag_needs_keys(app, row->label);
        if (!(by_keys ? press_flag(app, report, *row, value->low, error)
                      : store(app, *row, *value, error)))
            return false;
    }
    ++app.input.touched;
    app.clock.still_seconds = 0;
    // Some HP-41 flags alter what the display shows, such as 28 for the radix mark, so they need a
    // refresh like X and ALPHA.
    const bool hp41_flag = kind == row_kind::flag && app.machine.sim->platform == platform_coconut;
    if (label == "X" || label == "Alpha" || hp41_flag) qd_register_redisplay(app);
    return true;
}
