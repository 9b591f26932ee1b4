// What of the window the face covers, and the printer's paper on it.
#include <QPainter>
#include <cmath>

#include "face_widget.h"

namespace qdq {
namespace {

constexpr int paperDots = 168;  // across the roll

// The pixels that are not transparent, row by row.
QRegion covered(const QImage& picture) {
    // One rectangle for each unbroken run of pixels in a row. Alpha values 0, 255, 255, 0, 255
    // give a run at 1 that is 2 wide and a run at 4 that is 1 wide.
    std::vector<QRect> runs;
    for (int y = 0; y < picture.height(); ++y) {
        const auto* row = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            if (!qAlpha(row[x])) continue;
            const int from = x;
            while (x < picture.width() && qAlpha(row[x])) ++x;
            runs.emplace_back(from, y, x - from, 1);
        }
    }
    QRegion region;
    // setRects() expects rectangles that do not overlap, sorted from top to bottom and from left
    // to right. The scan above yields them in that order; another order would break the region.
    region.setRects(runs.data(), int(runs.size()));
    return region;
}

}  // namespace

void FaceWidget::setTransparentMargins(bool on) {
    transparentMargins = on;
    // The attribute promises Qt that painting covers the whole widget with opaque pixels, which
    // transparent margins do not.
    setAttribute(Qt::WA_OpaquePaintEvent, !on);
    update();
}

void FaceWidget::setShaped(bool on) {
    shaped = on;
    if (on && calculator) emit shapeChanged(outline());
}

QRegion FaceWidget::outline() const {
    const QRect place = faceRect();
    const int width = qdq_width(app()), height = qdq_height(app());
    const auto* pixels = reinterpret_cast<const uchar*>(qdq_pixels(app()));
    if (!pixels || width < 1 || height < 1) return place;
    const QImage picture(pixels, width, height, qsizetype(width) * 4, QImage::Format_ARGB32);
    // The picture may have more pixels than the place has logical ones, such as 600x1200 in
    // 300x600 at a ratio of 2. The region is in widget coordinates, so the picture is scaled to
    // the place before its runs are taken.
    return covered(picture.size() == place.size() ? picture : picture.scaled(place.size()))
        .translated(place.topLeft());
}

void FaceWidget::setPaperPainter(PaperPainter painter) {
    paperPainter = std::move(painter);
    // Forces the next paint to call the new painter instead of showing the old one's picture.
    paperKey.clear();
    update();
}

void FaceWidget::paintPaper(QPainter& painter) {
    const auto part = qdq_face_paper(app());
    if (!part) return;
    const QRect place = faceRect();
    const double across = place.width() / double(std::max(1, qdq_width(app())));
    const double down = place.height() / double(std::max(1, qdq_height(app())));
    const QPoint from(std::lround(part->x * across), std::lround(part->y * down));
    const QPoint to(std::lround((part->x + part->width) * across),
                    std::lround((part->y + part->height) * down));
    // Both edges are rounded, not the width. At a scale of 0.5, a part at 3 that is 3 wide runs
    // from 2 to 3; a width rounded by itself would be 2 and reach to 4.
    const QRect slot(place.topLeft() + from, QSize(to.x() - from.x(), to.y() - from.y()));
    if (slot.isEmpty()) return;

    // A short strip of paper lies at the bottom of the slot.
    const int visible =
        std::min<int>(std::lround(part->rows * slot.width() / double(paperDots)), slot.height());
    const double ratio = devicePixelRatioF();
    const QSize pixels(std::lround(slot.width() * ratio), std::lround(visible * ratio));
    if (pixels.isEmpty()) return;
    const QString key = QString("%1 %2 %3 %4 %5 %6")
                            .arg(pixels.width())
                            .arg(pixels.height())
                            .arg(part->rows)
                            .arg(part->first)
                            .arg(qdq_paper_revision(app()))
                            .arg(qdq_paper_lines(app()));
    // The key holds what the strip depends on, its size in device pixels included, so an unchanged
    // strip is not drawn again at every repaint.
    if (key != paperKey) {
        paper = paperPainter(pixels, *part);
        paper.setDevicePixelRatio(ratio);
        paperKey = key;
    }
    // QRect::bottom() is the last row inside the slot, hence the 1.
    painter.drawImage(QPoint(slot.left(), slot.bottom() + 1 - visible), paper);
}

}  // namespace qdq
