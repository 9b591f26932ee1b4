/*
 * Turns a described program into a listing for another model, or into a refusal in the report.
 * plan_listing makes a fresh planner for each attempt, and run takes it through fixed stages:
 * settle the links, choose what is written, find homes for the registers, write a piece for each
 * command, assemble the pieces, lay them out and fill in the program. The stages share plan, whose
 * states, written flags and pieces go by the index of a command in flow. Notes gather along the
 * way and reach the user only when the attempt succeeds.
 */
#include "translation/planner/plan.h"

#include <algorithm>
#include <set>

#include "base/text.h"
#include "listing/profiles.h"
#include "translation/labels.h"
#include "translation/layout.h"
#include "translation/lift.h"
#include "translation/models.h"
#include "translation/names.h"
#include "translation/planner/assembly.h"

namespace {

// Holds a single attempt: run adds to the pieces and notes without clearing them first, so an
// object serves for one run.
class planner {
public:
    // The target must be a model with facts, as the constructor binds a reference to them.
    planner(const qd_program& program, const program_flow& described, std::string_view target,
            const plan_options& chosen, translation_report& told)
        : source(program),
          model(target),
          facts(*facts_of(target)),
          numbers(qd_program_step_targets(target)),
          options(chosen),
          report(told) {
        // A copy, as run changes links and may insert commands, while each attempt of plan_listing
        // has to start from the same flow.
        plan.flow = described;
    }

    std::optional<written_listing> run(int register_limit) {
        // The order matters. settle_returns may insert commands, so the states are worked out
        // behind it, and pass_by_idle_steps reads them to spare a NOP that ends a number. The
        // contexts follow once the links have settled, and choose_commands needs them.
        bool ends = settle_returns(flow, model);
        plan.states = entry_states(flow);
        pass_by_idle_steps();
        plan.runs = contexts_of(flow);
        choose_commands();
        // The test for nowhere comes first, as ends_alike takes natural_end as an index. With
        // plain_ends, choose_commands may accept an end that differs, and then the note below
        // tells the user.
        ends &= plan.natural_end == nowhere || ends_alike(flow, plan.runs, plan.natural_end, model);
        if (!ends)
            notes.emplace_back("Pressing R/S after the program ends can start it from the top.");
        if (flow.stops_with_other_bank)
            notes.emplace_back(
                "The program no longer exchanges the banks: each register stays in its place.");
        if (flow.only_digits_selected) notes.emplace_back("I may select labels 0 to 9 only.");
        auto homes = find_homes(source, flow, model, register_limit, options.low_index, report);
        if (homes && !homes->note.empty()) notes.push_back(homes->note);
        if (homes && homes->may_read_sums)
            notes.emplace_back(
                "Where Σ+ fills the registers that the program reads, add the line "
                "\"# keyboard-statistics: yes\" to the original listing.");
        // The stage that fails has already filled the report, and those behind it are not begun.
        if (!homes || !check_branches() || !write_commands(*homes)) return {};
        assembled_program whole = assemble(plan, source, model);
        // The sequence cannot be patched for this, so it is assembled a second time from the same
        // pieces, now without a natural end.
        if (numbers && whole.starts_at_end) {
            plan.natural_end = nowhere;
            whole = assemble(plan, source, model);
        }
        if (!check_numbers(whole)) return {};
        if (whole.lift_lost != nowhere)
            return refuse(
                report, refusal::missing_command, step_of(whole.lift_lost),
                format_text("What stands for %s at step %d would leave the stack lift in a "
                            "different state.",
                            flow[whole.lift_lost].text.c_str(), step_of(whole.lift_lost) + 1));
        const auto made = lay_out(whole.sequence, model, report, whole.entries);
        if (!made) return {};
        return finish(*made, whole, *homes);
    }

private:
    // Leads from an index in flow to a step of the source, which counts from 0; messages add 1.
    // The two differ once commands are inserted, and the stubs of wrap_shared_routines carry the
    // step of the routine they stand before.
    int step_of(int index) const { return flow[index].step; }

    // Steps without any effect need not be there, unless they end a number; nor need the stops that
    // fill the memory of an HP-29C or HP-67, where the program ends with a stop anyway.
    void pass_by_idle_steps() {
        const int end = flow.size() - 1;
        // Stays at flow.size(), which no link reaches, unless the last command is a stop that
        // leads to itself. With such a stop at 9 and others without an entry at 6 to 8, it falls
        // to 6, and links to 6, 7 or 8 then lead to 9.
        int stops =
            flow[end].kind == command_kind::stop && flow[end].next == end ? end : flow.size();
        while (stops <= end && stops > 0 && flow[stops - 1].kind == command_kind::stop &&
               !flow[stops - 1].entry)
            stops--;
        const auto idle = [&](int i) {
            return i >= 0 && flow[i].name == "NOP" && !flow[i].entry &&
                   !(plan.states[i] & entry_state::goes_on);
        };
        for (source_command& command : flow.commands)
            for (int source_command::*way :
                 {&source_command::next, &source_command::skip, &source_command::destination}) {
                // A test at 4 with a NOP at 5 and a skip to 6 keeps 5 as its next, or both
                // outcomes would lead to the same step. The bound in the loop ends a circle of
                // NOPs.
                int to = command.*way;
                for (int n = 0; idle(to) && n < flow.size(); n++) to = flow[to].next;
                if (to >= stops) to = end;
                // A test keeps what it skips.
                if (way != &source_command::next || to != command.skip) command.*way = to;
            }
    }

    // Commands that nothing leads to are left out.
    void choose_commands() {
        std::vector<int> starts = entries(flow);
        // A label is a start of its own, and so is kept even if nothing leads to it, unless
        // fewer_labels is set.
        for (int i = 0; i < flow.size(); i++)
            if (flow[i].kind == command_kind::label && !options.fewer_labels) starts.push_back(i);
        std::vector<bool> reached = reached_from(flow, starts);
        std::vector<bool>& written = plan.written;
        written.assign(flow.size(), false);
        for (int i = 0; i < flow.size(); i++)
            written[i] = reached[i] || plan.runs.alone[i] || plan.runs.called[i];
        // R/S goes on behind a RTN without a caller.
        for (bool more = true; more;) {
            // Repeats until a pass adds nothing, because next may lead back to a command that the
            // pass has already gone by. A jump is left out, as control goes to its destination and
            // not to its next.
            more = false;
            for (int i = 0; i < flow.size(); i++)
                if (written[i] && flow[i].next >= 0 && !written[flow[i].next] &&
                    flow[i].kind != command_kind::jump)
                    more = written[flow[i].next] = true;
        }
        const int last = flow.size() - 1;
        // plain_ends does not cover an end inside a called routine, which has to get back to its
        // caller, nor one that jumps.
        const bool stops = !plan.runs.called[last] && flow[last].kind != command_kind::jump;
        const bool alike = ends_alike(flow, plan.runs, last, model) ||
                           (options.plain_ends && stops && facts.end != past_end::wrap);
        plan.natural_end = written[last] && flow[last].implied() && alike ? last : nowhere;
    }

    // Refuses at the first written command with a link that the target cannot follow. Commands
    // that are not written are passed over, so their links do not matter.
    bool check_branches() {
        for (int i = 0; i < flow.size(); i++) {
            const source_command& command = flow[i];
            if (!plan.written[i]) continue;
            const bool branches =
                command.kind == command_kind::jump || command.kind == command_kind::call;
            // Each case fills the report except the last, which goes on with the next command, so
            // the return behind the chain is met only after a refusal.
            if (branches && command.destination == nowhere)
                refuse(report, refusal::paths, command.step,
                       format_text("%s at step %d leads to no step of the program.",
                                   command.text.c_str(), command.step + 1));
            else if (command.destination == inside_a_command || command.skip == inside_a_command)
                refuse(report, refusal::paths, command.step,
                       format_text("Step %d leads into the middle of an instruction.",
                                   command.step + 1));
            else if (command.kind == command_kind::call && command.destination >= 0 &&
                     flow[command.destination].implied() && flow[command.destination].name == "R/S")
                refuse(report, refusal::paths, command.step,
                       format_text("%s at step %d calls what lies behind the program.",
                                   command.text.c_str(), command.step + 1));
            else if (command.destination == selected_by_i && !catalog_of(model).has(command.name))
                refuse(report, refusal::missing_command, command.step,
                       format_text("Target calculator does not provide %s (step %d).",
                                   command.text.c_str(), command.step + 1));
            else if (command.kind == command_kind::call && facts.calls == 0)
                refuse(report, refusal::missing_command, command.step,
                       format_text("Target calculator does not provide GSB (step %d).",
                                   command.step + 1));
            else
                continue;
            return false;
        }
        return true;
    }

    // Adds exactly one piece for each command, in order, so that pieces[i] belongs to flow[i];
    // this holds for commands that are left out, too. A refused piece ends the work at once, while
    // lacking commands are gathered, so that one message names them all.
    bool write_commands(register_homes& homes) {
        command_writer writer(source, flow, model, homes);
        writer.whole_counters = options.whole_counters;
        std::string lacking;
        std::set<std::string> labels, named;
        for (int i = 0; i < flow.size(); i++) {
            const source_command& command = flow[i];
            // Of several labels with the same name only the first can be written, and none where
            // branches lead to step numbers.
            const bool plain = command.kind == command_kind::plain ||
                               (command.kind == command_kind::label && !numbers &&
                                labels.insert(command.name).second);
            // Only a stop of the HP-65 that may be reached with a number still open goes to
            // write_prompt.
            const bool prompt = source.model == "65" && command.kind == command_kind::stop &&
                                command.name == "R/S" && plan.states[i] & entry_state::goes_on;
            plan.pieces.push_back(!plan.written[i] ? written_command(catalog_of(model))
                                  : plain          ? writer.write(i)
                                  : prompt         ? writer.write_prompt(i)
                                                   : written_command(catalog_of(model)));
            if (!plan.pieces[i].refused.empty()) {
                refuse(report, refusal::missing_command, command.step, plan.pieces[i].refused);
                return false;
            }
            if (plan.pieces[i].lacking.empty()) continue;
            // Keeps the first step that lacks something. This works only because plan_listing
            // resets the report before each attempt.
            if (report.step < 0) report.step = command.step;
            const std::string& name = plan.pieces[i].lacking;
            // A command that is lacking at steps 4 and 9 is named once, with step 4.
            if (named.insert(name).second)
                lacking += format_text("%s%s (step %d)", lacking.empty() ? "" : "; ", name.c_str(),
                                       command.step + 1);
        }
        notes.insert(notes.end(), writer.notes.begin(), writer.notes.end());
        flag_registers = writer.flag_registers;
        if (lacking.empty()) return true;
        refuse(report, refusal::missing_command, report.step,
               "Target calculator does not provide " + lacking + ".");
        return false;
    }

    // A label ends a number, and so does a jump.
    bool check_numbers(const assembled_program& whole) {
        // The set sorts the steps and drops doubles, so 12 and 3 are listed as 3, 12.
        std::set<int> apart;
        // By a number that goes on somewhere else.
        std::vector<bool> jumped(flow.size());
        // If a digit at 4 goes on at 9 while following gives 5, a jump has to stand between them
        // and would end the number, so 9 is marked.
        for (int i = 0; i < flow.size(); i++)
            if (plan.written[i] && number_entry_step(flow[i].name) && flow[i].next >= 0 &&
                flow[i].next != plan.following(i))
                jumped[flow[i].next] = true;
        for (int i = 0; i < flow.size(); i++) {
            if (!plan.written[i] || !number_entry_step(flow[i].name)) continue;
            const int step = step_of(i);
            // Keyed numbers matter only when the source joins them with the digits of the program
            // and the target does not.
            const bool joins = joins_numbers(source.model) && !joins_numbers(model);
            // A note is enough if no number of the program can be open here and the flow does not
            // count on joining; otherwise the next test refuses.
            if (joins && whole.keyed[i] && !flow.joins_keyed_numbers &&
                !(plan.states[i] & entry_state::goes_on)) {
                apart.insert(step + 1);
                continue;
            }
            if (joins && whole.keyed[i])
                refuse(report, refusal::number_entry, step,
                       format_text("Step %d goes on with a number that stands before a stop. No "
                                   "other calculator does that.",
                                   step + 1));
            else if (plan.states[i] & entry_state::goes_on && (whole.labelled[i] || jumped[i]))
                refuse(
                    report, refusal::number_entry, step,
                    format_text("The branch label at step %d would split a number being entered.",
                                step + 1));
            else
                continue;
            return false;
        }
        std::string steps;
        for (const int step : apart) steps += (steps.empty() ? "" : ", ") + std::to_string(step);
        if (!steps.empty())
            notes.push_back(
                "Numbers that you key before these steps of the HP-25's program stay "
                "apart here from those that begin there: " +
                steps + ".");
        return true;
    }

    std::optional<written_listing> finish(const laid_out& made, const assembled_program& whole,
                                          const register_homes& homes) {
        const int size = static_cast<int>(made.steps.size());
        const int capacity = program_capacity(model);
        // Starts as a copy, so what is not replaced below, such as the warning of the source,
        // carries over.
        qd_program program = source;
        program.model = model;
        program.steps = made.steps;
        program.card_settings = 0;
        // The HP-15C is measured in bytes and other models in steps. The count reads the program,
        // so its model and steps must be set before.
        const int bytes = model.starts_with("15c") ? qd_program_15c_bytes(program) : size;
        if (bytes > capacity)
            return refuse(report, refusal::too_long, -1,
                          format_text("The translated listing needs %d %s. The target holds %d.",
                                      bytes, bytes == size ? "steps" : "program bytes", capacity));

        translation_marks& marks = program.translation;
        // Marks that came along with the copy would mix with the new ones.
        marks = {};
        marks.translated = model != source.model;
        marks.index_was_r0 = homes.index_from_r0;
        for (size_t i = 0; i < marks.register_redirects.size(); i++) {
            // A register without a home has no place in map whose label could be shown.
            if (!(homes.housed >> i & 1)) continue;
            // The HP-16C's RA is the R.0 of others, and the HP-41 has an R05.
            const std::string before = register_label(source.model, static_cast<int>(i)),
                              now = register_label(model, homes.map[i]);
            if (now != before && now != "0" + before) marks.register_redirects[i] = now;
        }
        // Only those that must be set before the program runs; the notes name them all.
        for (size_t i = 0; i < marks.flag_registers.size(); i++)
            if (flag_registers[i] >= 0 && source.initial_flag_mask >> i & 1)
                marks.flag_registers[i] = register_label(model, flag_registers[i]);
        for (const auto& [place, label] : whole.entries) {
            if (label.empty()) continue;
            const std::string& now = made.places.at(place);
            const int step = step_of(place) + 1;
            // Where branches lead to step numbers, place 0 is given as 1. An entry with any_label
            // is named after its source step in two digits, so step 7 becomes 07.
            marks.entries.push_back({step, numbers && now == "0" ? "1" : now,
                                     label == any_label ? format_text("%02d", step) : label});
        }
        if (model.starts_with("16c"))
            notes.emplace_back("Select floating-point mode before running this program.");
        note_own_registers(homes);
        if (source.card_settings & card_setting::radians)
            notes.emplace_back("Set RAD before running the card.");
        // The warning of the source stays in front, and add_note drops what it already says.
        for (const std::string& note : notes) add_note(program.warning, note);
        report.code = 0;
        report.converted = restructured(made, whole.sequence);
        // Has to be copied before program is moved into the result.
        report.warning = program.warning;
        return written_listing{std::move(program), homes.map, notes};
    }

    // What stands for a command can need registers that the program leaves alone.
    void note_own_registers(const register_homes& homes) {
        register_set own = 0;
        for (const written_command& piece : plan.pieces) {
            // Begins anew with each piece and turns at each P<>S: a piece that uses R3, then P<>S,
            // R4 and P<>S counts R3 only.
            bool second_bank = false;
            for (const sequence_item& item : piece.commands.items()) {
                if (!item.command) continue;
                const std::string& name = item.command->name;
                second_bank ^= name == "P<>S";
                const int index = numbered_operand(name).index;
                if (index >= 0 && !second_bank) own |= register_set{1} << index;
            }
        }
        // Registers already taken are no news to the user: if the pieces use R3 and R7 and R3 is
        // taken, R7 is named. other_sums is added afterwards, so taken does not hide it.
        own = (own & ~homes.taken) | homes.other_sums;
        std::string names;
        for (int i = 0; i < register_index::count; i++)
            if (own >> i & 1) names += (names.empty() ? "R" : ", R") + register_label(model, i);
        if (!names.empty()) notes.push_back("The translation needs " + names + " for itself.");
    }

    // It has branches or labels of its own, and so must have the memory for itself.
    bool restructured(const laid_out& made, const command_sequence& sequence) const {
        // New labels, or step numbers in place of labels, settle the answer without counting
        // jumps.
        if (made.new_labels || (numbers && !qd_program_step_targets(source.model))) return true;
        const auto is_jump = [](const sequence_item& item) {
            return item.what == sequence_item::kind::jump;
        };
        const auto jumps = [](const source_command& command) {
            return command.kind == command_kind::jump && command.width > 0;
        };
        // Jumps of width 0 in the source do not count, so writing one out makes a difference:
        // three jumps against two give true.
        return std::count_if(sequence.items().begin(), sequence.items().end(), is_jump) >
               std::count_if(flow.commands.begin(), flow.commands.end(), jumps);
    }

    const qd_program& source;
    planned_program plan;
    // Refers into plan, so changes made through either name are the same, and a copied planner
    // would still work on the flow of the first.
    program_flow& flow = plan.flow;
    std::string model;
    const model_facts& facts;
    bool numbers;  // branches lead to step numbers
    plan_options options;
    translation_report& report;
    std::vector<std::string> notes;
    // write_commands replaces these zeros before finish reads them; left as they are, they would
    // pass for R0. A negative entry means that no register stands for the flag.
    std::array<int, 10> flag_registers{};
};

}  // namespace

// Searches the whole text, so a note that is part of a longer one already there is left out, too.
void add_note(std::string& text, const std::string& note) {
    if (text.find(note) != text.npos) return;
    text += (text.empty() ? "" : " ") + note;
}

std::nullopt_t refuse_pair(translation_report& report) {
    return refuse(report, refusal::other, -1,
                  "Keystroke conversion is unavailable for this calculator pair. Switch to the "
                  "calculator named in the listing to load it.");
}

// Returns nullopt so that a caller with an optional result can fill the report and leave in one
// statement. Code 4 is for a program that is too long or a register that is unavailable, and 2 for
// other reasons. A step of -1 means none in particular.
std::nullopt_t refuse(translation_report& report, refusal reason, int step, std::string message) {
    report.code = reason == refusal::too_long || reason == refusal::register_unavailable ? 4 : 2;
    report.reason = reason;
    report.step = step;
    report.message = std::move(message);
    return std::nullopt;
}

// The length of the listing and the number of registers depend on each other, so attempts go on
// until they agree. If a listing made for 20 registers leaves 15, it is thrown away and made anew
// for 15; if that one leaves 15 or more, it stands. The limit falls each time, so none is tried
// twice.
std::optional<written_listing> plan_listing(const qd_program& source, const program_flow& flow,
                                            std::string_view target_model,
                                            const plan_options& options,
                                            translation_report& report) {
    int limit = 20;
    while (true) {
        report = {};
        auto made = planner(source, flow, target_model, options, report).run(limit);
        if (!made) {
            // finish reports success as code 0, so a failure must not keep it.
            if (report.code == 0) report.code = 2;
            return {};
        }
        // The longer the program, the fewer registers remain.
        const int left = translated_numbered_registers(
            target_model, static_cast<int>(made->program.steps.size()));
        if (left >= limit) return made;
        limit = left;
    }
}
