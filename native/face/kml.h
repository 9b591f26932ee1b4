// A skin: which calculator it belongs to, what it shows, and where its controls lie. Read from a
// KML file; a skin that names a face takes its geometry from the laid-out face instead.
// All positions are pixels of the shown picture, origin at its top left.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct kml_xy_t {
    int x = 0, y = 0;
    bool operator==(const kml_xy_t&) const = default;
};

struct kml_wh_t {
    int w = 0, h = 0;
    bool operator==(const kml_wh_t&) const = default;
};

struct kml_rect_t {
    int x = 0, y = 0, width = 0, height = 0;
    bool operator==(const kml_rect_t&) const = default;
};

struct kml_rgb_t {
    int red = 0, green = 0, blue = 0;
    bool operator==(const kml_rgb_t&) const = default;
};

enum class kml_orientation { none, horizontal, vertical };

enum class kml_command_kind {
    map,  // arg: host key, arg2: button
    press,
    release,
    setflag,
    resetflag,
    menuitem,
    ifflag,
    ifpressed,
};
// As the file names them, in the same order.
inline constexpr const char* kml_command_keywords[] = {
    "map", "press", "release", "setflag", "resetflag", "menuitem", "ifflag", "ifpressed",
};
inline const char* kml_keyword(kml_command_kind kind) {
    return kml_command_keywords[static_cast<size_t>(kind)];
}

struct kml_command_t {
    kml_command_kind kind{};
    int arg = 0;
    int arg2 = 0;
    std::vector<kml_command_t> then_list;  // of ifflag and ifpressed
    std::vector<kml_command_t> else_list;
};

// What a host key does, in file order.
struct kml_scancode_t {
    int scancode = 0;
    std::vector<kml_command_t> commands;
};

struct kml_button_t {
    int number = 0;  // the calculator's key code
    int type = 0;
    std::string image;
    kml_wh_t size;
    kml_xy_t offset;
    kml_xy_t down;
    kml_rect_t redraw;  // written by apply_kml
    bool is_virtual = false;
    bool nohold = false;
    std::optional<int> keycode;
    std::vector<kml_command_t> onup;
    std::vector<kml_command_t> ondown;
};

enum class kml_segment_kind { scaled, line, rect };

struct kml_segment_t {
    kml_rgb_t color;
    kml_segment_kind kind = kml_segment_kind::scaled;
    kml_xy_t offset;  // of line and rect segments
    kml_wh_t size;
};

struct kml_annunciator_t {
    kml_wh_t size;
    kml_xy_t offset;
    kml_xy_t down;
};

struct kml_switch_position_t {
    std::string image;
    std::optional<int> flag;
    std::optional<kml_xy_t> offset;
};

struct kml_switch_t {
    kml_wh_t size;
    kml_xy_t offset;
    int default_position = 0;
    std::array<std::optional<kml_switch_position_t>, 4> positions;
    std::array<std::optional<kml_rect_t>, 4> labels;  // by position
};

// Texts that no statement set are empty.
struct kml_t {
    std::string title;
    std::string label;
    std::string author;
    std::string model;
    std::string image;
    std::string image_credit;
    std::string overlay_image;
    std::string face_file;   // makes this a face skin
    std::string face_file2;  // the same calculator in the other orientation
    bool dm_style = false;
    std::string hardware;
    std::string rom;
    std::optional<int> transparency;
    std::array<std::optional<kml_rgb_t>, 2> colors;
    int debug = 0;
    kml_orientation orientation = kml_orientation::none;

    std::optional<kml_rect_t> paper;
    bool paper_after_print = false;  // written by apply_kml
    std::optional<kml_rect_t> card;
    int card_scale = 0;  // 1 to 100, 0: not given
    std::array<int, 4> card_clip{};
    std::optional<kml_rect_t> paper_button;
    int paper_button_index = 0;  // written by apply_kml: index + 1 of the button that feeds paper

    std::optional<kml_xy_t> background_offset;
    std::optional<kml_wh_t> background_size;

    int digit_count = 0;
    kml_wh_t digit_size;
    kml_xy_t digit_offset;  // of the first cell, within the display
    int digit_pitch = 0;    // between cells; written when the display is built
    int digit_span = 0;     // from the first cell to the last, 0: use the pitch

    std::string segments_image;
    std::optional<kml_xy_t> segments_offset;
    std::optional<kml_wh_t> segments_size;
    std::array<std::optional<kml_segment_t>, 17> segments;  // a to q
    bool has_scaled_segment = false;
    std::optional<uint32_t> default_character_mask;
    std::array<std::optional<uint32_t>, 256> character_mask;  // bit n: segment 'a' + n
    bool lcd_transparent = false;
    bool segments_alpha = false;
    int sign_segment = 0;  // 0: none, 1 to 17: the segment that shows a minus
    int lcd_zoom = 0;

    int matrix_cols = 0;
    int matrix_rows = 0;
    kml_wh_t matrix_size;
    int terminal_cols = 0;
    int terminal_rows = 0;
    kml_wh_t lcd_size;
    kml_xy_t lcd_offset;
    std::array<std::optional<kml_rgb_t>, 16> lcd_colors;  // a face's: 0 and 1 glass, 2 ink

    std::string annunciators_image;
    std::array<std::optional<kml_annunciator_t>, 16> annunciators;
    std::array<std::optional<kml_switch_t>, 4> switches;
    std::vector<kml_button_t> buttons;  // at most 256
    std::vector<kml_scancode_t> scancodes;
};

// Nothing, and the reason in `message`, when the file cannot be read or has any fault.
std::optional<kml_t> read_kml_file(const std::string& path, std::string& message);
std::optional<kml_t> read_kml_text(std::string_view text, std::string& message);

// The record as KML text again, as far as a face skin needs it.
std::string print_kml(const kml_t& kml);

// Multiplies the skin's geometry for a picture that is `factor` times as large.
void rescale_kml_file(kml_t& kml, unsigned factor);
