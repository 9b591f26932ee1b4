/*
 * Builds the text reports on a machine: processor and stack, disassembly from the current pc, and
 * data memory. The main report picks a table of rows by architecture, prints the registers named
 * there, then adds state peculiar to the processor, the user's stack and a dump of the registers
 * of all chips. Values are read through register descriptions found by name, and a name that the
 * processor lacks leaves its row out. The stack part depends on the model, because its levels may
 * be in processor registers or in data memory.
 */
#include "inspection/machine_report.h"

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/display_text.h"
#include "core/voyager_memory.h"
#include "engine/calcdef.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/tables.h"
#include "hp41/modules.h"
#include "hp41/register_value.h"
#include "hp41/v41.h"
#include "inspection/code.h"
#include "inspection/live_state.h"
#include "inspection/ram.h"
#include "inspection/registers.h"
#include "inspection/stack_registers.h"

namespace {

// `line` is a text of its own, and `counted` one that ends in a register's number.
enum Form { word, byte, hex, decimal, octal, flags, line, counted };

// For a `line` the name is the text to print, otherwise it is the register to look up. `elements`
// is an upper limit, and the register's own count can lower it.
struct Row {
    Form form;
    const char* name;
    const char* comment = "";  // or the letter of flags
    int elements = 1;
};

struct Section {
    int arch;
    std::vector<Row> rows;
};

// Rows are printed in the order given here. Names must match the engine's register names exactly,
// because a mismatch makes the row vanish without a message. An architecture without a section is
// reported as unsupported.
const Section sections[] = {
    {arch_nut,
     {{line, "[CPU Nut]"},
      {word, "a", "  (display/work)"},
      {word, "b"},
      {word, "c"},
      {word, "m"},
      {word, "n"},
      {byte, "g"},
      {hex, "p"},
      {hex, "q"},
      {decimal, "q_sel"},
      {hex, "fo"},
      {flags, "s", "s"},
      {hex, "pc"},
      {line, "  return stack (hardware, 4 levels, most recent first)"},
      {hex, "stack", "", 4},
      {decimal, "decimal"},
      {decimal, "carry"},
      {decimal, "awake"},
      {decimal, "key_down"},
      {hex, "kb_state"},
      {hex, "key_buf"},
      {hex, "selpf"},
      {hex, "pf_addr"},
      {hex, "ram_addr"}}},
    {arch_woodstock,
     {{line, "[CPU ACT]"},
      {word, "a", "  (display/work)"},
      {word, "b"},
      {word, "c"},
      {word, "y"},
      {word, "z"},
      {word, "t"},
      {word, "m1"},
      {word, "m2"},
      {hex, "p"},
      {hex, "f", "  (flags)"},
      {decimal, "decimal"},
      {decimal, "carry"},
      {flags, "s", "s"},
      {flags, "ext_flag", "f"},
      {decimal, "bank"},
      {decimal, "bank2", "  (95C's third bank, D28)"},
      {decimal, "bank3", "  (95C's fourth bank, D36)"},
      {octal, "pc", " (octal)"},
      {counted, "sp", "  return stack (hardware, 2 levels, sp = "},
      {octal, "stack", "", 2},
      {decimal, "del_rom_flag"},
      {octal, "del_rom"},
      {decimal, "display_enable"},
      {decimal, "display_14_digit"},
      {decimal, "key_flag"},
      {hex, "key_buf"},
      {hex, "crc"},
      {hex, "ram_addr"}}},
    {arch_cricket,
     {{line, "[CPU Cricket] (48-bit ACT; algebraic calculator, no RPN stack)"},
      {word, "a"},
      {word, "b"},
      {word, "c"},
      {word, "d"},
      {word, "m"},
      {word, "cl"},
      {word, "sw"},
      {word, "al"},
      {word, "dsp"},
      {octal, "pc", " (octal)"},
      {hex, "p"},
      {hex, "sp"},
      {line, "  return stack (hardware, 2 levels)"},
      {octal, "stack", "", 2}}},
    {arch_classic,
     {{line, "[CPU CTC/ARC]"},
      {word, "a", "  (display/work)"},
      {word, "b"},
      {word, "c"},
      {word, "d"},
      {word, "e"},
      {word, "f"},
      {word, "m"},
      {hex, "p"},
      {decimal, "carry"},
      {flags, "s", "s"},
      {flags, "ext_flag", "f"},
      {octal, "group"},
      {octal, "rom"},
      {octal, "pc", " (octal)"},
      {octal, "ret_pc", " (single-level return address)"},
      {decimal, "del_group_flag"},
      {decimal, "del_group"},
      {decimal, "del_rom_flag"},
      {decimal, "del_rom"},
      {decimal, "display_enable"}}},
};

// Highest bit first, with leading zeros: value 5 at width 4 gives "0101".
std::string bits(uint64_t value, int width) {
    std::string text;
    while (width--) text += value >> width & 1 ? '1' : '0';
    return text;
}

std::string row_text(const chip& cpu, const Row& row) {
    // Must come before the lookup, since this name is a heading and not a register.
    if (row.form == line) return std::string(row.name) + "\r\n";
    const int index = sim_find_register(cpu, row.name);
    // Lets one table serve processors that differ in a few registers.
    if (index < 0) return {};
    const reg_detail& reg = cpu.detail->regs[static_cast<size_t>(index)];
    // The comment comes first here and leaves a parenthesis open, which the number closes: with sp
    // 1 the row ends in "sp = 1)".
    if (row.form == counted)
        return row.comment + format_text("%lu)\r\n", reg.get(cpu.data.get(), 0));
    std::string text;
    for (int n = 0; n < std::min(row.elements, reg.count); ++n) {
        const uint64_t value = reg.get(cpu.data.get(), n);
        if (row.form == flags) {
            // The range in the label comes from the register's width: twelve flags with the letter
            // s read "(s11..s0)", in the order in which bits prints them.
            text += format_text("  %s[0] (%s%d..%s0) = ", row.name, row.comment, reg.width - 1,
                                row.comment) +
                    bits(value, reg.width) + "\r\n";
            continue;
        }
        text += format_text("  %s[%d] = ", row.name, n);
        // A word is padded to 14 hexadecimal digits, which is 56 bits, so that digits line up
        // between registers. The last case is octal; flags, line and counted have been dealt with
        // above.
        text += row.form == word      ? format_text("0x%014lX", value)
                : row.form == byte    ? format_text("0x%02lX", value)
                : row.form == hex     ? format_text("%lX", value)
                : row.form == decimal ? format_text("%lu", value)
                                      : format_text("%lo", value);
        text += std::string(row.comment) + "\r\n";
    }
    return text;
}

std::string rows_text(const chip& cpu, std::initializer_list<Row> rows) {
    std::string text;
    for (const Row& row : rows) text += row_text(cpu, row);
    return text;
}

// What the next word means to a processor whose instructions can have two.
std::string instruction_state(const chip& cpu) {
    // inst_state is the index, so the order matters. A value of 7 or more prints as "unknown"
    // instead of reading behind the table.
    static const char* const names[] = {
        "normal",         "then-goto pending", "selftest pending", "long branch pending",
        "CX ISA pending", "LDI pending",       "SELPF pending"};
    const uint64_t state = sim_register(cpu, "inst_state").value_or(0);
    return format_text("  inst_state[0] = %lu (%s)\r\n", state,
                       state < std::size(names) ? names[state] : "unknown");
}

// ROM banks, flags and the instruction in hand.
std::string nut_state(sim_handle& sim, const chip& cpu) {
    std::string text = "  active_bank[page]: ";
    for (int page = 0; page < 16; ++page)
        text += format_text("%x:%lu ", static_cast<unsigned>(page),
                            sim_register(cpu, "active_bank", page).value_or(0));
    text += "\r\n";
    // A status that isn't available leaves an indented blank line, so the number of lines stays
    // the same.
    for (const auto& status : {qd_v41_bk(sim), qd_v41_fi(sim), qd_v41_st(sim)})
        text += "  " + status.value_or("") + "\r\n";
    text += instruction_state(cpu);
    // first_word and cxisa_addr are shown when the processor is between the words of an
    // instruction, and left out in state 0.
    if (!sim_register(cpu, "inst_state").value_or(0)) return text;
    constexpr const char* note = "  (mid-instruction)";
    return text + rows_text(cpu, {{hex, "first_word", note}, {hex, "cxisa_addr", note}});
}

std::string woodstock_state(const sim_handle& sim, const chip& cpu) {
    // The printer's rows appear on the HP-10 alone, and the instruction state when it isn't 0, so
    // for other models the result is often empty.
    std::string text;
    if (sim.platform == platform_kiss)
        text = rows_text(cpu, {{line, "[HP-10 PIK printer] (raw six-bit glyphs)"},
                               {hex, "hp10_position"},
                               {hex, "hp10_lines"},
                               {hex, "hp10_buffer", "", 20}});
    return sim_register(cpu, "inst_state").value_or(0) ? text + instruction_state(cpu) : text;
}

// A copy of X as the display has it: a blank ends the mantissa.
std::string display_value(uint64_t value) {
    const std::string digits = format_text("%014lX", value);
    // The search begins at 1 to pass over the sign digit, and 11 is where the exponent starts. For
    // 03 14 FF FF FF F0 02 the first F is at 4, so end is 4 and three mantissa digits are visible.
    const size_t end = std::min(digits.find('F', 1), size_t{11});
    // Blanks become zeros, as the conversion needs decimal digits: the example turns into
    // 03140000000002, with its exponent digits untouched.
    std::string plain = digits.substr(0, end) + std::string(11 - end, '0') + digits.substr(11);
    const std::string number = qd_debug_value(std::stoull(plain, nullptr, 16), false);
    const size_t point = number.find('.');
    // A mantissa that is blank from its first digit, or a result without a decimal point, can't be
    // shortened sensibly and is shown raw.
    if (end < 2 || point == std::string::npos) return format_text("raw 0x%014lX", value);
    // Cuts off the zeros that were filled in. With the point at position 1 and end 4, four
    // characters remain, "3.14", and the exponent is put back behind them.
    return number.substr(0, point + end - 1) + number.substr(number.find('e'));
}

// A register of data memory as its model uses it; `display` is the display's copy of X.
std::string ram_value(const sim_handle& sim, int address, uint64_t value) {
    // On a 16C registers are shown raw, and this is decided before the display's copy is
    // considered. On the other Voyagers that copy needs display_value, because it can contain
    // blanks.
    if (const voyager_places* places = voyager_places_of(sim)) {
        if (places->kind == y_16c) return format_text("raw 0x%014lX", value);
        if (address == places->display) return display_value(value);
    }
    // On the HP-41 these addresses are X and Last X, and they are passed on as possibly holding
    // text.
    const bool text = sim.platform == platform_coconut && (address == 3 || address == 4);
    return qd_debug_value(value, text);
}

std::string stack_row(const std::string& label, const std::string& value, const std::string& note) {
    return format_text("  %-7s ", label.c_str()) + value + "  (" + note + ")\r\n";
}

// A register of data memory that holds a level of the stack; nothing where there is none.
std::string memory_row(sim_handle& sim, std::string_view label, int address) {
    const auto value = sim_read_ram(sim, address);
    return value ? stack_row(std::string(label), ram_value(sim, address, *value),
                             format_text("register 0x%03X", static_cast<unsigned>(address)))
                 : std::string();
}

// The stack, then X as the processor works with it and as it is shown.
std::string voyager_rows(sim_handle& sim, const chip& cpu, const voyager_places& places) {
    std::string text;
    // Y and the two levels above it are in consecutive registers, so their addresses follow from
    // places.y; Last X has a place of its own.
    for (const int address : {places.y, places.y + 1, places.y + 2, places.last_x})
        text += memory_row(sim, qd_debug_ram_label(sim, address), address);
    // X is taken from the processor's n register, not from memory; the copy in memory gets the
    // separate row "X display".
    const uint64_t x = sim_register(cpu, "n").value_or(0);
    text += places.kind == y_16c ? stack_row("X", format_text("raw 0x%014lX", x), "n, low word")
                                 : stack_row("X", qd_debug_value(x, false), "n");
    return text + memory_row(sim, "X display", places.display);
}

// Last X is in register m2 on a 67 or 97 and in data register 0 on a 65. For other models
// addresses 8 and 15 are tried, and one without a label is passed over, so the result can be
// empty.
std::string last_x(sim_handle& sim, const chip& cpu) {
    const std::string& model = calcdef_get_model_name(*sim.definition);
    if (model == "67" || model == "97")
        return stack_row("Last X", qd_debug_value(sim_register(cpu, "m2").value_or(0), false),
                         "m2");
    if (model == "65") return memory_row(sim, "Last X", 0);
    std::string text;
    for (const int address : {8, 15})
        if (const auto label = qd_debug_ram_label(sim, address); !label.empty())
            text += memory_row(sim, label, address);
    return text;
}

std::string stack_in_registers(qdq_app& app, const chip& cpu,
                               std::initializer_list<std::pair<const char*, const char*>> levels) {
    std::string text;
    // A register that doesn't exist adds no row, which differs from one that holds zero.
    const auto add = [&](const char* label, const char* name, const std::string& note) {
        if (const auto value = sim_register(cpu, name))
            text += stack_row(label, qd_debug_value(*value, false), note);
    };
    for (const auto& [label, name] : levels) add(label, name, name);
    // X comes from the display text and is therefore rounded. The row "C work" below gives the
    // register's full digits, though in the middle of a calculation it may hold something else.
    text += "  X       \"" + std::string(trim(qd_display_text(app))) + "\"  (display, rounded)\r\n";
    add("C work", "c", "c, working");
    return text + last_x(*app.machine.sim, cpu);
}

std::string_view stack_heading(const sim_handle& sim) {
    // Tested before the architecture because an HP-41 has a Nut too and would otherwise get the
    // heading below.
    if (sim.platform == platform_coconut)
        return "[RPN stack] (RAM registers 0..4 = T, Z, Y, X, Last X)\r\n";
    if (sim.arch == arch_nut)
        return "[RPN stack] (settled values; RAM display copy shown separately)\r\n";
    if (sim.arch == arch_woodstock)
        return "[RPN stack] (Y=y, Z=z, T=t per the ACT stack ops; a is the display copy of X, c "
               "the "
               "working X on most models; the Topcat printers keep the working X in m1; LAST X "
               "varies by firmware)\r\n";
    return "[RPN stack] (X=C, Y=D, Z=E, T=F per the CTC stack ops; A is the display copy of X - "
           "the "
           "HP-55 keeps a finished entry in A only)\r\n";
}

std::string rpn_stack(qdq_app& app) {
    sim_handle& sim = *app.machine.sim;
    const chip& cpu = *sim.chips.front();
    const std::string heading(stack_heading(sim));
    switch (sim.arch) {
        case arch_nut: {
            // Three cases share the Nut: a Voyager has known places for its stack, an HP-41 uses
            // registers 0 to 4, and a machine that is neither gets no stack section.
            if (const voyager_places* places = voyager_places_of(sim))
                return heading + voyager_rows(sim, cpu, *places);
            if (sim.platform != platform_coconut) return {};
            std::string text = heading;
            for (int address = 0; address < 5; ++address)
                text += memory_row(sim, qd_debug_ram_label(sim, address), address);
            return text;
        }
        case arch_woodstock:
            if (sim.platform == platform_kiss)
                return "[Algebraic working registers]\r\n  Display: " + qd_display_text(app) +
                       "\r\n  HP-10 has no user RPN stack. Raw ACT y/z/t and return stack appear "
                       "above.\r\n";
            return heading + stack_in_registers(app, cpu, {{"T", "t"}, {"Z", "z"}, {"Y", "y"}});
        case arch_classic:
            return heading + stack_in_registers(app, cpu, {{"T", "f"}, {"Z", "e"}, {"Y", "d"}});
        default:
            return {};
    }
}

std::string all_registers(const sim_handle& sim) {
    std::string text = "[All registers] (complete metadata-driven dump)\r\n";
    for (const auto& one : sim.chips) {
        text += format_text("[%s]\r\n", one->detail->name);
        qd_debug_each_element(*one, [&](int, const reg_detail& reg, int n, uint64_t value) {
            text += format_text("  %s[%d] = ", reg.name, n);
            // Radix 8 prints octal, and radix 2 prints bits when there is more than one. The rest
            // is hexadecimal, padded to the width rounded up to whole digits: 56 bits give 14
            // digits and 13 bits give 4.
            text += reg.radix == 8 ? format_text("%lo", value)
                    : reg.radix == 2 && reg.width > 1
                        ? bits(value, reg.width)
                        : format_text("%0*lX", (reg.width + 3) / 4, value);
            text += "\r\n";
        });
    }
    return text;
}

}  // namespace

std::string qd_debug(qdq_app& app) {
    sim_handle& sim = *app.machine.sim;
    const chip& cpu = *sim.chips.front();
    std::string text =
        format_text("%s (%s, %s architecture)\r\n", qd_active_model(app).c_str(),
                    get_platform_info(sim.platform).name, get_arch_info(sim.arch).name);
    // Without a section the report ends early, leaving out the stack and the full dump as well.
    const auto* section = std::ranges::find(sections, sim.arch, &Section::arch);
    if (section == std::end(sections)) return text + "[CPU] (unsupported architecture)\r\n";
    for (const Row& row : section->rows) text += row_text(cpu, row);
    if (sim.arch == arch_nut) text += nut_state(sim, cpu);
    if (sim.arch == arch_woodstock) text += woodstock_state(sim, cpu);
    return text + rpn_stack(app) + all_registers(sim);
}

std::string qd_debug_disassembly(qdq_app& app) {
    constexpr int rows = 16;
    sim_handle& sim = *app.machine.sim;
    // A processor that reports no pc is listed from address 0.
    const int pc = sim_current_pc(sim).value_or(0);
    const char* note = sim.arch == arch_nut         ? " (bank per active_bank)"
                       : sim.arch == arch_woodstock ? " (bank selected by ACT)"
                       : sim.arch == arch_classic   ? " (group/rom/pc composed)"
                                                    : "";
    std::string text =
        format_text("[Disassembly] from pc[0] = 0x%04X%s\r\n", static_cast<unsigned>(pc), note);
    // The arrow marks the row whose address equals the pc; the rows after it follow the program's
    // layout and not the branches it may take.
    for (const qd_debug_row& row : qd_debug_code(sim, pc, rows))
        text += format_text("%s 0x%04X  ", row.address == pc ? "=>" : "  ",
                            static_cast<unsigned>(row.address)) +
                row.text + "\r\n";
    return text;
}

std::string qd_memory_debug(qdq_app& app) {
    sim_handle& sim = *app.machine.sim;
    std::string text = "RAM registers (packed hexadecimal digits)\r\n";
    for (int address = 0; address < qd_debug_ram_limit(sim); ++address) {
        text += format_text("%03X  ", static_cast<unsigned>(address));
        // An address without memory has no value, which is kept apart from a stored zero: it
        // prints "not installed". A decoded value is added where the model gives the register a
        // label.
        const auto value = sim_read_ram(sim, address);
        const std::string label(qd_debug_ram_label(sim, address));
        text += value ? format_text("%014lX", *value) : "not installed";
        if (value && !label.empty()) text += "  " + label + "  " + ram_value(sim, address, *value);
        text += "\r\n";
    }
    for (const auto& module : sim.modules)
        text += format_text("Port %d: %s\r\n", module->port,
                            qd_state_module_title(module->name).c_str());
    return text;
}
