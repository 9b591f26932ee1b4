/*
 * Finds a place for a title on a face and writes it there. The constructor measures the free space
 * and settles the choice: below the keys, right of the display, or else in a gap above the keys.
 * The caller then passes the remaining items through replaces, which tells it what to drop and
 * gathers the colour and height of the dropped lettering. add must come after that, with the
 * finished item list, since it uses both. Where no place is large enough, no title is written.
 */
#include "face/guise_title.h"

#include <algorithm>

#include "face/pixel_geometry.h"

namespace {

constexpr double letter_width = 0.62;  // of the text size, on average
constexpr double filled = 0.85;        // of the room

double longest(const std::string& text) {
    // Counts bytes, so text with multibyte characters is taken as longer than it looks. At least
    // 1, because fitted divides by it.
    return std::max<double>(static_cast<double>(text.size()), 1);
}

double fitted(double width, const std::string& text) {
    // Ten characters in a width of 310 give 0.85 * 310 / 6.2 = 42.5.
    return filled * width / (letter_width * longest(text));
}

// Texts have their height, which item_extent leaves out.
std::pair<double, double> rows_of(const qd_layout_item& item) {
    const qd_extent extent = item_extent(item);
    const double half = item.kind == QD_ITEM_TEXT ? item.text_size / 2 : 0;
    return {extent.top - half, extent.bottom + half};
}

void join(std::optional<qd_extent>& all, const qd_extent& one) {
    if (!all) all = one;
    all->left = std::min(all->left, one.left);
    all->top = std::min(all->top, one.top);
    all->right = std::max(all->right, one.right);
    all->bottom = std::max(all->bottom, one.bottom);
}

}  // namespace

GuiseTitle::GuiseTitle(const qd_face_layout& layout, const std::vector<int>& key_of)
    : width_(layout.width), height_(layout.height), right_limit_(layout.width) {
    const qd_rect keys = keyboard(layout);
    keys_ = {double(keys.x), double(keys.y), double(keys.right()), double(keys.bottom())};
    for (const qd_layout_switch& one : layout.switches) {
        int bottom = one.rect.bottom();
        // Labels can hang lower than their switch, and the title must clear them too.
        for (const auto& label : one.labels)
            if (label) bottom = std::max(bottom, label->bottom());
        switches_bottom_ = std::max<double>(switches_bottom_.value_or(0), bottom);
    }
    find_frame_below(layout);
    find_display_frame(layout);
    // The place on the right is measured from the display frame, so right_ stays unset without
    // one.
    if (!below_ && display_frame_) find_right_limit(layout, key_of);
}

void GuiseTitle::find_frame_below(const qd_face_layout& layout) {
    std::optional<double> top;
    for (const qd_layout_item& item : layout.items) {
        if (item.tag != qd_item_tag::frame) continue;
        const double start = item_extent(item).top;
        if (start >= keys_.bottom - 1) top = std::min(top.value_or(start), start);
    }
    // Needs an upright picture and a gap of at least 3 percent of its height: 24 pixels at a
    // height of 800.
    below_ = top && width_ < height_ && *top - keys_.bottom >= 0.03 * height_;
    frame_top_ = top.value_or(height_);
}

void GuiseTitle::find_display_frame(const qd_face_layout& layout) {
    const qd_rect& display = layout.display_rect;
    for (const qd_layout_item& item : layout.items) {
        const qd_extent e = item_extent(item);
        // Shapes that enclose the display, give or take a pixel, count as its frame unless they
        // are over twice its height or wider than 90 percent of the picture, which rules out the
        // face's body.
        const bool around = item.kind != QD_ITEM_TEXT && e.left <= display.x + 1 &&
                            e.top <= display.y + 1 && e.right >= display.right() - 1 &&
                            e.bottom >= display.bottom() - 1 && e.bottom - e.top <= 2 * display.h &&
                            e.right - e.left <= 0.9 * width_;
        if (around || item.tag == qd_item_tag::display_frame) join(display_frame_, e);
    }
}

bool GuiseTitle::beside_display(const qd_layout_item& item, int key) const {
    // Reads display_frame_ without a test, so it may be called only once a frame has been found.
    const qd_extent e = item_extent(item);
    return item.tag == qd_item_tag::none && key == qd_no_key && e.top >= display_frame_->top - 2 &&
           e.bottom <= display_frame_->bottom + 2 && e.left >= display_frame_->right - 1;
}

// What lies there is taken in groups. The last one, such as the edge of the case, stays.
void GuiseTitle::find_right_limit(const qd_face_layout& layout, const std::vector<int>& key_of) {
    std::vector<std::pair<double, double>> all;
    for (size_t i = 0; i < layout.items.size(); ++i) {
        if (!beside_display(layout.items[i], key_of[i])) continue;
        const qd_extent extent = item_extent(layout.items[i]);
        all.emplace_back(extent.left, extent.right);
    }
    // Sorted by left edge, so that each extent needs comparing only with the last group.
    std::sort(all.begin(), all.end());
    for (const auto& [left, right] : all) {
        // In a picture 1000 wide, gaps of up to 12 pixels join into one group. The larger right
        // edge is kept because a wide item may enclose the next one.
        if (!spans_.empty() && left - spans_.back().second <= 0.012 * width_)
            spans_.back().second = std::max(spans_.back().second, right);
        else
            spans_.emplace_back(left, right);
    }
    if (!spans_.empty()) {
        // With groups at 500 to 600 and 950 to 1000, the limit becomes 950 and only the first
        // group can be replaced. Without any group the limit stays at the picture's edge.
        right_limit_ = spans_.back().first;
        spans_.pop_back();
    }
    right_ = right_limit_ - display_frame_->right >= 0.1 * width_;
}

bool GuiseTitle::replaces(const qd_layout_item& item, int key) {
    const qd_extent e = item_extent(item);
    bool replaced = false;
    if (below_) {
        // Everything between the keys and the frame below goes, within a pixel, but the frame
        // itself stays.
        replaced = item.tag != qd_item_tag::frame && e.left >= keys_.left - 1 &&
                   e.right <= keys_.right + 1 && e.top >= keys_.bottom - 1 &&
                   e.bottom <= frame_top_ + 1;
    } else if (right_ && beside_display(item, key)) {
        replaced = std::any_of(spans_.begin(), spans_.end(), [&](const auto& span) {
            return e.left >= span.first && e.right <= span.second;
        });
    }
    if (!replaced) return false;
    // The first dropped text or path gives the title its colour; later ones do not change it.
    if (!has_colour_ && (item.kind == QD_ITEM_TEXT || item.kind == QD_ITEM_PATH)) {
        colour_ = item.fill;
        has_colour_ = true;
    }
    const auto [top, bottom] = rows_of(item);
    // Grows to span all dropped items, and add_below centres the title in it.
    band_ = band_ ? std::pair(std::min(band_->first, top), std::max(band_->second, bottom))
                  : std::pair(top, bottom);
    return true;
}

void GuiseTitle::add(const std::string& title, std::vector<qd_layout_item>& items) const {
    if (title.empty()) return;
    if (below_)
        add_below(title, items);
    else if (right_)
        add_right(title, items);
    else
        add_elsewhere(title, items);
}

void GuiseTitle::write(const std::string& text, double x, double y, double size,
                       std::vector<qd_layout_item>& items) const {
    // A gap that is used up gives a size of zero or less, and then the title is left out.
    if (size <= 0) return;
    qd_layout_item item;
    item.kind = QD_ITEM_TEXT;
    item.text = text;
    item.font = qd_card_font_heros();
    item.align = QD_ALIGN_CENTER;
    item.fill = colour_;
    item.x = x;
    item.y = y;
    item.text_size = size;
    items.push_back(item);
}

void GuiseTitle::add_below(const std::string& title, std::vector<qd_layout_item>& items) const {
    const double room = frame_top_ - keys_.bottom;
    // The title takes the height of the lettering it replaces, or the whole gap if nothing was
    // dropped.
    auto [top, bottom] = band_.value_or(std::pair(keys_.bottom, frame_top_));
    // Legends under the last row of keys keep their place above the title.
    std::optional<double> legends;
    for (const qd_layout_item& item : items) {
        const bool legend =
            item.kind == QD_ITEM_TEXT || (item.kind == QD_ITEM_PATH && item.uniform);
        const auto [first, last] = rows_of(item);
        // Only legends that lie wholly between keys and frame count; the lowest edge among them is
        // kept.
        if (legend && item.tag != qd_item_tag::frame && first >= keys_.bottom - 1 &&
            last <= frame_top_)
            legends = std::max(legends.value_or(last), last);
    }
    if (legends) {
        top = *legends + 0.04 * room;
        bottom = frame_top_;
        for (const qd_layout_item& item : items) {
            const qd_extent e = item_extent(item);
            const bool across =
                item.kind != QD_ITEM_TEXT && e.left <= keys_.left && e.right >= keys_.right;
            // A shape as wide as the keyboard below the legends, such as a dividing line, ends the
            // title's space early.
            if (across && e.top > *legends) bottom = std::min(bottom, e.top);
        }
        bottom -= 0.04 * room;
    }
    // The least of three limits: with a room of 100 and a band of 40 the height allows about 47,
    // so the cap of 34 holds unless the width asks for less.
    const double size = std::min(
        {fitted(keys_.right - keys_.left, title), filled * (bottom - top) / 0.72, 0.34 * room});
    write(title, (keys_.left + keys_.right) / 2, (top + bottom) / 2, size, items);
}

void GuiseTitle::add_right(const std::string& title, std::vector<qd_layout_item>& items) const {
    const qd_extent& frame = *display_frame_;
    const double width = right_limit_ - frame.right, height = frame.bottom - frame.top;
    const double x = (frame.right + right_limit_) / 2, y = (frame.top + frame.bottom) / 2;
    // The title is split at its first space, and any further words stay together on the second
    // line.
    const size_t space = title.find(' ');
    if (space == std::string::npos) {
        write(title, x, y, std::min(fitted(width, title), 0.3 * height), items);
        return;
    }
    const std::string first = title.substr(0, space), second = title.substr(space + 1);
    // The longer line sets the size for both. In a frame 100 high it is at most 20, and the lines
    // are centred 12.4 above and below the middle.
    const double size =
        std::min(fitted(width, first.size() > second.size() ? first : second), 0.2 * height);
    write(first, x, y - 0.62 * size, size, items);
    write(second, x, y + 0.62 * size, size, items);
}

void GuiseTitle::add_elsewhere(const std::string& title, std::vector<qd_layout_item>& items) const {
    const double centre = (keys_.left + keys_.right) / 2;
    if (switches_bottom_) {
        const double gap = keys_.top - *switches_bottom_;
        // A gap under 1.2 percent of the height is too tight, and the space under the display is
        // tried instead.
        if (gap >= 0.012 * height_) {
            const double size = std::min(fitted(keys_.right - keys_.left, title), 0.62 * gap);
            write(title, centre, keys_.top - gap / 2, size, items);
            return;
        }
    }
    if (!display_frame_) return;
    const double band = keys_.top - display_frame_->bottom;
    // This is the last place to try, so a band under 3 percent of the height leaves the face
    // without a title.
    if (band < 0.03 * height_) return;
    const double width = display_frame_->right - display_frame_->left;
    write(title, (display_frame_->left + display_frame_->right) / 2, keys_.top - band / 2,
          std::min(fitted(width, title), 0.42 * band), items);
}
