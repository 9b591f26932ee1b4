// What stands for a single command of the source on the target.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "translation/counting.h"
#include "translation/display_states.h"
#include "translation/flow.h"
#include "translation/lift.h"
#include "translation/planner/homes.h"
#include "translation/recipes/site.h"
#include "translation/sequence.h"

struct written_command {
    command_sequence commands;
    std::string lacking;  // what the target does not provide; empty: all is well
    std::string refused;  // a sentence of its own
    // It decides what runs next by skipping as all do. Otherwise it jumps to
    // command_sequence::exit to skip.
    bool skips = false;
    bool recipe = false;  // see recipes/site.h: it may begin with a digit, and turns the lift on
    bool idle = false;    // it only ends a number and turns the lift on
    bool clears = false;  // nobody counts on the stack lift behind it, unless it was off before

    explicit written_command(const command_catalog& catalog) : commands(catalog) {}
};

class command_writer {
public:
    command_writer(const qd_program& source, const program_flow& flow, std::string_view target,
                   register_homes& homes);

    // Commands that do not branch.
    written_command write(int index);

    std::array<int, 4> flag_registers = {-1, -1, -1, -1};
    std::vector<std::string> notes;  // for the user

private:
    std::string renamed(const source_command& command) const;
    void house_flags();
    bool keeps_flag(int flag) const;
    substitute_site site(int index) const;
    substitute substitute_for(int index, const std::string& name);
    bool write_counter(int index, const std::string& name, written_command& made);
    written_command write_clearing(int index, const std::string& name);
    substitute write_statistics(int index, const std::string& name);
    substitute write_flag(int index, const std::string& name);
    std::string display_command(int index, const std::string& name, written_command& made);

    const qd_program& program;
    const program_flow& flow;
    std::string_view model;
    const command_catalog& catalog;
    register_homes& homes;
    std::vector<int> live;                    // behind each command
    std::vector<unsigned> states;             // of number entry, before each
    std::vector<display_state_set> displays;  // of an HP-67 or HP-97 program
    std::vector<counter_value> values;        // when somebody asks
};
