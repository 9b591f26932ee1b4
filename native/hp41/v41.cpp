/*
 * Writes Nut instructions as columns divided by tabs, and makes breakpoint lines, trace lines and
 * short status lines for the processor. An instruction_text holds the place of one instruction;
 * its text() reads the words, tells long and short branches from the rest by the low two bits of
 * the first word, and adds labels and targets to the engine's mnemonics. The breakpoint and trace
 * lines rework that finished text and so depend on where its tabs are.
 */
#include "hp41/v41.h"

#include <array>

#include "base/text.h"
#include "engine/memory.h"
#include "engine/nut/mnemonics.h"
#include "engine/nut/nut.h"
#include "engine/tables.h"
#include "hp41/system_names.h"

namespace {

constexpr int bank_count = 4;
constexpr int selp_printer = 0x060;  // takes a second word, as LDI does

// Routines of the operating system through which microcode calls and jumps within its own page: the
// word behind the call is the distance from the start of a quarter of the page.
struct page_branch {
    int entry;
    bool jump;
    int quarter;  // -1: the caller's own
};
// The entries are the addresses of GOSUB, GOLONG and their numbered kin in the table of known
// names; a call and a jump to the same quarter have separate entries.
constexpr page_branch page_branches[] = {
    {0x23D2, false, 0},  {0x23DB, false, 1}, {0x23E4, false, 2}, {0x23ED, false, 3},
    {0x0FDE, false, -1}, {0x23D0, true, 0},  {0x23D9, true, 1},  {0x23E2, true, 2},
    {0x23EB, true, 3},   {0x0FDA, true, -1},
};

// Made for a single call, as it only refers to the simulator. The address must already be within
// 16 bits.
struct instruction_text {
    sim_handle& sim;
    int bank;
    int address;
    v41_radix radix;

    // Counts on within the page of 0x1000 words: the word behind 0x5FFF is the one at 0x5000. A
    // word that cannot be read counts as 0.
    int word(int n) const {
        const int at = (address & 0xF000) | ((address + n) & 0xFFF);
        return sim_read_rom(sim, bank, at).value_or(0) & 0x3FF;
    }
    std::string number(int value) const {
        return format_text(radix == v41_radix::octal ? "%06o" : "%04X",
                           static_cast<unsigned>(value) & 0xFFFF);
    }
    // The name of an address in the system, in brackets.
    std::string name(int of) const {
        const auto label = qd_breakpoint_label(sim, of);
        return label.empty() ? std::string() : "[" + std::string(label) + "]";
    }
    // Labels are known for bank 0 only. One of less than eight characters with its brackets, or
    // none at all, gets a second tab so that the mnemonics line up.
    std::string label_column() const {
        const std::string label = bank == 0 ? name(address) : std::string();
        return label.size() < 8 ? label + '\t' : label;
    }
    std::string disassembled() const {
        disassembly_state at;
        at.bank = bank;
        at.address = address;
        const auto instruction = sim_disassemble(sim, 0, at);
        return instruction ? instruction->text : "???";
    }
    std::string target(int to) const {
        const std::string label = name(to);
        return (label.empty() ? label : label + ' ') + number(to);
    }

    std::string text() const;
    std::string long_branch() const;
    std::string short_branch() const;
    std::string page_comment(int entry) const;
};

// Cuts the mnemonic at the placeholder for its target, which is written separately here. Without a
// placeholder find gives npos and the whole text stays.
std::string before_target(const std::string& mnemonic) {
    return mnemonic.substr(0, mnemonic.find(" %s"));
}

// Where a branch within the page really leads.
std::string instruction_text::page_comment(int entry) const {
    for (const page_branch& branch : page_branches) {
        if (branch.entry != entry) continue;
        // Bits 10 and 11 of the address tell the caller's quarter. A call of 0x0FDE from 0x5B6E is
        // in quarter 2; with 0x012 as its third word it leads to 0x5000 + 0x800 + 0x012 = 0x5812.
        const int quarter = branch.quarter < 0 ? address >> 10 & 3 : branch.quarter;
        const char* spelling = nut_long_branch_spelling(branch.jump ? 2 : 0).relative;
        return "\t;" +
               before_target(spelling      ? spelling
                             : branch.jump ? "xgolong"
                                           : "xgosub") +
               ' ' + number((address & 0xF000) + quarter * 0x400 + word(2));
    }
    return {};
}

std::string instruction_text::long_branch() const {
    const int second = word(1);
    // The second word gives the high byte and the first the low one, each without its two lowest
    // bits. The words 0x349 and 0x08C give 0x2300 | 0xD2 = 0x23D2.
    const int to = (second & 0x3FC) << 6 | word(0) >> 2;
    const char* spelling = nut_long_branch_spelling(second & 3).mnemonic;
    // The two low bits of the second word tell the kind of branch. Only kind 0 is looked up among
    // the page branches, and then the real target follows as a remark.
    return before_target(spelling ? spelling : disassembled()) + '\t' + target(to) +
           ((second & 3) == 0 ? page_comment(to) : "");
}

std::string instruction_text::short_branch() const {
    // Extends the sign of a seven-bit distance: 0x7F becomes 0x3F - 0x40 = -1, and 0x3F becomes
    // 0x7F - 0x40 = 63.
    const int offset = ((word(0) >> 3 & 0x7F) ^ 0x40) - 0x40;
    // Unlike the words of an instruction, the target may cross into the next page; it wraps at 16
    // bits.
    return before_target(disassembled()) + format_text("\t%+d\t", offset) +
           target((address + offset) & 0xFFFF);
}

std::string instruction_text::text() const {
    const int first = word(0);
    const int kind = first & 3;
    const bool two_words = kind == 1 || first == selp_printer || first == nut_ldi;
    std::string text = format_text("%03X", static_cast<unsigned>(first));
    if (two_words) text += format_text("%03X", static_cast<unsigned>(word(1)));
    text += '\t' + label_column() + '\t';
    if (kind == 1) return text + long_branch();
    if (kind == 3) return text + short_branch();
    std::string mnemonic = disassembled();
    // The first gap of two or more blanks, between mnemonic and operand, becomes one tab. If
    // nothing follows the blanks, the minimum ends the replacement at the end of the text.
    if (const size_t gap = mnemonic.find("  "); gap != std::string::npos)
        mnemonic.replace(gap, std::min(mnemonic.find_first_not_of(' ', gap), mnemonic.size()) - gap,
                         "\t");
    return text + mnemonic;
}

// Without the words of the instruction. The mnemonics stay in their column: behind a
// label one of the tabs goes.
std::string without_words(std::string text, size_t prefix, v41_radix radix) {
    // The words end at the first tab, so the text now begins with the label column.
    text.erase(0, text.find('\t') + 1);
    const size_t tab = std::min(text.find('\t'), text.size());
    // The column where the mnemonic would start, with tab stops every eight characters. In
    // hexadecimal the prefix has 6 characters: without a label the sum is 8 + 8 = 16 and both tabs
    // stay, but with "[MSG]" it is 16 + 8 = 24, and one tab goes to bring it back to 16.
    const size_t column = (prefix + tab + 7) / 8 * 8 + (text.compare(tab, 2, "\t\t") == 0 ? 8 : 0);
    if (column > (radix == v41_radix::octal ? 24u : 16u)) text.erase(tab, 1);
    return text;
}

}  // namespace

std::optional<std::string> qd_v41_instruction(sim_handle& sim, int bank, int address,
                                              v41_radix radix) {
    if (sim.arch != arch_nut || bank < 0 || bank >= bank_count) return std::nullopt;
    // The address is cut to 16 bits here, which the page and branch arithmetic relies on.
    return instruction_text{sim, bank, address & 0xFFFF, radix}.text();
}

std::optional<std::string> qd_v41_breakpoint_line(sim_handle& sim, int bank, int address,
                                                  v41_radix radix) {
    auto text = qd_v41_instruction(sim, bank, address, radix);
    if (!text) return std::nullopt;
    // Each tab becomes a single blank, so the columns are not kept in this line.
    for (char& c : *text)
        if (c == '\t') c = ' ';
    // Banks count from 0 inside and from 1 in the text: bank 1 is written "2#", and bank 0 has no
    // mark.
    return (bank ? format_text("%d#", bank + 1) : std::string()) +
           format_text(radix == v41_radix::octal ? "%07o: " : "%04X: ",
                       static_cast<unsigned>(address)) +
           *text;
}

std::optional<std::string> qd_v41_trace_line(sim_handle& sim, int bank, int address,
                                             v41_radix radix, bool words) {
    auto text = qd_v41_instruction(sim, bank, address, radix);
    if (!text) return std::nullopt;
    const std::string prefix = format_text(radix == v41_radix::octal ? "%06o  " : "%04X  ",
                                           static_cast<unsigned>(address));
    return prefix + (words ? *text : without_words(std::move(*text), prefix.size(), radix));
}

// With bits 13 and 0 set, the range 13 to 0 gives "D", twelve dashes and "0". Digits repeat from
// bit 16 on, because only the low four bits of the number choose them.
std::string qd_v41_bits(unsigned value, int highest, int lowest) {
    std::string text;
    for (int bit = highest; bit >= lowest; --bit)
        text += value >> bit & 1 ? "0123456789ABCDEF"[bit & 15] : '-';
    return text;
}

std::optional<std::string> qd_v41_bk(sim_handle& sim) {
    if (sim.arch != arch_nut) return std::nullopt;
    std::string text = "BK: ";
    // One digit for each page, counted from 1 as in the breakpoint lines, with a blank between the
    // lower and the upper eight.
    for (size_t page = 0; page < nut_page_count; ++page) {
        if (page == 8) text += ' ';
        text += static_cast<char>('1' + nut(sim).active_bank[page]);
    }
    return text;
}

std::optional<std::string> qd_v41_fi(sim_handle& sim) {
    if (sim.arch != arch_nut) return std::nullopt;
    return "FI: " + qd_v41_bits(nut(sim).ext_flag, 13, 0);
}

std::optional<std::string> qd_v41_st(sim_handle& sim) {
    if (sim.arch != arch_nut) return std::nullopt;
    // The blank divides the upper six bits from the lower eight.
    return "ST: " + qd_v41_bits(nut(sim).s, 13, 8) + ' ' + qd_v41_bits(nut(sim).s, 7, 0);
}
