/*
 * Holds the printer's roll and keeps its picture on the face up to date. Printing, passing time
 * and changed settings only mark the paper for repainting; paper_changed then takes up a new
 * layout, draws the ink and reports the area, and paper_paint puts it into the live picture. Paint
 * therefore relies on the ink that paper_changed left. The roll can also be saved and loaded, and
 * the paper key and mode switch are passed to the printer chip.
 */
#include "core/paper.h"

#include <unistd.h>

#include <cerrno>
#include <cmath>

#include "base/atomic_file.h"
#include "base/files.h"
#include "core/app.h"
#include "display/pixel_boxes.h"
#include "engine/chip.h"

namespace {

constexpr uint32_t face_black = 0xFF202020;

// For a roll whose contents were exchanged as a whole; a single new line goes through line_arrived
// instead.
void paper_replaced(qdq_app& app) {
    app.paper.on_face.reset();
    app.paper.repaint = true;
}

std::optional<qd_paper_art> art_of(const qdq_app& app) {
    const auto& shown = app.view.shown;
    // A face decides alone: the skin's own slot is used only where there is no face.
    if (shown.face) return qd_face_prepare_printer(*shown.face, shown.build.layout);
    const auto& slot = app.skin.kml.paper;
    if (!slot) return std::nullopt;
    return qd_paper_art{{slot->x, slot->y, slot->width, slot->height},
                        app.skin.kml.paper_after_print,
                        std::nullopt};
}

// Only what the slot can show is drawn, and again only when that changes.
void update_ink(qdq_app& app) {
    auto& paper = app.paper;
    const auto view = paper.on_face.view(paper.roll);
    if (!view) return;
    const int first = std::max(static_cast<int>(view->first) / paper_line_rows - 1, 0);
    const PrinterPaper::InkKey key{qd_paper_revision(app), first, view->rows / paper_line_rows + 3};
    if (key == paper.ink_key) return;
    // Font characters get two ink pixels for each face pixel of a dot, up to 8: 3 gives 6, and 5
    // gives 8. Neither the scale nor the band is in the key, so whoever changes them must reset
    // ink_key.
    const int scale = paper.band ? std::min(2 * paper.on_face.pixels_a_dot(), 8) : 1;
    paper.ink =
        ink_of_paper(paper.roll, qd_paper_characters(app), first, key.lines, paper.band, scale);
    paper.ink_key = key;
}

}  // namespace

void qd_line_printed(qdq_app& app, const printed_line& line) {
    if (!app.paper.roll.print(line.columns)) return;
    app.paper.on_face.line_arrived();
    app.paper.repaint = true;
}

void qd_paper_advance(qdq_app& app, double seconds) {
    if (app.paper.on_face.advance(seconds)) app.paper.repaint = true;
}

void qd_paper_clear(qdq_app& app) {
    app.paper.roll.clear();
    paper_replaced(app);
}

bool qd_paper_file(qdq_app& app, const std::string& path, bool save) {
    // One byte for each column of the longest roll.
    constexpr size_t most_bytes = size_t{paper_columns} * paper_most_lines;
    if (path.empty()) return false;
    if (save) {
        if (app.paper.roll.count())
            return qd_write_file_atomic(path, paper_bytes(app.paper.roll), true);
        // An old file left behind would bring the cleared paper back at the next load. That there
        // was none to remove is a success, too.
        return unlink(path.c_str()) == 0 || errno == ENOENT;
    }
    // Only a file that does not exist counts as no change; for other errors the read below
    // decides.
    if (access(path.c_str(), F_OK) != 0 && errno == ENOENT) return true;
    const auto bytes = read_whole(path, most_bytes);
    if (!bytes || !paper_from_bytes(app.paper.roll, *bytes)) return false;
    paper_replaced(app);
    return true;
}

bool qd_paper_save(const qdq_app& app, const std::string& path) {
    const std::string bitmap = paper_pbm(app.paper.roll);
    return !bitmap.empty() && qd_write_file_atomic(path, bitmap);
}

bool qd_paper_save_png(const qdq_app& app, const std::string& path, bool blue) {
    const std::string picture = paper_png(app.paper.roll, blue ? paper_blue : paper_black);
    return !picture.empty() && qd_write_file_atomic(path, picture);
}

unsigned qd_paper_revision(const qdq_app& app) {
    // Restarts count because the characters are read from the machine, so the same lines may need
    // drawing again after it changes.
    return app.paper.roll.revision() + app.machine.restarts;
}

const PrinterCharacters& qd_paper_characters(qdq_app& app) {
    // characters_of starts at ~0u, so the first call at restart 0 already reads them. The
    // reference stays with the app, and its contents change after a restart.
    if (app.paper.characters_of != app.machine.restarts) {
        app.paper.characters = PrinterCharacters(*app.machine.sim);
        app.paper.characters_of = app.machine.restarts;
    }
    return app.paper.characters;
}

void qd_set_paper_blue(qdq_app& app, bool blue) {
    // A repaint that is already due must not be lost, hence the |=. The colour is applied when
    // painting, so the ink stays valid.
    app.paper.repaint |= app.paper.blue != blue;
    app.paper.blue = blue;
}

void qd_set_paper_band(qdq_app& app, paper_band band) {
    if (!band && !app.paper.band) return;
    app.paper.band = std::move(band);
    // An empty key has first_line -1, which no drawn range has, so the ink is drawn again.
    app.paper.ink_key = {};
    app.paper.repaint = true;
}

void qd_paper_key(qdq_app& app, bool pressed) {
    if (chip* printer = app.peripherals.printer)
        sim_event(*app.machine.sim, *printer, event_paper_key, pressed);
}

int qd_printer_mode(qdq_app& app, int mode) {
    chip* printer = app.peripherals.printer;
    // The capability must imply a printer, as the pointer is used below without a check of its
    // own.
    if (mode < -1 || mode > 2 || !(qd_capabilities(app) & capability::printer_mode)) return -1;
    if (mode >= 0) sim_event(*app.machine.sim, *printer, event_printer_mode, uint32_t(mode));
    const auto status = sim_register(*printer, "status");
    if (!status) return -1;
    // Read back from the chip even after a change. Bit 15 goes first: 0x8000 gives 1, 0x4000 gives
    // 2, both give 1 and neither gives 0.
    return *status >> 15 & 1 ? 1 : *status >> 14 & 1 ? 2 : 0;
}

bool on_printed_paper(const qdq_app& app, int x, int y) {
    const auto view = app.paper.on_face.view(app.paper.roll);
    return view && app.paper.roll.count() && !overlap(view->slot, {x, y, 1, 1}).empty();
}

std::vector<qd_rect> paper_changed(qdq_app& app) {
    auto& paper = app.paper;
    // The new art must be in place before update_ink, which asks on_face what is in view and how
    // large a dot is.
    if (const int serial = app.view.shown.layout_serial; paper.layout_serial != serial) {
        paper.layout_serial = serial;
        paper.on_face.set_art(art_of(app));
        paper.ink_key = {};
        paper.repaint = true;
    }
    // Reading the flag clears it, so a change is reported once.
    if (!std::exchange(paper.repaint, false)) return {};
    update_ink(app);
    return {paper.on_face.area()};
}

void paper_paint(qdq_app& app, const qd_rect& part) {
    const auto& paper = app.paper;
    if (overlap(paper.on_face.area(), part).empty()) return;
    paper.on_face.paint(paper.roll, paper.ink, paper.blue ? paper_blue : face_black,
                        app.view.shown.live_pixels, part);
}
