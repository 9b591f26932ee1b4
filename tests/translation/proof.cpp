/*
 * Checks a translated program against its source by running both on simulated machines with the
 * same random input and comparing what they hold at each stop. prove() surveys the source for its
 * entries and makes a row of trials for each, with fresh copies of the machines in a
 * pair_of_machines. A trial starts both, lets them run to a common stop, compares, and then goes
 * on or starts another entry until something differs or the trial can tell no more. How the target
 * is started and where its registers are comes from the owner, who has only the notes. The
 * functions at the end build programs from command names and lead into prove().
 */
#include "proof.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <stdexcept>
#include <utility>

#include "base/words.h"
#include "owner.h"
#include "survey.h"
#include "translation/catalog.h"
#include "translation/layout.h"
#include "translation/notes.h"

namespace {

// The tolerance is relative to a, the source's value: with 1e-6 and a = 200, b may be off by
// 0.0002. With the default of 0 the second test passes only equal values, so nearly_equal()
// decides.
bool same_value(decimal a, decimal b) {
    const long double difference = std::fabs(a.value() - b.value());
    return nearly_equal(a, b) || difference <= proof_tolerance * std::fabs(a.value());
}

constexpr const char* NUMBERS[] = {"2", "3.5", "0.25", "7", "12", "-1", "0", "40", "1.005"};

// One trial, good for a single run(): others_below, rounded and excused are set on the way and not
// reset. The machines are its own, but the survey and the owner are only referred to and must
// outlive it.
class pair_of_machines {
public:
    pair_of_machines(machine a, machine b, const survey& found, const owner& reader, unsigned seed)
        : source(std::move(a)),
          target(std::move(b)),
          uses(found),
          notes(reader),
          random(seed),
          // Another register is one that the target counts in by itself, as long as it is whole.
          whole_numbers((uses.counts && (random() % 4 || !reader.place_of(8).ends_with('8'))) ||
                        notes.told("Counters must hold whole numbers")),
          rounds_times(notes.told("times are rounded")),
          one_more(notes.told("one number more")) {
        source.joins_keyed = !notes.told("stay apart");
        // One draw for both machines, as two different settings would make the stacks differ
        // without any fault of the translation.
        source.neutral_enables_lift = target.neutral_enables_lift = random() % 2;
        // Comes before the stack, registers and flags are filled, so the numbers below stand
        // whatever it leaves there.
        notes.prepare(target);
        for (decimal machine::*place :
             {&machine::x, &machine::y, &machine::z, &machine::t, &machine::last_x})
            source.*place = target.*place = number();
        // The target's register is found by the name in the notes, the source's by its index.
        // Where the notes give no place, the source's register keeps what it had.
        for (int i = 0; i < machine_register::further; i++)
            if (const std::string name = notes.place_of(i); !name.empty())
                target.memory(name) = source.registers[i] = number();
        // Three points on no line, for programs that compute with sums from the keyboard.
        constexpr int POINTS[] = {3, 7, 21, 9, 29, 24};
        // Must follow the loop above, whose random numbers would make impossible sums. A target
        // whose first sum register is negative gets none.
        const bool sums = uses.statistics && target.sum_registers()[0] >= 0;
        // The six numbers fit the points (1,2), (2,3) and (4,4): 3 points, 1+2+4 = 7, 1+4+16 = 21,
        // 2+3+4 = 9, 4+9+16 = 29 and 2+6+16 = 24. A negative index is a sum that the model does
        // not keep.
        for (int i = 0; sums && i < 6; i++) {
            const int index = source.sum_registers()[i], other = target.sum_registers()[i];
            if (index >= 0) source.registers[index] = POINTS[i];
            if (other >= 0) target.registers[other] = POINTS[i];
        }
        for (const int flag : uses.flags) {
            source.flags[flag] = random() % 2;
            notes.set_flag(target, flag, source.flags[flag]);
        }
        // Taken last, when registers and sums are in place: compare_register() tells by it whether
        // a register has changed since.
        at_first = source.registers;
    }

    // Compares up to five stops. If the source lacks the label, the result has no difference and
    // no stops, which proves nothing. An event other than a stop ends the trial without being
    // counted, even if both machines agree on it.
    proof run(const std::string& label, const std::set<std::string>& labels) {
        proof result;
        if (!start(label, result)) return result;
        for (int stop = 0; stop < 5 && result.difference.empty() && !excused; stop++) {
            const event seen = next(result);
            if (seen.kind != event_kind::stop || !result.difference.empty()) break;
            // Near the end of their range calculators overflow in the middle of a function.
            const auto huge = [](decimal value) {
                const long double size = std::fabs(value.value());
                return size > 1e80L || (!value.zero() && size < 1e-80L);
            };
            if (std::ranges::any_of(source.registers, huge) ||
                std::ranges::any_of(
                    std::array{source.x, source.y, source.z, source.t, source.last_x}, huge))
                break;
            // Counted before the comparison, so a difference at the first stop is reported as stop
            // 1.
            result.stops++;
            result.difference = compare();
            if (rounded) break;  // what is computed from that can be anything
            // Behind its end the program is started with other numbers on the stack.
            const bool ended = seen.why != "R/S" || source.has_ended();
            // Two times in three both go on from where they stopped; else an entry is chosen anew
            // below.
            const bool runs_on = one_more || random() % 3;
            if (runs_on && ended && (notes.told("after the program ends") || one_more)) break;
            if (runs_on) {
                use_keyboard(true);
                continue;
            }
            // Who leaves a program between two P<>S has to press it himself.
            if (source.banks_exchanged && notes.told("each register stays in its place"))
                source.exchange_banks();
            // The set must not be empty because of the modulo. prove() passes the one it is
            // iterating over, so it has at least one entry.
            const auto other = std::next(labels.begin(), random() % labels.size());
            if (!start(*other, result)) break;
        }
        // The difference moves to excused and no longer fails the proof. A note broken on the way
        // to the first stop leaves stops at 1 and the trial counts as unkept; broken on the way to
        // the second, it does not, as one stop was compared before.
        if (excused) {
            result.unkept_notes = result.stops < 2 && !harmless();
            result.excused = std::exchange(result.difference, {});
        }
        // Long rows of functions, as nobody writes them, differ in the last digits.
        if (proof_tolerance > 0 && source.lost_digits) result.difference.clear();
        return result;
    }

private:
    // A key with a label follows the numbers. Else R/S does, and the step is chosen before them.
    bool start(const std::string& label, proof& result) {
        const bool by_step = source.model().end == 's';
        if (!by_step) use_keyboard(false);
        if (label.empty()) source.start(0);
        if (!label.empty() && !source.start(label)) return false;
        // A start that the source has but the notes do not explain is a fault of the notes, so it
        // counts as a difference.
        if (!notes.start(target, label)) {
            result.difference = "the notes do not say how to start " + label;
            return false;
        }
        if (by_step) use_keyboard(true);
        return true;
    }

    // Nothing, CLX, a number, the same and ENTER, or two numbers.
    void use_keyboard(bool runs_on) {
        const bool own = source.shows_its_number();
        const bool clears = own && notes.clears_x_first(runs_on);
        // Who counts on what is below does not turn the stack lift off.
        const bool one = (own && notes.told("key one number only")) || (others_below && !one_more);
        const unsigned numbers = one ? 1 : random() % 4;
        // Half the time nothing is keyed, and both go on with the stack as it is.
        if (random() % 2) return;
        // Where the notes are silent, nothing reads below the last number.
        others_below |= own && !clears && (!runs_on || numbers != 1);
        const auto both = [&](auto press) {
            press(source);
            press(target);
        };
        // The text is drawn once, outside of both(), so that the two machines get the same number.
        const auto key = [&] {
            const char* text = whole_numbers ? "4" : NUMBERS[random() % std::size(NUMBERS)];
            both([&](machine& m) { m.key(text); });
        };
        // Only the target is cleared, as the notes ask this of its owner and not of the source's.
        if (clears) target.clear_x();
        if (numbers == 0) return both([](machine& m) { m.clear_x(); });
        key();
        if (numbers > 1) both([](machine& m) { m.enter(); });
        if (numbers > 2) key();
    }

    // Whole numbers run from 1 to 9. Otherwise value lies from -400 to 1599: two times in three it
    // is cut to a whole number from -4 to 15, with 0 for anything between -99 and 99, else it is
    // scaled, so 1234 can become 123.4 or 1.234. The cast comes before the subtraction, which
    // would wrap around if unsigned.
    decimal number() {
        if (whole_numbers) return static_cast<int>(random() % 9) + 1;
        static constexpr int SCALE[] = {1, 10, 100, 1000};
        const int value = static_cast<int>(random() % 2000) - 400;
        return random() % 3 ? decimal(value / 100) : decimal(value) / SCALE[random() % 4];
    }

    bool same(decimal a, decimal b) {
        const bool close =
            same_value(a, b) || (rounds_times && std::fabs(a.value() - b.value()) < 1e-6L);
        // Values that agree without being equal are remembered when times are rounded: 0.5 and
        // 0.5000004 pass here, but run() ends after this stop, since later results may magnify the
        // gap.
        rounded |= rounds_times && close && a != b;
        return close;
    }

    // The owner has done what a note asks him not to do.
    bool beyond_notes() const {
        const bool beyond_r9 = source.selected_beyond_r9(), r0 = source.selected[0];
        const bool sum = std::ranges::any_of(source.sum_registers(), [&](int index) {
            return index >= 0 && source.selected[index];
        });
        // A limit counts only if its words are in the notes. They are searched as plain text, so
        // "select R" is also found within "select R1", and a note that is reworded must be
        // reworded here, too.
        const std::pair<bool, const char*> LIMITS[] = {
            {beyond_r9, "select R"},
            {beyond_r9 || source.selected_below_zero, "where it selects"},
            {r0, "select R1"},
            {r0, "must be from 1"},
            {source.selected[machine_register::i], "must not select itself"},
            {sum, "no sums."},
            {source.selected_letter, "select labels"},
            {source.odd_times, "times are rounded"},
            {source.counted_fraction, "Counters must hold whole numbers"},
            {source.factorial_of_fraction, "x! takes whole numbers only"},
        };
        return std::ranges::any_of(
            LIMITS, [&](const auto& limit) { return limit.first && notes.told(limit.second); });
    }

    // Times that are rounded, and a function that stops with an error, mislead nobody.
    bool harmless() const { return source.odd_times || source.factorial_of_fraction; }

    // Until both stop. What the source shows on its way, the other shows, too, or stops for.
    event next(proof& result) {
        // Returns the source's event; a difference goes to result. Values at a common stop are
        // left to compare(), only those shown on the way are checked here. Fifty shows without a
        // stop count as endless.
        for (int shows = 0;; shows++) {
            if (shows == 50) return {event_kind::endless, {}, "never stops showing"};
            const event a = source.run(proof_patience);
            // Nothing can be compared then, so the trial ends without a difference and the target
            // is not run.
            if (a.kind == event_kind::unsupported || a.kind == event_kind::endless) return a;
            excused |= beyond_notes();
            // Nor can the target find the same where the source finds nothing.
            if (a.kind == event_kind::error && a.why.starts_with("no such")) return a;
            // The translation may need more steps for the same work: 80000 against 4000 with the
            // default patience.
            const event b = target.run(20 * proof_patience);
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
        // The first difference found is returned, the stack before registers and flags. "X" and
        // "LAST X" are not within "YZT", so they are compared even when others_below is set.
        for (const auto& [name, place] : STACK)
            if (!same(source.*place, target.*place) &&
                !(others_below && std::string_view("YZT").find(name) != std::string_view::npos))
                return differs(name, source.*place, target.*place);
        for (int i = 0; i < machine_register::further; i++)
            if (const std::string found = compare_register(i); !found.empty()) return found;
        for (const int flag : uses.flags)
            if (source.flags[flag] != notes.flag(target, flag))
                return "flag " + std::to_string(flag) + " differs";
        return {};
    }

    std::string compare_register(int index) {
        const std::string name = "R" + register_text(source.model_name(), index);
        const std::string place = notes.place_of(index);
        const bool stays = notes.told("each register stays in its place");
        // After an odd number of exchanges the source holds its numbers in the other bank. If the
        // notes keep each register in its place, the one to read is where the exchange has put it.
        const int here = stays ? source.place_after_exchange(index) : index;
        const bool used = source.touched[index] || source.selected[here];
        // The HP-65 uses it itself. What a program reads there is on the stack.
        if (source.model_name() == "65" && index == 9) return {};
        const auto& sums = source.sum_registers();
        // Equals sums.size() if the register holds no sum, which the tests below rely on.
        const size_t sum = std::ranges::find(sums, index) - sums.begin();
        // An HP-25 keeps no squares of y.
        if (uses.statistics && sum < sums.size() && target.sum_registers()[sum] < 0) return {};
        if (place.empty() && notes.told("Only R0 selects the registers from R16 on")) return {};
        if (place.empty()) {
            // A missing place matters only if the program has used the register and it is not one
            // of the sums.
            return used && sum == sums.size() ? "the notes do not say where " + name + " is" : "";
        }
        // What the program does not name it clears together with all others.
        if (!used && !uses.named.contains(index) && source.registers[here] != at_first[index])
            return {};
        // Also reached by a register that the program leaves alone, so a translation that
        // overwrites it is found out.
        const decimal a = source.registers[here], b = target.memory(place);
        return same(a, b) ? "" : differs(name, a, b);
    }

    // The source's value comes first in the arguments and last in the text: a = 4 and b = 5 give
    // "R3 is 5 instead of 4".
    static std::string differs(const std::string& name, decimal a, decimal b) {
        return name + " is " + b.text() + " instead of " + a.text();
    }

    machine source, target;
    const survey& uses;
    const owner& notes;
    // Must stay ahead of whole_numbers, whose initializer draws from it; members are initialized
    // in the order of their declaration.
    std::mt19937 random;
    bool whole_numbers, rounds_times;
    bool one_more;  // number can be on the stack below the result
    // Reads one_more, so it must be declared after it.
    bool others_below = one_more;
    bool rounded = false;  // a sum of times
    bool excused = false;  // by a note, whatever differs
    std::array<decimal, 128> at_first;
};

proof prove(const qd_program& source, const machine& target, const owner& notes, unsigned seed) {
    machine first(source);
    if (source.model == "65" && source.card_settings & card_setting::radians) first.angle = 1;
    survey uses(first, source);
    std::set<std::string> starts = uses.starts;
    starts.insert("");
    if (notes.told("Start the program at its top or at a label to which it does not branch"))
        for (const machine_step& step : first.program())
            if (has_word("gto gsb solve integral", step.what))
                starts.erase(label_text(step.operand));
    proof all;
    for (const std::string& start : starts) {
        // What is wrong with all numbers is the program's own doing, and no note excuses that.
        unsigned unkept = 0;
        // Eight trials per entry, and more only while every one so far was unkept. If one of the
        // first eight keeps to the notes, unkept is at most 7 when i is 8 and the loop ends; if
        // none does, it goes on until one does or 64 are made.
        for (unsigned i = 0; i < 8 || (i == unkept && i < 64); i++) {
            // With at most 64 trials and a factor of 97, neighbouring seeds share no trial: seed 1
            // uses 97 to 160, seed 2 begins at 194.
            const proof one =
                pair_of_machines(first, target, uses, notes, seed * 97 + i).run(start, starts);
            all.stops += one.stops;
            unkept += one.unkept_notes;
            if (!one.excused.empty()) all.excused = one.excused;
            if (one.difference.empty()) continue;
            all.difference = (start.empty() ? "from the top" : "from " + start) + ", stop " +
                             std::to_string(one.stops) + ": " + one.difference;
            return all;
        }
        all.unkept_notes = unkept == 64 && !all.excused.empty();
        if (all.unkept_notes) {
            all.difference = "no number keeps to the notes: " + all.excused;
            return all;
        }
        // An excuse belongs to one entry; left here, it would be taken for one of the next.
        all.excused.clear();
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
        // A command can take several steps. Each is copied, as its line is set to its place in
        // this program, counted from 1.
        for (qd_program_step step : command->steps) {
            step.line = static_cast<int>(program.steps.size()) + 1;
            program.steps.push_back(std::move(step));
        }
    };
    for (const std::string_view word : words(commands, " \n")) {
        // "12.5" is keyed as 1, 2, . and 5. A sign makes a word a command name, so a negative
        // number needs CHS behind it.
        const bool number = word.size() > 1 && word.find_first_not_of("0123456789.") == word.npos;
        if (!number) add(word);
        for (size_t i = 0; number && i < word.size(); i++) add(word.substr(i, 1));
    }
    return program;
}

qd_program laid_out_behind(std::string_view model, const command_sequence& substitute,
                           std::string_view next_command, std::string_view rest) {
    command_sequence all = substitute;
    // The mark must stand between the next command and the rest, since a test in the substitute
    // leaves through it to skip just that command.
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
    // The space keeps the last word of the notes and the first of the warning apart, as both are
    // searched as one text.
    const std::string notes =
        translation_notes(translation, source.model) + " " + translation.warning;
    return prove(source, machine(translation), {source.model, translation.model, notes}, seed);
}

proof prove_same(const qd_program& source, const hp41_program& translation, unsigned seed) {
    machine target(translation.bytes);
    // The size comes with the translation and must be set before prove() copies the machine for
    // its trials.
    target.size = translation.registers;
    return prove(source, target, {source.model, "41cx", translation.notes}, seed);
}
