// Random programs of every model, in the words that people write for their steps.
#pragma once

#include <random>
#include <string>
#include <string_view>
#include <vector>

using generator = std::mt19937_64;

template <class Container>
const auto& any(const Container& from, generator& random) {
    return from[random() % std::size(from)];
}

struct WrittenStep {
    std::string codes, name;  // the HP-41's codes are its bytes
    char slot = 0;            // of the HP-95C
};
// What people write in one place: a function, or a number that takes several steps.
struct Word {
    std::string text;
    std::vector<WrittenStep> steps;
    bool number = false;
};

// How somebody writes names.
struct Hand {
    size_t spelling = 0;  // below `spelling_hands`
    enum Shift { as_printed, left_out, in_front, in_parentheses } shift = as_printed;
    enum Letters { mixed, capitals, small } letters = mixed;
    auto operator<=>(const Hand&) const = default;
};
constexpr size_t spelling_hands = 6;

// Only of words that this hand writes for one function alone.
std::vector<Word> random_program(const std::string& model, const Hand&, generator&);
