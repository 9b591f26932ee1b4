/*
 * Animates printed lines on their way out of a slot and scales their dots to the face. One number,
 * behind_, drives it all: line_arrived raises it, advance lowers it, and written and fed read from
 * its fraction how far the current line has come. view turns that into a range of dot rows,
 * ink_of_paper renders lines into a finer coverage map, and paint averages the map for each pixel.
 * Map and view count rows from the same origin, one line's height above the first line, so the two
 * must change together.
 */
#include "display/face_paper.h"

#include <algorithm>
#include <cmath>

#include "display/pixel_boxes.h"

namespace {

constexpr uint32_t paper_colour = 0xFFFFFFF8;
constexpr double lines_a_second = 4;
constexpr double writing = 0.7;  // of the time of a line; then the paper moves

// The ink of one line at a point, from its dots.
bool dot(const paper_line& line, int column, int row) {
    // Rows 0 and 1 are the space between lines; bit 0 of a column is row 2.
    return row >= 2 && line[static_cast<size_t>(column)] >> (row - 2) & 1;
}

void draw_dots(paper_ink& ink, const paper_line& line, int top, int first_column, int end_column) {
    const int width = paper_columns * ink.scale;
    for (int row = 2; row < paper_line_rows; ++row)
        for (int column = first_column; column < end_column; ++column)
            if (dot(line, column, row))
                for (int y = 0; y < ink.scale; ++y)
                    std::fill_n(ink.coverage.begin() + ((top + row) * ink.scale + y) * width +
                                    column * ink.scale,
                                ink.scale, uint8_t{255});
}

// What a picture's pixel takes from a row of finer ones: their indexes and shares.
struct span {
    int first, end;
    double first_share, last_share;
};
// From 1.5 to 3.25 gives indexes 1 to 3 with the shares 0.5, 1 and 0.25, which add up to the
// length of 1.75.
span span_of(double from, double to, int limit) {
    const int first = static_cast<int>(std::floor(from)),
              last = static_cast<int>(std::ceil(to)) - 1;
    span s{first, last + 1, first + 1 - from, to - last};
    if (first == last) s.first_share = s.last_share = to - from;
    // Cut at both ends of the row. A span that lies wholly outside ends up with first at or beyond
    // end, so loops over it do nothing and the paper stays blank there.
    if (s.first < 0) s = {0, s.end, 1, s.last_share};
    if (s.end > limit) s = {s.first, limit, s.first_share, 1};
    return s;
}
double share(const span& s, int index) {
    return index == s.first ? s.first_share : index == s.end - 1 ? s.last_share : 1;
}

}  // namespace

paper_ink ink_of_paper(const Paper& paper, const PrinterCharacters& characters, int first_line,
                       int lines, const paper_band& band, int scale) {
    first_line = std::clamp(first_line, 0, paper.count());
    lines = std::clamp(lines, 0, paper.count() - first_line);
    paper_ink ink{scale, (first_line + 1) * paper_line_rows, lines * paper_line_rows, {}};
    if (!lines) return ink;
    ink.coverage.resize(static_cast<size_t>(ink.rows) * static_cast<size_t>(scale * scale) *
                        paper_columns);
    const bool drawn =
        band && band(static_cast<unsigned>(first_line), lines, scale, ink.coverage.data());
    // A band that gave up may have left some ink behind; the dots need an empty map.
    if (band && !drawn) std::fill(ink.coverage.begin(), ink.coverage.end(), uint8_t{0});
    for (int n = 0; n < lines; ++n) {
        const paper_line& line = paper.lines()[static_cast<size_t>(first_line + n)];
        // Without cells the whole line is drawn as dots: either the band did not draw, or the line
        // does not divide into characters. With cells, only those that the band left empty are
        // filled in, five columns each.
        const auto cells = drawn ? characters.cells(line) : std::nullopt;
        if (!cells) draw_dots(ink, line, n * paper_line_rows, 0, paper_columns);
        if (cells)
            for (const paper_cell& cell : *cells)
                if (!cell.character)
                    draw_dots(ink, line, n * paper_line_rows, cell.column, cell.column + 5);
    }
    return ink;
}

void FacePaper::line_arrived() {
    // What the slot could not show anyway need not be waited for.
    constexpr double most = 12;
    if (art_) behind_ = std::min(behind_ + 1, most);
}

// The speed grows with the backlog: 3 lines behind it is 12 lines a second, and from one line down
// it stays at 4, so the last line takes a quarter of a second.
bool FacePaper::advance(double seconds) {
    if (behind_ <= 0) return false;
    // A long listing does not lag behind more and more.
    behind_ = std::max(behind_ - seconds * lines_a_second * std::max(behind_, 1.0), 0.0);
    return true;
}

// The fraction of behind_ runs down while a line is printed: at 2.65 the progress is 0.35, and
// half of the line is written.
double FacePaper::written() const {
    if (behind_ <= 0) return 1;
    const double progress = std::ceil(behind_) - behind_;
    return std::min(progress / writing, 1.0);
}

// Without a printhead the paper moves during the whole line. With one it waits until the writing
// is done: at a progress of 0.85 it has moved by half a line.
double FacePaper::fed() const {
    const double progress = std::ceil(behind_) - behind_;
    if (!art_ || !art_->printhead) return progress;
    return std::max((progress - writing) / (1 - writing), 0.0);
}

std::optional<FacePaper::View> FacePaper::view(const Paper& paper) const {
    constexpr int most_rows = 4096;
    if (!art_ || art_->slot.empty()) return std::nullopt;
    // Counts the line in progress by the part that has been fed: 10 lines with behind_ at 2.15 and
    // a printhead give 10 - 3 + 0.5 = 7.5.
    const double lines_out = paper.count() - std::ceil(behind_) + fed();
    if (art_->after_print && lines_out <= 0) return std::nullopt;
    const double total = (std::max(lines_out, 0.0) + 1) * paper_line_rows;
    View view{art_->slot, 0, 0};
    view.rows = static_cast<int>(
        std::lround(static_cast<double>(view.slot.h) * paper_columns / view.slot.w));
    // Such a sheet grows with what is printed and is no longer than that; otherwise blank paper
    // fills the slot from the start.
    if (art_->after_print) view.rows = std::min(view.rows, static_cast<int>(std::ceil(total)));
    if (view.rows < 1 || view.rows > most_rows) return std::nullopt;
    // Negative while the paper is shorter than the slot; span_of leaves those rows blank.
    view.first = total - view.rows;
    return view;
}

qd_rect FacePaper::area() const {
    if (!art_) return {};
    return art_->printhead ? around(art_->slot, art_->printhead->place.sweep) : art_->slot;
}

int FacePaper::pixels_a_dot() const {
    return art_ ? (art_->slot.w + paper_columns - 1) / paper_columns : 1;
}

void FacePaper::paint(const Paper& paper, const paper_ink& ink, uint32_t colour,
                      const Canvas& picture, const qd_rect& part) const {
    if (!art_) return;
    // The head goes first, so that the sheet covers it where the two overlap.
    if (art_->printhead) paint_head(paper, colour, picture, part);
    const auto shown = view(paper);
    if (!shown) return;
    const qd_rect& slot = shown->slot;
    const double pitch = static_cast<double>(slot.w) / paper_columns;
    const int height = std::min(static_cast<int>(std::lround(shown->rows * pitch)), slot.h);
    // Stands on the slot's lower edge, so that a short sheet grows upwards.
    const qd_rect sheet{slot.x, slot.bottom() - height, slot.w, height};
    const qd_rect box = overlap(overlap(sheet, part), {0, 0, picture.width, picture.height});
    const double fine_x = static_cast<double>(paper_columns * ink.scale) / slot.w;
    const double fine_y = static_cast<double>(shown->rows * ink.scale) / height;
    // From the view's rows to pixels of the ink map, which may begin further down the roll.
    const double first = (shown->first - ink.first_row) * ink.scale;
    const int width = paper_columns * ink.scale, rows = ink.rows * ink.scale;
    for (int y = box.y; y < box.bottom(); ++y) {
        uint32_t* pixels = picture.row(y);
        const double at = first + (y - sheet.y) * fine_y;
        const span down = span_of(at, at + fine_y, rows);
        for (int x = box.x; x < box.right(); ++x) {
            const span across = span_of((x - sheet.x) * fine_x, (x - sheet.x + 1) * fine_x, width);
            double sum = 0;
            for (int v = down.first; v < down.end; ++v) {
                const uint8_t* row = ink.coverage.data() + static_cast<ptrdiff_t>(v) * width;
                double line = 0;
                for (int u = across.first; u < across.end; ++u) line += row[u] * share(across, u);
                sum += line * share(down, v);
            }
            // The sum divided by the area that the pixel covers is its mean coverage, 0 to 255.
            const double alpha = std::min(sum / (fine_x * fine_y), 255.0);
            pixels[x] = inked(paper_colour, colour, static_cast<uint32_t>(alpha + 0.5));
        }
    }
}

void FacePaper::paint_head(const Paper& paper, uint32_t colour, const Canvas& picture,
                           const qd_rect& part) const {
    const qd_printhead_art& art = *art_->printhead;
    const qd_layout_printhead& place = art.place;
    const qd_rect whole{0, 0, picture.width, picture.height};
    const qd_rect sweep = overlap(overlap(place.sweep, part), whole);
    // Puts the bare picture back over the sweep, which wipes out the head and the ink of the
    // previous frame.
    for (int y = sweep.y; y < sweep.bottom(); ++y)
        std::copy_n(art.bare.pixels.data() + ptrdiff_t{y - place.sweep.y} * art.bare.width +
                        (sweep.x - place.sweep.x),
                    sweep.w, picture.row(y) + sweep.x);

    // The line under the head, and then on its way up.
    const int pending = static_cast<int>(std::ceil(behind_));
    // The oldest line that is not out yet: with 10 lines and behind_ at 2.3 it is index 7. The
    // second test guards the index, as behind_ can outlast a paper that has become shorter.
    if (pending > 0 && pending <= paper.count()) {
        const paper_line& line = paper.lines()[static_cast<size_t>(paper.count() - pending)];
        const double pitch = place.dot_pitch;
        // The line's lower edge is at ink_bottom while it is written, and one line higher once it
        // is fed.
        const double top = place.ink_bottom - (1 + fed()) * paper_line_rows * pitch;
        const int last = static_cast<int>(written() * paper_columns);
        // Begins below the slot, since the sheet itself shows the part of the line that has
        // reached it.
        for (int y = std::max(sweep.y, art_->slot.bottom()); y < sweep.bottom(); ++y) {
            const int row = static_cast<int>(std::floor((y + 0.5 - top) / pitch));
            if (row < 0 || row >= paper_line_rows) continue;
            for (int x = sweep.x; x < sweep.right(); ++x) {
                const int column = static_cast<int>(std::floor((x + 0.5 - place.anchor_x) / pitch));
                if (column >= 0 && column < last && dot(line, column, row))
                    picture.row(y)[x] = inked(picture.row(y)[x], colour, 255);
            }
        }
    }

    // The head moves out with the writing and returns while the paper is fed; at rest it is at its
    // starting place.
    const double at = behind_ <= 0 ? 0 : fed() > 0 ? 1 - fed() : written();
    const int moved = static_cast<int>(std::lround(at * place.travel));
    const qd_rect head{place.rect.x + moved, place.rect.y, place.rect.w, place.rect.h};
    const qd_rect box = overlap(overlap(head, part), whole);
    for (int y = box.y; y < box.bottom(); ++y)
        for (int x = box.x; x < box.right(); ++x) {
            const uint32_t pixel =
                art.head.pixels[static_cast<size_t>(y - head.y) * static_cast<size_t>(head.w) +
                                static_cast<size_t>(x - head.x)];
            if (pixel >> 24) picture.row(y)[x] = inked(picture.row(y)[x], pixel, pixel >> 24);
        }
}
