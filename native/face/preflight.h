// Checking a skin completely before anything is opened with it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "face/kml.h"

struct qd_face;

struct qd_skin_info {
    std::string model, title, label;
    bool has_two_faces = false;
    kml_orientation orientation = kml_orientation::none;
    int width = 0, height = 0;  // of the picture, or the first face's design size
};

// Bytes of the pictures that a face needs at its design size; nothing when it cannot be laid out.
std::optional<uint64_t> qd_face_cost(const qd_face& face);

// Nothing, with one message for the user, for a skin that cannot be shown.
std::optional<qd_skin_info> qd_skin_preflight(const std::string& path, std::string& message);
