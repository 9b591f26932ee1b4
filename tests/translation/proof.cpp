#include "proof.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <set>
#include <stdexcept>

#include "base/words.h"
#include "translation/catalog.h"
#include "translation/layout.h"

namespace {

bool same_value(decimal a, decimal b) {
    const long double difference = std::fabs(a.value() - b.value());
    return nearly_equal(a, b) || difference <= proof_tolerance * std::fabs(a.value());
}

constexpr const char* NUMBERS[] = {"2", "3.5", "0.25", "7", "12", "-1", "0", "40", "1.005"};

std::string register_text(int index) {
    if (index < 10) return std::to_string(index);
    if (index < 20) return "." + std::to_string(index - 10);
    if (index < 25) return {static_cast<char>('A' + index - 20)};
    return index == 25 ? "I" : "S" + std::to_string(index - 26);
}

std::string label_text(int label) {
    if (label < 10) return std::to_string(label);
    if (label < 15) return {static_cast<char>('A' + label - 10)};
    if (label < 20) return {static_cast<char>('a' + label - 15)};
    return "." + std::to_string(label - 20);
}

// What the source can do, read from its steps.
struct survey {
    std::set<int> registers, flags, labels;
    std::set<int> named;  // registers, apart from those that only I can select
    bool statistics = false, banks = false;
    bool counts = false;  // as the HP-65, which never ends with fractions

    survey(const machine& source, const qd_program& program) {
        const bool topcat = program.model == "67" || program.model == "97";
        bool letters = false;
        int flows = 0;
        size_t next = 0;
        for (size_t i = 0; i < source.program().size(); i++) {
            const machine_step& step = source.program()[i];
            if (i < next) continue;  // inside a command
            next = i + std::max(step.width, 1);
            const std::string& what = step.what;
            if (has_word("sto rcl x<>reg isz dsz isg dse", what)) note(step, topcat);
            banks |= what == "p<>s";
            counts |= what == "dsz65";
            if (what == "dsz65") registers.insert(8), named.insert(8);
            if (has_word("sum+ sum- clsum mean sdev lr yhat xhat corr yhat,r xhat,r rclsum",
                         what)) {
                statistics = true;
                for (const int index : source.sum_registers())
                    if (index >= 0) registers.insert(index);
            }
            if (what == "cf0" || what == "cfj")
                registers.insert(flows), named.insert(flows), flows++;
            if (what == "sf" || what == "cf" || what == "fs?" || what == "fc?")
                flags.insert(step.operand);
            if (what != "lbl" || step.operand < 0) continue;
            labels.insert(step.operand);
            letters |= is_letter(step.operand);
        }
        if (letters) keep_functions(source);
        if (program.model == "95c") {
            labels.clear();
            for (const qd_program_step& step : program.steps)
                labels.insert(10 + (step.bank ? step.bank - 'A' : 0));
        }
    }

private:
    static bool is_letter(int label) { return label >= 10 && label < 20; }

    // Beside letters nobody starts at the numbers within a function. Those that something calls are
    // functions, and so are those that no other function leads to.
    void keep_functions(const machine& source) {
        std::vector<bool> passed(source.program().size() + 1);
        follow(source, 0, passed);
        std::set<int> functions;
        for (size_t i = 0; i < source.program().size(); i++) {
            const machine_step& step = source.program()[i];
            if (step.what == "lbl" && is_letter(step.operand)) {
                functions.insert(step.operand);
                follow(source, i, passed);
            }
            if (step.what != "gsb" || step.indirect) continue;
            const int to = source.find_label(step.operand, source.model().calls == 1 ? 0 : i + 1);
            if (to == source.find_label(step.operand, 0)) functions.insert(step.operand);
        }
        for (const int label : functions) follow(source, source.find_label(label, 0), passed);
        for (int i = 0; i < static_cast<int>(source.program().size()); i++) {
            const machine_step& step = source.program()[i];
            if (step.what != "lbl" || step.operand < 0 || is_letter(step.operand)) continue;
            if (passed[i] && goes_to(source, i)) continue;
            if (source.find_label(step.operand, 0) == i) functions.insert(step.operand);
            follow(source, i, passed);
        }
        labels = functions;
    }

    static bool goes_to(const machine& source, int label_step) {
        for (size_t i = 0; i < source.program().size(); i++) {
            const machine_step& step = source.program()[i];
            if (step.what == "gto" && !step.indirect &&
                source.find_label(step.operand, i + 1) == label_step)
                return true;
        }
        return false;
    }

    // Marks the steps that can run from here on before the program ends.
    static void follow(const machine& source, int from, std::vector<bool>& passed) {
        std::vector<int> open = {from};
        while (!open.empty()) {
            const int at = open.back();
            open.pop_back();
            if (at < 0 || at >= static_cast<int>(source.program().size()) || passed[at]) continue;
            passed[at] = true;
            const machine_step& step = source.program()[at];
            if (step.what == "gto" && !step.indirect)
                open.push_back(source.find_label(step.operand, at + 1));
            const bool ends = step.what == "rtn" || step.what == "gto";
            const bool skips = step.what.ends_with("0") || step.what.ends_with("y") ||
                               has_word("fs? fc? isz dsz isg dse dsz65", step.what);
            const int next = at + std::max(step.width, 1);
            if (!ends) open.push_back(next);
            if (skips) open.push_back(next + (source.model().calls == 1 ? 2 : 1));
        }
    }

    void note(const machine_step& step, bool topcat) {
        if (!step.indirect) {
            if (step.operand >= 0 && step.operand < machine_register::further) {
                registers.insert(step.operand);
                named.insert(step.operand);
            }
            return;
        }
        for (int i = 0; i < 10; i++) registers.insert(i);
        if (topcat)
            for (int i = machine_register::letters; i < 36; i++) registers.insert(i);
    }
};

// The source's registers, flags and entries on the other side.
struct places {
    std::function<std::string(int)> memory;   // empty: not there
    std::function<bool(machine&, int)> flag;  // its state
    std::function<void(machine&, int, bool)> set_flag;
    std::function<bool(machine&, const std::string&)> start;  // "": at the top
    // As the translation says in its notes: behind the end, and at the labels of loops.
    bool ends_differ = false, loops_differ = false;
    bool low_index = false, no_sums = false, counts_up = false, whole_counters = false;
    bool banks_move = true;     // unless the target has them
    bool only_digits = false;   // are labels that I selects
    bool not_r0 = false;        // may be selected
    bool keyed_apart = false;   // from the numbers of the program
    bool clear_first = false;   // as a note asks for
    bool only_touched = false;  // what no path reaches is left out
    bool rounds_times = false;
    bool sets_display = false;       // before the start, as a note asks for
    bool one_more = false;           // number can be on the stack below the result
    std::vector<std::string> steps;  // by whose numbers the source can be started, too
};

class pair_of_machines {
public:
    pair_of_machines(machine a, machine b, const survey& found, const places& where, unsigned seed)
        : source(std::move(a)), target(std::move(b)), uses(found), at(where), random(seed) {
        source.joins_keyed = !at.keyed_apart;
        source.neutral_enables_lift = target.neutral_enables_lift = random() % 2;
        if (at.sets_display) target.display_digits = source.display_digits;
        for (decimal machine::*place :
             {&machine::x, &machine::y, &machine::z, &machine::t, &machine::last_x})
            source.*place = target.*place = number();
        for (const int index : uses.registers) {
            // Either bank can be where the other one was.
            const bool banked = index < 10 || index >= machine_register::secondary;
            if (uses.banks && banked && at.banks_move) continue;
            const std::string name = at.memory(index);
            if (!name.empty()) target.memory(name) = source.registers[index] = number();
        }
        // Three points on no line, for programs that compute with sums from the keyboard.
        constexpr int POINTS[] = {3, 7, 21, 9, 29, 24};
        for (int i = 0; uses.statistics && i < 6; i++) {
            const int index = source.sum_registers()[i], other = target.sum_registers()[i];
            if (index < 0 && other >= 0) target.registers[other] = POINTS[i];
            if (index < 0) continue;
            if (const std::string name = at.memory(index); !name.empty())
                target.memory(name) = POINTS[i];
            else if (other >= 0)
                target.registers[other] = POINTS[i];
            else
                continue;  // it has no such functions
            source.registers[index] = POINTS[i];
        }
        for (const int flag : uses.flags) {
            source.flags[flag] = flag != 3 && random() % 2;
            at.set_flag(target, flag, source.flags[flag]);
        }
    }

    proof run(const std::string& label) {
        if (label.empty()) source.start(0);
        if (!label.empty() && !source.start(label)) return {};
        if (!at.start(target, label)) return {"no entry for " + label};
        proof result;
        for (int stop = 0; stop < 5 && result.difference.empty(); stop++) {
            const event seen = next(result);
            if (seen.kind != event_kind::stop || !result.difference.empty()) break;
            // Near the end of their range calculators overflow in the middle of a function.
            bool huge = false;
            for (const decimal value : {source.x, source.y, source.z, source.t, source.last_x})
                huge |= std::fabs(value.value()) > 1e80L ||
                        (!value.zero() && std::fabs(value.value()) < 1e-80L);
            for (const int index : uses.registers)
                huge |= std::fabs(source.registers[index].value()) > 1e80L;
            if (huge) break;
            result.stops++;
            result.difference = compare();
            if (rounded) break;  // what is computed from that can be anything
            // Behind its end the program is started with other numbers on the stack.
            if ((at.ends_differ || at.one_more) && seen.why != "R/S") break;
            if (random() % 2) {
                const char* key =
                    uses.counts || at.whole_counters ? "4" : NUMBERS[random() % std::size(NUMBERS)];
                if (at.clear_first && source.shows_its_number()) target.clear_x();
                source.key(key);
                target.key(key);
            }
        }
        // Long rows of functions, as nobody writes them, differ in the last digits.
        if (proof_tolerance > 0 && source.lost_digits) result.difference.clear();
        return result;
    }

private:
    decimal number() {
        if (uses.counts || at.whole_counters) return static_cast<int>(random() % 9) + 1;
        static constexpr int SCALE[] = {1, 10, 100, 1000};
        const int value = static_cast<int>(random() % 2000) - 400;
        return random() % 3 ? decimal(value / 100) : decimal(value) / SCALE[random() % 4];
    }

    bool same(decimal a, decimal b) {
        if (same_value(a, b)) return true;
        const bool close = at.rounds_times && std::fabs(a.value() - b.value()) < 1e-6L;
        rounded |= close;
        return close;
    }

    // Until both stop. What the source shows on its way, the other shows, too, or stops for.
    event next(proof& result) {
        for (int shows = 0;; shows++) {
            if (shows == 50) return {event_kind::endless, {}, "never stops showing"};
            const event a = source.run(proof_patience);
            if (a.kind == event_kind::unsupported || a.kind == event_kind::endless) return a;
            // Beyond R.9 models select different registers.
            if (at.low_index && source.selected_beyond_r9())
                return {event_kind::unsupported, {}, "selects what it may not"};
            if (at.not_r0 && source.selected[0])
                return {event_kind::unsupported, {}, "selects R0, which it may not"};
            if (at.only_digits && source.selected_letter)
                return {event_kind::unsupported, {}, "selects a label that it may not"};
            if (at.rounds_times && source.odd_times)
                return {event_kind::unsupported, {}, "adds times that are none"};
            if (at.whole_counters && source.counted_fraction)
                return {event_kind::unsupported, {}, "counts what it may not"};
            if (source.selected[machine_register::i])
                return {event_kind::unsupported, {}, "selects what selects"};
            if (at.counts_up && source.selected_below_zero)
                return {event_kind::unsupported, {}, "selects by a negative number"};
            for (const int sum : source.sum_registers())
                if (at.no_sums && sum >= 0 && source.selected[sum])
                    return {event_kind::unsupported, {}, "selects a sum"};
            // Nor can the target find the same where the source finds nothing.
            if (a.kind == event_kind::error && a.why.starts_with("no such")) return a;
            const event b = target.run(20 * proof_patience);
            // No translation can know what a user puts into I.
            if (b.kind == event_kind::error && b.why == "no such register") return b;
            const bool shown = a.kind == event_kind::show &&
                               (b.kind == event_kind::show || b.kind == event_kind::stop);
            if (b.kind == event_kind::unsupported)
                result.difference = "the translation runs into what is not known: " + b.why;
            else if (a.kind != b.kind && !shown)
                result.difference = "the source ends with " + a.why + ", the other with " + b.why;
            else if (shown && !same(a.shown, b.shown))
                result.difference = "shows " + b.shown.text() + " instead of " + a.shown.text();
            if (!result.difference.empty() || a.kind != event_kind::show) return a;
        }
    }

    std::string compare() {
        static constexpr std::pair<const char*, decimal machine::*> STACK[] = {
            {"X", &machine::x},
            {"Y", &machine::y},
            {"Z", &machine::z},
            {"T", &machine::t},
            {"LAST X", &machine::last_x}};
        for (const auto& [name, place] : STACK)
            if (!same(source.*place, target.*place) &&
                !(at.one_more && std::string_view("YZT").find(name) != std::string_view::npos))
                return differs(name, source.*place, target.*place);
        for (const int index : uses.registers) {
            // Without banks each of their registers has a place of its own.
            const bool banked = index < 10 || index >= machine_register::secondary;
            if (uses.banks && banked && at.banks_move) continue;
            const std::string name = at.memory(index);
            if (name.empty() ||
                (!uses.named.contains(index) && !source.selected[index] &&
                 !source.touched[index]) ||
                (at.only_touched && !source.touched[index]))
                continue;
            const decimal a = source.registers[index], b = target.memory(name);
            if (!same(a, b)) return differs("R" + register_text(index), a, b);
        }
        for (const int flag : uses.flags)
            if (source.flags[flag] != at.flag(target, flag))
                return "flag " + std::to_string(flag) + " differs";
        return {};
    }

    static std::string differs(const std::string& name, decimal a, decimal b) {
        return name + " is " + b.text() + " instead of " + a.text();
    }

    machine source, target;
    bool rounded = false;  // a sum of times
    const survey& uses;
    const places& at;
    std::mt19937 random;
};

proof prove(const qd_program& source, const machine& target, const places& at, unsigned seed) {
    const machine first(source);
    survey uses(first, source);
    if (at.loops_differ)
        for (const machine_step& step : first.program())
            if (step.what == "gto" || step.what == "gsb") uses.labels.erase(step.operand);
    std::vector<std::string> starts = {""};
    for (const std::string& step : at.steps) starts.push_back("@" + step);
    for (const int label : uses.labels) starts.push_back(label_text(label));
    proof all;
    for (const std::string& start : starts)
        for (unsigned i = 0; i < 8; i++) {
            const proof one = pair_of_machines(first, target, uses, at, seed * 97 + i).run(start);
            all.stops += one.stops;
            if (one.difference.empty()) continue;
            all.difference = (start.empty() ? "from the top" : "from " + start) + ", stop " +
                             std::to_string(one.stops) + ": " + one.difference;
            return all;
        }
    return all;
}

}  // namespace

qd_program written(std::string_view model, std::string_view commands) {
    qd_program program;
    program.model = model;
    const command_catalog& catalog = catalog_of(model);
    const auto add = [&](std::string_view name) {
        const catalog_command* command = catalog.find(name);
        if (!command)
            throw std::invalid_argument(std::string(model) + " has no " + std::string(name));
        for (qd_program_step step : command->steps) {
            step.line = static_cast<int>(program.steps.size()) + 1;
            program.steps.push_back(std::move(step));
        }
    };
    for (const std::string_view word : words(commands, " \n")) {
        const bool number = word.size() > 1 && word.find_first_not_of("0123456789.") == word.npos;
        if (!number) add(word);
        for (size_t i = 0; number && i < word.size(); i++) add(word.substr(i, 1));
    }
    return program;
}

qd_program laid_out_behind(std::string_view model, const command_sequence& substitute,
                           std::string_view next_command, std::string_view rest) {
    command_sequence all = substitute;
    all.add(next_command).mark(command_sequence::exit).add(rest);
    translation_report report;
    const auto made = lay_out(all, model, report);
    if (!made || !all.complete()) throw std::invalid_argument(all.missing() + report.message);
    qd_program program;
    program.model = model;
    program.steps = made->steps;
    return program;
}

proof prove_same(const qd_program& source, const qd_program& translation, unsigned seed) {
    const translation_marks& marks = translation.translation;
    places at;
    at.only_touched = source.model == "65";
    at.banks_move = translation.model != "67" && translation.model != "97";
    at.clear_first = translation.warning.find("press CLX") != std::string::npos;
    at.rounds_times = translation.warning.find("times are rounded") != std::string::npos;
    at.sets_display = translation.warning.find("digits shown") != std::string::npos;
    at.one_more = translation.warning.find("one number more") != std::string::npos;
    at.counts_up = translation.warning.find("where it selects") != std::string::npos;
    at.no_sums = translation.warning.find("no sums.") != std::string::npos;
    at.low_index = at.counts_up || translation.warning.find("select R") != std::string::npos;
    at.not_r0 = translation.warning.find("select R1") != std::string::npos;
    at.keyed_apart = translation.warning.find("stays apart") != std::string::npos;
    at.only_digits = translation.warning.find("select labels") != std::string::npos;
    at.whole_counters = translation.warning.find("whole numbers") != std::string::npos;
    at.ends_differ = translation.warning.find("after the program ends") != std::string::npos;
    at.loops_differ = translation.warning.find("Start the program at") != std::string::npos;
    // "Flag 1 uses R0 (0 or 1)."
    const auto flag_register = [&](int flag) -> std::string {
        const std::string words = "Flag " + std::to_string(flag) + " uses R";
        const size_t found = translation.warning.find(words);
        if (found == std::string::npos) return {};
        const size_t name = found + words.size();
        return translation.warning.substr(name, translation.warning.find(' ', name) - name);
    };
    // The HP-16C counts its registers to the base 16.
    const auto text = [&](int index) {
        if (translation.model != "16c" || index >= 20) return register_text(index);
        return (index < 16 ? "" : ".") + std::string(1, "0123456789ABCDEF"[index % 16]);
    };
    at.memory = [&](int index) -> std::string {
        if (index < 26 && !marks.register_redirects[index].empty())
            return marks.register_redirects[index];
        for (int flag = 0; flag < 8; flag++)
            if (flag_register(flag) == text(index)) return "";
        // Another one took its place, so the program does not use it.
        for (const std::string& moved : marks.register_redirects)
            if (moved == text(index)) return "";
        const std::array<int, 6>&sums = machine_model_of(source.model)->sums,
                              &others = machine_model_of(translation.model)->sums;
        for (int i = 0; i < 6; i++)
            if (sums[i] == index && others[i] < 0 && others[0] >= 0)
                return "";  // a sum that the other does not keep
        // No mark says where the second bank went, but a note: "S5 in R.5".
        for (int i = machine_register::secondary; i < machine_register::secondary + 10; i++) {
            const size_t moved = translation.warning.find(register_text(i) + " in R");
            if (moved == std::string::npos) continue;
            const size_t name = moved + 7;
            const std::string home = translation.warning.substr(
                name, translation.warning.find_first_of(",. ", name + 1) - name);
            if (i == index) return home;
            if (home == text(index)) return "";
        }
        const bool topcat = translation.model == "67" || translation.model == "97";
        return index < 26 || topcat ? text(index) : "";
    };
    const auto moved = [&](int flag) { return source.model == "65" && flag == 2 ? 0 : flag; };
    at.flag = [&](machine& m, int flag) {
        const std::string home = flag_register(moved(flag));
        return home.empty() ? static_cast<bool>(m.flags[moved(flag)]) : !m.memory(home).zero();
    };
    at.set_flag = [&](machine& m, int flag, bool set) {
        const std::string home = flag_register(moved(flag));
        if (home.empty())
            m.flags[moved(flag)] = set;
        else
            m.memory(home) = set ? 1 : 0;
    };
    const bool numbers = machine_model_of(source.model)->end == 's';
    for (const moved_entry& entry : marks.entries)
        if (numbers) at.steps.push_back(entry.source_label);
    at.start = [&](machine& m, const std::string& label) {
        for (const moved_entry& entry : marks.entries)
            if (!label.empty() && entry.source_label == label.substr(label[0] == '@'))
                return m.start(entry.new_label.empty() ? "@" + std::to_string(entry.step)
                               : std::isdigit(static_cast<unsigned char>(entry.new_label[0])) &&
                                       machine_model_of(translation.model)->end == 's'
                                   ? "@" + entry.new_label
                                   : entry.new_label);
        if (!label.empty()) return m.start(label);
        m.start(0);
        return true;
    };
    return prove(source, machine(translation), at, seed);
}

proof prove_same(const qd_program& source, const hp41_program& translation, unsigned seed) {
    places at;
    at.only_touched = source.model == "65";
    at.low_index = translation.notes.find("select R") != std::string::npos;
    at.sets_display = translation.notes.find("digits shown") != std::string::npos;
    at.keyed_apart = translation.notes.find("stays apart") != std::string::npos;
    at.only_digits = translation.notes.find("select labels") != std::string::npos;
    at.no_sums = translation.notes.find("no sums.") != std::string::npos;
    at.whole_counters = translation.notes.find("whole numbers.") != std::string::npos;
    at.ends_differ = translation.notes.find("after the program ends") != std::string::npos;
    at.loops_differ = translation.notes.find("Start the program at") != std::string::npos;
    at.memory = [&](int index) -> std::string {
        const int place = translation.places[index];
        for (int i = 0; i < 36; i++)
            if (i != index && translation.places[i] == place) return "";  // another one took it
        return place < 0 ? "" : std::to_string(place);
    };
    const bool topcat = source.model == "67" || source.model == "97";
    const auto place = [&](int flag) {
        return source.model == "65" && flag == 2 ? 0 : topcat && flag == 3 ? 22 : flag;
    };
    at.flag = [&](machine& m, int flag) { return static_cast<bool>(m.flags[place(flag)]); };
    at.set_flag = [&](machine& m, int flag, bool set) { m.flags[place(flag)] = set; };
    // "What began at step 12 starts with XEQ 07."
    const std::string_view begins = "What began at step ", starts = " starts with XEQ ";
    std::map<std::string, int> steps;
    for (size_t i = translation.notes.find(begins); i != std::string::npos;
         i = translation.notes.find(begins, i + 1)) {
        const std::string step = translation.notes.substr(i + begins.size(), 2);
        at.steps.push_back(step);
        steps["@" + step] =
            std::stoi(translation.notes.substr(i + begins.size() + 2 + starts.size()));
    }
    at.start = [steps](machine& m, const std::string& label) {
        if (label.empty()) {
            m.start(0);
            return true;
        }
        if (label[0] == '@') return m.start_at_label(steps.at(label));
        const char c = label[0];
        const int number = c == '.'   ? 20 + label[1] - '0'
                           : c <= '9' ? c - '0'
                           : c <= 'E' ? 10 + c - 'A'
                                      : 15 + c - 'a';
        return m.start_at_label(number);
    };
    return prove(source, machine(translation.bytes), at, seed);
}
