// Draws plain faces for the templates from the tables of their keys, and writes the skins that show
// them.
#include <algorithm>
#include <cctype>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "base/words.h"
#include "board.h"
#include "cards/picture/proportions.h"
#include "definition.h"
#include "display.h"
#include "lettering.h"

namespace fs = std::filesystem;

namespace {

// What a series looks like.
struct Look {
    // draw takes the first row whose list holds the model's name, so a name belongs in one row. A
    // model that stands in none gets no face.
    const char* models;  // by blanks
    Shape shape;
    bool led;
    int cells;        // of the display
    const char* top;  // colours of the case, from top to bottom
    const char* low;
    bool light_digits;
    const char* blue = "";  // keys by their names
};
constexpr Look looks[] = {
    {"35", Shape::pocket, true, 15, "#4a4540", "#2a2623", true, "+ − × ÷ ENTER↑ CHS EEX CLx CLR"},
    {"45 70 80", Shape::pocket, true, 15, "#4a4540", "#2a2623", true, "+ − × ÷ ENTER↑"},
    {"55 65 67", Shape::pocket, true, 15, "#4a4540", "#2a2623", true},
    {"21 22 25 25c 27 29c 19c", Shape::pocket, true, 12, "#4d443b", "#2b2520", true},
    {"31e 32e 33e 33c 34c 37e 38e 38c", Shape::pocket, true, 11, "#51463c", "#2c2621", false},
    {"97 95c", Shape::desktop, true, 15, "#4a4540", "#2a2623", true},
    {"41c 41cv 41cx", Shape::pocket, false, 12, "#3b3c3f", "#202123", false},
    {"10c 11c 12c 15c 16c", Shape::wide, false, 11, "#3a3a3c", "#1f1f21", false},
};

struct Slide {
    int number;
    std::vector<std::string> positions;
    ptrdiff_t start;
    bool turned;  // the first position is on the right
};
// Where the slide switches of a new calculator stand, and what has its place on the right.
constexpr const char *at_start = "ON RUN END M.DY DEG MAN", *on_the_right = "RUN END M.DY";

// Asks the definition for switches 0 to 3 and leaves out those without positions. The number is
// stored with each slide because, once one is left out, the index in the list no longer gives it.
std::vector<Slide> slides_of(const definition& calculator) {
    std::vector<Slide> slides;
    for (int number = 0; number < 4; ++number) {
        const auto names = calculator.positions(number);
        if (names.empty()) continue;
        const auto start = std::ranges::find_if(
            names, [](const std::string& name) { return has_word(at_start, name); });
        // The positions keep the order of the definition even when the slide is turned; draw_slide
        // mirrors only the picture, so the numbers written into the face still fit the definition.
        slides.push_back({number, names, start - names.begin(), has_word(on_the_right, names[0])});
    }
    return slides;
}

std::string upper(std::string name) {
    for (char& c : name) c = static_cast<char>(std::toupper(c));
    return name;
}

struct Paint {
    const char *name, *top, *low, *side, *text, *front;
};
// draw_face writes each row as five colours, such as dark_top and dark_side, and draw_key puts
// their names together from the name that paint_of gives. A name returned there must therefore
// have its row here.
constexpr Paint paints[] = {
    {"dark", "#565a62", "#3a3d43", "#1b1c1f", "#f4f2ec", "#7fc4f5"},
    {"light", "#f3f0e8", "#d0ccc0", "#8a867a", "#1d1e21", "#123f73"},
    {"blue", "#5b87b0", "#3b6690", "#1d3550", "#f4f8ff", "#d5eaff"},
    {"gold", "#f0b04a", "#d68b22", "#7c4f0c", "#241403", "#5a3503"},
    {"black", "#34363a", "#202225", "#0c0d0e", "#f4f2ec", "#f4f2ec"},
};

// The order decides: shifts come first, then the blue keys, then the digits. So on a model with
// light digits 7 becomes light and + dark, unless + is in the blue list, as for the 35.
const char* paint_of(const Look& look, const Key& key) {
    const std::string& n = key.name;
    if (n == "f" || n == "f⁻¹" || n == "shift") return "gold";
    if (n == "h") return "black";
    if (n == "g" || has_word(look.blue, n)) return "blue";
    const bool digit = (n.size() == 1 && n[0] >= '0' && n[0] <= '9') || n == "." || n == "π";
    return digit && look.light_digits ? "light" : "dark";
}

struct Measures {
    double left, top, column, row, key, front;  // of the keyboard, a place and a key's height
    double gap;                                 // between two keys
    bool window;                                // above the first row: a card's labels lie there
};

void draw_key(FaceFile& f, const Look& look, const Key& key, const Measures& m) {
    const bool small = is_small(key);
    const double x = m.left + key.x * m.column + m.gap / 2, w = key.w * m.column - m.gap;
    const double top = m.top + key.y * m.row;
    // A taller key also takes in the space between the rows: with key height 48 and row 71, one of
    // two rows is 48 + 71 = 119 high.
    const double h = small ? 24 : m.key + (key.h - 1) * m.row;
    const std::string p = paint_of(look, key);
    // The second rectangle reaches 3 units past the key at the sides, 6 above and 5 below. That
    // takes in the shadow drawn further down, which reaches 1.5 to the sides and 4.5 below.
    f.put("key %d %.1f %.1f %.1f %.1f cover %.1f %.1f %.1f %.1f travel 2", key.code, x, top, w, h,
          x - 3, top - 6, w + 6, h + 11);
    const double front = small ? 0 : m.front;  // of the key, where its front is seen
    // What these keys do without a card needs no shift; f is for the labels below.
    const bool in_window = m.window && key.y == 0;
    for (const int pressed : {0, 1}) {
        const std::string when = format_text("when key %d %d ", key.code, pressed);
        const char* w0 = when.c_str();
        if (!pressed)
            f.put("%srect %.1f %.1f %.1f %.1f radius 7 fill #00000058", w0, x - 1.5, top + 1, w + 3,
                  h + 3.5);
        f.put("%srect %.1f %.1f %.1f %.1f radius 6 fill %s_side", w0, x, top, w, h - pressed,
              p.c_str());
        if (front)
            f.put("%srect %.1f %.1f %.1f %.1f radius 5 gradient %s_low %s_side", w0, x + 1,
                  top + h / 2, w - 2, h / 2 - 2.5, p.c_str(), p.c_str());
        // Covers the upper part of the front strip, so it has to come after it. With h 48 and
        // front 13 the cap ends 31.5 below the top, and the strip shows from there down. Pressed,
        // it goes from low to low and loses its gradient.
        f.put("%srect %.1f %.1f %.1f %.1f radius 5 gradient %s_%s %s_low", w0, x + 1, top + 0.5,
              w - 2, h - front - 4, p.c_str(), pressed ? "low" : "top", p.c_str());
        f.put("%srect %.1f %.1f %.1f 1.2 radius 0.6 fill #FFFFFF%s", w0, x + 6, top + 1.2, w - 12,
              pressed ? "20" : "50");
        const std::string ink = p + "_text";
        const double middle = top + 0.5 + (h - front - 4) / 2;
        // A name of one byte that is a digit or a punctuation mark is set large. The length is
        // tested first, so name[0] is read only when it exists. The signs −, × and ÷ are longer
        // than one byte in UTF-8 and need the test further down.
        const bool figure = key.name.size() == 1 &&
                            std::ispunct(key.name[0]) + std::isdigit(key.name[0]) &&
                            key.name != "%";
        // A tall ENTER↑ is set without its arrow, one letter below another: 16.5 apart with T on
        // the middle, so the first E is 33 above it and R 33 below.
        if (key.h > 1 && key.name == "ENTER↑") {
            for (int n = 0; n < 5; ++n)
                f.write(when, x + w / 2, middle + (n - 2) * 16.5, 15, ink.c_str(),
                        std::string(1, "ENTER"[n]));
        } else {
            const bool sign = key.name == "−" || key.name == "×" || key.name == "÷";
            f.write(when, x + w / 2, middle,
                    small            ? 10
                    : figure || sign ? 20
                                     : 14,
                    ink.c_str(), key.name, centre, w - 8);
        }
        // A blank as the letter comes first and is spelled out, as it could not be seen; otherwise
        // the front legend wins over the letter. When both are empty nothing is written.
        const std::string below = key.letter == " "   ? "SPACE"
                                  : key.front.empty() ? key.letter
                                                      : key.front;
        if (front && !below.empty())
            f.write(when, x + w / 2, top + h - front / 2 - 3.2, 9.5,
                    in_window ? "gold" : (p + "_front").c_str(), below, centre, w - 4);
    }
    // The window for the card ends 3 above the first row and is 70 high, so a legend centred 17
    // above the key lies inside it.
    const double over = top - (in_window ? 17 : 8.5), middle = x + w / 2;
    if (key.beside.empty()) {
        if (!key.above.empty())
            f.write("", middle, over, 10.5, in_window ? "label" : "gold", key.above, centre,
                    key.w * m.column - 3);
        return;
    }
    // Two shifts share the case: the first in gold, the second in blue.
    const bool joined = key.beside == "⁻¹";
    // The raised ⁻¹ belongs to the legend before it, so no space comes between; nor is one needed
    // when there is no first legend.
    const double size = 9.5, space = joined || key.above.empty() ? 0 : 5;
    const double one = text_width(key.above, size), two = text_width(key.beside, size);
    // Both legends shrink together when they are too wide for the key's place. In 69 units, widths
    // of 40 and 40 with a space of 5 make 85, so the scale is 0.81 and the pair starts 34.5 left
    // of the middle.
    const double room = key.w * m.column - 3, scale = std::min(1.0, room / (one + two + space));
    const double start = middle - (one + two + space) * scale / 2;
    if (!key.above.empty()) f.write("", start, over, size * scale, "gold", key.above, left);
    f.write("", start + (one + space) * scale, over, size * scale, "sky", key.beside, left);
}

constexpr double slide_step = 13, to_words = 5, word_size = 10;
const std::string between = " · ";  // the words of three positions, which stand above

double track_of(size_t positions) { return slide_step * static_cast<double>(positions) + 6; }

// How far a slide switch with its words reaches from its middle: to the left (0) or right (1).
double reach(const Slide& slide, size_t side) {
    // draw_face spaces the slides by this reach, and draw_slide starts its words by it, so the
    // words must be measured here as they are written there, with the same size and gaps.
    const auto& names = slide.positions;
    // With two positions a word stands on each side of the track, and turned swaps them. Otherwise
    // three names are read, which stand in one centred line, so both sides reach equally far.
    if (names.size() == 2)
        return track_of(2) / 2 + to_words +
               text_width(names[slide.turned ? 1 - side : side], word_size);
    return text_width(names[0] + between + names[1] + between + names[2], word_size) / 2;
}

// The words can be clicked, too.
void draw_slide(FaceFile& f, const Slide& slide, double x, double y) {
    const auto& names = slide.positions;
    const size_t count = names.size();
    const double w = track_of(count), start = x - w / 2;
    f.put("switch %d %.1f %.1f %.1f 16 %zu %td", slide.number, start, y - 8, w, count, slide.start);
    f.put("rect %.1f %.1f %.1f 16 radius 4 fill #0a0a0b", start, y - 8, w);
    f.put("rect %.1f %.1f %.1f 15 radius 3.5 stroke #FFFFFF30 1", start + .5, y - 7.5, w - 1);
    double word = x - reach(slide, 0);
    for (size_t place = 0; place < count; ++place) {
        // place counts from the left, n is the number in the definition. On a turned slide with
        // two positions place 0 is n 1.
        const size_t n = slide.turned ? count - 1 - place : place;
        const double at = start + 2 + static_cast<double>(place) * slide_step;
        f.put("when %d %zu rect %.1f %.1f %.1f 12 radius 2.5 gradient #d9d6cd #8f8b80",
              slide.number, n, at, y - 6, slide_step + 2);
        f.put("when %d %zu line %.1f %.1f %.1f %.1f 1 #00000070", slide.number, n,
              at + slide_step / 2 + 1, y - 4, at + slide_step / 2 + 1, y + 4);
        const double level = count == 2 ? y : y - 14;
        if (place && count == 2) word += to_words + w + to_words;
        if (place && count > 2) word += f.write("", word, level, word_size, "label", between, left);
        const double width = f.write("", word, level, word_size, "label", names[n], left);
        f.put("switchlabel %d %zu %.1f %.1f %.1f 11", slide.number, n, word, level - 5.5, width);
        word += width;
    }
}

constexpr const char* card_readers = "65 67 97";
// In columns of keys: the labels of a card lie above the first five.
const double card_length = 1 / column_pitch_of({}),
             card_start = 0.5 - column_a_of({}) * card_length;

// How high the window is in which a pocket model shows a card: whole, also on a stretched face.
constexpr double window = 70;

// Where a card lies: the program finds it by the names of the colours. Without one, the window
// shows the legends of the keys.
void draw_card_place(FaceFile& f, const Look& look, const Measures& m, double top) {
    if (look.shape == Shape::pocket) {
        f.put("color window #151618");
        f.put("rect %.1f %.1f %.1f %.1f fill window", m.left - 4, top, 5 * m.column + 8, window);
        f.put("rect %.1f %.1f %.1f %.1f radius 1 stroke #00000090 1.5", m.left - 4, top,
              5 * m.column + 8, window);
        return;
    }
    const double x = m.left + card_start * m.column, w = card_length * m.column,
                 h = w / card_proportion::length;
    f.put("color card_stock #191a1c\ncolor card_clip #101113");
    f.put("rect %.1f %.1f %.1f %.1f fill card_stock", x, top, w, h);
    f.put("path card_clip M %.1f %.1f L %.1f %.1f L %.1f %.1f L %.1f %.1f", x + 2, top + 2,
          x + w - 2, top + 2, x + w - 2, top + h - 2, x + 2, top + h - 2);
}

// Works out the measures from the top down, then writes the statements from back to front: case,
// display, slides, card, keys and brackets. A measure changed late would miss what was computed
// from it, such as the height.
void draw_face(FaceFile& f, const Look& look, const Keyboard& keyboard,
               const definition& calculator) {
    const std::string model = calculator.model();
    Board board = board_of(look.shape, model, keyboard);
    for (Key& key : board.keys)
        if (model == "16c" && key.name == "←") key.name = "BSP";  // the same key in other words
    bool above = false, front = false;
    for (const Key& key : board.keys) {
        above |= !key.above.empty();
        front |= !key.front.empty() || !key.letter.empty();
    }
    const bool wide = look.shape == Shape::wide;
    const auto slides = slides_of(calculator);

    const bool desktop = look.shape == Shape::desktop;
    const bool cards = has_word(card_readers, model);
    Measures m{};
    m.column = wide ? 66 : 72;
    m.gap = cards ? 14 : 11;  // the labels of cards need narrow keys below them
    m.front = front ? 13 : 0;
    m.key = front ? 48 : 42;
    // With legends on the front and above, a row is 48 + 8 + 15 = 71 high, and 76 when brackets
    // need room over the legends.
    m.row = m.key + 8 + (above ? 15 : 4) + (board.brackets.empty() ? 0 : 5);
    m.left = wide ? 22 : desktop && cards ? 30 : 18;
    const double width = 2 * m.left + board.columns * m.column;
    const double display_h = wide       ? 74
                             : desktop  ? (cards ? 120 : 100)
                             : look.led ? 62
                                        : 72,
                 display_top = 24;
    // A pocket model has its slides between the display and the keys, which is why it gets 65
    // instead of 30 there. An LED one with slides has its first row at 24 + 62 + 65 = 151.
    m.top = display_top + display_h + (wide || desktop ? 38 : slides.empty() ? 30 : 65);
    if (cards && !desktop) {
        // Moving the keys down by 56 is enough for a window 70 high, as the legends of the first
        // row lie inside it: 151 becomes 207.
        m.top += window - 14;
        m.window = true;
    }
    const double height = m.top + board.rows * m.row + (wide ? 0 : 16);

    f.put("# A plain face, drawn from the tables of the keys. Sizes are design units.");
    f.put("face 1\nsize %.0f %.0f\naspect 0.8 1.25", width, height);
    // The names bold and medium and their files must agree with lettering.cpp, which measures the
    // text in the same two fonts. Otherwise the widths would not fit what is shown.
    f.put("font regular \"texgyreheros-regular.otf\"\nfont bold \"texgyreheros-bold.otf\"");
    f.put("font medium \"DejaVuSans-Bold.ttf\"\n\n# Colours");
    // Below a key stands what the last shift gives: g, and on some the black h.
    const bool third = std::any_of(board.keys.begin(), board.keys.end(),
                                   [](const Key& key) { return key.name == "h"; });
    // On boards with a key h the front legends take the colour of the text: on dark keys #f4f2ec
    // instead of #7fc4f5.
    for (const Paint& p : paints)
        f.put(
            "color %s_top %s\ncolor %s_low %s\ncolor %s_side %s\ncolor %s_text %s\ncolor %s_front "
            "%s",
            p.name, p.top, p.name, p.low, p.name, p.side, p.name, p.text, p.name,
            third ? p.text : p.front);
    f.put("color gold #ffc04d\ncolor sky #7fc4f5\ncolor label #efece4");
    f.put(look.led ? "color glass #3a0d0a\ncolor glass_low #230604\ncolor ink #ff4a32"
                   : "color glass #c6cdb6\ncolor glass_low #aeb69d\ncolor ink #14181c");
    f.put("background %s\n\n# The case", look.low);
    f.put("rect 0 0 %.0f %.0f gradient %s %s texture grain 4 4 7", width, height, look.top,
          look.low);
    f.put("rect 0 0 %.0f 1.5 fill #FFFFFF30", width);

    f.put("\n# The display");
    const DisplayKind kind{look.led, has_word("41c 41cv 41cx", model), look.cells};
    const std::string name = upper(model);
    if (wide) {
        f.put("rect 12 10 %.0f %.0f radius 8 gradient #d3cfc4 #a09b8e texture brushed 0 9 3 11",
              width - 24, display_h + 28);
        f.put("rect 12.5 10.5 %.0f %.0f radius 7.5 stroke #FFFFFF70 1", width - 25, display_h + 27);
        draw_display(f, kind, 34, display_top, width * 0.68, display_h);
        f.write("", width - 34, display_top + display_h / 2, 30, "#2b2924", name, right);
    } else {
        f.write("", width / 2, height - 12, 11, "#FFFFFF60", name);
        // What stands between the keys and the frame gives way to the name of another model, when a
        // low-power board plays it.
        f.put("tag frame\nrect 0 %.1f %.0f 1.5 fill #00000050\ntag none", height - 1.5, width);
    }
    // The desktop models have the paper on the left, and their switches below it.
    const double figures = board.figures * m.column;
    const double paper_h = display_h + 12 - (cards ? 44 : 0);
    if (desktop) {
        const double x = m.left + 40, w = figures - 80 - 0.4 * m.column;
        f.put("rect %.1f 12 %.1f %.1f radius 6 gradient #1a1a1b #0c0c0d", x - 14, w + 28,
              paper_h + 10);
        f.put("paper %.1f 12 %.1f %.1f", x, w, paper_h);
        f.put("rect %.1f 40 20 34 radius 4 gradient #4a4b4e #2a2b2d stroke #0c0c0d 1", x + w + 20);
        f.write("", x + w + 30, 57, 12, "#e8e4da", "↑");
        f.put("paperbutton %.1f 40 20 34", x + w + 20);
    }
    if (!wide) {
        const double glass_h = desktop ? 76 : display_h;
        draw_display(f, kind, m.left + figures + 6, display_top + (display_h - glass_h) / 2,
                     width - 2 * m.left - figures - 12, glass_h);
    }
    const double room = desktop ? figures : width,
                 slide_y = desktop ? paper_h + (cards ? 48 : 66)
                                   : display_top + display_h + (cards ? 30 : 33);
    // As much room between them as their words leave.
    double space = room;
    for (const Slide& slide : slides) space -= reach(slide, 0) + reach(slide, 1);
    // One gap more than there are slides, as one lies at each end; this also keeps the divisor
    // from zero when there are none. Two slides that reach 120 in all leave (396 - 120) / 3 = 92
    // on a face 396 wide.
    space /= static_cast<double>(slides.size() + 1);
    double at = 0;
    for (const Slide& slide : slides) {
        at += space + reach(slide, 0);
        draw_slide(f, slide, at, slide_y);
        at += reach(slide, 1);
    }

    if (cards) {
        f.put("\n# The card");
        draw_card_place(f, look, m, desktop ? slide_y + 15 : m.top - window - 3);
    }

    f.put("\n# The keys: their area, and how they look released (0) and pressed (1)");
    for (const Key& key : board.keys) draw_key(f, look, key, m);
    for (const Bracket& b : board.brackets) {
        const double x = m.left + b.x * m.column + 6, end = m.left + b.end * m.column - 6;
        const double y = m.top + b.y * m.row - 18.5, middle = (x + end) / 2;
        // write gives the width of the word, so the lines can stop 4 units before it on both
        // sides. A word 30 wide leaves 19 free on either side of the middle.
        const double half = f.write("", middle, y, 8, "gold", b.word) / 2 + 4;
        f.put("line %.1f %.1f %.1f %.1f 1 gold", x, y, middle - half, y);
        f.put("line %.1f %.1f %.1f %.1f 1 gold", middle + half, y, end, y);
        for (const double edge : {x + 0.5, end - 0.5})
            f.put("line %.1f %.1f %.1f %.1f 1 gold", edge, y, edge, y + 4);
    }
}

// The face and the skin of a model; none when its keys are not known.
bool draw(const definition& calculator, const fs::path& folder) {
    const std::string model = calculator.model();
    const Keyboard* keyboard = keyboard_of(model);
    const Look* look = std::find_if(std::begin(looks), std::end(looks),
                                    [&](const Look& one) { return has_word(one.models, model); });
    // A model without keys or without a look is no failure: true lets main go on to the next
    // template. Only a file that cannot be written gives false.
    if (!keyboard || look == std::end(looks)) return true;
    FaceFile face(folder / (model + ".face"));
    draw_face(face, *look, *keyboard, calculator);
    std::ofstream skin(folder / (model + ".kml"));
    skin << "global\n  title \"" << upper(model) << "\"\n  model \"" << model << "\"\n  face \""
         << model << ".face\"\nend\n";
    // Closed before it is tested, because what is still in the buffer is written then and may
    // fail.
    skin.close();
    return face.close() && skin;
}

}  // namespace

// Each template gets a folder of its own, with what is drawn for it.
int main(int count, char** arguments) {
    if (count != 3) {
        std::fputs("Usage: draw-faces TEMPLATES FOLDER\n", stderr);
        return 1;
    }
    for (const auto& file : fs::directory_iterator(arguments[1])) {
        if (file.path().extension() != ".qcf") continue;
        const std::string model = file.path().stem();
        const fs::path folder = fs::path(arguments[2]) / model;
        fs::create_directories(folder);
        // Without the option a second run into the same folder would throw, because the file is
        // there already.
        fs::copy_file(file, folder / file.path().filename(), fs::copy_options::overwrite_existing);
        std::string error;
        const definition calculator = definition::read(file.path(), error);
        if (error.empty() && !draw(calculator, folder))
            error = "cannot write to " + folder.string();
        if (error.empty()) continue;
        std::fprintf(stderr, "%s\n", error.c_str());
        return 1;
    }
    return 0;
}
