// Portrait and landscape. A face may come with a second one for the other orientation, and a skin
// with a partner. Orientations are 'L' and 'P', and 0 where there is none.
#pragma once

#include <cstddef>
#include <optional>
#include <string>

struct Presentation;
struct qd_face;
struct qdq_app;

char qd_orientation_of(const qd_face& face);
char qd_shown_orientation(const Presentation& view);
constexpr size_t magnify_slot(char orientation) { return orientation == 'P' ? 1 : 0; }

// The face of that orientation, when there is one for each.
qd_face* face_in(const qdq_app&, char orientation);
bool qd_has_two_orientations(const qdq_app&);
char qd_standard_orientation(const qdq_app&);  // of the face that the skin opens with

// From now on the window's shape does not matter; anything but 'L' and 'P' ends that.
void qd_set_orientation_lock(qdq_app&, char orientation);
// Paints the face of that orientation at its own size.
bool qd_show_orientation(qdq_app&, char orientation);
bool qd_show_locked_face(qdq_app&);

// The skin beside this one that shows the calculator in the other orientation.
std::optional<std::string> qd_paired_orientation(const qdq_app&, const std::string& skin_path);
