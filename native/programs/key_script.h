// Scripts that press a calculator's keys and check what it shows and prints:
//
//     keys: 2 ENTER↑ 3 + => 5.00
//     print: 5.00  ***
//
// Further lines: "model:", "title:", "source:", "wait:" seconds, "stop:" key, "switch:" number and
// position, and on the HP-41 "alpha:" text and "xeq:" name. "#" begins a comment, "#31" is a key
// code.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/keymap.h"

struct qdq_app;

struct qd_script_result {
    int code = 0;  // 0: all checks passed; 7: some failed; others: the script ended with an error
    int checks = 0;
    int passed = 0;
    std::string message;
    std::string log;  // a line a check
};

qd_script_result qd_script_run(qdq_app&, std::string_view script);

// A key as scripts write it: "ENTER^", "x<>y", "A" for its letter, "#44".
std::optional<int> script_key(const keymap&, std::string_view name);
