// Paths: move, line, quadratic and cubic commands over one or more lines.
#include <algorithm>

#include "face/reader/drawing.h"
#include "face/reader/statements.h"
#include "face/reader/values.h"

namespace face_file {
namespace {

constexpr size_t most_points = 65536;

struct command {
    std::string_view letter;
    qd_path_op op;
    // How many coordinates follow the letter; the last two are the end point.
    size_t numbers;
};
constexpr command commands[] = {{"M", QD_PATH_MOVE, 2},
                                {"L", QD_PATH_LINE, 2},
                                {"Q", QD_PATH_QUAD, 4},
                                {"C", QD_PATH_CUBIC, 6}};

// Appends one point for each command, and keeps those that earlier lines gave the path.
void path_commands(qd_face_item& path, fields f, size_t at) {
    while (at < f.size()) {
        const auto* found = std::find_if(std::begin(commands), std::end(commands),
                                         [&](const command& c) { return c.letter == f[at].text; });
        // The index of the last number must lie within the line: a Q at 2 needs words 3 to 6, so
        // at least 7 words.
        need(found != std::end(commands) && at + found->numbers < f.size(),
             "Use Move to, Line to, Quadratic curve, or Cubic curve with its required points.");
        // Looks at the whole path, not the line, so a continuation may begin with any command once
        // points exist.
        need(found->op == QD_PATH_MOVE || !path.points.empty(),
             "A path must begin with a Move to segment.");
        need(path.points.size() < most_points, "This path exceeds the maximum number of points.");
        double xy[6] = {};
        for (size_t i = 0; i < found->numbers; ++i)
            xy[i] = need(coordinate(f[at + 1 + i]),
                         "Enter a path coordinate within the face format’s limits.");
        qd_path_point point;
        point.op = found->op;
        // The end point comes last and control points before it. "C 1 2 3 4 5 6" ends at 5,6 with
        // controls 1,2 and 3,4.
        point.x = xy[found->numbers - 2];
        point.y = xy[found->numbers - 1];
        if (found->numbers >= 4) point.c1x = xy[0], point.c1y = xy[1];
        if (found->numbers == 6) point.c2x = xy[2], point.c2y = xy[3];
        path.points.push_back(point);
        at += 1 + found->numbers;
    }
}

// [anchor AX AY] COMMANDS...
void anchored_path_commands(qd_face_item& path, fields f, size_t at) {
    if (at >= f.size() || f[at].text != "anchor") return path_commands(path, f, at);
    constexpr auto wrong = "expected anchor AX AY COMMANDS on a per-axis path";
    // These are other ways to place the path, and an anchor for single commands excludes them. At
    // least one word must follow AX AY.
    need(!f[at].quoted && at + 3 < f.size() && !path.uniform && !path.anchor && !path.key_art &&
             path.switch_index == 0,
         wrong);
    const qd_point_anchor anchor = need(parse_point_anchor(f.subspan(at + 1)), wrong);
    // "- -" would hold neither axis and is refused here, though parse_point_anchor accepts it.
    need(anchor.x || anchor.y, wrong);
    // Records which points this line adds, with the end excluded: three points added to five give
    // the range 5 to 8.
    const size_t first = path.points.size();
    path_commands(path, f, at + 3);
    path.path_anchors.push_back({anchor, first, path.points.size()});
}

}  // namespace

void read_path(reader& r, fields f) {
    qd_face_item& path = add_item(r, QD_ITEM_PATH);
    path.fill = f[1].text == "letterbox"
                    ? qd_letterbox
                    : need(color(*r.face, f[1]),
                           "Choose a color from the face palette or enter a hex color for the "
                           "path.");
    // The options have a fixed order: texture, uniform, then anchor. The line may end without
    // commands, and path+ lines can add them later.
    size_t at = 2;
    if (at < f.size() && f[at].text == "texture") texture_clause(path.texture, f, at);
    if (at < f.size() && f[at].text == "uniform") {
        path.uniform = uniform_point(f, at + 1);
        at += 3;
    }
    anchored_path_commands(path, f, at);
}

void read_path_continuation(reader& r, fields f) {
    auto& items = r.face->items;
    // Only the latest drawing can be continued, so no other drawing may come between a path and
    // its continuation.
    need(!items.empty() && items.back().kind == QD_ITEM_PATH,
         "A path continuation needs a preceding path.");
    // Outside a group any path may be continued; inside one, only a path of the same group.
    need(r.group == 0 || r.group == items.back().group,
         "Keep the continuation in the same Compact group as its path.");
    anchored_path_commands(items.back(), f, 1);
}

}  // namespace face_file
