// Makes programs of every model, translates them for every other, and runs both side by side. A
// translation that does not do what its source does is printed, as short as it can be made.
//
//   fuzz_translation SECONDS [FIRST [MODEL [TARGET]]]   tries the inputs from number FIRST on
//
// One input in eight is no program at all, but any steps: codes that no key has, branches to
// nowhere.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <random>
#include <set>
#include <utility>

#include "../translation/proof.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/profiles.h"
#include "translation/catalog.h"
#include "translation/translate.h"

namespace {

const std::vector<std::string_view> SOURCES =
    words("25 33e 38c 55 10c 12c 19c 29c 67 97 95c 34c 11c 15c 16c 65");
// The 41cx is a target but no source: its translations are bytes and no qd_program, so compare()
// hands it to compare_hp41().
const std::vector<std::string_view> TARGETS =
    words("65 25 33e 38c 55 10c 12c 19c 29c 67 97 95c 34c 11c 15c 16c 41cx");

using random_numbers = std::mt19937;

// A word that stands twice in the list comes up twice as often: "RTN RTN R/S GTO1 GTO2 GTO@1"
// gives RTN in two of six draws. The list must not be empty.
std::string_view one_of(std::string_view list, random_numbers& random) {
    const auto all = words(list);
    return all[random() % all.size()];
}

// Builds one program from random commands. part() lays down steps, notes the labels it branches to
// and then writes routines for those still undefined; program() moves branches to step numbers
// onto the beginning of a command. starts and branches hold indexes into steps, so steps may only
// be appended to.
class writer {
public:
    writer(std::string_view source_model, random_numbers& numbers)
        : model(source_model), random(numbers), catalog(catalog_of(source_model)) {}

    qd_program program() {
        if (model.starts_with("16c")) add("FIX4");  // else it computes with integers
        part(6 + random() % 30);
        const size_t second_slot = steps.size();
        if (model == "95c" && random() % 2) {
            // The second slot has labels of its own. With both sets emptied, part() writes a
            // definition again for each label that slot B uses.
            wanted.clear();
            defined.clear();
            part(2 + random() % 10);
        }
        // The HP-55's commands take up to three steps, and a branch leads to the first.
        for (auto [step, to] : branches) {
            while (to > 1 && !starts.contains(to - 1)) to--;
            // Targets count from 1, starts from 0. A command of three steps that begins at index 4
            // fills steps 5 to 7; a target of 7 goes down to 6 and then to 5, because starts has
            // 4. One step replaces one step, so no index moves.
            steps[step] = catalog.find("GTO@" + std::to_string(to))->steps[0];
        }
        qd_program made;
        made.model = model;
        made.steps = steps;
        // What a card or the comments of a listing say.
        if (model == "65" && random() % 4 == 0) made.card_settings = card_setting::radians;
        made.keyboard_statistics = random() % 16 == 0 && catalog.has("SIGMA+");
        for (size_t i = 0; i < made.steps.size(); i++) {
            made.steps[i].line = static_cast<int>(i) + 1;
            // second_slot is the size after the first part, so it lies below the final size only
            // when a second part was written. Otherwise no step is given a bank.
            if (second_slot < steps.size()) made.steps[i].bank = i < second_slot ? 'A' : 'B';
        }
        return made;
    }

private:
    void part(size_t length) {
        size = steps.size() + length;
        in_routine = false;
        const bool letters = catalog.has("LBLA") && random() % 3;
        if (!qd_program_step_targets(model)) define(letters ? "A" : "1");
        while (steps.size() < size) something();
        add(random() % 2 ? "RTN" : "R/S");
        // Functions that no branch leads to, and that may begin with a sum.
        for (int i = random() % 3; i > 0; i--) {
            if (!qd_program_step_targets(model) && !define(std::string(one_of("3 6 8 B", random))))
                continue;
            if (random() % 3 == 0) add(one_of("RCL0 RCL1 RCL3 RCL5 RCL.1 RCL.3 RCL(I)", random));
            for (int j = random() % 8; j >= 0; j--) something();
            add(one_of("RTN RTN R/S GTO1 GTO2 GTO@1", random));
        }
        // A routine for each label that has none yet. They call only those that come behind them.
        in_routine = true;
        // While in_routine is set, branch() drops calls to labels already defined, the routine's
        // own among them. So calls to a label lead only to routines further on and cannot go round
        // in a circle.
        while (true) {
            const auto label = std::ranges::find_if(
                wanted, [&](const std::string& name) { return !defined.contains(name); });
            if (label == wanted.end()) break;
            if (!define(*label)) continue;
            for (int i = random() % 5; i >= 0; i--) something();
            add(random() % 4 ? "RTN" : "R/S");
        }
    }

    // Appends a command's steps, or returns false and changes nothing when the model lacks the
    // command. Many callers ignore the result, which is how one list of names serves different
    // models.
    bool add(std::string_view name) {
        const catalog_command* command = catalog.find(name);
        if (!command) return false;
        starts.insert(steps.size());
        if (name.starts_with("GTO@"))
            branches.emplace_back(steps.size(), std::stoi(std::string(name.substr(4))));
        steps.insert(steps.end(), command->steps.begin(), command->steps.end());
        return true;
    }

    void number() {
        for (unsigned digits = 1 + random() % 2; digits > 0; digits--)
            add(one_of("1 2 3 5 0 7", random));
        if (random() % 8 == 0) add("CHS");
    }

    bool define(const std::string& label) {
        // One time in ten a label that exists is written again, so a program can have the same
        // label twice. The other nine times this succeeds without adding a step.
        if (defined.contains(label) && random() % 10) return true;
        // Entered before the catalog is asked. The loop over wanted in part() needs this: a label
        // that the model lacks would otherwise be found as undefined again and again.
        defined.insert(label);
        return add("LBL" + label);
    }

    // What people write as one; "%" is a label of its own.
    void phrase() {
        static constexpr const char* PHRASES[] = {
            "5 STOI 0 LBL% RCL(I) + DSZI GTO%",
            "5 STOI 0 LBL% RCL(I) + DSEI GTO%",
            "5 STOI 0 LBL% RCLI INT + DSEI GTO%",
            "5 STO0 0 LBL% RCL(I) + DSZ GTO%",
            "2 4 STOI 0 LBL% RCL(I) + DSZI GTO%",
            "1 4 STO0 LBL% RCL(I) + DSZ GTO%",
            "8 STOI LBL% STO(I) ISZI 1 3 RCLI X<=Y? GTO%",
            "1 . 0 1 2 STOI LBL% RCL(I) + ISGI GTO%",
            "1 . 0 0 6 STOI LBL% RCLI INT STO(I) ISGI GTO%",
            "INT ABS STOI LBL% RCL(I) SIGMA+ DSZI GTO%",
            "STO1 LBL% 2 STO*1 DSZI GTO%",
            "P<>S CLREG P<>S",
            "P<>S STO4 P<>S",
            "P<>S RCL4 RCL9 / P<>S",
            "CLSIGMA SIGMA+ X<>Y SIGMA+",
            "H<-H.MS RCL1 H<-H.MS + H->H.MS",
            "1 . 3 0 H.MS+",
            "2 . 4 5 1 5 X<>Y H.MS-",
            "CASHFLOW0 R/S CFJ R/S CFJ 1 STO+5 IRR",
            "CASHFLOW0 R/S CFJ 2 NJ R/S CFJ 8 INTEREST NPV STO.2",
            "9 STOI X<>Y",
            "RCL(I) - DSEI GTO% LBL%",
            "INT STOI RCL(I)",
            "INT STOI X<>Y STO+(I)",
            "2 R/S STO1 R/S",
            "1 2 CHS R/S +",
        };
        // One digit stands for "%" through the whole phrase: with LBL7, "LBL%" becomes LBL7 and
        // "GTO%" becomes GTO7. If label 7 exists already, define() mostly writes no second one,
        // and the branch has only the earlier label to go to.
        const std::string own = "LBL" + std::to_string(random() % 10);
        for (const std::string_view word : words(PHRASES[random() % std::size(PHRASES)])) {
            std::string name(word);
            if (name.ends_with('%')) name.back() = own.back();
            if (name.starts_with("LBL") && !define(own.substr(3))) return;
            // A word that the model lacks ends the phrase, and what came before it stays: without
            // STOI, "5 STOI 0" leaves just the 5.
            if (!name.starts_with("LBL") && !add(name)) return;
        }
    }

    void branch(std::string name) {
        // On the 95c, one branch in four names a program slot instead of a label. Nothing is
        // entered in wanted, since no label has to be written for it.
        if (model == "95c" && random() % 4 == 0) {
            add(name + (random() % 4 ? ":B" : ":A"));
            return;
        }
        const char* labels = name == "GTO" ? "1 2 3 A B" : name == "GSB" ? "4 5 C" : "0 0 2 B";
        const std::string to = qd_program_step_targets(model)
                                   ? "@" + std::to_string(random() % (size + 1))
                                   : std::string(one_of(labels, random));
        // Keeps a routine from calling itself or one that came earlier. A GTO is let through, so
        // routines can still loop by jumping.
        if (in_routine && name != "GTO" && defined.contains(to)) return;
        if (add(name + to) && !to.starts_with('@')) wanted.insert(to);
    }

    void anything() {
        const std::string& name = catalog.commands()[random() % catalog.commands().size()].name;
        // Labels and branches are left to define() and branch(); one added here would be missing
        // from wanted and defined. On the 55, something() puts a branch behind a test, which this
        // method would not.
        const bool test = model == "55" && name.ends_with('?');
        if (test || starts_with_any(name, {"LBL", "GTO", "GSB", "JUMP", "SOLVE", "INTEGRATE"}))
            return;
        add(name);
    }

    // Of sixteen draws, three go to numbers, two to registers, two to tests, and four to the usual
    // commands or the whole catalog. A call may add nothing when the model lacks the choice, so
    // part() watches steps.size() and does not count calls.
    void something() {
        static constexpr const char* USUAL =
            "+ - * / ENTER CLX X<>Y RDOWN LASTX CHS INV SQRT X^2 INT FRAC ABS SIN LN E^X % DELTA% "
            "PI RUP Y^X RND R->P R<-P D->R H.MS+ H<-H.MS H->H.MS FACT CLREG CLSTK NOP";
        static constexpr const char* TESTS =
            "X=0? X!=0? X<0? X>0? X<=Y? X>Y? X=Y? X!=Y? X<Y? X>=Y? X>=0? X<=0? F0? F1? F2? DSZI "
            "ISZI DSZ ISZ DSEI ISGI DSE2 ISG.1";
        static constexpr const char* HP65_TESTS =
            "X=Y?:SKIP2 X!=Y?:SKIP2 X<=Y?:SKIP2 X>Y?:SKIP2 FS?1:SKIP2 FC?1:SKIP2 FS?2:SKIP2 "
            "FC?2:SKIP2 DSZ:SKIP2";
        if (random() % 24 == 0) return phrase();
        switch (random() % 16) {
            case 0:
            case 1:
            case 2:
                return number();
            case 3:
            case 4:
                add(std::string(one_of("STO RCL RCL STO+ STO- STO*", random)) +
                    std::string(one_of("0 1 2 3 A .1 I 7", random)));
                return;
            case 5:
            case 6:
                add(one_of(model == "65" ? HP65_TESTS : TESTS, random));
                if (model == "55") return branch("GTO");  // its tests guard nothing else
                return something();
            case 7:
                return branch("GTO");
            case 8:
                return branch(
                    std::string(one_of(searches ? "GSB SOLVE SOLVE INTEGRATE" : "GSB", random)));
            case 9:
                if (!qd_program_step_targets(model))
                    define(std::string(one_of("1 2 3 A B C", random)));
                return;
            case 10:
                add(one_of("SF0 CF0 SF1 CF1 SF2 CF2 FIX2 FIX4 DSP3 FIX SCI4 DEG RAD", random));
                return;
            case 11:
                add(one_of("R/S RTN PSE PRTX SIGMA+ MEAN P<>S STO(I) RCL(I) GTOI GSBI", random));
                return;
            default:
                if (random() % 8 == 0) return anything();
                add(one_of(USUAL, random));
        }
    }

    std::string_view model;
    random_numbers& random;
    const command_catalog& catalog;
    std::vector<qd_program_step> steps;
    std::set<size_t> starts;                       // of commands
    std::vector<std::pair<size_t, int>> branches;  // to steps
    std::set<std::string> wanted, defined;         // labels
    size_t size = 0;
    bool in_routine = false;
    // Initialised from the member random, so it has to stay declared after it.
    const bool searches = random() % 4 == 0;  // only two calculators do
};

// Gives 0 to 511 steps from the model's catalog. About one in fifty has its keycodes replaced by a
// single number from 0 to 99; step is a copy, so the catalog stays as it is.
qd_program any_steps(std::string_view model, random_numbers& random) {
    qd_program program;
    program.model = model;
    const auto& all = qd_progmem_mnemonic_catalog(model);
    for (unsigned left = random() % 512; left > 0; left--) {
        qd_program_step step = all[random() % all.size()];
        if (random() % 50 == 0) step.codes = {std::to_string(random() % 100)};
        program.steps.push_back(step);
    }
    return program;
}

std::string text_of(const qd_program& program) {
    std::string text;
    char slot = 0;
    for (const qd_program_step& step : program.steps) {
        text += text.empty() ? "" : " | ";
        // std::exchange() stores the new bank and hands back the old one, so "A: " or "B: "
        // appears only where the slot changes. Without slots both are 0 and nothing is put in
        // front.
        if (std::exchange(slot, step.bank) != step.bank) text += std::string{step.bank, ':', ' '};
        text += qd_progmem_mnemonic_label(program.model, step);
    }
    return text;
}

// What one translation came to. main() reports a failure only if difference is not empty, so a
// refusal with a message is none. milliseconds stays 0 for the 41cx.
struct outcome {
    bool translated = false;
    std::string message, difference;
    qd_program made;
    int stops = 0;
    bool unkept_notes = false;
    double milliseconds = 0;
};

void take(const proof& same, outcome& found) {
    // Programs of any steps select anything.
    found.unkept_notes = same.unkept_notes;
    // A difference found while no number kept to the notes is dropped; main() counts the case
    // under a reason of its own instead.
    if (!same.unkept_notes) found.difference = same.difference;
    found.stops = same.stops;
}

outcome compare_hp41(const qd_program& source, bool run) {
    outcome found;
    translation_report report;
    const auto made = qd_program_translate_hp41(source, "TEST", {}, report);
    found.translated = made.has_value();
    found.message = report.message;
    if (!made && report.message.empty()) found.difference = "refused without a word";
    if (!made || !run) return found;
    // Each byte becomes a step with its decimal value as the only keycode, so main() can print
    // this result through text_of() like the others.
    for (const uint8_t byte : made->bytes) {
        qd_program_step step;
        step.codes = {std::to_string(byte)};
        found.made.steps.push_back(step);
    }
    take(prove_same(source, *made), found);
    return found;
}

// Translates a copy in place, because the proof needs source unchanged beside it. With run false,
// which main() passes for arbitrary steps, only the manner of a refusal is checked and
// prove_same() is not called.
outcome compare(const qd_program& source, std::string_view target, bool run) {
    outcome found;
    found.made = source;
    translation_report report;
    if (target == "41cx") return compare_hp41(source, run);
    const auto begin = std::chrono::steady_clock::now();
    found.translated = qd_program_translate(found.made, target, report);
    found.milliseconds =
        std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
    found.message = report.message;
    if (!found.translated && report.message.empty()) found.difference = "refused without a word";
    if (!found.translated && found.made != source) found.difference = "changed though refused";
    if (!found.translated || !run) return found;
    take(prove_same(source, found.made), found);
    return found;
}

// The shortest program that still shows a difference.
qd_program shortened(qd_program program, std::string_view target) {
    // After each success the search begins again at the front, since a step that was needed before
    // may now be spare. It ends when no single step can go. Any difference counts, even another
    // than the first, and the remaining steps keep their old line numbers.
    for (bool shorter = true; shorter;) {
        shorter = false;
        for (size_t i = 0; i < program.steps.size(); i++) {
            qd_program less = program;
            less.steps.erase(less.steps.begin() + i);
            if (compare(less, target, true).difference.empty()) continue;
            program = less;
            shorter = true;
            break;
        }
    }
    return program;
}

}  // namespace

int main(int count, char** arguments) {
    const int seconds = count > 1 ? std::atoi(arguments[1]) : 10;
    unsigned number = count > 2 ? std::atoi(arguments[2]) : 0;
    const std::string only_source = count > 3 ? arguments[3] : "",
                      only = count > 4 ? arguments[4] : "";
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    proof_patience = 1000;
    proof_tolerance = 1e-5L;
    double slowest = 20;
    int translated = 0, refused = 0, different = 0;
    std::map<std::string, int> reasons, examples;
    // The pairs whose refusals are listed by reason. The 12c and 38c are held only to each other,
    // the models in the long list to nine targets, and the 16c to none. A refusal from the 25 to
    // the 33e is counted, but its reason is not kept.
    const auto must_arrive = [](std::string_view from, std::string_view to) {
        return has_word(from == "12c" || from == "38c" ? "12c 38c"
                        : has_word("25 33e 55 10c 95c 19c 29c 67 97 34c 11c 15c 65", from)
                            ? "67 97 19c 29c 95c 34c 11c 15c 41cx"
                            : "",
                        to);
    };
    // Time and the limit of twelve differences are looked at between inputs only, so the last
    // input is still tried for all its targets.
    for (; std::chrono::steady_clock::now() < end && different < 12; number++) {
        random_numbers random(number);
        // With MODEL given, no draw is spent on the choice, so the same number makes another
        // program than without it. To repeat a printed number, give MODEL only if the first run
        // had it.
        const std::string_view model = only_source.empty() ? SOURCES[random() % SOURCES.size()]
                                                           : std::string_view(only_source);
        const bool program = random() % 8 != 0;
        const qd_program source =
            program ? writer(model, random).program() : any_steps(model, random);
        for (const std::string_view target : TARGETS) {
            if (target == model || (!only.empty() && target != only)) continue;
            const outcome found = compare(source, target, program);
            found.translated ? translated++ : refused++;
            if (found.milliseconds > slowest) {
                slowest = found.milliseconds;
                std::fprintf(stderr, "%u: %s for the %s takes %.0f ms\n", number,
                             std::string(model).c_str(), std::string(target).c_str(), slowest);
            }
            if (!found.translated && program && must_arrive(model, target)) {
                // Messages that differ only in their numbers count as one: "no register 12 (step
                // 7)" would become "no register" and blanks. Without "(step", find() returns npos
                // and substr() keeps the whole message.
                std::string reason = found.message.substr(0, found.message.find("(step"));
                std::erase_if(reason, is_digit);
                if (reasons[reason]++ == 0) examples[reason] = number;
            }
            if (found.unkept_notes && reasons["no number keeps to the notes"]++ == 0)
                examples["no number keeps to the notes"] = number;
            if (found.difference.empty()) continue;
            different++;
            // Arbitrary steps are not shortened, because shortened() runs both programs. It
            // returns just the program, so compare() is called once more for the difference and
            // the translation to print.
            const qd_program less = program ? shortened(source, target) : source;
            const outcome shown = compare(less, target, program);
            std::printf("%u: %s for the %s: %s\n  %s\n  %s\n", number, std::string(model).c_str(),
                        std::string(target).c_str(), shown.difference.c_str(),
                        text_of(less).c_str(), text_of(shown.made).c_str());
        }
    }
    std::printf("up to %u: %d translated, %d refused, %d differ\n", number, translated, refused,
                different);
    std::multimap<int, std::string, std::greater<>> by_number;
    for (const auto& [reason, times] : reasons) by_number.emplace(times, reason);
    int lines = 0;
    for (const auto& [times, reason] : by_number)
        if (lines++ < 25) std::printf("%6d %s (%d)\n", times, reason.c_str(), examples[reason]);
    return different > 0;
}
