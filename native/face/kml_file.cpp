// A skin file as a whole, and its sections on the calculator and its picture.
#include <cstdio>

#include "base/files.h"
#include "base/text.h"
#include "face/kml_reader.h"

// Reads a whole skin, from a file or from text in memory, and returns the record or a message.
// read_kml_file() loads and checks the text, read_kml_text() runs a kml_reader over it and turns a
// thrown kml_fault into the message, and file() hands each section to its method by the opening
// keyword. The sections fill kml_, which file() moves out at the end, so a reader serves for one
// text.
kml_t kml_reader::file() {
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

    // Done after the last section, because the global section that names the image may follow the
    // display.
    if (kml_.has_scaled_segment && kml_.segments_image.empty()) kml_.segments_image = kml_.image;
    // A member is copied on return unless it is moved explicitly.
    return std::move(kml_);
}

void kml_reader::global() {
    // Ties a keyword to the member its text goes into, so another plain text needs only a row in
    // the table below.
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
            if (accept("credit")) {
                kml_.image_credit = text();
            } else {
                kml_.image = text();
            }
        } else if (accept("bitmap")) {
            kml_.image = text();
        } else if (accept("listing")) {
            // Takes the text and drops it, so that it is not met as the next statement.
            text();
        } else if (accept("orientation")) {
            orientation();
        } else if (accept("dmstyle")) {
            kml_.dm_style = true;
        } else if (accept("face")) {
            face();
        } else if (accept("overlay")) {
            expect("default");
            return image(kml_.overlay_image);
        } else if (accept("transparency")) {
            kml_.transparency = integer();
        } else if (accept("color")) {
            // Read before the call, since the order in which the two arguments would be evaluated
            // is not fixed.
            const int slot = integer(0, 1);
            declare(kml_.colors[slot], color());
        } else if (accept("print")) {
            // Goes to standard output during reading, so it appears even when a later line makes
            // the skin fail.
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

void kml_reader::orientation() {
    const std::string word = text();
    if (kml_.orientation != kml_orientation::none) fail("duplicate orientation");
    if (word == "horizontal") {
        kml_.orientation = kml_orientation::horizontal;
    } else if (word == "vertical") {
        kml_.orientation = kml_orientation::vertical;
    } else {
        fail("orientation must be horizontal or vertical");
    }
}

void kml_reader::face() {
    const std::string name = text();
    // An empty name means the slot is unset: the first face goes here, the second into face_file2,
    // and a third fails.
    if (kml_.face_file.empty()) {
        kml_.face_file = name;
    } else if (kml_.face_file2.empty()) {
        kml_.face_file2 = name;
    } else {
        fail("more than two faces");
    }
}

void kml_reader::terminal() {
    kml_.terminal_cols = integer();
    kml_.terminal_rows = integer();
    if (kml_.terminal_cols < 20 || kml_.terminal_cols > 132 || kml_.terminal_rows < 2 ||
        kml_.terminal_rows > 66) {
        fail("terminal COLS ROWS: 20-132 columns, 2-66 rows");
    }
}

void kml_reader::background() {
    statements(1, [&] {
        // Local values, so that the optional members stay unset unless their statement is present.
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

// The order is fixed here: offset, size, then cardclip and #@cardscale if wanted, then "end".
void kml_reader::rectangle(std::optional<kml_rect_t>& target, bool is_card) {
    kml_rect_t rect;
    expect("offset");
    rect.x = integer(0, 4095);
    rect.y = integer(0, 4095);
    expect("size");
    rect.width = integer(1, 4096);
    rect.height = integer(1, 4096);
    // Each number can be in range while the sum is not: 4000 + 96 passes, 4000 + 97 does not.
    in_range(rect.x + rect.width, 1, 4096);
    in_range(rect.y + rect.height, 1, 4096);

    const bool clipped = accept("cardclip");
    if (clipped) {
        for (int& value : kml_.card_clip) value = integer(0, 4095);
    }
    // 0 stands for no scale given, as the statement itself accepts only 1 to 100.
    int scale = 0;
    if (accept("#@cardscale")) scale = integer(1, 100);
    expect("end");

    if (clipped) {
        if (!is_card) fail("cardclip requires a card rectangle");
        in_range(kml_.card_clip[0] + kml_.card_clip[1], 0, rect.width - 1);
        in_range(kml_.card_clip[2] + kml_.card_clip[3], 0, rect.width - 1);
    }
    if (scale != 0 && !is_card) fail("cardscale requires a card rectangle");
    if (is_card) kml_.card_scale = scale;
    if (target) fail("duplicate skin rectangle");
    target = rect;
}

std::optional<kml_t> read_kml_text(std::string_view text, std::string& message) {
    // Declared outside the try block, because the handler asks it to explain the fault.
    kml_reader reader(text);
    try {
        return reader.file();
    } catch (const kml_fault& fault) {
        message = reader.explain(fault);
        return std::nullopt;
    }
}

std::optional<kml_t> read_kml_file(const std::string& path, std::string& message) {
    // 1 << 20 is 1048576 bytes, the 1 MiB named in the message; change both together.
    constexpr size_t longest_file = 1 << 20;
    const auto text = read_text(path, longest_file);
    if (!text) {
        message = path + ": The skin file cannot be read, or is larger than 1 MiB.";
        return std::nullopt;
    }
    // A zero byte marks the file as binary, and it is turned away before the reader sees it.
    if (text->find('\0') != text->npos) {
        message = real_path(path) + ": This is no skin, for it is no text.";
        return std::nullopt;
    }
    auto kml = read_kml_text(*text, message);
    // The message from read_kml_text() is kept and the path put before it.
    if (!kml) message = real_path(path) + ":" + message;
    return kml;
}
