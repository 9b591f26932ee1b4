/*
 * Turns lines of the paper into an array of ink, a share from 0 to 1 for each pixel, and then into
 * a picture or a band of bytes. Each character's outline is drawn once, large, and kept as a table
 * of running sums, from which it can be drawn at any scale without gaps or jumps in its weight.
 * Dots go through the same tables, so both kinds of line share one path. The three public drawing
 * functions differ in their scale, their place on the roll and their colours.
 */
#include "paper_font.h"

#include <QFile>
#include <QFontDatabase>
#include <QHash>
#include <QPainter>
#include <QPainterPath>
#include <bit>
#include <cmath>
#include <numeric>

#include "bridge/qdq.h"
#include "settings.h"

#ifdef QDQ_PAPER_FONT
// Outside the namespace, because Q_INIT_RESOURCE declares a function that has to be found in the
// global one.
static void registerFont() { Q_INIT_RESOURCE(paper_font); }
#else
static void registerFont() {}
#endif

namespace qdq {
namespace {

constexpr int columns = 168, cellColumns = 5;
constexpr int lineRows = 10, blankRows = 2, dotRows = 8;  // a line's blank rows are above its dots
// The font's design, in its units.
constexpr double unitsPerEm = 1024, dotWidth = 107, dotHeight = 86, firstDot = 53, belowDots = 37;

const QString& fontFamily() {
    // Runs once. An empty name is kept as well, so a font that failed to load is not tried again.
    static const QString family = [] {
        registerFont();
        QFile file(":/hpprinter/HPprinter.ttf");
        if (!file.open(QFile::ReadOnly)) return QString();
        // A font that Qt refuses gives a negative number, which ends as an empty name like a
        // missing file.
        const int font = QFontDatabase::addApplicationFontFromData(file.readAll());
        return font < 0 ? QString() : QFontDatabase::applicationFontFamilies(font).value(0);
    }();
    return family;
}

// The part of the paper that is drawn.
struct Geometry {
    QSize size;                    // of the picture
    double columnPitch, rowPitch;  // pixels a dot
    double top;                    // the paper's row of dots at the picture's upper edge
};

// Dots or strokes, ready to be drawn at any size and place: it knows how much ink lies to the left
// of and above every point, and so the ink in any rectangle.
class Shape {
public:
    // The ink of each of the shape's small squares, of which `fineness` make a dot's side.
    template <typename Ink>
    Shape(int dots, int squaresPerDot, Ink ink)
        : width(dots * squaresPerDot),
          height(dotRows * squaresPerDot),
          fineness(squaresPerDot),
          sums(size_t(width + 1) * (height + 1)) {
        // The table has one more row and column than there are squares, all zero, so that sums at
        // the upper and left edges need no special case. The entry at (x + 1, y + 1) holds the ink
        // of all squares from the corner through (x, y).
        for (int y = 0; y < height; ++y) {
            float row = 0;
            for (int x = 0; x < width; ++x) {
                row += ink(x, y);
                sums[size_t(y + 1) * (width + 1) + x + 1] =
                    sums[size_t(y) * (width + 1) + x + 1] + row;
            }
        }
    }

    // In squares of dots, from a point in dots.
    float inkUpTo(double x, double y) const {
        // Points outside count as the nearest edge: no ink before the shape, all of it after. The
        // square's index stops one short of the end, so that the entries to its right and below
        // exist; at the far edge the fraction is then 1. Between entries the sum grows evenly:
        // with one square a dot, x = 2.5 gives left = 2 and u = 0.5, half of the third column.
        const double across = std::clamp<double>(x * fineness, 0, width);
        const double down = std::clamp<double>(y * fineness, 0, height);
        const int left = std::min(int(across), width - 1), above = std::min(int(down), height - 1);
        const float* corner = sums.data() + size_t(above) * (width + 1) + left;
        const float* below = corner + width + 1;
        const float u = float(across - left), v = float(down - above);
        const float upper = corner[0] + (corner[1] - corner[0]) * u;
        const float lower = below[0] + (below[1] - below[0]) * u;
        return (upper + (lower - upper) * v) / float(fineness * fineness);
    }
    int dots() const { return width / fineness; }

private:
    int width, height, fineness;
    std::vector<float> sums;
};

Shape shapeOfDots(const uint8_t* dots, int count) {
    // Bit 0 is the topmost dot: a column of 0x05 has ink in rows 0 and 2.
    return Shape(count, 1, [dots](int x, int y) { return float(dots[x] >> y & 1); });
}

// Each character is drawn on first use and then kept. Use the result before the next call, as
// drawLine does, since a new entry may move the others.
const Shape& shapeOf(char32_t character) {
    static QHash<char32_t, Shape> known;
    if (const auto found = known.constFind(character); found != known.constEnd()) return *found;

    constexpr int fineness = 8;
    QFont font(fontFamily());
    font.setHintingPreference(QFont::PreferNoHinting);
    // With as many pixels as the em has units, the outline comes out in the units of the design
    // constants.
    font.setPixelSize(int(unitsPerEm));
    QPainterPath outline;
    outline.setFillRule(Qt::WindingFill);  // strokes overlap
    outline.addText(0, 0, font, QString::fromUcs4(&character, 1));

    QImage drawn(cellColumns * fineness, dotRows * fineness, QImage::Format_Grayscale8);
    drawn.fill(Qt::black);
    QPainter painter(&drawn);
    painter.setRenderHint(QPainter::Antialiasing);
    // Makes a dot of 107 by 86 units 8 by 8 pixels, so the cell of 5 by 8 dots fills the 40 by 64
    // picture. The shift is then in font units: 0.5 to the right and 6.5 * 86 + 37 = 596 down to
    // the baseline.
    painter.scale(fineness / dotWidth, fineness / dotHeight);
    // The lowest dot of a letter is the seventh of the eight.
    painter.translate(dotWidth / 2 - firstDot, (dotRows - 1.5) * dotHeight + belowDots);
    painter.fillPath(outline, Qt::white);
    painter.end();
    return *known.insert(character, Shape(cellColumns, fineness, [&](int x, int y) {
                             return drawn.constScanLine(y)[x] / 255.0F;
                         }));
}

// Thin strokes look pale in small pictures: they get as much ink as the dots would have.
void darken(std::vector<float>& ink, double wanted) {
    const auto total = [&](float gain) {
        return std::accumulate(ink.begin(), ink.end(), 0.0F, [gain](float sum, float value) {
            return sum + std::min(1.0F, value * gain);
        });
    };
    if (const float sum = total(1); sum <= 0 || sum >= wanted) return;
    constexpr float strongest = 8;
    float low = 1, high = strongest;
    // Twelve halvings narrow the range from 7 to about 0.002. If even the strongest gain is too
    // weak, low ends just below 8.
    for (int step = 0; step < 12; ++step) {
        const float middle = (low + high) / 2;
        (total(middle) < wanted ? low : high) = middle;
    }
    for (float& value : ink) value = std::min(1.0F, value * low);
}

class Drawing {
public:
    explicit Drawing(const Geometry& part)
        : part(part), ink(size_t(part.size.width()) * part.size.height()) {}

    // `dots`: what the shape stands for, in dots; 0 to draw it as it is.
    void draw(const Shape& shape, int column, double row, int dots = 0) {
        // The box takes in every pixel that the shape touches, even in part. With 2.5 pixels a
        // dot, column 5 begins at x = 12.5 and five dots end at 25: left is 12, width 13, and the
        // first pixel is half covered.
        const double x = column * part.columnPitch, y = (row - part.top) * part.rowPitch;
        const int left = int(std::floor(x)), top = int(std::floor(y));
        const int width = int(std::ceil(x + shape.dots() * part.columnPitch)) - left;
        const int height = int(std::ceil(y + dotRows * part.rowPitch)) - top;

        // The ink above each pixel's lower edge less that above its upper edge, and so sideways.
        const float area = float(part.columnPitch * part.rowPitch);
        pixels.assign(size_t(width) * height, 0);
        above.assign(size_t(width) + 1, 0);
        // `above` keeps the sums along the last row's lower edge, and `before` the strip left of
        // this pixel. Both may start at zero, because the box begins at or before the shape's own
        // edge. The area turns square dots into a share of the pixel.
        for (int v = 0; v < height; ++v) {
            float before = 0;
            for (int u = 1; u <= width; ++u) {
                const float sum = shape.inkUpTo((left + u - x) / part.columnPitch,
                                                (top + v + 1 - y) / part.rowPitch);
                const float row = sum - above[u];
                above[u] = sum;
                pixels[size_t(v) * width + u - 1] = (row - before) * area;
                before = row;
            }
        }
        // At 2 pixels a dot, 10 dots are to give the ink of 40 full pixels. This comes before the
        // clipping, so a letter cut by the picture's edge is as dark as a whole one.
        if (dots) darken(pixels, dots * double(area));

        const QRect seen = QRect(left, top, width, height) & QRect(QPoint(0, 0), part.size);
        for (int v = seen.top(); v <= seen.bottom(); ++v)
            for (int u = seen.left(); u <= seen.right(); ++u) {
                float& pixel = ink[size_t(v) * part.size.width() + u];
                // Neighbouring shapes can share a pixel, so ink adds up, but never past full.
                pixel = std::min(1.0F, pixel + pixels[size_t(v - top) * width + u - left]);
            }
    }

    const Geometry part;
    std::vector<float> ink;  // of each pixel, from 0 to 1

private:
    std::vector<float> pixels, above;
};

void drawLine(Drawing& drawing, qdq_app* app, int line, const uint8_t* dots, bool withDots) {
    const double top = (line + 1) * lineRows + blankRows;
    // Without cells the line is no text and is drawn as dots right across. Within a text line, a
    // cell whose character is 0 keeps its dots too.
    const auto cells = qdq_paper_cells(app, line);
    if (!cells) {
        if (withDots) drawing.draw(shapeOfDots(dots, columns), 0, top);
        return;
    }
    for (const qdq_paper_cell& cell : *cells) {
        const uint8_t* own = dots + cell.column;
        if (cell.character == ' ') continue;
        if (cell.character) {
            const int count = std::accumulate(
                own, own + cellColumns, 0,
                [](int sum, uint8_t column) { return sum + std::popcount(column); });
            drawing.draw(shapeOf(cell.character), cell.column, top, count);
        } else if (withDots) {
            drawing.draw(shapeOfDots(own, cellColumns), cell.column, top);
        }
    }
}

// Nothing when there is nothing to draw, or no font.
std::vector<float> inkOf(qdq_app* app, const Geometry& part, bool withDots) {
    if (!app || part.size.isEmpty() || !paperFontAvailable()) return {};
    Drawing drawing(part);
    const uint8_t* tape = qdq_paper_tape(app);
    // Line n takes up rows (n + 1) * 10 to (n + 2) * 10. From row 25 on, the first in view is 25 /
    // 10 - 1 = 1, with rows 20 to 30. The end may be a line too far, which clipping drops.
    const int first = std::max(int(part.top / lineRows) - 1, 0);
    const int end = int(std::ceil((part.top + part.size.height() / part.rowPitch) / lineRows));
    for (int line = first; line < std::min(end, qdq_paper_lines(app)); ++line)
        drawLine(drawing, app, line, tape + ptrdiff_t(line) * columns, withDots);
    // A member is not moved by itself on return; without this the whole array would be copied.
    return std::move(drawing.ink);
}

// Empty ink gives blank paper, so callers need not treat a missing calculator or font apart.
QImage onPaper(const std::vector<float>& ink, QSize size, QColor paper, QColor full) {
    QImage picture(size, QImage::Format_ARGB32);
    picture.fill(paper);
    const auto mixed = [](int from, int to, float share) {
        return int(float(from) + float(to - from) * share + 0.5F);
    };
    // Rows of 32-bit pixels have no padding, so the picture can be walked as one run, in step with
    // the ink.
    auto* pixels = reinterpret_cast<QRgb*>(picture.bits());
    for (size_t i = 0; i < ink.size(); ++i)
        if (ink[i] > 0)
            pixels[i] = qRgb(mixed(paper.red(), full.red(), ink[i]),
                             mixed(paper.green(), full.green(), ink[i]),
                             mixed(paper.blue(), full.blue(), ink[i]));
    return picture;
}

constexpr QColor blueInk(0, 32, 160);

}  // namespace

bool paperFontAvailable() { return !fontFamily().isEmpty(); }

bool paperFontDrawn(const qdq_app* app) {
    return paperFontAvailable() &&
           qdq_paper_font_draw(app, setting::paperFont.get(), setting::paperFont41.get());
}

QImage paperFontPicture(qdq_app* app, QSize size, int top, bool blue) {
    // Dots are square here, and `top` goes from pixels to rows: a width of 336 makes 2 pixels a
    // dot, and top = 100 is row 50.
    const double pitch = size.width() / double(columns);
    return onPaper(inkOf(app, {size, pitch, pitch, top / pitch}, true), size, Qt::white,
                   blue ? blueInk : QColor(Qt::black));
}

QImage paperFontFacePaper(qdq_app* app, QSize size, int rows, double first, bool blue) {
    // Height and width have pitches of their own, so dots need not be square. No rows at all would
    // divide by zero; they give blank paper below.
    const Geometry part{size, size.width() / double(columns),
                        size.height() / double(std::max(rows, 1)), first};
    return onPaper(rows > 0 ? inkOf(app, part, true) : std::vector<float>(), size,
                   QColor(255, 255, 248), blue ? blueInk : QColor(32, 32, 32));
}

// `ink` must have room for 168 * scale by 10 * lines * scale bytes: 336 * 60 = 20160 for three
// lines at scale 2. False means that nothing was written; a band without characters is still true,
// and all zero.
bool paperFontBand(qdq_app* app, unsigned firstLine, int lines, int scale, uint8_t* ink) {
    const Geometry part{QSize(columns, lineRows * lines) * scale, double(scale), double(scale),
                        (firstLine + 1.0) * lineRows};
    const std::vector<float> drawn = inkOf(app, part, false);
    std::transform(drawn.begin(), drawn.end(), ink,
                   [](float value) { return uint8_t(value * 255 + 0.5F); });
    return !drawn.empty();
}

}  // namespace qdq
