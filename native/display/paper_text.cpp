/*
 * Reads printed lines back by comparing their dots with a table of the printer's characters. The
 * constructor picks the kind of printer from the simulator and fills the table once, either from
 * the model's own character generator or from the shared one. A line is then cut into cells at
 * each possible starting column, the cut that recognises the most cells wins, and the cells become
 * UTF-8 text. With no table for the printer, no line can be read.
 */
#include "display/paper_text.h"

#include <algorithm>
#include <bit>

#include "base/hp41_characters.h"
#include "base/text.h"
#include "base/unicode.h"
#include "engine/calcdef.h"
#include "engine/lowpower/lowpower.h"
#include "engine/printer_font.h"
#include "engine/tables.h"

namespace {

constexpr int cell_columns = 5, cell_distance = 7;
enum { no_text, desktop, hp10, helios };

char32_t first_character(std::string_view text) { return take_valid_character(text).value_or(0); }

// Characters of the desktop models that are no letters, digits or common signs.
struct desktop_sign {
    int index;
    const char* text;
};
constexpr desktop_sign desktop_signs[] = {
    {18, "⁻¹"}, {20, "√"}, {23, "→"}, {24, "²"}, {25, "ˣ"}, {33, "≠"}, {35, "≤"}, {38, "x̄"},
    {39, "⇄"},  {40, "Σ"}, {42, "!"}, {44, "÷"}, {45, "↑"}, {46, "↓"}, {47, "×"},
};

const char* sign_text(int index) {
    for (const auto& sign : desktop_signs)
        if (sign.index == index) return sign.text;
    return nullptr;
}

// Their character generators draw the common characters much like the HP-41's printer, but each
// definition brings its own: the most similar one tells what a pattern stands for.
char32_t most_similar(const printer_glyph& glyph) {
    // Only a smaller difference replaces the best, so a match has at most 7 wrong dots and a tie
    // keeps the lower code. Digits are skipped because desktop_code() takes them from the index; a
    // round shape can thus come out as O. Without a match the result is 0.
    constexpr int too_different = 8;  // of 35 dots
    int least = too_different;
    char32_t best = 0;
    for (char32_t code = ' '; code <= 'z'; ++code) {
        if (code >= '0' && code <= '9') continue;
        int difference = 0;
        for (size_t n = 0; n < glyph.size(); ++n)
            difference += std::popcount(unsigned(glyph[n] ^ helios_chargen[code][n]));
        if (difference >= least) continue;
        least = difference;
        best = code;
    }
    return best;
}

// A sign of two characters gets code 0, as no single code fits it. Its index stays in the cell,
// and text() writes the whole sign from that.
char32_t desktop_code(int index, const printer_glyph& glyph) {
    if (index < 10) return U'0' + static_cast<char32_t>(index);
    if (const char* sign = sign_text(index)) {
        const char32_t code = first_character(sign);
        return code == U'⁻' || code == U'x' ? 0 : code;  // two characters in one
    }
    return most_similar(glyph);
}

// Turns rows into columns. The pattern holds 35 bits, the top left dot in bit 34 and the bottom
// right one in bit 0; those become bit 0 of column 0 and bit 6 of column 4.
printer_glyph desktop_glyph(uint64_t pattern) {
    printer_glyph glyph{};
    for (int column = 0; column < cell_columns; ++column)
        for (int row = 0; row < 7; ++row)
            glyph[static_cast<size_t>(column)] |=
                static_cast<uint8_t>((pattern >> (5 * (6 - row) + (4 - column)) & 1) << row);
    return glyph;
}

bool is_letter(const paper_cell& cell) { return cell.character >= 'A' && cell.character <= 'Z'; }

}  // namespace

int qd_paper_text_kind_of(const sim_handle& sim) {
    const std::string& model = calcdef_get_model_name(*sim.definition);
    // The platform decides before the model's name does. A desktop model counts only if its
    // definition has a character generator, which the constructor relies on when it dereferences
    // the pointer.
    if (sim.platform == platform_coconut || sim.arch == arch_capricorn || qd_lp_present(sim))
        return helios;
    if (model == "10") return hp10;
    for (const char* one : {"97", "19C", "91", "92", "95C"})
        if (equal_ignoring_case(model, one) && calcdef_get_char_gen(*sim.definition, "pick"))
            return desktop;
    return no_text;
}

PrinterCharacters::PrinterCharacters(const sim_handle& sim) : kind_(qd_paper_text_kind_of(sim)) {
    if (kind_ == desktop) {
        const char_gen& generator = *calcdef_get_char_gen(*sim.definition, "pick");
        for (int index = 0; index < 64; ++index) {
            const printer_glyph glyph = desktop_glyph(generator[static_cast<size_t>(index)]);
            characters_.push_back({glyph, index, desktop_code(index, glyph)});
        }
    } else if (kind_ != no_text) {
        for (size_t code = 0; code < helios_chargen.size(); ++code)
            characters_.push_back({helios_chargen[code], static_cast<int>(code),
                                   first_character(HP82143A_TO_UTF8[code])});
    }
}

// The dots must match exactly. Of characters with equal dots the first in the table wins, and the
// pointer lasts only as long as the table is unchanged.
const PrinterCharacters::character* PrinterCharacters::find(const dots& columns) const {
    const auto found = std::find_if(characters_.begin(), characters_.end(),
                                    [&](const character& one) { return one.columns == columns; });
    return found == characters_.end() ? nullptr : &*found;
}

// Where 0 and O have the same dots, words decide: GTO and LOG, but LBL0.
void PrinterCharacters::tell_letters_from_digits(std::vector<paper_cell>& cells) const {
    const auto letter = std::find_if(characters_.begin(), characters_.end(),
                                     [](const character& one) { return one.code == 'O'; });
    // If O is found by its own dots, it differs from 0 and nothing needs telling apart.
    if (letter == characters_.end() || find(letter->columns) == &*letter) return;
    for (size_t n = 1; n < cells.size(); ++n) {
        // The 0 in GT0 follows a T, and the one in L0G stands between letters, so both become O.
        // In LBL0 nothing follows, and it stays. A cell changed here counts as a letter for the
        // next one.
        const bool in_word =
            is_letter(cells[n - 1]) &&
            (cells[n - 1].character == 'T' || (n + 1 < cells.size() && is_letter(cells[n + 1])));
        if (cells[n].character == '0' && in_word) {
            cells[n].character = letter->code;
            cells[n].index = letter->index;
        }
    }
}

std::optional<std::vector<paper_cell>> PrinterCharacters::cells(const paper_line& line) const {
    if (kind_ == no_text) return std::nullopt;
    std::optional<std::vector<paper_cell>> best;
    // Below zero, so that a line with no known character is still text if its dots keep to the
    // cells.
    int most_known = -1;
    // Lines that are justified, or that have single columns in them, do not begin at the same one.
    const int usual = kind_ == desktop ? 2 : 1;
    for (int shift = 0; shift < cell_distance; ++shift) {
        // The usual start is tried first and a later one must know more cells, so a tie, as on a
        // blank line, keeps the usual one.
        const int phase = (usual + shift) % cell_distance;
        std::vector<paper_cell> cells;
        int known = 0, outside = 0;
        for (int column = 0; column < phase; ++column) outside |= line[static_cast<size_t>(column)];
        for (int column = phase; column < paper_columns; column += cell_distance) {
            const int end = std::min(column + cell_distance, paper_columns);
            for (int gap = column + cell_columns; gap < end; ++gap)
                outside |= line[static_cast<size_t>(gap)];
            // No full cell fits here. With phase 4 the last cell begins at column 158, and columns
            // 165 to 167 must be blank.
            if (column + cell_columns > paper_columns) {
                for (int rest = column; rest < end; ++rest)
                    outside |= line[static_cast<size_t>(rest)];
                break;
            }
            dots columns;
            std::copy_n(line.begin() + column, cell_columns, columns.begin());
            paper_cell cell{column, -1, 0};
            if (const character* found = find(columns)) {
                cell.index = found->index;
                cell.character = found->code;
                ++known;
            }
            if (columns == dots{}) cell.character = ' ';
            cells.push_back(cell);
        }
        if (outside || known <= most_known) continue;
        most_known = known;
        best = std::move(cells);
    }
    if (best) tell_letters_from_digits(*best);
    return best;
}

std::string PrinterCharacters::text(const std::vector<paper_cell>& cells) const {
    std::string text;
    for (const paper_cell& cell : cells) {
        // Signs go by index, since some have two characters; the index of an unknown cell is -1
        // and finds none.
        const char* sign =
            kind_ == desktop && cell.character != ' ' ? sign_text(cell.index) : nullptr;
        if (sign)
            text += sign;
        else
            append_character(text, cell.character ? cell.character : '#');
    }
    // For a line of blanks the search gives npos, and npos + 1 is 0, so all of it goes.
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

std::optional<std::string> PrinterCharacters::text(const Paper& paper) const {
    std::string text;
    bool readable = false;
    for (const paper_line& line : paper.lines()) {
        const auto read = cells(line);
        readable |= read.has_value();
        if (&line != &paper.lines().front()) text += '\n';
        text += read ? this->text(*read) : "(graphics)";
    }
    // Empty paper ends here too. One readable line is enough for a text, even a blank one.
    if (!readable) return std::nullopt;
    return text;
}
