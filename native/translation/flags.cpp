/*
 * Recognizes flag commands and checks whether a program can test a flag before setting or clearing
 * it. The check walks only the paths on which the flag is still untouched, so meeting a test of it
 * there settles the answer.
 */
#include "translation/flags.h"

#include "base/words.h"
#include "translation/computed.h"

namespace {

// The user can key a number here, which sets flag 3.
bool waits_for_user(const source_command& command) {
    return command.kind == command_kind::stop || command.kind == command_kind::ret ||
           has_word("PSE PRTX -X- PRTSTK STK", command.name);
}

}  // namespace

// Reads "F2?", "SF2" and "CF2"; other names give `flag_use::none`.
flag_command topcat_flag(std::string_view name) {
    if (name.size() != 3) return {};
    if (name[0] == 'F' && is_digit(name[1]) && name[2] == '?')
        return {flag_use::test, name[1] - '0'};
    if (name.starts_with("SF") && is_digit(name[2])) return {flag_use::set, name[2] - '0'};
    if (name.starts_with("CF") && is_digit(name[2])) return {flag_use::clear, name[2] - '0'};
    return {};
}

bool belongs_to_system(std::string_view model, int flag) {
    if (model.starts_with("16c")) return flag >= 3;
    return model.starts_with("15c") && flag >= 8;
}

bool topcat_sets_flag(const program_flow& flow, int flag, bool set_at_start) {
    // The commands that are reached while nobody has set or cleared it.
    std::vector<bool> open(flow.size());
    std::vector<int> todo;
    const auto add = [&](int to) {
        if (to < 0 || open[to]) return;
        open[to] = true;
        todo.push_back(to);
    };
    // Keying a number sets flag 3, so a value given at the start does not settle it: paths begin
    // at the entries regardless, and also behind the commands that wait for the user.
    if (!set_at_start || flag == 3)
        for (const int entry : entries(flow)) add(entry);
    if (flag == 3)
        for (const source_command& command : flow.commands)
            if (waits_for_user(command)) add(command.next);
    bool returns = false;
    while (!todo.empty()) {
        const int index = todo.back();
        todo.pop_back();
        const source_command& command = flow[index];
        const flag_command use = topcat_flag(command.name);
        if (use.use != flag_use::none && use.flag == flag) {
            if (use.use == flag_use::test) return false;
            // The flag has its value from here on, so this path needs no further look.
            continue;
        }
        for (const int to : selectable_labels(flow, command)) add(to);
        // The first return reached with the flag untouched opens the way behind the calls already
        // seen; calls met later go on by themselves through `returns`.
        if (command.kind == command_kind::ret && !returns) {
            returns = true;
            for (int i = 0; i < flow.size(); i++)
                if (open[i] && flow[i].kind == command_kind::call) add(flow[i].next);
        }
        if (command.kind == command_kind::ret) add(command.next);
        if (command.kind == command_kind::call) {
            add(command.destination);
            if (returns) add(command.next);
            continue;
        }
        for (const int next : successors(flow, index, true)) add(next);
    }
    return true;
}
