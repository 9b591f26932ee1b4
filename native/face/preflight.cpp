/*
 * Decides whether a skin can be shown and collects its names, size and orientation. The skin file
 * is parsed, its commands and model name are tested, and then either its faces or its pictures are
 * checked, depending on whether it names a face file. Both ways draw on a budget of picture memory
 * and fill in the same record. The first failure ends the check.
 */
#include "face/preflight.h"

#include <algorithm>
#include <memory>

#include "base/text.h"
#include "face/layout.h"
#include "face/load.h"
#include "face/queries.h"
#include "face/skin_pictures.h"

namespace {
constexpr size_t longest_model = 63;

// The first command that only the original host program of such skins understands.
const kml_command_t* unsupported(const std::vector<kml_command_t>& commands) {
    // Searches depth first, the then branch before the else branch, since a condition is supported
    // only if everything inside it is. The pointer leads into the given lists and lasts no longer
    // than they do.
    for (const auto& command : commands) {
        if (command.kind == kml_command_kind::ifpressed) {
            if (const auto* inner = unsupported(command.then_list)) return inner;
            if (const auto* inner = unsupported(command.else_list)) return inner;
        } else if (command.kind != kml_command_kind::map) {
            return &command;
        }
    }
    return nullptr;
}

bool commands_supported(const kml_t& kml, std::string& message) {
    for (const auto& rule : kml.scancodes)
        if (const auto* command = unsupported(rule.commands)) {
            message = format_text("Unsupported KML command '%s' in scancode %d.",
                                  kml_keyword(command->kind), rule.scancode);
            return false;
        }
    for (const auto& button : kml.buttons)
        if (!button.ondown.empty() || !button.onup.empty()) {
            // A hook is refused whatever it holds, even a plain map; with both present, ondown is
            // named.
            message = format_text("Unsupported KML hook '%s' in button %d.",
                                  button.ondown.empty() ? "onup" : "ondown", button.number);
            return false;
        }
    return true;
}

kml_orientation shape_of(int width, int height) {
    // A square counts as horizontal, as it does when a picture skin is loaded.
    return width < height ? kml_orientation::vertical : kml_orientation::horizontal;
}

bool check_faces(const std::string& path, const kml_t& kml, skin_budget& budget, qd_skin_info& info,
                 std::string& message) {
    const auto face = qd_face_load_beside(path, kml.face_file, message);
    if (!face) return false;
    if (!kml.image.empty() || !kml.buttons.empty() || kml.digit_count != 0 || kml.paper) {
        message = "A face skin must not also declare images, buttons, a display or paper.";
        return false;
    }
    const auto cost = [&](const qd_face& one) {
        const auto bytes = qd_face_cost(one);
        if (!bytes) message = "The face cannot be laid out at its design size.";
        return bytes;
    };
    auto needed = cost(*face);
    if (!needed) return false;
    if (!kml.face_file2.empty()) {
        const auto other = qd_face_load_beside(path, kml.face_file2, message);
        if (!other || !qd_face_compatible(face.get(), other.get(), &message)) return false;
        const auto second = cost(*other);
        if (!second) return false;
        // The costlier face counts, not the sum: 3 MB and 5 MB need 5 MB. Opening the skin
        // likewise tests each face on its own.
        needed = std::max(*needed, *second);
    }
    info.has_two_faces = !kml.face_file2.empty();
    // Size and orientation come from the first face even when the second differs.
    info.width = qd_face_design_width(face.get());
    info.height = qd_face_design_height(face.get());
    info.orientation = shape_of(info.width, info.height);
    return budget.add(*needed, message);
}

bool check_pictures(const std::string& path, const kml_t& kml, skin_budget& budget,
                    qd_skin_info& info, std::string& message) {
    const auto canvas = check_skin_pictures(path, kml, budget, message);
    if (!canvas) return false;
    info.width = canvas->width;
    info.height = canvas->height;
    // An orientation that the skin states wins over the shape of its picture.
    info.orientation = kml.orientation == kml_orientation::none ? shape_of(info.width, info.height)
                                                                : kml.orientation;
    return true;
}
}  // namespace

std::optional<uint64_t> qd_face_cost(const qd_face& face) {
    const int width = qd_face_design_width(&face), height = qd_face_design_height(&face);
    const auto layout = qd_face_resolve(face, width, height);
    if (!layout) return std::nullopt;
    // Negative sides count as zero; the cast to unsigned would otherwise turn them into huge
    // numbers.
    const auto area = [](int w, int h) {
        return static_cast<uint64_t>(std::max(w, 0)) * static_cast<uint64_t>(std::max(h, 0));
    };
    // A face of 300 by 500 with a display of 200 by 50 and digit cells of 10 by 20 costs 4 *
    // (10000 + 300000) + 85 * 200 = 1257000 bytes.
    return 4 * (area(layout->display_rect.w, layout->display_rect.h) + 2 * area(width, height)) +
           85 * area(layout->digit_cell.w, layout->digit_cell.h);
}

std::optional<qd_skin_info> qd_skin_preflight(const std::string& path, std::string& message) {
    const auto kml = read_kml_file(path, message);
    if (!kml || !commands_supported(*kml, message)) return std::nullopt;
    if (kml->model.empty() || kml->model.size() > longest_model) {
        message = "Missing or oversized calculator model identifier.";
        return std::nullopt;
    }
    // The remaining members keep their defaults until one of the checks below sets them.
    qd_skin_info info{kml->model, kml->title, kml->label};
    skin_budget budget;
    if (!(kml->face_file.empty() ? check_pictures(path, *kml, budget, info, message)
                                 : check_faces(path, *kml, budget, info, message)))
        return std::nullopt;
    return info;
}
