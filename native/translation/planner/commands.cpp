#include "translation/planner/commands.h"

#include "listing/words.h"
#include "translation/names.h"

namespace {

// Without these a program computes the same on a calculator that has nothing of the kind.
bool needs_nothing(const command_catalog& catalog, std::string_view name) {
    if (name == "NOP" || name.starts_with("LBL") || printer_spacing(name)) return true;
    return has_word("DEG RAD GRD", name) && !catalog.has("SIN");
}

}  // namespace

command_writer::command_writer(const qd_program& source, const program_flow& described,
                               std::string_view target, register_homes& found)
    : program(source), flow(described), model(target), catalog(catalog_of(target)), homes(found) {}

// The command with its registers where they live now.
std::string command_writer::renamed(const source_command& command) const {
    const std::string& name = command.name;
    if (const register_command on = numbered_operand(name); on.index >= 0)
        return direct_command(on.operation, homes.map[on.index]);
    const bool r0 = selects_through_r0(program.model), target_r0 = selects_through_r0(model);
    if (r0 && !target_r0 && (name == "ISZ" || name == "DSZ")) return name + "I";
    if (!r0 && target_r0 && (name == "ISZI" || name == "DSZI")) return name.substr(0, 3);
    return name;
}

written_command command_writer::write(int index) {
    const source_command& command = flow[index];
    written_command made(catalog);
    const std::string name = renamed(command);
    if (command.can_skip()) {
        if (const catalog_command* test = find_test(catalog, name)) {
            made.commands.add(*test);
            made.skips = true;
        } else if (find_test(catalog, opposite_test(name))) {
            made.commands.jump_unless(name, command_sequence::exit);
        } else {
            made.lacking = command.text;
        }
        return made;
    }
    if (const catalog_command* same = catalog.find(name))
        made.commands.add(*same);
    else if (!needs_nothing(catalog, name))
        made.lacking = command.text;
    return made;
}
