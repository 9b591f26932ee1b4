// HP-65 programs as commands that any calculator can have. Its memory is always 100 steps, which
// run in a circle; a false test skips two of them, also into the middle of a command; it keeps one
// return address; and a missing label is found at the top.
#pragma once

#include <optional>

#include "translation/flow.h"
#include "translation/hp65/convert.h"

// Tests have no ":SKIP2" any more, as each command says what runs next, and flag 2 is flag 0.
std::optional<program_flow> hp65_flow(const qd_program& source, const hp65_options& options,
                                      translation_report& report);
