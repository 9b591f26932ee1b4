// How large a face can be drawn on a screen. Zoom 1 is its natural size.
#pragma once

#include <QSize>
#include <QStringList>
#include <optional>
#include <vector>

namespace qdq {

constexpr int smallestSide = 60;  // of the window, and of the face in it

struct ZoomGeometry {
    QSizeF oneX;       // the face at zoom 1
    QSize chrome;      // what the window adds around it
    QSize available;   // the screen without its panels
    int screenHeight;  // with them

    // At which the window just fits the screen; nothing for a face without a size.
    std::optional<double> largest() const;
    bool fits(double zoom) const;
    // Half as tall as the screen, never below the natural size, never larger than the screen.
    double byDefault() const;
    // What is left of a zoom that was chosen on another screen.
    double within(double zoom) const;

    // What a menu offers, in ascending order: up to 3 always, and on while it fits the screen.
    std::vector<double> steps() const;
    // The next step up (direction > 0) or down, if there is one that fits.
    std::optional<double> step(double from, int direction) const;
};

struct ZoomChoice {
    QString label;
    double zoom;
    bool fits;
    bool current;
};
// The steps, with the current zoom among them even if it is none.
std::vector<ZoomChoice> zoomChoices(const ZoomGeometry& geometry, double current);

}  // namespace qdq
