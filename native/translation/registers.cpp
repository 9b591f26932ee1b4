/*
 * Finds out which registers a program uses and hands out those that remain. inspect_registers goes
 * through the commands once, in the order of the listing, and notes accesses by register along
 * with features such as indirect use and branches. free_registers then picks registers that are
 * unused and that the target can address with the operations asked for.
 */
#include "translation/registers.h"

#include "base/words.h"
#include "translation/names.h"

namespace {

// Read in both directions: access_of turns a name into its bit, and can_address turns bits back
// into names to look up in the target's catalog.
constexpr std::pair<const char*, uint32_t> OPERATIONS[] = {
    {"STO", register_access::store},         {"RCL", register_access::recall},
    {"STO+", register_access::store_plus},   {"STO-", register_access::store_minus},
    {"STO*", register_access::store_times},  {"STO/", register_access::store_divide},
    {"RCL+", register_access::recall_plus},  {"RCL-", register_access::recall_minus},
    {"RCL*", register_access::recall_times}, {"RCL/", register_access::recall_divide},
    {"X<>", register_access::exchange},
};

void note_access(register_usage& usage, int index, uint32_t access) {
    const register_set bit = register_set{1} << index;
    usage.access[index] |= access;
    // Only a pure store makes the old value irrelevant. STO+, X<> and combined accesses read it
    // first, so they count as read_first unless a store came earlier in the listing.
    if (access == register_access::store)
        usage.stored |= bit;
    else if (!(usage.stored & bit))
        usage.read_first |= bit;
}

}  // namespace

uint32_t access_of(std::string_view operation) {
    for (const auto& [name, access] : OPERATIONS)
        if (operation == name) return access;
    return 0;
}

register_command register_used(const source_command& command) {
    register_command on = numbered_operand(command.name);
    if (command.selected < 0) return on;
    if (on.operation.empty()) on.operation = command.name.substr(0, command.name.find('('));
    on.index = command.selected;
    return on;
}

register_set register_usage::used() const {
    register_set set = 0;
    for (int i = 0; i < register_index::count; i++)
        if (access[i]) set |= register_set{1} << i;
    return set;
}

register_usage inspect_registers(const program_flow& flow) {
    register_usage usage;
    for (const source_command& command : flow.commands) {
        if (command.implied()) continue;
        const std::string& name = command.name;
        if (const register_command on = register_used(command); on.index >= 0) {
            // An unknown operation is taken to read and write, the cautious choice for a register
            // that might be needed.
            const uint32_t access = access_of(on.operation);  // none: it counts
            note_access(usage, on.index,
                        access ? access : register_access::store | register_access::recall);
        }
        if (const int index = counted_register(name); index >= 0)
            note_access(usage, index, register_access::store | register_access::recall);
        const bool counter = has_word("ISZ DSZ ISZI DSZI ISZ(I) DSZ(I) ISGI DSEI DSZ:SKIP2", name);
        const bool in_r0 = name == "ISZ" || name == "DSZ";
        const bool selected = name.find("(I)") != name.npos && command.selected < 0;
        if (counter && !selected) {
            // ISZ and DSZ count in register 0 and DSZ:SKIP2 in 8; the others note I, even where it
            // only selects the counter.
            const int index = in_r0 ? 0 : name == "DSZ:SKIP2" ? 8 : register_index::i;
            note_access(usage, index, register_access::store | register_access::recall);
        }
        usage.counters |= in_r0;
        usage.indirect_counters |= counter && !in_r0 && name != "DSZ:SKIP2";
        usage.statistics |= statistics_command(name);
        usage.indirect |= selected;
        usage.indirect_branch |= command.destination == selected_by_i;
        usage.exchanges_banks |= name == "P<>S";
        usage.branches |= command.can_skip() || command.kind == command_kind::jump ||
                          command.kind == command_kind::call;
    }
    return usage;
}

bool can_address(const command_catalog& catalog, uint32_t accesses, int index) {
    // Through P<>S the second bank is reached like the first.
    if (index >= register_index::secondary && index < register_index::further &&
        catalog.has("P<>S"))
        index -= register_index::secondary;
    // Every access asked for must exist for this index; one missing command rules the register
    // out.
    for (const auto& [operation, access] : OPERATIONS)
        if ((accesses & access) && !catalog.has(direct_command(operation, index))) return false;
    return true;
}

int free_registers::take(uint32_t accesses) {
    // The lowest suitable register wins and is marked at once, so repeated calls never return the
    // same one. The result is -1 when none is left, which callers have to expect.
    for (int index = 0; index < limit; index++) {
        if (used >> index & 1 || !can_address(*target, accesses, index)) continue;
        used |= register_set{1} << index;
        return index;
    }
    return -1;
}
