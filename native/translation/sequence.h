// Target commands in a row, with jumps among them that know no labels or step numbers yet: what
// stands for one source command, and in the end the whole translated program.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "translation/catalog.h"

struct sequence_item {
    enum class kind { command, jump, call, place };
    kind what = kind::command;
    const catalog_command* command = nullptr;
    int place = 0;                 // where a jump or a call leads; or the place that is here
    int line = 0;                  // of the source listing
    std::string_view branch = {};  // "GTO", "GSB", "SOLVE" or "INTEGRATE"
};

class command_sequence {
public:
    // In a sequence that stands for a test or a counter: where the program goes on when it skips.
    static constexpr int exit = -1;

    explicit command_sequence(const command_catalog& catalog) : target(&catalog) {}

    // What the target lacks makes the whole sequence incomplete; the rest may be written all the
    // same.
    bool complete() const { return lacking.empty(); }
    const std::string& missing() const { return lacking; }

    command_sequence& add(std::string_view names);  // by blanks: "CLX RCL5 X<>Y"
    // A command on a register: "STO", 12. Between two P<>S when it is a secondary one.
    command_sequence& add(std::string_view operation, int register_index);
    command_sequence& add(const catalog_command& command);
    // With places of its own, except for the exit.
    command_sequence& add(const command_sequence& other, int exit_place = exit);

    int new_place() { return places++; }
    command_sequence& mark(int place);
    command_sequence& jump(int place);
    command_sequence& call(int place, std::string_view by = "GSB");
    // Needs the test or its opposite, which both may also be those of the HP-65.
    command_sequence& jump_if(std::string_view test, int place) {
        return branch(test, true, place);
    }
    command_sequence& jump_unless(std::string_view test, int place) {
        return branch(test, false, place);
    }

    const command_catalog& catalog() const { return *target; }
    const std::vector<sequence_item>& items() const { return all; }
    bool empty() const { return all.empty(); }
    void set_line(int line);  // of all items that have none
    void replace_items(std::vector<sequence_item> items) { all = std::move(items); }

private:
    command_sequence& branch(std::string_view test, bool holds, int place);

    const command_catalog* target;
    std::vector<sequence_item> all;
    std::string lacking;
    int places = 0;
};

// The command that a test has on the target, also under its HP-65 name.
const catalog_command* find_test(const command_catalog& catalog, std::string_view test);
