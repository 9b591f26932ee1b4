/*
 * Splits the text of a calculator configuration into numbered lines of tokens, and holds the table
 * that ties directive names to chip registers. read_lod takes the text line by line, drops blank
 * and star lines, has noted_page look at what follows a semicolon, and cuts the rest into words.
 * The first damaged line ends the reading with a reason in error and no lines at all. The table
 * takes no part in the reading: it is handed out through lod_registers.
 */
#include "base/text.h"
#include "base/words.h"
#include "programs/hp41/lod.h"

namespace {

using enum chip_type;
// The first has 56 bits, or 14 hexadecimal digits; the second has 48 bits, or 12 digits.
constexpr uint64_t whole = 0xFF'FFFF'FFFF'FFFF, shown = 0xFFFF'FFFF'FFFF;

// Several directives may share one chip register and differ only in the index: :RET_STK2 is entry
// 2 of "stack", :CLOCK_B entry 1 of "clock".
constexpr lod_register rows[]{
    {":A_REG", nut_cpu, "a", 0, whole, 14},
    {":B_REG", nut_cpu, "b", 0, whole, 14},
    {":C_REG", nut_cpu, "c", 0, whole, 14},
    {":M_REG", nut_cpu, "m", 0, whole, 14},
    {":N_REG", nut_cpu, "n", 0, whole, 14},
    {":G_REG", nut_cpu, "g", 0, 0xFF, 0},
    {":F_REG", nut_cpu, "fo", 0, 0xFF, 0},
    {":P_REG", nut_cpu, "p", 0, 0xD, 0},
    {":Q_REG", nut_cpu, "q", 0, 0xD, 0},
    {":PT_REG", nut_cpu, "q_sel", 0, 1, 0},
    {":KEY_REG", nut_cpu, "key_buf", 0, 0xFF, 0},
    {":CARRY", nut_cpu, "carry", 0, 1, 0},
    {":KEYDOWN", nut_cpu, "key_down", 0, 1, 0},
    {":PC_REG", nut_cpu, "pc", 0, 0xFFFF, 0},
    {":perph_selected", nut_cpu, "pf_addr", 0, 0xFF, 0},
    {":ram_selected", nut_cpu, "ram_addr", 0, 0x3FF, 0},
    {":RET_STK0", nut_cpu, "stack", 0, 0xFFFF, 0},
    {":RET_STK1", nut_cpu, "stack", 1, 0xFFFF, 0},
    {":RET_STK2", nut_cpu, "stack", 2, 0xFFFF, 0},
    {":RET_STK3", nut_cpu, "stack", 3, 0xFFFF, 0},
    {":DIS_A_REG", coconut_lcd, "a", 0, shown, 12},
    {":DIS_B_REG", coconut_lcd, "b", 0, shown, 12},
    {":DIS_C_REG", coconut_lcd, "c", 0, shown, 12},
    {":DIS_ANNUN_REG", coconut_lcd, "ann", 0, 0xFFF, 0},
    {":dis_mode", coconut_lcd, "enable", 0, 1, 0},
    {":CLOCK_A", nut_phineas, "clock", 0, whole, 14},
    {":CLOCK_B", nut_phineas, "clock", 1, whole, 14},
    {":ALARM_A", nut_phineas, "alarm", 0, whole, 14},
    {":ALARM_B", nut_phineas, "alarm", 1, whole, 14},
    {":TIMER_SCR_A", nut_phineas, "scratch", 0, whole, 14},
    {":TIMER_SCR_B", nut_phineas, "scratch", 1, whole, 14},
    {":INT_TIMER_A", nut_phineas, "it_terminal_count", 0, 0xFFFFF, 14},
    {":INT_TIMER_B", nut_phineas, "interval_timer", 0, 0xFFFFF, 14},
    {":ACC_FACTOR", nut_phineas, "accuracy_factor", 0, 0x1FFF, 14},
    {":TIMER_STATUS", nut_phineas, "status", 0, 0x1FFF, 14},
    {":TIMER_SEL", nut_phineas, "timer_sel", 0, 1, 0},
};

constexpr std::string_view blanks = " \t\r\v\f";

// The page number in the comment of the line; -1 without one, -2 when it is damaged.
int noted_page(std::string_view line, std::string_view comment) {
    constexpr std::string_view directive = ":PC_REG", note = lod_hepax_note;
    comment = trim(comment);
    if (!comment.starts_with(note)) return -1;
    // The directive must be followed by a blank, so a longer word that merely begins with :PC_REG
    // does not count. The size test comes first and keeps the index inside the line.
    const bool belongs = line.size() > directive.size() &&
                         equal_ignoring_case(line.substr(0, directive.size()), directive) &&
                         blanks.find(line[directive.size()]) != blanks.npos;
    comment.remove_prefix(note.size());
    const std::string_view digits = trim(comment);
    // The comment was trimmed before, so equal sizes mean that no blank parts the note from its
    // digits. After the note, " A" gives 10, while "A" directly behind it or " 0x5" gives -2.
    if (!belongs || digits.empty() || digits.size() == comment.size() ||
        digits.find_first_not_of("0123456789ABCDEFabcdef") != digits.npos)
        return -2;
    const auto page = parse_integer(digits, 16);
    // Pages run from 0 to 15: "F" gives 15, "10" is 16 and so damaged.
    return page && *page < 16 ? static_cast<int>(*page) : -2;
}

}  // namespace

const std::span<const lod_register> lod_registers = rows;

std::optional<std::vector<lod_line>> read_lod(std::string_view text, std::string& error) {
    constexpr size_t most_lines = 8192, most_tokens = 20;
    const auto refuse = [&](std::string reason) {
        error = std::move(reason);
        return std::nullopt;
    };
    if (text.empty() || text.size() > longest_lod || text.find('\0') != text.npos)
        return refuse("The file is no V41 configuration.");
    std::vector<lod_line> lines;
    bool noted = false;
    // Skipped lines are counted too, so the number in a message is the one that an editor shows.
    for (int number = 1; !text.empty(); ++number) {
        const size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = trim(text.substr(0, end));
        // The last line may lack its line break; the smaller value keeps the cut inside the text.
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line.empty() || line[0] == '*') continue;
        lod_line read{number, {}, -1};
        if (const size_t comment = line.find(';'); comment != line.npos) {
            read.hepax_page = noted_page(line, line.substr(comment + 1));
            line = line.substr(0, comment);
        }
        read.tokens = words(line, blanks);
        // Only one line may carry a page note, and a second one counts as damage. Twenty tokens
        // pass, twenty-one do not.
        if (read.hepax_page == -2 || (read.hepax_page >= 0 && noted) ||
            read.tokens.size() > most_tokens)
            return refuse(format_text("Line %d of the configuration is damaged.", number));
        noted |= read.hepax_page >= 0;
        // A line that holds just a comment leaves no tokens and is dropped. No page is lost by
        // this, since a valid note needs :PC_REG before it.
        if (!read.tokens.empty()) lines.push_back(std::move(read));
        if (lines.size() > most_lines) return refuse("The configuration has too many lines.");
    }
    return lines;
}
