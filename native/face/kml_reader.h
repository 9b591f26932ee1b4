// The grammar of KML skins: each section of the file fills its part of the record.
#pragma once

#include <optional>

#include "base/unicode.h"
#include "face/kml.h"
#include "face/kml_scan.h"

class kml_reader {
public:
    // The scanner keeps a view of the text, not a copy, so the text must outlive the reader.
    explicit kml_reader(std::string_view text) : scanner_(text) {}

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
    int integer() { return take(kml_token_kind::integer).value; }
    int integer(int low, int high) { return in_range(integer(), low, high); }
    std::string text() { return as_utf8(take(kml_token_kind::text).text); }
    [[noreturn]] void fail(const std::string& message) { throw kml_fault{message, taken_.line}; }
    // Blames the token still ahead, where fail() blames the one already taken. The two can lie on
    // different lines.
    [[noreturn]] void syntax_error() { throw kml_fault{"syntax error", peek().line}; }
    int in_range(int value, int low, int high);

    // Values that several sections share
    bool image(std::string& out);
    bool offset(kml_xy_t& out, std::string_view keyword = "offset");
    bool size(kml_wh_t& out);
    kml_rgb_t color();
    int segment_letter();
    int scancode();
    // Fills an empty slot and returns a reference to the value inside it, so that the caller can
    // go on filling it. A second declaration of the same slot is a fault.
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
    std::vector<kml_command_t> command_list(int depth);
    kml_command_t command(int depth);

    kml_scanner scanner_;
    kml_token taken_;
    // One token of lookahead at most; empty when the next peek() has to scan.
    std::optional<kml_token> ahead_;
    kml_t kml_;
};

template <typename T>
T& kml_reader::declare(std::optional<T>& slot, T value) {
    if (slot) fail("duplicate KML definition");
    return slot.emplace(std::move(value));
}

template <typename Statement>
void kml_reader::statements(int least, Statement statement) {
    // With `least` 1 an immediate "end" is still handed to the statement, which has to refuse it.
    // The end of the text is a token of another kind than the keyword "end", so there too the loop
    // runs on until the statement returns false or throws.
    for (int count = 0; count < least || !sees("end"); count++) {
        if (!statement()) syntax_error();
    }
    expect("end");
}
