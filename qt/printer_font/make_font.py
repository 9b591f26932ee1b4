"""Makes the printer's font from its dots: make_font.py GLYPHS OUTPUT

Dots that touch become strokes with round ends; a dot on its own stays a dot. The strokes lie where
the dots lie, so that text can be drawn on the paper's grid.
"""
import math
import sys

from fontTools.fontBuilder import FontBuilder
from fontTools.pens.ttGlyphPen import TTGlyphPen

EM, ADVANCE = 1024, 682
COLUMN, ROW = 107, 86       # units from one dot to the next
FIRST_COLUMN = 53           # its centre
BOTTOM_ROW, BOTTOM = 6, 37  # the row on which letters stand, and its centre above the baseline
WIDTH = 0.92                # of a stroke, in dots
ROUND = 12                  # corners of a circle
SMOOTH = 4                  # pieces of a bend

AROUND = [(1, 0), (1, 1), (0, 1), (-1, 1), (-1, 0), (-1, -1), (0, -1), (1, -1)]


def joined(dots, dot):
    """The neighbours that a stroke leads to. Diagonals only where no straight way leads there."""
    x, y = dot
    return [(dx, dy) for dx, dy in AROUND if (x + dx, y + dy) in dots
            and not (dx and dy and ((x + dx, y) in dots or (x, y + dy) in dots))]


def circle(x, y):
    turns = [2 * math.pi * n / ROUND for n in range(ROUND)]
    return [(x + WIDTH / 2 * math.cos(t), y + WIDTH / 2 * math.sin(t)) for t in turns]


def stroke(line):
    """The outline of a line through some points, each with the direction it has there."""
    sides = [[(x + side * WIDTH / 2 * -dy, y + side * WIDTH / 2 * dx) for x, y, dx, dy in line]
             for side in (1, -1)]
    return sides[0] + sides[1][::-1]


def towards(x, y, dx, dy):
    length = math.hypot(dx, dy)
    return x, y, dx / length, dy / length


def bend(dot, before, after):
    """From the middle of one stroke to the middle of the next, past the dot in a curve."""
    (x, y), (ax, ay), (bx, by) = dot, before, after
    points = []
    for n in range(SMOOTH + 1):
        t = n / SMOOTH
        points.append(towards(x + ((1 - t) ** 2 * ax + t * t * bx) / 2,
                              y + ((1 - t) ** 2 * ay + t * t * by) / 2,
                              t * bx - (1 - t) * ax, t * by - (1 - t) * ay))
    return stroke(points)


def outlines(dots):
    for dot in dots:
        x, y = dot
        ways = joined(dots, dot)
        # Gentle bends are curves; corners, ends and crossings have the dot in their middle.
        if len(ways) == 2 and ways[0][0] * ways[1][0] + ways[0][1] * ways[1][1] < 0:
            yield bend(dot, *ways)
            continue
        yield circle(x, y)
        for dx, dy in ways:
            yield stroke([towards(x, y, dx, dy), towards(x + dx / 2, y + dy / 2, dx, dy)])
        if all((x + dx, y + dy) in dots for dx, dy in AROUND[:3]):
            yield [(x, y), (x + 1, y), (x + 1, y + 1), (x, y + 1)]


def glyph(columns):
    dots = {(x, y) for x, column in enumerate(columns) for y in range(8) if column >> y & 1}
    pen = TTGlyphPen(None)
    for outline in outlines(sorted(dots)):
        points = [(round(FIRST_COLUMN + x * COLUMN), round(BOTTOM + (BOTTOM_ROW - y) * ROW))
                  for x, y in outline]
        # Overlapping outlines are one area when all of them turn the same way.
        area = sum(x0 * y1 - x1 * y0
                   for (x0, y0), (x1, y1) in zip(points, points[1:] + points[:1]))
        if area > 0:
            points.reverse()
        pen.moveTo(points[0])
        for point in points[1:]:
            pen.lineTo(point)
        pen.closePath()
    return pen.glyph()


def main(source, output):
    glyphs, characters = {".notdef": glyph([])}, {}
    with open(source, encoding="ascii") as lines:
        for line in lines:
            code, *columns = [int(number, 16) for number in line.split()]
            name = f"uni{code:04X}"
            glyphs[name], characters[code] = glyph(columns), name
    font = FontBuilder(EM, isTTF=True)
    font.setupGlyphOrder(list(glyphs))
    font.setupCharacterMap(characters)
    font.setupGlyf(glyphs)
    font.setupHorizontalMetrics(
        {name: (ADVANCE, getattr(shape, "xMin", 0)) for name, shape in glyphs.items()})
    font.setupHorizontalHeader(ascent=768, descent=-256)
    font.setupNameTable({"familyName": "HPprinter", "styleName": "Regular"})
    font.setupOS2(sTypoAscender=768, sTypoDescender=-256, usWinAscent=768, usWinDescent=256)
    font.setupPost(isFixedPitch=1)
    font.save(output)


main(*sys.argv[1:])
