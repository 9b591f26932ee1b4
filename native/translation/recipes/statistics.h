// Statistics functions leave their results on the stack in different ways.
#pragma once

#include "translation/recipes/site.h"

struct stack_effect {
    int results = 0;    // values that it leaves at the bottom of the stack; 0: it is none of these
    int kept_from = 0;  // the first register of the stack whose value survives above them
    bool sets_last_x = false;

    bool operator==(const stack_effect&) const = default;
};
stack_effect statistic_effect(std::string_view model, std::string_view name);

// The target's command with what it takes around it.
substitute plan_statistic_stack(const substitute_site& site, std::string_view source_name,
                                std::string_view target_name);

// RCLSIGMA+ from the registers that have the sums of x and of y.
substitute plan_recalled_sums(const substitute_site& site, int x, int y);

// CLSIGMA, which clears the stack, too, on some models. The sums are those of the target.
substitute plan_clear_sums(const substitute_site& site);
