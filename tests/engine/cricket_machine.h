// A small HP-01 for the tests, with a key for each code from 1 to 99 and a host whose clocks the
// test moves.
#pragma once

#include "engine/cricket/cricket.h"
#include "machine.h"

class CricketMachine : public Machine<cricket_state> {
public:
    // With words, the firmware that starts at once.
    explicit CricketMachine(const std::vector<rom_line>& firmware = {},
                            const std::string& arch_variant = "0") {
        open("<calcdef version='1.0' arch='cricket' platform='cricket' model='01' arch_variant='" +
                 arch_variant +
                 "'><chip id='act' type='cricket_act'><inst_clock freq='153600'/></chip>" +
                 keyboard() + "</calcdef>",
             [this](int digits, const segment_words& words) {
                 shown.clear();
                 for (int n = 0; n < digits; ++n) shown += character(words[static_cast<size_t>(n)]);
             });
        r().host = {[] { return wall_us; }, [] { return elapsed_us; }};
        r().clock_offset_us = 0;
        wall_us = noon;
        elapsed_us = 0;
        for (const rom_line& word : firmware) sim_write_rom(*sim, 0, word.address, word.word);
        sim_reset(*sim);
        sim_start(*sim);
    }

    // The host's clocks move, and the processor looks at them.
    void wait(int64_t us) {
        wall_us += us;
        elapsed_us += static_cast<uint64_t>(us);
        r().cycles_to_look = 0;
        sim_advance(*sim, 1);
    }

    std::string shown;  // the display as text; "^" is a minus with a point

    static constexpr int64_t second = 1'000'000;
    static constexpr int64_t noon = 12 * 3600 * second;  // on the first day of 1970
    static inline int64_t wall_us = noon;
    static inline uint64_t elapsed_us = 0;

private:
    static char character(uint64_t word) {
        const std::pair<uint64_t, char> glyphs[] = {
            {0, ' '},   {63, '0'},     {6, '1'},    {91, '2'},      {79, '3'},
            {102, '4'}, {109, '5'},    {125, '6'},  {7, '7'},       {127, '8'},
            {111, '9'}, {0x4000, '.'}, {0x40, '-'}, {0x14000, ':'}, {0x4040, '^'}};
        for (const auto& [segments, c] : glyphs)
            if (segments == word) return c;
        return '?';
    }
};
