// Writes module files for the tests, in both layouts.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <fstream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

// Describes a module in memory and turns it into the bytes of a MOD1 or MOD2 file. Fields are set
// directly, with() appends pages from a short text, bytes() lays everything out at fixed widths,
// and write() puts the result in the test directory. Page contents come from a formula, so a test
// can work out an expected word without keeping a copy.
struct written_page {
    int page = 0x1F;
    int group = 0;
    int bank = 1;
    int bank_group = 0;
    bool ram = false;
    bool write_protect = false;
    std::map<size_t, int> words{};  // in place of those that follow
    bool empty = false;             // the others are 0

    // The words differ from page to page, and the first is never 0.
    static int word(size_t page, size_t address) {
        return static_cast<int>((page + 1 + address * 37) & 0x3FF);
    }
    // A word given in the map wins over the empty flag, and that wins over the formula.
    int word_at(size_t page, size_t address) const {
        const auto own = words.find(address);
        return own != words.end() ? own->second : empty ? 0 : word(page, address);
    }
};

struct written_module {
    std::string title = "TEST";
    std::string part_number{};
    int hardware = 0;
    int mem_modules = 0;
    int xmem_modules = 0;
    int custom = 0;
    std::vector<written_page> pages{};
    bool wide = false;  // MOD2

    // Pages as text: the place in capital hexadecimal digits, then g for a group, b for a bank, k
    // for a bank group, r for RAM and p for protected RAM. "4Fg1 5Fg1 1Fb2r"
    written_module& with(const std::string& text) {
        std::istringstream words(text);
        for (std::string word; words >> word;) {
            written_page page;
            // Without a letter the search gives npos, and min turns that into the whole length. In
            // "1Fb2r" the number ends at 2 and reads as 0x1F; a small b could not be a digit, as
            // it starts the bank.
            const size_t end = std::min(word.find_first_of("gbkrp"), word.size());
            page.page = std::stoi(word.substr(0, end), nullptr, 16);
            for (size_t at = end; at < word.size(); ++at) {
                const char what = word[at];
                if (what == 'r' || what == 'p') page.ram = true;
                if (what == 'p') page.write_protect = true;
                // The increment steps over the digit, so a group, bank or bank group has one
                // digit.
                if (what == 'g') page.group = word[++at] - '0';
                if (what == 'b') page.bank = word[++at] - '0';
                if (what == 'k') page.bank_group = word[++at] - '0';
            }
            pages.push_back(page);
        }
        return *this;
    }

    std::string bytes() const {
        std::string file = wide ? "MOD2" : "MOD1";
        // The value must fit the width, since the difference is unsigned.
        const auto text = [&](const std::string& value, size_t width) {
            file += value;
            file.append(width - value.size(), '\0');
        };
        // The cast keeps the low byte, so the packing below needs no masks.
        const auto numbers = [&](std::initializer_list<int> values) {
            for (const int value : values) file += static_cast<char>(value);
        };
        text("", 1);
        text(title, 50);
        text("1A        ", 10);
        text(part_number, 20);
        text("", 50 + 100 + 200 + 255);
        // With the tag and text fields before them, these numbers stand at offsets 690 to 696.
        numbers({0, hardware, mem_modules, xmem_modules, 1, 0, static_cast<int>(pages.size())});
        numbers({custom});
        text("", 31);
        for (size_t n = 0; n < pages.size(); ++n) {
            const written_page& page = pages[n];
            text("PAGE", 20);
            text("", 9);
            numbers({page.page, page.group, page.bank, page.bank_group, page.ram,
                     page.write_protect, 0});
            // MOD1 packs four words of ten bits into five bytes, low bits first. The first page
            // begins with 1, 38, 75, 112, which become 01 98 B0 04 1C.
            for (size_t at = 0; at < 4096; at += 4) {
                int w[4];
                for (size_t k = 0; k < 4; ++k) w[k] = page.word_at(n, at + k);
                if (wide)
                    for (const int word : w) numbers({word >> 8, word});
                else
                    numbers({w[0], w[0] >> 8 | w[1] << 2, w[1] >> 6 | w[2] << 4,
                             w[2] >> 4 | w[3] << 6, w[3] >> 2});
            }
            text("", 32);
        }
        return file;
    }

    std::string write(const std::string& name) const {
        const std::string path = testing::TempDir() + name;
        // The unnamed stream closes at the end of the statement, so the file is complete when its
        // path is returned.
        std::ofstream(path, std::ios::binary) << bytes();
        return path;
    }
};
