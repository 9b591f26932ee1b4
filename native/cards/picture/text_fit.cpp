/*
 * Fits label text into a box, breaking it into lines and choosing the largest size at which it all
 * goes in. The public functions first bring the text to one normal form and check the box, then
 * try the sizes downwards with a Fitter for each. Only when the smallest size is still too large
 * does it shorten the text with "…". Measuring is left to the caller's function; when that fails,
 * the Fitter remembers it, so that a failure is not mistaken for a lack of room.
 */
#include "cards/picture/text_fit.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "paint/glyphs.h"

namespace {

// In bytes, not characters; it also holds for a shortened text together with its "…".
constexpr size_t longest = 255;
constexpr std::string_view ellipsis = "…";

// One kind of blank and one kind of line end; none for a text that is not plain UTF-8.
std::optional<std::string> normalized(std::string_view text) {
    if (text.size() > longest) return std::nullopt;
    std::string clean;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c == '\r') {
            clean += '\n';
            // A "\r\n" pair counts as one line end, so its second half is skipped.
            if (i + 1 < text.size() && text[i + 1] == '\n') ++i;
        } else if (c == '\t') {
            // Without the cast, bytes of characters outside ASCII could be negative and would be
            // refused as control characters.
            clean += ' ';
        } else if (static_cast<unsigned char>(c) < ' ' && c != '\n') {
            return std::nullopt;
        } else {
            clean += c;
        }
    }
    for (std::string_view rest = clean; !rest.empty();)
        if (take_character(rest) == not_a_character) return std::nullopt;
    // For a text of nothing but blanks the search gives npos, and npos + 1 is 0, so everything is
    // erased.
    clean.erase(clean.find_last_not_of(" \n") + 1);
    return clean;
}

std::string_view without_trailing_blanks(std::string_view text) {
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

// In UTF-8 the bytes that continue a character have 10 as their top bits.
bool starts_character(char c) { return (c & 0xC0) != 0x80; }

// The first place behind `from` where a line may end that begins at `start`.
size_t next_break(std::string_view text, size_t start, size_t from) {
    for (size_t k = from + 1; k < text.size(); ++k) {
        if (!starts_character(text[k])) continue;
        if (text[k] == '\n') return k;
        // A run of blanks offers a break at its first blank. None is offered behind a colon, which
        // keeps "f: x" together.
        if (text[k] == ' ' && text[k - 1] != ' ' && text[k - 1] != ':') return k;
        const bool mark = std::string_view(",-/;").find(text[k - 1]) != std::string_view::npos;
        // The line keeps the mark: "sin/cos" breaks at 4 into "sin/" and "cos". A mark that begins
        // a line or follows a blank belongs to what comes next, as in "a -b". The first test also
        // keeps k - 2 inside the text.
        if (mark && k - 1 > start && text[k - 2] != ' ') return k;
    }
    return text.size();
}

// One attempt at one size. The fit and the measuring function are references and must outlive it.
struct Fitter {
    const TextFit& fit;
    const MeasureText& measure;
    int size;
    bool failed = false;  // the font could not be measured: nothing fits any more

    struct Measured {
        TextMetrics metrics;
        double width, height;
    };
    Measured measured(std::string_view text) {
        constexpr double endless = std::numeric_limits<double>::infinity();
        const auto m = measure(std::string(text), size);
        const auto small = [](double value, double limit) { return std::abs(value) < limit; };
        // The comparisons are written so that a value that is not a number fails them too.
        if (!m || !(m->advance >= 0) || !small(m->advance, 1e7) || !(m->ink_left <= m->ink_right) ||
            !small(m->ink_left, 1e7) || !small(m->ink_right, 1e7) || !(m->ascent >= 0) ||
            !(m->descent >= 0) || !(m->line_spacing > 0) || !small(m->line_spacing, 1e6) ||
            !small(m->ascent + m->descent, 1e6)) {
            failed = true;
            // An endless width fits into no box, so `place` gives up without a test of its own.
            return {{}, endless, endless};
        }
        const double height = std::max(m->line_spacing, m->ascent + m->descent);
        // Ink may reach beyond the advance on both sides: an ink from -2 to 53 with an advance of
        // 50 needs a width of 55.
        return {*m, std::max(m->advance, m->ink_right) - std::min(0.0, m->ink_left), height};
    }

    // The text as a line at this height, if the box has room for it.
    std::optional<qd_card_text_line> place(std::string_view text, double top) {
        // An empty line is measured as a blank to get its height.
        const Measured m = measured(text.empty() ? " " : text);
        const TextBox& box = fit.box;
        if (m.width > box.width || m.height > box.y + box.height - top) return std::nullopt;
        const double left_over = box.width - m.width;
        qd_card_text_line line;
        line.text = text;
        // The pen starts further right by as much as the ink reaches to its left, which keeps the
        // ink inside the box.
        line.pen_x = box.x - std::min(0.0, m.metrics.ink_left) +
                     (fit.align == TextAlign::centre  ? left_over / 2
                      : fit.align == TextAlign::right ? left_over
                                                      : 0);
        // Spare line spacing is halved above and below the letters: with an ascent of 10, a
        // descent of 3 and a height of 17 the baseline is 12 below the top.
        line.baseline =
            top + m.metrics.ascent + (m.height - m.metrics.ascent - m.metrics.descent) / 2;
        line.ink = {line.pen_x + m.metrics.ink_left, line.baseline - m.metrics.ascent,
                    m.metrics.ink_right - m.metrics.ink_left, m.metrics.ascent + m.metrics.descent};
        line.line = {box.x, top, box.width, m.height};
        return line;
    }

    // The text, character by character shorter, until it fits with "…" behind it.
    std::optional<qd_card_text_line> shortened(std::string_view text, double top) {
        for (;;) {
            if (text.size() + ellipsis.size() <= longest)
                if (auto line = place(std::string(text).append(ellipsis), top)) return line;
            // By now "…" alone has been tried and did not fit either.
            if (text.empty()) return std::nullopt;
            // Whole characters have to go: bytes are removed until the one just cut off, which
            // still lies behind the shortened view, is the first of a character.
            do text.remove_suffix(1);
            while (!text.empty() && !starts_character(text.data()[text.size()]));
            text = without_trailing_blanks(text);
        }
    }

    // The same by whole words, as long as there are any.
    std::optional<qd_card_text_line> shortened_by_words(std::string_view text, double top) {
        for (std::string_view rest = text;;) {
            if (rest.size() + ellipsis.size() <= longest)
                if (auto line = place(std::string(rest).append(ellipsis), top)) return line;
            size_t last = 0;
            for (size_t k = next_break(rest, 0, 0); k < rest.size(); k = next_break(rest, 0, k))
                last = k;
            // A single word is left, so it is shortened by characters. "store all" is tried as
            // "store all…", "store…" and then "stor…".
            if (last == 0) return shortened(rest, top);
            rest = without_trailing_blanks(rest.substr(0, last));
        }
    }

    // None when the text needs more room. `shifted` is the length of the part for the key after f.
    std::optional<qd_card_text_layout> lay_out(std::string_view text, size_t shifted,
                                               bool may_shorten) {
        qd_card_text_layout layout;
        layout.size = size;
        double top = fit.box.y;
        size_t at = 0;
        const auto add = [&](qd_card_text_line line, size_t start) {
            // A line belongs to the shifted part when it starts before that part's end in the
            // text.
            line.shifted = start < shifted;
            top += line.line.height;
            layout.lines.push_back(std::move(line));
        };
        while (at < text.size() && layout.lines.size() < static_cast<size_t>(fit.max_lines)) {
            if (text[at] == ' ') {
                ++at;
                continue;
            }
            const size_t start = at;
            std::optional<qd_card_text_line> best;
            // A line end at the start of a line means an empty line, which takes up a height of
            // its own.
            if (text[at] == '\n') {
                best = place({}, top);
                if (!best) break;
            } else {
                // The line grows from break to break while it still fits, and `at` stays behind
                // the last piece that did.
                for (size_t end = at; end < text.size() && text[end] != '\n';) {
                    end = next_break(text, start, end);
                    auto line =
                        place(without_trailing_blanks(text.substr(start, end - start)), top);
                    if (!line) break;
                    best = std::move(line);
                    at = end;
                }
                if (!best) {
                    if (!may_shorten) return std::nullopt;
                    // Even the first piece is too wide. It alone is shortened, and the text after
                    // it goes on to the next line.
                    at = next_break(text, start, start);
                    best = shortened(text.substr(start, at - start), top);
                    if (!best) {
                        // Going back to the start makes the test after the loop see this piece as
                        // left over.
                        at = start;
                        break;
                    }
                    layout.ellipsized = true;
                }
            }
            if (at < text.size() && text[at] == '\n') ++at;
            add(std::move(*best), start);
        }
        // Blanks and line ends that remain do not count as lost text.
        if (text.find_first_not_of(" \n", at) == std::string_view::npos) return layout;
        if (!may_shorten) return std::nullopt;

        layout.ellipsized = true;
        if (layout.lines.empty()) {
            auto line = shortened({}, top);
            if (!line) return std::nullopt;
            add(std::move(*line), 0);
            return layout;
        }
        qd_card_text_line& last = layout.lines.back();
        if (std::string_view(last.text).ends_with(ellipsis)) return layout;
        // The last line is made again at its own top, now with "…" for all that was left out.
        auto line = shortened_by_words(last.text, last.line.y);
        if (!line) return std::nullopt;
        line->shifted = last.shifted;
        last = std::move(*line);
        return layout;
    }
};

// Besides the order of the sizes this bounds the work of the caller: sizes up to 128 and lines up
// to 8. Values that are not numbers fail the comparisons.
bool sound(const TextFit& fit) {
    const TextBox& box = fit.box;
    return std::abs(box.x) < 1e7 && std::abs(box.y) < 1e7 && box.width > 0 && box.width < 1e6 &&
           box.height > 0 && box.height < 1e6 && fit.min_size >= 1 &&
           fit.min_size <= fit.max_size && fit.max_size <= 128 && fit.max_lines >= 1 &&
           fit.max_lines <= 8;
}

std::optional<qd_card_text_layout> fit_text(std::string_view text, size_t shifted,
                                            const TextFit& fit, const MeasureText& measure) {
    for (int size = fit.max_size; size >= fit.min_size; --size) {
        Fitter fitter{fit, measure, size};
        auto layout = fitter.lay_out(text, shifted, false);
        // This test comes before the result, because a failed measurement also gives none and
        // would otherwise lead on to the next size.
        if (fitter.failed) return std::nullopt;
        if (layout) return layout;
    }
    Fitter smallest{fit, measure, fit.min_size};
    auto layout = smallest.lay_out(text, shifted, true);
    return smallest.failed ? std::nullopt : layout;
}

}  // namespace

std::optional<qd_card_text_layout> qd_card_text_fit(std::string_view text, const TextFit& fit,
                                                    const MeasureText& measure) {
    const auto clean = normalized(text);
    if (!clean || !sound(fit)) return std::nullopt;
    return fit_text(*clean, 0, fit, measure);
}

// Gives the plain part first, then the one behind "f:". Both "STO; f: RCL" and "f: RCL\nSTO" give
// "STO" and "RCL".
LabelParts qd_card_label_parts(std::string_view label) {
    const auto after_blanks = [](std::string_view text) {
        text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
        return std::string(text);
    };
    if (label.starts_with("f:")) {
        const size_t end = std::min(label.find('\n'), label.size());
        // The line is at least as long as "f:", so end - 2 is not negative. Without a line end the
        // plain part is empty.
        return {std::string(label.substr(std::min(end + 1, label.size()))),
                after_blanks(label.substr(2, end - 2))};
    }
    const size_t inline_mark = label.find("; f:"), line_mark = label.find("\nf:");
    // The first mark decides; a later one stays in the shifted part as text.
    const size_t mark = std::min(inline_mark, line_mark);
    if (mark == std::string_view::npos) return {std::string(label), ""};
    return {std::string(label.substr(0, mark)),
            after_blanks(label.substr(mark + (mark == inline_mark ? 4 : 3)))};
}

std::optional<qd_card_text_layout> qd_card_text_fit_shifted(std::string_view text,
                                                            const TextFit& fit,
                                                            const MeasureText& measure) {
    const auto clean = normalized(text);
    if (!clean || !sound(fit)) return std::nullopt;
    const auto [plain, shifted] = qd_card_label_parts(*clean);
    // Once more: blanks that stood before the mark are at the end now.
    const auto both = normalized(shifted.empty() ? plain : shifted + '\n' + plain);
    return both ? fit_text(*both, shifted.size(), fit, measure) : std::nullopt;
}

// The heading stands at the right and alone decides the size; the body gets one line in what is
// left beside it and may be shortened.
std::optional<qd_card_heading_layout> qd_card_text_heading(std::string_view body,
                                                           std::string_view heading,
                                                           const TextFit& fit,
                                                           const MeasureText& measure) {
    const auto text = normalized(body), title = normalized(heading);
    if (!text || !title || title->empty() || title->find('\n') != std::string::npos || !sound(fit))
        return std::nullopt;
    TextFit at_right = fit;
    at_right.align = TextAlign::right;
    for (int size = fit.max_size; size >= fit.min_size; --size) {
        Fitter fitter{at_right, measure, size};
        const Fitter::Measured m = fitter.measured(*title);
        if (fitter.failed) return std::nullopt;
        // A negative value means that the line is higher than the box, so a smaller size is tried.
        const double down = (fit.box.height - m.height) / 2;
        auto line = down >= 0 ? fitter.place(*title, fit.box.y + down) : std::nullopt;
        if (!line) continue;
        qd_card_heading_layout layout;
        layout.heading.size = size;
        layout.heading.lines.push_back(std::move(*line));

        TextFit beside = fit;
        beside.box.width = fit.box.width - m.width - 3;
        // With both bounds equal the body cannot take another size than the heading.
        beside.max_size = beside.min_size = size;
        beside.max_lines = 1;
        beside.align = TextAlign::left;
        if (beside.box.width <= 0 || text->empty()) return layout;
        // If the body cannot be fitted, the heading is still returned, with an empty body.
        if (auto fitted = qd_card_text_fit(*text, beside, measure)) {
            layout.body = std::move(*fitted);
            // The body was laid out from the top of the box, so its baseline, ink and line move
            // down by the same amount as the heading.
            for (qd_card_text_line& placed : layout.body.lines)
                for (double* y : {&placed.baseline, &placed.ink.y, &placed.line.y}) *y += down;
        }
        return layout;
    }
    return std::nullopt;
}
