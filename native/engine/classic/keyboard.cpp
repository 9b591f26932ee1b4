// The keyboard: a matrix whose wires form the ROM address that the microcode jumps to. A key's code
// has its row in bits 0..2 and its column above.
#include <algorithm>
#include <bit>

#include "engine/classic/classic.h"

namespace {
constexpr size_t most_keys = 16;
}

// Held keys connect rows and columns. All columns that hang together with the highest row pull
// their address lines.
int classic_matrix_address(const std::vector<uint8_t>& held_keys) {
    const auto row_of = [](uint8_t key) { return key & 7; };
    const auto column_of = [](uint8_t key) { return key >> 3; };
    int row = -1;
    for (const uint8_t key : held_keys) row = std::max(row, row_of(key));
    if (row < 0) return classic_no_key;

    uint32_t rows = 1u << row, columns = 0;
    for (int before = -1; before != std::popcount(rows) + std::popcount(columns);) {
        before = std::popcount(rows) + std::popcount(columns);
        for (const uint8_t key : held_keys) {
            const uint32_t in_row = 1u << row_of(key), in_column = 1u << column_of(key);
            if (!(rows & in_row) && !(columns & in_column)) continue;
            rows |= in_row;
            columns |= in_column;
        }
    }
    int address = 0;
    for (int column = 0; column < 32; ++column)
        if (columns >> column & 1) address |= column;
    return address << 3 | row;
}

void classic_key(classic_state& r, uint32_t code, bool pressed) {
    if (code == all_keys_up)
        r.held_keys.clear();
    else if (code > 255)
        return;
    else
        std::erase(r.held_keys, code);
    if (pressed && code != all_keys_up && r.held_keys.size() < most_keys)
        r.held_keys.push_back(static_cast<uint8_t>(code));
    r.keys_changed = true;
}

// Without a key the last address stays.
void classic_latch_keys(classic_state& r) {
    r.keys_changed = false;
    r.key_flag = !r.held_keys.empty();
    if (r.key_flag) r.key_buf = static_cast<uint32_t>(classic_matrix_address(r.held_keys));
}
