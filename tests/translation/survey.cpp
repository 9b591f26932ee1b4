/*
 * Reads the steps of a program to find where it can be started and which flags and registers it
 * uses. A follower marks the steps that control can reach, and its marks add up over several calls
 * of follow(). The constructor first collects flags and labels, narrows the labels to functions if
 * letters are among them, follows the program from the top and from those starts, and then gathers
 * registers from the steps reached.
 */
#include "survey.h"

#include <algorithm>

#include "base/words.h"

namespace {

// Marks the steps that can run from somewhere on before the program ends.
class follower {
public:
    explicit follower(const machine& program)
        : source(program), passed(program.program().size() + 1) {}

    void follow(int from) {
        std::vector<int> open = {from};
        while (!open.empty()) {
            const int at = open.back();
            open.pop_back();
            // A marked step is not followed again, which ends loops. Targets outside the program,
            // such as -1 from a gto# with operand 0, are dropped.
            if (at < 0 || at >= static_cast<int>(source.program().size()) || passed[at]) continue;
            passed[at] = true;
            const machine_step& step = source.program()[at];
            const std::string& what = step.what;
            if (what == "gto" && !step.indirect)
                open.push_back(source.find_label(step.operand, at + 1));
            if (what.starts_with("gto#") || what == "gsb#") open.push_back(step.operand - 1);
            // x<>y and x<>reg exchange and do not test. In x!= the sign comes one place later, so
            // it is asked for separately.
            const bool compares = what[0] == 'x' && what.find_first_of("=<>") == 1 &&
                                  what != "x<>y" && what != "x<>reg";
            const bool skips = compares || what.starts_with("x!=") ||
                               has_word("fs? fc? isz dsz isg dse dsz65 solve", what);
            const int next = at + std::max(step.width, 1);
            // A gsb# gets here too: the steps behind the call count as well as its target.
            if (!ends(step)) open.push_back(next);
            // With a width of 1, a test at index 4 opens 5 and 6, or 5 and 7 where calls is 1.
            if (skips) open.push_back(next + (source.model().calls == 1 ? 2 : 1));
        }
    }

    bool operator[](int step) const { return passed[step]; }
    static bool ends(const machine_step& step) {
        return step.what == "rtn" || step.what == "gto" || step.what == "gto#";
    }

private:
    const machine& source;
    std::vector<bool> passed;
};

// 10 to 14 are A to E, 15 to 19 are a to e and 30 is F. Between them, 20 to 29 are .0 to .9.
bool is_letter(int label) { return (label >= 10 && label < 20) || label == 30; }

bool goes_to(const machine& source, int label_step) {
    for (size_t i = 0; i < source.program().size(); i++) {
        const machine_step& step = source.program()[i];
        if (step.what == "gto" && !step.indirect &&
            source.find_label(step.operand, i + 1) == label_step)
            return true;
    }
    return false;
}

// Beside letters nobody starts at the numbers within a function. Those that something calls are
// functions, and so are those that no other function leads to.
std::set<int> functions_of(const machine& source) {
    follower passed(source);
    passed.follow(0);
    std::set<int> functions;
    for (size_t i = 0; i < source.program().size(); i++) {
        const machine_step& step = source.program()[i];
        if (step.what == "lbl" && is_letter(step.operand)) {
            functions.insert(step.operand);
            passed.follow(static_cast<int>(i));
        }
        if (!has_word("gsb solve integral", step.what) || step.indirect) continue;
        const int to = source.find_label(step.operand, source.model().calls == 1 ? 0 : i + 1);
        // Only the number is kept, and later it stands for the first label that has it. So a call
        // that finds another one adds nothing.
        if (to == source.find_label(step.operand, 0)) functions.insert(step.operand);
    }
    for (const int label : functions) passed.follow(source.find_label(label, 0));
    // This must wait until the functions known so far are followed. A number is passed over if it
    // is reached and a gto leads to it; one that is merely run into counts as a function.
    for (int i = 0; i < static_cast<int>(source.program().size()); i++) {
        const machine_step& step = source.program()[i];
        if (step.what != "lbl" || step.operand < 0 || is_letter(step.operand)) continue;
        if (passed[i] && goes_to(source, i)) continue;
        if (source.find_label(step.operand, 0) == i) functions.insert(step.operand);
        // Labels further down that this one leads to can then count as parts of it.
        passed.follow(i);
    }
    return functions;
}

// Steps behind a branch or a RTN to which nothing leads.
std::set<std::string> steps_apart(const machine& source) {
    follower passed(source);
    passed.follow(0);
    std::set<std::string> found;
    const auto& steps = source.program();
    for (int i = 0, before = 0; i < static_cast<int>(steps.size());
         i += std::max(steps[i].width, 1)) {
        const bool filler = steps[i].what == "gto#" && steps[i].operand == 0;
        if (i > 0 && follower::ends(steps[before]) && !passed[i] && !filler) {
            // Index 8 gives @09 and index 9 gives @10, so that the texts sort by step up to @99.
            found.insert((i < 9 ? "@0" : "@") + std::to_string(i + 1));
            passed.follow(i);
        }
        before = i;
    }
    return found;
}

}  // namespace

std::string label_text(int label) {
    if (label < 10) return std::to_string(label);
    if (label < 15) return {static_cast<char>('A' + label - 10)};
    if (label < 20) return {static_cast<char>('a' + label - 15)};
    return label < 30 ? "." + std::to_string(label - 20) : "F";
}

survey::survey(const machine& source, const qd_program& program) {
    const auto& steps = source.program();
    const auto each_command = [&](auto use) {
        for (int i = 0; i < static_cast<int>(steps.size()); i += std::max(steps[i].width, 1))
            use(i, steps[i]);
    };
    statistics = program.keyboard_statistics;
    std::set<int> labels;
    bool banks = false, computed = program.model == "95c";
    each_command([&](int, const machine_step& step) {
        const std::string& what = step.what;
        counts |= what == "dsz65";
        banks |= what == "p<>s";
        computed |= step.indirect && (what == "gto" || what == "gsb");
        // Who keys a number sets flag 3 there. What it says is seen by what its tests do.
        const bool keyed = (program.model == "67" || program.model == "97") && step.operand == 3;
        if (!keyed && has_word("sf cf fs? fc?", what)) flags.insert(step.operand);
        if (what == "lbl" && step.operand >= 0) labels.insert(step.operand);
    });
    if (source.model().end == 's') starts = steps_apart(source);
    if (std::ranges::any_of(labels, is_letter)) labels = functions_of(source);

    follower reached(source);
    reached.follow(0);
    // starts holds only steps here. The labels must join it later, as stoi would throw on a
    // letter.
    for (const std::string& start : starts) reached.follow(std::stoi(start.substr(1)) - 1);
    for (const int label : labels) reached.follow(source.find_label(label, 0));
    int flows = 0;
    each_command([&](int i, const machine_step& step) {
        // Where a jump or call is computed, the marks may miss its target, so every command
        // counts.
        if (!reached[i] && !computed) return;
        statistics |=
            has_word("sum+ sum- clsum mean sdev lr yhat xhat corr yhat,r xhat,r rclsum", step.what);
        if (banks) return;
        if (has_word("sto rcl x<>reg isz dsz isg dse", step.what) && !step.indirect)
            named.insert(step.operand);
        if (step.what == "dsz65") named.insert(8);
        // Cash flows take registers in turn: the first one counted names 0, the next 1.
        if (step.what == "cf0" || step.what == "cfj") named.insert(flows++);
    });

    if (program.model == "95c") {
        // Here the bank of a step gives the label: B makes 11, and no bank makes 10, which is A.
        labels.clear();
        for (const qd_program_step& step : program.steps)
            labels.insert(10 + (step.bank ? step.bank - 'A' : 0));
    }
    for (const int label : labels) starts.insert(label_text(label));
}
