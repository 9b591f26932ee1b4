// What stands for a single command of the source on the target.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "translation/counting.h"
#include "translation/display_states.h"
#include "translation/flow.h"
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
    // A stop of the HP-65 behind a number: what the user keys there takes its place.
    written_command write_prompt(int index);

    bool whole_counters = false;  // see plan_options
    std::array<int, 10> flag_registers;
    std::vector<std::string> notes;  // for the user

private:
    written_command written_here(int index);
    // Each deals with the commands that are its own; false: it is none of them.
    bool write_exchange();
    bool write_register();
    bool write_selected();
    bool write_clearing();
    bool write_counter();
    bool write_flag();
    bool write_test();
    bool write_display();
    bool write_printing();
    bool write_statistics();
    bool write_function();

    bool use(std::string_view commands);       // as they are
    bool use_recipe(const substitute& found);  // or nothing
    bool refuse(std::string sentence);
    void tell(std::string note);
    bool recall_replaces();
    bool settled(bool written);

    void house_flags();
    bool keeps_flag(int flag) const;
    int original_flag(int flag) const;
    command_sequence cleared_registers(const register_usage& usage);
    std::string prompt_note(bool takes_it_out) const;
    substitute keeping_last_x(std::string_view command);
    substitute_site site() const;
    int step() const { return command->step + 1; }

    const qd_program& program;
    const program_flow& flow;
    std::string model;
    const command_catalog& catalog;
    register_homes& homes;
    bool from_topcat, to_topcat;              // the HP-67 and HP-97
    std::vector<int> live;                    // behind each command
    std::vector<unsigned> states;             // of number entry, before each
    std::vector<display_state_set> displays;  // before each
    std::vector<counter_value> values;        // when somebody asks

    int at = 0;
    const source_command* command = nullptr;
    std::string_view name;
    written_command made;
};
