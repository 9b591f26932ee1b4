/*
 * Draws the card into an image of device pixels and reuses it until something it depends on
 * changes. Painting works out where face and band lie, compares a key of these values, and redraws
 * only when it differs. The drawing takes the ready picture if there is one for this side;
 * otherwise it writes title and labels on plain card stock and lets the bridge finish the pixels.
 */
#include "card_band.h"

#include <QFontDatabase>
#include <QFontMetricsF>
#include <QPainter>
#include <cmath>

#include "bridge/cards.h"
#include "bridge/qdq.h"

namespace qdq {
namespace {

// The system's font, and those of the cards for what it lacks.
const QStringList& cardTextFamilies() {
    // Loaded once, at first use. The system's family stands first, so the card fonts serve only
    // for characters it lacks.
    static const QStringList families = [] {
        QStringList found{QFontDatabase::systemFont(QFontDatabase::GeneralFont).family()};
        for (const std::string_view data : qdq_card_fonts()) {
            // fromRawData does not copy, so the font bytes must stay valid while the font is in
            // use.
            const int font = QFontDatabase::addApplicationFontFromData(
                QByteArray::fromRawData(data.data(), qsizetype(data.size())));
            if (font >= 0) found += QFontDatabase::applicationFontFamilies(font);
        }
        return found;
    }();
    return families;
}

QFont sized(int pixels) {
    QFont font;
    font.setFamilies(cardTextFamilies());
    // Qt accepts only pixel sizes above 0.
    font.setPixelSize(std::max(1, pixels));
    return font;
}

QString text(const std::string& utf8) { return QString::fromStdString(utf8); }

// From the calculator's picture to device pixels, counted from the face's corner.
struct Scale {
    double x, y;
    QRect operator()(const qdq_rect& part) const {
        // Rounds both edges and takes the size from them, so that neighbours meet without gap or
        // overlap. At a scale of 1.5, parts 1 wide at 1 and 2 cover 2 to 3 and 3 to 5; rounding
        // each width to 2 would make them overlap.
        const QPoint from(std::lround(part.x * x), std::lround(part.y * y));
        const QPoint to(std::lround((part.x + part.width) * x),
                        std::lround((part.y + part.height) * y));
        return {from, QSize(to.x() - from.x(), to.y() - from.y())};
    }
};

Scale scaleOf(const qdq_app* app, const QRect& face) {
    // At least 1, so that a picture without a size cannot cause a division by zero.
    return {face.width() / double(std::max(1, qdq_width(app))),
            face.height() / double(std::max(1, qdq_height(app)))};
}

qdq_rect plain(const QRect& rect) { return {rect.x(), rect.y(), rect.width(), rect.height()}; }

// The title, and the card's name in brackets at its right.
void drawTitle(QPainter& painter, const qdq_band_info& info, const QRect& line) {
    // One pixel above and below on lines taller than 11: a line of 20 leaves 18 for the text.
    const int margin = line.height() > 11;
    const int inner = line.height() - 2 * margin;
    const QString tag = info.tag.empty() ? QString() : '[' + text(info.tag) + ']';
    int size = std::max(1, line.height());
    // The name in brackets must fit whole, so it decides the font size together with the height;
    // the title is cut to the room left over.
    const auto fits = [&] {
        const QFontMetrics metrics(sized(size));
        return metrics.height() <= inner && metrics.horizontalAdvance(tag) <= line.width();
    };
    while (size > 1 && !fits()) --size;

    painter.setFont(sized(size));
    painter.setPen(Qt::white);
    const int tagWidth = painter.fontMetrics().horizontalAdvance(tag);
    const QRect row(line.left(), line.top() + margin, line.width(), inner);
    painter.drawText(row, Qt::AlignRight | Qt::AlignVCenter | Qt::TextSingleLine, tag);
    const QRect room = row.adjusted(0, 0, -tagWidth - 3, 0);
    // The bracketed name can fill the row, and then the title is left out.
    if (room.width() < 1) return;
    const QString title =
        painter.fontMetrics().elidedText(text(info.title), Qt::ElideRight, room.width());
    painter.drawText(room, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine, title);
}

void drawLabel(QPainter& painter, const std::string& label, int size, const QRect& place) {
    const auto measure = [](const std::string& part, int pixels) {
        const QFontMetricsF metrics(sized(pixels));
        const double advance = metrics.horizontalAdvance(text(part));
        return qdq_text_metrics{
            advance, -1, advance + 1, metrics.ascent(), metrics.descent(), metrics.lineSpacing()};
    };
    // The bridge chooses the size and the position of each run by calling `measure`, so the text
    // has to be drawn in the same fonts and at the size it returns.
    const qdq_card_runs fitted = qdq_card_text_runs(label, size, plain(place), measure);
    painter.save();
    painter.setClipRect(place);
    painter.setFont(sized(fitted.size));
    for (const auto& run : fitted.runs) {
        painter.setPen(run.gold ? QColor::fromRgb(qdq_card_gold_color()) : QColor(Qt::white));
        painter.drawText(QPointF(run.x, run.baseline), text(run.text));
    }
    // Also lifts the clipping, which would otherwise hide the next label.
    painter.restore();
}

}  // namespace

bool CardBand::draw(qdq_app* app, const qdq_band_info& info, const QRect& face, const QRect& band) {
    image = QImage(band.size(), QImage::Format_ARGB32_Premultiplied);
    auto* pixels = reinterpret_cast<uint32_t*>(image.bits());
    // The text side, or a picture that cannot be had, goes on to the drawing below.
    if (!info.text_side && qdq_band_picture(app, plain(face), plain(band), pixels)) return true;

    image.fill(QColor::fromRgb(qdq_card_stock_color()));
    const Scale scale = scaleOf(app, face);
    const auto inBand = [&](const qdq_rect& part) {
        // Scaled parts count from the face's corner, but the image begins at the band's. With the
        // face at 10 and the band at 30, a part at 25 lands at 5.
        return scale(part).translated(face.topLeft() - band.topLeft());
    };
    {
        // The painter lives in a block of its own so that it has finished before the bridge works
        // on the same pixels.
        QPainter painter(&image);
        painter.setRenderHint(QPainter::TextAntialiasing);
        const QRect line = inBand(info.title_place);
        drawTitle(painter, info, line);
        for (size_t i = 0; i < info.labels.size(); ++i)
            if (!info.labels[i].empty())
                drawLabel(painter, info.labels[i], 3 * line.height() / 4,
                          inBand(info.label_places[i]));
    }
    return qdq_band_text_finish(app, plain(face), plain(band), pixels);
}

void CardBand::paint(QPainter& painter, qdq_app* app, const QRect& place, double ratio) {
    if (!qdq_card_present(app)) return;
    const auto info = qdq_band_info_get(app, collections ? collections() : nullptr);
    if (!info) return;
    const auto device = [&](int logical) { return int(std::lround(logical * ratio)); };
    const QRect face(device(place.left()), device(place.top()), device(place.width()),
                     device(place.height()));
    const QRect band = scaleOf(app, face)(info->band).translated(face.topLeft());
    if (band.width() < 2 || band.height() < 2) return;

    // Holds what the image depends on: the card's revision, its side, the sizes and positions in
    // device pixels, and the ratio.
    const QString wanted = QString("%1/%2/%3x%4+%5+%6/%7x%8/%9")
                               .arg(qdq_band_revision(app))
                               .arg(info->text_side)
                               .arg(face.width())
                               .arg(face.height())
                               .arg(band.x())
                               .arg(band.y())
                               .arg(band.width())
                               .arg(band.height())
                               .arg(ratio);
    if (wanted != key) {
        if (!draw(app, *info, face, band)) return;
        image.setDevicePixelRatio(ratio);
        // Set only after a successful drawing, so that a failed one is tried again at the next
        // paint.
        key = wanted;
    }
    // The painter counts in logical pixels: a band at device pixel 30 with a ratio of 1.5 is drawn
    // at 20.
    painter.drawImage(QPointF(band.topLeft()) / ratio, image);
}

bool CardBand::click(qdq_app* app, QPoint point) {
    return qdq_band_click(app, point.x(), point.y());
}

bool CardBand::changed(const qdq_app* app) {
    // Asking also stores the new revision, so a change is reported once. The first call compares
    // with 0.
    const unsigned before = std::exchange(revision, qdq_band_revision(app));
    return before != revision;
}

}  // namespace qdq
