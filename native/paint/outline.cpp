/*
 * Collects rings of straight lines and hands them on as edges for scan conversion. The drawing
 * calls append to one flat list of points, and starts_ holds the index at which each ring begins,
 * so both lists must grow and be cleared together. Curves and rounded shapes are turned into short
 * lines as they are added, which means that later steps see only points. edges() joins each ring's
 * last point to its first, so a ring needs no closing line of its own.
 */
#include "paint/outline.h"

#include <algorithm>
#include <cmath>

namespace {

// Control points at this part of the way to the corner make a cubic curve a quarter circle.
constexpr double quarter = 0.5522847498;

// How many lines keep a curve within a thirtieth of a pixel, given how far it bends.
int pieces(double bend) {
    // The negated test also catches NaN, and a value this large or infinite must not reach the
    // cast to int, which would be undefined.
    if (!(bend < 1e9)) return 1;
    // The distance from curve to line shrinks with the square of the number of pieces, hence the
    // root: a bend of 2 gives sqrt(60) = 7.7, so 8 pieces.
    return std::clamp(static_cast<int>(std::ceil(std::sqrt(bend * 30))), 1, 256);
}

}  // namespace

// The index is taken before the point is added, so it names that point. A move followed by another
// move leaves a ring of one point, which yields no edge.
void Outline::move_to(double x, double y) {
    starts_.push_back(points_.size());
    points_.push_back({x, y});
}

void Outline::line_to(double x, double y) {
    if (points_.empty()) return move_to(x, y);
    points_.push_back({x, y});
}

void Outline::quad_to(double cx, double cy, double x, double y) {
    if (points_.empty()) move_to(cx, cy);
    qd_point p = points_.back();
    // A quadratic curve strays from its chord by at most a quarter of this second difference. From
    // (0, 0) by (50, 100) to (100, 0) that is 200 / 4 = 50, which makes 39 pieces.
    int n = pieces(std::hypot(p.x - 2 * cx + x, p.y - 2 * cy + y) / 4);
    for (int i = 1; i < n; ++i) {
        double t = static_cast<double>(i) / n, s = 1 - t;
        points_.push_back(
            {s * s * p.x + 2 * s * t * cx + t * t * x, s * s * p.y + 2 * s * t * cy + t * t * y});
    }
    // The end point is stored as given, not computed, so that the next segment starts exactly
    // there.
    points_.push_back({x, y});
}

void Outline::cubic_to(double c1x, double c1y, double c2x, double c2y, double x, double y) {
    if (points_.empty()) move_to(c1x, c1y);
    qd_point p = points_.back();
    // A cubic curve has a second difference at either end; the larger one, times 0.75, bounds how
    // far it strays from its chord.
    double bend = std::max(std::hypot(p.x - 2 * c1x + c2x, p.y - 2 * c1y + c2y),
                           std::hypot(c1x - 2 * c2x + x, c1y - 2 * c2y + y));
    int n = pieces(bend * 0.75);
    for (int i = 1; i < n; ++i) {
        double t = static_cast<double>(i) / n, s = 1 - t;
        double a = s * s * s, b = 3 * s * s * t, c = 3 * s * t * t, d = t * t * t;
        points_.push_back(
            {a * p.x + b * c1x + c * c2x + d * x, a * p.y + b * c1y + c * c2y + d * y});
    }
    points_.push_back({x, y});
}

void Outline::close() {
    // Every ring closes by itself; what follows goes on from where this one began.
    if (starts_.empty()) return;
    // Lines added after closing need a ring of their own from this point. If none follow, the
    // single point left over does no harm, since it has no edge.
    qd_point start = points_[starts_.back()];
    move_to(start.x, start.y);
}

void Outline::rect(double x, double y, double w, double h, double radius, bool reverse) {
    double right = x + w, bottom = y + h;
    // No corner may take more than half the shorter side: 100 by 20 with radius 50 gets 10. The
    // inner maximum keeps the upper limit from falling below 0 when a side is negative, as clamp
    // requires.
    double r = std::clamp(radius, 0.0, std::max(0.0, std::min(w, h) / 2));
    // Distance from the corner to a control point; a radius of 10 gives about 4.48.
    double k = r * (1 - quarter);
    size_t first = points_.size();
    if (r <= 0) {
        move_to(x, y);
        line_to(right, y);
        line_to(right, bottom);
        line_to(x, bottom);
    } else {
        move_to(x + r, y);
        line_to(right - r, y);
        cubic_to(right - k, y, right, y + k, right, y + r);
        line_to(right, bottom - r);
        cubic_to(right, bottom - k, right - k, bottom, right - r, bottom);
        line_to(x + r, bottom);
        cubic_to(x + k, bottom, x, bottom - k, x, bottom - r);
        line_to(x, y + r);
        cubic_to(x, y + k, x + k, y, x + r, y);
    }
    // Only the points added here are turned round, and their number stays the same, so the ring's
    // start index still holds. The opposite direction lets the ring cut a hole into a surrounding
    // one under the non-zero rule.
    if (reverse) std::reverse(points_.begin() + static_cast<ptrdiff_t>(first), points_.end());
}

// Four quarter curves, clockwise on the screen from the top centre, which is also where the last
// one ends.
void Outline::ellipse(double x, double y, double w, double h, bool reverse) {
    double rx = w / 2, ry = h / 2, cx = x + rx, cy = y + ry, kx = rx * quarter, ky = ry * quarter;
    size_t first = points_.size();
    move_to(cx, y);
    cubic_to(cx + kx, y, x + w, cy - ky, x + w, cy);
    cubic_to(x + w, cy + ky, cx + kx, y + h, cx, y + h);
    cubic_to(cx - kx, y + h, x, cy + ky, x, cy);
    cubic_to(x, cy - ky, cx - kx, y, cx, y);
    if (reverse) std::reverse(points_.begin() + static_cast<ptrdiff_t>(first), points_.end());
}

void Outline::polygon(const qd_polygon& polygon, double from_x, double from_y, double scale_x,
                      double scale_y) {
    for (const qd_ring& ring : polygon)
        for (size_t i = 0; i < ring.size(); ++i) {
            double x = (ring[i].x - from_x) * scale_x, y = (ring[i].y - from_y) * scale_y;
            if (i == 0)
                move_to(x, y);
            else
                line_to(x, y);
        }
}

Outline Outline::moved(double x, double y) const {
    Outline copy = *this;
    for (qd_point& point : copy.points_) {
        point.x += x;
        point.y += y;
    }
    return copy;
}

void Outline::clear() {
    points_.clear();
    starts_.clear();
}

// Measured over the flattened points, so control points that lie off a curve do not widen it.
Outline::Box Outline::box() const {
    if (points_.empty()) return {0, 0, 0, 0};
    Box box{points_[0].x, points_[0].y, points_[0].x, points_[0].y};
    for (const qd_point& p : points_) {
        box.left = std::min(box.left, p.x);
        box.top = std::min(box.top, p.y);
        box.right = std::max(box.right, p.x);
        box.bottom = std::max(box.bottom, p.y);
    }
    return box;
}

std::vector<Outline::Edge> Outline::edges() const {
    std::vector<Edge> edges;
    edges.reserve(points_.size());
    for (size_t ring = 0; ring < starts_.size(); ++ring) {
        size_t first = starts_[ring];
        // A ring ends where the next one starts, and the last ring ends with the points.
        size_t end = ring + 1 < starts_.size() ? starts_[ring + 1] : points_.size();
        for (size_t i = first; i < end; ++i) {
            const qd_point &a = points_[i], &b = points_[i + 1 < end ? i + 1 : first];
            // A horizontal edge crosses no sub-row, so it adds nothing to the scan.
            if (a.y == b.y) continue;
            // The sum of two coordinates is infinite or NaN as soon as either one is, so one test
            // covers both.
            if (!std::isfinite(a.x + a.y) || !std::isfinite(b.x + b.y)) continue;
            edges.push_back({a.x, a.y, b.x, b.y});
        }
    }
    return edges;
}
