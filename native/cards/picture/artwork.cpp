/*
 * Reads the drawing of a card from lines of text, kept in a file beside the card's data.
 * qd_card_vector_read picks one section and hands its lines to read_line, which matches them
 * against tables of keys and stores the values through member pointers. Graphics and legends have
 * small parsers of their own and are collected in the order of the lines, which matters because a
 * legend can attach to the graphic before it. Unknown lines are ignored, and lengths, numbers and
 * counts are limited on the way in.
 */
#include "cards/picture/artwork.h"

#include <algorithm>
#include <charconv>

#include "base/files.h"
#include "base/text.h"
#include "base/unicode.h"

namespace {

constexpr size_t largest_file = 1024 * 1024;
constexpr size_t most_drawings = 16;  // graphics, and legends
constexpr int farthest = 100'000;     // ten cards away: nobody sees what lies there

// Trims before cutting, so blanks in front don't use up the byte limit.
std::string text_value(std::string_view text, size_t bytes) {
    return std::string(cut_at_character(trim(text), bytes));
}

// The number that the text begins with; 0 without one.
int leading_number(std::string_view text) {
    text = trim(text);
    // std::from_chars takes a minus but no plus, so the plus is removed first.
    if (text.starts_with('+')) text.remove_prefix(1);
    int value = 0;
    const auto end = std::from_chars(text.data(), text.data() + text.size(), value);
    // On overflow from_chars leaves value at 0, so the sign has to come from the text:
    // "-99999999999" gives -100000. Text without a number also leaves 0, and "12 mm" gives 12.
    if (end.ec == std::errc::result_out_of_range) return text[0] == '-' ? -farthest : farthest;
    return std::clamp(value, -farthest, farthest);
}

// The next word, cut to the given length; the text goes on behind it.
std::string_view take_word(std::string_view& text, size_t longest) {
    // The std::min turns npos, for a text of nothing but blanks, into its full length; the word is
    // then empty.
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    // A longer word is split, not skipped: with a limit of 7, "abcdefghi" gives "abcdefg", and the
    // next call gets "hi".
    const std::string_view word = text.substr(0, std::min(text.find_first_of(" \t"), longest));
    text.remove_prefix(word.size());
    return word;
}

// Splits at "|" into five labels. "SIN||TAN" gives "SIN", an empty one, "TAN" and two more empty
// ones; fields after the fifth are ignored.
std::array<std::string, 5> labels(std::string_view text) {
    std::array<std::string, 5> found;
    for (std::string& label : found) {
        const size_t end = std::min(text.find('|'), text.size());
        label = text_value(cut_at_character(text.substr(0, end), 95), 95);
        // Skips the "|" too. At the last field end + 1 lies beyond the text, and the limit leaves
        // it empty for the labels still to come.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return found;
}

// "title COLOUR PATH", or "KIND COLUMN COLOUR PATH".
void read_graphic(qd_card_vector& card, std::string_view text) {
    if (card.graphics.size() == most_drawings) return;
    const std::string_view kind = take_word(text, 7), second = take_word(text, 7);
    // Saved before the third word is taken, because in the form for a title the path begins with
    // that word. In the other form the third word is the colour and the path begins behind it.
    std::string_view path = text;
    const std::string_view third = take_word(text, 7);
    // No third word means no path in either form. It also ensures that second isn't empty where
    // its first character is used below.
    if (third.empty()) return;
    card_graphic graphic;
    if (kind == "title") {
        graphic.gold = second == "gold";
    } else {
        // "A" gives column 0 and "C" gives 2. So "KIND C gold winding M0 0" becomes column 2,
        // gold, winding, with the path "M0 0".
        graphic.column = second[0] - 'A';
        graphic.gold = third == "gold";
        path = text;
    }
    path = trim(path);
    constexpr std::string_view winding = "winding ";
    if (path.starts_with(winding)) {
        graphic.winding = true;
        path.remove_prefix(winding.size());
    }
    graphic.path = path;
    card.graphics.push_back(std::move(graphic));
}

// "[graphic] COLOUR X Y SIZE TEXT"
void read_legend(qd_card_vector& card, std::string_view text) {
    if (card.legends.size() == most_drawings) return;
    card_legend legend;
    text = trim(text);
    constexpr std::string_view attached = "graphic ";
    if (text.starts_with(attached)) {
        if (card.graphics.empty()) return;
        // The number of the latest graphic, counted from 1. The graphic's line must therefore come
        // before its legend's, and a legend with nothing to attach to is dropped.
        legend.graphic = static_cast<int>(card.graphics.size());
        text.remove_prefix(attached.size());
    }
    legend.gold = take_word(text, 7) == "gold";
    for (int* value : {&legend.x, &legend.y, &legend.size}) {
        // Five characters are enough for the largest value accepted below, 9999, and keep the
        // conversion to int from overflowing. One word that isn't a number drops the whole legend.
        const std::string_view word = take_word(text, 5);
        const auto number = parse_integer(word, 10);
        if (!number) return;
        *value = static_cast<int>(*number);
    }
    legend.text = text_value(text, 95);
    // Values out of range drop the legend instead of being clamped. The size may not exceed y:
    // "gold 100 40 50 A" is refused because 50 is more than 40.
    if (legend.text.empty() || legend.x < 0 || legend.x > 9999 || legend.y < 1 || legend.y > 2000 ||
        legend.size < 1 || legend.size > legend.y)
        return;
    card.legends.push_back(std::move(legend));
}

bool has(std::string_view text, std::string_view part) {
    return text.find(part) != std::string_view::npos;
}

// A key at the start of a line and the field for its number. Another number needs just a row in
// the table, as read_line goes through all rows.
struct NumberKey {
    std::string_view key;
    int qd_card_vector::*field;
};
constexpr NumberKey numbers[] = {
    {"band-from:", &qd_card_vector::band_from},
    {"col-a:", &qd_card_vector::column_a},
    {"col-pitch:", &qd_card_vector::column_pitch},
    {"title-center:", &qd_card_vector::title_center},
    {"id-right:", &qd_card_vector::id_right},
    {"id-shift:", &qd_card_vector::id_shift},
    {"title-shift:", &qd_card_vector::title_shift},
    {"label-shift:", &qd_card_vector::label_shift},
    {"label-room:", &qd_card_vector::label_room},
    {"code:", &qd_card_vector::code},
    {"pac:", &qd_card_vector::pac},
    {"card:", &qd_card_vector::card},
};

// bytes limits the stored text, counted in bytes and not in characters.
struct TextKey {
    std::string_view key;
    std::string qd_card_vector::*field;
    size_t bytes;
};
constexpr TextKey texts[] = {
    {"edge:", &qd_card_vector::edge, 31},
    {"id:", &qd_card_vector::id, 31},
    {"title:", &qd_card_vector::title, 191},
    {"turned:", &qd_card_vector::turned, 127},
};

// The field becomes true if the word occurs anywhere behind the key, and false if it doesn't, so a
// later line can clear the flag again.
struct FlagKey {
    std::string_view key;
    std::string_view word;  // in the rest of the line
    bool qd_card_vector::*field;
};
constexpr FlagKey flags[] = {
    {"template:", "hp65", &qd_card_vector::hp65},
    {"rotate:", "180", &qd_card_vector::rotated},
    {"star:", "yes", &qd_card_vector::star},
    {"title-color:", "gold", &qd_card_vector::title_gold},
};

// These must match the line exactly, so even a blank at the end prevents it. They can set a field
// but not clear it.
struct WholeLine {
    std::string_view line;
    bool qd_card_vector::*field;
};
constexpr WholeLine whole_lines[] = {
    {"layout: reversible", &qd_card_vector::reversible},
    {"tab-1: intact", &qd_card_vector::tab1_intact},
    {"tab-2: intact", &qd_card_vector::tab2_intact},
    {"lettering: ee2", &qd_card_vector::lettering_ee2},
    {"edge-center: yes", &qd_card_vector::edge_center},
};

// The colon in each key keeps "title:" from matching a "title-center:" line. When a key is
// repeated the last line counts, except that graphics and legends add up.
void read_line(qd_card_vector& card, std::string_view line) {
    const auto rest = [&](std::string_view key) { return line.substr(key.size()); };
    for (const WholeLine& known : whole_lines)
        if (line == known.line) card.*known.field = true;
    if (line == "track: 1") card.track = 1;
    if (line == "track: 2") card.track = 2;
    for (const FlagKey& known : flags)
        if (line.starts_with(known.key)) card.*known.field = has(rest(known.key), known.word);
    for (const NumberKey& known : numbers)
        if (line.starts_with(known.key)) card.*known.field = leading_number(rest(known.key));
    for (const TextKey& known : texts)
        if (line.starts_with(known.key))
            card.*known.field = text_value(rest(known.key), known.bytes);
    if (line.starts_with("f:")) card.f_labels = labels(rest("f:"));
    if (line.starts_with("n:")) card.n_labels = labels(rest("n:"));
    if (line.starts_with("graphic:")) read_graphic(card, rest("graphic:"));
    if (line.starts_with("legend:")) read_legend(card, rest("legend:"));
}

}  // namespace

// An empty section name selects the first section. Lines before a matching header are skipped, and
// the next header ends the reading.
std::optional<qd_card_vector> qd_card_vector_read(std::string_view text, std::string_view section) {
    qd_card_vector card;
    bool entered = false;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        // Drops the carriage return of Windows line ends, which would otherwise spoil the exact
        // comparisons with headers and whole lines.
        line = line.substr(0, line.find('\r'));
        if (line.starts_with('[')) {
            if (entered) break;
            entered = section.empty() || line == '[' + std::string(section) + ']';
        } else if (entered) {
            read_line(card, line);
        }
    }
    // Labels, numbers or flags alone don't make a drawing; without an id, title, graphic or legend
    // the caller gets nothing and can fall back on a picture of its own.
    if (card.id.empty() && card.title.empty() && card.graphics.empty() && card.legends.empty())
        return std::nullopt;
    return card;
}

std::optional<qd_card_vector> qd_card_vector_load_sidecar(const std::string& data_path) {
    if (data_path.empty()) return std::nullopt;
    // The suffix is added to the full name, extension included: "a.dat" has its drawing in
    // "a.dat.vector". A file that can't be read counts as no artwork, not as an error.
    const auto text = read_text(data_path + ".vector", largest_file);
    if (!text) return std::nullopt;
    auto card = qd_card_vector_read(as_utf8(*text));
    // Cards of a collection are protected.
    if (card) card->tab1_intact = card->tab2_intact = false;
    return card;
}
