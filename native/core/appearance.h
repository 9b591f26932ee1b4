// How the user wants the face to look: a larger display, fewer things around the keys, the host
// keys written on them, a keyboard overlay. Each change paints the face again at its size.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "face/key_labels.h"

struct KeyboardOverlay;
struct qdq_app;

bool qd_magnify(const qdq_app&);
void qd_set_magnify(qdq_app&, bool on);
// Each orientation has a setting of its own, which waits until it is shown.
bool qd_magnify_orientation(const qdq_app&, char orientation);
void qd_set_magnify_orientation(qdq_app&, char orientation, bool on);

bool qd_has_compact(const qdq_app&);
bool qd_compact(const qdq_app&);
void qd_set_compact(qdq_app&, bool on);

bool qd_has_keymap_labels(const qdq_app&);
bool qd_keymap_labels(const qdq_app&);
void qd_set_keymap_labels(qdq_app&, bool on);
// After the keys have got other host keys.
void qd_keymap_labels_refresh(qdq_app&);
std::vector<qd_key_label> host_key_labels(const qdq_app&);

// None takes the overlay away. On failure the one before stays, and the message says why.
bool qd_set_overlay(qdq_app&, std::shared_ptr<const KeyboardOverlay> overlay, std::string& message);
