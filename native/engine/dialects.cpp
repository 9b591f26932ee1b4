// The dialects in which mnemonics can be shown, and what kinds of control flow mean.
#include <iterator>

#include "base/text.h"
#include "engine/disassembler.h"
#include "engine/sim.h"

namespace {
struct dialect_row {
    const char* name;
    const char* description;
};
// The index is the dialect's number, and 0 is the fallback throughout, so the default must stay
// first.
constexpr dialect_row dialects[dialect_count] = {
    {"quenderil", "Quenderil (default)"},
    {"hp", "HP factory (VASM) mnemonics"},
    {"marrick", "HP-41 MCODE (Marrick/Vellun)"},
    {"zencode", "ZENCODE / ZENROM (Zengrange)"},
};
// One setting for the whole program, not one for each sim_handle.
int current_dialect = 0;

bool known(int dialect) { return dialect >= 0 && dialect < dialect_count; }

// Indexed by flow_type, so a new kind needs its row at the same position as in the enum.
constexpr flow_type_row flow_rows[] = {
    {false, false},  // none
    {true, false},   // conditional
    {true, true},    // jump
    {false, true},   // keys_jump
    {false, true},   // register_jump
    {true, false},   // call
    {false, false},  // conditional_return
    {false, true},   // return
    {true, true},    // bank_switch
};
}  // namespace

const flow_type_row& flow_type_info(flow_type flow) {
    // A value outside the table, negative ones included once cast to size_t, reads as flow_none.
    return flow_rows[static_cast<size_t>(flow) < std::size(flow_rows) ? flow : flow_none];
}

std::string_view qd_dialect_name(int n) { return dialects[known(n) ? n : 0].name; }
std::string_view qd_dialect_description(int n) { return dialects[known(n) ? n : 0].description; }

std::optional<int> qd_dialect_parse(std::string_view text) {
    for (int n = 0; n < dialect_count; ++n)
        if (equal_ignoring_case(text, dialects[n].name)) return n;
    return std::nullopt;
}

bool qd_dialect_supported(int arch, int dialect) {
    const processor_ops* processor = sim_processor_dispatch(arch);
    // The count covers dialects from 0 up: 2 allows 0 and 1. An unknown architecture has 0 alone.
    return dialect >= 0 && dialect < (processor ? processor->dialects : 1);
}

void qd_dialect_set(int dialect) {
    if (known(dialect)) current_dialect = dialect;
}
int qd_dialect_get() { return current_dialect; }
int qd_dialect_for(int arch) {
    // The setting itself is left alone, so an architecture that has the dialect still gets it.
    return qd_dialect_supported(arch, current_dialect) ? current_dialect : 0;
}
