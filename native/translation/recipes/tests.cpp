/*
 * Makes comparisons and flag tests out of what the target has. test_writer looks for the test
 * itself or its opposite, then for rewritings that need no register, and last for one that keeps Y
 * in a free register. Each way out of a rewritten test undoes its changes to the stack, so callers
 * can rely on X and Y whether it holds or not. The flag functions use registers as flags or clear
 * a real flag after its test.
 */
#include "translation/recipes/tests.h"

#include "translation/names.h"

namespace {

// Writes tests that go on when they hold and jump when not, with the stack as it was on both ways.
class test_writer {
public:
    explicit test_writer(const substitute_site& where)
        : site(where), free(where.free), written(where.target) {}

    // False means that there is no way. The first alternatives check what they need before they
    // write, so that the next one starts clean; with_zero may fail halfway, which is why it comes
    // last and callers drop the sequence.
    bool ask(const std::string& test, int otherwise) {
        if (direct(test)) {
            written.jump_unless(test, otherwise);
            return true;
        }
        const std::string zero = test.substr(0, test.size() - 2) + "Y?";  // "X>Y?" for "X>0?"
        if (test.ends_with("Y?")) return exchanged(test, otherwise) || equality(test, otherwise);
        return negated(swapped_test(zero), otherwise) || with_zero(zero, otherwise);
    }

    command_sequence& sequence() { return written; }

private:
    // The opposite will do as well, as only the two ways out change places.
    bool direct(const std::string& test) const {
        return find_test(site.target, test) || find_test(site.target, opposite_test(test));
    }

    // The same commands before a test and behind it, whatever it says.
    bool between(std::string_view before, const std::string& test, std::string_view after,
                 int otherwise) {
        // `after` is written twice because the jump would otherwise leave with the stack still
        // changed.
        const int no = written.new_place(), yes = written.new_place();
        written.add(before);
        if (!ask(test, no)) return false;
        written.add(after).jump(yes).mark(no).add(after).jump(otherwise).mark(yes);
        return true;
    }

    bool exchanged(const std::string& test, int otherwise) {
        return direct(swapped_test(test)) && between("X<>Y", swapped_test(test), "X<>Y", otherwise);
    }

    // "-X<0?" for "X>0?".
    bool negated(const std::string& swapped, int otherwise) {
        const std::string test = swapped.substr(0, swapped.size() - 2) + "0?";
        // For X = 5, "X>0?" becomes -5<0, which holds; the second CHS brings back 5.
        return direct(test) && between("CHS", test, "CHS", otherwise);
    }

    // Equal is neither above nor below.
    bool equality(const std::string& test, int otherwise) {
        if ((test != "X=Y?" && test != "X!=Y?") || !direct("X<=Y?")) return false;
        const int differs = written.new_place(), above = written.new_place(),
                  end = written.new_place();
        const bool equal = test == "X=Y?";
        // X<=Y is asked in both orders, and only equal values pass twice. With 3 and 5, 3<=5 holds
        // and 5<=3 fails, which leads to differs. That way still has to exchange them back, while
        // above is reached before any exchange.
        written.jump_unless("X<=Y?", above).add("X<>Y").jump_unless("X<=Y?", differs).add("X<>Y");
        written.jump(equal ? end : otherwise).mark(differs).add("X<>Y").mark(above);
        if (equal) written.jump(otherwise);
        written.mark(end);
        return true;
    }

    // Y waits in a register while there is a zero to compare with.
    bool with_zero(const std::string& test, int otherwise) {
        const int y = free.take();
        if (y < 0) return false;
        const int no = written.new_place(), yes = written.new_place();
        const auto restore = [&] { written.add("CLX").add("RCL", y).add("X<>Y"); };
        written.add("X<>Y").add("STO", y).add("CLX");
        // X now holds 0 and Y the value, so the sides are swapped: "X>0?" asks 0<value as "X<Y?".
        // This may in turn be rewritten by exchanged or equality.
        if (!ask(swapped_test(test), no)) return false;
        restore();
        written.jump(yes).mark(no);
        restore();
        written.jump(otherwise).mark(yes);
        return true;
    }

    const substitute_site& site;
    free_registers free;
    command_sequence written;
};

}  // namespace

substitute plan_test(const substitute_site& site, std::string_view test) {
    test_writer writer(site);
    // A name without an opposite is no comparison, and gets no plan.
    if (opposite_test(test).empty() || !writer.ask(std::string(test), command_sequence::exit))
        return {};
    return finished(writer.sequence());
}

substitute plan_flag_test(const substitute_site& site, int flag_register, bool clears) {
    substitute_site inner = site;
    const int x = inner.free.take();
    // The writer gets the site without x, so that with_zero can't take the register that holds X.
    test_writer writer(inner);
    command_sequence& made = writer.sequence();
    const int clear = made.new_place(), end = made.new_place();
    made.add("STO", x).add("CLX").add("RCL", flag_register);
    if (!writer.ask("X!=0?", clear)) return {};
    // Only the way of a set flag needs this; on the other the register is zero already.
    if (clears) made.add("CLX").add("STO", flag_register);
    made.add("CLX").add("RCL", x).jump(end);
    made.mark(clear).add("CLX").add("RCL", x).jump(command_sequence::exit).mark(end);
    return finished(made);
}

substitute store_flag(const substitute_site& site, int flag_register, bool set) {
    free_registers free = site.free;
    const int x = free.take();
    command_sequence made(site.target);
    made.add("STO", x).add("CLX");
    if (set) made.add("1");
    made.add("STO", flag_register).add("CLX").add("RCL", x);
    return finished(made);
}

substitute plan_clearing_test(const substitute_site& site, int flag) {
    command_sequence made(site.target);
    const std::string digit = std::to_string(flag);
    // The flag is cleared only where the test held. CF must come second, or the test would always
    // find it clear.
    made.jump_unless("F" + digit + "?", command_sequence::exit).add("CF" + digit);
    return finished(made);
}
