/*
 * Checks that a program's registers exist on the calculator and puts the starting values of its
 * flags into registers. qd_program_check_registers first lists the names of the registers that are
 * there, then has registers_of name those that each step may touch, and stops at the first name
 * that is missing. The two sides are compared as text, so both must spell a register alike, as in
 * "R.5". set_initial_flags writes through the register editor instead. Both functions return false
 * on failure and explain it in the translation_report.
 */
#include "programs/registers/needs.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "core/voyager_memory.h"
#include "programs/registers/edit.h"
#include "translation/flow.h"
#include "translation/models.h"
#include "translation/names.h"
#include "translation/registers.h"

namespace {

// Registers that an HP-16C has for floating-point numbers, which are wider than most integers.
int floating_registers(const qdq_app& app) {
    const voyager_places* places = voyager_places_of(*app.machine.sim);
    // Without known places no register counts as present, so any step that uses one fails the
    // check.
    if (!places) return 0;
    const voyager_memory memory = voyager_memory_of(*app.machine.sim, *places);
    return memory.data_end - memory.data;
}

// Of R0 to RF and R.0 to R.F, which the translator numbers like all others: "STO.2" is STO C, and
// "STO:21" is STO .5.
int hexadecimal_register(std::string_view command) {
    const size_t colon = command.find(':');
    const bool on_register =
        command.starts_with("STO") || command.starts_with("RCL") || command.starts_with("X<>");
    // Only a colon behind a register command is followed by a plain register number; other
    // operands are left to numbered_operand. A negative result means that the step names no
    // register.
    if (colon == command.npos || !on_register) return numbered_operand(command).index;
    return static_cast<int>(parse_integer(command.substr(colon + 1), 10).value_or(-1));
}

std::string hexadecimal_name(int number) {
    // Sixteen names without a point, then sixteen with one: 12 is "RC" and 21 is "R.5".
    return format_text(number < 16 ? "R%X" : "R.%X", static_cast<unsigned>(number % 16));
}

std::vector<std::string> registers_of(const source_command& command, const qd_program& program) {
    std::vector<std::string> names;
    if (program.model.starts_with("16c")) {
        const int number = hexadecimal_register(command.name);
        if (number >= 0) names.push_back(hexadecimal_name(number));
        return names;
    }
    const auto add = [&](int index) {
        // Drops steps without a register and the numbers from letters on, which are not numbered
        // registers.
        if (index >= 0 && index < register_index::letters)
            names.push_back("R" + register_name(index));
    };
    add(numbered_operand(command.name).index);
    // An indirect step may reach any register up to the highest index that the program is known to
    // use, so all of them are required.
    if (command.name.find("(I)") != std::string::npos)
        for (int index = 1; index <= program.indirect_index_max; ++index) add(index);
    // A statistics command names no register but touches all the sums.
    const auto* layout = statistics_for(program.model);
    if (layout && statistics_command(command.name))
        for (const int index : layout->sums) add(index);
    return names;
}

}  // namespace

bool qd_program_check_registers(const qdq_app& app, const qd_program& program,
                                translation_report& report) {
    const program_flow flow = describe_flow(program);
    // What is translated runs in floating-point mode, whatever the calculator is in now.
    const bool floating =
        program.model.starts_with("16c") &&
        (program.translation.translated || std::ranges::any_of(flow.commands, [](const auto& one) {
             return one.name.starts_with("FIX") || one.name == "SCI6";
         }));
    std::vector<std::string> there;
    // The report describes the calculator in its present mode, so the floating-point registers are
    // counted from the memory layout. There are names for 32 at most.
    if (floating) {
        for (int number = 0; number < std::min(floating_registers(app), 32); ++number)
            there.push_back(hexadecimal_name(number));
    } else {
        // Rows for sums also carry a longer label, but the plain register row beside them has the
        // name that is compared.
        for (const auto& row : qd_register_report(app).rows)
            if (row.kind == row_kind::user) there.push_back(row.label);
    }
    for (const auto& command : flow.commands)
        for (const std::string& name : registers_of(command, program))
            if (std::ranges::find(there, name) == there.end()) {
                report.code = 4;
                // The step is kept counting from 0, while the message counts from 1.
                report.step = command.step;
                report.message = format_text(
                    "The loaded program would leave no room for register %s, used at step %d.",
                    name.c_str(), command.step + 1);
                return false;
            }
    return true;
}

bool set_initial_flags(qdq_app& app, const qd_program& program, translation_report& report) {
    const auto& homes = program.translation.flag_registers;
    for (size_t flag = 0; flag < homes.size(); ++flag) {
        // An empty name means that the translation keeps this flag in no register.
        if (homes[flag].empty()) continue;
        const std::string name = "R" + homes[flag];
        // Bit n holds flag n: a value of 5 starts the program with flags 0 and 2 set.
        const char* value = program.initial_flag_values >> flag & 1 ? "1" : "0";
        std::string error;
        if (qd_register_set(app, row_kind::user, name, value, error)) continue;
        report.code = 5;
        report.message = format_text("Could not set the initial flag %zu in %s. %s", flag,
                                     name.c_str(), error.c_str());
        // Flags that were written before the failure keep their new values.
        return false;
    }
    return true;
}
