/*
 * Takes the text of a single row apart: into a step number and the rest, cells, parts between
 * commas and semicolons, or fields that may be keycodes. Most results are views into the text
 * passed in, so that text has to outlive them; cells and rewritten rows are strings of their own.
 * Splitting at signs goes through find_outside_quotes, so quoted texts stay whole, and a remark in
 * parentheses at the end is found by remark_of. The model matters where a dash can mean different
 * things.
 */
#include "listing/rows/row_text.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/text.h"

namespace {
constexpr size_t most_digits = 4;  // of a step number

// Look-alikes, and the HP-41's sign for texts that go on, which is not the frame of a table.
constexpr Spelling signs[] = {
    {"\u00A0", " "}, {"\u2009", " "}, {"\u202F", " "}, {"“", "\""},     {"”", "\""},
    {"−", "-"},      {"–", "-"},      {"—", "-"},      {"‐", "-"},      {"\u2011", "-"},
    {"‒", "-"},      {"－", "-"},     {"|-\"", "⊢\""}, {"\"|-", "\"⊢"},
};

// "-----", but not the key "-".
bool is_rule(std::string_view line) {
    // Two equal signs have to touch, and blanks do not count: "+--+" is a rule, "- - -" and an
    // empty line are not.
    return line.find_first_not_of("-=_|+*~ \t") == line.npos &&
           std::adjacent_find(line.begin(), line.end(),
                              [](char a, char b) { return a == b && !is_blank(a); }) != line.end();
}

bool is_column_titles(std::string_view line) {
    constexpr std::string_view titles =
        "key line step steps keys code codes keycode display keycodes keystroke keystrokes "
        "instruction instructions entry comment comments shown remarks function mnemonic number no "
        "no. # program";
    const auto is_title = [&](auto field) { return has_word(titles, lower_case(field)); };
    const auto fields = words(line, " \t|,;\"");
    // "# title: Prime number" is a comment, and "step 4 -" a step.
    if (fields.empty() || !is_title(fields[0]) || line.starts_with('#') ||
        line.find_first_of("0123456789") != line.npos)
        return false;
    // Beside them stand the registers of the stack, "X Y Z T".
    const auto known = std::ranges::count_if(fields, is_title);
    // At least two titles, and no fewer than half of the fields: "step keys X Y" passes with 2 of
    // 4, "step keys X Y Z" does not.
    return known >= 2 && static_cast<size_t>(known) * 2 >= fields.size();
}

// How many digits the text begins with; its whole size if there is nothing else.
size_t digits_of(std::string_view text) {
    return std::min(text.find_first_not_of("0123456789"), text.size());
}

// "01-12" could be a branch of the HP-55, and "16-35" is a keycode of the HP-97.
size_t digits_before_dash(std::string_view model) { return model == "55" || model == "97" ? 3 : 2; }

bool ends(std::string_view text) { return text.empty() || is_blank(text[0]); }

// Printers set a sign between the number and a label: "01◆LBL", "01*LBL".
bool is_marked_label(std::string_view text) {
    // A first byte above 127 is taken for a UTF-8 sign of three bytes, as ◆ is. The text must not
    // be empty, which the caller has tested.
    const size_t sign = text[0] & 0x80 ? 3 : 1;
    return (sign == 3 || has_word("* + >", text.substr(0, 1))) &&
           begins(text.substr(std::min(sign, text.size())), "LBL");
}

// Whether a sign follows the number, for which a blank does, too. Others are no step numbers.
bool is_marked(std::string_view model, char sign, std::string_view behind, size_t digits) {
    // `behind` begins after the sign. With a dash, "01-25" is step 1 on most models, but needs
    // three digits on the 55 and 97; "1-25" is none. With a point, "1.5" stays a number while
    // "1.SIN" is step 1.
    const bool separated = !behind.empty() && has_word(", ; |", behind.substr(0, 1));
    if (sign == '-') return ends(behind) || (digits >= digits_before_dash(model) && !separated);
    if (sign == '.' || sign == ':') return ends(behind) || !is_digit(behind[0]);
    return sign == ')' || sign == ']' || (sign == 'u' && ends(behind));
}

// "42.21.11" and "45.b", as calculators show it whose decimal point is a comma.
bool is_shown_with_points(std::string_view text) {
    const auto codes = words(text, ".");
    // The two characters in front keep out "3.14". A part such as "E3" would be an exponent, so
    // "12.E3" is no row of keycodes, but a lone "E" can be one.
    return codes.size() > 1 && !text.starts_with('.') && codes[0].size() == 2 &&
           std::ranges::all_of(codes, [](auto code) {
               return is_code(code) && (code.size() == 1 || !begins(code, "E"));
           });
}

template <class Test>
size_t find_outside_quotes(std::string_view text, size_t from, Test&& found) {
    bool quoted = false;
    for (size_t i = from; i < text.size(); ++i) {
        // A quote opens a text only if another one follows, so a single one hides nothing behind
        // it. The result is the size of the text, not npos, if nothing is found.
        if (text[i] == '"')
            quoted = !quoted && text.find('"', i + 1) != text.npos;
        else if (!quoted && found(i))
            return i;
    }
    return text.size();
}

// A text as it was before a spreadsheet wrote it into a cell.
std::string without_quotes(const std::string& cell, char separator, bool always) {
    if (!cell.starts_with('"')) return cell;
    std::string text;
    size_t at = 1;
    for (; at < cell.size(); ++at) {
        // Two quotes inside stand for one, so the second is skipped and the first is kept. At the
        // closing quote `at` has moved past it, and what follows is appended below.
        if (cell[at] == '"' && cell[++at] != '"') break;  // a string ends with a zero
        text += cell[at];
    }
    // Quotes that the spreadsheet had no need to add belong to the step: "HELLO" keeps them, while
    // "1;2" loses them where semicolons part the cells.
    const bool needed = always || text.find('"') != text.npos || text.find(separator) != text.npos;
    return needed ? text + cell.substr(std::min(at, cell.size())) : cell;
}
}  // namespace

std::string with_plain_signs(std::string_view row) { return respelled(row, signs); }

// Titles that repeat are left among the rows, because RowTable looks there for the line below
// them.
bool stands_between_rows(std::string_view line) {
    return is_rule(line) ||
           (is_column_titles(line.substr(0, inline_comment(line))) && !has_titles_twice(line));
}

bool has_titles_twice(std::string_view line) {
    if (!is_column_titles(line)) return false;
    const auto titles = words(line, " \t|,;\"");
    // `count` is how many titles one column of steps has. "step keys  step keys" fails with 1, as
    // a single blank follows, and passes with 2. The last repetition may be cut short, but
    // spelling and case have to match.
    for (size_t count = 1; count * 2 <= titles.size(); ++count) {
        const std::string_view gap(titles[count - 1].end(), titles[count].begin());
        if ((gap.size() > 1 || gap == "\t") &&
            std::equal(titles.begin() + static_cast<long>(count), titles.end(), titles.begin()))
            return true;
    }
    return false;
}

// On failure `rest` is the row as it came, not trimmed and with no prefix taken off, so callers
// can go on with it.
step_number take_step_number(std::string_view model, std::string_view row) {
    const step_number none{.rest = row};
    step_number taken;
    std::string_view text = trim(row);
    if ((begins(text, "step ") || begins(text, "line ")) && digits_of(text.substr(5)) > 0) {
        text.remove_prefix(5);
        taken.marked = true;
    }
    // Only the opening parenthesis goes here; the closing one is then accepted as the sign behind
    // the number.
    if (text.starts_with('(') && digits_of(text.substr(1)) > 0) text.remove_prefix(1);
    // "[01] SIN", but "[1] [+]" are two keys, and "[2 steps]" is a comment.
    if (text.starts_with('[') && text.find('[', 1) == text.npos) {
        // The index of the closing bracket, if there is one: 3 for "[01] SIN".
        const size_t close = digits_of(text.substr(1)) + 1;
        if (close > 1 && text.substr(close, 1) == "]" && ends(text.substr(close + 1)))
            text.remove_prefix(1);
    }
    if (model == "95c" && text.size() > 2 && text[1] == '-' && is_digit(text[2])) {
        // Clearing this bit makes a small letter a capital, so "a-01" gives slot A and step 1.
        // Digits fall below 'A' and are turned away.
        taken.slot = static_cast<char>(text[0] & ~0x20);
        if (taken.slot < 'A' || taken.slot > 'D') return none;
        taken.marked = true;
        text.remove_prefix(2);
    }
    const size_t digits = digits_of(text);
    // The upper limit also keeps the number within an int.
    if (digits == 0 || digits > most_digits) return none;
    taken.number = static_cast<int>(*parse_integer(text.substr(0, digits), 10));
    text.remove_prefix(digits);
    // A sign before a label is not taken off: "01*LBL A" leaves "*LBL A" and does not count as
    // marked.
    if (!ends(text) && !is_marked_label(text)) {
        if (!is_marked(model, text[0], text.substr(1), digits)) return none;
        taken.marked = true;
        // True for "001-42", where keycodes touch the dash, and false for "01-" or "01- 42".
        taken.shown = text[0] == '-' && !ends(text.substr(1));
        if (text[0] != 'u') text.remove_prefix(1);        // which belongs to the keycodes, too
        const size_t dots = text.find_first_not_of('.');  // "01... SIN"
        // Further points go only if a blank follows them. "01..5" leaves ".5", whose point belongs
        // to the number.
        if (dots < text.size() && is_blank(text[dots])) text.remove_prefix(dots);
    }
    taken.rest = trim(text);
    return taken;
}

// Moves a number that stands behind the keys: "f LBL A  001-42,21,11" becomes "001-", a separator,
// "f LBL A  " and "42,21,11". The separator is a tab if the row has none of its own.
std::string with_number_first(std::string_view model, std::string_view row, char separator) {
    for (const auto field : words(row, " \t|;,")) {
        const size_t digits = digits_of(field);
        const auto at = static_cast<size_t>(field.data() - row.data());
        const auto behind = field.substr(digits);
        if (digits < digits_before_dash(model) || digits > most_digits ||
            (!behind.starts_with('-') && behind != "u"))
            continue;
        auto keys = row.substr(0, at);
        // The number is in front already. Looking further could take a keycode for it.
        if (trim(keys).empty()) break;
        const auto number = field.substr(0, digits + behind.starts_with('-'));
        // "001  f LBL A  001-42,21,11"
        if (keys.starts_with(number.substr(0, digits)) && ends(keys.substr(digits)))
            keys.remove_prefix(digits);
        return std::string(number) + (row.find(separator) == row.npos ? '\t' : separator) +
               std::string(keys) + std::string(row.substr(at + number.size()));
    }
    return std::string(row);
}

std::vector<std::string> cells_of(std::string_view row, char separator) {
    std::vector<std::string> cells;
    // With <= a separator at the end still gives an empty last cell, and an empty row gives one
    // empty cell.
    for (size_t start = 0; start <= row.size();) {
        const size_t end = find_outside_quotes(
            row, start, [&](size_t i) { return separator != no_cells && row[i] == separator; });
        cells.emplace_back(trim(row.substr(start, end - start)));
        start = end + 1;
    }
    // Some spreadsheets quote every cell, others only those that need it.
    const bool all = cells.size() > 1 && std::ranges::all_of(cells, [](const auto& cell) {
                         return cell.starts_with('"');
                     });
    for (auto& cell : cells) cell = without_quotes(cell, separator, all);
    return cells;
}

size_t remark_of(std::string_view text) {
    if (!text.ends_with(')')) return text.npos;
    size_t at = text.size() - 1;
    // Walks back to the parenthesis that opens the last one, over nested pairs. If none does, `at`
    // wraps round to the largest value, which the test below turns into npos.
    for (int open = 1; open > 0 && at-- > 0;) open += (text[at] == ')') - (text[at] == '(');
    return at > 0 && at < text.size() && is_blank(text[at - 1]) ? at : text.npos;
}

// The blank in front lets a parenthesis at the very start count. "(a) (b)" is no remark, since the
// last pair opens at 5 and not at 1.
bool is_remark(std::string_view text) { return remark_of(" " + std::string(text)) == 1; }

// Counted in characters, not bytes, and an empty text passes, too.
bool is_on_stack(std::string_view text) { return character_count(trim(text)) <= 2; }

// Where a wide gap or the closing remark begins, from `first` on: 5 in "STO 1  sum", 6 in "STO 1
// (sum)", where one blank is enough. Without either it is the size of the text.
size_t gap_after(std::string_view text, size_t first) {
    const size_t remark = remark_of(text);
    return find_outside_quotes(text, first, [&](size_t i) {
        return i > 0 && (text[i] == '\t' || text.substr(i).starts_with("  ") || i == remark);
    });
}

std::vector<std::string_view> parts_of(std::string_view text) {
    std::vector<std::string_view> parts;
    const size_t remark = remark_of(text);
    for (size_t start = 0; start <= text.size();) {
        const size_t end = find_outside_quotes(text, start, [&](size_t i) {
            // A comma before a digit is a decimal point, so "1,5" stays whole while "STO 1, RTN"
            // is parted. Nothing inside the remark at the end is parted.
            return i < remark && (text[i] == ';' || (text[i] == ',' && (i + 1 == text.size() ||
                                                                        !is_digit(text[i + 1]))));
        });
        parts.push_back(trim(text.substr(start, end - start)));
        start = end + 1;
    }
    // Drops what a sign at the end leaves behind. An empty text keeps its one empty part, so the
    // result has at least one.
    if (parts.size() > 1 && parts.back().empty()) parts.pop_back();
    return parts;
}

std::vector<row_field> fields_of(std::string_view model, std::string_view row) {
    std::vector<row_field> fields;
    size_t gap = 0;
    for (const auto text : words(row, " \t,")) {
        const auto start = static_cast<size_t>(text.data() - row.data());
        const auto before = row.substr(gap, start - gap);
        // Set where a tab or at least two blanks, and no comma, stand before the field. Of several
        // fields made from one word only the first can have it.
        const bool apart =
            before.find(',') == before.npos && (before.size() >= 2 || before == "\t");
        gap = start + text.size();
        // "15-02", and on the HP-97 "16-35", where the second key is -35.
        const size_t dash = text.find('-');
        if (dash != text.npos && all_digits(text.substr(0, dash)) &&
            all_digits(text.substr(dash + 1))) {
            fields.push_back({text.substr(0, dash), apart});
            // Adds 1 to skip the dash, but 0 on the 97, where it stays as the sign of the second
            // keycode.
            fields.push_back({text.substr(dash + (model != "97"))});
        } else {
            for (const auto part : words(text, is_shown_with_points(text) ? "." : " "))
                fields.push_back({part, apart && part.data() == text.data()});
        }
    }
    return fields;
}

// Up to three characters: digits, or a letter from A to F with at most one digit, either with a
// dash or point in front. "b", "-35" and ".5" pass, "A12" does not. A colon at the end is ignored.
bool is_code(std::string_view field) {
    if (field.ends_with(':')) field.remove_suffix(1);
    if (field.empty() || field.size() > 3) return false;
    const bool sign = field[0] == '-' || field[0] == '.';
    const auto rest = field.substr(sign ? 1 : 0);
    if (all_digits(rest)) return true;
    const char letter = rest.empty() ? '\0' : static_cast<char>(rest[0] & ~0x20);
    return letter >= 'A' && letter <= 'F' &&
           (rest.size() == 1 || (rest.size() == 2 && is_digit(rest[1])));
}
