// The registers of an HP-41 that has just been switched on, what its keys are assigned to, and
// programs made up at random.
#pragma once

#include <map>
#include <random>

#include "listing/hp41/assembler.h"
#include "programs/hp41/changes.h"

// Size is the number of data registers, which lie at the top of memory. With 17 the curtain is
// 0x200 - 17 = 0x1EF.
inline hp41_ram_image fresh_hp41(int size = 17) {
    hp41_ram_image ram;
    for (int address = 0; address < 0x200; ++address)
        ram.present[static_cast<size_t>(address)] = address < 0x10 || address >= 0xC0;
    const int curtain = 0x200 - size;
    // The curtain is in the upper three digits and the address of the final END, one register
    // below it, in the lower three: 0x1EF1EE for 17 registers.
    ram[13] = static_cast<uint64_t>(curtain) << 12 | static_cast<uint64_t>(curtain - 1);
    ram[curtain - 1] = 0xC0002D;
    ram[12] = static_cast<uint64_t>(curtain);
    // The last three digits are the register's own address, so one that was moved or overwritten
    // can be told.
    for (int address = curtain; address < 0x200; ++address)
        ram[address] = 0x01234567890000 + static_cast<uint64_t>(address);
    return ram;
}

// Whether the calculator looks for what the key is assigned to; nothing for keys that it lacks.
inline std::optional<bool> is_marked(const hp41_ram_image& ram, int key) {
    // Key 1 has bit 0 of digit 5 in register 10; key 9 has the same place in register 15. Keys 69
    // to 72 and 77 to 80 would need digit 14, which a register does not have.
    const int index = key - 1, digit = 5 + 2 * (index / 16) + index / 4 % 2;
    if (digit > 13) return std::nullopt;
    return ram[index & 8 ? 15 : 10] >> (4 * digit + index % 4) & 1;
}

// The labels and functions that have keys. None when two have the same, or the calculator does not
// look for them.
inline std::optional<std::map<int, std::string>> keys_of(const hp41_ram_image& ram) {
    std::map<int, std::string> keys;
    bool sound = true;
    for (const auto& label : hp41_labels(hp41_chain(ram).code))
        if (label.key && label.key <= 80) sound &= keys.emplace(label.key, label.name).second;
    // Assignment registers start at 0xC0 and have F as their top digit; the first without it ends
    // the list. Each has two halves of three bytes, with the key in the lowest byte, or 0 if that
    // half is free.
    for (int address = 0xC0; address < ram.end() && ram.byte(address, 6) >> 4 == 0xF; ++address)
        for (const int half : {0, 3})
            if (const int key = ram.byte(address, half))
                sound &= keys.emplace(key, std::to_string(ram.byte(address, half + 1))).second;
    // For keys without a mark, value_or() compares the map with itself, so they cannot make the
    // result unsound.
    for (int key = 1; key <= 80; ++key)
        sound &= is_marked(ram, key).value_or(keys.contains(key)) == keys.contains(key);
    return sound ? std::optional(keys) : std::nullopt;
}

// A text that fails to assemble fails the test but gives no bytes, so the caller goes on.
inline hp41_bytes assembled(const std::string& text) {
    std::string message;
    const auto code = qd_hp41_assemble(text, message);
    EXPECT_TRUE(code) << message;
    return code ? code->bytes : hp41_bytes{};
}

struct RandomCode {
    std::mt19937 random;
    int names = 0;

    // n must be above 0. The plain remainder gives the same programs for a seed on any platform,
    // which the standard distributions do not promise.
    int below(int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); }

    hp41_bytes instruction() {
        const auto byte = [&](int from, int count) {
            return static_cast<uint8_t>(from + below(count));
        };
        switch (below(8)) {
            case 0:
                return {byte(0x10, 10), byte(0x10, 10)};
            case 1:
                return {byte(0x90, 16), byte(0, 256)};
            case 2:
                return {byte(0xB1, 15), byte(0, 256)};
            case 3:
                return {byte(0xD0, 32), byte(0, 256), byte(0, 256)};
            case 4: {
                // The low digit is the number of characters, 1 to 4: 0xF3 is followed by three
                // bytes.
                hp41_bytes text{byte(0xF1, 4)};
                while (text.size() < static_cast<size_t>(text[0] & 15) + 1)
                    text.push_back(byte(0, 256));
                return text;
            }
            case 5:
                return {0x1E, 0xF2, byte('A', 26), byte('A', 26)};
            default:
                return {byte(0x40, 0x50)};
        }
    }
    hp41_bytes label(int key = 0) {
        // About one label in six repeats an earlier name, so duplicates occur.
        const bool again = names > 0 && below(6) == 0;
        const std::string name = "N" + std::to_string(again ? 1 + below(names) : ++names);
        // The length counts the key's byte as well as the name: N1 gives 0xF3.
        hp41_bytes label{0xC0, 0x00, static_cast<uint8_t>(0xF1 + name.size()),
                         static_cast<uint8_t>(key)};
        label.insert(label.end(), name.begin(), name.end());
        return label;
    }
    // With its END, and a null between numbers.
    hp41_bytes program(int longest, bool keys) {
        hp41_bytes code = label(keys && below(3) == 0 ? 1 + below(60) : 0);
        bool number = false;
        for (int count = below(longest); count > 0; --count) {
            const hp41_bytes next = below(12) == 0 ? label() : instruction();
            const bool is_number = is_hp41_digit(next[0]);
            // Without the null, two numbers in a row would run together into one.
            if (number && is_number) code.push_back(0);
            number = is_number;
            code.insert(code.end(), next.begin(), next.end());
        }
        code.insert(code.end(), {0xC0, 0x00, 0x0D});
        return code;
    }
};
