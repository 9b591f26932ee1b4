// A program as commands, and where control goes between them. What a listing leaves unsaid is a
// command of its own here: what the calculator does behind the last step. So every path stays
// inside, and no rule needs to know where programs of a model end.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "listing/program.h"

// Where no command is.
constexpr int nowhere = -1;           // a label or a step that the program does not have
constexpr int selected_by_i = -2;     // only the running program knows
constexpr int inside_a_command = -3;  // the second step of one

enum class command_kind {
    plain,
    label,
    jump,
    call,  // also SOLVE and INTEGRATE
    ret,
    stop,  // R/S
};

struct source_command {
    std::string name;  // see names.h; empty: the model has no such step
    std::string text;  // as its keys are called, or its keycodes
    int step = 0;      // its first one in the listing, from 0
    int width = 1;     // steps; 0: the command is implied by the end of the program
    command_kind kind = command_kind::plain;
    char slot = 'A';  // of the HP-95C

    // Indices of commands, or one of the three above.
    int next = nowhere;         // runs after it. After a RTN without a caller and a stop: by R/S
    int skip = nowhere;         // runs instead of `next` when a test or a counter skips
    int destination = nowhere;  // of a jump or a call

    int selected = -1;             // the register that it uses, where its name does not say which
    int lowest = 0, highest = 99;  // what I can hold where it selects a label

    bool entry = false;  // a user can start the program here

    bool can_skip() const { return skip != nowhere; }
    bool implied() const { return width == 0; }
};

struct program_flow {
    std::string model;
    std::vector<source_command> commands;
    // An HP-25 goes on with a number that the user keys where the program has digits next.
    bool joins_keyed_numbers = true;
    // At a stop the other bank is in use, though the translation exchanges nothing.
    bool stops_with_other_bank = false;
    // I selects no lettered label, as a note asks for.
    bool only_digits_selected = false;

    const source_command& operator[](int index) const { return commands[index]; }
    int size() const { return static_cast<int>(commands.size()); }
};

program_flow describe_flow(const qd_program& program);

// The first command that the model does not have; nothing when all is well.
std::optional<int> first_unnamed(const program_flow& flow);

// The command that starts at a step, with its name, its text and its width alone.
source_command name_command(const qd_program& program, int step);

// What can run right after a command. A call leads into its routine when calls are followed, and
// always goes on behind itself. R/S goes on where the user presses it again; a RTN does not.
std::vector<int> successors(const program_flow& flow, int index, bool follow_calls);

// Where a user can start it.
std::vector<int> entries(const program_flow& flow);

// Finds these: the top and that of each of the HP-95C's slots, lettered labels, and the numbered
// ones that are functions, as something calls them or nothing in the program goes there. In a
// program without lettered labels all are, also those of loops.
void mark_entries(program_flow& flow, bool lettered);

// Leaves out the numbered labels to which the program branches itself. False: there are none.
bool leave_inner_entries(program_flow& flow);

// The commands that some path from the starts reaches; stops are passed.
std::vector<bool> reached_from(const program_flow& flow, std::vector<int> starts,
                               bool follow_calls = true);

// The commands that a call can reach before it returns.
std::vector<bool> mark_subroutines(const program_flow& flow);

// Puts commands before another one. Branches still lead where they led; those of the new commands
// count from before. Nobody starts at new commands.
void insert_commands(program_flow& flow, int at, const std::vector<source_command>& added);
