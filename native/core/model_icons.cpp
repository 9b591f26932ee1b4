/*
 * Draws a model of the catalog once and scales that picture down to each size asked for. A skin
 * with a face file is painted for the purpose, and one without lends its finished canvas. A
 * failure on the way yields an empty picture, which ends in an empty list, so a caller gets either
 * an icon for each size, in the order asked, or none.
 */
#include "core/model_icons.h"

#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/text.h"
#include "core/settings.h"
#include "face/load.h"
#include "face/paint.h"
#include "face/png_skin.h"
#include "face/queries.h"
#include "paint/resample.h"

namespace {
constexpr int largest_icon = 1024;

// Painted once, larger than any icon, and averaged: small icons get no jagged edges.
Picture picture_of(const CatalogEntry& entry, int side) {
    std::string message;
    auto kml = read_kml_file(entry.skin, message);
    if (!kml) return {};
    if (kml->face_file.empty()) {
        // The canvas keeps its own size; side matters only for faces that are painted.
        auto skin = qd_load_png_skin(*kml, entry.skin, message);
        return skin ? std::move(skin->canvas) : Picture();
    }
    const auto face = qd_face_load_beside(entry.skin, kml->face_file, message);
    if (!face) return {};
    const int width = qd_face_design_width(face.get()), height = qd_face_design_height(face.get());
    // The longer side becomes side: a face of 400 by 800 with side 256 is laid out at 128 by 256.
    const double scale = double(side) / std::max(width, height);
    const auto layout = qd_face_resolve_preview(*face, width * scale, height * scale);
    if (!layout) return {};
    Picture picture(layout->width, layout->height);
    return qd_face_paint(*face, *layout, picture) ? picture : Picture();
}

// Needs a picture that is not empty, as it divides by the longer side. At size 64, one of 128 by
// 256 shrinks to 32 by 64 and lands at x 16, y 0. The clamp keeps a very narrow side at least one
// pixel wide.
Picture icon(const Picture& picture, int size) {
    const double scale = double(size) / std::max(picture.width, picture.height);
    const auto fitted = [&](int side) {
        return std::clamp(static_cast<int>(std::lround(side * scale)), 1, size);
    };
    const Picture small = resample(picture, fitted(picture.width), fitted(picture.height));
    Picture square(size, size);
    composite(square, small, (size - small.width) / 2, (size - small.height) / 2);
    return square;
}
}  // namespace

std::vector<Picture> qd_model_icons(const std::string& model, const std::vector<int>& sizes) {
    const auto& catalog = settings().catalog;
    const auto entry = std::find_if(catalog.begin(), catalog.end(), [&](const auto& one) {
        return equal_ignoring_case(one.name, model);
    });
    const auto too_large = [](int size) { return size < 1 || size > largest_icon; };
    // One size outside 1 to 1024 refuses the whole request. An empty list must be caught here,
    // because the largest size is read next.
    if (entry == catalog.end() || !file_exists(entry->definition) || sizes.empty() ||
        std::any_of(sizes.begin(), sizes.end(), too_large))
        return {};
    const Picture picture = picture_of(*entry, 2 * *std::max_element(sizes.begin(), sizes.end()));
    if (picture.empty()) return {};
    std::vector<Picture> icons;
    for (const int size : sizes) icons.push_back(icon(picture, size));
    return icons;
}
