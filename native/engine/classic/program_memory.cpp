// The program memory of the HP-65: a ring of steps in which the pointer is a code of its own and
// moves by changing places with its neighbours. Microcode starts an operation and waits until a
// flag says that it is done.
#include <algorithm>

#include "engine/classic/classic.h"

namespace {

using state = classic_state;

enum : uint8_t { start_code = 077, pointer = 075, search_pointer = 071, label_prefix = 053 };
enum : uint8_t { end_is_used = 1, pointer_at_end = 2 };
enum : uint8_t { flag_at_end = 1 << 2 };

constexpr int usual_length = 102;   // the start, the pointer and a hundred steps
constexpr int search_length = 103;  // while a second pointer searches
constexpr int last_cell = 102;

bool unusable(const state& r) { return r.hp65_length < 2; }
uint8_t pointer_code(const state& r) {
    return r.hp65_length == search_length ? search_pointer : pointer;
}
uint8_t& cell(state& r, int n) { return r.hp65_program[static_cast<size_t>(n)]; }

int find_pointer(const state& r) {  // 0: there is none
    const auto first = r.hp65_program.begin();
    const auto found = std::find(first + 1, first + r.hp65_length, pointer_code(r));
    return found == first + r.hp65_length ? 0 : static_cast<int>(found - first);
}

// The cell that holds the label's code, or 0.
int find_label(const state& r, int from, int end) {
    for (int n = from; n < end; ++n) {
        const auto at = static_cast<size_t>(n);
        if (r.hp65_program[at - 1] == label_prefix && r.hp65_program[at] == r.hp65_buffer) return n;
    }
    return 0;
}

// Both move the cells up to `last`: one falls out there, or an empty one comes in.
void insert(state& r, int at, uint8_t code, int last) {
    const auto first = r.hp65_program.begin();
    std::copy_backward(first + at, first + last, first + last + 1);
    cell(r, at) = code;
}
void remove(state& r, int at, int last) {
    const auto first = r.hp65_program.begin();
    std::copy(first + at + 1, first + last + 1, first + at);
    cell(r, last) = 0;
}

// Every operation ends with what microcode asks for next.
void locate(state& r, uint8_t busy) {
    const int at = unusable(r) ? 0 : find_pointer(r);
    r.hp65_busy = at ? busy : 0;
    if (!at) return;
    const int last = r.hp65_length - 1;
    r.hp65_buffer = cell(r, at - 1);
    r.hp65_end =
        static_cast<uint8_t>((at == last ? pointer_at_end : 0) | (cell(r, last) ? end_is_used : 0));
}

void memory_insert(state& r, int at) {
    const int last = r.hp65_length - 1;
    if (!at || at >= last) {
        r.hp65_busy = 5;
        return;
    }
    insert(r, at, r.hp65_buffer, last);
    locate(r, 10);
}

void memory_delete(state& r, int at) {
    if (at > 1) remove(r, at - 1, r.hp65_length - 1);
    locate(r, 10);
}

void pointer_advance(state& r, int at) {
    if (!at) return;
    const int last = r.hp65_length - 1;
    if (at < last)
        std::swap(cell(r, at), cell(r, at + 1));
    else
        insert(r, 1, pointer_code(r), last);
    locate(r, 7);
}

// Leaves the pointer where it is, as a mark to come back to.
void mark_and_search(state& r, int at) {
    if (!at) return;
    if (r.hp65_length == search_length) remove(r, at, last_cell);
    const int label = find_label(r, 1, last_cell);
    if (label) insert(r, label + 1, search_pointer, last_cell);
    r.hp65_length = label ? search_length : usual_length;
    locate(r, 12);
}

void search_for_label(state& r, int at) {
    if (!at) return;
    const uint8_t code = pointer_code(r);
    const int last = r.hp65_length - 1;
    remove(r, at, last);
    int label = find_label(r, at, last);
    if (!label) label = find_label(r, 1, std::min(at, last));
    if (label || code == pointer)
        insert(r, label + 1, code, last);  // without the label, to the top
    else
        r.hp65_length = usual_length;
    locate(r, 12);
}

template <void (*operation)(state&, int pointer)>
void op_memory(sim_handle&, state& r, int) {
    if (!unusable(r)) operation(r, find_pointer(r));
}

// These two always end their wait.
void op_insert(sim_handle&, state& r, int) { memory_insert(r, unusable(r) ? 0 : find_pointer(r)); }
void op_delete(sim_handle&, state& r, int) { memory_delete(r, unusable(r) ? 0 : find_pointer(r)); }

void op_initialize(sim_handle&, state& r, int) { hp65_reset(r); }

void op_buffer_to_rom_address(sim_handle&, state& r, int) { r.hp65_offset = r.hp65_buffer; }

void op_end_to_a(sim_handle&, state& r, int) {
    set_digit(r.a, 0, r.hp65_end & end_is_used);
    if (r.hp65_end & pointer_at_end) r.hp65_flags |= flag_at_end;
}

}  // namespace

void hp65_reset(classic_state& r) {
    r.hp65_flags = 0;
    r.hp65_program = {start_code, pointer};
    r.hp65_length = usual_length;
    r.hp65_buffer = start_code;
    r.hp65_offset = 0;
    r.hp65_busy = 7;
    r.hp65_end = 0;
}

void hp65_enter_memory_instructions(std::array<classic_op, 1024>& table) {
    table[00100] = op_buffer_to_rom_address;
    table[00170] = op_end_to_a;
    table[00200] = op_insert;
    table[00400] = op_memory<mark_and_search>;
    table[00600] = op_delete;
    table[01200] = op_memory<search_for_label>;
    table[01400] = op_memory<pointer_advance>;
    table[01600] = op_initialize;
}
