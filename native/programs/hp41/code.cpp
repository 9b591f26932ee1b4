/*
 * Reads and rewrites HP-41 code as a row of instructions. Most functions share one walk:
 * instruction_bytes gives the size at a position, the walk moves on by it, and a size of 0, for an
 * instruction cut short, ends it. A start position therefore has to be the first byte of an
 * instruction. On this walk the code cuts programs apart, strips what running and packing leave
 * behind, and lists labels; the links between globals are coded and decoded here too. classify
 * walks with a Judge, which collects evidence from distances and nulls.
 */
#include "programs/hp41/code.h"

#include <algorithm>

namespace {

constexpr size_t register_bytes = 7;

bool is_short_goto(int byte) { return byte >= 0xB1 && byte <= 0xBF; }
bool is_long_jump(int byte) { return byte >= 0xD0 && byte <= 0xEF; }

// Whether the instruction is the label that a jump names by the operand of LBL.
bool is_label(hp41_code code, size_t at, int operand) {
    if (at >= code.size()) return false;
    constexpr int last_short = 14;  // LBL 14 and those before it are one byte
    // LBL 02 is the byte 03, but CF 02 names the same label, so a short number is tried in both
    // forms.
    return (operand <= last_short && code[at] == operand + 1) ||
           (code[at] == 0xCF && at + 1 < code.size() && code[at + 1] == operand);
}

struct Judge {
    hp41_code code;
    qd_hp41_probe& probe;

    // A distance that an instruction remembers, and whether its target is there.
    void met(size_t distance, bool forward, size_t from, int operand) {
        // A distance of 0 remembers no target and counts neither for nor against the code.
        if (distance == 0) return;
        probe.offsets_absent = false;
        // Tested before the subtraction below, which would wrap around for a distance that leads
        // above the first byte.
        const bool inside = forward || distance <= from;
        probe.offsets_valid &=
            inside && is_label(code, forward ? from + distance : from - distance, operand);
    }

    void jump(size_t at) {
        const int first = code[at], second = code[at + 1];
        if (is_short_goto(first)) {
            // The low four bits count registers, the next three single bytes, and the top bit
            // means backwards. B3 23 is GTO 02 with 3 * 7 + 2 = 23 bytes forward, counted from
            // behind the instruction.
            const int distance = 7 * (second & 0x0F) + (second >> 4 & 7);
            met(second ? static_cast<size_t>(distance) : 0, !(second & 0x80), at + 2, first - 0xB1);
        } else if (is_long_jump(first)) {
            // Coded like a link, but counted from the second byte of the jump. The third byte has
            // the direction in its top bit and the label in the others.
            met(hp41_link(code, at), !(code[at + 2] & 0x80), at + 1, code[at + 2] & 0x7F);
        } else if (is_hp41_end(code, at)) {
            const size_t link = hp41_link(code, at);
            if (link == 0) return;
            probe.offsets_absent = false;
            // The link of an END leads up only, and has to hit the first byte of a global.
            probe.offsets_valid &= link <= at && is_hp41_global(code[at - link]);
        }
    }

    void null(size_t at) {
        // Of two nulls in a row neither passes, since each has the other for a neighbour.
        probe.nulls_between_numbers &= at > 0 && is_hp41_digit(code[at - 1]) &&
                                       at + 1 < code.size() && is_hp41_digit(code[at + 1]);
    }

    void digit(size_t at) {
        if (at + 1 < code.size() && code[at + 1] != 0 && !is_hp41_digit(code[at + 1]))
            probe.numbers_followed_by_null = false;
    }
};

}  // namespace

std::vector<hp41_range> hp41_programs_in(hp41_code code) {
    std::vector<hp41_range> programs;
    hp41_range now;
    for (size_t at = 0; at < code.size();) {
        const size_t size = instruction_bytes(code, at);
        if (size == 0) break;
        at += size;
        if (is_hp41_end(code, at - size)) {
            now.end = at;
            programs.push_back(now);
            now = {at, at, at};
        } else if (code[at - size] != 0) {
            now.used = at;
        }
    }
    // Bytes behind the last END are in no range. Callers compare the last `end` with the size of
    // the code to notice them.
    return programs;
}

size_t hp41_link(hp41_code code, size_t at) {
    // Bit 0 of the first byte and the whole second byte count registers, bits 1 to 3 single bytes:
    // C4 03 is 3 * 7 + 2 = 23.
    return register_bytes * static_cast<size_t>((code[at] & 1) << 8 | code[at + 1]) +
           (code[at] >> 1 & 7);
}

void hp41_set_link(hp41_bytes& code, size_t at, size_t distance) {
    // The reverse: 23 becomes C4 03, and 3583, which is 511 registers and 6 bytes, becomes CD FF.
    // A longer distance would spill into the bits for single bytes. The first byte is made that of
    // a global, so this is not for GTO and XEQ.
    const size_t registers = distance / register_bytes;
    code[at] = static_cast<uint8_t>(0xC0 | distance % register_bytes << 1 | registers >> 8);
    code[at + 1] = static_cast<uint8_t>(registers);
}

bool is_hp41_memory(hp41_code code) {
    constexpr size_t end_size = 3;
    if (code.size() < end_size) return false;
    // Each step goes up by at least one byte, so the loop ends. A link of 0 is the top of the
    // chain; one that leads above the first byte is damage.
    for (size_t at = code.size() - end_size; is_hp41_global(code[at]);) {
        const size_t distance = hp41_link(code, at);
        if (distance == 0) return true;
        if (distance > at) return false;
        at -= distance;
    }
    return false;
}

hp41_bytes hp41_as_keyed(hp41_code from) {
    constexpr uint8_t permanent = 0x20, ordinary = 0x0D;
    hp41_bytes code;
    bool number = false, gap = false;
    for (size_t at = 0; at < from.size();) {
        const size_t size = instruction_bytes(from, at);
        if (size == 0) break;
        const bool digit = is_hp41_digit(from[at]);
        // A null is kept only where it parts two numbers, and only one of a run: digit, null,
        // null, digit becomes digit, null, digit.
        if (number && gap && digit) code.push_back(0);
        gap = from[at] == 0;
        if (!gap) {
            code.insert(code.end(), from.begin() + static_cast<long>(at),
                        from.begin() + static_cast<long>(at + size));
            number = digit;
            const size_t start = code.size() - size;
            if (is_hp41_global(code[start])) hp41_set_link(code, start, 0);
            // The mark of a .END. stays and the other flags get one fixed value, 09 becoming 0D
            // and 29 becoming 2D, so that a packed program equals the same one unpacked.
            if (is_hp41_end(code, start)) code.back() = (code.back() & permanent) | ordinary;
        }
        at += size;
    }
    hp41_forget_distances(code, 0, code.size());
    return code;
}

hp41_bytes hp41_without_keys(hp41_code program) {
    hp41_bytes code = hp41_as_keyed(program);
    // The fourth byte of a global label is its key.
    for (const auto& label : hp41_labels(code)) code[label.at + 3] = 0;
    return code;
}

void hp41_forget_distances(hp41_bytes& code, size_t start, size_t end) {
    for (size_t at = start; at < end;) {
        const size_t size = instruction_bytes(code, at);
        if (size == 0) return;
        if (is_short_goto(code[at])) {
            code[at + 1] = 0;
        } else if (is_long_jump(code[at])) {
            // The kind of jump and the number of its label must survive: E5 10 8A becomes E0 00
            // 0A.
            code[at] &= 0xF0;
            code[at + 1] = 0;
            code[at + 2] &= 0x7F;
        }
        at += size;
    }
}

std::vector<hp41_label> hp41_labels(hp41_code code) {
    std::vector<hp41_label> labels;
    for (size_t at = 0; at < code.size();) {
        const size_t size = instruction_bytes(code, at);
        if (size == 0) break;
        // The low half of the third byte counts the key and the letters, so F4 means a key and
        // three letters. Below F0 it is an END.
        if (is_hp41_global(code[at]) && code[at + 2] > 0xF0)
            labels.push_back({at,
                              code[at + 3],
                              {code.begin() + static_cast<long>(at) + 4,
                               code.begin() + static_cast<long>(at + size)}});
        at += size;
    }
    return labels;
}

std::string hp41_program_name(hp41_code program) {
    for (const auto& label : hp41_labels(program))
        if (!label.name.empty()) return label.name;
    return "";
}

qd_hp41_probe classify(hp41_code code) {
    qd_hp41_probe probe, so_far;
    // The judge writes into `so_far`, which is copied at each END, so what comes behind the last
    // END has no say in the result.
    Judge judge{code, so_far};
    for (size_t at = 0; at < code.size();) {
        const size_t size = instruction_bytes(code, at);
        if (size == 0) break;
        if (code[at] == 0)
            judge.null(at);
        else if (is_hp41_digit(code[at]))
            judge.digit(at);
        else if (size > 1)
            judge.jump(at);
        at += size;
        if (!is_hp41_end(code, at - size)) continue;
        probe = so_far;
        probe.usable_length = at;
    }
    if (probe.usable_length == 0) return {};
    using enum qd_hp41_probe::Kind;
    // A null behind every number is what some programs that write HP-41 code put there.
    const bool has_numbers = std::ranges::any_of(code.first(probe.usable_length), is_hp41_digit);
    // `numbers_followed_by_null` starts as true and stays so in code without numbers, hence the
    // test for `has_numbers`.
    const bool numbers_as_keyed =
        !(has_numbers && probe.numbers_followed_by_null) && probe.nulls_between_numbers;
    // One wrong distance settles the matter. If all are right, that is enough; only code that
    // remembers none is judged by its nulls.
    const bool is_native = probe.offsets_valid && (!probe.offsets_absent || numbers_as_keyed);
    probe.kind = is_native ? native : non_native;
    return probe;
}
