// The words of a KML skin file.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

enum class kml_token_kind { integer, text, character, keyword, end };

struct kml_token {
    kml_token_kind kind = kml_token_kind::end;
    int value = 0;          // of an integer or a character
    std::string_view text;  // of a string, or the keyword in lower case
    int line = 1;
};

// A fault of the file: what is wrong, and in which line.
struct kml_fault {
    std::string message;
    int line = 0;
};

class kml_scanner {
public:
    explicit kml_scanner(std::string_view text) : text_(text) {}

    // Throws kml_fault for what is no word of the language.
    kml_token next();

    std::string_view line_text(int line) const;

private:
    kml_token number();
    kml_token quoted(char quote);
    kml_token word();
    kml_token integer(std::string_view digits, int base, bool negative = false);
    // The longest run from the current position whose bytes all satisfy the test.
    template <typename Test>
    std::string_view run(Test test);
    [[noreturn]] void fail(const char* message) const;

    std::string_view text_;
    size_t pos_ = 0;
    int line_ = 1;
};
