#include "inspection/capricorn.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "engine/tables.h"
#include "hp75/capricorn.h"
#include "hp75/memory.h"
#include "hp75/symbols.h"
#include "inspection/breakpoints.h"

namespace {

constexpr int window = 0x6000, window_end = 0x8000, ram_start = 0x8000;
constexpr uint8_t alternate_rom = 0x46;  // what slot 0 shows

const hp75_machine* with_roms(const sim_handle& sim) {
    const hp75_machine* m = capricorn_machine(sim);
    return m && m->memory.rom_loaded ? m : nullptr;
}

uint8_t slot_of(const hp75_machine& m) {
    return m.memory.rom_slot ? m.memory.rom_slot : alternate_rom;
}

std::string hex_bytes(const uint8_t* first, const uint8_t* end) {
    std::string text;
    for (; first != end; ++first) text += format_text(text.empty() ? "%02X" : " %02X", *first);
    return text;
}

std::string with_symbol(const sim_handle& sim, std::string text, int address) {
    const std::string symbol = qd_capricorn_symbol(sim, address);
    return symbol.empty() ? text : std::move(text) + "  " + symbol;
}

// What a register pointer selects, and the bytes that an operand there has.
std::string pointed(const capricorn::registers& cpu, int pointer) {
    const bool indirect = pointer == 1;
    const int first = indirect ? cpu.r[0] & 077 : pointer;
    std::string text = indirect ? format_text("R* = R%o", static_cast<unsigned>(first))
                                : cap_register_name(pointer);
    const int length = std::min(std::max(cap_dr_length(first), 1), 64 - first);
    return text + "  (" +
           hex_bytes(&cpu.r[static_cast<size_t>(first)], cpu.r.data() + first + length) + ")";
}

std::string flags_text(uint8_t flags) {
    static const char* const names[] = {"LSB", "RDZ", "Z", "CY", "DCM", "OVF", "LDZ", "MSB"};
    std::string text = format_text("%02X", flags);
    const char* gap = "  ";
    for (int bit = 7; bit >= 0; --bit)
        if (flags >> bit & 1) {
            text += gap + std::string(names[bit]);
            gap = " ";
        }
    return text;
}

const char* io_name(int first, int end) {
    static constexpr struct {
        int first, last;
        const char* name;
    } ranges[] = {
        {0xFF00, 0xFF01, "global interrupt enable (FF00) / disable (FF01)"},
        {0xFF10, 0xFF17, "HP-IL"},
        {0xFF30, 0xFF5F, "ROM page select (even: in, odd: out)"},
        {0xFF60, 0xFF6F, "Expansion Pod"},
        {0xFF80, 0xFF81, "timer and comparator"},
        {0xFF82, 0xFF82, "power supply status"},
    };
    for (const auto& range : ranges)
        if (range.first < end && range.last >= first) return range.name;
    return nullptr;
}

}  // namespace

bool qd_capricorn(const sim_handle& sim) { return sim.arch == arch_capricorn; }

std::string qd_capricorn_location(const sim_handle& sim, int address) {
    const hp75_machine* m = with_roms(sim);
    const std::string text = format_text("%04X", static_cast<unsigned>(address) & 0xFFFF);
    return m && address >= window && address < window_end ? format_text("%02X:", slot_of(*m)) + text
                                                          : text;
}

std::string qd_capricorn_symbol(const sim_handle& sim, int address) {
    const hp75_machine* m = with_roms(sim);
    return m ? hp75_symbol(*m, static_cast<uint16_t>(address)).value_or("") : std::string();
}

std::vector<qd_debug_row> qd_capricorn_code(sim_handle& sim, int start, int count) {
    std::vector<qd_debug_row> rows;
    const hp75_machine* m = with_roms(sim);
    if (!m) return rows;
    const int pc = m->cpu.pc();
    capricorn_decoder state;
    if (start == pc) state = capricorn_debug_state(sim);
    for (int address = start; static_cast<int>(rows.size()) < count;) {
        const auto line = capricorn_debug_row(sim, static_cast<uint16_t>(address), state);
        if (!line) break;
        qd_debug_row row;
        row.address = address;
        row.next = (address + static_cast<int>(line->bytes.size())) & 0xFFFF;
        row.continues = line->continues;
        if (line->target) row.target = *line->target;
        row.call = line->flow == capricorn_flow::call;
        row.boundary = true;
        row.place = qd_capricorn_location(sim, address);
        row.words = hex_bytes(line->bytes.data(), line->bytes.data() + line->bytes.size());
        row.text = line->text;
        if (line->flow == capricorn_flow::return_ && address == pc)
            row.text += "  -> " + qd_capricorn_location(sim, capricorn_return_address(sim, 0));
        row.symbol = qd_capricorn_symbol(sim, address);
        row.mark = qd_breakpoint_mark(sim, 0, address);
        address = row.next;
        rows.push_back(std::move(row));
    }
    return rows;
}

std::vector<qd_debug_register> qd_capricorn_registers(const sim_handle& sim) {
    std::vector<qd_debug_register> rows;
    const hp75_machine* m = with_roms(sim);
    if (!m) return rows;
    const auto add = [&](std::string label, std::string value) {
        rows.push_back({-1, std::move(label), std::move(value)});
    };
    const capricorn::registers& cpu = m->cpu;
    for (unsigned group = 0; group < 64; group += 8)
        add(format_text("R%02o", group), hex_bytes(&cpu.r[group], cpu.r.data() + group + 8));
    add("PC (R4)", with_symbol(sim, qd_capricorn_location(sim, cpu.pc()), cpu.pc()));
    add("SP (R6)", format_text("%04X", cpu.sp()));
    add("ARP", pointed(cpu, cpu.arp & 077));
    add("DRP", pointed(cpu, cpu.drp & 077));
    add("E", format_text("%X", cpu.e & 0xFu));
    add("Flags", flags_text(cpu.flags));
    const uint8_t slot = slot_of(*m);
    add("ROM slot", format_text("%02X%s", slot,
                                slot == alternate_rom ? "  (system ROM 3)"
                                : slot == 0x4E        ? "  (system ROM 4)"
                                                      : ""));
    add("Interrupts", m->interrupts ? "enabled" : "disabled");
    add("CPU", m->deep_sleep    ? "off (deep sleep)"
               : m->light_sleep ? "light sleep (waits for a key or the timer)"
                                : "awake");
    return rows;
}

std::string qd_capricorn_memory_row(const sim_handle& sim, int address) {
    const int first = address & 0xFFF0;
    const std::string place = format_text("%-7s", qd_capricorn_location(sim, first).c_str());
    const hp75_machine* m = with_roms(sim);
    if (!m) return qd_capricorn_location(sim, first) + "  ROMs missing";
    if (first >= hp75_io_page) {
        const char* name = io_name(first, first + 16);
        return place + "  I/O, not read here" + (name ? std::string(": ") + name : "");
    }
    std::string bytes, characters, symbols;
    for (int n = 0; n < 16; ++n) {
        const int at = first + n;
        const auto value = hp75_peek(*m, static_cast<uint16_t>(at));
        bytes += (n == 8 ? "  " : " ") + (value ? format_text("%02X", *value) : "--");
        if (!value) continue;
        const auto character = static_cast<char>(*value & 0x7F);
        characters += character >= 0x20 && character != 0x7F ? character : '.';
        if (const std::string symbol = qd_capricorn_symbol(sim, at); !symbol.empty())
            symbols += format_text("  %X:", static_cast<unsigned>(n)) + symbol;
    }
    if (characters.empty()) characters = "(nothing here)";
    return place + " " + bytes + "  " + characters + symbols;
}

std::vector<std::string> qd_capricorn_returns(const sim_handle& sim) {
    const hp75_machine* m = with_roms(sim);
    if (!m) return {};
    std::vector<std::string> lines = {
        "R6 stack, the top first (return addresses and pushed data):"};
    constexpr int levels = 8;
    for (int level = 0; level < levels; ++level) {
        const int at = m->cpu.sp() - 2 - 2 * level;
        if (at < ram_start) break;
        const int back = capricorn_return_address(sim, level);
        lines.push_back(with_symbol(
            sim, format_text("%04X  %04X", static_cast<unsigned>(at), static_cast<unsigned>(back)),
            back));
    }
    return lines;
}

std::optional<int> qd_capricorn_resolve(const sim_handle& sim, std::string_view text) {
    text = trim(text);
    std::string_view digits = text;
    while (!digits.empty() && std::string_view("Hh ").find(digits.back()) != std::string_view::npos)
        digits.remove_suffix(1);
    if (!digits.empty() &&
        digits.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos)
        if (const auto number = parse_integer(digits, 16); number && *number <= 0xFFFF)
            return static_cast<int>(*number);
    const hp75_machine* m = with_roms(sim);
    const auto found = m ? hp75_symbol_find(*m, text) : std::nullopt;
    return found ? std::optional(int{found->address}) : std::nullopt;
}

bool qd_capricorn_writable(const sim_handle& sim, int address) {
    const hp75_machine* m = with_roms(sim);
    return m && address >= ram_start && address < m->memory.ram_end();
}

bool qd_capricorn_write(qdq_app& app, int address, std::string_view text) {
    sim_handle& sim = *app.machine.sim;
    constexpr size_t most = 64;
    std::vector<uint8_t> bytes;
    constexpr std::string_view separators = " ,";
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(separators), text.size());
        const std::string_view digits = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (digits.empty()) continue;
        const auto value =
            digits.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos
                ? parse_integer(digits, 16)
                : std::nullopt;
        if (!value || *value > 0xFF || bytes.size() == most) return false;
        bytes.push_back(static_cast<uint8_t>(*value));
    }
    const int last = address + static_cast<int>(bytes.size()) - 1;
    if (sim.running || bytes.empty() || !qd_capricorn_writable(sim, address) ||
        !qd_capricorn_writable(sim, last))
        return false;
    hp75_machine& m = *capricorn_machine(sim);
    for (const uint8_t byte : bytes) hp75_poke(m, static_cast<uint16_t>(address++), byte);
    ++app.input.touched;
    return true;
}
