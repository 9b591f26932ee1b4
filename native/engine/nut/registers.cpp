// The Nut's registers by name, for the debugger and saved states, each with the values it can hold.
#include "engine/nut/nut.h"

namespace {

// The states have a gap at 1 and 2, so an upper limit alone would let through values that name no
// state.
bool is_inst_state(const void*, uint64_t value) {
    return value == inst_normal || (value >= inst_long_branch && value <= inst_peripheral);
}

// Fetches read through the pointers in fetch and not through active_bank, so storing the number
// alone would leave the processor running the words of the old bank.
void set_active_bank(void* data, int page, uint64_t bank) {
    nut_reg& r = *static_cast<nut_reg*>(data);
    r.active_bank[static_cast<size_t>(page)] = static_cast<uint8_t>(bank);
    nut_map_page(r, page);
}

constexpr reg_detail active_bank() {
    reg_detail row = reg<&nut_reg::active_bank>("active_bank", 2, 16);
    row.set = set_active_bank;
    return row;
}

constexpr uint64_t longest_pause = 5'500'000;  // 3 s at the fastest clock that a definition has

// A fourth argument is the highest value where the width allows more. P and Q have four bits but
// stop at 13, the last digit of a 14-digit register.
constexpr reg_detail rows[] = {
    reg<&nut_reg::a>("a", 56, 16),
    reg<&nut_reg::b>("b", 56, 16),
    reg<&nut_reg::c>("c", 56, 16),
    reg<&nut_reg::m>("m", 56, 16),
    reg<&nut_reg::n>("n", 56, 16),
    reg<&nut_reg::g>("g", 8, 16),
    reg<&nut_reg::p>("p", 4, 16, 13),
    reg<&nut_reg::q>("q", 4, 16, 13),
    reg<&nut_reg::q_sel>("q_sel", 1, 2),
    reg<&nut_reg::fo>("fo", 8, 16),
    reg<&nut_reg::s>("s", 14, 2),
    reg<&nut_reg::pc>("pc", 16, 16),
    reg<&nut_reg::stack>("stack", 16, 16),
    reg<&nut_reg::decimal>("decimal", 1, 2),
    reg<&nut_reg::carry>("carry", 1, 2),
    reg<&nut_reg::awake>("awake", 1, 2),
    reg<&nut_reg::key_down>("key_down", 1, 2),
    {"held_keys", 1, 256, 2,
     [](const void* data, int code) -> uint64_t {
         // The 256 keys are shown as single bits although they are packed into 16 words; held and
         // hold do the unpacking. Code 0x25 is bit 5 of word 2.
         return static_cast<const nut_reg*>(data)->held(static_cast<unsigned>(code));
     },
     [](void* data, int code, uint64_t down) {
         static_cast<nut_reg*>(data)->hold(static_cast<unsigned>(code), down);
     },
     1},
    reg<&nut_reg::min_clrkey>("min_clrkey", 2, 10),
    reg<&nut_reg::kb_state>("kb_state", 8, 16, kb_wait),
    reg<&nut_reg::key_buf>("key_buf", 8, 16),
    reg<&nut_reg::kb_debounce>("kb_debounce", 32, 16, 32),
    reg<&nut_reg::prev_carry>("prev_carry", 1, 2),
    reg<&nut_reg::xq_nop_return>("xq_nop_return", 1, 2),
    reg<&nut_reg::inst_state>("inst_state", 8, 16, inst_peripheral, is_inst_state),
    reg<&nut_reg::first_word>("first_word", 10, 16),
    reg<&nut_reg::cxisa_addr>("cxisa_addr", 16, 16),
    reg<&nut_reg::pf_addr>("pf_addr", 8, 16),
    reg<&nut_reg::ram_addr>("ram_addr", 10, 16),
    active_bank(),
    reg<&nut_reg::ce_pause_cycles>("ce_pause_cycles", 32, 16, longest_pause),
    reg<&nut_reg::selpf>("selpf", 4, 16),
    reg<&nut_reg::ext_flag>("ext_flag", 14, 2),
};

}  // namespace

const std::span<const reg_detail> nut_cpu_reg_detail = rows;
