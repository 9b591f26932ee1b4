// What a program does with its registers, and which the target has for it.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "translation/catalog.h"
#include "translation/flow.h"
#include "translation/models.h"
#include "translation/names.h"

// Ways to use a register, a bit each.
namespace register_access {
constexpr uint32_t store = 1, recall = 2;
constexpr uint32_t store_plus = 4, store_minus = 8, store_times = 16, store_divide = 32;
constexpr uint32_t recall_plus = 64, recall_minus = 128, recall_times = 256, recall_divide = 512;
constexpr uint32_t exchange = 1024;
}  // namespace register_access

using register_set = uint64_t;  // a bit a register_index

struct register_usage {
    std::array<uint32_t, register_index::count> access{};
    register_set stored = 0;      // by a plain STO, in the listing's order
    register_set read_first = 0;  // used otherwise before that
    bool statistics = false;
    bool indirect = false;           // "(I)"
    bool indirect_branch = false;    // GTOI or GSBI
    bool indirect_counters = false;  // in I, or in what it selects
    bool counters = false;           // in R0
    bool exchanges_banks = false;
    bool branches = false;  // jumps, calls, tests or counters

    register_set used() const;
};

register_usage inspect_registers(const program_flow& flow);

// The operation and the register of a command; -1: it has none, or only I says which.
register_command register_used(const source_command& command);

// The bit of "STO+"; 0 for what is none of these.
uint32_t access_of(std::string_view operation);

// Whether the target has a command for each of these accesses to that register.
bool can_address(const command_catalog& catalog, uint32_t accesses, int index);

// Registers that neither the program nor anything else of its translation uses.
class free_registers {
public:
    free_registers(const command_catalog& catalog, register_set taken, int count)
        : target(&catalog), used(taken), limit(count) {}

    // The lowest of them that the target can use so; -1: none. Nobody else gets it after that.
    int take(uint32_t accesses = register_access::store | register_access::recall);
    register_set taken() const { return used; }

private:
    const command_catalog* target;
    register_set used;
    int limit;  // R0 up to this number
};
