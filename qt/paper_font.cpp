#include "paper_font.h"

#include <QFile>
#include <QFontDatabase>
#include <QPainter>
#include <bit>
#include <cmath>
#include <numeric>

#include "bridge/qdq.h"

#ifdef QDQ_PAPER_FONT
static void registerFont() { Q_INIT_RESOURCE(paper_font); }
#else
static void registerFont() {}
#endif

namespace qdq {
namespace {

constexpr int columns = 168, cellColumns = 5;
constexpr int lineRows = 10, blankRows = 2;  // of a line, the blank ones above its dots
// The font's design, in its units.
constexpr double unitsPerEm = 1024, dotWidth = 107, dotHeight = 86, firstDot = 53, belowDots = 37;

// The part of the paper that is drawn.
struct Geometry {
    QSize size;  // of the picture
    double columnPitch, rowPitch;  // pixels a dot
    double top;                    // the paper's row of dots at the picture's upper edge
};

struct Line {
    double top;  // in rows of dots from the picture's upper edge
    const uint8_t* dots;
    std::optional<std::vector<qdq_paper_cell>> cells;
};

bool isGlyph(const qdq_paper_cell& cell) { return cell.character && cell.character != ' '; }

const QString& fontFamily() {
    static const QString family = [] {
        registerFont();
        QFile file(":/hpprinter/HPprinter.ttf");
        if (!file.open(QFile::ReadOnly)) return QString();
        const int font = QFontDatabase::addApplicationFontFromData(file.readAll());
        return font < 0 ? QString() : QFontDatabase::applicationFontFamilies(font).value(0);
    }();
    return family;
}

std::vector<Line> visibleLines(qdq_app* app, const Geometry& part) {
    std::vector<Line> lines;
    const uint8_t* tape = qdq_paper_tape(app);
    const int count = qdq_paper_lines(app);
    for (int n = std::max(int(part.top / lineRows) - 1, 0); n < count; ++n) {
        const double top = (n + 1) * lineRows - part.top;
        if (top * part.rowPitch >= part.size.height()) break;
        if (top + lineRows >= 0)
            lines.push_back({top, tape + ptrdiff_t(n) * columns, qdq_paper_cells(app, n)});
    }
    return lines;
}

// Draws many pixels for one of the picture's, without shades: their number is the ink.
class Canvas {
public:
    Canvas(const Geometry& part, int fineness)
        : column(part.columnPitch * fineness),
          row(part.rowPitch * fineness),
          image(part.size * fineness, QImage::Format_Grayscale8),
          painter((image.fill(Qt::white), &image)) {
        QFont font(fontFamily());
        font.setStyleStrategy(QFont::NoAntialias);
        font.setHintingPreference(QFont::PreferNoHinting);
        font.setPixelSize(std::max(1, qRound(row / dotHeight * unitsPerEm)));
        painter.setFont(font);
        painter.setPen(Qt::black);
    }

    void draw(const Line& line, bool dots) {
        const int top = qRound(line.top * row);
        if (!line.cells) {
            if (dots) drawDots(line.dots, top, 0, columns);
            return;
        }
        const int from = top + qRound(blankRows * row), to = top + qRound(lineRows * row);
        painter.setClipRect(0, from, image.width(), to - from);
        for (const qdq_paper_cell& cell : *line.cells) {
            if (isGlyph(cell))
                drawGlyph(cell, top);
            else if (!cell.character && dots)
                drawDots(line.dots, top, cell.column, cell.column + cellColumns);
        }
        painter.setClipping(false);
    }

    const QImage& drawn() {
        painter.end();
        return image;
    }

private:
    void drawDots(const uint8_t* dots, int top, int first, int end) {
        for (int x = first; x < end; ++x)
            for (int y = 0; y < lineRows - blankRows; ++y)
                if (dots[x] >> y & 1) {
                    const QPoint from(qRound(x * column), top + qRound((y + blankRows) * row));
                    const QPoint to(qRound((x + 1) * column),
                                    top + qRound((y + blankRows + 1) * row));
                    painter.fillRect(QRect(from, to - QPoint(1, 1)), Qt::black);
                }
    }
    void drawGlyph(const qdq_paper_cell& cell, int top) {
        const double across = column / dotWidth, down = row / dotHeight;
        painter.save();
        painter.translate((cell.column + 0.5) * column - firstDot * across,
                          top + (lineRows - 1.5) * row + belowDots * down);
        painter.scale(across / down, 1);
        painter.drawText(0, 0, QString::fromUcs4(&cell.character, 1));
        painter.restore();
    }

    double column, row;
    QImage image;
    QPainter painter;
};

// Thin strokes look pale in small pictures: a character gets as much ink as its dots would have.
void balance(std::vector<float>& ink, const Geometry& part, const Line& line,
             const qdq_paper_cell& cell) {
    const double top = line.top * part.rowPitch;
    const int left = std::max(0, qRound((cell.column - 2) * part.columnPitch));
    const int right =
        std::min(qRound((cell.column + cellColumns) * part.columnPitch), part.size.width());
    const int from = int(std::floor(top + blankRows * part.rowPitch));
    const int to = int(std::ceil(top + lineRows * part.rowPitch));
    if (from < 0 || to > part.size.height() || left >= right) return;

    const auto total = [&](double gain) {
        double sum = 0;
        for (int y = from; y < to; ++y)
            for (int x = left; x < right; ++x)
                sum += std::min(1.0, ink[size_t(y) * part.size.width() + x] * gain);
        return sum;
    };
    const int dots =
        std::accumulate(line.dots + cell.column, line.dots + cell.column + cellColumns, 0,
                        [](int sum, uint8_t column) { return sum + std::popcount(column); });
    const double wanted = dots * part.columnPitch * part.rowPitch;
    if (const double sum = total(1); sum <= 0 || sum >= wanted) return;

    constexpr double strongest = 8;
    double low = 1, high = strongest;
    for (int step = 0; step < 24; ++step) {
        const double middle = (low + high) / 2;
        (total(middle) < wanted ? low : high) = middle;
    }
    for (int y = from; y < to; ++y)
        for (int x = left; x < right; ++x) {
            float& value = ink[size_t(y) * part.size.width() + x];
            value = float(std::min(1.0, value * low));
        }
}

// How much ink each pixel has, from 0 to 1. Nothing when there is nothing to draw, or no font.
std::vector<float> inkOf(qdq_app* app, const Geometry& part, bool dots) {
    if (!app || part.size.isEmpty() || !paperFontAvailable()) return {};
    const int width = part.size.width(), height = part.size.height();
    constexpr int64_t mostPixels = 8'000'000;
    int fineness = 8;
    while (fineness > 2 && int64_t{width} * height * fineness * fineness > mostPixels) --fineness;

    const std::vector<Line> lines = visibleLines(app, part);
    Canvas canvas(part, fineness);
    for (const Line& line : lines) canvas.draw(line, dots);
    const QImage& drawn = canvas.drawn();

    std::vector<float> ink(size_t(width) * height);
    for (int y = 0; y < height; ++y)
        for (int row = 0; row < fineness; ++row) {
            const uchar* fine = drawn.constScanLine(y * fineness + row);
            for (int x = 0; x < width; ++x)
                for (int i = 0; i < fineness; ++i) ink[size_t(y) * width + x] += *fine++ ? 0 : 1;
        }
    for (float& value : ink) value /= float(fineness * fineness);

    for (const Line& line : lines)
        if (line.cells)
            for (const qdq_paper_cell& cell : *line.cells)
                if (isGlyph(cell)) balance(ink, part, line, cell);
    return ink;
}

QImage onPaper(const std::vector<float>& ink, QSize size, QColor paper, QColor full) {
    QImage picture(size, QImage::Format_ARGB32);
    picture.fill(paper);
    const auto mixed = [](int from, int to, float share) {
        return int(std::lround(from + (to - from) * share));
    };
    auto* pixels = reinterpret_cast<QRgb*>(picture.bits());
    for (size_t i = 0; i < ink.size(); ++i)
        pixels[i] = qRgb(mixed(paper.red(), full.red(), ink[i]),
                         mixed(paper.green(), full.green(), ink[i]),
                         mixed(paper.blue(), full.blue(), ink[i]));
    return picture;
}

constexpr QColor blueInk(0, 32, 160);

}  // namespace

bool paperFontAvailable() { return !fontFamily().isEmpty(); }

QImage paperFontPicture(qdq_app* app, QSize size, int top, bool blue) {
    const double pitch = size.width() / double(columns);
    return onPaper(inkOf(app, {size, pitch, pitch, top / pitch}, true), size, Qt::white,
                   blue ? blueInk : QColor(Qt::black));
}

QImage paperFontFacePaper(qdq_app* app, QSize size, int rows, double first, bool blue) {
    const Geometry part{size, size.width() / double(columns),
                        size.height() / double(std::max(rows, 1)), first};
    return onPaper(rows > 0 ? inkOf(app, part, true) : std::vector<float>(), size,
                   QColor(255, 255, 248), blue ? blueInk : QColor(32, 32, 32));
}

bool paperFontBand(qdq_app* app, unsigned firstLine, int lines, int scale, uint8_t* ink) {
    const Geometry part{QSize(columns, lineRows * lines) * scale, double(scale), double(scale),
                        (firstLine + 1.0) * lineRows};
    const std::vector<float> drawn = inkOf(app, part, false);
    std::transform(drawn.begin(), drawn.end(), ink,
                   [](float value) { return uint8_t(std::lround(value * 255)); });
    return !drawn.empty();
}

}  // namespace qdq
