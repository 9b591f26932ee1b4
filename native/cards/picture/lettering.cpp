/*
 * Turns marked-up text into a tree of parts measured at size 1, which can then be drawn at any
 * size. Layout and its helpers call each other for nested arguments, consuming the text from the
 * front, and store the widths they find. Pen walks the same tree, moving right by the stored
 * advances and scaling by the size in pixels. Both take the size of an argument from one table, so
 * what is measured agrees with what is drawn. The style is copied when the text is laid out and
 * used again for drawing.
 */
#include "cards/picture/lettering.h"

#include <algorithm>
#include <optional>

#include "cards/picture/characters.h"

// A character is a leaf of the tree. The other kinds carry arguments and need a row in `commands`,
// because argument_size looks them up there without a check for a missing one.
enum class Markup {
    character,
    frac,
    stack,
    big,
    large,
    small,
    raise,
    key,
    box,
    dot,
    ddot,
    bar,
    vec,
    hat,
    above,
    below,
};

// A character, or a command with its arguments. Widths are for size 1, and each is known once: a
// text that nests deeply costs no more than a flat one.
struct LetteringPart {
    Markup kind = Markup::character;
    // In units of the size around the part, so the command's own scale is already in it.
    double advance = 0;
    // Filled for a part of kind `character`; a command leaves it at its default.
    CardCharacter character;
    // The second argument stays empty for commands other than \frac and \stack, and for those two
    // when no second group follows.
    std::vector<LetteringPart> first, second;
    // These are in units of the argument's own size: they must be multiplied by the size of the
    // command before they compare with `advance`.
    double first_width = 0, second_width = 0;
    bool low = false;       // the argument has no tall letters
    bool variable = false;  // it is one of the variables x, y, z or E
};

namespace {

using Parts = std::vector<LetteringPart>;

struct Command {
    std::string_view text;
    Markup kind;
    double size;  // of the argument
};
// The opening brace is part of the text, so no entry is the beginning of another and their order
// does not affect which one matches.
constexpr Command commands[] = {
    {"\\frac{", Markup::frac, 0.72},   {"\\stack{", Markup::stack, 0.8},
    {"\\big{", Markup::big, 1.6},      {"\\large{", Markup::large, 1.25},
    {"\\small{", Markup::small, 0.84}, {"\\raise{", Markup::raise, 0.74},
    {"\\key{", Markup::key, 0.52},     {"\\box{", Markup::box, 1},
    {"\\dot{", Markup::dot, 1},        {"\\ddot{", Markup::ddot, 1},
    {"\\bar{", Markup::bar, 1},        {"\\vec{", Markup::vec, 1},
    {"\\hat{", Markup::hat, 1},        {"^{", Markup::above, 0.74},
    {"_{", Markup::below, 0.74},
};
// The kind must have a row in the table. Markup::character has none, and Pen::draw does not send
// it here.
double argument_size(Markup kind) {
    return std::find_if(std::begin(commands), std::end(commands),
                        [&](const Command& command) { return command.kind == kind; })
        ->size;
}

constexpr std::string_view low_letters = "acegmnopqrsuvwxyz";
constexpr std::u32string_view low_greek = U"αγεηικμνοπρςστυχω";

// This looks at bytes, so markup and letters outside ASCII make it false.
bool all_low_letters(std::string_view text) {
    return !text.empty() && text.find_first_not_of(low_letters) == std::string_view::npos;
}

// The letter of a text that is nothing but a variable; 0 for any other.
char only_variable(std::string_view text) {
    constexpr std::string_view start = "\\var{";
    // The form is exactly seven bytes, as in "\var{x}": five for the start, the letter at index 5
    // and the brace at index 6.
    const bool one = text.size() == 7 && text.starts_with(start) && text[6] == '}';
    return one && std::string_view("xyzE").find(text[5]) != std::string_view::npos ? text[5] : 0;
}

bool is_low(std::string_view text) {
    // Of the four variables E alone is a tall letter.
    if (const char variable = only_variable(text)) return variable != 'E';
    if (text.empty()) return false;
    while (!text.empty()) {
        const char32_t letter = take_character(text);
        // The range has to be tested before the cast: U+0161 cut to one byte would be 0x61, the
        // letter "a".
        const bool latin =
            letter < 128 && low_letters.find(static_cast<char>(letter)) != std::string_view::npos;
        if (!latin && low_greek.find(letter) == std::u32string_view::npos) return false;
    }
    return true;
}

// It refers to the style without copying it and is meant for one layout while that style lives.
// The tracking is the same number at every depth, but shrinks with the argument it stands in.
struct Layout {
    const LetteringStyle& style;
    double tracking;

    // The returned width includes the tracking after a last character, which Lettering::ink_width
    // takes off again.
    double lay_out(std::string_view text, Parts& parts) const {
        double width = 0;
        while (!text.empty()) {
            parts.push_back(next(text));
            width += parts.back().advance;
        }
        return width;
    }

    // The part that the text begins with; the text goes on behind it.
    LetteringPart next(std::string_view& text) const {
        LetteringPart part;
        // The view is cut to seven bytes because only_variable accepts nothing longer, whatever
        // follows the variable.
        if (const char variable = only_variable(text.substr(0, 7))) {
            part.character = card_character(static_cast<char32_t>(variable), true, style);
            const double scale = variable == 'E' ? 1 : 1.2;
            // Width, height and advance grow together so that the letter keeps its proportions;
            // the tracking added below does not grow.
            for (double* length :
                 {&part.character.width, &part.character.height, &part.character.advance})
                *length *= scale;
            part.advance = part.character.advance + tracking;
            text.remove_prefix(7);
            return part;
        }
        for (const Command& command : commands)
            if (text.starts_with(command.text)) {
                text.remove_prefix(command.text.size());
                part.kind = command.kind;
                // The arguments come first, since the advance is computed from the widths they
                // leave in the part.
                arguments(part, text);
                part.advance = advance_of(part, command.size);
                return part;
            }
        const char32_t code = take_character(text);
        part.character = card_character(code, false, style);
        // A wider word space stretches the blank itself, not the tracking behind it.
        part.advance = part.character.advance * (code == U' ' ? style.word_space : 1) + tracking;
        return part;
    }

    void arguments(LetteringPart& part, std::string_view& text) const {
        const std::string_view first = take_group(text);
        part.first_width = lay_out(first, part.first);
        part.variable = only_variable(first) != 0;
        // Dots use the stricter test: over "\var{x}" they sit as high as over a capital, while a
        // bar over the same variable sits low.
        part.low = part.kind == Markup::dot || part.kind == Markup::ddot ? all_low_letters(first)
                                                                         : is_low(first);
        // The second group must follow at once. After a blank, as in "\frac{a} {b}", the braces
        // and their content are set as ordinary text.
        if ((part.kind == Markup::frac || part.kind == Markup::stack) && text.starts_with('{')) {
            text.remove_prefix(1);
            part.second_width = lay_out(take_group(text), part.second);
        }
    }

    static std::string_view take_group(std::string_view& text) {
        const size_t end = end_of_group(text);
        const std::string_view group = text.substr(0, end);
        // For an unclosed group the end is already the size of the text, and the text is then used
        // up.
        text.remove_prefix(std::min(end + 1, text.size()));
        return group;
    }

    // A box is at least 2.1 wide: a content of 0.5 gets margins of 0.8, which makes 2.1, and a
    // content of 1 gets 0.72, which makes 2.44.
    static double box_margin(double width) { return std::max(0.72, (2.1 - width) / 2); }

    static double advance_of(const LetteringPart& part, double size) {
        const double width = part.first_width * size;
        switch (part.kind) {
            case Markup::frac:
            case Markup::stack:
                // Widths of 1 and 2 in a fraction give 2 * 0.72 + 0.1 = 1.54.
                return std::max(width, part.second_width * size) + 0.1;
            case Markup::key:
                return width + 0.44;
            case Markup::box:
                return width + 2 * box_margin(width);
            default:
                return width;
        }
    }
};

struct Pen {
    const card_canvas& canvas;
    uint32_t colour;

    // Here s is the size in pixels and y grows downwards. x is a copy, so drawing an argument does
    // not move the pen of the text around it.
    void draw(const Parts& parts, double x, double y, double s) const {
        for (const LetteringPart& part : parts) {
            if (part.kind == Markup::character)
                draw_character(canvas, part.character, colour, x, y, s);
            else
                command(part, x, y, s);
            x += part.advance * s;
        }
    }

    void bar(double left, double top, double right, double bottom) const {
        fill_bar(canvas, left, top, right, bottom, colour);
    }
    void frame(double left, double top, double right, double bottom, double line) const {
        bar(left, top, right, top + line);
        bar(left, bottom - line, right, bottom);
        bar(left, top, left + line, bottom);
        bar(right - line, top, right, bottom);
    }

    void command(const LetteringPart& part, double x, double y, double s) const {
        // `size` and `width` belong to the argument, while the offsets below are measured in s,
        // the size around the command.
        const double size = argument_size(part.kind) * s, width = part.first_width * size;
        switch (part.kind) {
            case Markup::frac:
            case Markup::stack: {
                const bool line = part.kind == Markup::frac;
                // The room includes the extra 0.1, so both arguments are centred over the full
                // length of the line: a numerator 72 wide in a room of 154 begins 41 to the right.
                const double room = part.advance * s;
                draw(part.first, x + (room - width) / 2, y - (line ? 0.66 : 0.78) * s, size);
                draw(part.second, x + (room - part.second_width * size) / 2,
                     y + (line ? 0.32 : 0.36) * s, size);
                if (line) bar(x, y - 0.43 * s, x + room, y - 0.36 * s);
                break;
            }
            case Markup::key: {
                // The cap takes 0.06 + 0.3 + 0.08 = 0.44 beside its text, the amount that
                // advance_of adds; the text starts 0.15 inside the cap.
                const double left = x + 0.06 * s, bottom = y + 0.03 * s;
                frame(left, bottom - 0.8 * s, left + width + 0.3 * s, bottom, 0.055 * s);
                draw(part.first, x + 0.21 * s, y - 0.14 * s, size);
                break;
            }
            case Markup::box:
                draw(part.first, x + (part.advance * s - width) / 2, y, size);
                // The frame is 1.62 + 0.48 = 2.1 high, equal to its least width, so a short text
                // gets a square.
                frame(x, y - 1.62 * s, x + part.advance * s, y + 0.48 * s, 0.27 * s);
                break;
            case Markup::above:
                draw(part.first, x, y - 0.5 * s, size);
                break;
            case Markup::below:
                draw(part.first, x, y + 0.32 * s, size);
                break;
            case Markup::big:
                // The larger text is lowered so that it grows to both sides: a capital reaches
                // from 0.18 below the baseline to 1.42 above it.
                draw(part.first, x, y + 0.18 * s, size);
                break;
            case Markup::raise:
                draw(part.first, x, y - 0.17 * s, size);
                break;
            // \large and \small come here too; `accent` draws nothing for them.
            default:
                draw(part.first, x, y, size);
                accent(part, x, y, width, s);
        }
    }

    void accent(const LetteringPart& part, double x, double y, double width, double s) const {
        // Dots and bars start from `high`, arrows and hats from `base`, which is 1.18 above the
        // baseline over tall letters and about 0.91 over low ones.
        const double high = (part.low ? 0.74 : 1) * s, centre = x + width / 2;
        const double base = y - (part.low ? 0.74 : 1) * 1.04 * s - 0.14 * s;
        switch (part.kind) {
            case Markup::dot:
            case Markup::ddot: {
                const double side = 0.16 * s, line = y - high - 0.22 * s;
                const auto dot = [&](double left) {
                    bar(left, line - side / 2, left + side, line + side / 2);
                };
                if (part.kind == Markup::dot) {
                    dot(centre - side / 2);
                } else {
                    // The dots span 1.6 to 0.6 sides left of the centre and 0.6 to 1.6 right of
                    // it, which keeps the pair symmetrical.
                    dot(centre - 1.6 * side);
                    dot(centre + 0.6 * side);
                }
                break;
            }
            case Markup::bar: {
                const double bottom = y - high - 0.14 * s;
                bar(x + 0.12 * width, bottom - 0.085 * s, x + 0.88 * width, bottom);
                break;
            }
            case Markup::vec: {
                const double line = 0.07 * s, right = x + 0.78 * width;
                const double m = base - (part.variable ? 0.08 * s : 0);
                bar(x + 0.22 * width, m - line, right, m);
                // The tip lies at the middle of the line's thickness, with the head reaching 2.7
                // thicknesses above and below it.
                fill_poly(canvas,
                          {{right - 2.2 * line, m - 3.2 * line},
                           {right + 1.6 * line, m - 0.5 * line},
                           {right - 2.2 * line, m + 2.2 * line}},
                          colour);
                break;
            }
            case Markup::hat: {
                const bool second = canvas.lettering.second;
                const double line = (second ? 0.125 : 0.07) * s;
                const double half = 0.56 * width * (second ? 0.56 : 0.42);
                const double top = base - 0.22 * s;
                // The halves are mirrored about the centre and share the edge at the peak.
                for (const double side : {-1.0, 1.0})
                    fill_poly(canvas,
                              {{centre + side * half, base + line},
                               {centre, top},
                               {centre, top + 1.6 * line},
                               {centre + side * (half - 0.9 * line), base + line}},
                              colour);
                break;
            }
            default:
                break;
        }
    }
};

}  // namespace

// The text begins behind the opening brace, and inner groups are skipped by counting: for
// "a{b}c}d" the result is 5, the brace after "c".
size_t end_of_group(std::string_view text) {
    int depth = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '{') ++depth;
        if (text[i] == '}' && depth-- == 0) return i;
    }
    return text.size();
}

Lettering::Lettering(const card_canvas& canvas, std::string_view markup, double tracking)
    : style_(canvas.lettering), tracking_(tracking) {
    width_ = Layout{style_, tracking}.lay_out(markup, parts_);
}
// The destructor and the moves are defined here because the vector needs the complete
// LetteringPart, which the header only declares.
Lettering::~Lettering() = default;
Lettering::Lettering(Lettering&&) noexcept = default;
Lettering& Lettering::operator=(Lettering&&) noexcept = default;

void Lettering::draw(const card_canvas& canvas, uint32_t colour, double x, double y,
                     double size) const {
    // The canvas may have another style than the one the widths were measured with, so a copy gets
    // the stored style. The pen refers to this copy.
    card_canvas styled = canvas;
    styled.lettering = style_;
    Pen{styled, colour}.draw(parts_, x, y, size);
}
