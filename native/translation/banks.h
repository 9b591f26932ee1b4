// The HP-67 and HP-97 have ten registers twice, and P<>S exchanges them. Other models need to know
// which of the two a command means.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "listing/program.h"
#include "translation/registers.h"
#include "translation/sequence.h"

// Banks in which something happens, a bit each.
namespace bank {
constexpr int primary = 1, secondary = 2, both = 3;
}

struct bank_plan {
    std::vector<int> banks;    // for each command; 0: it is never reached
    int statistics = 0;        // the banks in which sums are gathered
    uint32_t digits = 0;       // registers 0 to 9 that are used as Rn or as Sn, a bit each
    bool mirrored = false;     // the same code runs with either bank, so registers must move
    bool analysed = false;     // every path was followed to its end
    bool index_apart = false;  // each use of (I) is resolved, so that I needs no register
    register_set used = 0;
};

// `resolved` has the register of each command that uses (I), see indirect.h; empty: not known.
std::optional<bank_plan> plan_bank_states(const program_flow& flow, const register_usage& usage,
                                          const std::vector<int>& resolved,
                                          bool keyboard_statistics, translation_report& report);

using register_map = std::array<int, register_index::count>;  // from source to target

// Gives each register of both banks one of the target; `taken` gets them all.
std::optional<register_map> allocate_banked_registers(const program_flow& flow,
                                                      std::string_view target_model,
                                                      const register_usage& usage,
                                                      const std::vector<int>& resolved,
                                                      bank_plan& plan, register_set& taken,
                                                      translation_report& report);

// P<>S itself, where the same code runs with either bank.
command_sequence plan_bank_exchange(const command_catalog& catalog, free_registers free,
                                    const bank_plan& plan, const register_map& map);
