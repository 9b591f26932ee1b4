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
#include "translation/planner/commands.h"
#include "translation/planner/returns.h"

namespace {

class planner {
public:
    planner(const qd_program& program, const program_flow& described, std::string_view target,
            const plan_options& chosen, translation_report& told)
        : source(program),
          flow(described),
          model(target),
          catalog(catalog_of(target)),
          facts(*facts_of(target)),
          numbers(qd_program_step_targets(target)),
          options(chosen),
          report(told),
          out(catalog) {}

    std::optional<written_listing> run(int register_limit) {
        bool ends = settle_returns(flow, model);
        runs = contexts_of(flow);
        states = entry_states(flow);
        choose_commands();
        ends &= natural_end == nowhere || ends_alike(flow, runs, natural_end, model);
        if (!ends)
            notes.emplace_back("Pressing R/S after the program ends can start it from the top.");
        auto homes = find_homes(source, flow, model, register_limit, report);
        if (!homes || !check_branches() || !write_commands(*homes)) return {};
        assemble();
        // A key must lead to some step.
        if (numbers && starts_at_end()) {
            natural_end = nowhere;
            assemble();
        }
        if (!check_numbers()) return {};
        if (lift_lost >= 0)
            return refuse(
                report, refusal::missing_command, step_of(lift_lost),
                format_text("What stands for %s at step %d would leave the stack lift in a "
                            "different state.",
                            flow[lift_lost].text.c_str(), step_of(lift_lost) + 1));
        const auto made = lay_out(out, model, report, entry_places);
        if (!made) return {};
        return finish(*made, *homes);
    }

private:
    int step_of(int index) const { return flow[index].step; }
    int line_of(int index) const {
        if (source.steps.empty()) return 0;
        const int last = static_cast<int>(source.steps.size()) - 1;
        return source.steps[std::min(flow[index].step, last)].line;
    }

    // Commands that nothing leads to are left out.
    void choose_commands() {
        std::vector<int> starts = entries(flow);
        for (int i = 0; i < flow.size(); i++)
            if (flow[i].kind == command_kind::label && !options.fewer_labels) starts.push_back(i);
        std::vector<bool> reached = reached_from(flow, starts);
        written.assign(flow.size(), false);
        for (int i = 0; i < flow.size(); i++)
            written[i] = reached[i] || runs.alone[i] || runs.called[i];
        // R/S goes on behind a RTN without a caller.
        for (bool more = true; more;) {
            more = false;
            for (int i = 0; i < flow.size(); i++)
                if (written[i] && flow[i].next >= 0 && !written[flow[i].next] &&
                    flow[i].kind != command_kind::jump)
                    more = written[flow[i].next] = true;
        }
        const int last = flow.size() - 1;
        const bool stops = !runs.called[last] && flow[last].kind != command_kind::jump;
        const bool alike = ends_alike(flow, runs, last, model) || (options.plain_ends && stops);
        natural_end = written[last] && flow[last].implied() && alike ? last : nowhere;
    }

    int following(int index) const {
        do index++;
        while (index < flow.size() && !written[index]);
        return index;
    }

    bool check_branches() {
        for (int i = 0; i < flow.size(); i++) {
            const source_command& command = flow[i];
            if (!written[i]) continue;
            const bool branches =
                command.kind == command_kind::jump || command.kind == command_kind::call;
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

    bool write_commands(register_homes& homes) {
        command_writer writer(source, flow, model, homes);
        std::string lacking;
        std::set<std::string> labels;
        for (int i = 0; i < flow.size(); i++) {
            const source_command& command = flow[i];
            const bool plain = command.kind == command_kind::plain ||
                               (command.kind == command_kind::label && !numbers &&
                                labels.insert(command.name).second);
            const bool prompt = source.model == "65" && command.kind == command_kind::stop &&
                                command.name == "R/S" && states[i] & entry_state::goes_on;
            pieces.push_back(!written[i] ? written_command(catalog)
                             : plain     ? writer.write(i)
                             : prompt    ? writer.write_prompt(i)
                                         : written_command(catalog));
            if (!pieces[i].refused.empty()) {
                refuse(report, refusal::missing_command, command.step, pieces[i].refused);
                return false;
            }
            if (pieces[i].lacking.empty()) continue;
            if (report.step < 0) report.step = command.step;
            const std::string item = format_text("%s%s (step %d)", lacking.empty() ? "" : "; ",
                                                 pieces[i].lacking.c_str(), command.step + 1);
            if (lacking.size() + item.size() < 220) lacking += item;
        }
        notes.insert(notes.end(), writer.notes.begin(), writer.notes.end());
        flag_registers = writer.flag_registers;
        if (lacking.empty()) return true;
        refuse(report, refusal::missing_command, report.step,
               "Target calculator does not provide " + lacking + ".");
        return false;
    }

    // Tests that skip one step stay as they are where a single step follows; the others jump. Each
    // jump can need a label, which makes a test before it jump, too.
    void assemble() {
        find_keyed();
        skipping.assign(flow.size(), false);
        for (int i = 0; i < flow.size(); i++)
            skipping[i] =
                written[i] &&
                (pieces[i].skips || (flow[i].kind == command_kind::call && flow[i].can_skip())) &&
                flow[i].next == following(i) && flow[i].skip == following(following(i));
        do write_all();
        while (!check_skips());
    }

    bool starts_at_end() const {
        for (const auto& [place, label] : entry_places)
            if (place < flow.size() && width_between(starts[place], out.items().size()) == 0)
                return true;
        return width_between(0, out.items().size()) == 0;
    }

    void write_all() {
        out = command_sequence(catalog);
        lift_lost = -1;
        entry_places.clear();
        starts.assign(flow.size() + 1, 0);
        for (int i = 0; i <= flow.size(); i++) out.new_place();
        for (int i = 0; i < flow.size(); i++) {
            starts[i] = out.items().size();
            if (!written[i]) continue;
            out.mark(i);
            write_command(i);
            out.set_line(line_of(i));
        }
        starts[flow.size()] = out.items().size();
        out.mark(flow.size());
        note_entries();
    }

    void write_command(int i) {
        const source_command& command = flow[i];
        if (i == natural_end) return;
        const bool joins = states[i] & entry_state::goes_on && begins_with_number(pieces[i]);
        if (joins || (begins_number(i) && keyed[i] && model.starts_with("25"))) separate();
        switch (command.kind) {
            case command_kind::jump:
                return write_jump(command);
            case command_kind::call:
                if (command.destination == selected_by_i)
                    out.add(command.name);
                else
                    out.call(command.destination, branch_of(command));
                if (command.can_skip() && !skipping[i]) {
                    out.jump(command.next).jump(command.skip);
                    return;
                }
                break;
            case command_kind::ret:
                out.add("RTN");
                if (command.next == nowhere) return;
                break;
            case command_kind::stop:
                if (write_stop(i)) return;
                break;
            default:
                if (command.can_skip()) return write_test(i);
                if (pieces[i].commands.empty()) keep_numbers_apart(i);
                if (!pieces[i].idle || states[i] != entry_state::pushes)
                    out.add(pieces[i].commands);
                if (pieces[i].recipe) repair_lift(i, command.next);
        }
        go_on(i, command.next);
    }

    static bool begins_with_number(const written_command& piece) {
        const auto& items = piece.commands.items();
        return piece.recipe && !items.empty() && items[0].command &&
               number_entry_step(items[0].command->name);
    }

    bool begins_number(int i) const {
        return number_entry_step(flow[i].name) || begins_with_number(pieces[i]);
    }

    // Recipes turn the stack lift on. Where the source has it off, the next number takes the place
    // of X, and so it may as well take the place of a zero.
    void repair_lift(int i, int next) {
        const unsigned after = state_after(flow[i].name, states[i]);
        if (!(after & entry_state::replaces) || next < 0 || lift_is_dead(flow, next)) return;
        if (pieces[i].clears && states[i] != entry_state::replaces) return;
        while (flow[next].kind == command_kind::label || flow[next].kind == command_kind::jump) {
            next =
                flow[next].kind == command_kind::label ? flow[next].next : flow[next].destination;
            if (next < 0) break;
        }
        const std::string_view name = next < 0 ? "" : std::string_view(flow[next].name);
        const bool number = number_entry_step(name) && name != "CHS";
        if (after == entry_state::replaces &&
            (number || name.starts_with("RCL") || name == "PI" || name == "LASTX"))
            out.add("CLX");
        else if (lift_lost < 0)
            lift_lost = i;
    }

    void go_on(int i, int next) {
        if (next >= 0 && next != following(i)) out.jump(next);
    }

    static std::string_view branch_of(const source_command& command) {
        for (const std::string_view name : {"SOLVE", "INTEGRATE"})
            if (command.name.starts_with(name)) return name;
        return "GSB";
    }

    // The target stops and goes to its top by a single step.
    bool stops_at_top(int i) const { return !numbers && !runs.called[i] && goes_to_top(); }
    bool goes_to_top() const { return facts.calls > 0 && facts.returns == after_return::top; }

    void write_jump(const source_command& command) {
        if (command.destination == selected_by_i) {
            out.add(command.name);
            return;
        }
        const source_command& to = flow[command.destination];
        const int index = static_cast<int>(&command - flow.commands.data());
        if (to.implied() && to.next == 0 && to.kind == command_kind::stop && stops_at_top(index))
            out.add("RTN");
        else if (passes_by(command))
            keep_numbers_apart(index);
        else
            out.jump(command.destination);
    }

    // True: nothing more is to be written.
    bool write_stop(int i) {
        const int next = flow[i].next;
        if (!pieces[i].commands.empty()) {
            out.add(pieces[i].commands);
            return false;
        }
        if (next == 0 && facts.end == past_end::stop_to_top) {
            out.jump(flow.size());
            return true;
        }
        if (next == 0 && stops_at_top(i)) {
            out.add("RTN");
            return true;
        }
        // A stop that is followed by nothing but stops is one of these.
        const bool last = next >= 0 && next != i && flow[next].implied() &&
                          flow[next].kind == command_kind::stop && flow[next].next == next;
        if (last && next != natural_end) return false;
        if (model == "65" && states[i] & entry_state::goes_on) out.add("NOP");
        out.add("R/S");
        return false;
    }

    void write_test(int i) {
        const source_command& command = flow[i];
        const written_command& piece = pieces[i];
        if (skipping[i]) {
            out.add(piece.commands);
            return;
        }
        if (piece.skips) {
            std::string test = piece.commands.items()[0].command->name;
            if (test.ends_with(":SKIP2")) test.resize(test.size() - 6);
            out.jump_unless(test, command.skip);
        } else {
            out.add(piece.commands, command.skip);
            if (piece.recipe) repair_lift(i, command.next);
        }
        go_on(i, command.next);
    }

    // Ends a number that would go on, and does nothing else.
    void separate() {
        if (catalog.has("NULL")) {
            out.add("NULL");
            return;
        }
        const int here = out.new_place();
        if (numbers)
            out.jump(here);
        else
            entry_places[here];
        out.mark(here);
    }

    // The user can have keyed a number right before this one.
    void find_keyed() {
        keyed.assign(flow.size(), false);
        std::vector<int> open = entries(flow);
        for (int i = 0; i < flow.size(); i++)
            if (written[i] &&
                (flow[i].kind == command_kind::stop || flow[i].kind == command_kind::ret))
                open.push_back(flow[i].next);
        while (!open.empty()) {
            const int i = open.back();
            open.pop_back();
            if (i < 0 || keyed[i]) continue;
            keyed[i] = true;
            if (is_silent(i))
                open.push_back(passes_by(flow[i]) ? flow[i].destination : flow[i].next);
        }
    }

    // Nothing is written for it.
    bool is_silent(int i) const {
        return passes_by(flow[i]) ||
               (pieces[i].commands.empty() &&
                (flow[i].kind == command_kind::plain || flow[i].kind == command_kind::label));
    }

    // A jump of our own that leads to the next command.
    bool passes_by(const source_command& command) const {
        const int index = static_cast<int>(&command - flow.commands.data());
        return command.kind == command_kind::jump && command.width == 0 &&
               command.destination == following(index);
    }

    // Nothing is written for this command, which ended a number.
    void keep_numbers_apart(int i) {
        if (!(states[i] & entry_state::goes_on)) return;
        for (i = following(i); i < flow.size(); i = following(i)) {
            const bool silent =
                passes_by(flow[i]) ||
                (pieces[i].commands.empty() &&
                 (flow[i].kind == command_kind::plain || flow[i].kind == command_kind::label));
            if (!silent) break;
        }
        if (i < flow.size() && begins_number(i)) separate();
    }

    std::set<int> jumped_to() const {
        std::set<int> places;
        for (const sequence_item& item : out.items())
            if (item.what == sequence_item::kind::jump || item.what == sequence_item::kind::call)
                places.insert(item.place);
        for (const auto& [place, label] : entry_places) places.insert(place);
        return places;
    }

    int width_between(size_t from, size_t to) const {
        int width = 0;
        for (size_t i = from; i < to; i++) {
            const sequence_item& item = out.items()[i];
            if (item.what == sequence_item::kind::command) width += item.command->width();
            if (item.what == sequence_item::kind::jump || item.what == sequence_item::kind::call)
                width += model == "65" ? 2 : 1;
        }
        return width;
    }

    // On the HP-41 a number is a single instruction.
    bool splits_number(int i) const {
        return catalog.has("NULL") && number_entry_step(flow[i].name) && flow[i].next >= 0 &&
               number_entry_step(flow[flow[i].next].name) && !pieces[i].recipe;
    }

    bool labelled(int i, const std::set<int>& jumped) const {
        const bool own = flow[i].kind == command_kind::label && !pieces[i].commands.empty();
        return !numbers && !own && jumped.contains(i);
    }

    bool check_skips() {
        const std::set<int> jumped = jumped_to();
        bool right = true;
        for (int i = 0; i < flow.size(); i++) {
            if (!skipping[i]) continue;
            const int next = flow[i].next;
            const int width = width_between(starts[next], starts[next + 1]);
            const bool only_jumps = model != "55" || flow[next].kind == command_kind::jump;
            if (width == (model == "65" ? 2 : 1) && only_jumps && !labelled(next, jumped) &&
                !splits_number(next))
                continue;
            skipping[i] = right = false;
        }
        return right;
    }

    // A label ends a number.
    bool check_numbers() {
        const std::set<int> jumped = jumped_to();
        for (int i = 0; i < flow.size(); i++) {
            if (!written[i] || !number_entry_step(flow[i].name)) continue;
            if (source.model.starts_with("25") && !model.starts_with("25") && keyed[i]) {
                refuse(report, refusal::number_entry, step_of(i),
                       format_text("Step %d goes on with a number that the user keys before it. No "
                                   "other calculator does that.",
                                   step_of(i) + 1));
                return false;
            }
            if (!(states[i] & entry_state::goes_on) || !labelled(i, jumped)) continue;
            refuse(report, refusal::number_entry, step_of(i),
                   format_text("The branch label at step %d would split a number being entered.",
                               step_of(i) + 1));
            return false;
        }
        return true;
    }

    // Keys that start a program in its source start it with another label, or at a step.
    void note_entries() {
        std::set<std::string> known;  // a key finds the first label of its name
        for (const int i : entries(flow)) {
            if (qd_program_step_targets(source.model) && i > 0) entry_places[i] = any_label;
            if (flow[i].kind != command_kind::label && source.model != "95c") continue;
            const std::string label =
                source.model == "95c" ? std::string(1, flow[i].slot) : flow[i].name.substr(3);
            const bool kept = source.model != "95c" && !numbers && !pieces[i].commands.empty();
            if (known.insert(label).second && !kept) entry_places[i] = label;
        }
    }

    std::optional<written_listing> finish(const laid_out& made, const register_homes& homes) {
        const int size = static_cast<int>(made.steps.size());
        const int capacity = program_capacity(model);
        qd_program program = source;
        program.model = model;
        program.steps = made.steps;
        program.card_settings = 0;
        const int bytes = model.starts_with("15c") ? qd_program_15c_bytes(program) : size;
        if (bytes > capacity)
            return refuse(report, refusal::too_long, -1,
                          format_text("The translated listing needs %d %s. The target holds %d.",
                                      bytes, bytes == size ? "steps" : "program bytes", capacity));

        translation_marks& marks = program.translation;
        marks = {};
        marks.translated = model != source.model;
        marks.index_was_r0 = homes.index_in_r0;
        for (int i = 0; i < 26; i++)
            if (homes.map[i] != i && homes.map[i] >= 0)
                marks.register_redirects[i] = register_name(homes.map[i]);
        for (size_t i = 0; i < marks.flag_registers.size(); i++)
            if (flag_registers[i] >= 0) marks.flag_registers[i] = register_name(flag_registers[i]);
        for (const auto& [place, label] : entry_places) {
            if (label.empty() || marks.entries.size() == 30) continue;
            const std::string& now = made.places.at(place);
            const int step = step_of(place) + 1;
            marks.entries.push_back({step, numbers && now == "0" ? "1" : now,
                                     label == any_label ? format_text("%02d", step) : label});
            if (source.model == "95c") marks.slot_labels[label[0] - 'A'] = now;
        }
        if (source.model == "65" && homes.map[8] == register_index::i)
            notes.emplace_back("HP-65 register R8 moved to index register I for DSZ.");
        for (const std::string& note : notes) add_note(program.warning, note);
        report.code = 0;
        report.converted = restructured(made);
        report.warning = program.warning;
        return written_listing{std::move(program), homes.map};
    }

    // It has branches or labels of its own, and so must have the memory for itself.
    bool restructured(const laid_out& made) const {
        if (made.new_labels || (numbers && !qd_program_step_targets(source.model))) return true;
        const auto is_jump = [](const sequence_item& item) {
            return item.what == sequence_item::kind::jump;
        };
        const auto jumps = [](const source_command& command) {
            return command.kind == command_kind::jump && command.width > 0;
        };
        return std::count_if(out.items().begin(), out.items().end(), is_jump) >
               std::count_if(flow.commands.begin(), flow.commands.end(), jumps);
    }

    static void add_note(std::string& text, const std::string& note) {
        if (text.find(note) != text.npos) return;
        text += (text.empty() ? "" : " ") + note;
    }

    const qd_program& source;
    program_flow flow;
    std::string model;
    const command_catalog& catalog;
    const model_facts& facts;
    bool numbers;  // branches lead to step numbers
    plan_options options;
    translation_report& report;

    run_contexts runs;
    std::vector<unsigned> states;  // of number entry, before each command
    std::vector<bool> written;
    std::vector<bool> keyed;  // right behind the keyboard
    std::vector<written_command> pieces;
    std::vector<bool> skipping;  // tests that skip by themselves
    int natural_end = nowhere;   // the implied command that the target does by itself
    std::vector<std::string> notes;
    std::array<int, 4> flag_registers{};

    command_sequence out;
    std::vector<size_t> starts;  // of each command in `out`
    std::map<int, std::string> entry_places;
    int lift_lost = -1;  // behind this command
};

}  // namespace

std::nullopt_t refuse(translation_report& report, refusal reason, int step, std::string message) {
    report.code = reason == refusal::too_long || reason == refusal::register_unavailable ? 4 : 2;
    report.reason = reason;
    report.step = step;
    report.message = std::move(message);
    return std::nullopt;
}

std::optional<written_listing> plan_listing(const qd_program& source, const program_flow& flow,
                                            std::string_view target_model,
                                            const plan_options& options,
                                            translation_report& report) {
    int limit = 20;
    while (true) {
        report = {};
        auto made = planner(source, flow, target_model, options, report).run(limit);
        if (!made) {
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
