/*
 * Turns the steps of a program into commands and links them by index: `next` for going on, `skip`
 * for a test that skips, `destination` for a branch. `describe_flow` decodes and names the steps,
 * closes each slot with an implied command for what happens past its end, has `linker` resolve the
 * ways on, and marks the entries last, because that follows the links. The other functions walk
 * these links or change the finished flow, and must keep the indexes consistent.
 */
#include "translation/flow.h"

#include <algorithm>

#include "base/words.h"
#include "listing/catalog.h"
#include "listing/profiles.h"
#include "translation/catalog.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

// A single digit equals the same digit with a zero in front, "5" and "05". The user flag must
// agree too; the bank is not compared.
bool same_keys(const qd_program_step& a, const qd_program_step& b) {
    if (a.codes.size() != b.codes.size() || a.user != b.user) return false;
    for (size_t i = 0; i < a.codes.size(); i++) {
        const std::string_view left = a.codes[i], right = b.codes[i];
        const bool same = left == right || (left.size() == 1 && "0" + a.codes[i] == right) ||
                          (right.size() == 1 && "0" + b.codes[i] == left);
        if (!same) return false;
    }
    return true;
}

bool starts_at(const catalog_command& command, const qd_program& program, size_t step) {
    // Checked first, so that a command longer than the rest of the program is not read past the
    // last step.
    if (step + command.width() > program.steps.size()) return false;
    for (int i = 0; i < command.width(); i++)
        if (!same_keys(program.steps[step + i], command.steps[i])) return false;
    return true;
}

// Calculators without merged steps: the longest command that fits.
const catalog_command* longest_command(const qd_program& program, size_t step) {
    // Among commands of the same width, the first in the catalog wins.
    const catalog_command* best = nullptr;
    for (const catalog_command& command : catalog_of(program.model).commands())
        if ((!best || command.width() > best->width()) && starts_at(command, program, step))
            best = &command;
    return best;
}

source_command single_step(const qd_program& program, size_t step) {
    source_command command;
    command.step = static_cast<int>(step);
    command.text = join(program.steps[step].codes);
    const auto place = qd_progmem_mnemonic_catalog_find(program.model, program.steps[step]);
    // A step that the catalog does not have keeps its codes as text and an empty name, which is
    // what `first_unnamed` looks for.
    if (!place) return command;
    command.text = qd_progmem_mnemonic_catalog(program.model)[*place].text;
    command.name = make_name(program.model, command.text).value_or("");
    return command;
}

bool sets_digits(std::string_view name) {
    return name.size() == 4 && name.starts_with("DSP") && is_digit(name[3]);
}

// Meant for labels, jumps and calls, whose other names have three letters before the operand:
// "GTO@12" gives "@12". The view points into the command's name and must not outlive it.
std::string_view operand_of(const source_command& command) {
    const std::string_view name = command.name;
    for (const std::string_view start : {"SOLVE", "INTEGRATE", "JUMP"})
        if (name.starts_with(start)) return name.substr(start.size());
    return name.substr(3);
}

command_kind kind_of(std::string_view name) {
    if (name.starts_with("LBL")) return command_kind::label;
    if (name.starts_with("GTO") || name.starts_with("JUMP")) return command_kind::jump;
    for (const std::string_view start : {"GSB", "SOLVE", "INTEGRATE"})
        if (name.starts_with(start)) return command_kind::call;
    if (name == "RTN") return command_kind::ret;
    if (name == "R/S") return command_kind::stop;
    return command_kind::plain;
}

std::vector<source_command> decode(const qd_program& program) {
    std::vector<source_command> commands;
    for (int step = 0; step < static_cast<int>(program.steps.size());) {
        source_command command = name_command(program, step);
        // A test skips only the first half of the pair.
        if (is_hp6797(program.model) && command.width == 2 && !commands.empty() &&
            skips_instruction(commands.back().name))
            command = single_step(program, step);
        // The kind comes from the final name, after a pair may have been split.
        command.kind = kind_of(command.name);
        const char slot = program.steps[step].bank;
        if (program.model == "95c" && slot >= 'A' && slot <= 'D') command.slot = slot;
        step += command.width;
        commands.push_back(std::move(command));
    }
    // Brings the commands of a slot together, as `describe_flow` needs to form its parts. Being
    // stable, it keeps the order of steps inside a slot. It must come after the loop, which looks
    // at the command before in step order.
    std::stable_sort(commands.begin(), commands.end(),
                     [](const auto& a, const auto& b) { return a.slot < b.slot; });
    return commands;
}

// What runs behind the last step of a program or of a slot that begins at `top`.
source_command end_of(const model_facts& facts, int top, int end) {
    source_command command;
    // It takes up no step of the program.
    command.width = 0;
    command.next = top;
    switch (facts.end) {
        case past_end::stop_for_good:
            // `end` is the index of this command itself, so running on from here stops here again.
            command.next = end;
            [[fallthrough]];
        case past_end::stop_to_top:
            command.name = "R/S";
            break;
        case past_end::return_to_top:
            command.name = "RTN";
            break;
        case past_end::wrap:
            command.name = "GTO";
            command.destination = top;
            break;
    }
    command.text = command.name;
    command.kind = kind_of(command.name);
    return command;
}

// The commands of one slot, or of a whole program.
struct part {
    // Indexes into the commands of the flow, not step numbers.
    int first, end;  // `end` is the implied command
};

class linker {
public:
    explicit linker(program_flow& made) : flow(made) {}

    void link(const std::vector<part>& found, int steps) {
        parts = found;
        step_count = steps;
        // The implied command at `end` is left out, since `end_of` has already set its ways on.
        for (const part& p : parts)
            for (int i = p.first; i < p.end; i++) link(p, i);
    }

private:
    void link(const part& p, int index) {
        source_command& command = flow.commands[index];
        command.next = index + 1;
        if (skips_instruction(command.name)) command.skip = skip_from(p, index);
        // On these models a program that is started again after RTN begins at the top of its part.
        if (command.kind == command_kind::ret && facts_of(flow.model)->returns == after_return::top)
            command.next = p.first;
        if (command.kind == command_kind::jump || command.kind == command_kind::call)
            command.destination = destination_of(p, index);
    }

    int skip_from(const part& p, int index) const {
        // Usually one command is skipped, however many steps it has. From the last command the
        // skip ends at the implied one.
        if (flow[index].name.find(":SKIP2") == std::string::npos) return std::min(index + 2, p.end);
        // SKIP2 counts steps, not commands: at step 10 with width 1 it goes on at step 13, and
        // that can lie inside a merged command.
        return at_step(p, flow[index].step + flow[index].width + 2);
    }

    int at_step(const part& p, int step) const {
        for (int i = p.first; i < p.end; i++) {
            if (flow[i].step == step) return i;
            if (flow[i].step > step) return inside_a_command;
        }
        // Steps behind the program lead to the implied end.
        return step >= step_count ? p.end : inside_a_command;
    }

    int destination_of(const part& p, int index) const {
        const source_command& command = flow[index];
        const std::string_view operand = operand_of(command);
        if (operand == "I") return selected_by_i;
        if (operand.starts_with('@')) {
            // Written step numbers start at 1 and indexes at 0, so "@12" means step index 11. "@0"
            // leads to the implied end.
            const int step = std::stoi(std::string(operand.substr(1)));
            if (step > program_capacity(flow.model)) return nowhere;
            return step == 0 ? p.end : at_step(p, step - 1);
        }
        if (operand.starts_with(':')) {
            const part* other = slot_of(operand[1]);
            return other ? other->first : nowhere;
        }
        if (command.name.starts_with("JUMP")) {
            // The first character of the operand is the slot, the rest a label that is searched
            // from the top of that slot.
            const part* other = slot_of(operand[0]);
            return other ? label(*other, other->first, operand.substr(1)) : nowhere;
        }
        // The search starts behind the branch, so of several equal labels the next one is found.
        return label(p, index + 1, operand);
    }

    const part* slot_of(char slot) const {
        // An empty part has no command of its own whose slot could be compared.
        for (const part& p : parts)
            if (p.first < p.end && flow[p.first].slot == slot) return &p;
        return nullptr;
    }

    // Calculators search on from where they are, and then from the top.
    int label(const part& p, int from, std::string_view name) const {
        const int length = p.end - p.first;
        for (int i = 0; i < length; i++) {
            // For a part from 10 to 15 and a search from 14, this looks at 14, 10, 11, 12 and 13.
            // A search from 15, behind the last command, wraps to 10. An empty part never gets
            // here, so `length` is not zero.
            const int index = p.first + (from - p.first + i) % length;
            if (flow[index].kind == command_kind::label && operand_of(flow[index]) == name)
                return index;
        }
        return nowhere;
    }

    program_flow& flow;
    std::vector<part> parts;
    int step_count = 0;
};

bool letter_label(const source_command& command) {
    return command.kind == command_kind::label && command.name.size() == 4 &&
           !is_digit(command.name[3]);
}

bool is_top(const program_flow& flow, int index) {
    return index == 0 || flow[index].slot != flow[index - 1].slot;
}

}  // namespace

source_command name_command(const qd_program& program, int step) {
    if (program.model == "65" || program.model == "55") {
        // Here a command can take several steps, so the catalog is searched for the longest match.
        const catalog_command* found = longest_command(program, step);
        if (!found) return single_step(program, step);
        source_command command;
        command.name = command.text = found->name;
        command.step = step;
        command.width = found->width();
        return command;
    }
    source_command command = single_step(program, step);
    const bool mode = command.name == "FIX" || command.name == "SCI" || command.name == "ENG";
    if (is_hp6797(program.model) && mode && step + 1 < static_cast<int>(program.steps.size())) {
        const source_command second = single_step(program, step + 1);
        // FIX followed by DSP4 becomes one command, FIX4, that takes two steps. `decode` undoes
        // this behind a test.
        if (sets_digits(second.name)) {
            command.name += second.name[3];
            command.text = command.name;
            command.width = 2;
        }
    }
    return command;
}

program_flow describe_flow(const qd_program& program) {
    program_flow flow{program.model, {}};
    const model_facts* facts = facts_of(program.model);
    // For an unknown model the flow stays without commands.
    if (!facts) return flow;
    std::vector<part> parts;
    for (source_command& command : decode(program)) {
        // A new slot begins. The one before gets its implied end first, so that the indexes of the
        // new part start behind it.
        if (parts.empty() || flow.commands.back().slot != command.slot) {
            if (!parts.empty()) {
                flow.commands.push_back(end_of(*facts, parts.back().first, flow.size()));
                flow.commands.back().slot = flow[parts.back().first].slot;
            }
            parts.push_back({flow.size(), 0});
        }
        flow.commands.push_back(std::move(command));
        // Moves along with each command, and so ends up as the index that the implied command will
        // get.
        parts.back().end = flow.size();
    }
    // An empty program still gets one part and its implied command, so index 0 exists.
    if (parts.empty()) parts.push_back({0, 0});
    flow.commands.push_back(end_of(*facts, parts.back().first, flow.size()));
    flow.commands.back().slot = flow[parts.back().first].slot;
    for (source_command& command : flow.commands)
        if (command.implied()) command.step = static_cast<int>(program.steps.size());
    linker(flow).link(parts, static_cast<int>(program.steps.size()));
    mark_entries(flow, std::any_of(flow.commands.begin(), flow.commands.end(), letter_label));
    return flow;
}

std::optional<int> first_unnamed(const program_flow& flow) {
    for (int i = 0; i < flow.size(); i++)
        if (flow[i].name.empty()) return i;
    return {};
}

std::vector<int> successors(const program_flow& flow, int index, bool follow_calls) {
    const source_command& command = flow[index];
    std::vector<int> found;
    const auto add = [&](int to) {
        if (to >= 0) found.push_back(to);
    };
    if (command.kind == command_kind::ret) return found;
    if (command.kind == command_kind::jump || (command.kind == command_kind::call && follow_calls))
        add(command.destination);
    if (command.kind != command_kind::jump) add(command.next);
    add(command.skip);
    return found;
}

std::vector<int> entries(const program_flow& flow) {
    std::vector<int> found;
    for (int i = 0; i < flow.size(); i++)
        if (flow[i].entry) found.push_back(i);
    return found;
}

// `lettered` says that the program has labels such as LBLA. Then other labels count as functions
// only when they are called, otherwise all labels do. Marks made earlier are overwritten.
void mark_entries(program_flow& flow, bool lettered) {
    std::vector<bool> jumped(flow.size()), called(flow.size());
    for (const source_command& command : flow.commands)
        if (command.destination >= 0)
            (command.kind == command_kind::call ? called : jumped)[command.destination] = true;
    for (int i = 0; i < flow.size(); i++) {
        const bool function = !lettered || letter_label(flow[i]) || called[i];
        flow.commands[i].entry =
            is_top(flow, i) || (flow[i].kind == command_kind::label && function);
    }
    // What nothing else leads to. Where steps have numbers, GTO and R/S start that, too.
    const bool numbers = qd_program_step_targets(flow.model);
    std::vector<bool> reached = reached_from(flow, entries(flow));
    for (int i = 1; i < flow.size(); i++) {
        const command_kind before = flow[i - 1].kind;
        const bool apart = before == command_kind::ret || before == command_kind::jump;
        // The calculators fill their memory with branches to step 0.
        const int to = flow[i].destination;
        const bool filler = flow[i].kind == command_kind::jump && to >= 0 && flow[to].implied();
        // With step numbers, candidates are commands right behind RTN or a jump, unless they are
        // filler; otherwise they are labels.
        const bool start = numbers ? apart && !filler : flow[i].kind == command_kind::label;
        if (!start || flow[i].entry || flow[i].implied()) continue;
        // Without step numbers being reached is not enough: a label that no branch names directly
        // becomes an entry even when the program runs into it.
        if (reached[i] && (numbers || jumped[i])) continue;
        flow.commands[i].entry = true;
        // Worked out again at once, so that what this new entry leads to does not become an entry
        // as well.
        reached = reached_from(flow, entries(flow));
    }
}

// Takes the mark from labels that a branch in the program names, except tops and letter labels.
// True when a mark was removed, so the caller can tell whether results that depend on entries have
// changed.
bool leave_inner_entries(program_flow& flow) {
    bool left = false;
    for (const source_command& command : flow.commands) {
        const int to = command.destination;
        if (to < 0 || flow[to].kind != command_kind::label || !flow[to].entry) continue;
        if (is_top(flow, to) || letter_label(flow[to])) continue;
        flow.commands[to].entry = false;
        left = true;
    }
    return left;
}

std::vector<bool> reached_from(const program_flow& flow, std::vector<int> starts,
                               bool follow_calls) {
    std::vector<bool> reached(flow.size());
    while (!starts.empty()) {
        const int index = starts.back();
        starts.pop_back();
        // Without this test a loop in the program would never end; it also makes duplicate starts
        // harmless.
        if (reached[index]) continue;
        reached[index] = true;
        for (const int next : successors(flow, index, follow_calls)) starts.push_back(next);
    }
    return reached;
}

std::vector<bool> mark_subroutines(const program_flow& flow) {
    std::vector<int> routines;
    for (const source_command& command : flow.commands)
        if (command.kind == command_kind::call && command.destination >= 0)
            routines.push_back(command.destination);
    // Calls inside a routine are stepped over, since their destinations are among the starts
    // already.
    return reached_from(flow, std::move(routines), false);
}

// Links to `at` or behind it move along with the old commands: with 2 commands added at 5, a link
// to 5 becomes 7 and one to 4 stays. So the command before still leads past the new ones until the
// caller links them in. The links of the added commands are shifted too and must be given in the
// old numbering.
void insert_commands(program_flow& flow, int at, const std::vector<source_command>& added) {
    const int count = static_cast<int>(added.size());
    flow.commands.insert(flow.commands.begin() + at, added.begin(), added.end());
    for (int i = at; i < at + count; i++) flow.commands[i].entry = false;
    for (source_command& command : flow.commands)
        for (int source_command::*way :
             {&source_command::next, &source_command::skip, &source_command::destination})
            if (command.*way >= at) command.*way += count;
}
