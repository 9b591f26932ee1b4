// What a model can do: every command by its name, with the program steps that it takes there.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "listing/program.h"

struct catalog_command {
    std::string name;                    // see names.h
    std::vector<qd_program_step> steps;  // one to three, with their keycodes

    int width() const { return static_cast<int>(steps.size()); }
};

class command_catalog {
public:
    explicit command_catalog(std::vector<catalog_command> commands);

    // Null for what the model lacks. Where a name stands for several ways to key it, the first
    // counts.
    const catalog_command* find(std::string_view name) const;
    bool has(std::string_view name) const { return find(name) != nullptr; }

    const std::vector<catalog_command>& commands() const { return all; }

private:
    std::vector<catalog_command> all;
    std::unordered_map<std::string_view, const catalog_command*> by_name;
};

// Built once a model. Empty for models that are not programmed by keycodes.
const command_catalog& catalog_of(std::string_view model);
