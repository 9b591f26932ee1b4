// Module files of the HP-41: a header and up to 255 pages, in two layouts that differ in how they
// store a page's words. Texts come without the padding that follows them in the file.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

constexpr size_t mod1_header_bytes = 729;
constexpr size_t mod1_page_bytes = 5188;
constexpr size_t mod2_page_bytes = 8260;
constexpr size_t module_file_limit = mod1_header_bytes + 255 * mod2_page_bytes;

struct mod1_header {
    std::string file_format;  // "MOD1" or "MOD2"
    std::string title;
    std::string version;
    std::string part_number;
    std::string author;
    std::string copyright;
    std::string license;
    std::string comments;
    uint8_t category = 0;
    uint8_t hardware = 0;      // what the module brings beside its pages
    uint8_t mem_modules = 0;   // memory modules that are in it
    uint8_t xmem_modules = 0;  // extended memory modules that are in it
    uint8_t original = 0;
    uint8_t app_auto_update = 0;
    uint8_t num_pages = 0;
    std::array<uint8_t, 32> custom{};
};

// Where a page goes: 0 to 15, or one of these.
enum : uint8_t {
    page_anywhere = 0x1F,
    page_lower = 0x2F,  // of a pair
    page_upper = 0x3F,
    page_lower_in_port = 0x4F,  // the same, and the pair begins at an even page
    page_upper_in_port = 0x5F,
    page_in_sequence = 0x6F,
};

struct mod1_page {
    std::string name;
    std::string id;
    uint8_t page = 0;
    uint8_t page_group = 0;  // pages of one group are placed together; 0: none
    uint8_t bank = 0;        // 1 to 4
    uint8_t bank_group = 0;  // pages of one group switch banks together; 0: none
    uint8_t ram = 0;
    uint8_t write_protect = 0;
    uint8_t fat = 0;  // holds a table of functions
    std::array<uint16_t, 4096> words{};
    std::array<uint8_t, 32> custom{};
};

struct module_file {
    mod1_header header;
    std::vector<mod1_page> pages;
    std::string digest;  // SHA-256 of the whole file, in hexadecimal digits
};

// The whole file, checked; none with the reason, in words for the user.
std::optional<module_file> read_module_file(const std::string& path, std::string& error);

// Parts of a file's bytes, for those who need no more. Reading fails only when bytes are missing or
// a word has more than ten bits; the checks name every bad field on the standard error stream.
std::optional<mod1_header> mod1_read_file_header(std::string_view file);
bool mod1_validate_file_header(const mod1_header&, size_t file_length = 0);  // 0: not known
std::optional<mod1_page> mod1_read_page(std::string_view page);
std::optional<mod1_page> mod2_read_page(std::string_view page);
bool mod1_validate_page(const mod1_page&);
