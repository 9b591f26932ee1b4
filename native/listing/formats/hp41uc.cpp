// HP-41 programs as the HP41UC compiler reads them.
#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/formats/file_format.h"
#include "listing/names.h"

namespace {
// Whole lines only, from the name qd_listing_hp41_name gives to the one the compiler takes. Names
// with an operand are changed in `row`.
constexpr std::pair<std::string_view, std::string_view> names[] = {
    {"Rv", "RDN"},     {"FRAC", "FRC"},     {"->R", "P-R"},     {"->P", "R-P"},
    {"CLREG", "CLRG"}, {"->H", "HR"},       {"->H.MS", "HMS"},  {"H.MS+", "HMS+"},
    {"H.MS-", "HMS-"}, {"SIGMA+", "S+"},    {"SIGMA-", "S-"},   {"D->R", "D-R"},
    {"R->D", "R-D"},   {"STD DEV", "SDEV"}, {"CLSIGMA", "CLS"}, {"CLSTK", "CLST"},
    {"DELTA%", "%CH"}, {"X!=0?", "X#0?"},   {"X!=Y?", "X#Y?"},
};
constexpr std::string_view arithmetic[] = {"STO + ", "STO - ", "STO * ", "STO / "};
constexpr std::string_view two_digits[] = {"FIX ", "SCI ", "ENG ",  "SF ",   "CF ",
                                           "FS? ", "FC? ", "FS?C ", "FC?C ", "TONE "};
constexpr std::string_view entry = "0123456789.E-";           // bytes 10 to 1C
constexpr std::string_view letters = "ABCDEFGHIJTZYXLMNOPQ";  // operands 102 to 121

// A digit or point is required, so "E" or "-" alone is no number though its characters are
// allowed.
bool is_number(std::string_view text) {
    return text.find_first_not_of("0123456789.Ee- ") == text.npos &&
           text.find_first_of("0123456789.") != text.npos;
}

std::string operand(int value) {
    // The top bit is no part of the operand; text_of_bytes has already used it to choose the
    // instruction. What is left is 0 to 127: 5 gives "05", 115 gives "X" and 100 gives "100".
    value &= 0x7F;
    if (value >= 102 && value <= 121) return {letters[static_cast<size_t>(value - 102)]};
    return format_text(value <= 99 ? "%02d" : "%d", value);
}

std::string quoted(const std::vector<int>& bytes, size_t first) {
    std::string text = "\"";
    for (size_t i = first; i < bytes.size(); ++i)
        text += bytes[i] < 0x20 || bytes[i] > 0x7E || bytes[i] == '"' || bytes[i] == '\\'
                    ? format_text("\\x%02X", static_cast<unsigned>(bytes[i]))
                    : std::string(1, static_cast<char>(bytes[i]));
    return text + '"';
}

// What a "BYTES" line holds, by name; empty when it has none.
std::string text_of_bytes(std::string_view written) {
    std::vector<int> bytes;
    for (const auto word : words(written)) {
        // Each word must be two hex digits. The test for a negative value is needed because "-1"
        // is two characters long as well. A 33rd byte makes the line unreadable.
        const auto byte = word.size() == 2 ? parse_integer(word, 16) : std::nullopt;
        if (!byte || *byte < 0 || bytes.size() == 32) return "";
        bytes.push_back(static_cast<int>(*byte));
    }
    if (bytes.empty()) return "";
    // The second byte's top bit chooses between the two: "AE 85" is "XEQ IND 05" and "AE 73" is
    // "GTO IND X".
    if (bytes.size() == 2 && bytes[0] == 0xAE)
        return (bytes[1] & 0x80 ? "XEQ IND " : "GTO IND ") + operand(bytes[1]);
    if (bytes.size() == 2 && bytes[0] == 0x99)
        return (bytes[1] & 0x80 ? "SREG IND " : "SREG ") + operand(bytes[1]);
    // The low half of the first byte is the length of the text and must agree with the bytes that
    // follow. It is at least 1 here, so bytes[1] exists. "F2 41 42" gives "AB" in quotes, and "F2
    // 7F 41" gives "A" in quotes behind the append sign.
    if (bytes[0] > 0xF0 && bytes.size() == static_cast<size_t>(bytes[0] & 0x0F) + 1) {
        const bool append = bytes[1] == 0x7F;
        return (append ? ">" : "") + quoted(bytes, append ? 2 : 1);
    }
    std::string digits;
    for (const int byte : bytes) {
        if (byte < 0x10 || byte > 0x1C) return "";
        // A blank parts the exponent from the digits: "11 1A 15" gives "1.5" and "11 1B 12" gives
        // "1 E2".
        if (byte == 0x1B) digits += ' ';
        digits += entry[static_cast<size_t>(byte - 0x10)];
    }
    return digits;
}

// Within a text a quote would end it, ">" would append, and "^" is written as it is.
void adapt_quoted(std::string& text) {
    // Begins after the opening quote and stops before the last character, so the outer quotes
    // stay. With no quote left, npos ends the loop.
    for (size_t at = text.find('"'); (at = text.find('"', at + 1)) < text.size() - 1;)
        text.replace(at, 1, "\\x22");
    if (text.starts_with("|-\"")) text.replace(0, 2, ">");
    if (text.starts_with("\">")) text.replace(1, 1, "\\x3E");
    // Ends because the replacement no longer holds the escape.
    for (size_t at; (at = text.find("\\x5E")) != text.npos;) text.replace(at, 4, "^");
}

bool row(const qd_program& program, size_t place, std::string& text, const char*& reason) {
    const auto& steps = program.steps;
    const std::string& written = steps[place].text;
    const auto number_at = [&](size_t at) {
        // The bound lets the last step ask for the place after it.
        return at < steps.size() && is_number(steps[at].text);
    };
    // It only parts two numbers, which lines do here.
    if (written == "BYTES 00" && place > 0 && number_at(place - 1) && number_at(place + 1))
        return true;
    std::string line;
    if (written.starts_with("BYTES ")) {
        // This text is already escaped by `quoted`, so it does not go through adapt_quoted.
        line = text_of_bytes(std::string_view(written).substr(6));
    } else if (const auto name = qd_listing_hp41_name(written, true)) {
        line = *name;
        for (const auto& [ours, theirs] : names)
            if (line == ours) {
                line = theirs;
                break;
            }
        if (line.starts_with("SIGMAREG ")) line.replace(0, 8, "SREG");
        for (const auto operation : arithmetic)
            if (line.starts_with(operation)) line.replace(2, 3, {operation[4]});
        for (const auto name_before : two_digits)
            if (line.starts_with(name_before) && line.size() == name_before.size() + 1 &&
                is_digit(line.back()))
                line.insert(name_before.size(), "0");
        adapt_quoted(line);
    }
    reason = "it has no text form";
    // The line is empty when the bytes or the name have no form here.
    if (line.empty() ||
        std::any_of(line.begin(), line.end(), [](char c) { return c < ' ' || c > '~'; }))
        return false;
    text += line + "\r\n";
    return true;
}

std::string nothing(const qd_program&) { return ""; }
}  // namespace

const file_format hp41uc_format{nothing, row, nothing};
