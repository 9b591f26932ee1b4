#include "translation/recipes/arithmetic.h"

#include "base/words.h"
#include "translation/names.h"
#include "translation/recipes/tests.h"

namespace {

using namespace register_access;

// A function of X, written with as little of the stack as possible: X waits in a register, storage
// arithmetic works on another one, and CLX makes room for each value without a push.
class function_writer {
public:
    explicit function_writer(const substitute_site& where)
        : site(where), inner(where), made(where.target) {}

    int take(uint32_t accesses = store | recall) { return inner.free.take(accesses); }
    bool live(int mask) const { return site.live_after & mask; }

    function_writer& add(std::string_view names) {
        made.add(names);
        return *this;
    }
    function_writer& add(std::string_view operation, int index) {
        if (index == selected_register_of_i)
            made.add(std::string(operation) + "(I)");
        else
            made.add(operation, index);
        return *this;
    }
    // In place of X.
    function_writer& put(int index) { return add("CLX").add("RCL", index); }

    // X waits where LAST X can be made of it.
    void begin() {
        x = take();
        add("STO", x);
    }

    // Commands between these push once, which T would not survive.
    void save_t() {
        if (!live(stack_mask::t)) return;
        t = take();
        add("RDOWN RDOWN RDOWN").add("STO", t).add("RDOWN");
    }
    void restore_t() {
        if (live(stack_mask::t)) add("RCL", t).add("RDOWN");
    }

    // The result is in X. LAST X gets what X was, from a function that takes any number.
    substitute finish() {
        if (live(stack_mask::last_x)) {
            const int result = take();
            add("STO", result).put(x).add(harmless()).put(result);
        }
        return possible ? finished(made) : substitute();
    }

    // "STO+" where no register with this arithmetic is left.
    substitute store_by_stack(std::string_view operation, int index) {
        begin();
        save_t();
        const int last = live(stack_mask::last_x) ? take() : -1;
        if (live(stack_mask::last_x)) add("LASTX").add("STO", last).add("RDOWN");
        add("RCL", index).add("X<>Y").add(operation.substr(3)).add("STO", index);
        if (live(stack_mask::last_x)) put(last).add(harmless());
        put(x).restore_t();
        return finished(made);
    }

    void ask(std::string_view test, int otherwise) {
        const substitute asked = plan_test(inner, test);
        if (asked) made.add(*asked, otherwise);
        possible &= asked.has_value();
    }

    function_writer& absolute() {
        if (site.target.has("ABS")) return add("ABS");
        const int done = made.new_place();
        ask("X<0?", done);
        add("CHS").sequence().mark(done);
        return *this;
    }

    command_sequence& sequence() { return made; }
    int x = -1;

private:
    // Puts X into LAST X, whatever it is.
    std::string_view harmless() const {
        for (const char* name : {"FRAC", "ABS", "INT", "H->H.MS"})
            if (site.target.has(name)) return name;
        return "SIN";
    }

    const substitute_site& site;
    substitute_site inner;
    command_sequence made;
    int t = -1;
    bool possible = true;
};

std::string digits(std::string_view number) {
    std::string keys;
    for (const char key : number) keys += key == 'E' ? std::string("EEX ") : std::string{key, ' '};
    return keys;
}

substitute square(function_writer w) {
    w.save_t();
    w.add("ENTER *");
    w.restore_t();
    return finished(w.sequence());
}

substitute magnitude(function_writer w) {
    w.begin();
    w.absolute();
    return w.finish();
}

// Functions that do it together, though the last of them alone says what LAST X is.
substitute in_a_row(function_writer w, std::string_view functions) {
    w.begin();
    w.add(functions);
    return w.finish();
}

// X times a over b.
substitute scaled(function_writer w, std::string_view by, std::string_view over) {
    w.begin();
    const int result = w.take(store | recall | store_times | store_divide);
    w.add("STO", result).add("CLX").add(by).add("STO*", result);
    w.add("CLX").add(over).add("STO/", result).put(result);
    return w.finish();
}

// An HP-55's pair of units: it has one key that multiplies, "in→mm", and one that divides, "in←mm".
struct unit_pair {
    std::string_view units[2], factor;
};
constexpr unit_pair UNITS[] = {
    {{"BTU", "J"}, "1055.055853"}, {{"LBM", "KG"}, ".45359237"}, {{"LBF", "N"}, "4.448221615"},
    {{"IN", "MM"}, "25.4"},        {{"FT", "M"}, ".3048"},       {{"GAL", "L"}, "3.785411784"},
};

substitute converted_units(function_writer w, std::string_view name) {
    const auto is_from_to = [&](std::string_view arrow, const std::string_view(&units)[2]) {
        return name.starts_with(units[0]) && name.ends_with(units[1]) &&
               name.substr(units[0].size(), name.size() - units[0].size() - units[1].size()) ==
                   arrow;
    };
    constexpr std::string_view DEGREES[2] = {"F", "C"};
    const bool to_celsius = is_from_to("->", DEGREES);
    if (to_celsius || is_from_to("<-", DEGREES)) {
        const int result =
            w.take(store | recall | store_times | store_divide | store_plus | store_minus);
        w.begin();
        w.add("STO", result).add("CLX").add(to_celsius ? "3 2" : "1 . 8");
        w.add(to_celsius ? "STO-" : "STO*", result).add("CLX").add(to_celsius ? "1 . 8" : "3 2");
        return w.add(to_celsius ? "STO/" : "STO+", result).put(result).finish();
    }
    for (const unit_pair& pair : UNITS) {
        const bool there = is_from_to("->", pair.units);
        if (!there && !is_from_to("<-", pair.units)) continue;
        const int result = w.take(store | recall | store_times | store_divide);
        w.begin();
        w.add("STO", result).add("CLX").add(digits(pair.factor));
        return w.add(there ? "STO*" : "STO/", result).put(result).finish();
    }
    return {};
}

// A whole number's digits to the base `to`, read as digits to the base `from`. Each one beyond the
// last place is worth less or more by 2, and again in the places below it. The root stops the
// program for what has a fraction.
substitute octal(function_writer w, int from, int to) {
    const std::string base = digits(std::to_string(to));
    const bool more = to < from;
    w.begin();
    const int rest = w.take(store | recall | store_divide),
              place = w.take(store | recall | store_times),
              part = w.take(store | recall | store_times),
              result = w.take(store | recall | (more ? store_plus : store_minus));
    const int again = w.sequence().new_place(), end = w.sequence().new_place();
    w.add("FRAC").absolute().add("CHS SQRT").put(w.x).add("STO", rest).add("STO", result);
    w.add("CLX 2").add("STO", place).sequence().mark(again);
    w.add("CLX").add(base).add("STO/", rest).put(rest).add("INT").add("STO", rest);
    w.add("STO", part).put(place).add("STO*", part).put(part);
    w.add(more ? "STO+" : "STO-", result).add("CLX").add(digits(std::to_string(from)));
    w.add("STO*", place).put(rest);
    w.ask("X!=0?", end);
    w.sequence().jump(again).mark(end);
    return w.put(result).finish();
}

// Adding 10^9 and taking it away leaves a whole number, which can be one too many.
substitute whole_part(function_writer w, bool fraction) {
    w.begin();
    w.save_t();
    const int size = w.take();
    command_sequence& made = w.sequence();
    const int rounds = made.new_place(), more = made.new_place(), sign = made.new_place(),
              positive = made.new_place(), end = made.new_place();
    w.absolute().add("STO", size).add("1 EEX 9");
    w.ask("X<=Y?", rounds);
    w.add("RDOWN").put(w.x).sequence().jump(end).mark(rounds);
    w.add("+ 1 EEX 9 -").add("RCL", size).add("X<>Y");
    w.ask("X<=Y?", more);
    w.add("X<>Y RDOWN").sequence().jump(sign).mark(more);
    w.add("X<>Y RDOWN 1 -").sequence().mark(sign);
    w.add("STO", size).put(w.x);
    w.ask("X<0?", positive);
    w.put(size).add("CHS").sequence().jump(end).mark(positive);
    w.put(size).sequence().mark(end);
    if (fraction) w.add("RCL", w.x).add("X<>Y -");
    w.restore_t();
    return w.finish();
}

// Y stays, so it waits in a register while the stack drops.
substitute percentage(function_writer w, std::string_view name) {
    w.begin();
    const int y = w.take();
    w.add("X<>Y").add("STO", y);
    if (name == "%") w.add("* 1 EEX 2 /");
    if (name == "%T") w.add("/ 1 EEX 2 *");
    if (name == "DELTA%") w.add("-").add("RCL", y).add("/ 1 EEX 2 *");
    w.add("RCL", y).add("X<>Y");
    return w.finish();
}

// A product from n down to 1. The roots stop the program for what has no factorial.
substitute factorial(function_writer w) {
    w.begin();
    const int n = w.take(store | recall | store_minus),
              product = w.take(store | recall | store_times);
    const int again = w.sequence().new_place(), end = w.sequence().new_place();
    w.add("STO", n).add("SQRT").put(n).add("FRAC CHS SQRT CLX 1").add("STO", product);
    w.sequence().mark(again);
    w.put(n);
    w.ask("X!=0?", end);
    w.add("STO*", product).add("CLX 1").add("STO-", n).sequence().jump(again).mark(end);
    w.put(product);
    return w.finish();
}

// As hours. What is added and taken away again rounds their sum to a thousandth of a second; from a
// little more than that come whole minutes instead of 59.99 seconds.
substitute sum_of_hours(function_writer w, bool minus) {
    w.begin();
    w.add("H<-H.MS X<>Y H<-H.MS").add(minus ? "X<>Y -" : "+");
    w.add("3 6 * EEX 4 + LASTX - 3 6 / EEX 7 CHS % + H->H.MS");
    w.add("EEX 2 + LASTX - LASTX - LASTX +");  // whatever its sign
    return w.finish();
}

// Hours, minutes and seconds are added as minutes and seconds, which whole steps make of them
// without rounding.
substitute sexagesimal_sum(function_writer w, bool minus) {
    constexpr uint32_t sums = store | recall | store_plus | store_minus;
    const int minutes = w.take(sums), seconds = w.take(sums);
    w.begin();
    const int y = w.take(), z = w.take(), t = w.take();
    const int rest = w.take(), sixty = w.take(), hundred = w.take();
    for (const int kept : {y, z, t}) w.add("RDOWN").add("STO", kept);
    w.add("CLX").add("STO", minutes).add("STO", seconds);
    w.add("6 0").add("STO", sixty).add("1 0 0").add("STO", hundred);
    for (const int part : {y, w.x}) {
        const char* count = minus && part == w.x ? "STO-" : "STO+";
        w.add("RCL", part).add("INT").add("RCL", sixty).add("*").add(count, minutes);
        w.add("RCL", part).add("FRAC").add("RCL", hundred).add("*").add("STO", rest);
        w.add("INT").add(count, minutes);
        w.add("RCL", rest).add("FRAC").add("RCL", hundred).add("*").add(count, seconds);
    }
    w.add("RCL", minutes).add("RCL", sixty).add("*").add("STO+", seconds);
    w.add("RCL", seconds).add("RCL", sixty).add("/ INT").add("STO", minutes);
    w.add("RCL", sixty).add("*").add("STO-", seconds);
    w.add("RCL", minutes).add("RCL", sixty).add("/ INT").add("STO", y);
    w.add("RCL", sixty).add("*").add("STO-", minutes);
    w.add("RCL", seconds).add("RCL", hundred).add("/").add("RCL", minutes).add("+");
    w.add("RCL", hundred).add("/").add("RCL", y).add("+");
    w.add("STO", y).add("RCL", t).add("RCL", t).add("RCL", z).add("RCL", y);
    return w.finish();
}

}  // namespace

substitute plan_arithmetic(const substitute_site& site, std::string_view name) {
    const function_writer w(site);
    command_sequence plain(site.target);
    if (name == "X^2") return square(w);
    if (name == "H->H.MS:RAD") return in_a_row(w, "D<-R H->H.MS");
    if (name == "H<-H.MS:RAD") return in_a_row(w, "H<-H.MS D->R");
    if (name == "H.MS-" && site.target.has("H.MS+")) return in_a_row(w, "CHS H.MS+");
    if (name == "H.MS+" || name == "H.MS-") {
        const bool minus = name == "H.MS-", converts = site.target.has("H->H.MS");
        return converts ? sum_of_hours(w, minus) : sexagesimal_sum(w, minus);
    }
    if (name == "ABS") return magnitude(w);
    if (name == "INT" || name == "FRAC") return whole_part(w, name == "FRAC");
    if (name == "FACT") return factorial(w);
    if (name == "D->R") return scaled(w, "PI", "1 8 0");
    if (name == "D<-R") return scaled(w, "1 8 0", "PI");
    if (has_word("% %T DELTA%", name)) return percentage(w, name);
    if (name.ends_with("(I)"))
        return plan_storage(site, name.substr(0, name.size() - 3), selected_register_of_i);
    if (name == "OCTALTODECIMAL") return octal(w, 8, 10);
    if (name == "DECIMALTOOCTAL") return octal(w, 10, 8);
    if (name == "RUP") return finished(plain.add("RDOWN RDOWN RDOWN"));
    if (name == "CLSTK") return finished(plain.add("CLX ENTER ENTER ENTER"));
    // The pair ends the number, which the next digits would go on with.
    if (name == "PI") return finished(plain.add(digits("3.141592654")).add("X<>Y X<>Y"));
    return converted_units(w, name);
}

substitute plan_rounding(const substitute_site& site, int places) {
    function_writer w(site);
    const std::string shift = "1 EEX " + std::to_string(places);
    const std::string limit = "1 EEX " + std::to_string(9 - places);
    w.begin();
    w.save_t();
    const int size = w.take(store | recall | store_times | store_plus | store_divide);
    const int small = w.sequence().new_place(), sign = w.sequence().new_place(),
              end = w.sequence().new_place();
    // Above the limit there are no digits to lose.
    w.absolute().add("STO", size).add(limit);
    w.ask("X<=Y?", small);
    w.add("RDOWN").put(w.x).sequence().jump(end).mark(small);
    w.add("CLX").add(shift).add("STO*", size).add("CLX . 5").add("STO+", size);
    w.put(size).add("INT").add("STO", size).add("CLX").add(shift).add("STO/", size);
    w.add("RDOWN").put(w.x);
    w.ask("X<0?", sign);
    w.put(size).add("CHS").sequence().jump(end).mark(sign);
    w.put(size).sequence().mark(end);
    w.restore_t();
    return w.finish();
}

substitute plan_storage(const substitute_site& site, std::string_view operation, int index) {
    function_writer w(site);
    if (operation == "X<>") {
        const int x = w.take(), old = w.take();
        w.add("STO", x).put(index).add("STO", old).put(x).add("STO", index).put(old);
        return finished(w.sequence());
    }
    const uint32_t arithmetic = access_of("STO" + std::string(operation.substr(3)));
    if (operation.size() != 4 || !arithmetic) return {};
    if (operation.starts_with("RCL")) {
        w.begin();
        const int result = w.take(store | recall | arithmetic);
        if (result < 0) {  // but the stack can do it, too
            w.save_t();
            w.add("RCL", index).add(operation.substr(3));
            w.restore_t();
            return w.finish();
        }
        w.add("STO", result).put(index).add("STO" + std::string(operation.substr(3)), result);
        w.put(result);
        return w.finish();
    }
    const int result = w.take(store | recall | arithmetic);
    if (result < 0) return w.store_by_stack(operation, index);
    w.begin();
    w.put(index).add("STO", result).put(w.x).add(operation, result);
    w.put(result).add("STO", index).put(w.x);
    return finished(w.sequence());
}
