// The contract of every processor's disassembler, and the dialects of its mnemonics.
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct sim_handle;

enum flow_type {
    flow_none,
    flow_conditional,
    flow_jump,
    flow_keys_jump,
    flow_register_jump,
    flow_call,
    flow_conditional_return,
    flow_return,
    flow_bank_switch,
};
struct flow_type_row {
    bool has_target;
    bool ends_sequence;
};
const flow_type_row& flow_type_info(flow_type flow);

enum : unsigned {
    disassemble_address = 1u << 0,       // begin with the address and the word
    disassemble_label_column = 1u << 1,  // then the label column
    disassemble_os_calls = 1u << 16,     // Nut: relative-branch calls as three-word instructions
};

// Where a disassembler stands. It moves on with every instruction, so that a listing is a loop.
struct disassembly_state {
    int bank = 0;
    int address = 0;
    int word_state = 0;        // between the words of a multi-word instruction
    bool carry_clear = false;  // known to be clear before this instruction
    int delayed_mask = 0;      // address bits that a delayed select will replace in the next target
    int delayed_value = 0;
};

struct disassembly {
    std::string text;  // a branch has one "%s" in the place of its target
    flow_type flow = flow_none;
    int target_bank = 0;
    int target = 0;
};

// None when there is no ROM word, or the word state is refused.
std::optional<disassembly> sim_disassemble(sim_handle&, unsigned flags, disassembly_state& at);

// One instruction as the trace shows it, with its target in octal in its place.
std::optional<std::string> sim_disassemble_runtime(sim_handle&, unsigned flags,
                                                   disassembly_state at);
std::optional<std::string> sim_disassemble_runtime(sim_handle&, unsigned flags, int bank,
                                                   int address, int word_state, bool carry_clear);

constexpr int dialect_count = 4;
std::string_view qd_dialect_name(int dialect);
std::string_view qd_dialect_description(int dialect);
std::optional<int> qd_dialect_parse(std::string_view text);
bool qd_dialect_supported(int arch, int dialect);
void qd_dialect_set(int dialect);
int qd_dialect_get();
// The current dialect if the architecture has it, else 0.
int qd_dialect_for(int arch);
