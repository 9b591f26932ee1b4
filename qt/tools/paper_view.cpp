#include "tools/paper_view.h"

#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <cmath>

#include "bridge/paper.h"
#include "paper_font.h"
#include "settings.h"
#include "tools/tool_host.h"

namespace qdq {
namespace {

constexpr int rollWidth = 168;  // dots

}  // namespace

PaperView::PaperView(const ToolHost& owner) : host(owner) {
    setFrameShape(NoFrame);
    // One that comes and goes would change the size of the writing.
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
}

int PaperView::Shown::paperWidth() const {
    return view.width() < rollWidth ? view.width() : view.width() / rollWidth * rollWidth;
}

PaperView::Shown PaperView::current() const {
    qdq_app* app = host.app();
    return {app ? host.serial() : 0, qdq_paper_lines(app),
            qdq_paper_revision(app), (QSizeF(viewport()->size()) * devicePixelRatioF()).toSize(),
            paperFontDrawn(app),     setting::bluePrint.get()};
}

void PaperView::refresh() {
    const Shown now = current();
    if (now == shown) return;
    QScrollBar* bar = verticalScrollBar();
    const int width = now.paperWidth();
    const int longest = std::max(0, qdq_paper_roll_pixels(now.lines, width) - now.view.height());
    // The newest line stays in view, unless the user has scrolled up to read.
    int value = longest;
    if (now.calculator == shown.calculator && bar->value() < bar->maximum())
        value = int(std::lround(bar->value() * double(width) / std::max(1, shown.paperWidth())));
    bar->setRange(0, longest);
    bar->setPageStep(now.view.height());
    bar->setSingleStep(std::max(1, qdq_paper_line_pixels(width)));
    bar->setValue(value);
    shown = now;
    drawn = {};
    viewport()->update();
}

QImage PaperView::picture() {
    const QSize size(shown.paperWidth(), shown.view.height());
    const int from = verticalScrollBar()->value();
    if (size.isEmpty()) return {};
    QImage picture;
    if (shown.font) {
        if (drawn.isNull() || drawnFrom != from)
            drawn = paperFontPicture(host.app(), size, from, shown.blue);
        drawnFrom = from;
        picture = drawn;
    } else {
        picture = QImage(size, QImage::Format_ARGB32);
        qdq_paper_render(host.app(), size.width(), from, size.height(),
                         reinterpret_cast<uint32_t*>(picture.bits()), shown.blue);
    }
    picture.setDevicePixelRatio(devicePixelRatioF());
    return picture;
}

void PaperView::paintEvent(QPaintEvent*) {
    refresh();
    const QImage paper = picture();
    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), Qt::white);
    const int margin = (shown.view.width() - shown.paperWidth()) / 2;
    painter.drawImage(QPointF(margin / devicePixelRatioF(), 0), paper);
}

void PaperView::resizeEvent(QResizeEvent* event) {
    QAbstractScrollArea::resizeEvent(event);
    refresh();
}

void PaperView::mouseReleaseEvent(QMouseEvent* event) {
    const double at = event->position().y() * devicePixelRatioF() + verticalScrollBar()->value();
    if (event->button() == Qt::LeftButton && shown.lines &&
        at < qdq_paper_roll_pixels(shown.lines, shown.paperWidth()))
        emit clicked();
}

void PaperView::contextMenuEvent(QContextMenuEvent* event) {
    emit menuRequested(event->globalPos());
}

}  // namespace qdq
