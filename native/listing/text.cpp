/*
 * Brings the bytes of a listing into one form, walks through its lines and reads the facts in its
 * comments. qd_listing_decode leaves "\n" as the only line end, and ListingLines splits at that
 * alone. Lines, field values and comment texts are views, so the decoded text has to outlive them.
 * add_error gathers complaints up to a limit, and qd_program_translation_comment stores what a
 * comment says in the program.
 */
#include "listing/text.h"

#include <algorithm>

#include "base/text.h"
#include "base/unicode.h"
#include "base/words.h"

namespace {
// Counted in the bytes given, before any conversion: 1,048,576 still pass.
constexpr size_t listing_limit = 1 << 20;
}  // namespace

std::optional<std::string> qd_listing_decode(std::string_view bytes, std::string& error) {
    if (bytes.size() > listing_limit) {
        error = "Program listing exceeds 1 MiB.";
        return std::nullopt;
    }
    const std::string plain = plain_text(bytes);
    std::string text;
    text.reserve(plain.size());
    int line = 1;
    char32_t before = 0;
    for (std::string_view rest = plain; !rest.empty();) {
        const auto character = take_valid_character(rest);
        if (!character || *character == 0) {
            error = format_text("Line %d: invalid Unicode in program listing.", line);
            return std::nullopt;
        }
        // "\r\n" ends one line: "\r" writes the line end, and the "\n" behind it is dropped. This
        // keeps the line numbers in errors right for files of any system.
        if (*character == '\r' || (*character == '\n' && before != '\r')) {
            text += '\n';
            ++line;
        } else if (*character != '\n') {
            append_character(text, *character);
        }
        before = *character;
    }
    return text;
}

bool qd_listing_hash_comment(std::string_view line) {
    if (!line.starts_with('#')) return false;
    // "#B" is the key only at the end of the line or before a blank or separator; "#Bx" and "# B"
    // are comments.
    const bool key = line.size() > 1 && (line[1] == 'B' || line[1] == 'b');
    return !(key &&
             (line.size() == 2 || is_blank(line[2]) || has_word(", ; |", line.substr(2, 1)) ||
              line.substr(2).starts_with("\u00A0")));  // from a web page
}

// Lines that are skipped count as well, so number() fits the text as written. A "\n" at the very
// end begins no further line.
bool ListingLines::next(bool blank) {
    while (!rest_.empty()) {
        const size_t end = std::min(rest_.find('\n'), rest_.size());
        // Has to be read before trim removes the tab.
        indented_ = rest_.starts_with('\t');
        line_ = trim(rest_.substr(0, end));
        rest_.remove_prefix(std::min(end + 1, rest_.size()));
        ++number_;
        if (blank || !line_.empty()) return true;
    }
    return false;
}

std::string_view qd_listing_first_code(std::string_view text) {
    for (ListingLines lines(text); lines.next();)
        if (!qd_listing_hash_comment(lines.line()) && !lines.line().starts_with(';'))
            return text.substr(static_cast<size_t>(lines.line().data() - text.data()));
    return {};
}

bool qd_listing_has_model_header(std::string_view text) {
    // A byte order mark would hide the "#" of the first line.
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    // The search ends at the first line with text that does not begin with "#", so a header below
    // the first step does not count.
    for (ListingLines lines(text); lines.next() && lines.line().starts_with('#');)
        if (lines.line().starts_with("# model:")) return true;
    return false;
}

std::optional<std::string_view> qd_listing_field_value(std::string_view line,
                                                       std::string_view name) {
    if (!line.starts_with("# ") || !line.substr(2).starts_with(name)) return std::nullopt;
    line.remove_prefix(2 + name.size());
    // The colon must follow at once, so "card" does not match "# card.id: 7". A field without a
    // value gives an empty text, not nothing.
    if (!line.starts_with(':')) return std::nullopt;
    line.remove_prefix(1);
    return line.substr(std::min(line.find_first_not_of(" \t"), line.size()));
}

// A marker counts only at the start or behind a blank: "STO 1 ; note" gives 6, but "LBL A;STO 1"
// has no comment. "#" needs a blank or the end behind it, too, which spares "#B". An open quote
// hides markers up to the end of the row.
size_t inline_comment(std::string_view row, char separator) {
    bool quoted = false;
    for (size_t i = 0; i < row.size(); ++i) {
        if (quoted && row[i] == '\\')
            ++i;
        else if (row[i] == '"')
            quoted = !quoted;
        else if (!quoted && (i == 0 || is_blank(row[i - 1])) &&
                 ((row[i] == ';' && separator != ';') || row.substr(i).starts_with("//") ||
                  (row[i] == '#' && (i + 1 == row.size() || is_blank(row[i + 1])))))
            return i;
    }
    return row.size();
}

std::string_view comment_text(std::string_view comment) {
    return trim(
        comment.substr(std::min<size_t>(comment.size(), comment.starts_with("//") ? 2 : 1)));
}

bool add_error(std::vector<std::string>& errors, std::string& error) {
    errors.push_back(error);
    // The 40th error returns false and adds the closing line, so the list ends with 41 entries.
    if (errors.size() < errors_limit) return true;
    errors.emplace_back("Further errors are not listed.");
    error = errors.front();
    return false;
}

void qd_program_translation_comment(qd_program& program, std::string_view comment) {
    constexpr std::string_view flags_off = "SET STATUS: flags 0-3 off";
    constexpr std::string_view index = "indirect-index-max: ";
    if (comment == "keyboard-statistics: yes") program.keyboard_statistics = true;
    if (comment.starts_with(flags_off)) {
        // Without such a sign behind "off" the comment is a different sentence and sets nothing.
        const auto rest = comment.substr(flags_off.size());
        if (rest.empty() || rest[0] == ',' || rest[0] == ';' || rest[0] == '.') {
            program.initial_flag_mask = 7;
            program.initial_flag_values = 0;
        }
    }
    // "Data card: R1 R3" sets bits 1 and 3, which is 10. Words of any other length, such as "R10"
    // or "R1,", are passed over.
    if (comment.starts_with("Data card") && comment.find(':') != comment.npos)
        for (const auto word : words(comment.substr(comment.find(':') + 1), " \t"))
            if (word.size() == 2 && word[0] == 'R' && is_digit(word[1]))
                program.data_card_registers |= 1u << (word[1] - '0');
    // Only a single digit from 1 to 9 is taken; "10" fails by its length.
    if (comment.starts_with(index) && comment.size() == index.size() + 1 && comment.back() >= '1' &&
        comment.back() <= '9')
        program.indirect_index_max = comment.back() - '0';
}
