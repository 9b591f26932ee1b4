// The whole translated program as one sequence: the commands one after the other, with the jumps
// and separations that keep what each of them did.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "translation/planner/commands.h"
#include "translation/planner/returns.h"

struct planned_program {
    program_flow flow;
    run_contexts runs;
    std::vector<unsigned> states;  // of number entry, before each command
    std::vector<bool> written;     // the others are left out
    std::vector<written_command> pieces;
    int natural_end = nowhere;  // the implied command that the target does by itself

    int following(int index) const;  // the next one that is written
};

struct assembled_program {
    command_sequence sequence;           // its places are the commands of the flow
    std::map<int, std::string> entries;  // see labels.h
    std::vector<bool> keyed;             // commands right behind the keyboard
    std::vector<bool> labelled;          // commands that get a label, which ends a number
    int lift_lost = nowhere;             // the stack lift is not as it was behind this command
    bool starts_at_end = false;          // a key would lead behind the last step
};

assembled_program assemble(const planned_program& plan, const qd_program& source,
                           std::string_view target_model);
