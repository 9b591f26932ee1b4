// The vocabulary of a face file, and the order in which its statements may come.
#include "face/reader/statements.h"
#include "face/reader/values.h"

namespace face_file {
namespace {

bool any(fields) { return true; }
// Lets the readers of labels take the last word as their text.
bool ends_quoted(fields f) { return f.back().quoted; }
// Keyword and letter make two words, so an even count means that each coordinate has its partner.
bool in_pairs(fields f) { return f.size() % 2 == 0; }
bool odd(fields f) { return f.size() % 2 == 1; }

struct row {
    std::string_view keyword;
    // Both limits are included. Readers index words up to least without checking again, so
    // lowering it means changing the reader too.
    size_t least, most;  // words, the keyword among them
    void (*read)(reader&, fields);
    bool (*fits)(fields) = any;
};

// As high as the lexer's own limit, so a line that was split never exceeds it.
constexpr size_t open_end = 128;

// A keyword has several rows when its forms differ in length: "key" takes 6, 11, 13 or 14 words,
// and 12 match no row. A reader with several forms tells them apart by the count.
constexpr row vocabulary[] = {
    {"overlay-scale", 2, 2, read_overlay_scale},
    {"aspect", 1, open_end, read_aspect},
    {"color", 3, 3, read_color},
    {"background", 2, 2, read_background},
    {"font", 3, 3, read_font, ends_quoted},
    {"stretch-rounding", 2, 2, read_stretch_rounding},
    {"stretch-controls", 1, 1, read_stretch_controls},
    {"stretch-anchor", 2, open_end, read_stretch_anchor},
    {"tag", 2, 2, read_tag},

    {"display", 7, 11, read_display, odd},
    {"digits", 6, 6, read_digits},
    {"matrix", 3, 3, read_matrix},
    {"segment", 8, 122, read_segment, in_pairs},
    {"hole", 8, 122, read_hole, in_pairs},
    {"sign", 2, 2, read_sign},
    {"annunciator", 8, open_end, read_annunciator, ends_quoted},

    {"key", 6, 6, read_key},
    {"key", 11, 11, read_key},
    {"key", 13, 14, read_key},
    {"switch", 8, 8, read_switch},
    {"switch", 13, 13, read_switch},
    {"switchlabel", 7, 7, read_switchlabel},
    {"when", 4, open_end, read_when},

    {"paper", 5, 6, read_paper},
    {"paperbutton", 3, 3, read_paperbutton},
    {"paperbutton", 5, 5, read_paperbutton},
    {"printhead", 2, 2, read_printhead},
    {"printhead", 9, 9, read_printhead},

    {"compact", 5, 5, read_compact},
    {"compact-group", 2, 2, read_compact_group},
    {"compact-hide", 2, 2, read_compact_hide_or_move},
    {"compact-move", 4, 4, read_compact_hide_or_move},
    {"compact-collapse", 4, 4, read_compact_collapse},

    {"rect", 5, open_end, read_shape},
    {"ellipse", 5, open_end, read_shape},
    {"line", 7, 7, read_line},
    {"line", 10, 10, read_line},
    {"line", 12, 12, read_line},
    {"text", 7, 13, read_text, ends_quoted},
    {"path", 2, open_end, read_path},
    {"path+", 2, open_end, read_path_continuation},
};

// Only keys, the display and drawings follow a Compact group.
bool stays_out_of_groups(fields f) {
    for (const std::string_view word : {"switch", "switchlabel", "paper", "paperbutton"})
        if (f[0].text == word) return true;
    // Runs before any word count is checked, so the second word needs its own test. A "when" about
    // a key may stand in a group.
    return f[0].text == "when" && f.size() > 1 && f[1].text != "key";
}

}  // namespace

// Checks go from the general to the particular: quoting, group, format version, size, then the
// table. The reader's state decides what is allowed, so lines must arrive in file order.
void statement(reader& r, fields f) {
    const std::string_view keyword = f[0].text;
    need(!f[0].quoted, "Start the line with an unquoted statement type.");
    need(r.group == 0 || !stays_out_of_groups(f),
         "End the Compact group before defining this object.");
    if (!r.face_seen) {
        // The vocabulary has no "face", so a second such line fails there.
        need(keyword == "face" && f.size() == 2 && f[1].text == "1",
             "Start the file with a face statement that specifies format version 1.");
        r.face_seen = true;
        return;
    }
    // Let through before the size_seen test, which would refuse the very line that gives the size.
    if (keyword == "size" && f.size() == 3) return read_size(r, f);
    need(r.size_seen, "Declare the face size immediately after the format version.");

    // The hyphen keeps plain "compact" out of this rule.
    const bool compact = keyword.starts_with("compact-");
    if (compact)
        for (const token& option : f)
            need(!option.quoted, "Enter Compact options without quotation marks.");
    // Keyword, length and shape must all match. The first row that fits reads the line, and a
    // known keyword of the wrong length ends in the failure below.
    for (const row& row : vocabulary)
        if (row.keyword == keyword && f.size() >= row.least && f.size() <= row.most && row.fits(f))
            return row.read(r, f);
    fail(compact ? "Check the Compact instruction and its required fields."
                 : "Check the statement type and its required fields.");
}

}  // namespace face_file
