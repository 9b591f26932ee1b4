/*
 * Turns the size of a face and of a screen into zooms that can be chosen. The limit comes from
 * largest(), where face and chrome together fill the available screen; byDefault() and within()
 * clamp to it, and steps() builds an ascending ladder from it. step() walks that ladder and
 * zoomChoices() turns it into menu entries. Since the ladder reaches 3 even on a small screen,
 * fits() has the last word on a step, counting pixels after rounding.
 */
#include "zoom.h"

#include <algorithm>
#include <cmath>

namespace qdq {
namespace {

// Bounds the ladder for a tiny face, whose largest zoom could run into the thousands.
constexpr size_t mostSteps = 64;
constexpr double alwaysOffered = 3;
constexpr double same = 1.005;  // zooms closer than this look the same

// 2x, 1.3x, 1.25x
QString exactly(double zoom) {
    QString text = QString::number(zoom, 'f', 2);
    while (text.endsWith('0')) text.chop(1);
    if (text.endsWith('.')) text.chop(1);
    return text + 'x';
}

}  // namespace

std::optional<double> ZoomGeometry::largest() const {
    if (oneX.width() <= 0 || oneX.height() <= 0) return std::nullopt;
    const QSizeF room = available - chrome;
    // The half pixel keeps rounding in fits() inside the room: 1000 pixels for a face 300 wide
    // give 3.3317, which is 999.5 pixels and rounds to 1000.
    return std::min((room.width() - 0.5) / oneX.width(), (room.height() - 0.5) / oneX.height());
}

bool ZoomGeometry::fits(double zoom) const {
    return chrome.width() + std::lround(oneX.width() * zoom) <= available.width() &&
           chrome.height() + std::lround(oneX.height() * zoom) <= available.height();
}

double ZoomGeometry::byDefault() const {
    const auto most = largest();
    // A face 400 high on a screen of 1000 starts at 1.25. Without a size the division is never
    // reached.
    return most ? std::min(std::max(0.5 * screenHeight / oneX.height(), 1.0), *most) : 1;
}

double ZoomGeometry::within(double zoom) const {
    // A screen too small even for 0.5 still leaves 0.5; a smaller zoom passes unchanged.
    return std::min(zoom, std::max(0.5, largest().value_or(1)));
}

std::vector<double> ZoomGeometry::steps() const {
    // The tiny surplus keeps a step that equals the limit but was computed a hair below it.
    const double ceiling = std::max(largest().value_or(0), alwaysOffered) * 1.0001;
    std::vector<double> all{0.5, 0.75};
    for (double next = 1; next <= ceiling && all.size() < mostSteps; next += 0.5)
        all.push_back(next);
    return all;
}

std::optional<double> ZoomGeometry::step(double from, int direction) const {
    std::optional<double> found;
    for (const double one : steps()) {
        if (direction > 0 && one > from * same) {
            found = one;
            break;
        }
        // Going down, the last match wins: from 2 the loop passes 0.5, 0.75 and 1 and ends at 1.5.
        if (direction <= 0 && one < from / same) found = one;
    }
    return found && fits(*found) ? found : std::nullopt;
}

std::vector<ZoomChoice> zoomChoices(const ZoomGeometry& geometry, double current) {
    std::vector<ZoomChoice> choices;
    for (const double one : geometry.steps())
        choices.push_back({QString("%1x").arg(one), one, geometry.fits(one), false});
    // Finds the first step that is not clearly smaller. For 1.3 that is 1.5, so the extra entry
    // goes in before it and the order stays ascending.
    const auto at = std::find_if(choices.begin(), choices.end(),
                                 [&](const auto& one) { return one.zoom >= current / same; });
    if (at != choices.end() && at->zoom <= current * same) {
        at->current = true;
        // The entry keeps its round label but carries the exact zoom: 1.503 is listed as 1.5x.
        at->zoom = current;
    } else {
        choices.insert(at, {exactly(current), current, true, true});
    }
    return choices;
}

}  // namespace qdq
