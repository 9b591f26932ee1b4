// How each model is programmed by its keys, and what others ask about the programs of a model.
// Models are named in lower case, such as "15c-192".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

// Key sequences are key codes by blanks. A single digit or "." is the key with that name. Empty:
// there is none.
struct qd_key_profile {
    std::string_view models = "";  // by blanks
    int mode_switch = -1;          // selects program mode; -1: mode_keys toggle it
    int prgm_position = 0;
    int run_position = 0;
    std::string_view mode_keys = "";
    std::string_view clear_keys = "";
    std::string_view start_keys = "";  // to step 0; on the HP-95C a slot's key follows
    bool start_in_run = false;         // pressed in run mode
    std::string_view sst_keys = "";
    std::string_view branch_prefixes = "";  // by bars; after these keycodes a step number follows
    int max_steps = 0;                      // 0: it depends on what else is in memory
    std::string_view filler = "";           // keycodes of steps without use; empty: there are none
    int hold = 0;                           // word cycles that a key is held
    int gap = 0;                            // word cycles after it
    bool fixed_memory = false;              // no key clears it: unused steps become GTO 00
    std::string_view branch_key = "";       // what a keycode such as "-07" begins with
    bool slots = false;                     // four programs, A to D
    bool dash = false;                      // the display has "-" or "u" behind the step number
};

// Null for models that are not programmed by keys, and for the HP-65, whose programs are written
// into its memory.
const qd_key_profile* profile_for(std::string_view model);
bool qd_program_model_supported(std::string_view model);
// All models that take listings.
std::vector<std::string> qd_program_list_models();
bool qd_program_model_accepts(std::string_view calculator, std::string_view listing);
int qd_program_max_steps(std::string_view model);  // 0: none, or it depends on memory

// Whether steps branch to step numbers, and which keycodes of a step are that number.
bool qd_program_step_targets(std::string_view model);
struct step_operand {
    size_t index = 0;
    size_t count = 0;
};
std::optional<step_operand> qd_program_step_target(std::string_view model,
                                                   const std::vector<std::string>& codes);

// The keys that enter a step; nothing when the model's keyboard cannot.
std::optional<std::vector<int>> step_keys(std::string_view model, const qd_program_step& step);

// The program memory that a listing takes on the HP-15C.
int qd_program_15c_bytes(const qd_program& program);
