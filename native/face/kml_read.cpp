// The grammar of KML skins: each section of the file fills its part of the record.
#include <algorithm>
#include <cstdio>
#include <iterator>

#include "base/files.h"
#include "base/text.h"
#include "face/host_keys.h"
#include "face/kml.h"
#include "face/kml_scan.h"

namespace {

// Turns the text of a skin into a kml_t, or into a message that names the line at fault. The
// reader looks one token ahead: sees() only looks, while accept() and expect() also take. file()
// chooses a method by the keyword that opens a section, and most sections hand statements() a
// lambda that reads one statement per call. Results gather in kml_. A kml_fault thrown at any
// depth ends the reading and is caught in read_kml_text(), so the caller gets a complete record or
// none.
constexpr size_t longest_file = 1 << 20;
constexpr size_t most_buttons = 256;
// Bounds the recursion of command() and command_list(), and with it the stack that a nested skin
// can use.
constexpr int deepest_condition = 64;

using commands = std::vector<kml_command_t>;

// A recursive descent parser for one text, to be used once, since file() moves the record out.
// With a single token of lookahead, each choice between statements has to be made on the next
// token alone.
class reader {
public:
    explicit reader(std::string_view text) : scanner_(text) {}

    kml_t file();
    std::string explain(const kml_fault& fault) const;

private:
    // Words
    const kml_token& peek();
    kml_token take();
    bool sees(std::string_view keyword);
    bool accept(std::string_view keyword);
    void expect(std::string_view keyword);
    kml_token take(kml_token_kind kind);
    // Takes the number as it comes; the form below adds the range check.
    int integer() { return take(kml_token_kind::integer).value; }
    int integer(int low, int high) { return in_range(integer(), low, high); }
    std::string text() { return std::string(take(kml_token_kind::text).text); }
    // Names the line of the last token taken: it was well formed, but its value or its place is
    // wrong.
    [[noreturn]] void fail(const std::string& message) { throw kml_fault{message, taken_.line}; }
    // Names the line of the token still ahead, the one that does not fit the grammar.
    [[noreturn]] void syntax_error() { throw kml_fault{"syntax error", peek().line}; }
    int in_range(int value, int low, int high);

    // Values that several sections share
    bool image(std::string& out);
    bool offset(kml_xy_t& out, std::string_view keyword = "offset");
    bool size(kml_wh_t& out);
    kml_rgb_t color();
    int segment_letter();
    int scancode();
    template <typename T>
    T& declare(std::optional<T>& slot, T value = {});
    // Statements up to "end"; one at least when `least` is 1.
    template <typename Statement>
    void statements(int least, Statement statement);

    // Sections
    void global();
    void orientation();
    void face();
    void terminal();
    void background();
    void rectangle(std::optional<kml_rect_t>& target, bool is_card);
    void display();
    void digits();
    void segments();
    void segment_outline();
    void character();
    void matrix();
    void annunciators();
    void annunciator();
    void switch_section();
    void switch_position(kml_switch_t& control);
    void button();
    commands command_list(int depth);
    kml_command_t command(int depth);

    kml_scanner scanner_;
    // Outlives the call to take() so that fail() knows which line to name.
    kml_token taken_;
    // Empty until peek() needs a token, and empty again after take(), so each token is drawn from
    // the scanner once.
    std::optional<kml_token> ahead_;
    // Half filled when a fault is thrown, but file() does not return it then.
    kml_t kml_;
};

// The reference points into ahead_ and is dead after the next take(), so copy whatever must last
// longer.
const kml_token& reader::peek() {
    if (!ahead_) ahead_ = scanner_.next();
    return *ahead_;
}

kml_token reader::take() {
    // Copy first, reset second: peek() refers to the very token that reset() destroys.
    taken_ = peek();
    ahead_.reset();
    return taken_;
}

kml_token reader::take(kml_token_kind kind) {
    // Tested before taking, so the wrong token is still ahead when syntax_error() asks for its
    // line.
    if (peek().kind != kind) syntax_error();
    return take();
}

bool reader::sees(std::string_view keyword) {
    // The kind counts as well as the text, so a quoted "end" closes nothing. The whole word must
    // match, which is why "annunciator" and "annunciators" can be tested in either order.
    return peek().kind == kml_token_kind::keyword && peek().text == keyword;
}

bool reader::accept(std::string_view keyword) {
    if (!sees(keyword)) return false;
    take();
    return true;
}

void reader::expect(std::string_view keyword) {
    if (!accept(keyword)) syntax_error();
}

int reader::in_range(int value, int low, int high) {
    // Both ends belong to the range. The value is handed back, so a check can stand inside an
    // index or an assignment.
    if (value < low || value > high) {
        fail(format_text("value %d out of range [%d, %d]", value, low, high));
    }
    return value;
}

std::string reader::explain(const kml_fault& fault) const {
    const std::string line = printable(trim(cut_at_character(scanner_.line_text(fault.line), 499)));
    return format_text("%d: %s", fault.line, fault.message.c_str()) +
           (line.empty() ? "" : "\n" + line);
}

// Like offset() and size(), it returns false with nothing taken when its keyword is not next. That
// lets callers chain them with ||, where the first that fits reads the statement and the rest are
// not tried.
bool reader::image(std::string& out) {
    if (!accept("image") && !accept("bitmap")) return false;
    out = text();
    return true;
}

// The keyword is a parameter because "down" is followed by the same two numbers as "offset".
bool reader::offset(kml_xy_t& out, std::string_view keyword) {
    if (!accept(keyword)) return false;
    out.x = integer(-32768, 32768);
    out.y = integer(-32768, 32768);
    return true;
}

bool reader::size(kml_wh_t& out) {
    if (!accept("size")) return false;
    out.w = integer(0, 4096);
    out.h = integer(0, 4096);
    return true;
}

kml_rgb_t reader::color() {
    kml_rgb_t rgb;
    rgb.red = integer(0, 255);
    rgb.green = integer(0, 255);
    rgb.blue = integer(0, 255);
    return rgb;
}

// Maps 'a' to 'q' onto 0 to 16, used both as an index into the segments and as a bit number in
// character masks.
int reader::segment_letter() {
    return in_range(take(kml_token_kind::character).value, 'a', 'q') - 'a';
}

int reader::scancode() {
    // A key may be given by name or by number; the record keeps the number in both cases.
    if (peek().kind == kml_token_kind::text) return get_scancode_from_name(take().text);
    return integer();
}

// For parts that may be given only once. The value has been read by the time the slot is tested,
// so a duplicate colour is reported at the line of its last number. The result refers to the value
// inside the slot, and callers go on to fill it there.
template <typename T>
T& reader::declare(std::optional<T>& slot, T value) {
    if (slot) fail("duplicate KML definition");
    return slot.emplace(std::move(value));
}

template <typename Statement>
void reader::statements(int least, Statement statement) {
    // The count is tested first, so with least at 1 the statement is called even if "end" is next,
    // and it rejects that word; an empty block thus fails. The end of the text is no statement
    // either, so a section left open fails instead of looping.
    for (int count = 0; count < least || !sees("end"); count++) {
        if (!statement()) syntax_error();
    }
    expect("end");
}

kml_t reader::file() {
    // The end is looked for only after a section, so an empty text is a syntax error and not an
    // empty skin.
    do {
        if (accept("global")) {
            global();
        } else if (accept("background")) {
            background();
        } else if (accept("paper")) {
            rectangle(kml_.paper, false);
        } else if (accept("paperbutton")) {
            rectangle(kml_.paper_button, false);
        } else if (accept("card")) {
            rectangle(kml_.card, true);
        } else if (accept("lcd") || accept("display")) {
            display();
        } else if (accept("annunciators")) {
            annunciators();
        } else if (accept("switch")) {
            switch_section();
        } else if (accept("button")) {
            button();
        } else if (accept("scancode")) {
            kml_scancode_t entry;
            entry.scancode = scancode();
            entry.commands = command_list(0);
            expect("end");
            kml_.scancodes.push_back(std::move(entry));
        } else {
            syntax_error();
        }
    } while (peek().kind != kml_token_kind::end);

    // Must wait for the last section, as the global section with the image may come after the
    // display. Scaled segments without a picture of their own then use the skin's image.
    if (kml_.has_scaled_segment && kml_.segments_image.empty()) kml_.segments_image = kml_.image;
    // Return would copy a member; std::move hands its vectors and strings over instead.
    return std::move(kml_);
}

void reader::global() {
    // Holds a pointer to the member that the keyword fills, which lets one loop serve all the
    // plain texts. A keyword given twice replaces the earlier text.
    struct text_statement {
        std::string_view keyword;
        std::string kml_t::*field;
    };
    constexpr text_statement texts[] = {
        {"title", &kml_t::title}, {"author", &kml_t::author},     {"label", &kml_t::label},
        {"model", &kml_t::model}, {"hardware", &kml_t::hardware}, {"rom", &kml_t::rom},
    };
    statements(0, [&] {
        for (const text_statement& statement : texts) {
            if (accept(statement.keyword)) {
                kml_.*statement.field = text();
                return true;
            }
        }
        if (accept("image")) {
            // "credit" is a keyword and the picture a quoted text, so the next token tells the two
            // forms apart.
            if (accept("credit")) {
                kml_.image_credit = text();
            } else {
                kml_.image = text();
            }
        } else if (accept("bitmap")) {
            kml_.image = text();
        } else if (accept("listing")) {
            // The text is read and dropped; left ahead, it would be taken for the next statement
            // and fail.
            text();
        } else if (accept("orientation")) {
            orientation();
        } else if (accept("dmstyle")) {
            kml_.dm_style = true;
        } else if (accept("face")) {
            face();
        } else if (accept("overlay")) {
            expect("default");
            // If no picture follows, the false result makes statements() report a syntax error.
            return image(kml_.overlay_image);
        } else if (accept("transparency")) {
            kml_.transparency = integer();
        } else if (accept("color")) {
            // Read first and alone: as arguments of one call, slot and colour could be read in
            // either order.
            const int slot = integer(0, 1);
            declare(kml_.colors[slot], color());
        } else if (accept("print")) {
            // Happens while reading, so the text is shown even if the skin fails further down.
            std::printf("%s\n", printable(text()).c_str());
        } else if (accept("debug")) {
            kml_.debug = integer();
        } else if (accept("terminal")) {
            terminal();
        } else {
            return false;
        }
        return true;
    });
}

void reader::orientation() {
    const std::string word = text();
    // none means not given yet. The word has to be a quoted text, since text() does not accept a
    // keyword.
    if (kml_.orientation != kml_orientation::none) fail("duplicate orientation");
    if (word == "horizontal") {
        kml_.orientation = kml_orientation::horizontal;
    } else if (word == "vertical") {
        kml_.orientation = kml_orientation::vertical;
    } else {
        fail("orientation must be horizontal or vertical");
    }
}

void reader::face() {
    const std::string name = text();
    // The order in the skin decides: the first name goes to face_file, the second to face_file2, a
    // third is refused.
    if (kml_.face_file.empty()) {
        kml_.face_file = name;
    } else if (kml_.face_file2.empty()) {
        kml_.face_file2 = name;
    } else {
        fail("more than two faces");
    }
}

void reader::terminal() {
    kml_.terminal_cols = integer();
    kml_.terminal_rows = integer();
    // Both numbers are read before either is tested, so one message can state both limits. The
    // limits themselves pass, such as 20 by 2 and 132 by 66.
    if (kml_.terminal_cols < 20 || kml_.terminal_cols > 132 || kml_.terminal_rows < 2 ||
        kml_.terminal_rows > 66) {
        fail("terminal COLS ROWS: 20-132 columns, 2-66 rows");
    }
}

void reader::background() {
    statements(1, [&] {
        // Fresh for each statement and copied only after a match, so the optional members stay
        // unset when the skin says nothing of them.
        kml_xy_t at;
        kml_wh_t extent;
        if (offset(at)) {
            kml_.background_offset = at;
        } else if (size(extent)) {
            kml_.background_size = extent;
        } else {
            return false;
        }
        return true;
    });
}

// Takes its parts in a fixed order and not through statements(): offset, size, then cardclip and
// #@cardscale if present, then "end". The paper and card sections share it, and is_card tells
// whether the last two are allowed.
void reader::rectangle(std::optional<kml_rect_t>& target, bool is_card) {
    kml_rect_t rect;
    expect("offset");
    rect.x = integer(0, 4095);
    rect.y = integer(0, 4095);
    expect("size");
    rect.width = integer(1, 4096);
    rect.height = integer(1, 4096);
    // Keeps the far edge within 4096 as well: x 4000 with width 96 passes, with width 97 it makes
    // 4097 and fails.
    in_range(rect.x + rect.width, 1, 4096);
    in_range(rect.y + rect.height, 1, 4096);

    const bool clipped = accept("cardclip");
    if (clipped) {
        // Stored at once, before the tests below; if one of them fails, the whole record is
        // dropped with it.
        for (int& value : kml_.card_clip) value = integer(0, 4095);
    }
    // 0 means that no scale was given, since the statement accepts 1 to 100. A card without one
    // stores this 0.
    int scale = 0;
    if (accept("#@cardscale")) scale = integer(1, 100);
    expect("end");

    if (clipped) {
        if (!is_card) fail("cardclip requires a card rectangle");
        // These two together must leave at least one unit of the width: for a width of 100, 60 and
        // 39 pass, 60 and 40 fail.
        in_range(kml_.card_clip[0] + kml_.card_clip[1], 0, rect.width - 1);
        in_range(kml_.card_clip[2] + kml_.card_clip[3], 0, rect.width - 1);
    }
    if (scale != 0 && !is_card) fail("cardscale requires a card rectangle");
    if (is_card) kml_.card_scale = scale;
    // Comes after "end" has been taken, so the fault names the closing line of the second
    // rectangle.
    if (target) fail("duplicate skin rectangle");
    target = rect;
}

// Statements may come in any order, and several lcd or display sections add to the same record. A
// later zoom or size replaces the earlier one, while a colour slot, segment or annunciator given
// twice fails wherever the second one stands.
void reader::display() {
    statements(0, [&] {
        if (accept("zoom")) {
            kml_.lcd_zoom = integer();
        } else if (accept("transparent")) {
            kml_.lcd_transparent = true;
        } else if (accept("digits")) {
            digits();
        } else if (accept("color")) {
            const int slot = integer(0, 15);
            declare(kml_.lcd_colors[slot], color());
        } else if (accept("segments")) {
            segments();
        } else if (accept("annunciators")) {
            annunciators();
        } else if (accept("annunciator")) {
            annunciator();
        } else if (accept("segment")) {
            segment_outline();
        } else if (accept("character")) {
            character();
        } else if (accept("matrix")) {
            matrix();
        } else {
            return size(kml_.lcd_size) || offset(kml_.lcd_offset);
        }
        return true;
    });
}

// The count follows the keyword directly; the block after it needs at least one size or offset.
void reader::digits() {
    kml_.digit_count = integer(1, 15);
    statements(1, [&] { return size(kml_.digit_size) || offset(kml_.digit_offset); });
}

void reader::segments() {
    statements(0, [&] {
        kml_xy_t at;
        kml_wh_t extent;
        if (offset(at)) {
            kml_.segments_offset = at;
        } else if (size(extent)) {
            kml_.segments_size = extent;
        } else if (accept("alpha")) {
            kml_.segments_alpha = true;
        } else if (accept("sign")) {
            // One above the index, so that 'a' becomes 1 and 0 is not the number of any letter.
            kml_.sign_segment = segment_letter() + 1;
        } else if (accept("segment")) {
            // Uses the same slots as segment_outline(), so a letter can have a colour here or an
            // outline there, but not both.
            kml_segment_t& segment = declare(kml_.segments[segment_letter()]);
            statements(1, [&] {
                expect("color");
                segment.color = color();
                return true;
            });
        } else {
            return image(kml_.segments_image);
        }
        return true;
    });
}

void reader::segment_outline() {
    const int letter = take(kml_token_kind::character).value;
    // Stays at its zero value for "scaled", and the branch below depends on that being the scaled
    // enumerator.
    kml_segment_kind kind{};
    if (accept("line")) {
        kind = kml_segment_kind::line;
    } else if (accept("rect")) {
        kind = kml_segment_kind::rect;
    } else {
        expect("scaled");
    }
    std::optional<kml_xy_t> at;
    std::optional<kml_wh_t> extent;
    std::optional<kml_rgb_t> ink;
    statements(0, [&] {
        // The test must come before emplace(), which sets the optional even if offset() then reads
        // nothing. The checks for missing parts further down would otherwise pass wrongly.
        if (sees("offset")) return offset(at.emplace());
        if (sees("size")) return size(extent.emplace());
        if (!accept("color")) return false;
        ink = color();
        return true;
    });

    // The slot is claimed after the block, so a letter out of range or already used is reported at
    // the line of "end".
    kml_segment_t& segment = declare(kml_.segments[in_range(letter, 'a', 'q') - 'a']);
    segment.kind = kind;
    if (kind == kml_segment_kind::scaled) {
        if (!ink) fail("scaled segment needs a color");
        if (!at || !extent) fail("scaled segment needs offset and size");
        segment.color = *ink;
        kml_.has_scaled_segment = true;
        // Goes to the fields that a segments block fills too, so whichever is read last holds for
        // the whole set.
        kml_.segments_offset = at;
        kml_.segments_size = extent;
    } else {
        if (!at || !extent) fail("segment needs offset and size");
        segment.offset = *at;
        segment.size = *extent;
    }
}

// The character is "default", a quoted character or a code from 0 to 255. declare() is not used,
// so a later definition replaces the mask of an earlier one.
void reader::character() {
    std::optional<uint32_t>* target = &kml_.default_character_mask;
    if (!accept("default")) {
        const bool quoted = peek().kind == kml_token_kind::character;
        const int code = quoted ? take().value : integer();
        target = &kml_.character_mask[in_range(code, 0, 255)];
    }
    expect("segment");
    uint32_t mask = 0;
    statements(1, [&] {
        // Bit 0 is 'a' and bit 16 is 'q': the letters 'a', 'b' and 'd' give 1 | 2 | 8 = 11.
        // Anything but a character token before "end" is a syntax error from take().
        mask |= 1u << segment_letter();
        return true;
    });
    *target = mask;
}

// Has no "end" of its own. An "end" written after the numbers would close the display section
// around it.
void reader::matrix() {
    kml_.matrix_cols = integer(1, 1024);
    kml_.matrix_rows = integer(1, 1024);
    expect("size");
    kml_.matrix_size.w = integer(1, 4096);
    kml_.matrix_size.h = integer(1, 4096);
}

// Reached from file() and from display(), and fills the same slots either way. Here each
// annunciator has its own "end" and the block has another.
void reader::annunciators() {
    statements(1, [&] {
        if (!accept("annunciator")) return image(kml_.annunciators_image);
        annunciator();
        return true;
    });
}

void reader::annunciator() {
    const int number = integer(0, 15);
    // The number is the slot, and a slot can be filled once in the whole skin, whether inside an
    // annunciators block or not.
    kml_annunciator_t& entry = declare(kml_.annunciators[number]);
    statements(
        1, [&] { return size(entry.size) || offset(entry.offset) || offset(entry.down, "down"); });
}

void reader::switch_section() {
    const int number = integer(0, 3);
    // Refers to the switch inside kml_, so the statements below write straight into the record.
    kml_switch_t& control = declare(kml_.switches[number]);
    statements(0, [&] {
        if (accept("default")) {
            control.default_position = integer(0, 3);
        } else if (accept("position")) {
            switch_position(control);
        } else {
            return size(control.size) || offset(control.offset);
        }
        return true;
    });
}

// Reads one position of the switch that switch_section() has just declared. The number indexes
// both positions and labels, and the block must hold at least one statement.
void reader::switch_position(kml_switch_t& control) {
    const int number = integer(0, 3);
    kml_switch_position_t& position = declare(control.positions[number]);
    statements(1, [&] {
        // Only an offset statement may set this optional; calling emplace() without looking would
        // set it for every position.
        if (sees("offset")) return offset(position.offset.emplace());
        if (accept("flag")) {
            position.flag = integer();
        } else if (accept("#@switchlabel")) {
            kml_rect_t label;
            label.x = integer(0, 4095);
            label.y = integer(0, 4095);
            label.width = integer(1, 4096);
            label.height = integer(1, 4096);
            // declare() guards the position but not the statements in it, so a repeated label
            // needs its own test.
            if (control.labels[number]) fail("duplicate switch label");
            control.labels[number] = label;
        } else {
            return image(position.image);
        }
        return true;
    });
}

void reader::button() {
    kml_button_t button;
    button.number = integer(-255, 255);
    // The count before adding must be 0 to 255, so the 256th button is the last. Tested early,
    // before the block of a surplus button is read.
    in_range(static_cast<int>(kml_.buttons.size()), 0, most_buttons - 1);
    statements(0, [&] {
        if (accept("type")) {
            button.type = integer();
        } else if (accept("outin")) {
            fail("OUTIN not supported");
        } else if (accept("keycode")) {
            button.keycode = integer();
        } else if (accept("virtual")) {
            button.is_virtual = true;
        } else if (accept("nohold")) {
            button.nohold = true;
        } else if (sees("onup") || sees("ondown")) {
            // The word is onup or ondown by now, so one comparison is enough. A second list for
            // the same event replaces the first.
            commands& list = take().text == "onup" ? button.onup : button.ondown;
            list = command_list(0);
            expect("end");
        } else {
            return image(button.image) || size(button.size) || offset(button.offset) ||
                   offset(button.down, "down");
        }
        return true;
    });
    kml_.buttons.push_back(std::move(button));
}

// Collects commands until "end" or "else" and leaves that word to the caller. An empty list is a
// syntax error, because command() runs first and finds no verb. A stray "else" fails in callers
// that go on to expect "end".
commands reader::command_list(int depth) {
    commands list;
    do {
        list.push_back(command(depth));
    } while (!sees("end") && !sees("else"));
    return list;
}

kml_command_t reader::command(int depth) {
    // Each row pairs a word with its kind, so the order of the rows does not matter.
    struct verb {
        std::string_view keyword;
        kml_command_kind kind;
    };
    constexpr verb verbs[] = {
        {"map", kml_command_kind::map},
        {"press", kml_command_kind::press},
        {"release", kml_command_kind::release},
        {"setflag", kml_command_kind::setflag},
        {"resetflag", kml_command_kind::resetflag},
        {"menuitem", kml_command_kind::menuitem},
        {"ifflag", kml_command_kind::ifflag},
        {"ifpressed", kml_command_kind::ifpressed},
    };
    // sees() takes nothing, so the verbs can be tried one after another; the match is taken
    // afterwards.
    const auto* found = std::find_if(std::begin(verbs), std::end(verbs),
                                     [&](const verb& verb) { return sees(verb.keyword); });
    if (found == std::end(verbs)) syntax_error();
    take();
    kml_command_t result;
    result.kind = found->kind;
    // The one verb with two arguments, and the one whose first may be a key name.
    if (result.kind == kml_command_kind::map) {
        result.arg = scancode();
        result.arg2 = integer();
        return result;
    }
    result.arg = integer();
    if (result.kind == kml_command_kind::ifflag || result.kind == kml_command_kind::ifpressed) {
        // Lists start at depth 0 and each branch adds one, so the 64th nested condition stands at
        // depth 63 and passes, while one inside it stands at 64 and fails.
        if (depth == deepest_condition) {
            fail(format_text("conditions nested more than %d deep", deepest_condition));
        }
        result.then_list = command_list(depth + 1);
        // The list before has stopped at "else" or "end". A single "end" closes the condition,
        // with or without an else branch.
        if (accept("else")) result.else_list = command_list(depth + 1);
        expect("end");
    }
    return result;
}

}  // namespace

std::optional<kml_t> read_kml_text(std::string_view text, std::string& message) {
    // Lives outside the try block, for explain() still needs its scanner to fetch the line at
    // fault.
    reader reader(text);
    try {
        return reader.file();
    } catch (const kml_fault& fault) {
        // Written only on failure; after a success the caller's string is as it was. Exceptions
        // other than kml_fault pass through.
        message = reader.explain(fault);
        return std::nullopt;
    }
}

std::optional<kml_t> read_kml_file(const std::string& path, std::string& message) {
    const auto text = read_whole(path, longest_file);
    if (!text) {
        message = path + ": The skin file cannot be read, or is larger than 1 MiB.";
        return std::nullopt;
    }
    auto kml = read_kml_text(*text, message);
    // Puts the path before the line number, as in "skin.kml:12: syntax error".
    if (!kml) message = path + ":" + message;
    return kml;
}
