/*
 * Runs decoded calculator programs on a four-level stack, registers and flags, with rules chosen
 * by the model's name and its row. After a start(), the caller may key in numbers and then calls
 * run() repeatedly; each call executes steps until one has queued an event in seen, and hands out
 * the oldest. execute() deals with keys that build a number first, then passes the step to
 * finance, cash flows, statistics or step_functions. Control flow shares pc, the return list and
 * the running searches: a reserved return address leads a routine's result back to its search.
 * Errors are queued as events too.
 */
#include "machine.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <tuple>

namespace {

constexpr long double pi = std::numbers::pi_v<long double>;

bool is(char c, std::string_view set) { return set.find(c) != set.npos; }

// An op that is not +, - or * divides, so callers test for a zero divisor before they come here.
decimal arithmetic(decimal a, char op, decimal b) {
    return op == '+' ? a + b : op == '-' ? a - b : op == '*' ? a * b : a / b;
}

// The text of an unfinished number needs padding before strtold reads it as meant: "e5" becomes
// "1e5", "-e5" becomes "-1e5", "2e" becomes "2e0" and "2e-" becomes "2e-0".
decimal entered(const std::string& entry) {
    std::string text = entry;
    if (const size_t e = text.find('e'); e == 0 || (e == 1 && text[0] == '-')) text.insert(e, "1");
    if (text.ends_with('e') || text.ends_with("e-")) text += '0';
    return decimal::of(std::strtold(text.c_str(), nullptr));
}

// Hours, minutes and seconds in their digits as seconds, and back.
long double seconds(decimal hms) {
    // 2.3045 splits into 2 hours, 30 minutes and a rest of 0.45, which makes 7200 + 1800 + 45 =
    // 9045 seconds.
    const decimal hours = hms.whole(), minutes = ((hms - hours) * 100).whole();
    const decimal rest = (hms - hours) * 100 - minutes;
    return hours.value() * 3600 + minutes.value() * 60 + rest.value() * 100;
}
decimal from_seconds(long double total) {
    // The split works on the size and the sign comes back last, as floor would round a negative
    // time away from zero. 9045 gives 2 hours, 30 minutes and 45 seconds, packed as 2.3045.
    const long double size = std::fabs(total);
    long double hours = std::floor(size / 3600), minutes = std::floor(size / 60 - hours * 60);
    long double rest = size - hours * 3600 - minutes * 60;
    // A rest just short of 60 comes from binary rounding and would show as 60 seconds. The carry
    // into the minutes has to come before the next line, which carries a full 60 minutes into the
    // hours.
    if (rest > 60 - 1e-7L) rest = 0, minutes++;
    if (minutes == 60) minutes = 0, hours++;
    const decimal made = decimal::of(hours + minutes / 100 + rest / 10000);
    return total < 0 ? -made : made;
}

// Negative, so it cannot be mistaken for the index of a step.
constexpr int into_search = -1;  // where a routine returns to that SOLVE or an integral runs

// Mode 0 counts in degrees, 1 in radians and the rest in grads. Divided by 2 pi, the result is the
// number of angle units in a radian, which is how the trigonometric steps use it.
long double full_circle(int angle) { return angle == 0 ? 360 : angle == 1 ? 2 * pi : 400; }

}  // namespace

machine::machine(const qd_program& program)
    : row(machine_model_of(program.model)), name(program.model), steps(decode_steps(program)) {
    // Slots run parallel to the steps: bank A is slot 0, B is slot 1, and a step without a bank
    // goes to slot 0.
    for (const qd_program_step& step : program.steps)
        slots.push_back(step.bank ? step.bank - 'A' : 0);
    // With a single slot 0 for the whole program, the label search of the other models covers all
    // steps.
    if (name != "95c") std::fill(slots.begin(), slots.end(), 0);
    display_digits = row->display;
    sums = row->sums;
}

machine::machine(const std::vector<uint8_t>& program)
    : row(machine_model_of("41cx")), name("41cx"), steps(decode_hp41(program)) {
    slots.assign(steps.size(), 0);
    display_digits = row->display;
    sums = row->sums;
}

// Pending returns and searches of an earlier run are dropped, or a later return would lead into
// them. Stack, registers, flags and queued events stay.
void machine::start(int step) {
    end_entry();  // by the keys that start it
    pc = step;
    returns.clear();
    searches.clear();
    at_end = false;
}

// Puts pc where the label says and tells whether there is something to run. The state is reset
// even if the label is not found. "@5" is a step counted from one, so it becomes index 4.
bool machine::start(std::string_view label) {
    start(pc);
    if (label.starts_with('@')) {
        pc = std::atoi(std::string(label.substr(1)).c_str()) - 1;
        return pc >= 0 && pc < static_cast<int>(steps.size());
    }
    // Labels are numbers inside: "7" is 7, "A" to "E" are 10 to 14, "a" is 15, ".3" is 23 and "F"
    // is 30.
    int number = label == "F" ? 30 : -1;
    if (label.size() == 2 && label[0] == '.') number = 20 + label[1] - '0';
    if (label.size() == 1 && label != "F") {
        const char c = label[0];
        number = c <= '9' ? c - '0' : c <= 'E' ? 10 + c - 'A' : 15 + c - 'a';
    }
    // On this model A to D are slots rather than labels. An absent slot starts and ends at the
    // same index, which gives false here.
    if (name == "95c" && number >= 10 && number < 14) {
        pc = slot_start(number - 10);
        return pc < slot_end(number - 10);
    }
    return start_at_label(number);
}

// Looks from the first step on, so the first of several equal labels wins. Without a match the
// machine is reset but pc stays where it was.
bool machine::start_at_label(int number) {
    const int found = find_label(number, 0);
    start(found >= 0 ? found : pc);
    return found >= 0;
}

// Plays the characters as keys. A minus is the key CHS and changes what is entered so far, so it
// follows its digits: "5-" enters -5 and "5e2-" enters 5e-2.
void machine::key(std::string_view number) {
    // The entry can still be open because execute() does not end it at R/S on this model. With the
    // lift off, the first new digit overwrites x instead of raising the old number.
    if (name == "65" && !entry.empty()) {
        entry.clear();
        lift = false;  // the number takes the place of the one before the stop
    }
    end_entry();
    for (const char c : number) entry_key(c == '-' ? "chs" : c == 'e' ? "eex" : std::string(1, c));
    // Left open, the number is continued by digits in the program, on the models where run() does
    // not end the entry either.
    if (!joins_keyed) end_entry();
    // Keying in a number sets a flag that the program can test for new input.
    if (name == "67" || name == "97") flags[3] = true;
    if (name == "41cx") flags[22] = true;
}

// Or R0 where it is what selects.
bool machine::selected_beyond_r9() const {
    const bool r0 = name == "19c" || name == "29c";
    // Marks come from register_number() for indirect access, so naming such a register directly
    // does not count.
    return (r0 && selected[0]) || std::count(selected.begin() + 10, selected.end(), true) > 0;
}

// Swaps the contents, not the indices, so a second exchange restores both banks. The flag lets
// touch() mark the place where the data lay before the exchange.
void machine::exchange_banks() {
    for (int i = 0; i < 10; i++)
        std::swap(registers[i], registers[machine_register::secondary + i]);
    banks_exchanged = !banks_exchanged;
}

// With the lift off, the next number replaces this zero and leaves y, z and t alone.
void machine::clear_x() {
    end_entry();
    x = {};
    lift = false;
}

// x is now in y as well, and with the lift off the next number replaces the copy in x: 3 ENTER 4
// leaves 3 in y and 4 in x. The old t is lost.
void machine::enter() {
    end_entry();
    t = z;
    z = y;
    y = x;
    lift = false;
}

// Without the lift only x is overwritten. The lift is on afterwards, so of two pushes in a row the
// second one raises the first.
void machine::push(decimal value) {
    if (lift) {
        t = z;
        z = y;
        y = x;
    }
    x = value;
    lift = true;
}

// Ends a function of one number: the argument goes to last_x and the stack above x stays.
void machine::replace_x(decimal value) {
    lost_digits |= std::fabs(value.value()) > 1e95L;  // the next function may overflow
    last_x = x;
    x = value;
    lift = true;
}

// Ends a function of two numbers. t keeps its value while it is copied into z: adding with x 2, y
// 3, z 4, t 5 leaves 5, 4, 5, 5.
void machine::drop(decimal value) {
    lost_digits |= std::fabs(value.value()) > 1e95L;
    last_x = x;
    x = value;
    y = z;
    z = t;
    lift = true;
}

// Only queues the event. The caller has to return by itself, and run() hands the event out once
// the step is done; pc is already behind the step, so another run goes on from there.
void machine::fail(event_kind kind, std::string why) { seen.push_back({kind, x, std::move(why)}); }

// Raises the next number only if one was being entered. Otherwise the lift stays as it is, which
// preserves the off state that ENTER and CLX leave behind.
void machine::end_entry() {
    if (!entry.empty()) lift = true;
    entry.clear();
}

// Digits, the point, EEX and CHS build a number. Says whether the key was one of a number.
bool machine::entry_key(const std::string& what) {
    // Without an open number this is the function that negates x, so false sends execute() on to
    // the stack functions.
    if (what == "chs" && entry.empty()) return false;
    // The stack is raised once per number; the keys that follow rewrite x in place.
    if (entry.empty()) push(0);
    const size_t exponent = entry.find('e');
    if (what == "chs") {
        // Once there is an exponent the sign belongs to it: "12" becomes "-12", but "12e3" becomes
        // "12e-3". A second press takes the sign out again.
        const size_t sign = exponent == entry.npos ? 0 : exponent + 1;
        if (sign < entry.size() && entry[sign] == '-')
            entry.erase(sign, 1);
        else
            entry.insert(sign, "-");
    } else if (what == "eex") {
        // A second EEX is ignored. EEX as the first key leaves "e", which entered() reads as 1.
        if (exponent == entry.npos) entry += 'e';
    } else if (what != "." || (exponent == entry.npos && entry.find('.') == entry.npos)) {
        // A second point, or one in the exponent, does not get here and changes nothing.
        entry += what;
    }
    // x follows after each key, so a stop in the middle of an entry shows the number so far.
    x = entered(entry);
    return true;
}

int machine::slot_of(int step) const { return slots.empty() ? 0 : slots[step]; }

// The steps of a slot must lie together. For an absent slot this is the number of steps, the same
// as its slot_end(), so the slot counts as empty.
int machine::slot_start(int slot) const {
    return static_cast<int>(std::find(slots.begin(), slots.end(), slot) - slots.begin());
}

int machine::slot_end(int slot) const {
    int end = slot_start(slot);
    while (end < static_cast<int>(slots.size()) && slots[end] == slot) end++;
    return end;
}

// Slots lie next to each other, so pc alone cannot tell the end of one from the start of the next;
// the step before pc decides. On this model pc must therefore be at least 1.
bool machine::is_behind_slot() const {
    return name == "95c" &&
           (pc >= static_cast<int>(steps.size()) || slot_of(pc) != slot_of(pc - 1));
}

// Searches in a circle within the slot of the start, so the next label below wins among equal
// ones. In a slot of steps 10 to 14, a search from 13 looks at 13, 14, 10, 11, 12. A start behind
// the last step wraps to the top of the last slot. The result is -1 if there is none.
int machine::find_label(int label, int from) const {
    if (steps.empty()) return -1;
    const int slot = slot_of(std::min<int>(from, steps.size() - 1));
    const int first = slot_start(slot), length = slot_end(slot) - first;
    for (int i = 0; i < length; i++) {
        const int step = first + (std::max(from - first, 0) + i) % length;
        if (steps[step].what == "lbl" && steps[step].operand == label) return step;
    }
    return -1;
}

// Accepts the -1 of a failed find_label(), so callers can pass its result on unchecked. On failure
// pc stays behind the jump.
void machine::jump(int step) {
    if (step < 0) return fail(event_kind::error, "no such label");
    pc = step;
    at_end = false;
}

// pc is already behind the calling step when this runs, so it is the return address as it stands.
void machine::call(int step) {
    if (step < 0) return fail(event_kind::error, "no such label");
    if (name == "65" && !returns.empty()) {  // it keeps the first return address
        pc = step;
        return;
    }
    // Samples of a running search take a place in this list too and count towards the depth.
    if (static_cast<int>(returns.size()) == row->calls)
        return fail(event_kind::unsupported, "calls too deep");
    returns.push_back(pc);
    pc = step;
    at_end = false;
}

void machine::return_from_call() {
    if (!returns.empty()) {
        pc = returns.back();
        returns.pop_back();
        // The call may have been the last step of its slot. Then the program ends here instead of
        // running into the next slot, and with branched false run() keeps that finding.
        at_end = is_behind_slot();
        branched = false;
        // The routine has finished one sample: its x is the function value, and the search either
        // asks for the next number or ends.
        if (pc == into_search) {
            searches.back().what.take(x);
            go_on_searching();
        }
        return;
    }
    // Without pending calls RTN stops the program. Depending on the model the next run goes on
    // behind it or begins at the top.
    if (!row->return_goes_on) pc = 0;
    seen.push_back({event_kind::stop, x, "RTN"});
}

// y and x hold the two limits, and pc, behind the step already, is where the program continues. A
// root search may run inside an integral or the other way round, but not two of the same kind.
void machine::start_search(int routine, bool integral) {
    if (routine < 0) return fail(event_kind::error, "no such label");
    for (const running_search& other : searches)
        if (other.what.is_integral() == integral)
            return fail(event_kind::error, "a search within itself");
    // Tested here because each sample pushes a return address without a test of its own.
    if (static_cast<int>(returns.size()) == row->calls)
        return fail(event_kind::unsupported, "calls too deep");
    searches.push_back({search(integral, y, x), routine, pc});
    go_on_searching();
}

// The routine finds its number all over the stack.
void machine::go_on_searching() {
    // These names refer into the last entry of searches, so they are valid only until it is
    // popped.
    const auto& [now, routine, behind] = searches.back();
    if (const auto number = now.next()) {
        // With the sample on all four levels, the routine can use it again without storing it.
        x = y = z = t = *number;
        lift = true;
        returns.push_back(into_search);
        return jump(routine);
    }
    const std::vector<decimal> results = now.results(display_digits);
    // Results fill the stack from x upwards; levels without a result keep what the routine left
    // there.
    decimal* const places[] = {&x, &y, &z, &t};
    for (size_t i = 0; i < results.size(); i++) *places[i] = results[i];
    lift = true;
    jump(behind);
    // Has to be read before the pop destroys the search. A root search without a root skips the
    // next step, an integral does not.
    const bool goes_on = now.is_integral() || now.has_root();
    searches.pop_back();
    skip_unless(goes_on);
}

void machine::reach_end() {
    // pc may already point into the next slot, so the step before it tells which slot has ended.
    const int slot = name == "95c" && pc > 0 ? slot_of(pc - 1) : 0;
    // The model decides what the end means: 's' stops and rewinds, 'S' stops and stays behind the
    // last step, and 'w' wraps to the top without an event. Otherwise the end acts as a return, or
    // stops at the start of the slot if no call is pending.
    switch (row->end) {
        case 's':
            pc = 0;
            break;
        case 'S':
            pc = static_cast<int>(steps.size());
            break;
        case 'w':
            end_entry();  // in the rest of its memory
            pc = 0;
            return;
        default:
            end_entry();
            if (!returns.empty()) return return_from_call();
            pc = slot_start(slot);
    }
    seen.push_back({event_kind::stop, x, "end"});
}

// A test that holds goes on with the next step, one that fails skips it. A failed test at the very
// end of a slot has nothing to skip, and moving pc would lead into the next slot.
void machine::skip_unless(bool holds) {
    if (holds || (name == "95c" && at_end)) return;
    branched = false;  // but skips a step, which can be the last of its slot
    if (name == "65") {
        // Two steps are skipped on this model, which may leave pc beyond the end; run() checks
        // with >= for that.
        pc += 2;
        return;
    }
    if (pc >= static_cast<int>(steps.size())) return;
    if (name != "41cx") {
        pc++;
        return;
    }
    // A number is one instruction of the HP-41.
    const auto key = [&](int i) {
        // The bounds test comes first, since the loop at the bottom may run up to the last step.
        return i < static_cast<int>(steps.size()) &&
               (steps[i].what == "digit" || is(steps[i].what[0], ".") || steps[i].what == "eex" ||
                steps[i].what == "-entry");
    };
    while (pc < static_cast<int>(steps.size()) && steps[pc].what == "null") pc++;
    // Nulls in front are already passed. Other instructions are one step, while a number goes as a
    // whole: 1, 2, EEX, 3 before STO are four steps, and pc ends on the STO.
    if (!key(pc)) {
        pc++;
        return;
    }
    while (key(pc)) pc++;
}

// The last character chooses y or zero, and what lies between it and the x is the relation: "x<=y"
// compares with y by "<=".
bool machine::test(const std::string& relation) {
    const decimal other = relation.ends_with('y') ? y : decimal();
    const std::string_view sign = std::string_view(relation).substr(1, relation.size() - 2);
    if (sign == "=") return x == other;
    if (sign == "!=") return x != other;
    if (sign == "<") return x < other;
    if (sign == ">") return x > other;
    return sign == "<=" ? x <= other : x >= other;
}

// The number in I, or in R0, as a register or as a label.
int machine::selected_by_i(bool for_label) {
    const bool r0 = name == "19c" || name == "29c";
    const decimal selector = registers[r0 ? 0 : machine_register::i];
    // Clamped before the conversion because a register can hold numbers far beyond an int. 1000
    // lies outside all the ranges below, so clamping does not turn a bad number into a good one.
    const int n = static_cast<int>(std::clamp(selector.whole().value(), -1000.0L, 1000.0L));
    const bool topcat = name == "67" || name == "97";
    if (for_label) {
        if (n < 0) return -1;
        selected_letter |= n >= 10;
        // The second ten go to labels 20 to 29 and the letters follow: 12 selects label 22, and 21
        // selects label 11.
        if (row->lettered_labels == 20) return n < 10 ? n : n < 20 ? n + 10 : n < 25 ? n - 10 : -1;
        return n < 20 ? n : -1;
    }
    const int size = std::abs(n);
    // The sign is ignored when choosing a register, and its use is only recorded.
    selected_below_zero |= selector < 0;
    if (topcat) {
        if (size > 25) return -1;
        // 10 to 19 are the second bank, so 13 is its register 3. 20 to 25 are indices as they
        // stand.
        return size >= 10 && size < 20 ? size - 10 + machine_register::secondary : size;
    }
    // Below this bound the number is the index itself. Above it the registers continue in another
    // area, so 17 on the 29c becomes the one at offset 1 there.
    const int direct = r0 || name == "95c" ? 16 : 20;
    if (size < direct) return size;
    if (name == "95c" || size >= (r0 ? 30 : 80)) return -1;
    // On these two, 20 selects the register that holds the selector itself, and nothing lies above
    // it.
    if (name == "34c" || name == "11c") return size == 20 ? machine_register::i : -1;
    return machine_register::further + size - direct;
}

// An index in either bank maps to its partner in the other one while they are exchanged: 3 to
// secondary + 3 and back. Registers outside both banks stay.
int machine::place_after_exchange(int index) const {
    if (!banks_exchanged) return index;
    if (index < 10) return index + machine_register::secondary;
    const bool second =
        index >= machine_register::secondary && index < machine_register::secondary + 10;
    return second ? index - machine_register::secondary : index;
}

void machine::touch(int index) { touched[place_after_exchange(index)] = true; }

// Gives the index for a step, or -1 if there is no such register, which callers must check before
// they use it. A directly named register is marked in touched, one chosen through the selector in
// selected.
int machine::register_number(const machine_step& step) {
    if (!step.indirect) {
        touch(step.operand);
        return name != "41cx" || step.operand < size ? step.operand : -1;
    }
    if (name == "41cx") {
        // Here the step names the register that selects, not one fixed register, and its sign is
        // ignored.
        const int n = static_cast<int>(std::fabs(registers[step.operand].whole().value()));
        return n < size ? n : -1;
    }
    const int index = selected_by_i(false);
    if (index >= 0) selected[index] = true;
    return index;
}

// True if nothing but stops is left from pc on. A RTN counts as a stop only while no call is
// pending; with pc behind the last step it is true as well.
bool machine::has_ended() const {
    return row->end == 'S' && std::all_of(steps.begin() + pc, steps.end(), [&](const auto& step) {
               return step.what == "r/s" || (step.what == "rtn" && returns.empty());
           });
}

// Executes at most limit steps and returns the first event. Reaching the end uses up a turn as
// well, so a program that wraps around without stopping still comes back as endless.
event machine::run(int limit) {
    if (!seen.empty()) {  // more of what one step showed
        const event next = seen.front();
        seen.pop_front();
        return next;
    }
    // On these two models a number left open by a stop or by key() stays open, so digits in the
    // program can extend it.
    if (name != "25" && name != "25c") end_entry();
    for (; limit > 0; limit--) {
        if (pc >= static_cast<int>(steps.size()) || (name == "95c" && at_end)) {
            at_end = false;
            reach_end();
        } else {
            const machine_step& step = steps[pc];
            // pc moves on before the step is executed: calls save it as the return address, and
            // failed tests skip from it.
            pc += step.width;
            at_end = is_behind_slot();
            const int next = pc;
            branched = true;
            execute(step);
            // A jump or call has landed where it wants to be, even on the first step of a slot. A
            // skip or a return clears branched, and its new place may be behind the end of its
            // slot.
            if (pc != next) at_end = !branched && is_behind_slot();
        }
        if (!seen.empty()) {
            const event first = seen.front();
            seen.pop_front();
            return first;
        }
    }
    return {event_kind::endless, x, "does not stop"};
}

// Turns a written name into a register: "7" is number 7, ".3" and "S3" are number 3 of the dotted
// and the secondary area, and "B" is the second letter. On the 16c the last character is a
// hexadecimal digit, and one more in front adds 16, so ".A" is 26. The text must not be empty.
decimal& machine::memory(std::string_view text) {
    const int digit = text.back() - '0';
    if (name == "41cx") return registers[std::atoi(std::string(text).c_str())];
    if (text == "I") return registers[machine_register::i];
    if (name == "16c")
        return registers[std::stoi(std::string(1, text.back()), nullptr, 16) +
                         (text.size() > 1 ? 16 : 0)];
    if (text.size() == 2)
        return registers[digit +
                         (text[0] == 'S' ? machine_register::secondary : machine_register::dotted)];
    return registers[text[0] >= 'A' ? machine_register::letters + text[0] - 'A' : digit];
}

// The plain way adds by and skips the next step once the whole part is zero: 1.5 counted down is
// 0.5 and skips.
void machine::count(int index, int by, bool classic) {
    decimal& counter = registers[index];
    touch(index);
    counted_fraction |= counter != counter.whole();
    // The classic way takes off 1 and skips on reaching zero, so 3 skips at the third count. A
    // zero becomes -1 without a skip, and sizes below 1 or from 1e10 on stay as they are.
    if (classic) {
        const long double size = std::fabs(counter.value());
        if (counter.zero()) {
            counter = -1;
            return;
        }
        if (size < 1 || size >= 1e10L) return;
        counter = counter - 1;
        return skip_unless(!counter.zero());
    }
    counter = counter + by;
    skip_unless(!counter.whole().zero());
}

void machine::statistics(const machine_step& step) {
    const std::string& what = step.what;
    // sums holds the register index of n, x, x squared, y, y squared and xy in this order, with -1
    // for a sum the model does not keep.
    for (const int index : sums)
        if (index >= 0) touch(index);
    if (name == "41cx" && std::ranges::max(sums) >= size)
        return fail(event_kind::error, "no such register");
    // A missing sum reads as zero. What is written to it is lost, because the stand-alone zero is
    // cleared at each access.
    const auto sum = [&](int i) -> decimal& {
        static decimal none;
        if (sums[i] < 0) return none = {};
        return registers[sums[i]];
    };
    if (what == "clsum") {
        for (const int index : sums)
            if (index >= 0) registers[index] = {};
        if (row->clear_sums_clears_stack) x = y = z = t = {};
        lift = true;
        return;
    }
    if (what == "sum+" || what == "sum-") {
        const char op = what.back();
        sum(0) = arithmetic(sum(0), op, 1);
        sum(1) = arithmetic(sum(1), op, x);
        sum(2) = arithmetic(sum(2), op, x * x);
        sum(3) = arithmetic(sum(3), op, y);
        if (sums[4] >= 0) sum(4) = arithmetic(sum(4), op, y * y);
        sum(5) = arithmetic(sum(5), op, x * y);
        // The sums above need the old x, so the count replaces it only now. With the lift off, the
        // next number overwrites the count.
        last_x = x;
        x = sum(0);
        lift = false;
        return;
    }
    const long double n = sum(0).value(), sx = sum(1).value(), sxx = sum(2).value(),
                      sy = sum(3).value(), syy = sum(4).value(), sxy = sum(5).value();
    const bool one = sums[4] < 0;
    std::vector<long double> results;
    if (what == "rclsum") {
        results = {sx, sy};
    } else if (what == "mean") {
        if (n == 0) return fail(event_kind::error, "no sums");
        results = {sx / n, sy / n};
    } else if (what == "sdev") {
        // The numbers 1, 2, 3 have n 3, sum 6 and squares 14, so the variance is (42 - 36) / 6 =
        // 1. With n of 0 or 1 this divides by zero in floating point, and the test below turns the
        // result into an event.
        const long double vx = (n * sxx - sx * sx) / (n * (n - 1));
        const long double vy = (n * syy - sy * sy) / (n * (n - 1));
        if (n <= 1 || vx < 0 || (!one && vy < 0)) return fail(event_kind::error, "no deviation");
        results = {std::sqrt(vx), one ? 0 : std::sqrt(vy)};
    } else {
        // Least squares without the common factor n. The points (1, 3) and (2, 5) give m = 10 - 9
        // = 1 and p = 26 - 24 = 2, so the slope is 2 and the intercept (8 - 6) / 2 = 1. m is zero
        // when all x are equal, which leaves no line.
        const long double m = n * sxx - sx * sx, p = n * sxy - sx * sy, k = n * syy - sy * sy;
        if (n == 0 || m == 0) return fail(event_kind::error, "no line");
        const long double slope = p / m, intercept = (sy - slope * sx) / n;
        // If all y are equal, k is zero and the quotient undefined; 0 stands for no correlation.
        const long double r = k > 0 && m > 0 ? p / std::sqrt(m * k) : 0;
        const bool estimate = what.starts_with("xhat") || what.starts_with("yhat");
        if (estimate) {
            last_x = x;
            const long double in = x.value();
            // yhat follows the line, xhat solves it for x. A flat line has no such x and gives 0.
            const long double value = what[0] == 'y' ? slope * in + intercept
                                      : slope != 0   ? (in - intercept) / slope
                                                     : 0;
            x = decimal::of(value);
            lift = true;
            if (what.ends_with(",r")) {
                // The correlation goes into y below the estimate, so y and z move up and the old t
                // is lost.
                t = z;
                z = y;
                y = decimal::of(r);
            }
            return;
        }
        results = what == "corr" ? std::vector<long double>{r}
                                 : std::vector<long double>{intercept, slope};
    }
    // A model without the sum of y squared gives just the first result.
    if (one) results.resize(1);
    if (row->statistics_replace) {
        last_x = x;
        x = decimal::of(results[0]);
        y = decimal::of(results[1]);
    } else {
        lift = true;
        // Pushed from the back so that the first result ends in x and the second in y. The lift is
        // turned on beforehand to keep the number that was in x.
        for (size_t i = results.size(); i-- > 0;) push(decimal::of(results[i]));
    }
    lift = true;
}

// The five registers of a loan: n, i, PV, PMT, FV. A key behind another one computes.
void machine::finance(const machine_step& step) {
    decimal* f = &registers[machine_register::further];
    const int which = step.what.back() - '0';
    if (step.what.starts_with("12")) {
        // Converts years to months or a yearly rate to a monthly one, and stores the result as n
        // or as i at once.
        x = step.what == "12*" ? x * 12 : x / 12;
        f[step.what == "12*" ? 0 : 1] = x;
        financial_last = true;
        return;
    }
    // The first financial key after other input stores x. One that directly follows another
    // financial key computes instead, and execute() clears this mark at digits and other
    // functions.
    if (!financial_last) {
        f[which] = x;
        financial_last = true;
        lift = true;
        return;
    }
    const long double n = f[0].value(), pv = f[2].value(), pmt = f[3].value(), fv = f[4].value();
    // What the loan lacks to zero at this rate.
    const auto balance = [&](long double rate) {
        // Payments in and out have opposite signs, so a correct loan sums to zero: PV 100 at 10
        // percent for one period grows to 110 and needs FV -110. At rate zero the payment factor
        // would be 0 / 0, and its limit n is used.
        const long double growth = std::pow(1 + rate, n);
        const long double due = begin_mode ? 1 + rate : 1;
        return pv * growth + pmt * due * (rate == 0 ? n : (growth - 1) / rate) + fv;
    };
    const long double i = f[1].value() / 100, growth = std::pow(1 + i, n);
    const long double annuity = (i == 0 ? n : (growth - 1) / i) * (begin_mode ? 1 + i : 1);
    long double result = 0;
    if (which == 1) {
        // The rate has no closed formula, so it is found by halving between almost 0 and 100
        // percent a period. The half where the balance changes its sign is kept, which needs a
        // change of sign in between.
        long double low = 1e-9L, high = 1;
        for (int step_count = 0; step_count < 200; step_count++) {
            const long double middle = (low + high) / 2;
            (balance(low) < 0) == (balance(middle) < 0) ? low = middle : high = middle;
        }
        result = low * 100;
    } else if (which == 0) {
        const long double payment = pmt * (begin_mode ? 1 + i : 1);
        // The balance solved for n by logarithms. With PV 100, FV -110, no payment and 10 percent,
        // the quotient is 11 / 10 = 1.1, which is one period. At rate zero growth is linear and
        // the logarithms would divide by zero.
        result = i == 0 ? -(pv + fv) / pmt
                        : std::log((payment - fv * i) / (payment + pv * i)) / std::log1p(i);
    } else {
        result = which == 2   ? -(pmt * annuity + fv) / growth
                 : which == 3 ? -(pv * growth + fv) / annuity
                              : -(pv * growth + pmt * annuity);
    }
    lift = true;
    push(decimal::of(result));
    // Stored like a keyed value, so the next financial key computes with it.
    f[which] = x;
}

// They lie in the numbered registers from R0 on, and n counts them.
void machine::cash_flows(const std::string& what) {
    decimal& last = registers[machine_register::further];
    decimal& rate = registers[machine_register::further + 1];
    // CF0 starts a new list: from -1 the next line counts to 0.
    if (what == "cf0") last = -1;
    // For CF0 and CFj this is the place of the new flow, for the others that of the last one. It
    // is checked before it serves as an index.
    const int n = static_cast<int>(last.value()) + (what == "cf0" || what == "cfj");
    if (last != last.whole() || n < 0 || n >= static_cast<int>(times.size()))
        return fail(event_kind::error, "no such cash flow");
    lift = true;
    if (what == "cf0" || what == "cfj") {
        registers[n] = x;
        // A flow occurs once unless NJ, which applies to the latest flow, says otherwise.
        times[n] = 1;
        last = n;
        return;
    }
    if (what == "nj") {
        if (x != x.whole() || x < 0 || x > 99) return fail(event_kind::error, "no such number");
        times[n] = static_cast<int>(x.value());
        return;
    }
    const auto worth = [&](long double interest) {
        // The discount grows with each repetition, as repeated flows lie in successive periods.
        // -100 followed by 60 twice at 10 percent is worth -100 + 54.55 + 49.59 = 4.13.
        long double sum = registers[0].value(), now = 1;
        for (int i = 1; i <= n; i++)
            for (int time = 0; time < times[i]; time++)
                sum += registers[i].value() * (now /= 1 + interest);
        return sum;
    };
    if (what == "npv") return push(decimal::of(worth(rate.value() / 100)));
    // Searched by halving between -90 and 1000 percent. At -100 percent the discount would divide
    // by zero, and equal signs at both ends do not show a rate in between.
    long double low = -0.9L, high = 10;
    if ((worth(low) < 0) == (worth(high) < 0)) return fail(event_kind::error, "no rate of return");
    for (int i = 0; i < 100; i++) {
        const long double middle = (low + high) / 2;
        (worth(low) < 0) == (worth(middle) < 0) ? low = middle : high = middle;
    }
    push(decimal::of(low * 100));
    // The rate found is kept, so a following NPV uses it.
    rate = x;
}

// The functions by name. What the manuals call "neutral" for the stack lift comes first.
struct step_functions {
    // The object exists for one step and writes straight into the machine, so it keeps no state of
    // its own.
    machine& m;
    const machine_step& step;
    const std::string& what;

    // The groups are tried in order until one knows the name. A known step that fails has queued
    // its event and still returns true; false means that no group knows it, and execute() reports
    // it as unsupported.
    bool run() {
        return control() || branches() || storage() || stack() || two_numbers() || one_number();
    }

    // Storing, testing and counting turn the lift on; of others the manuals do not say it.
    void neutral(bool known = true) { m.lift |= m.neutral_enables_lift || known; }

    bool control() {
        if (what == "lbl" || what == "nop" || what == "global" || what == "null") return true;
        // The comma form, used throughout these groups, performs the action and then reports the
        // step as known.
        if (what == "deg") return m.angle = 0, true;
        if (what == "rad") return m.angle = 1, true;
        if (what == "grad") return m.angle = 2, true;
        if (what == "beg" || what == "end") return m.begin_mode = what == "beg", true;
        if (what == "fix") {
            // Rounding reads the mode and the digits later. A negative operand leaves the number
            // of digits alone.
            m.display_mode = step.op;
            if (step.operand >= 0) m.display_digits = step.operand;
            return true;
        }
        if (what == "dsp") return m.display_digits = step.operand, true;
        if (what == "sumreg") return m.place_sums(step.operand), true;
        if (what == "r/s") return m.seen.push_back({event_kind::stop, m.x, "R/S"}), true;
        if (what == "pse" || what == "prx") {
            m.seen.push_back({event_kind::show, m.x, what});
        } else if (what == "prstk") {
            // Queues four events at once, which run() hands out one per call without executing
            // further steps.
            for (const decimal value : {m.x, m.y, m.z, m.t})
                m.seen.push_back({event_kind::show, value, what});
        } else if (what == "sf" || what == "cf") {
            m.flags[step.operand] = what == "sf";
            neutral();
        } else {
            return false;
        }
        neutral(false);
        return true;
    }

    bool branches() {
        // These name a step counted from one, some with a condition after the fifth character. A
        // false condition simply goes on with the next step, and a target outside the program acts
        // as its end.
        if (what == "gto#" || what == "gto# x<=y" || what == "gto# x=y" || what == "gsb#") {
            if (what.size() > 4) neutral();
            if (what.size() > 4 && !m.test(what.substr(5))) return true;
            const int to = step.operand - 1;
            if (to < 0 || to >= static_cast<int>(m.steps.size()))
                m.reach_end();
            else if (what == "gsb#")
                m.call(to);
            else
                m.jump(to);
            return true;
        }
        if (what == "gtoslot") return m.jump(m.slot_start(step.operand)), true;
        if (what == "gsbslot") return m.call(m.slot_start(step.operand)), true;
        // The operand packs slot and label: 23 is label 3 in slot 2. An absent slot gives -1,
        // which jump() turns into an error.
        if (what == "jump") {
            const int from = m.slot_start(step.operand / 10);
            const int found = from < static_cast<int>(m.steps.size())
                                  ? m.find_label(step.operand % 10, from)
                                  : -1;
            return m.jump(found), true;
        }
        if (what == "gto-global") return m.pc = 0, true;
        if (what == "rtn") return m.return_from_call(), true;
        if (what == "solve" || what == "integral")
            return m.start_search(m.find_label(step.operand, m.pc), what == "integral"), true;
        if (what == "gto" || what == "gsb") {
            int label = step.operand;
            if (step.indirect)
                label = m.name == "41cx"
                            ? static_cast<int>(m.registers[step.operand].whole().value())
                            : m.selected_by_i(true);
            // On the 65 a call searches from the top, so the first of equal labels wins; otherwise
            // the search starts at pc.
            const bool from_top = m.name == "65" && what == "gsb";
            // If this is the last step of its slot, pc already lies in the next one and the search
            // would look through the wrong slot.
            const int slot_from = m.at_end ? m.slot_start(m.slot_of(m.pc - 1)) : m.pc;
            int found = m.find_label(label, from_top ? 0 : slot_from);
            // On the 65 a missing label is no error: GTO returns if a call is pending and
            // otherwise goes to the first step.
            if (found < 0 && m.name == "65" && what == "gto") {
                if (!m.returns.empty()) return m.return_from_call(), true;
                found = 0;
            }
            if (found < 0 && m.name == "65") {  // nothing is called, and a subroutine ends
                if (!m.returns.empty()) m.return_from_call();
                return true;
            }
            what == "gto" ? m.jump(found) : m.call(found);
            return true;
        }
        // Comparisons are recognised by their form, an x, a relation and then 0 or y. The exchange
        // x<>y has the same form and is left to the stack functions.
        if (what[0] == 'x' && what.size() > 2 && is(what[1], "=<>!") && is(what.back(), "0y") &&
            what != "x<>y") {
            const bool holds = m.test(what);
            // On the 65 a comparison overwrites register 9, so a program cannot keep a value there
            // across one.
            if (m.name == "65") m.registers[9] = m.x;
            neutral();
            return m.skip_unless(holds), true;
        }
        if (what == "fs?" || what == "fs?c" || what == "fc?") {
            // Read before the next lines may clear it. On the 67 and 97 a test clears flags from 2
            // on by itself.
            const bool set = m.flags[step.operand];
            const bool topcat = m.name == "67" || m.name == "97";
            if (what == "fs?c" || (topcat && step.operand >= 2)) m.flags[step.operand] = false;
            neutral();
            return m.skip_unless(set == (what != "fc?")), true;
        }
        return counters();
    }

    bool counters() {
        if (what == "dsz65") return neutral(), m.count(8, -1, true), true;
        if (what != "dsz" && what != "isz" && what != "dse" && what != "isg") return false;
        const int index = m.register_number(step);
        if (index < 0) return m.fail(event_kind::error, "no such register"), true;
        neutral();
        if (what[2] == 'z') return m.count(index, what[0] == 'i' ? 1 : -1, false), true;
        decimal& counter = m.registers[index];
        const decimal whole = counter.whole();
        m.counted_fraction |= counter != whole;
        m.lost_digits |= counter != counter.rounded(5);  // none of them is a field's
        // The fraction holds the limit in three digits and the step in two: 3.01002 gives 1002, so
        // the limit is 10 and the step 2. A step of 00 counts as 1. Since whole numbers are added,
        // the fraction stays in the counter for the next round.
        const long long fields =
            std::llround(std::fabs(((counter - whole) * 100000).whole().value()));
        const int by = fields % 100 ? static_cast<int>(fields % 100) : 1;
        const int end = static_cast<int>(fields / 100);
        counter = what == "isg" ? counter + by : counter - by;
        const long double now = counter.whole().value();
        // ISG goes on up to and including the limit, DSE only while the counter is above it.
        return m.skip_unless(what == "isg" ? now <= end : now > end), true;
    }

    bool storage() {
        if (what == "clrg" || what == "clr.") return clear_registers();
        if (what == "p<>s") {
            m.exchange_banks();
            return neutral(), true;
        }
        if (what == "stofin") {
            m.registers[machine_register::further + step.operand] = m.x;
            return neutral(), true;
        }
        if (what == "rclfin")
            return m.push(m.registers[machine_register::further + step.operand]), true;
        if (what != "sto" && what != "rcl" && what != "x<>reg") return false;
        const int index = m.register_number(step);
        if (index < 0) return m.fail(event_kind::error, "no such register"), true;
        decimal& place = m.registers[index];
        if (what == "x<>reg") {
            std::swap(m.x, place);
            return neutral(), true;
        }
        // The divisor is x when storing and the register when recalling, so one test covers both
        // before anything changes.
        const decimal by = what == "sto" ? m.x : place;
        if (step.op == '/' && by.zero()) return m.fail(event_kind::error, "division by 0"), true;
        if (what == "sto") {
            place = step.op ? arithmetic(place, step.op, m.x) : m.x;
            return neutral(), true;
        }
        // Recall arithmetic changes x alone and keeps the old one in last_x; a plain recall raises
        // the stack.
        if (step.op)
            m.replace_x(arithmetic(m.x, step.op, place));
        else
            m.push(place);
        return true;
    }

    bool clear_registers() {
        const bool topcat = m.name == "67" || m.name == "97";
        // The ranges exclude their end and rely on the order of the areas in machine_register. On
        // the 67 and 97 CLRG stops before the second bank, which keeps its contents until it is
        // exchanged.
        const int from = what == "clr." ? machine_register::dotted : 0;
        const int to = what == "clr." ? machine_register::letters
                       : topcat       ? machine_register::secondary
                                      : static_cast<int>(m.registers.size());
        std::fill(m.registers.begin() + from, m.registers.begin() + to, decimal());
        return neutral(), true;
    }

    bool stack() {
        // The rotations below copy all four values into a tuple first, so none is overwritten
        // before it is read. Down turns x 1, y 2, z 3, t 4 into 2, 3, 4, 1.
        decimal &x = m.x, &y = m.y, &z = m.z, &t = m.t;
        // These two return at once because they leave the lift off, while the steps at the bottom
        // turn it on.
        if (what == "enter") return m.enter(), true;
        if (what == "clx") return m.clear_x(), true;
        if (what == "pi") return m.push(decimal::of(pi)), true;
        if (what == "lastx") return m.push(m.last_x), true;
        if (what == "clst")
            x = y = z = t = {};
        else if (what == "x<>y")
            std::swap(x, y);
        else if (what == "rdn")
            std::tie(x, y, z, t) = std::tuple(y, z, t, x);
        else if (what == "rup")
            std::tie(x, y, z, t) = std::tuple(t, x, y, z);
        else if (what == "chs")
            x = -x;
        else
            return false;
        m.lift = true;
        return true;
    }

    bool two_numbers() {
        const decimal x = m.x, y = m.y;
        if (what.size() == 1 && is(what[0], "+-*/")) {
            if (what == "/" && x.zero()) return m.fail(event_kind::error, "division by 0"), true;
            return m.drop(arithmetic(y, what[0], x)), true;
        }
        if (what == "y^x") {
            const long double power = std::pow(y.value(), x.value());
            // Zero to the power of zero is 1 for std::pow, so it has to be refused by name. A
            // negative base with a fractional exponent gives NaN and fails the first test.
            if (!std::isfinite(power) || (y.zero() && x <= 0))
                return m.fail(event_kind::error, "no such power"), true;
            return m.drop(decimal::of(power)), true;
        }
        if (what == "hms+" || what == "hms-") {
            const long double second = seconds(x);
            for (const decimal time : {x, y})
                m.odd_times |= std::fabs(time.value()) >= 100 || time != time.rounded(7);
            // 1.3045 and 0.4030 are 5445 and 2430 seconds, together 7875, which is 2.1115.
            return m.drop(from_seconds(seconds(y) + (what == "hms+" ? second : -second))), true;
        }
        // y stays, so the percentage can be added to its base next: 5 percent of 200 leaves 10 in
        // x and 200 in y.
        if (what == "%") return m.replace_x(x * y / 100), true;
        if (what == "%ch" || what == "%t") {
            if (y.zero()) return m.fail(event_kind::error, "division by 0"), true;
            // Refused before the multiplication by 100 can carry the number to 1e99 or beyond.
            if (std::fabs(x.value()) > 1e97L || std::fabs(y.value()) > 1e97L)
                return m.fail(event_kind::unsupported, "overflow"), true;
            return m.replace_x((what == "%t" ? x : x - y) * 100 / y), true;
        }
        if (what != "->p" && what != "->r") return false;
        // a and b are copies, since x is replaced before y is computed. To polar, x 3 and y 4
        // become the radius 5 and, in degrees, the angle 53.13.
        const long double circle = full_circle(m.angle) / (2 * pi), a = x.value(), b = y.value();
        m.lost_digits |= what == "->r" && std::fabs(b) > 1e3L;
        if (what == "->r" && std::fabs(b) > 1e6L)
            return m.fail(event_kind::unsupported, "an angle without precise digits"), true;
        if (what == "->p") {
            m.replace_x(decimal::of(std::hypot(a, b)));
            m.y = decimal::of(std::atan2(b, a) * circle);
            if (m.name == "34c") m.last_x = m.x;
        } else {
            m.replace_x(decimal::of(a * std::cos(b / circle)));
            m.y = decimal::of(a * std::sin(b / circle));
        }
        if (m.name == "65") m.registers[9] = {};
        return true;
    }

    bool one_number() {
        const decimal x = m.x;
        const long double v = x.value(), circle = full_circle(m.angle) / (2 * pi);
        if (what == "int") return m.replace_x(x.whole()), true;
        if (what == "frac") {
            const decimal fraction = x - x.whole();
            // Subtracting the whole part cancels leading digits: 0.25 out of 500.25 has lost three
            // of them, and the flag records it.
            m.lost_digits |= std::fabs(fraction.value()) < 1e-2L * std::fabs(v);
            return m.replace_x(fraction), true;
        }
        if (what == "abs") return m.replace_x(x < 0 ? -x : x), true;
        if (what == "x^2") return m.replace_x(x * x), true;
        // Mode F rounds behind the point. The others keep one digit more than displayed ones after
        // the first: with 2 digits, 1234.567 becomes 1230.
        if (what == "rnd")
            return m.replace_x(m.display_mode == 'F' ? x.rounded(m.display_digits)
                                                     : x.significant(m.display_digits + 1)),
                   true;
        // This conversion has an offset, so it cannot come from the table of factors below, where
        // its place is 0. 212 becomes 100 one way and back the other.
        if (what == "unit" && step.operand == 6)
            return m.replace_x(decimal::of(step.op == '*' ? (v - 32) / 1.8L : v * 1.8L + 32)), true;
        if (what == "unit") {
            constexpr long double SI[] = {1055.05585262L, .45359237L, 4.4482216152605L, 0,
                                          .0254L * 1000,  .3048L,     3.785411784L};
            const long double one = SI[step.operand - 3];
            return m.replace_x(decimal::of(step.op == '*' ? v * one : v / one)), true;
        }
        if (what == "->oct" || what == "oct->") return octal(), true;
        // The inverse functions end in the same letters, so the limits on large arguments apply to
        // them as well.
        const bool trig = what.ends_with("sin") || what.ends_with("cos") || what.ends_with("tan");
        if (trig && m.name == "65") m.registers[9] = {};
        m.lost_digits |= trig && std::fabs(v) > 1e3L;
        if (trig && std::fabs(v) > 1e6L)
            return m.fail(event_kind::unsupported, "an angle without precise digits"), true;
        // NaN stands for an undefined result through all the branches below and becomes an error
        // event at the end.
        long double result = NAN;
        if (what == "1/x")
            result = v == 0 ? NAN : 1 / v;
        else if (what == "sqrt")
            result = std::sqrt(v);
        else if (what == "ln")
            result = v > 0 ? std::log(v) : NAN;
        else if (what == "log")
            result = v > 0 ? std::log10(v) : NAN;
        else if (what == "e^x")
            result = std::exp(v);
        else if (what == "10^x")
            result = std::pow(10.0L, v);
        else if (what == "sin")
            result = std::sin(v / circle);
        else if (what == "cos")
            result = std::cos(v / circle);
        else if (what == "tan")
            result = std::tan(v / circle);
        else if (what == "asin")
            result = std::asin(v) * circle;
        else if (what == "acos")
            result = std::acos(v) * circle;
        else if (what == "atan")
            result = std::atan(v) * circle;
        else if (what == "->deg")
            result = v * 180 / pi;
        else if (what == "->rad")
            result = v * pi / 180;
        else if (what == "n!" && v > 69)
            return m.fail(event_kind::unsupported, "overflow"), true;
        else if (what == "n!") {
            // The key "x!" computes the gamma function.
            const bool whole = x == x.whole(),
                       gamma = m.name == "34c" || m.name == "11c" || m.name.starts_with("15c");
            m.factorial_of_fraction |= gamma && !whole;
            // The gamma function of v + 1 is the factorial, so 5 gives 120. Negative whole numbers
            // are its poles and stay undefined, while fractions count only on the models with the
            // gamma function.
            result = (whole && v >= 0) || (gamma && !whole) ? std::tgamma(v + 1) : NAN;
        }
        // The HP-65 reads and writes angles in its angle mode.
        else if (what == "->h")
            result = seconds(x) / 3600 * sexagesimal();
        else if (what == "->hms") {
            // Turned into seconds first, so 1.5 becomes 5400 and then 1.30. A rest close to a full
            // minute is flagged, because a tiny difference there changes the digits of the
            // minutes.
            const long double time = v / sexagesimal() * 3600;
            const long double rest = std::fmod(std::fabs(time), 60);
            const bool far = std::fabs(time) >= 100 * 3600;
            m.lost_digits |=
                rest > 59.999L || (sexagesimal() != 1 && (rest < 0.1L || rest > 59.9L || far));
            return m.replace_x(from_seconds(time)), true;
        } else
            return false;
        if (std::isnan(result) && what == "n!")
            return m.fail(event_kind::error, "no such factorial"), true;
        if (std::isnan(result)) return m.fail(event_kind::error, what + " of " + x.text()), true;
        return m.replace_x(decimal::of(result)), true;
    }

    // The number of angle units in a degree, pi / 180 in radian mode on the 65 and 1 otherwise.
    // Reading a time multiplies by it, writing one divides.
    long double sexagesimal() const { return m.name == "65" && m.angle == 1 ? pi / 180 : 1; }

    void octal() {
        // Digits are taken off in base to and put together again in base from. For ->oct, 15
        // splits into 7 and 1 by eights and is written as 17; oct-> splits 17 by tens and weighs
        // the digits by eights to get 15.
        const int from = what == "oct->" ? 8 : 10, to = 18 - from;
        if (m.x != m.x.whole()) return m.fail(event_kind::error, "not a whole number");
        if (std::fabs(m.x.value()) >= 1e10L)
            return m.fail(event_kind::unsupported, "more than ten digits");
        long long rest = std::llabs(std::llround(m.x.value()));
        long long result = 0, place = 1;
        for (; rest > 0; rest /= to, place *= from) result += rest % to * place;
        m.replace_x(m.x < 0 ? -decimal::made(result, 0) : decimal::made(result, 0));
    }
};

void machine::execute(const machine_step& step) {
    const std::string& what = step.what;
    if (what == "digit") {
        // A digit makes the next financial key store a value instead of computing one.
        financial_last = false;
        entry_key(std::to_string(step.operand));
        return;
    }
    if (what == "-entry") {  // the HP-41 has signs in its numbers
        // The sign comes first here, so the number is opened with a zero in x until its digits
        // arrive.
        if (entry.empty()) {
            push(0);
            entry = "-";
        } else {
            entry_key("chs");
        }
        return;
    }
    if (what == "chs" && name == "41cx") end_entry();  // its numbers have signs of their own
    // CHS comes back false without an open number and then goes on as a function.
    if ((what == "." || what == "eex" || what == "chs") && entry_key(what)) return;
    // On these models the number stays open across a stop, so that key() can replace it or run()
    // let the program continue it.
    const bool stops = what == "r/s" && (name == "65" || name == "25" || name == "25c");
    if (!stops) end_entry();
    const bool financial = what.starts_with("fin") || what == "12*" || what == "12/";
    static const std::array statistical = {"sum+", "sum-", "mean",   "sdev",   "lr",     "yhat",
                                           "xhat", "corr", "yhat,r", "xhat,r", "rclsum", "clsum"};
    // Has to come before the mark is cleared, since finance() reads it to choose between storing
    // and computing.
    if (financial) return finance(step);
    financial_last = false;
    static const std::array flows = {"cf0", "cfj", "nj", "npv", "irr"};
    if (std::find(flows.begin(), flows.end(), what) != flows.end()) return cash_flows(what);
    if (std::find(statistical.begin(), statistical.end(), what) != statistical.end())
        return statistics(step);
    if (!step_functions{*this, step, what}.run()) fail(event_kind::unsupported, what);
}
