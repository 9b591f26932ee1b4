/*
 * Finds a way to write a program for another model, or reports why there is none. The source
 * becomes a flow, which is first fitted to what the target has: names, shared commands, computed
 * branches and call depth. Then plan_listing gets that flow with one set of options after another,
 * from the most exact on, and the kind of refusal decides what is tried next. If that fails as a
 * whole, both stages can run once more on a description without inner entries. The report carries
 * either the refusal or the warnings of the listing that was made.
 */
#include "translation/planner/routes.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "translation/banks.h"
#include "translation/catalog.h"
#include "translation/computed.h"
#include "translation/hp65/flow.h"
#include "translation/inlining.h"
#include "translation/models.h"
#include "translation/names.h"
#include "translation/planner/numbers.h"

namespace {

bool has_calls(const program_flow& flow) {
    for (const source_command& command : flow.commands)
        if (command.kind == command_kind::call) return true;
    return false;
}

// The labels 0 to 9 of the HP-95C's slots become 20 to 59 on the HP-41, as a calculator without
// slots must tell them apart.
void number_slots(program_flow& flow) {
    // With one slot throughout, the labels cannot collide and keep their names.
    if (flow[0].slot == flow[flow.size() - 1].slot) return;
    for (source_command& command : flow.commands) {
        if (command.kind != command_kind::label) continue;
        // The character behind "LBL" is the digit. Slot A, LBL7 gives 7 and so index 22; slot B,
        // LBL3 gives 13 and so index 33. The first slot ends at 24 and the second starts at 30.
        const int label = 10 * (command.slot - 'A') + command.name[3] - '0';
        command.name = "LBL" + (label < 10 ? label_name(label + 15) : label_name(label + 20));
    }
}

// The commands of the program, with no more calls within each other than the target returns from.
std::optional<program_flow> fitted_flow(program_flow flow, std::string_view target_model,
                                        translation_report& report) {
    if (const auto unnamed = first_unnamed(flow)) {
        const source_command& command = flow[*unnamed];
        return refuse(
            report, refusal::unnamed_step, command.step,
            format_text("Step %d (%s) is no instruction of the calculator that the listing "
                        "names.",
                        command.step + 1, command.text.c_str()));
    }
    // The catalog entry with label 0 answers for the command with whatever label it has here.
    for (const source_command& command : flow.commands)
        for (const std::string_view search : {"SOLVE", "INTEGRATE"})
            if (command.name.starts_with(search) &&
                !catalog_of(target_model).has(std::string(search) + "0"))
                return refuse(report, refusal::missing_command, command.step,
                              format_text("Target calculator does not provide %s (step %d).",
                                          command.text.c_str(), command.step + 1));
    if (target_model.starts_with("41")) number_slots(flow);
    // These can tell whether a number was keyed.
    if (flow.model == "65" && (is_hp6797(target_model) || target_model.starts_with("41")))
        flow = part_prompts(flow);
    const int calls = facts_of(target_model)->calls;
    // Where a RTN goes to the top, functions that are also called can take another call.
    const bool to_top = facts_of(target_model)->returns == after_return::top;
    // Sharing a command turns it into a routine, which needs one more level of calls. With 3
    // levels and calls 2 deep there is room, but not if a RTN to the top already claims the third.
    const bool deeper = calls > deepest_call(flow) + to_top;
    const bool exchanges = std::ranges::count(flow.commands, "P<>S", &source_command::name) > 0;
    if (exchanges && !catalog_of(target_model).has("P<>S")) {
        // Separate banks cost no call, so they come first; a shared exchange is the fallback.
        if (const auto separate = separate_banks(flow))
            flow = *separate;
        else if (deeper)
            flow = share_command(flow, "P<>S");
    }
    // A routine pays only from the second use on, so a command that occurs once stays where it is.
    for (const std::string_view name :
         {"OCTALTODECIMAL", "DECIMALTOOCTAL", "H.MS+", "H.MS-", "INT", "FRAC"})
        if (deeper && !catalog_of(target_model).has(name) &&
            std::ranges::count(flow.commands, name, &source_command::name) > 1)
            flow = share_command(flow, name);
    if (!settle_computed_branches(flow, target_model, report)) return {};
    if (!has_calls(flow)) return flow;
    flow = copy_shared_numbers(flow, true);
    // Without calls on the target, each routine has to go where it is called. With fewer levels
    // than the source, only the depth must shrink; otherwise the calls can stay.
    if (calls == 0) return inline_calls(flow, report);
    if (calls < facts_of(flow.model)->calls) return fit_call_stack(flow, calls, report);
    return flow;
}

}  // namespace

std::optional<written_listing> translate_program(const qd_program& source,
                                                 std::string_view target_model,
                                                 translation_report& report) {
    for (const std::string_view model : {std::string_view(source.model), target_model})
        if (!facts_of(model) || catalog_of(model).commands().empty()) return refuse_pair(report);
    // The HP-41 can be a target but not a source.
    if (source.model.starts_with("41")) return refuse_pair(report);
    if (source.model != "65")
        return translate_described(source, describe_flow(source), target_model, report);
    // The HP-65 has a reader of its own, which can refuse; the report then already says why.
    auto flow = hp65_flow(source, hp65_options_of(source), report);
    if (!flow) return {};
    return translate_described(source, std::move(*flow), target_model, report);
}

namespace {

// Tries to write a program, from the most exact way on. Where that takes too many steps, labels or
// registers, what few will miss goes, and the notes say what.
class attempts {
public:
    // The program and the model's name are only referred to, so both must outlive this object. The
    // flow is its own and changes between tries.
    attempts(const qd_program& program, program_flow described, std::string_view target)
        : source(program), flow(std::move(described)), model(target) {}

    // Each fallback depends on the reason that the try before it left in `last`. Changes to the
    // flow stay for all later tries, so the order matters.
    std::optional<written_listing> run(translation_report& report) {
        if (auto made = try_sizes(false)) return finish(std::move(made), report);
        const translation_report first = last;
        if (last.reason == refusal::number_entry && joins_numbers(source.model)) {
            flow.joins_keyed_numbers = false;
            if (auto made = try_sizes(false)) return finish(std::move(made), report);
        }
        if (last.reason == refusal::number_entry) {
            flow = copy_shared_numbers(flow);
            if (auto made = try_sizes(false)) return finish(std::move(made), report);
        }
        // Kept before the tries with a low index, which overwrite `last`.
        translation_report exact = last;
        const bool lacks_registers = exact.reason == refusal::no_free_register;
        const bool selects = inspect_registers(flow).indirect;
        if (selects) {
            if (auto made = try_sizes(true)) return finish(std::move(made), report);
            // What I selects would not have stood in the way.
            if (lacks_registers) exact = last;
        }
        // A failure without a reason would tell the user nothing, so the very first refusal stands
        // in for it.
        report = exact.reason == refusal::none ? first : exact;
        return {};
    }

private:
    std::optional<written_listing> finish(std::optional<written_listing> made,
                                          translation_report& report) const {
        report = last;
        return made;
    }

    // The first refusal stays.
    std::optional<written_listing> try_sizes(bool low_index) {
        // Otherwise a refusal from an earlier round would count as the first one of this round.
        last = {};
        constexpr plan_options SIZES[] = {
            {},
            {.fewer_labels = true},
            {.plain_ends = true},
            {.plain_ends = true, .fewer_labels = true},
            {.fewer_labels = true, .whole_counters = true},
            {.plain_ends = true, .fewer_labels = true, .whole_counters = true}};
        // Other options help only against too few labels or too many steps. If the first try is
        // too long and the second finds no free register, the loop ends and "too long" remains the
        // reason.
        for (plan_options options : SIZES) {
            options.low_index = low_index;
            translation_report tried;
            if (auto made = plan_listing(source, flow, model, options, tried)) {
                // A success replaces the refusals before it, so that finish passes on the report
                // of the listing that was made.
                last = tried;
                return made;
            }
            if (last.reason == refusal::none) last = tried;
            if (tried.reason != refusal::no_free_label && tried.reason != refusal::too_long) break;
        }
        return {};
    }

    const qd_program& source;
    program_flow flow;
    std::string_view model;
    // The outcome of the latest try_sizes: the report of its success, or its first refusal that
    // gives a reason.
    translation_report last;
};

}  // namespace

std::optional<written_listing> translate_described(const qd_program& source, program_flow described,
                                                   std::string_view target_model,
                                                   translation_report& report) {
    // `described` is captured by reference but copied into fitted_flow. A second call therefore
    // starts from the unfitted description, with the change that leave_inner_entries made to it.
    const auto attempt = [&] {
        auto flow = fitted_flow(described, target_model, report);
        return flow ? attempts(source, std::move(*flow), target_model).run(report) : std::nullopt;
    };
    auto made = attempt();
    // What I selects, the room and the stack lift can depend on where people start.
    if (made || !leave_inner_entries(described)) return made;
    // The second round starts with an empty report. If it fails too, the refusal for the program
    // with all its entries comes back.
    const translation_report all = std::exchange(report, {});
    made = attempt();
    if (!made) {
        report = all;
        return {};
    }
    const char* note =
        "Start the program at its top or at a label to which it does not branch itself.";
    // The note must be in the program's warning before that is copied to the report, or the report
    // would lack it.
    add_note(made->program.warning, note);
    made->notes.emplace_back(note);
    report.warning = made->program.warning;
    return made;
}
