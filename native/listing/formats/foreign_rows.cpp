/*
 * Recognises listings of other emulators and simulators and brings their rows into the form of our
 * own listings. For a Rezirorev file, `model` judges the first line, then one RezirorevFile object
 * takes the lines in order and tells which are steps, and our_row respells a step. Its only state
 * is whether the PROGRAM line has been met, so an object serves a single file. The free functions
 * find the model in a comment or rewrite one row, and keep no state.
 */
#include "listing/formats/foreign_rows.h"

#include <algorithm>
#include <cctype>

#include "base/text.h"
#include "base/words.h"
#include "listing/limits.h"

namespace {
// The model for each first line, and the near relation that a caller may have instead.
constexpr struct {
    std::string_view keyword, model, sibling;
} rezirorev_models[] = {
    {"HP25", "25", "25c"},   {"HP29", "29c", "19c"},  {"HP29C", "29c", "19c"},
    {"HP19", "19c", "29c"},  {"HP19C", "19c", "29c"}, {"HP33", "33e", "33c"},
    {"HP33E", "33e", "33c"}, {"HP34", "34c", ""},     {"HP34C", "34c", ""},
    {"HP38", "38e", "38c"},  {"HP38C", "38c", "38e"}, {"HP65", "65", ""},
    {"HP67", "67", "97"},    {"HP97", "97", ""},
};

// These match a whole step name. Names with an operand after the operator are left to the pairs in
// rezirorev_operators.
constexpr struct {
    std::string_view models, written, read;  // by the first two characters; empty: all
} rezirorev_aliases[] = {
    {"", ":", "/"},
    {"", "x", "*"},
    {"33 34", "y", "y^"},
    {"33 34", "^y", "y^"},
    {"34", "ROLL UP", "R^"},
    {"34", "SUM 0", "INTEG 0"},
    {"34", "SUM 1", "INTEG 1"},
    {"34", "SUM 2", "INTEG 2"},
    {"34", "SUM 3", "INTEG 3"},
    {"34", "LBL a", "LBL A"},
};
constexpr Spelling rezirorev_operators[] = {
    {"STO x ", "STO * "}, {"RCL x ", "RCL * "}, {"STO : ", "STO / "}, {"RCL : ", "RCL / "}};

// "DEG", "FIX 2" or "F 0 0 1 0" after the steps.
bool is_mode(std::string_view line) {
    // The count of fields picks the words allowed first: one field takes DEG, RAD or GRD, two take
    // FIX, SCI or ENG, five take F. The fields after the first must be single digits, so "FIX 12"
    // is no mode line. The size is tested first because it is the index.
    const auto fields = words(line, " \t");
    constexpr std::string_view modes[] = {"", "DEG RAD GRD", "FIX SCI ENG", "", "", "F"};
    return fields.size() < std::size(modes) && has_word(modes[fields.size()], fields[0]) &&
           std::all_of(fields.begin() + 1, fields.end(),
                       [](auto field) { return field.size() == 1 && is_digit(field[0]); });
}
}  // namespace

// "HP67" gives "97" to a caller that has the 97 and "67" to the others. The test for an empty
// sibling matters: without it a caller with no model would equal the empty sibling of "HP65" and
// get an empty answer, which means another file.
std::string_view RezirorevFile::model(std::string_view line, std::string_view caller) {
    for (const auto& row : rezirorev_models)
        if (equal_ignoring_case(line, row.keyword))
            return !row.sibling.empty() && caller == row.sibling ? row.sibling : row.model;
    return "";
}

// The order of the tests decides. PROGRAM counts only once, NAME only before the first step, and
// mode lines only after it; what none of them claims is a step once the block is open.
RezirorevFile::Line RezirorevFile::take(std::string_view line, std::string_view rest, bool begun,
                                        qd_program& program) {
    const size_t gap = std::min(line.find_first_of(" \t"), line.size());
    const auto word = line.substr(0, gap), more = trim(line.substr(gap));
    if (word == "PROGRAM" && all_digits(more) && !block_) {
        block_ = true;
        return Line::other;
    }
    if (word == "NAME" && !more.empty() && !begun) {
        if (more != "PROGRAM") set_title(program, more);
        return Line::other;
    }
    if (line == "END") {
        // The rest is only searched for these words, to warn of what stays unread; it is not
        // parsed.
        for (const auto* other : {"DATA", "MODE", "PROGRAM"})
            if (rest.find(other) != rest.npos)
                program.warning =
                    "Read the first Rezirorev program. Its other programs, registers and modes "
                    "were left in the file.";
        return Line::last;
    }
    // Either word ends the program even where no END came before it.
    if (begins(line, "DATA") || begins(line, "MODE")) {
        program.warning =
            "Read the Rezirorev program. Register and mode data were left in the file.";
        return Line::last;
    }
    // A numbered row such as "01 DEG" is not caught here, as its first field is no mode word.
    if (begun && is_mode(line)) {
        program.warning = "Read the Rezirorev program. Its mode settings were left in the file.";
        return Line::other;
    }
    if (line.starts_with(';')) return Line::other;
    return block_ ? Line::step : Line::outside;
}

std::string RezirorevFile::our_row(std::string_view model, std::string row) {
    const size_t digits = std::min(row.find_first_not_of("0123456789"), row.size());
    const size_t start = std::min(row.find_first_not_of(" \t", digits), row.size());
    // A row without a leading number, or without a blank after it, is returned unchanged. For the
    // 34C, "012 SUM 1" has 3 digits and its name at 4, and becomes "012 INTEG 1".
    if (!digits || start == digits) return row;
    const std::string_view name = std::string_view(row).substr(start);
    for (const auto& alias : rezirorev_aliases)
        if (name == alias.written &&
            (alias.models.empty() || has_word(alias.models, model.substr(0, 2))))
            return row.substr(0, start) + std::string(alias.read);
    return respelled(row, rezirorev_operators);
}

// The model is returned as the line spells it, "15C", not in lower case as simulator_model gives
// it.
std::string_view nutem_model(std::string_view line) {
    const bool begins_file = line.starts_with("#!") && line.find("NutEm/PC") != line.npos;
    return begins_file ? words(line.substr(2), " \t").front() : "";
}

std::string simulator_model(std::string_view comment) {
    std::string_view rest;
    if (const size_t produced = comment.find("Program produced by"); produced != comment.npos)
        for (const std::string_view before : {"for the HP-", "by JRPN "})
            if (const size_t at = comment.find(before, produced);
                rest.empty() && at != comment.npos)
                rest = comment.substr(at + before.size());
    if (comment.find("HP-15C Simulator program") != comment.npos) rest = "15C";
    // The name ends at the first character that is no letter or digit, so "15C." gives "15c". The
    // unsigned char keeps bytes above 0x7F within what isalnum accepts.
    const auto end =
        std::ranges::find_if_not(rest, [](unsigned char c) { return std::isalnum(c); });
    const std::string model = lower_case(std::string_view(rest.begin(), end).substr(0, 7));
    // A model begins with a digit; this turns away a plain word after the phrase, such as "for".
    return !model.empty() && is_digit(model[0]) ? model : "";
}

std::string row_of_braces(std::string_view row) {
    // The closing brace is sought from the opening one on, so an earlier one is ignored. What
    // follows the braces is dropped, and a decimal comma in a code becomes a point: "012 { 45 ,1
    // }" gives "012-45 .1".
    const size_t open = row.find('{'), close = row.find('}', std::min(open, row.size()));
    if (open == row.npos || close == row.npos) return "";
    std::string codes(trim(row.substr(open + 1, close - open - 1)));
    std::ranges::replace(codes, ',', '.');
    return std::string(trim(row.substr(0, open))) + "-" + codes;
}
