/*
 * Drives a simulated calculator as a person would: legends of keys go in and the text on the
 * display comes out. The constructor opens the definition, starts the simulation and runs it until
 * the processor sleeps, so that the first press meets a sleeping one. A press holds a key down,
 * lets it go and waits for sleep again. What is lit is then decoded from the segment words in the
 * simulation, while x and the operands go straight to its memory.
 */
#include "calculator.h"

#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "engine/chip.h"
#include "engine/memory.h"

namespace {

const std::map<std::string, int> keys = {
    {"ON", 41}, {"+", 40},    {"-", 30},   {"*", 20},     {"/", 10},   {"sqrt", 14}, {"x<>y", 34},
    {"Rv", 24}, {"LSTx", 25}, {"CLx", 35}, {"ENTER", 36}, {"STO", 44}, {"RCL", 45},  {"FIX", 15},
    {"0", 47},  {"1", 37},    {"2", 38},   {"3", 39},     {"4", 27},   {"5", 28},    {"6", 29},
    {"7", 17},  {"8", 18},    {"9", 19},   {".", 48},     {"CHS", 16}, {"EEX", 26},  {"<-", 49},
};

const std::map<uint64_t, char> characters = {
    {0, ' '},    {0x40, '-'}, {0x3F, '0'}, {0x06, '1'}, {0x5B, '2'},
    {0x4F, '3'}, {0x66, '4'}, {0x6D, '5'}, {0x7D, '6'}, {0x07, '7'},
    {0x7F, '8'}, {0x6F, '9'}, {0x79, 'E'}, {0x50, 'r'}, {0x5C, 'o'},
};

constexpr int x_register = 0x11, y_register = 0x12;
constexpr int longest_wait = 5000;

}  // namespace

calculator::calculator() {
    std::string error;
    sim = sim_init(RPN_DEFINITION, {}, error);
    if (!sim) throw std::runtime_error(error);
    sim_start(*sim);
    int cycles = 0;
    sleep(cycles);
}

bool calculator::asleep() const { return sim_register(*sim->chips[0], "awake") == 0; }

// Counts on from the caller's cycles in steps of 10 and gives up at longest_wait. The count goes
// back through the reference because ASSERT_TRUE needs a function that returns void.
void calculator::sleep(int& cycles) {
    for (; !asleep() && cycles < longest_wait; cycles += 10) sim_advance(*sim, 10);
    ASSERT_TRUE(asleep()) << "the processor does not go to sleep";
}

void calculator::press(const std::string& legends) {
    std::istringstream list(legends);
    for (std::string legend; list >> legend;) {
        const int code = keys.at(legend);
        sim_key(*sim, code, true);
        // The count begins with the 40 cycles for which the key is held, so longest_key covers the
        // time from the press and not from the release.
        int cycles = 40;
        sim_advance(*sim, 40);
        sim_key(*sim, code, false);
        sleep(cycles);
        longest_key = std::max(longest_key, cycles);
    }
}

std::string calculator::text() const {
    std::string text;
    for (size_t cell = 0; cell < static_cast<size_t>(sim->display_digits); ++cell) {
        const uint64_t word = sim->display_segments[cell];
        const auto found = characters.find(word & 0x7F);
        text += found == characters.end() ? '?' : found->second;
        // Bit 7 alone is a point and bits 7 and 8 together are a comma. Bit 8 alone fits neither
        // and becomes a question mark.
        if (word & 0x180) text += word & 0x100 ? word & 0x80 ? ',' : '?' : '.';
    }
    // Only the blanks at the two ends go; those between a number and its exponent stay. A dark
    // display gives an empty string.
    const size_t first = text.find_first_not_of(' ');
    return first == std::string::npos ? ""
                                      : text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

std::string calculator::annunciators() const {
    static const char* const names[] = {"", "STO", "RCL", "FIX"};
    std::string lit;
    // An annunciator is bit 17 of a cell's word. Cells 1 to 3 have names, cell 0 adds nothing, and
    // a lit one in cells 4 to 10 shows up as a question mark.
    for (size_t n = 0; n < 11; ++n)
        if (sim->display_segments[n] >> 17 & 1) lit += n < 4 ? names[n] : "?";
    return lit;
}

uint64_t calculator::x() const { return sim_read_ram(*sim, x_register).value(); }

void calculator::set_operands(uint64_t y, uint64_t x) {
    sim_write_ram(*sim, y_register, y);
    sim_write_ram(*sim, x_register, x);
}
