// The structure of a CFF table, and whether a charstring in it comes to an end.
#include "paint/cff.h"

#include <algorithm>

namespace {

// The bytes of an index at `at` when all its offsets are sound; `at` moves behind it.
std::optional<SfntBytes> read_index(const SfntBytes& cff, size_t& at) {
    // An index is a count of two bytes, an offset width of one byte, count + 1 offsets and then
    // the data. An empty one is the count alone, so it takes two bytes and has no width to check.
    size_t start = at, count = cff.u16(at);
    if (!cff.has(at, 2)) return std::nullopt;
    at += 2;
    if (count == 0) return cff.part(start, 2);
    // Offsets count from the byte before the data, hence the - 1. With count 2 and width 1 at
    // position 0, the offsets lie at 3 to 5 and data is 5, so offset 1 means byte 6.
    size_t width = cff.u8(at), offsets = at + 1, data = offsets + (count + 1) * width - 1;
    if (width < 1 || width > 4 || !cff.has(offsets, (count + 1) * width)) return std::nullopt;
    // Offsets start at 1 and may not fall. This keeps to - from in index_entry from wrapping below
    // zero.
    size_t before = 1;
    for (size_t i = 0; i <= count; ++i) {
        size_t offset = cff.get(offsets + i * width, width);
        if (offset < before || (i == 0 && offset != 1)) return std::nullopt;
        before = offset;
    }
    // The last offset is now in `before`. It counts one more than the data's length, so this range
    // ends with the last data byte.
    if (!cff.has(data, before)) return std::nullopt;
    at = data + before;
    // The part keeps its header and offsets, because index_entry and stb_truetype read them again.
    return cff.part(start, at - start);
}

// Takes an index that read_index has accepted and does not check its offsets again. A number past
// the end gives empty bytes.
SfntBytes index_entry(const SfntBytes& index, size_t i) {
    size_t count = index.u16(0), width = index.u8(2);
    if (i >= count) return {};
    size_t from = index.get(3 + i * width, width), to = index.get(3 + (i + 1) * width, width);
    return index.part(2 + (count + 1) * width + from, to - from);
}

// The integer operands before an operator of a dictionary; empty when it does not stand there.
std::vector<int64_t> dict_operands(const SfntBytes& dict, uint32_t wanted) {
    // Operands come before their operator, so they are gathered until one turns up and dropped
    // when it is not the wanted one.
    std::vector<int64_t> operands;
    for (size_t at = 0; at < dict.size();) {
        uint32_t b = dict.u8(at++);
        if (b == 28) {
            operands.push_back(dict.s16(at));
            at += 2;
        } else if (b == 29) {
            operands.push_back(static_cast<int32_t>(dict.u32(at)));
            at += 4;
        } else if (b == 30) {
            while (at < dict.size() && (dict.u8(at) & 15) != 15 && dict.u8(at) >> 4 != 15) ++at;
            // A real number is packed in half bytes and ends with one of 15. The loop stops at the
            // byte that holds it, and this steps over that byte.
            ++at;
            // The value of a real is not worked out. The 0 keeps its place, so that the number of
            // operands stays right.
            operands.push_back(0);
        } else if (b >= 32 && b <= 246) {
            // One byte covers -107 to 107: 32 gives -107, 139 gives 0 and 246 gives 107.
            operands.push_back(static_cast<int64_t>(b) - 139);
        } else if (b >= 247 && b <= 250) {
            // Two bytes carry on from there: 247 0 gives 108, and 250 255 gives 3 * 256 + 255 +
            // 108 = 1131. The next branch mirrors this for -108 to -1131.
            operands.push_back((b - 247) * 256 + dict.u8(at++) + 108);
        } else if (b >= 251 && b <= 254) {
            operands.push_back(-static_cast<int64_t>((b - 251) * 256 + dict.u8(at++) + 108));
        } else {
            // Operators of two bytes begin with 12. They get 0x100 added to their second byte, so
            // 12 6 becomes 0x106 and cannot be taken for the operator 6.
            uint32_t op = b == 12 ? 0x100 | dict.u8(at++) : b;
            if (op == wanted) return operands;
            operands.clear();
        }
    }
    return {};
}

enum DictOp : uint32_t {
    dict_charstrings = 17,
    dict_private = 18,
    dict_subrs = 19,
    dict_charstring_type = 0x106,
    dict_collection = 0x11e,
};

}  // namespace

// The header's third byte gives its size, and the first index starts there. Names, dictionaries,
// texts and global subroutines follow one another, and each read_index leaves `at` at the next, so
// the order of these calls is fixed.
std::optional<CffParts> read_cff(const SfntBytes& cff) {
    size_t at = cff.u8(2);
    if (!read_index(cff, at)) return std::nullopt;  // names
    auto dicts = read_index(cff, at);
    if (!dicts || !read_index(cff, at)) return std::nullopt;  // texts
    auto global = read_index(cff, at);
    if (!global) return std::nullopt;

    SfntBytes top = index_entry(*dicts, 0);
    // A dictionary that does not name a charstring type means type 2, so an empty result passes
    // the test below.
    auto type = dict_operands(top, dict_charstring_type);
    auto charstrings_at = dict_operands(top, dict_charstrings);
    if (!dict_operands(top, dict_collection).empty() || (!type.empty() && type[0] != 2) ||
        charstrings_at.size() != 1 || charstrings_at[0] <= 0)
        return std::nullopt;
    at = static_cast<size_t>(charstrings_at[0]);
    auto charstrings = read_index(cff, at);
    if (!charstrings) return std::nullopt;

    // The local subroutines stay empty unless a private dictionary points to some.
    CffParts parts{*charstrings, *global, {}};
    auto where = dict_operands(top, dict_private);
    // The operands are the size of the private dictionary and then its position in the table.
    if (where.size() == 2 && where[0] > 0 && where[1] > 0) {
        size_t start = static_cast<size_t>(where[1]);
        SfntBytes dict = cff.part(start, static_cast<size_t>(where[0]));
        auto subrs_at = dict_operands(dict, dict_subrs);
        if (subrs_at.size() == 1 && subrs_at[0] > 0) {
            // This position counts from the start of the private dictionary, while the others
            // count from the start of the table.
            at = start + static_cast<size_t>(subrs_at[0]);
            auto subrs = read_index(cff, at);
            if (!subrs) return std::nullopt;
            parts.local_subrs = *subrs;
        }
    }
    return parts;
}

// Follows the calls as the interpreter will, without drawing: nested calls can multiply a few bytes
// into hours.
bool charstring_ends(const CffParts& cff, uint32_t glyph) {
    // Counts passes of the loop, each of which takes one number or one operator. Bytes of a
    // subroutine count again at each call, which is what bounds nested calls.
    constexpr int most_bytes = 100'000;
    constexpr size_t deepest = 10, most_operands = 48;
    struct Place {
        SfntBytes code;
        size_t at;
    };
    std::vector<Place> callers;
    Place here{index_entry(cff.charstrings, glyph), 0};
    std::vector<float> stack;
    // Stems must be counted because the length of a mask depends on them.
    size_t hints = 0;
    bool in_header = true;
    for (int step = 0; step < most_bytes && here.at < here.code.size(); ++step) {
        uint32_t b = here.code.u8(here.at++);
        // Most operators use up the stack. Numbers, calls and returns keep it, so that a
        // subroutine can take operands from its caller and leave some behind.
        bool clear = true;
        if (b == 255 || b == 28 || b >= 32) {
            float value;
            if (b == 255) {
                // A fixed-point number with 16 bits of fraction: 0x00018000 is 1.5.
                value = static_cast<float>(static_cast<int32_t>(here.code.u32(here.at))) / 0x10000;
                here.at += 4;
            } else if (b == 28) {
                value = static_cast<float>(here.code.s16(here.at));
                here.at += 2;
            } else if (b <= 246) {
                value = static_cast<float>(static_cast<int>(b) - 139);
            } else {
                int low = static_cast<int>(here.code.u8(here.at++)) + 108;
                value = static_cast<float>(b <= 250 ? static_cast<int>(b - 247) * 256 + low
                                                    : -static_cast<int>(b - 251) * 256 - low);
            }
            if (stack.size() == most_operands) return false;
            stack.push_back(value);
            clear = false;
        } else if (b == 1 || b == 3 || b == 18 || b == 23) {  // stems
            // A stem takes two operands. An odd one in front is the glyph's width, which the
            // division drops: 5 operands are 2 stems.
            hints += stack.size() / 2;
        } else if (b == 19 || b == 20) {  // masks, with a bit a stem
            // Operands left before the first mask are stems without an operator of their own.
            if (in_header) hints += stack.size() / 2;
            in_header = false;
            // The mask's bytes must be skipped, or they would be read as operators. 9 stems need
            // (9 + 7) / 8 = 2 bytes.
            here.at += (hints + 7) / 8;
        } else if (b == 21 || b == 4 || b == 22) {  // moves
            in_header = false;
        } else if (b == 10 || b == 29) {  // calls of local and global subroutines
            if (stack.empty() || callers.size() == deepest) return false;
            const SfntBytes& index = b == 10 ? cff.local_subrs : cff.global_subrs;
            int count = static_cast<int>(index.u16(0));
            // Subroutine numbers are stored less a bias that depends on the count, so that more of
            // them fit in short operands. With 100 subroutines the bias is 107, and operand -107
            // calls number 0.
            int number = static_cast<int>(stack.back()) + (count >= 33900  ? 32768
                                                           : count >= 1240 ? 1131
                                                                           : 107);
            stack.pop_back();
            if (number < 0 || number >= count) return false;
            // `here` already stands behind the call operator, so a return goes on with the next
            // byte.
            callers.push_back(here);
            here = {index_entry(index, static_cast<size_t>(number)), 0};
            clear = false;
        } else if (b == 11) {  // return
            if (callers.empty()) return false;
            here = callers.back();
            callers.pop_back();
            clear = false;
        } else if (b == 14) {
            // The one way to succeed. Running out of steps, or of bytes in the current piece of
            // code, ends the loop and gives false.
            return true;
        } else if (b == 12) {
            ++here.at;
        }
        if (clear) stack.clear();
    }
    return false;
}
