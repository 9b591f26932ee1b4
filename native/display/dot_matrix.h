// The display of skins that show 84 x 16 dots in place of digits: what the calculator displays in
// large characters, or in small ones below the stack's next value.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "display/text.h"
#include "face/shapes.h"
#include "paint/picture.h"

enum dm_view : int { dm_large, dm_two_lines, dm_view_count };

class DmDisplay {
public:
    static constexpr int columns = 84, rows = 16;

    DmDisplay() = default;
    // `box` is what the dots fill; a comma reaches one row below it.
    DmDisplay(const qd_rect& box, uint32_t ink) : box_(box), ink_(ink) {}

    bool active() const { return !box_.empty(); }
    int views() const { return views_; }
    void set_views(int views);

    // `above` is shown with two lines. The part of the picture that looks different, if any.
    qd_rect show(const std::vector<display_place>& places, const std::vector<display_place>& above);
    void paint(const Canvas& picture, const qd_rect& part) const;

    // Bit n of a column is the dot in row n.
    const std::array<uint32_t, columns>& dots() const { return dots_; }

private:
    qd_rect inked_area() const;

    qd_rect box_;
    uint32_t ink_ = 0;
    int views_ = dm_large;
    std::array<uint32_t, columns> dots_{};
};

int qd_dm41_views(const DmDisplay& display);
