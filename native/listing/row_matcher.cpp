/*
 * Tells which instruction of a calculator model a typed row means, from its keycodes, its mnemonic
 * or both, and appends it to the program. The row is cut into fields, the ways to divide them
 * between keycode and name are scored, and the best reading is then either added as a step or
 * refused as ambiguous, contradictory or out of number. A reading holds places in the model's
 * catalog, and the name tables keep the same order, so one index serves both. shift_ must be set
 * from the steps so far before names are looked up, as it chooses the table.
 */
#include "listing/row_matcher.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <mutex>

#include "base/keyboards.h"
#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/formats.h"
#include "listing/hp65.h"
#include "listing/limits.h"
#include "listing/names.h"
#include "listing/step_numbers.h"

namespace {
// Checked before the row is read, since the work grows quickly with the number of ways to cut it.
constexpr size_t field_limit = 64;
constexpr size_t mnemonic_limit = 127;
constexpr size_t longest_name = 40;  // and some blanks
constexpr size_t row_of_steps = 12;  // what has more words is a sentence

// What a reading of a row is worth.
constexpr int both_agree = 48;
// A wide gap adds only 2 to these, so a contradiction gets 24 at most and stays below a keycode or
// a name alone.
constexpr int one_alone = 30;
constexpr int both_differ = 22;
constexpr int unknown_mnemonic = 12;  // and the number of keycodes

// "STO 01" is "STO 1".
std::string without_zeros(std::string name) {
    // Without a blank, rfind gives npos and the sum wraps to 0, so a name of one word is left as
    // it is.
    const size_t last = name.rfind(' ') + 1;
    // A zero goes only while another digit follows it: "STO 00" becomes "STO 0" and not "STO ".
    while (last > 0 && last + 1 < name.size() && name[last] == '0' && is_digit(name[last + 1]))
        name.erase(last, 1);
    return name;
}

// "42.21.11", as calculators show it whose decimal point is a comma.
bool is_shown_with_points(std::string_view text) {
    // "3.14" fails, as its first part has one digit, but "12.34" passes. So the caller has to know
    // first that the listing may have keycodes.
    const auto codes = words(text, ".");
    return codes.size() > 1 && !text.starts_with('.') && codes[0].size() == 2 &&
           (codes.size() > 2 || codes[1].size() == 2) && std::ranges::all_of(codes, all_digits);
}

// The keycode of the shift key that begins the mnemonic; 0: none does.
int shift_key(std::string_view model, std::string_view mnemonic) {
    const Keyboard* keyboard = keyboard_of(plain_model(model));
    // The shortest match is one letter, a blank and one more character, as in "f x".
    if (!keyboard || mnemonic.size() < 3 || mnemonic[1] != ' ') return 0;
    for (const auto& key : keys_of(*keyboard))
        if (has_word("f g h", key.name) && equal_ignoring_case(key.name, mnemonic.substr(0, 1)))
            return key.code;
    return 0;
}

// Gives false, so that a caller can set the reason and fail in one return.
bool refuse(std::string& error, std::string reason) {
    error = std::move(reason);
    return false;
}
}  // namespace

// The names of a model's instructions after one shift key, or after none. An instruction has one
// written name, the one that messages and steps show, but the maps may lead to it from several.
struct RowMatcher::Names {
    std::vector<std::string> written;  // by instruction
    // One name can stand for several instructions, so each entry is a list of places, in the order
    // of the catalog. The second map has its keys in capitals and joins what differs only in case.
    std::map<std::string, std::vector<size_t>> exact, any_case;

    // Of the instruction that was written last.
    void add(const std::string& name) {
        exact[without_zeros(name)].push_back(written.size() - 1);
        any_case[upper_case(without_zeros(name))].push_back(written.size() - 1);
    }
};

// The position in this list is what shift_before gives and what indexes names_ and found_. found_
// has room for four, as many as the longest list here.
std::vector<std::string_view> shifts_of(std::string_view model) {
    if (model == "55") return {"", "31", "32"};
    if (model == "65") return {"", "31", "32", "35"};
    return {""};
}

// Made once, as an import with errors reads its text many times.
const std::vector<RowMatcher::Names>& RowMatcher::names_of(std::string_view model, bool rezirorev) {
    // The lock is held while a new entry is filled, so another thread waits for it. The reference
    // may be used after the lock is gone, because a std::map does not move its entries and nothing
    // here erases one.
    static std::mutex guard;
    static std::map<std::pair<std::string, bool>, std::vector<Names>> known;
    const std::lock_guard lock(guard);
    const auto [entry, is_new] = known.try_emplace({std::string(model), rezirorev});
    if (!is_new) return entry->second;
    for (const auto shift : shifts_of(model)) {
        Names& names = entry->second.emplace_back();
        for (const auto& instruction : qd_progmem_mnemonic_catalog(model)) {
            std::string text = instruction.text;
            // After a shift key the same HP-55 keycode has another label, which replaces the
            // catalog's text. The next two steps may respell it, and each keeps the text it got
            // when it has no other.
            if (const auto label = qd_progmem_hp55_shift_label(instruction.codes[0], shift);
                model == "55" && !label.empty())
                text = label;
            if (rezirorev) text = qd_format_rezirorev_name(model, text).value_or(text);
            names.written.push_back(qd_listing_name(model, text).value_or(text));
            names.add(names.written.back());
            // The legends of an HP-65 key under this shift are further names for the same place.
            // They go into the maps only, so the written name stays the one added above.
            if (model == "65" && instruction.codes.size() == 1)
                for (const auto legend : qd_hp65_legends(instruction.codes[0], shift))
                    names.add(qd_listing_name(model, legend).value_or(""));
        }
    }
    return entry->second;
}

RowMatcher::RowMatcher(std::string_view model, bool rezirorev)
    : model_(model),
      instructions_(qd_progmem_mnemonic_catalog(model)),
      names_(names_of(model, rezirorev)) {}

// The fields are views into `row`, so the row must outlive them.
std::vector<RowMatcher::Field> RowMatcher::fields_of(std::string_view row) const {
    std::vector<Field> fields;
    size_t gap = 0;
    for (const auto text : words(row, " \t,")) {
        // Works because the words are views into the row. The distance from the end of the last
        // word to this start is the gap.
        const auto start = static_cast<size_t>(text.data() - row.data());
        // In "11  LBL A" the gap before LBL runs from 2 to 4 and is wide, the one before A is not.
        // The first field is wide only when the row is indented.
        const bool wide = start - gap >= 2 || (start > gap && row[gap] == '\t');
        const bool comma = row.substr(gap, start - gap).find(',') != row.npos;
        gap = start + text.size();
        // "15-02", and on the HP-97 "16-35", where the second key is -35.
        const size_t dash = text.find('-');
        if (dash != text.npos && all_digits(text.substr(0, dash)) &&
            all_digits(text.substr(dash + 1))) {
            fields.push_back({text.substr(0, dash), wide, comma});
            // The comparison adds 1 and so steps past the dash, except on the HP-97, where the
            // dash stays as the sign of the key. This field follows without a gap, so it is
            // neither wide nor behind a comma.
            fields.push_back({text.substr(dash + (model_ != "97"))});
        } else {
            // Where a listing has no keycodes, "12.34" is a number and must stay in one piece.
            const bool points = ways.codes != ListingWays::nowhere && is_shown_with_points(text);
            // Only the first part of a split text has the gap before it. The others would
            // otherwise look like columns of their own.
            for (const auto part : words(text, points ? "." : " "))
                fields.push_back({part, wide && part.data() == text.data(), comma});
        }
    }
    return fields;
}

// A name is compared exactly first: LBL A is not LBL a. Where the shift key is written, too, it
// chooses between functions of one name: g INT and f INT.
const std::vector<size_t>& RowMatcher::named(std::string_view written) const {
    // Remembers the answer by shift key and text, as the same pieces of a row are asked for again
    // with each cut. An unknown name is remembered, too, as an empty list. References stay good
    // while entries are added to the map.
    static const std::vector<size_t> none;
    if (written.size() > longest_name) return none;
    const auto [known, is_new] = found_[shift_].try_emplace(std::string(written));
    if (is_new) known->second = look_up(written);
    return known->second;
}

std::vector<size_t> RowMatcher::look_up(std::string_view written) const {
    std::string mnemonic(trim(written));
    const auto keys = words(mnemonic);
    // Where case tells nothing, a small letter behind a longer word is made a capital by clearing
    // one bit: "gto a" ends in A, 0x61 becoming 0x41. With a first word of one letter, as in "f
    // e", nothing is changed.
    if (!ways.capitals && keys.size() == 2 && keys[0].size() > 1 &&
        has_word("a b c d e i", keys[1]))
        mnemonic.back() = static_cast<char>(mnemonic.back() & ~0x20);
    const auto plain = qd_listing_name(model_, mnemonic);
    if (!plain) return {};
    const auto& names = names_[shift_];
    const int shift = shift_key(model_, mnemonic);
    // In small letters the shift key tells that "f lbl a" is LBL A.
    const bool small = keys.size() > 1 &&
                       (keys.back().size() > 1 || keys[keys.size() - 2].size() > 1) &&
                       std::ranges::none_of(written, [](char c) { return c >= 'A' && c <= 'Z'; });
    // Compares in any case only if the exact name gave nothing. When the exact name exists but the
    // shift key ruled it out, only a text in small letters goes on to the other case; one with
    // capitals meant what it said.
    const auto find = [&](const std::string& name, bool shifted) {
        std::vector<size_t> found;
        const auto take = [&](const std::vector<size_t>& places) {
            // With a shift key, only instructions whose first keycode is that key remain.
            std::ranges::copy_if(places, std::back_inserter(found), [&](size_t place) {
                return !shifted || parse_integer(instructions_[place].codes[0], 10) == shift;
            });
        };
        const auto exact = names.exact.find(name);
        if (exact != names.exact.end()) take(exact->second);
        if (const auto any = names.any_case.find(upper_case(name));
            any != names.any_case.end() && found.empty() && (small || exact == names.exact.end()))
            take(any->second);
        return found;
    };
    std::vector<std::string> spelled = qd_listing_further_names(without_zeros(*plain));
    // The plain name goes first, so another spelling counts only when it finds nothing.
    spelled.insert(spelled.begin(), without_zeros(*plain));
    // All spellings are tried with the shift key before any is tried without it. The second pass
    // still finds a name whose written shift key does not fit.
    for (const bool shifted : {true, false}) {
        if (shifted && !shift) continue;
        for (const std::string& name : spelled)
            if (auto found = find(name, shifted); !found.empty()) return found;
    }
    return {};
}

// Includes the blanks between the fields. Both ends must lie in the same row, and there must be at
// least one field.
std::string_view RowMatcher::text_of(const Field* first, const Field* end) {
    return {first->text.begin(), end[-1].text.end()};
}

// Gives the place of the instruction that has exactly these keycodes, or -1. One field that is no
// code spoils them all.
int RowMatcher::match_code(const Field* first, const Field* end) const {
    qd_program_step step;
    step.user = end - first > 1 && (end[-1].text == "u" || first->text == "u");
    // The mark is taken off at one end only, and another field must remain: "45 11 u" leaves 45
    // and 11.
    if (step.user) end[-1].text == "u" ? --end : ++first;
    if (first == end || end - first > step_code_limit) return -1;
    // "05" is no number.
    if (ways.codes == ListingWays::nowhere && end == first + 1 &&
        (first->text.size() == 1 || !keys_of_number(first->text).empty()))
        return -1;
    for (const Field* field = first; field != end; ++field) {
        if (!is_code(field->text)) return -1;
        // A colon and what follows it are dropped; without one, find gives npos and the whole
        // field is kept.
        step.codes.emplace_back(field->text.substr(0, field->text.find(':')));
    }
    // The codes as written go first, since 11 to 16 may be meant as they stand. Only then are they
    // turned into letters: 12 becomes 'A' + 12 - 11, which is B.
    if (const auto place = qd_progmem_mnemonic_catalog_find(model_, step))
        return static_cast<int>(*place);
    // The keys A to F are 11 to 16 on some keyboards.
    for (auto& code : step.codes)
        if (const auto value = parse_integer(code, 10); value && *value >= 11 && *value <= 16)
            code = static_cast<char>('A' + *value - 11);
    const auto place = qd_progmem_mnemonic_catalog_find(model_, step);
    return place ? static_cast<int>(*place) : -1;
}

// The place must not be -1. Callers look first that there is a code or a name.
bool RowMatcher::is_digit_key(int instruction) const {
    const auto& step = instructions_[static_cast<size_t>(instruction)];
    return step.codes.size() == 1 && all_digits(step.text);
}

// Weighs one division of the fields: `code` is the instruction that the keycodes gave, or -1, and
// the fields from first to end are the mnemonic, or none if the two are equal. The reading
// replaces `best` only with a higher score.
void RowMatcher::consider(Reading& best, int code, const Field* first, const Field* end, int weight,
                          bool allow_unknown) const {
    Reading reading;
    reading.code = code;
    if (first != end) {
        // "10   x" is not 10ˣ. On the HP-65 STO is a step, too, and "STO   1" another.
        const Field* gap = std::find_if(first + 1, end, [](auto& field) { return field.wide; });
        // "LBL A   start" gives no reading as a whole, because LBL A is a name by itself. read
        // then cuts the row at the gap.
        if (gap < end && (shifts_of(model_).size() == 1 || !all_digits(gap->text)) &&
            (all_digits(first->text) || !named(text_of(first, gap)).empty()))
            return;
        std::string_view text = text_of(first, end);
        // "LBL A:" is LBL A, but a colon alone is kept.
        if (text.size() > 1 && text.ends_with(':')) text.remove_suffix(1);
        if (text.size() > mnemonic_limit) return;
        reading.mnemonic = text;
        const auto& found = named(text);
        // The mark beside the keycodes says it all: "45 11 u  RCL A".
        const bool agree = code >= 0 && std::ranges::any_of(found, [&](size_t place) {
                               const auto& step = instructions_[static_cast<size_t>(code)];
                               return place == static_cast<size_t>(code) ||
                                      (step.user && step.codes == instructions_[place].codes);
                           });
        // If the keycode is among several instructions of that name, it settles which one is
        // meant. Otherwise the first is taken, and `several` lets decide refuse it.
        reading.name = agree ? code : found.empty() ? -1 : static_cast<int>(found.front());
        reading.several = found.size() > 1;
    }
    // What begins with a keycode is no mnemonic, but a row of another model.
    // Nor has a digit another name than its own.
    const bool speaks = !(code >= 0 && is_digit_key(code)) &&
                        !(first != end && is_code(first->text) && is_digit(first->text.back())) &&
                        std::ranges::any_of(reading.mnemonic, [](char c) {
                            // A byte with the high bit belongs to a character outside ASCII, such
                            // as "√", and counts as a letter. The cast is needed because isalpha
                            // is undefined for negative values.
                            return std::isalpha(static_cast<unsigned char>(c)) || (c & 0x80);
                        });
    // Two keycodes before an unknown word, with a wide gap between, get 2 + 12 + 2 = 16. More
    // keycodes score higher, so the longest run of them wins over taking its last one for a word.
    // A contradiction is scored, too, so that decide can name both sides.
    if (code >= 0 && reading.name == code)
        reading.score = weight + both_agree;
    else if (first == end || (code < 0 && reading.name >= 0))
        reading.score = weight + one_alone;
    else if (code >= 0 && reading.name >= 0)
        reading.score = weight + both_differ;
    else if (code >= 0 && allow_unknown && speaks && ways.codes != ListingWays::nowhere)
        reading.score =
            weight + unknown_mnemonic + static_cast<int>(instructions_[code].codes.size());
    else
        return;
    // A better reading also clears the tie, as its own `tied` is false. Two divisions that lead to
    // the same instruction are no tie.
    if (reading.score > best.score)
        best = reading;
    else if (reading.score == best.score && reading.instruction() != best.instruction())
        best.tied = true;
}

// Tries the fields as a name alone, as keycodes alone, and at each cut as both, in either order.
// Needs at least one field.
RowMatcher::Reading RowMatcher::read_fields(const Field* first, const Field* end) const {
    Reading best;
    consider(best, -1, first, end, 0, false);
    if (const int code = match_code(first, end); code >= 0)
        consider(best, code, end, end, 0, false);
    for (const Field* split = first + 1; split < end; ++split) {
        const int weight = split->wide ? 2 : 0;
        // A letter is no keycode beside a word that nobody knows.
        const bool allow_unknown = split > first + 1 || is_digit(first->text.back());
        if (const int code = match_code(first, split); code >= 0)
            consider(best, code, split, end, weight, allow_unknown);
        // With the keycodes behind it, an unknown word is allowed only across a wide gap.
        // Otherwise a sentence that ends in a number would become a step.
        if (const int code = match_code(split, end); code >= 0)
            consider(best, code, first, split, weight, split->wide);
    }
    return best;
}

// Or the steps of a number. Where the listing has keycodes, each step has one.
bool RowMatcher::is_step(std::string_view row) const {
    if (ways.codes == ListingWays::nowhere && !keys_of_number(row).empty()) return true;
    // The number is taken off whatever the ways say, as this text may be only a piece of a row.
    const auto numbered = take_step_number(model_, row);
    const auto fields = fields_of(numbered.rest);
    if (fields.empty()) return false;
    const Reading reading = read_fields(fields.data(), fields.data() + fields.size());
    // A contradiction or an unknown word scores less than this and is no step. If there is no code
    // here, the score means that the name is set, so is_digit_key gets a real place.
    return reading.score >= one_alone &&
           (ways.codes != ListingWays::everywhere || reading.code >= 0 || numbered.number >= 0 ||
            is_digit_key(reading.name));
}

// Whether the fields can be divided into steps without a remainder. No fields at all give true, so
// read asks about a comma only when it has found one.
bool RowMatcher::are_steps(const Field* first, const Field* end) const {
    const auto count = static_cast<size_t>(end - first);
    if (count > row_of_steps) return false;
    std::array<bool, row_of_steps + 1> begins{true};  // where a step can begin
    // Goes on only from places that whole steps have reached. In "STO 1 RTN", STO 1 makes 2 such a
    // place, and RTN leads from there to 3, the end.
    for (size_t from = 0; from < count; ++from)
        for (size_t to = from + 1; begins[from] && to <= count; ++to)
            if (!begins[to]) begins[to] = is_step(text_of(first + from, first + to));
    return begins[count];
}

// Where the whole row says nothing, what stands apart at its end is a comment.
RowMatcher::Reading RowMatcher::read(const std::vector<Field>& fields) const {
    if (fields.empty()) return {};
    const Field* first = fields.data();
    const Field* end = first + fields.size();
    Reading best = read_fields(first, end);
    const Field* gap = end;    // the next behind the cut
    const Field* comma = end;  // the last behind it
    // Cuts from the right, so the longest front that has a name wins. Such a front scores at least
    // both_differ, which ends the loop. A whole row that contradicts itself is not cut, either.
    for (const Field* cut = end - 1; best.score < both_differ && cut > first; --cut) {
        if (cut->comma && comma == end) comma = cut;
        const bool apart = cut->wide || cut->text.starts_with("--") ||
                           std::string_view("([{/'<").find(cut->text[0]) != std::string_view::npos;
        const bool speaks =
            std::any_of(cut, end, [](const Field& field) { return !is_code(field.text); });
        // What a comma parts may be steps, which several_steps tries later, and not a comment.
        if (!apart || cut->comma) continue;
        const Reading shorter = read_fields(first, cut);
        // Behind a keycode and its name a comment may look like a keycode: "51  +  A".
        if (shorter.name >= 0 && (speaks || shorter.code == shorter.name)) {
            best = shorter;
            // In "LBL A   STO 1" the front is LBL A and the rest is a step of its own, so decide
            // will refuse the row instead of dropping STO 1 as a comment.
            best.second_step = are_steps(cut, gap) || are_steps(cut, end) ||
                               (comma < end && are_steps(comma, end));
        }
        // Moved only after the test above, which needs the end of the column that begins at this
        // cut.
        gap = cut;
    }
    return best;
}

std::string RowMatcher::codes_of(int instruction) const {
    const auto& step = instructions_[static_cast<size_t>(instruction)];
    return join(step.codes) + (step.user ? " u" : "");
}

// The row with its step number apart, if the listing has any.
numbered_row RowMatcher::numbered(std::string_view row) const {
    auto taken = take_step_number(model_, row);
    // A number that is not marked as a step's may be a keycode or a digit key, so without numbered
    // rows it stays in the row.
    if (!taken.marked && !ways.numbered) return {.rest = std::string(row)};
    // In "001 - LBL A" the rest is "- LBL A". With the dash exchanged for a 1 it reads "1 LBL A",
    // and taking the number off again leaves LBL A. The number itself is still the first one.
    if (ways.dashed && dash_follows(taken))
        taken.rest = take_step_number(model_, "1" + taken.rest.substr(1)).rest;
    return taken;
}

bool RowMatcher::single_step(qd_program& program, const numbered_row& row, int line,
                             std::string& error, bool allow_unknown) {
    const auto fields = fields_of(row.rest);
    // A row with nothing in it succeeds without adding a step.
    if (fields.empty()) return true;
    if (fields.size() > field_limit)
        return refuse(error, format_text("Line %d: too many listing fields.", line));
    // Must come before read, which looks names up under this shift key, and decide writes the
    // step's text from the same table.
    shift_ = shift_before(program);
    const Reading best = read(fields);
    const bool unknown = best.name < 0 && !best.mnemonic.empty();
    // An unknown mnemonic that is not allowed fails without a reason; one_step, which forbids it,
    // drops the reason anyway.
    return (allow_unknown || !unknown) && decide(program, best, row, line, error);
}

bool RowMatcher::refuse_ambiguous(int line, std::string& error) {
    return refuse(error, format_text("Line %d: ambiguous listing. Use a step number or mark the "
                                     "code and mnemonic columns with a tab.",
                                     line));
}

bool RowMatcher::decide(qd_program& program, const Reading& best, const numbered_row& row, int line,
                        std::string& error) {
    if (best.score < 0)
        return refuse(error, format_text("Line %d: no keycode or mnemonic recognized for HP-%s.",
                                         line, upper_case(model_).c_str()));
    // Set before the refusals below, so that step_row does not take a refused instruction for a
    // remark.
    known_ = true;
    // "25", "20 ×" or "5 5", but not "5"
    const bool number = ways.codes == ListingWays::somewhere && best.code >= 0 &&
                        instructions_[static_cast<size_t>(best.code)].codes.size() == 1 &&
                        (best.name >= 0 || !is_digit_key(best.code));
    const bool differ = best.code >= 0 && best.name >= 0 && best.code != best.name;
    // One of two "lbl a" may be LBL A.
    const bool again = !ways.capitals && begins(best.mnemonic, "lbl ") &&
                       !is_digit(best.mnemonic.back()) &&
                       std::ranges::any_of(program.steps, [&](const auto& step) {
                           return step.codes == instructions_[best.instruction()].codes;
                       });
    // Several instructions of one name do no harm when a keycode has chosen among them.
    if (best.tied || number || again || (best.several && (best.code < 0 || differ)))
        return refuse_ambiguous(line, error);
    crowded |= best.second_step && ways.codes == ListingWays::nowhere;
    if (best.second_step)
        return refuse(error, format_text("Line %d holds more than one step. Write each in a line "
                                         "of its own, and \"#\" before comments.",
                                         line));
    const auto place = static_cast<size_t>(best.instruction());
    if (differ)
        return refuse(error, format_text("Line %d: listing has keycode %s, which is %s, but the "
                                         "mnemonic %s, which is keycode %s, was given instead.",
                                         line, codes_of(best.code).c_str(),
                                         names_[shift_].written[place].c_str(),
                                         best.mnemonic.c_str(), codes_of(best.name).c_str()));
    const char row_slot = row.slot ? row.slot : slot;
    int& count = count_of(row_slot);
    // After a row with several steps, numbers may count rows. If the first row held three steps,
    // the next may be numbered 4, or 2, which is rows_ + 1.
    const bool row_counted = rows_counted_ && row.number == rows_ + 1;
    if (row.number != -1 && row.number != count + 1 && !row_counted)
        return refuse(error, format_text("Line %d: expected step %d, found %d.", line, count + 1,
                                         row.number));
    // Only the first unknown mnemonic is told in the warning, the others are just counted.
    if (best.name < 0 && !best.mnemonic.empty() && ++unrecognized == 1)
        program.warning = format_text("Line %d: unrecognized mnemonic %s. Used keycode %s (%s).",
                                      line, best.mnemonic.c_str(), codes_of(best.code).c_str(),
                                      names_[shift_].written[place].c_str());
    if (program.steps.size() == program_step_limit)
        return refuse(error,
                      format_text("Line %d: listing exceeds %d steps.", line, program_step_limit));
    qd_program_step step = instructions_[place];
    step.line = line;
    // A number that counts rows is not the step's, so the step goes without.
    step.number = row_counted ? -1 : row.number;
    step.bank = row_slot;
    step.text = cut_at_character(names_[shift_].written[place], step_text_limit);
    program.steps.push_back(std::move(step));
    // A row without a slot stays in the slot of the row before.
    slot = row_slot ? row_slot : slot;
    ++count;
    return true;
}
