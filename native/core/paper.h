// The paper of the calculator's printer: what was printed, and how it shows on the face.
#pragma once

#include <string>
#include <vector>

#include "display/face_paper.h"

struct qdq_app;

struct PrinterPaper {
    Paper roll;
    FacePaper on_face;
    bool blue = false;  // as it prints
    paper_band band;    // draws characters with a font; none: dots

    // What the live picture shows of it.
    int layout_serial = 0;
    bool repaint = false;
    paper_ink ink;
    struct InkKey {
        unsigned revision = 0;
        int first_line = -1, lines = 0;
        bool operator==(const InkKey&) const = default;
    } ink_key;

    // Characters of the machine that was there at its restart number `characters_of`.
    PrinterCharacters characters;
    unsigned characters_of = ~0u;
};

void qd_line_printed(qdq_app&, const printed_line&);
// Time passes for paper that is on its way out.
void qd_paper_advance(qdq_app&, double seconds);

void qd_paper_clear(qdq_app&);
// The lines as they are, without a header. Saving empty paper removes the file, and a file that is
// not there loads as no change. False when a file cannot be written, or holds no paper.
bool qd_paper_file(qdq_app&, const std::string& path, bool save);
bool qd_paper_save(const qdq_app&, const std::string& path);  // as a portable bitmap
bool qd_paper_save_png(const qdq_app&, const std::string& path, bool blue);

unsigned qd_paper_revision(const qdq_app&);  // also changes with the machine
const PrinterCharacters& qd_paper_characters(qdq_app&);

void qd_set_paper_blue(qdq_app&, bool blue);
void qd_set_paper_band(qdq_app&, paper_band band);

// The key beside the paper that advances it.
void qd_paper_key(qdq_app&, bool pressed);

// The mode switch of an HP-41's printer: 0 manual, 1 trace, 2 normal. -1 only asks, and is the
// answer when there is no such printer.
int qd_printer_mode(qdq_app&, int mode);

bool on_printed_paper(const qdq_app&, int x, int y);

// As a layer of the live picture.
std::vector<qd_rect> paper_changed(qdq_app&);
void paper_paint(qdq_app&, const qd_rect& part);
