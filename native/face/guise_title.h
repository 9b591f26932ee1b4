// Where a face in the guise of another model has room for that model's name.
#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "face/layout.h"

class GuiseTitle {
public:
    // `key_of` tells for each item which key it belongs to, as legend_key does.
    GuiseTitle(const qd_face_layout& layout, const std::vector<int>& key_of);

    // Whether the title takes the place of this item, such as the name of the face's own model.
    bool replaces(const qd_layout_item& item, int key);
    // Once all items that it replaces are known. `items` are those that stay.
    void add(const std::string& title, std::vector<qd_layout_item>& items) const;

private:
    void find_frame_below(const qd_face_layout& layout);
    void find_display_frame(const qd_face_layout& layout);
    void find_right_limit(const qd_face_layout& layout, const std::vector<int>& key_of);
    bool beside_display(const qd_layout_item& item, int key) const;
    void write(const std::string& text, double x, double y, double size,
               std::vector<qd_layout_item>& items) const;
    void add_below(const std::string& title, std::vector<qd_layout_item>& items) const;
    void add_right(const std::string& title, std::vector<qd_layout_item>& items) const;
    void add_elsewhere(const std::string& title, std::vector<qd_layout_item>& items) const;

    int width_, height_;
    qd_extent keys_;  // of all keys
    std::optional<double> switches_bottom_;
    bool below_ = false, right_ = false;  // where the title goes, if not elsewhere
    double frame_top_ = 0;                // of the frame below the keys
    std::optional<qd_extent> display_frame_;
    std::vector<std::pair<double, double>> spans_;  // of what lies right of the display
    double right_limit_;

    uint32_t colour_ = 0xFFD5D0C8;
    bool has_colour_ = false;
    std::optional<std::pair<double, double>> band_;  // top and bottom of what it replaces
};
