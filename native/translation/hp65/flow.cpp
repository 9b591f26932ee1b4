/*
 * Follows the paths through an HP-65 program and writes them as a flow of plain commands, so that
 * the rules for other calculators need not know how this one skips, calls and searches for labels.
 * The unfolder explores pairs of a step and whether a call is open, then lays the reached pairs
 * out as commands with resolved indices. Two passes work on the finished flow: one refuses reads
 * of R9 behind functions that overwrite it, the other settles the angle mode of sexagesimal
 * conversions. A refusal fills the report and yields no flow.
 */
#include "translation/hp65/flow.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/text.h"
#include "base/words.h"
#include "listing/hp65.h"
#include "translation/names.h"

namespace {

constexpr std::string_view LETTERS = "ABCDE";

// A command at a step, and whether a call waits for its RTN.
struct spot {
    int step = 0;
    bool called = false;
    // Orders by step first and puts the spot without a caller before its twin, which build()
    // relies on for the order of the commands.
    auto operator<=>(const spot&) const = default;
};

// The name that other calculators have for a command.
std::string plain_name(std::string name) {
    // Flag 2 becomes flag 0. FS?1:SKIP2 and FC?1:SKIP2 both become F1?, which is right only
    // because all_ways() exchanges the two ways of FC?.
    if (name == "SF2" || name == "CF2") return name.substr(0, 2) + "0";
    if (name.starts_with("FS?") || name.starts_with("FC?"))
        return std::string("F") + (name[3] == '2' ? '0' : name[3]) + "?";
    if (name.ends_with(":SKIP2") && name != "DSZ:SKIP2") name.resize(name.size() - 6);
    return name;
}

bool overwrites_r9(std::string_view name) {
    return has_word("SIN COS TAN SIN^-1 COS^-1 TAN^-1 R->P R<-P", name);
}

class unfolder {
public:
    unfolder(const qd_program& listing, const hp65_options& chosen, translation_report& told)
        : program(listing), options(chosen), report(told) {}

    std::optional<program_flow> run() {
        // Must come first: label() accepts only steps in `straight`, and settled() needs `used`.
        decode();
        find_starts();
        for (const int start : starts) explore(start);
        // GTO and R/S start the others: all where no key has a label, else what no path reaches.
        for (int digit = 0; digit < 10; digit++) {
            const int step = label(std::to_string(digit), 0);
            // Tested anew for each digit, since exploring one label may have reached the next.
            const bool known = reached.contains({step, false}) || reached.contains({step, true});
            if (step >= 0 && (starts.size() == 1 || !known)) explore(step);
        }
        if (!possible) return {};
        return build();
    }

private:
    // The first reason stands. Clearing `possible` also ends the search in explore().
    void refuse(const char* reason, int step) {
        if (!possible) return;
        possible = false;
        report.code = 2;
        report.reason = refusal::paths;
        report.step = step;
        report.message = format_text("%s (step %d).", reason, step + 1);
    }

    source_command at_step(int step) const {
        // Memory behind the listing reads as NOPs, up to hp65_steps.
        if (step < static_cast<int>(program.steps.size())) {
            source_command command = name_command(program, step);
            // Keys that need another one behind them.
            const bool prefix =
                has_word("21 22 23 31 32 33 34 35", join(program.steps[step].codes));
            // Without a name the command counts as unrecognized, and follow() refuses a path that
            // arrives at it.
            if (prefix && command.width == 1) command.name.clear();
            return command;
        }
        source_command nothing;
        nothing.name = nothing.text = "NOP";
        nothing.step = step;
        return nothing;
    }

    // Reads command by command from the top, so a step inside a command is not in `straight`.
    // `used` ends behind the last command that is not a NOP.
    void decode() {
        for (int step = 0; step < hp65_steps;) {
            const source_command command = at_step(step);
            straight.insert(step);
            step += command.width;
            if (command.name != "NOP") used = std::min(step, hp65_steps);
        }
    }

    // Nothing but NOPs up to the top.
    int settled(int step) const { return step >= used ? hp65_steps : step; }

    // Goes once around memory beginning at `from`, so the first match ahead wins where a label
    // occurs twice. Codes inside another command do not count.
    int label(std::string_view name, int from) const {
        for (int i = 0; i < hp65_steps; i++) {
            const int step = (from + i) % hp65_steps;
            if (straight.contains(step) && at_step(step).name == "LBL" + std::string(name))
                return step;
        }
        return nowhere;
    }

    void find_starts() {
        starts = {0};
        const bool labelled = at_step(0).name.starts_with("LBL");
        for (int i = 0; i < 5; i++) {
            const int step = label(LETTERS.substr(i, 1), 0);
            // Bit 0 is A: a value of 5, binary 101, names A and C, and 0 names all five. Such a
            // key starts at the top if it has no label and the top does not begin with one.
            const bool key = options.letter_keys == 0 || options.letter_keys >> i & 1;
            if (step >= 0)
                starts.push_back(step);
            else if (key && !labelled)
                top_keys += LETTERS[i];
        }
    }

    // A spot is opened only the first time it is met, so loops in the program do not keep the
    // search going.
    void add(spot at) {
        at.step = settled(at.step);
        if (reached.insert(at).second) open.push_back(at);
    }

    void explore(int start) {
        add({start, false});
        while (!open.empty() && possible) {
            const spot at = open.back();
            open.pop_back();
            follow(at);
        }
    }

    struct ways {
        spot next{nowhere}, skip{nowhere}, destination{nowhere};
        command_kind kind = command_kind::plain;
    };

    // A RTN without a caller keeps `next`, as R/S goes on there; with a caller it leads only back.
    ways ways_from(const spot& at) const {
        ways to = all_ways(at);
        if (to.kind == command_kind::jump || (to.kind == command_kind::ret && at.called))
            to.next = {nowhere};
        return to;
    }

    ways all_ways(const spot& at) const {
        ways to;
        // The spot behind the last step jumps to the top and keeps a call open.
        if (at.step == hp65_steps) {
            to.kind = command_kind::jump;
            to.destination = {0, at.called};
            return to;
        }
        const source_command command = at_step(at.step);
        const std::string& name = command.name;
        const int behind = at.step + command.width;
        // A number ends behind the last step, as it does before a branch to the top.
        const bool ends_number = behind == hp65_steps && number_entry_step(name);
        // Steps count around memory, so a skip to hp65_steps + 1 lands on step 1. Behind a digit
        // in the last step the way leads through the implied jump, or the digit would join others
        // at the top.
        const auto there = [&](int step) {
            return spot{settled(ends_number ? step : step % hp65_steps), at.called};
        };
        to.next = there(behind);
        if (name.find(":SKIP2") != name.npos) to.skip = there(behind + 2);
        // FC? skips where FS? goes on, so with the ways exchanged one name can serve for both.
        if (name.starts_with("FC?")) std::swap(to.next, to.skip);
        if (name.starts_with("LBL")) to.kind = command_kind::label;
        if (name == "R/S") to.kind = command_kind::stop;
        if (name == "RTN") to.kind = command_kind::ret;
        const bool call = name.starts_with("GSB");
        if (!call && !name.starts_with("GTO")) return to;
        // A call searches from the top, a GTO from behind itself.
        const int found = label(name.substr(3), call ? 0 : behind);
        // Without a caller, a GTO to a missing label runs on from the top, while a call comes
        // straight back and so does nothing.
        if (found < 0) {
            // The search ends at the top, which returns from a subroutine.
            to.kind = at.called ? command_kind::ret
                      : call    ? command_kind::plain
                                : command_kind::jump;
            if (to.kind == command_kind::jump) to.destination = {0, false};
        } else if (call && !at.called) {
            to.kind = command_kind::call;
            to.destination = {settled(found), true};
        } else {
            // With a single return address, a call inside a subroutine acts as a jump: the next
            // RTN leads back behind the first call.
            to.kind = command_kind::jump;
            to.destination = {settled(found), at.called};
        }
        return to;
    }

    void follow(const spot& at) {
        if (at.step < hp65_steps && at_step(at.step).name.empty())
            return refuse("Unrecognized HP-65 instruction", at.step);
        const ways to = ways_from(at);
        for (const spot& way : {to.next, to.skip, to.destination}) {
            if (way.step >= 0) add(way);
        }
    }

    // Code that runs with and without a caller stands once, unless a branch in it tells the two.
    bool tells_callers() const {
        // A RTN is a return in both cases, but a GSB calls when alone and jumps inside a
        // subroutine. One such step reached both ways keeps all copies apart.
        return std::any_of(reached.begin(), reached.end(), [&](const spot& at) {
            if (!at.called || !reached.contains({at.step, false})) return false;
            const ways called = ways_from(at), alone = ways_from({at.step, false});
            return called.kind != alone.kind;
        });
    }

    program_flow build() {
        const bool apart = tells_callers();
        // Maps a called spot to its twin without a caller when the two may share commands. Every
        // lookup in `place` must go through it, or it would ask for a spot that was merged away.
        const auto same = [&](spot at) {
            if (!apart && at.called && reached.contains({at.step, false})) at.called = false;
            return at;
        };
        std::set<spot> needed;
        for (const spot& at : reached) needed.insert(same(at));
        // In the order of the steps; what a skip finds inside other commands goes to the end.
        std::vector<spot> order(needed.begin(), needed.end());
        // Group 0 follows the listing, 1 holds second copies and what begins inside another
        // command, 2 and 3 the implied jumps.
        const auto group = [&](const spot& at) {
            if (at.step == hp65_steps) return at.called ? 2 : 3;
            if (!straight.contains(at.step)) return 1;
            return at.called && needed.contains({at.step, false}) ? 1 : 0;
        };
        std::stable_sort(order.begin(), order.end(),
                         [&](const spot& a, const spot& b) { return group(a) < group(b); });
        // The implied jump without a caller closes the flow even if no path reached it. Its
        // destination has a place in any case, as run() explores the top first.
        if (order.empty() || order.back() != spot{hp65_steps, false})
            order.push_back({hp65_steps, false});

        program_flow flow{"65", {}};
        // These labels fall through one after another into the first command, which is that of the
        // top.
        for (const char letter : top_keys) {
            source_command key = at_step(0);
            key.name = std::string("LBL") + letter;
            key.kind = command_kind::label;
            key.next = flow.size() + 1;
            flow.commands.push_back(key);
        }
        const bool reads_r9 = uses_r9();
        std::map<spot, int> place;
        // Places are fixed before commands are written, since branches also lead forward. A
        // comparison with a STO9 in front takes two indices and is entered at the STO9, so a
        // branch to it stores X as well. The counting must match what the next loop appends.
        int index = flow.size();
        for (const spot& at : order) {
            place[at] = index++;
            if (reads_r9 && compares(at.step)) index++;
        }
        std::set<std::string> labels;
        for (const spot& at : order) {
            const ways to = ways_from(at);
            // The implied jump has no step to read, so it borrows the last one; its name, text,
            // width and step are replaced below.
            source_command command = at_step(at.step == hp65_steps ? hp65_steps - 1 : at.step);
            const auto index_of = [&](const spot& way) {
                return way.step < 0 ? nowhere : place.at(same({settled(way.step), way.called}));
            };
            if (reads_r9 && compares(at.step)) {
                source_command keep = command;  // a comparison leaves X in R9
                keep.name = "STO9";
                keep.next = flow.size() + 1;
                flow.commands.push_back(keep);
            }
            command.name = plain_name(command.name);
            command.kind = to.kind;
            command.next = index_of(to.next);
            command.skip = index_of(to.skip);
            command.destination = index_of(to.destination);
            // The kind found for this path decides the name: a GSB inside a subroutine becomes
            // GTO, or RTN if its label is missing.
            if (to.kind == command_kind::jump) command.name = "GTO";
            if (to.kind == command_kind::ret) command.name = "RTN";
            if (to.kind == command_kind::plain && command.name.starts_with("GSB"))
                command.name = "NOP";
            // Repeated labels and second copies of a routine would give one name twice. Only the
            // first keeps it; branches are unaffected, as their destinations are indices.
            if (to.kind == command_kind::label && !labels.insert(command.name).second) {
                command.kind = command_kind::plain;
                command.name = "NOP";
            }
            if (at.step == hp65_steps) {
                command.width = 0;
                command.text = "GTO";
                command.step = static_cast<int>(program.steps.size());
            }
            flow.commands.push_back(command);
        }
        // More than one start means that the program has a lettered label.
        mark_entries(flow, starts.size() > 1);
        return flow;
    }

    bool compares(int step) const {
        return step < hp65_steps && at_step(step).name.starts_with("X") &&
               at_step(step).name.ends_with(":SKIP2");
    }

    // Asks only about reached steps. If none of them names R9, build() leaves out the stores
    // before comparisons.
    bool uses_r9() const {
        return std::any_of(reached.begin(), reached.end(), [&](const spot& at) {
            return at.step < hp65_steps && numbered_operand(at_step(at.step).name).index == 9;
        });
    }

    const qd_program& program;
    const hp65_options& options;
    translation_report& report;
    int used = 0;            // steps before the last NOPs
    std::set<int> straight;  // where commands begin
    std::vector<int> starts;
    std::string top_keys;  // lettered keys without a label
    std::set<spot> reached;
    std::vector<spot> open;
    bool possible = true;
};

// What the HP-65 leaves in R9 after these is its own business.
bool check_r9(const program_flow& flow, translation_report& report) {
    // Searches onward from behind each function that overwrites R9. A plain store to R9 or a CLREG
    // ends a path; another operation on R9, such as storage arithmetic, needs the old value and is
    // refused.
    std::vector<bool> seen(flow.size());
    std::vector<int> open;
    for (int i = 0; i < flow.size(); i++)
        if (overwrites_r9(flow[i].name)) open.push_back(flow[i].next);
    while (!open.empty()) {
        const int i = open.back();
        open.pop_back();
        if (i < 0 || seen[i]) continue;
        seen[i] = true;
        const register_command on = numbered_operand(flow[i].name);
        if (on.index == 9 && on.operation != "STO") {
            report.code = 2;
            report.reason = refusal::register_unavailable;
            report.step = flow[i].step;
            report.message = format_text("Step %d reads R9, which a function before it overwrites.",
                                         flow[i].step + 1);
            return false;
        }
        if (on.index == 9 || flow[i].name == "CLREG") continue;
        for (const int next : successors(flow, i, true)) open.push_back(next);
        // successors() does not go on behind a RTN, but R/S can.
        if (flow[i].kind == command_kind::ret) open.push_back(flow[i].next);
    }
    return true;
}

// Hours and degrees are angles to the HP-65, in radians where it is set to them.
bool apply_angles(program_flow& flow, bool radians, translation_report& report) {
    // The modes are bits: 0 is a command not reached yet, 3 one that paths reach in both modes.
    // Bits are only added, so the passes come to an end.
    constexpr int degrees = 1, in_radians = 2;
    std::vector<int> modes(flow.size());
    int at_start = radians ? in_radians : degrees;
    for (bool changed = true; changed;) {
        changed = false;
        const auto add = [&](int to, int mode) {
            if (to < 0 || (modes[to] | mode) == modes[to]) return;
            modes[to] |= mode;
            changed = true;
        };
        for (const int entry : entries(flow)) add(entry, at_start);
        for (int i = 0; i < flow.size(); i++) {
            const std::string& name = flow[i].name;
            // GRD counts with degrees, as only radians change a conversion. A command not reached
            // yet passes nothing on, even if it sets a mode.
            const int now = modes[i] == 0                    ? 0
                            : name == "RAD"                  ? in_radians
                            : name == "DEG" || name == "GRD" ? degrees
                                                             : modes[i];
            const bool stops =
                flow[i].kind == command_kind::stop || flow[i].kind == command_kind::ret;
            // Once the program stands still the user can start it elsewhere, so the mode left
            // there also holds at the entries.
            if (stops) at_start |= now;
            for (const int next : successors(flow, i, true)) add(next, now);
            // Which call a RTN belongs to is not tracked, so its mode goes behind every call as
            // well as to where R/S goes on.
            if (flow[i].kind != command_kind::ret) continue;
            add(flow[i].next, now);
            for (const source_command& command : flow.commands)
                if (command.kind == command_kind::call) add(command.next, now);
        }
    }
    for (int i = 0; i < flow.size(); i++) {
        source_command& command = flow.commands[i];
        if (!has_word("H->H.MS H<-H.MS", command.name) || !(modes[i] & in_radians)) continue;
        // If RAD stands on one of two branches that meet before the conversion, the value is 3 and
        // no single name fits. With radians alone the name gets its suffix; with degrees alone it
        // stays.
        if (modes[i] & degrees) {
            report.code = 2;
            report.reason = refusal::other;
            report.step = command.step;
            report.message = format_text(
                "Set the angle mode before converting between decimal and sexagesimal units (step "
                "%d).",
                command.step + 1);
            return false;
        }
        command.name += ":RAD";
    }
    return true;
}

}  // namespace

std::optional<program_flow> hp65_flow(const qd_program& source, const hp65_options& options,
                                      translation_report& report) {
    if (source.steps.size() > hp65_steps) {
        report.code = 4;
        report.reason = refusal::too_long;
        report.message = format_text("The HP-65 holds %d program steps.", hp65_steps);
        return {};
    }
    auto flow = unfolder(source, options, report).run();
    // Each check writes its own report, and the first that fails ends the chain. The angles come
    // last because they rename commands of the flow.
    if (!flow || !check_r9(*flow, report) || !apply_angles(*flow, options.radians, report))
        return {};
    return flow;
}
