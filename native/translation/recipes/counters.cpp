/*
 * Builds command sequences that count a register up or down and then go on or skip. The count is
 * tested, and the stack is put back on both ways: going on runs off the end, while skipping jumps
 * to command_sequence::exit. The counters that save values in free registers take their tests from
 * plan_test and hand it only the registers that remain, so that a test can't overwrite a saved
 * value. When such a test can't be made, the whole plan comes back empty.
 */
#include "translation/recipes/counters.h"

#include <string>

#include "translation/recipes/tests.h"

namespace {

// Digits of a number, each a step.
std::string keys(int number) {
    std::string text;
    for (const char digit : std::to_string(number)) text += std::string(" ") + digit;
    return text;
}

}  // namespace

substitute plan_counter(const substitute_site& site, const counter_rule& rule) {
    using namespace register_access;
    substitute_site inner = site;
    const uint32_t counts = rule.up ? store_plus : store_minus;
    // Counting in place needs both the recall and the counting store on this register. Otherwise
    // the counter is copied to a free register, counted there and stored back.
    const bool directly = !rule.selected && can_address(site.target, counts | recall, rule.counter);
    const int work = directly ? rule.counter : inner.free.take(store | recall | counts);
    // A plain counter works in X alone, as the recall after CLX overwrites X and lifts nothing. A
    // comparison needs Y as well, so Y is saved, too.
    const bool plain = rule.whole && rule.end < 0;
    const int x = inner.free.take(), y = plain ? -1 : inner.free.take();
    command_sequence made(site.target);
    const int skips = made.new_place(), end = made.new_place();

    // Asks, and leads to `no` when the test fails.
    bool possible = true;
    // When a test can't be made, writing goes on with a useless sequence; possible remembers it,
    // and the plan is dropped at the end.
    const auto ask = [&](std::string_view test, int no) {
        const substitute tested = plan_test(inner, test);
        if (tested) made.add(*tested, no);
        possible &= tested.has_value();
    };

    made.add("STO", x);
    if (!plain) made.add("X<>Y").add("STO", y);
    const int leave = made.new_place();
    const bool guarded = rule.classic && !rule.whole;
    // Zero and magnitudes from 1 to below 1E10 are counted. With 0.5 in the counter, 1<=0.5 fails
    // and leads to leave, past the counting; 0 jumps straight to count.
    if (guarded) {
        const int other = made.new_place(), count = made.new_place();
        made.add("CLX").add("RCL", rule.counter);
        ask("X=0?", other);
        const int above = made.new_place();
        made.jump(count).mark(other);
        ask("X<0?", above);
        made.add("CHS").mark(above).add("X<>Y CLX 1");
        ask("X<=Y?", leave);
        made.add("CLX 1 EEX 1 0");
        ask("X>Y?", leave);
        made.mark(count);
    }
    const auto move = [&](const char* operation) {
        if (rule.selected)
            made.add(std::string(operation) + "(I)");
        else
            made.add(operation, rule.counter);
    };
    if (!directly) {
        made.add("CLX");
        move("RCL");
        made.add("STO", work);
    }
    made.add("CLX").add(keys(rule.step)).add(rule.up ? "STO+" : "STO-", work);
    made.add("CLX").add("RCL", work);
    if (!directly) move("STO");
    const auto restore = [&] {
        if (!plain) made.add("X<>Y CLX").add("RCL", y).add("X<>Y");
        made.add("CLX").add("RCL", x);
    };
    if (plain || guarded) {
        ask("X!=0?", skips);
    } else if (rule.end >= 0) {
        // Comparing with end + 1 makes it unnecessary to cut off the fraction. With end 10,
        // counting up goes on at 11>10.01 and skips when 11>11.01 fails; counting down skips when
        // 11<=10.01 fails.
        made.add("X<>Y CLX").add(keys(rule.end + 1));
        ask(rule.up ? "X>Y?" : "X<=Y?", skips);
    } else {
        // It is 1 or more, or -1 or less.
        const int on = made.new_place(), small = made.new_place();
        made.add("X<>Y CLX 1");
        // 0.5 fails both 1<=0.5 and -1>=0.5 and skips; -2 fails the first, passes the second and
        // goes on.
        ask("X<=Y?", small);
        made.jump(on).mark(small).add("CHS");
        ask("X>=Y?", skips);
        made.mark(on);
    }
    made.mark(leave);
    restore();
    made.jump(end).mark(skips);
    restore();
    made.jump(command_sequence::exit).mark(end);
    if (!possible) return {};
    return finished(made);
}

substitute plan_whole_counter(const substitute_site& site, bool up) {
    command_sequence made(site.target);
    const int counted = made.new_place(), on = made.new_place();
    // Whether it skips or not.
    made.add(up ? "ISGI" : "DSEI").jump(counted).mark(counted);
    made.add("X<>I").jump_if("X!=0?", on).add("X<>I").jump(command_sequence::exit);
    return finished(made.mark(on).add("X<>I"));
}

substitute plan_field_counter(const substitute_site& site, int counter, bool up) {
    substitute_site inner = site;
    int stack[4], last_x = -1;
    for (int& kept : stack) kept = inner.free.take();
    last_x = inner.free.take();
    command_sequence made(site.target);
    const int skips = made.new_place(), end = made.new_place(), stepped = made.new_place();
    bool possible = true;
    const auto ask = [&](std::string_view test, int no) {
        const substitute tested = plan_test(inner, test);
        if (tested) made.add(*tested, no);
        possible &= tested.has_value();
    };
    const auto restore = [&] {
        // ABS puts its argument into LAST X. The four recalls, T first, then push its result off
        // the stack.
        made.add("RCL", last_x).add("ABS");
        for (int i = 3; i >= 0; i--) made.add("RCL", stack[i]);
    };
    // LAST X may be negative, and only a function that leaves its argument there brings it back.
    for (const int kept : stack) made.add("STO", kept).add("RDOWN");
    made.add("LASTX").add("STO", last_x);
    // The counter nnnnn.fffcc goes on to fff by cc, or by 1.
    made.add("RCL", counter).add("ABS FRAC 1 EEX 3 * ENTER FRAC 1 EEX 2 * INT");
    // For 5.01002, X is now 2 and Y is 10.02. A step of zero is replaced by 1.
    ask("X=0?", stepped);
    made.add("CLX 1").mark(stepped);
    made.add("RCL", counter).add("X<>Y").add(up ? "+" : "-").add("STO", counter);
    made.add("INT X<>Y INT");
    // X is the end and Y the new count: 5.01002 counted up gives 10>=7 and goes on. Counting down
    // skips as soon as both are equal.
    ask(up ? "X>=Y?" : "X<Y?", skips);
    restore();
    made.jump(end).mark(skips);
    restore();
    made.jump(command_sequence::exit).mark(end);
    return possible ? finished(made) : substitute();
}
