// The printer's paper drawn with a font in place of dots. The characters stand where their dots
// would; lines that are no text keep them.
#pragma once

#include <QImage>

struct qdq_app;

namespace qdq {

bool paperFontAvailable();  // the build may have left it out
// Whether this calculator's paper shows it, as the user has chosen.
bool paperFontDrawn(const qdq_app* app);

// A part of the paper as a printer shows it, in ink on white: `top` pixels from the roll's start.
QImage paperFontPicture(qdq_app* app, QSize size, int top, bool blue);
// The paper on the calculator's face: so many rows of dots, from `first` on.
QImage paperFontFacePaper(qdq_app* app, QSize size, int rows, double first, bool blue);
// For qdq_paper_font_use: whole lines, characters only.
bool paperFontBand(qdq_app* app, unsigned firstLine, int lines, int scale, uint8_t* ink);

}  // namespace qdq
