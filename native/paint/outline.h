// Outlines in pixel space and the one scan converter: 16 sub-rows a pixel row, exact along each.
#pragma once

#include <cstddef>
#include <vector>

struct qd_point {
    double x = 0;
    double y = 0;
};
using qd_ring = std::vector<qd_point>;
// A closed outline: the outer ring first, then its holes.
using qd_polygon = std::vector<qd_ring>;

enum class FillRule { non_zero, even_odd };

// Rings of straight lines; curves are flattened as they are added, finely enough for pixels.
class Outline {
public:
    void move_to(double x, double y);
    void line_to(double x, double y);
    void quad_to(double cx, double cy, double x, double y);
    void cubic_to(double c1x, double c1y, double c2x, double c2y, double x, double y);
    void close();
    void rect(double x, double y, double w, double h, double radius = 0, bool reverse = false);
    void ellipse(double x, double y, double w, double h, bool reverse = false);
    // The polygon's point (x, y) lands at ((x - from_x) * scale_x, (y - from_y) * scale_y).
    void polygon(const qd_polygon& polygon, double from_x, double from_y, double scale_x,
                 double scale_y);

    // The same outline elsewhere.
    Outline moved(double x, double y) const;

    bool empty() const { return points_.empty(); }
    void clear();

    struct Box {
        double left, top, right, bottom;
    };
    Box box() const;

    struct Edge {
        double x0, y0, x1, y1;
    };
    std::vector<Edge> edges() const;

private:
    std::vector<qd_point> points_;
    std::vector<size_t> starts_;  // first point of each ring
};
