/*
 * Replaces, deletes and imports programs in HP-41 program memory, and shows one as listing text.
 * edit_program is the centre: it builds the whole memory as a row of bytes with the new code in
 * place, follows the program pointer into it, settles the keys, and lets a Packer close gaps and
 * renew links. Programs and pointer are written last, after the check for room. import_programs
 * calls it for a name that is already there and append_programs for others; replace_labels calls
 * it with no code. Every call of edit_program reads the memory afresh.
 */
#include <algorithm>

#include "base/text.h"
#include "listing/hp41/disassembler.h"
#include "programs/hp41/changes.h"
#include "programs/hp41/key_assignments.h"

namespace {

constexpr size_t end_size = 3;
constexpr uint8_t permanent = 0x20;

bool refuse(std::string& message, std::string reason) {
    message = std::move(reason);
    return false;
}

bool is_permanent_end(hp41_code code, size_t at) {
    return is_hp41_end(code, at) && code[at + 2] & permanent;
}

// The code as it may stand in the place of a program.
bool check_code(hp41_code code, std::string& message) {
    size_t last = 0;
    for (size_t at = 0; at < code.size();) {
        const size_t size = instruction_bytes(code, at);
        if (size == 0)
            return refuse(message, format_text("Truncated HP-41 instruction at byte %zu.", at + 1));
        if (is_permanent_end(code, at) && at + size < code.size())
            return refuse(message, "The permanent .END. must be last in memory.");
        last = at;
        at += size;
    }
    // `last` is the start of the final instruction, so even a single null behind the END is
    // refused. Empty code fails here too; edit_program leaves out this check when it deletes.
    return is_hp41_end(code, last) || refuse(message, "The listing must finish with END.");
}

// Instructions, a number being one.
struct Step {
    size_t at = 0, size = 0;
};
std::vector<Step> steps_of(hp41_code code) {
    std::vector<Step> steps;
    for (size_t at = 0; at < code.size();) {
        size_t size = instruction_bytes(code, at);
        // A run of digits becomes one step. A null ends the run, so two numbers parted by one are
        // two steps, while the null itself is none.
        if (is_hp41_digit(code[at]))
            while (at + size < code.size() && is_hp41_digit(code[at + size])) ++size;
        if (size == 0) break;
        if (code[at] != 0) steps.push_back({at, size});
        at += size;
    }
    return steps;
}

// But for what the calculator itself changes: links, and the marks of an END.
bool alike(hp41_code a, hp41_code b) {
    if (a.size() != b.size() || !is_hp41_global(a[0]) || !is_hp41_global(b[0]))
        return std::ranges::equal(a, b);
    // Leaves out bits 0x02 and 0x04, which Packer clears: 0D and 09 are alike, 2D and 0D are not.
    constexpr int lasting = 0xF9;
    if (is_hp41_end(a, 0) && is_hp41_end(b, 0)) return (a[2] & lasting) == (b[2] & lasting);
    // Only the two bytes of the link are left out, so a label with another key is a different
    // step.
    return std::ranges::equal(a.subspan(2), b.subspan(2));
}

// Where a position in the old program is in the new one: on the same instruction, or in front of
// the first that changed.
int follow(hp41_bytes before, hp41_code now, size_t position) {
    // A jump that has run must equal the same jump without its distance, so the copy of the old
    // program forgets them all.
    hp41_forget_distances(before, 0, before.size());
    const auto old_steps = steps_of(before), new_steps = steps_of(now);
    const auto same = [&](const Step& a, const Step& b) {
        return alike(hp41_code(before).subspan(a.at, a.size), now.subspan(b.at, b.size));
    };
    const size_t most = std::min(old_steps.size(), new_steps.size());
    // Equal steps are counted from the front, then from the back, without counting one twice. If a
    // step is inserted behind the second of five, head is 2 and tail is 3.
    size_t head = 0, tail = 0;
    while (head < most && same(old_steps[head], new_steps[head])) ++head;
    while (tail < most - head &&
           same(old_steps[old_steps.size() - 1 - tail], new_steps[new_steps.size() - 1 - tail]))
        ++tail;
    for (size_t i = 0; i < old_steps.size(); ++i) {
        const auto& step = old_steps[i];
        if (position >= step.at + step.size) continue;
        const bool in_tail = i >= old_steps.size() - tail;
        // The position is now in this step or in the nulls before it. Nulls and changed steps have
        // no counterpart in the new program, so the end of the equal head is used instead.
        if (position < step.at || (i >= head && !in_tail)) break;
        // Steps of the tail are counted from the back: with five old and six new steps, index 3
        // becomes 4.
        const size_t there = in_tail ? i + new_steps.size() - old_steps.size() : i;
        return static_cast<int>(new_steps[there].at + position - step.at);
    }
    // The last byte of the last equal step, which puts the pointer in front of the change. -1 is
    // the byte before the program, and also the answer when there is no new code.
    return head == 0 ? -1 : static_cast<int>(new_steps[head - 1].at + new_steps[head - 1].size) - 1;
}

// Program memory without the nulls that deleted instructions leave, and with new links.
class Packer {
public:
    hp41_bytes code;
    std::optional<int> pointer;

    // `edited_*`: the program that is new; all distances in it have to be found again.
    void pack(hp41_code from, size_t edited_start, size_t edited_end, std::optional<int> at_now) {
        if (at_now == -1) pointer = -1;  // above the first byte
        size_t nulls = 0;
        for (size_t at = 0; at < from.size();) {
            const size_t size = from[at] == 0 ? 1 : instruction_bytes(from, at);
            if (from[at] == 0) {
                ++nulls;
                // A pointer inside a gap moves back to the last byte that has been kept.
                if (at_now == static_cast<int>(at)) pointer = static_cast<int>(code.size()) - 1;
                ++at;
                continue;
            }
            if (nulls > 0) close_gap(nulls, from[at], is_hp41_end(from, at));
            nulls = 0;
            // One instruction of the new code marks its program until the END is reached. For a
            // deletion the range is empty and marks nothing.
            changed |= at >= edited_start && at < edited_end;
            // The pointer keeps its place within the instruction while that moves up.
            if (at_now && *at_now >= static_cast<int>(at) && *at_now < static_cast<int>(at + size))
                pointer = *at_now - static_cast<int>(at) + static_cast<int>(code.size());
            const size_t start = code.size();
            code.insert(code.end(), from.begin() + static_cast<long>(at),
                        from.begin() + static_cast<long>(at + size));
            number_last = is_hp41_digit(from[at]);
            if (is_hp41_global(from[at])) link(start);
            at += size;
        }
    }

    // The .END. goes to the end of a register.
    void place_permanent_end() {
        // Flags and link have to be read before the old .END. is cut off.
        const uint8_t flags = code.back() | permanent;
        const size_t end = code.size() - end_size;
        const size_t distance = hp41_link(code, end);
        code.resize(end);
        while ((code.size() + end_size) % hp41_register_bytes != 0) code.push_back(0);
        const size_t place = code.size();
        code.insert(code.end(), {0xC0, 0x00, flags});
        // The nulls lengthen the link: with 10 bytes in front of the .END., one null fills two
        // registers, and a link of 4 becomes 5. A link of 0 has nothing above to point to and
        // stays.
        if (distance) hp41_set_link(code, place, distance + place - end);
        if (pointer && *pointer >= static_cast<int>(end)) pointer = static_cast<int>(place);
    }

private:
    // A null parts two numbers; any other only takes room.
    void close_gap(size_t nulls, int next, bool before_end) {
        // Nulls in front of a program's first instruction just go: its instructions all move
        // together, so the distances between them stay right.
        if (code.size() == program) return;
        const bool parts_numbers = number_last && is_hp41_digit(next);
        if (parts_numbers) code.push_back(0);
        // A single null between numbers is written again and moves nothing, but of three, two go.
        // Any other gap shifts the code behind it, which matters unless only the END is left,
        // since a remembered jump leads to a label.
        changed |= parts_numbers ? nulls > 1 : !before_end;
    }

    void link(size_t at) {
        // Distances are measured in the packed code, so this has to follow the copying. The first
        // global of all gets 0.
        hp41_set_link(code, at, previous ? at - *previous : 0);
        previous = at;
        if (!is_hp41_end(code, at)) return;
        constexpr int ordinary = 0x99, to_decompile = 0x02, to_pack = 0x04;
        uint8_t& flags = code[at + 2];
        // 09, 0D and the 2D of a .END. pass this test. An END with other bits is left with its
        // flags as they are.
        const bool is_ordinary = (flags & ordinary) == 0x09;
        // Only at the END is it known whether anything in the program has moved. If so, its
        // distances are dropped as a whole, from its first byte on.
        if (changed || (is_ordinary && flags & to_decompile))
            hp41_forget_distances(code, program, code.size());
        if (is_ordinary) flags &= static_cast<uint8_t>(~(to_decompile | to_pack));
        program = code.size();
        changed = false;
    }

    size_t program = 0;  // where the one begins that is being written
    bool changed = false;
    bool number_last = false;
    std::optional<size_t> previous;  // END or label
};

}  // namespace

std::optional<std::string> hp41_resident_text(const hp41_ram_image& ram, size_t index) {
    if (!valid_layout(ram)) return std::nullopt;
    const hp41_chain chain(ram);
    const auto place = chain.place(index);
    if (!place) return std::nullopt;
    if (chain.programs.empty()) return "";
    hp41_bytes code(chain.code.begin() + static_cast<long>(place->start),
                    chain.code.begin() + static_cast<long>(place->end));
    // A program that has run is the same program.
    hp41_forget_distances(code, 0, code.size());
    hp41_editor_view view;
    // The program above closes with an END of three bytes, so the global before this code begins
    // that far in front of it.
    if (index > 0) view.previous_global = end_size;
    return qd_hp41_disassemble_editor(code, view);
}

bool edit_program(hp41_ram_image& ram, size_t index, hp41_code code, std::string& message) {
    if (code.size() > hp41_code_limit)
        return refuse(message, "Missing or oversized HP-41 program.");
    if (!valid_layout(ram)) return refuse(message, "Cannot locate this program in HP-41 RAM.");
    const hp41_chain chain(ram);
    const auto place = chain.place(index);
    if (!place) return refuse(message, "Cannot locate this program in HP-41 RAM.");
    if (code.empty() && index >= chain.programs.size())
        return refuse(message, "No HP-41 program selected.");
    const hp41_bytes before(chain.code.begin() + static_cast<long>(place->start),
                            chain.code.begin() + static_cast<long>(place->end));
    if (std::ranges::equal(code, before)) return true;
    if (!code.empty() && !check_code(code, message)) return false;
    const hp41_bytes keyed = hp41_as_keyed(code), plain = hp41_without_keys(code);
    // Keys count only if the code names some. Code without keys for a program whose labels are
    // assigned is the same program, and leaves the assignments alone.
    const bool asks_for_keys = keyed != plain && keyed != hp41_as_keyed(before);
    const bool same = !chain.programs.empty() && plain == hp41_without_keys(before);
    if (same && !asks_for_keys) return true;

    const bool was_last = place->end == chain.code.size();
    const bool ends_memory = !code.empty() && code.back() & permanent;
    size_t cut = place->end;
    // The code brings its own .END. but the old program did not reach the end of memory. That
    // works only if nothing but the bare .END. follows, which is then cut away, or there would be
    // two.
    if (ends_memory && !was_last) {
        if (index + 1 < chain.programs.size())
            return refuse(message,
                          "Another program follows this one. Use END here and .END. at the end of "
                          "memory.");
        cut = chain.code.size();
    }
    hp41_bytes all(chain.code.begin(), chain.code.begin() + static_cast<long>(place->start));
    all.insert(all.end(), code.begin(), code.end());
    all.insert(all.end(), chain.code.begin() + static_cast<long>(cut), chain.code.end());
    // The old .END. went with the last program, and the new code has only an END, or there is
    // none.
    if (was_last && !ends_memory) all.insert(all.end(), {0xC0, 0x00, 0x2D});

    std::optional<int> pointer = ram.pointer();
    // A pointer above the program stays. Inside, follow() looks for the same instruction; below,
    // it shifts by the change in size, so 20 bytes in place of 26 move it by -6. The result is a
    // position in `all`, which Packer then translates into the packed code.
    if (pointer && *pointer >= static_cast<int>(place->start)) {
        const auto start = static_cast<int>(place->start);
        if (*pointer < static_cast<int>(place->end))
            pointer = start + follow(before, code, static_cast<size_t>(*pointer - start));
        else if (cut == chain.code.size())
            pointer = static_cast<int>(all.size()) - 1;
        else
            pointer = *pointer + static_cast<int>(code.size()) - static_cast<int>(before.size());
    }

    // Taken from the old bytes, since `all` no longer has these labels, and noted before
    // settle_keys sees the new code.
    const auto labels = hp41_labels(before);
    ram.gone.insert(ram.gone.begin(), labels.begin(), labels.end());
    settle_keys(ram, all, {place->start, place->start + code.size()}, true);
    const auto free = compact_buffers(ram);
    if (!free) return refuse(message, "Invalid HP-41 I/O buffer length below program memory.");
    Packer packer;
    packer.pack(all, place->start, place->start + code.size(), pointer);
    packer.place_permanent_end();
    // Programs reach down from the curtain: with the curtain at 200, 21 bytes are 3 registers and
    // end at 197. If `free` is 199, 2 registers are missing.
    const int end = ram.curtain() - static_cast<int>(packer.code.size() / hp41_register_bytes);
    if (end < *free)
        return refuse(message, format_text("Program memory needs %d more register(s). Reduce SIZE "
                                           "or shorten the listing.",
                                           *free - end));
    ram.set_programs(packer.code);
    // A pointer that was unknown before stays unknown.
    ram.set_pointer(pointer ? packer.pointer : std::nullopt);
    return true;
}

std::optional<std::vector<size_t>> import_programs(hp41_ram_image& ram, hp41_code code,
                                                   std::string& message) {
    const auto fail = [&](const char* reason) {
        message = reason;
        return std::nullopt;
    };
    if (code.empty()) return fail("Missing HP-41 program listing.");
    if (!valid_layout(ram)) return fail("Cannot read the HP-41 program memory.");
    const auto programs = hp41_programs_in(code);
    if (programs.empty() || programs.back().end != code.size())
        return fail("The listing must finish with END.");
    std::vector<size_t> stored;
    for (const auto& range : programs) {
        hp41_bytes program(code.begin() + static_cast<long>(range.start),
                           code.begin() + static_cast<long>(range.end));
        // The bare .END. that closes a listing of the whole memory is no program to store.
        if (range.empty() && program.back() & permanent) continue;
        // Each program is stored with an ordinary END. With a .END., edit_program would refuse it
        // wherever another program follows.
        program.back() &= static_cast<uint8_t>(~permanent);
        // Read again for every program, as the one before has changed the memory. The numbers in
        // `stored` stay right all the same: a replacement keeps its place, and an appended program
        // goes behind the others.
        const hp41_chain chain(ram);
        const std::string name = hp41_program_name(program);
        // Those of the same listing are there already; they do not replace each other.
        std::vector<size_t> namesakes;
        for (size_t i = 0; !name.empty() && i < chain.programs.size(); ++i)
            if (std::ranges::find(stored, i) == stored.end() &&
                hp41_program_name(chain.program(i)) == name)
                namesakes.push_back(i);
        // With two programs of that name there is no telling which one to replace. A program
        // without a name has no namesakes and is appended.
        if (namesakes.size() > 1) return fail("More than one HP-41 program has the imported name.");
        const size_t index = namesakes.empty() ? chain.programs.size() : namesakes[0];
        const bool done = namesakes.empty() ? append_programs(ram, program, message)
                                            : edit_program(ram, index, program, message);
        if (!done) return std::nullopt;
        stored.push_back(index);
    }
    if (stored.empty()) return fail("The listing has no program.");
    return stored;
}

bool share_labels(hp41_code one, hp41_code other) {
    const auto labels = hp41_labels(other);
    return std::ranges::any_of(hp41_labels(one), [&](const auto& label) {
        // Labels without a name are left out, or any two of them would count as shared.
        return !label.name.empty() &&
               std::ranges::find(labels, label.name, &hp41_label::name) != labels.end();
    });
}

std::optional<size_t> replace_labels(hp41_ram_image& ram, hp41_code code, std::string& message) {
    const hp41_chain chain(ram);
    size_t replaced = 0;
    // From the last program up, because a deletion gives new numbers only to those behind it. So
    // the numbers of the chain read at the start hold for the whole loop.
    for (size_t index = chain.programs.size(); index-- > 0;) {
        if (!share_labels(chain.program(index), code)) continue;
        if (!edit_program(ram, index, {}, message)) return std::nullopt;
        ++replaced;
    }
    return replaced;
}
