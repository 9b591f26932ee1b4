// The values that the statements of a face file share, and how a statement refuses a wrong one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "face/face.h"
#include "face/reader/lexer.h"

namespace face_file {

// Thrown at the first fault; ends the reading. Without a line, it is in the one being read.
struct fault {
    std::string message;
    std::optional<int> line;
};

[[noreturn]] void fail(std::string message, std::optional<int> line = std::nullopt);

inline void need(bool right, const char* message) {
    if (!right) fail(message);
}
template <class T>
T need(std::optional<T> value, const char* message) {
    if (!value) fail(message);
    return *std::move(value);
}

constexpr double farthest = 4096;  // no coordinate lies beyond it

// All limits are inclusive.
std::optional<double> number(const token& field, double least, double most);
std::optional<double> coordinate(const token& field);
std::optional<int> whole(const token& field, int least, int most);
// Written with digits only.
std::optional<uint32_t> digits(const token& field, uint32_t least, uint32_t most);
std::optional<qd_point> point(fields two);
// X Y W H, each side at least `least`.
std::optional<qd_box> box4(fields four, double least = 0);
std::optional<int> key_code(const token& field);
std::optional<uint32_t> hex_color(const token& field);
// A hex colour or the name of a palette entry.
std::optional<uint32_t> color(const qd_face& face, const token& field);
std::optional<qd_weight> weight(const token& field);
// "a" to "q" as 0 to 16.
std::optional<int> segment_letter(const token& field);

// Whether a lies beyond b by more than rounding explains.
bool edge_exceeds(double a, double b);
bool contains(const qd_box& outer, const qd_box& inner);
bool contains(const qd_box& outer, const qd_extent& inner);
// Boxes that only touch do not overlap.
bool overlap(const qd_box& a, const qd_box& b);
qd_box canvas_of(const qd_face& face);

}  // namespace face_file
