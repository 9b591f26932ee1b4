// How programs stop and return, in the way of another model.
#pragma once

#include <string_view>
#include <vector>

#include "translation/flow.h"

// The commands that can run while no call waits for a RTN, and those that can run while one does.
struct run_contexts {
    std::vector<bool> alone, called;
};
run_contexts contexts_of(const program_flow& flow);

// Rewrites the program so that each RTN does on the target what it did on the source. Without a
// caller a RTN stops, and models differ in where R/S goes on; `next` stays only where that must be
// written. False: a routine is also run without a call, and R/S behind it goes on in a way that the
// target cannot tell apart.
bool settle_returns(program_flow& flow, std::string_view target_model);

// The target does by itself what the program does behind its last step.
bool ends_alike(const program_flow& flow, const run_contexts& contexts, int implied_end,
                std::string_view target_model);
