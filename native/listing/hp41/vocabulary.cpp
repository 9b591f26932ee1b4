/*
 * Finds the steps that a written row can mean. Hp41Vocabulary::named tidies the text and offers
 * one or two readings to add_step, which keeps those that the encoder can turn into bytes. The
 * answers are stored by text, separately for each value of "capitals", and even const calls add to
 * that store.
 */
#include "listing/hp41/vocabulary.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/hp41/encoder.h"
#include "listing/names.h"

namespace {
// "01 5" is no number, but "1 0 0" is.
bool parts_a_number(std::string_view text) {
    const auto parts = words(text, " \t");
    // Two neighbouring words that meet digit to digit part a number. It is rejected only if one of
    // the words is longer than a single character.
    const auto parted = std::ranges::adjacent_find(
        parts, [](auto a, auto b) { return is_digit(a.back()) && is_digit(b[0]); });
    return parted != parts.end() && text.find_first_not_of("0123456789.Ee- \t") == text.npos &&
           std::ranges::any_of(parts, [](auto part) { return part.size() > 1; });
}

void add_step(std::vector<step_sequence>& meanings, const std::string& name) {
    const auto spelled = qd_listing_hp41_name(name, false);
    if (name.empty() || !spelled || parts_a_number(name)) return;
    // Bytes written beside the instruction take precedence over encoding it.
    const auto beside = bytes_beside(*spelled);
    const auto bytes = beside ? beside->first : encode_instruction(*spelled).value_or(hp41_bytes());
    if (bytes.empty()) return;
    qd_program_step step;
    step.codes.push_back(hexadecimal(bytes));
    step.text = *spelled;
    meanings.push_back({step});
}
}  // namespace

std::vector<step_sequence> Hp41Vocabulary::named(std::string_view text,
                                                 std::span<const qd_program_step>,
                                                 bool capitals) const {
    if (text.empty()) return {};
    // The entry is made before the readings are known, so a text without any meaning is remembered
    // as well.
    const auto [known, is_new] = known_[capitals].try_emplace(std::string(text));
    if (!is_new) return known->second;
    std::string name(without_label_mark(text));
    // "gto a" is GTO A, or where others are in capitals perhaps GTO a.
    const size_t last = name.size() - 1;
    const bool small = last > 1 && name[last - 1] == ' ' && name[last] >= 'a' &&
                       name[last] <= 'e' && lower_case(name) == name;
    // "gto a" gives only "gto A" without capitals; with them, the small letter comes first and the
    // capital second.
    if (!small || capitals) add_step(known->second, name);
    if (small) name[last] = static_cast<char>(name[last] & ~0x20);
    if (small) add_step(known->second, name);
    return known->second;
}

std::string Hp41Vocabulary::unread(int line) const {
    return format_text("Invalid HP-41 listing or insufficient memory at line %d.", line);
}
