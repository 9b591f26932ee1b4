// Pairs that differ in a way that no program can make up for.
#include "base/text.h"
#include "base/words.h"
#include "translation/models.h"
#include "translation/names.h"
#include "translation/planner/plan.h"
#include "translation/translate.h"

namespace {

// Refuses at the first MRG, whether or not the program ever reaches it. Steps count from 0 here
// and from 1 in the message.
bool check_card_merging(const program_flow& flow, translation_report& report) {
    for (const source_command& command : flow.commands) {
        if (command.name != "MRG") continue;
        refuse(
            report, refusal::missing_command, command.step,
            format_text("Step %d can merge a magnetic card while running. The target cannot merge "
                        "HP-67/97 cards.",
                        command.step + 1));
        return false;
    }
    return true;
}

// The lettered keys search on from where the calculator is.
bool check_letter_keys(const program_flow& flow, translation_report& report) {
    // Capital and small letters are counted apart: LBLA with LBLa is no conflict, two of LBLA are.
    // The step is -1 because no single step is to blame.
    for (const char letter : std::string_view("ABCDEabcde")) {
        int definitions = 0;
        for (const source_command& command : flow.commands)
            definitions += command.name == std::string("LBL") + letter;
        if (definitions < 2) continue;
        refuse(
            report, refusal::no_free_label, -1,
            format_text("Keyboard label %c has multiple definitions. The target cannot select the "
                        "same occurrence from the current program position.",
                        letter));
        return false;
    }
    return true;
}

// The HP-67 shows X for a while, in which a key of a number is taken.
bool check_timed_display(const program_flow& flow, translation_report& report) {
    // Goes by the order of the commands, not by jumps. -X- PSE PSE 5 is refused; -X- 5 passes for
    // want of a pause, and so does -X- PSE + for want of a number.
    for (int i = 0; i < flow.size(); i++) {
        if (flow[i].name != "-X-") continue;
        int next = i + 1;
        while (next < flow.size() && flow[next].name == "PSE") next++;
        if (next == i + 1 || next >= flow.size() || !number_entry_step(flow[next].name)) continue;
        refuse(
            report, refusal::number_entry, flow[i].step,
            format_text("Step %d starts a timed display before numeric entry. The HP-97 prints X "
                        "without the HP-67 display hold and can take the next key at a different "
                        "step.",
                        flow[i].step + 1));
        return false;
    }
    return true;
}

// Without it the HP-16C computes with whole numbers of so many bits.
bool check_floating_point(const program_flow& flow, translation_report& report) {
    // One such command anywhere is enough, even behind the arithmetic. FIX counts with whatever
    // digits follow it, SCI only as SCI6.
    for (const source_command& command : flow.commands)
        if (command.name.starts_with("FIX") || command.name == "SCI6") return true;
    refuse(report, refusal::other, -1,
           "The program has no FLOAT command, and so the HP-16C may run it with integers.");
    return false;
}

}  // namespace

// The checks that apply to the pair run in turn, and the first that fails fills the report and
// ends the rest. True means that none of these objected, not that a translation exists.
bool qd_program_check_translation(const qd_program& program, std::string_view target_model,
                                  translation_report& report) {
    const program_flow flow = describe_flow(program);
    const bool topcat = is_hp6797(program.model);
    // Between the HP-67 and the HP-97 the merging stays possible, so it is not looked for.
    if (topcat && !is_hp6797(target_model) && !check_card_merging(flow, report)) return false;
    if ((topcat || program.model == "65") && target_model == "95c" &&
        !check_letter_keys(flow, report))
        return false;
    if (program.model.starts_with("16c") && !target_model.starts_with("16c") &&
        !check_floating_point(flow, report))
        return false;
    // Asked in this direction only; for all other pairs the result is true at this point.
    return program.model != "67" || target_model != "97" || check_timed_display(flow, report);
}

// The first four must match as whole words, while names that begin with 15c or 16c count with
// whatever follows.
bool qd_program_has_shared_registers(std::string_view model) {
    return has_word("34c 10c 11c 12c", model) || model.starts_with("15c") ||
           model.starts_with("16c");
}
