/*
 * Adds whole programs at the bottom of HP-41 program memory, and reads that memory as a chain of
 * programs. hp41_chain copies the code out of the registers and cuts it at its ENDs;
 * hp41_registers_needed and append_programs start from that copy. append_programs checks the code
 * and the room, builds the new memory as one row of bytes, has the keys settled, closes the row
 * with a fresh .END. and links it. It writes the programs and the pointer back only after the last
 * check. check_new_program is a separate test that changes nothing.
 */
#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "programs/hp41/changes.h"
#include "programs/hp41/key_assignments.h"

namespace {

constexpr size_t permanent_end_size = 3;
constexpr uint8_t permanent_end_flags = 0x2D, end_flags = 0x0D;
// For a last program that so far had only the .END. behind it; its link is filled in later.
const hp41_bytes own_end{0xC0, 0x00, end_flags};

bool refuse(std::string& message, std::string reason) {
    message = std::move(reason);
    return false;
}

// Nulls between the last program and the .END. make room.
size_t write_position(const hp41_chain& chain) {
    size_t at = chain.code.size() - permanent_end_size;
    // The search must not pass the end of the last instruction: the final byte of an open program
    // may itself be zero, as an operand of 00 is, and would be taken for a gap.
    const size_t used = chain.last_is_open       ? chain.programs.back().used
                        : chain.programs.empty() ? 0
                                                 : chain.programs.back().end;
    while (at > used && chain.code[at - 1] == 0) --at;
    return at;
}

// The size of program memory when the .END. has found its place behind so many bytes.
size_t whole_registers(size_t bytes) {
    // Rounds up to full registers, with the .END. as the last 3 bytes: 10 bytes make 13, so 14,
    // and one null lies between.
    constexpr size_t size = hp41_register_bytes;
    return (bytes + permanent_end_size + size - 1) / size * size;
}

// Links all globals from a position on; none when two are too far apart.
bool link_globals(hp41_bytes& code, size_t from) {
    // The walk begins at the top even when only later links change, since the first of those needs
    // the position of the global before it. The topmost global gets 0, which ends the chain.
    std::optional<size_t> before;
    for (size_t at = 0; at < code.size();) {
        const size_t size = instruction_bytes(code, at);
        if (size == 0) return false;
        if (is_hp41_global(code[at])) {
            const size_t distance = before ? at - *before : 0;
            if (at >= from) {
                if (distance > hp41_longest_link) return false;
                hp41_set_link(code, at, distance);
            }
            before = at;
        }
        at += size;
    }
    return true;
}

bool is_name_character(char c) {
    constexpr std::string_view more = " %<>$-+*=?/^~\x0D\x1D";
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'e') || is_digit(c) ||
           more.find(c) != more.npos;
}

bool check_name(const hp41_ram_image& ram, hp41_code code, std::string& message) {
    const auto labels = hp41_labels(code);
    if (labels.empty() || labels[0].at != 0)
        return refuse(message, "Enter a valid HP-41 program name.");
    const std::string& name = labels[0].name;
    if (name.empty() || name.size() > 7 || labels[0].key != 0 || name.find('\0') != name.npos ||
        name.find_first_not_of(' ') == name.npos)
        return refuse(message, "Enter a valid HP-41 program name.");
    if (!std::ranges::all_of(name, is_name_character))
        return refuse(message, "Use HP-41 Alpha characters in the program name.");
    constexpr std::string_view local = "ABCDEFGHIJabcde";
    if (name.size() == 1 && local.find(name) != local.npos)
        return refuse(message, "That single letter is reserved for a local HP-41 label.");
    // Every global label in memory counts, not just the first of each program.
    for (const auto& label : hp41_labels(hp41_chain(ram).code))
        if (label.name == name) return refuse(message, "That program name is already in use.");
    return true;
}

}  // namespace

hp41_chain::hp41_chain(const hp41_ram_image& ram) : code(ram.programs()) {
    programs = hp41_programs_in(code);
    // The walk has to stop exactly behind the last byte. An instruction that is cut short, or
    // bytes behind the last END, leave the chain unsound.
    sound = !programs.empty() && programs.back().end == code.size();
    if (!sound) return;
    // The last range closes with the .END. itself. If it has instructions, it is a program without
    // an END of its own; if not, it is just the end of memory and is taken off the list.
    last_is_open = !programs.back().empty();
    if (!last_is_open) programs.pop_back();
    // Nulls above the first instruction belong to no program.
    if (programs.empty()) return;
    while (code[programs[0].start] == 0) ++programs[0].start;
}

std::optional<hp41_range> hp41_chain::place(size_t index) const {
    if (!sound) return std::nullopt;
    if (index < programs.size()) return programs[index];
    // The range includes the .END., so edit_program can put a first program in its place.
    if (index == 0) return hp41_range{0, code.size(), 0};
    return std::nullopt;
}

hp41_bytes hp41_chain::program(size_t index) const {
    if (index >= programs.size()) return {};
    const auto& range = programs[index];
    const bool open = last_is_open && index + 1 == programs.size();
    hp41_bytes bytes(code.begin() + static_cast<long>(range.start),
                     code.begin() + static_cast<long>(open ? range.used : range.end));
    // The nulls and the .END. are left out and an ordinary END put there, so that an open program
    // looks like any other.
    if (open) bytes.insert(bytes.end(), own_end.begin(), own_end.end());
    return bytes;
}

int hp41_registers_needed(const hp41_ram_image& ram, size_t bytes) {
    const hp41_chain chain(ram);
    const int free = ram.end() - free_address(ram);
    // Two counts are made and the larger one decides. This one takes the new bytes alone, rounded
    // up: 15 bytes are 3 registers.
    const auto without_gaps = static_cast<int>((bytes + 6) / hp41_register_bytes);
    const size_t own = chain.last_is_open ? own_end.size() : 0;
    // The other count takes the memory as append_programs will build it, less the registers it has
    // now. Where there is only a .END. in one register, 15 bytes and the .END. make 18, so 3
    // registers, which is 2 more.
    const size_t size = whole_registers(write_position(chain) + own + bytes);
    const int exact = static_cast<int>(size / hp41_register_bytes) - (ram.curtain() - ram.end());
    return std::max({without_gaps - free, exact - free, 0});
}

bool append_programs(hp41_ram_image& ram, hp41_code code, std::string& message) {
    const size_t usable = classify(code).usable_length;
    if (usable == 0) return refuse(message, "The file contains no usable HP-41 program.");
    if (!valid_layout(ram)) return refuse(message, "Cannot read the HP-41 program memory.");
    const hp41_chain chain(ram);
    if (!chain.sound) return refuse(message, "The HP-41 program memory is damaged.");
    if (const int needed = hp41_registers_needed(ram, usable); needed > 0)
        return refuse(
            message, format_text("Not enough program memory: %d more register(s) needed.", needed));

    const size_t start = write_position(chain);
    hp41_bytes all(chain.code.begin(), chain.code.begin() + static_cast<long>(start));
    if (chain.last_is_open) all.insert(all.end(), own_end.begin(), own_end.end());
    const size_t first = all.size();
    all.insert(all.end(), code.begin(), code.begin() + static_cast<long>(usable));
    hp41_forget_distances(all, first, all.size());
    // The size cannot be 0 here, which would keep the loop from moving on: the usable length stops
    // right behind an END, and classify got there by the same steps.
    for (size_t at = first; at < all.size(); at += instruction_bytes(all, at))
        if (is_hp41_end(all, at)) all[at + 2] = end_flags;
    settle_keys(ram, all, {first, all.size()}, false);
    all.resize(whole_registers(all.size()) - permanent_end_size);
    all.insert(all.end(), {0xC0, 0x00, permanent_end_flags});
    // From `start`, not `first`, because the END that an open program has just been given needs a
    // link too. The .END. must be in place by now to get its own.
    if (!link_globals(all, start))
        return refuse(message, "Two labels of the program are too far apart for an HP-41.");
    ram.set_programs(all);
    // The last byte before the new code, so the pointer stands in front of its first instruction;
    // -1 if memory was empty.
    ram.set_pointer(static_cast<int>(first) - 1);
    return true;
}

bool check_new_program(const hp41_ram_image& ram, hp41_code code, std::string& message) {
    if (code.size() < permanent_end_size || code.size() > hp41_code_limit)
        return refuse(message, "Missing or oversized HP-41 program.");
    // The size check above makes code[2] readable. A program that does not begin with a global
    // label has no name to check and goes on.
    if (is_hp41_global(code[0]) && code[2] >= 0xF0 && !check_name(ram, code, message)) return false;
    const auto programs = hp41_programs_in(code);
    // Bit 0x20 marks a .END., which a single new program must not bring along.
    if (programs.size() != 1 || programs[0].end != code.size() || code.back() & 0x20)
        return refuse(message, "Finish the new program with one END.");
    return true;
}
