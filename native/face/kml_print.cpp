// Skins written back as KML text.
#include "base/text.h"
#include "face/kml.h"

namespace {

// Writes a skin record out as KML text and, apart from that, multiplies its measures by a factor.
// print_kml() builds one string section by section, skips empty texts and unset optional parts,
// and calls command_text() for the commands of each scancode. command_text() calls itself for the
// two branches of a condition. rescale_kml_file() changes the record it is given in place.
std::string command_text(const std::vector<kml_command_t>& commands) {
    std::string out;
    for (const kml_command_t& command : commands) {
        out += format_text("%s %d ", kml_keyword(command.kind), command.arg);
        if (command.kind == kml_command_kind::map) out += format_text("%d", command.arg2);
        if (command.kind == kml_command_kind::ifflag ||
            command.kind == kml_command_kind::ifpressed) {
            out += command_text(command.then_list);
            // "else" is written only with commands after it, because the grammar wants at least
            // one there. Flag 2 with press 5 and release 5 gives "ifflag 2 press 5 else release 5
            // end ".
            if (!command.else_list.empty()) out += "else " + command_text(command.else_list);
            out += " end";
        }
        // Words need something between them; "map" and "end" bring no blank of their own.
        if (out.back() != ' ') out += ' ';
    }
    return out;
}

}  // namespace

std::string print_kml(const kml_t& kml) {
    std::string out = "global\n";
    // Texts go out in quotes, the orientation too, since the reader expects a text token there and
    // not a keyword.
    const auto line = [&](const char* keyword, const std::string& text) {
        if (!text.empty()) out += format_text("\t%s \"%s\"\n", keyword, text.c_str());
    };
    line("title", kml.title);
    line("label", kml.label);
    line("author", kml.author);
    line("model", kml.model);
    if (kml.orientation != kml_orientation::none) {
        line("orientation",
             kml.orientation == kml_orientation::horizontal ? "horizontal" : "vertical");
    }
    line("image", kml.image);
    if (kml.transparency) out += format_text("\ttransparency %d\n", *kml.transparency);
    out += "end\n\n";

    if (const auto& paper = kml.paper) {
        out += format_text("paper offset %d %d size %d %d end\n", paper->x, paper->y, paper->width,
                           paper->height);
    }
    // The index is the annunciator's number in the skin, so unset slots are skipped without
    // renumbering the rest.
    for (size_t i = 0; i < kml.annunciators.size(); i++) {
        if (const auto& entry = kml.annunciators[i]) {
            out += format_text("annunciator %zu  size %d %d offset %d %d end\n", i, entry->size.w,
                               entry->size.h, entry->offset.x, entry->offset.y);
        }
    }
    for (size_t i = 0; i < kml.switches.size(); i++) {
        const auto& control = kml.switches[i];
        if (!control) continue;
        out += format_text("switch %zu\n\tsize %d %d\n\toffset %d %d\n\tdefault %d\n", i,
                           control->size.w, control->size.h, control->offset.x, control->offset.y,
                           control->default_position);
        for (size_t position = 0; position < control->positions.size(); position++) {
            if (control->positions[position]) {
                out += format_text("\tposition %zu  end\n", position);
            }
        }
        out += "end\n\n";
    }
    // Plain numbers, even where the skin gave a key by name, for the record holds only the number.
    for (const kml_scancode_t& scancode : kml.scancodes) {
        out += format_text("scancode %d ", scancode.scancode) + command_text(scancode.commands) +
               " end\n";
    }
    return out;
}

// Calling it again multiplies again: factor 2 used twice makes the measures four times as large.
void rescale_kml_file(kml_t& kml, unsigned factor) {
    const auto times = [factor](int& value) {
        // Unsigned arithmetic wraps where signed overflow would be undefined, and negative offsets
        // still come out right: -3 times 2 gives -6.
        value = static_cast<int>(static_cast<unsigned>(value) * factor);
    };
    const auto scale_xy = [&](kml_xy_t& at) { times(at.x), times(at.y); };
    const auto scale_wh = [&](kml_wh_t& extent) { times(extent.w), times(extent.h); };
    if (kml.paper) {
        times(kml.paper->x), times(kml.paper->y);
        times(kml.paper->width), times(kml.paper->height);
    }
    if (kml.background_offset) scale_xy(*kml.background_offset);
    if (kml.background_size) scale_wh(*kml.background_size);
    scale_wh(kml.digit_size), scale_xy(kml.digit_offset);
    scale_wh(kml.lcd_size), scale_xy(kml.lcd_offset);
    for (auto& entry : kml.annunciators) {
        // The comma keeps both calls under the one test; a semicolon would let the second run on
        // an unset entry.
        if (entry) scale_wh(entry->size), scale_xy(entry->offset);
    }
    for (auto& control : kml.switches) {
        if (control) scale_wh(control->size), scale_xy(control->offset);
    }
    for (kml_button_t& button : kml.buttons) {
        scale_wh(button.size), scale_xy(button.offset), scale_xy(button.down);
    }
}
