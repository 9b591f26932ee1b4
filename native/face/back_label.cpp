/*
 * Turns a label id into a picture of any part of that label at a chosen scale. The id names either
 * an HP-41 chart, built as a list of items, or a row of a table that leads to artwork in the
 * shared list. chart_of gives both kinds a size, a background and items, so the size query and the
 * renderer agree. The renderer scales and paints the items first, then fills the artwork's paths
 * over them. Ids other than the HP-41's give nothing until the shared list holds their artwork.
 */
#include "face/back_label.h"

#include <algorithm>
#include <cmath>

#include "face/back_label_chart.h"
#include "paint/embedded_fonts.h"

namespace {

constexpr int design_width = 2400, margin = 8;  // of artwork, in pixels and in its own units
constexpr int largest_side = 16384;
constexpr std::string_view portrait_suffix = "-portrait";

// Labels by their artwork.
struct label {
    const char* id;
    const char* art;
};
// Editions may share artwork: "15c-ce" draws the paths of "15c", and only its colours and its
// plate differ.
constexpr label labels[] = {
    {"10c", "10c"},
    {"11c", "11c"},
    {"12c", "12c"},
    {"15c", "15c"},
    {"15c-192", "15c"},
    {"16c", "16c"},
    {"16c-extended", "16c"},
    {"15c-ce", "15c"},
    {"16c-ce", "16c"},
    {"19c", "19c"},
    {"67", "67"},
    {"65", "65"},
    {"35", "35"},
    {"35-early", "35-early"},
    {"45", "45"},
    {"80", "80"},
    {"70", "70"},
    {"55", "55"},
};

bool is_portrait(std::string_view id) { return id.ends_with(portrait_suffix); }
// Searches the whole id, so that "15c-ce-portrait" counts too.
bool is_new_edition(std::string_view id) { return id.find("-ce") != std::string_view::npos; }

// The table knows wide ids only, so the suffix comes off for the lookup and goes back on after it:
// "16c-ce-portrait" becomes "16c-ce", whose artwork is "16c", and then "16c-portrait".
const qd_back_art* art_of(std::string_view id) {
    std::string_view wide = id;
    if (is_portrait(id)) wide.remove_suffix(portrait_suffix.size());
    const auto* row = std::find_if(std::begin(labels), std::end(labels),
                                   [&](const label& one) { return one.id == wide; });
    if (row == std::end(labels)) return nullptr;
    std::string name = row->art;
    if (is_portrait(id)) name += portrait_suffix;
    const auto& all = qd_back_art_labels();
    const auto found =
        std::find_if(all.begin(), all.end(), [&](const auto& art) { return art.name == name; });
    // Points into the shared list, so it must not be kept while entries are added or removed.
    return found == all.end() ? nullptr : &*found;
}

// Pixels for one unit of artwork. A box 784 units wide has 8 more on each side, so 2400 / 800
// gives 3.
double art_scale(const qd_back_art& art) {
    return design_width / (art.bbox_x1 - art.bbox_x0 + 2 * margin);
}

std::optional<qd_back_chart> chart_of(std::string_view id, const qd_back_art* art) {
    if (is_hp41_chart(id)) return hp41_chart(id);
    // A reversed box has no usable size. With any other, the margins keep the divisor in art_scale
    // at 16 or more.
    if (!art || art->bbox_x1 < art->bbox_x0 || art->bbox_y1 < art->bbox_y0) return std::nullopt;
    qd_back_chart chart;
    chart.width = design_width;
    // Rounded up so that a last partial row of pixels still belongs to the label.
    chart.height =
        static_cast<int>(std::ceil(art_scale(*art) * (art->bbox_y1 - art->bbox_y0 + 2 * margin)));
    chart.background = is_new_edition(id) ? 0xFFD5D4D6 : 0xFF1A1816;
    if (is_new_edition(id)) {  // a plate of brushed metal
        qd_raster_item plate;
        plate.kind = QD_ITEM_RECT;
        plate.w = chart.width;
        plate.h = chart.height;
        plate.fill = 0xFFCAC9CC;
        plate.fill2 = 0xFFE0E0E0;
        plate.gradient = plate.gradient_horizontal = true;
        plate.texture.kind = QD_TEXTURE_BRUSHED;
        plate.texture.strength = 11;
        plate.texture.scale = 1;
        plate.texture.seed = 4202;
        chart.items.push_back(plate);
    }
    return chart;
}

// A path's points stay as they are, since path_scale carries their factor. The texture keeps its
// own scale too.
void scale_item(qd_raster_item& item, double scale) {
    for (double* value :
         {&item.x, &item.y, &item.w, &item.h, &item.radius, &item.stroke_width, &item.text_size,
          &item.path_offset_x, &item.path_offset_y, &item.path_scale_x, &item.path_scale_y})
        *value *= scale;
}

// The alpha of the artwork's colour is ignored. Two colours are kept and 0x010101 becomes a dark
// ink; all others become the one ink of the label, dark on a new edition and light elsewhere.
uint32_t ink_of(std::string_view id, const qd_back_art& art, uint32_t colour) {
    switch (colour & 0xFFFFFF) {
        case 0xD4AF37:
        case 0x3AA6D9:
            return 0xFF000000 | colour;
        case 0x010101:
            return 0xFF121212;
        default:
            if (is_new_edition(id)) return 0xFF121212;
            return art.name.starts_with("12c") ? 0xFFDEC48C : 0xFFE8E8E4;
    }
}

// x and y are the view's corner on the scaled label. With 3 pixels to a unit and a box that starts
// at 10, the offset is (8 - 10) * 3 = -6, so the box's edge lands at 30 - 6 = 24, which is the
// margin.
bool fill_art(std::string_view id, const qd_back_art& art, const Canvas& view, double x, double y,
              double scale) {
    const double size = art_scale(art) * scale;
    size_t op = 0, coordinate = 0;
    for (const qd_back_art_shape& shape : art.shapes) {
        // Shapes take their data one after another: ends of 5 and 9 mean operations 0 to 4, then 5
        // to 8. An end that goes back or past the data, or an unknown colour, stops the drawing
        // before a span is made from it.
        if (shape.ops_end < op || shape.ops_end > art.ops.size() || shape.xy_end < coordinate ||
            shape.xy_end > art.xy.size() || shape.colour_index >= art.colours.size())
            return false;
        const std::span ops(art.ops.begin() + static_cast<ptrdiff_t>(op), shape.ops_end - op);
        const std::span xy(art.xy.begin() + static_cast<ptrdiff_t>(coordinate),
                           shape.xy_end - coordinate);
        if (!qd_path_fill(view, ops, xy, size, (margin - art.bbox_x0) * size - x,
                          (margin - art.bbox_y0) * size - y,
                          ink_of(id, art, art.colours[shape.colour_index]), shape.even_odd))
            return false;
        op = shape.ops_end;
        coordinate = shape.xy_end;
    }
    return true;
}

}  // namespace

// Hands out the list itself, made at the first call, for others to fill.
std::vector<qd_back_art>& qd_back_art_labels() {
    static std::vector<qd_back_art> labels;
    return labels;
}

std::string qd_back_diagram_id(std::string_view model, std::string_view title) {
    if (model == "15c" && title == "HP 15c CE") return "15c-ce";
    if (model == "16c" && title == "HP 16c CE") return "16c-ce";
    return std::string(model);
}

bool qd_back_diagram_available(std::string_view id) { return is_hp41_chart(id) || art_of(id); }

// A tall id stays tall even when portrait is false, and the HP-41 charts, which have no tall
// artwork, come back unchanged.
std::string qd_back_diagram_orient(std::string_view id, bool portrait) {
    std::string tall(id);
    tall += portrait_suffix;
    return portrait && !is_portrait(id) && art_of(tall) ? tall : std::string(id);
}

// False for an id that is tall already, as turning it changes nothing.
bool qd_back_diagram_reflowable(std::string_view id) {
    return qd_back_diagram_orient(id, true) != id;
}

std::optional<qd_back_size> qd_back_diagram_size(std::string_view id) {
    const auto chart = chart_of(id, art_of(id));
    if (!chart) return std::nullopt;
    return qd_back_size{chart->width, chart->height};
}

std::optional<Picture> qd_back_diagram_render_view(std::string_view id, double x, double y,
                                                   int width, int height, double scale) {
    // Written as a negated range so that a scale that is not a number fails as well.
    if (!(scale >= 1.0 / 64 && scale <= 16) || width < 1 || height < 1 || width > largest_side ||
        height > largest_side)
        return std::nullopt;
    const qd_back_art* art = art_of(id);
    auto chart = chart_of(id, art);
    if (!chart) return std::nullopt;
    // Stops the view where it just misses the label, which also bounds the value before it becomes
    // an int. A width of 2400 at scale 2 with a view of 800 allows -800 to 4800.
    const auto place = [&](double at, int view, int whole) {
        return static_cast<int>(std::clamp<double>(at, -view, std::ceil(whole * scale)));
    };
    const int left = place(x, width, chart->width), top = place(y, height, chart->height);
    for (qd_raster_item& item : chart->items) {
        scale_item(item, scale);
        if (item.weight == QD_WEIGHT_BOLD) item.font = qd_bold_font_for(item.text);
    }

    const FontRef regular = qd_card_font_heros();
    Picture picture(width, height);
    if (!qd_raster_paint(Canvas(picture, left, top), {regular}, chart->items, chart->background))
        return std::nullopt;
    // A failure may come after some shapes are filled, so the whole picture is dropped. The HP-41
    // charts have no artwork and skip this.
    if (art && !fill_art(id, *art, picture, left, top, scale)) return std::nullopt;
    return picture;
}

std::optional<Picture> qd_back_diagram_render(std::string_view id) {
    const auto size = qd_back_diagram_size(id);
    if (!size) return std::nullopt;
    return qd_back_diagram_render_view(id, 0, 0, size->width, size->height, 1);
}
