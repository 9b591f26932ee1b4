// What is printed on one magnetic card: its texts and labels, its code marks and drawings. Lengths
// are ten-thousandths of the card's width, heights of its design height; 0 takes the usual place.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct card_graphic {
    int column = -1;  // of the key that it belongs to, 0 to 4; any other: none
    bool gold = false;
    bool winding = false;  // filled by the non-zero rule
    std::string path;
};

struct card_legend {
    int x = 0, y = 0, size = 0;  // left end, baseline and height of capitals
    int graphic = 0;             // that it belongs to, from 1; 0: none
    bool gold = false;
    std::string text;
};

struct qd_card_vector {
    bool hp65 = false;         // laid out as a card of the HP-65
    bool source_hp65 = false;  // it came from an HP-65
    bool from_slot = false;    // the user's own card, made from what the slot holds
    bool rotated = false;
    bool reversible = false;
    bool tab1_intact = false;  // the corner of that side is not clipped
    bool tab2_intact = false;
    bool star = false;
    bool title_gold = false;
    bool lettering_ee2 = false;  // the second style of lettering
    bool edge_center = false;
    int track = 0;
    int band_from = 0;
    int column_a = 0;
    int column_pitch = 0;
    int title_center = 0;
    int id_right = 0;
    int id_shift = 0;
    int title_shift = 0;
    int label_shift = 0;
    int label_room = 0;
    int scale_percent = 0;  // that the calculator's skin wants; 0: 100
    int code = 0;           // of an HP-65 card
    int pac = 0;            // of an HP-67 or HP-97 card, with its number there
    int card = 0;
    std::string edge;  // across the right end
    std::string id;
    std::string title;   // the texts are in the markup of lettering.h
    std::string turned;  // upside down
    std::array<std::string, 5> f_labels;
    std::array<std::string, 5> n_labels;
    std::vector<card_graphic> graphics;
    std::vector<card_legend> legends;
};

// The artwork that a text holds in the section of this name, or in its first one. None when there
// is no such section, or nothing to see in it.
std::optional<qd_card_vector> qd_card_vector_read(std::string_view text,
                                                  std::string_view section = {});
// From the file beside a card's data file, named after it with ".vector" at the end.
std::optional<qd_card_vector> qd_card_vector_load_sidecar(const std::string& data_path);
