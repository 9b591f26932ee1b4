// The annotated map of the memory of an HP-41 or a Voyager: every register in a group, with what it
// holds, and the RAM pages of plugged-in modules.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct qdq_app;

enum class nut_ram_row : char {
    group = 'G',
    reg = 'R',
    empty_run = 'E',  // of registers or of rows of words, which follow folded below it
    module_page = 'M',
    words = 'W',  // eight words of such a page
};
struct qd_nut_ram_entry {
    int depth = 0;  // 1 within a group or a page, 2 within an empty run
    nut_ram_row kind = nut_ram_row::group;
    int address = 0;     // of a register, or of the first word
    uint64_t value = 0;  // of a register
    int page = 0;        // for words: the number of the module page, from the top
    std::array<uint16_t, 8> words{};
    std::string text;  // what it is
};

bool qd_nut_ram_supported(const qdq_app&);
int qd_nut_ram_digits(const qdq_app&);  // of an address
std::vector<qd_nut_ram_entry> qd_nut_ram_read(qdq_app&);

// "01 23 45 67 89 AB CD" and "000 3FF 1A2 0C4 000 000 000 000"
std::string qd_nut_ram_bytes(uint64_t value);
std::string qd_nut_ram_words_text(const std::array<uint16_t, 8>&);

// The same texts from a person, with any blanks. None with the reason.
std::optional<uint64_t> qd_nut_ram_parse(std::string_view text, std::string& error);
std::optional<std::array<uint16_t, 8>> qd_nut_ram_parse_words(std::string_view text,
                                                              std::string& error);

// On an HP-41 the display follows when it shows the register.
bool qd_nut_ram_set(qdq_app&, int address, std::string_view text, std::string& error);
std::optional<std::array<uint16_t, 8>> qd_nut_ram_row(qdq_app&, int page, int address);
bool qd_nut_ram_set_words(qdq_app&, int page, int address, std::string_view text,
                          std::string& error);
