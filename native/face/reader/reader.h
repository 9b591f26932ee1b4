// What is known while a face file is read from its first line to its last.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "face/face.h"
#include "face/reader/lexer.h"

namespace face_file {

struct declared_label {
    int switch_id = 0, position = 0;
    qd_switch_label label;
};

struct reader {
    std::string path;
    bool artwork = false;  // a drawing, which need not be a whole calculator
    std::unique_ptr<qd_face> face = std::make_unique<qd_face>();
    int line = 0;
    bool face_seen = false, size_seen = false;
    std::vector<declared_label> labels;

    // Given to everything declared until the next statement of their kind.
    qd_item_tag tag = qd_item_tag::none;
    std::optional<qd_stretch_anchor> anchor;
    int group = 0;
    bool stretch_controls = false;  // keys, switches and their labels take the anchor too
    bool printhead_open = false;

    std::optional<qd_stretch_anchor> control_anchor() const {
        return stretch_controls ? anchor : std::nullopt;
    }
};

// Takes in one line of at least one word.
void statement(reader& r, fields f);

// What can only be checked after the last line; opens the fonts on the way.
void check_face(reader& r);
void check_compact_view(const reader& r);
void check_printhead(const reader& r);
void check_switch_labels(reader& r);
void check_key_artwork(const reader& r);

qd_face_key* find_key(qd_face& face, int code);
// The slot of the switch with that number.
std::optional<size_t> find_switch(const qd_face& face, int id);

}  // namespace face_file
