// What stands for a single command of the source on the target.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "translation/flow.h"
#include "translation/planner/homes.h"
#include "translation/sequence.h"

struct written_command {
    command_sequence commands;
    std::string lacking;  // what the target does not provide; empty: all is well
    // It decides what runs next by skipping as all do. Otherwise it jumps to
    // command_sequence::exit to skip.
    bool skips = false;

    explicit written_command(const command_catalog& catalog) : commands(catalog) {}
};

class command_writer {
public:
    command_writer(const qd_program& source, const program_flow& flow, std::string_view target,
                   register_homes& homes);

    // Commands that do not branch.
    written_command write(int index);

    std::vector<std::string> notes;  // for the user

private:
    std::string renamed(const source_command& command) const;

    const qd_program& program;
    const program_flow& flow;
    std::string_view model;
    const command_catalog& catalog;
    register_homes& homes;
};
