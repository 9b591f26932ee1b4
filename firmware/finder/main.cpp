// Finds out which key of a calculator has which code, and writes that into its definition. Its own
// ROM tells: every code is pressed, and the answer shows which key it was.
#include <unistd.h>

#include <cstdio>

#include "base/keyboards.h"
#include "definition.h"
#include "display_map.h"
#include "engine/calcdef.h"
#include "key_search.h"

namespace {

const int terminal = dup(STDOUT_FILENO);

const std::string look_at_the_dump =
    "The dump may be another calculator's.\nStart the calculator: if its display stays dark, the "
    "dump is not complete.";

int fail(const std::string& why) {
    dprintf(terminal, "%s\n", why.c_str());
    return 1;
}

// The flag that tells keys to write programs belongs to the slide switch with PRGM and RUN.
void write_program_switch(definition& calculator, const Bench::Flag& flag) {
    for (int number = 0; number < 4; ++number) {
        int position = 0;
        for (const std::string& name : calculator.positions(number)) {
            const bool run = name == "RUN";
            // What had the flag before, such as the HP-55's TIMER, gets the one that is free now.
            if (name.ends_with("PRGM"))
                calculator.exchange_flags(calculator.flag_of(number, position), flag.name);
            if (run || name.ends_with("PRGM"))
                calculator.set_switch(number, position, flag.name, flag.value == run);
            ++position;
        }
    }
}

void write_display(definition& calculator, const DisplayMap& map) {
    for (size_t cell = 0; cell < map.bit.size(); ++cell)
        for (size_t segment = 0; segment < map.bit[cell].size(); ++segment) {
            const int bit = map.bit[cell][segment];
            calculator.set_segment(static_cast<int>(cell), static_cast<char>('a' + segment),
                                   bit < 0 ? -1 : 9 + bit / 56, bit < 0 ? -1 : bit % 56);
        }
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2)
        return fail(
            "Usage: find-keys DEFINITION\nDEFINITION is a calculator's .qcf with its microcode. It "
            "is changed.");
    const std::string path = arguments[1];
    std::string error;
    // Machines complain of keys that they do not have, in both streams.
    if (!std::freopen("/dev/null", "w", stdout) || !std::freopen("/dev/null", "w", stderr))
        return 1;
    definition calculator = definition::read(path, error);
    if (!error.empty()) return fail(error);
    auto bench = Bench::open(path, error);
    if (!bench) return fail(error);
    const Keyboard* keyboard = keyboard_of(calculator.model());
    if (!keyboard)
        return fail("The keys of the model " + calculator.model() + " have no names yet.");

    // A Voyager's display has to be readable before its keys can be told apart.
    std::optional<DisplayMap> display;
    if (bench->has_voyager_display()) {
        display = find_display_map(*bench, error);
        if (!display) return fail(error + ' ' + look_at_the_dump);
        write_display(calculator, *display);
        const auto first = bench->before;
        if (!calculator.write(path) || !(bench = Bench::open(path, error)))
            return fail("cannot write " + path);
        bench->before = first;
    }

    std::map<std::string, int> before;
    for (const KeyboardKey& key : keys_of(*keyboard)) {
        const int free = static_cast<int>(before.size());  // for a template without keys
        before[std::string(key.name)] = calculator.key_code(key.code).value_or(free);
    }
    auto after = before;
    // Nobody knows which models switch their ROM banks how: the one that calculates is right.
    const int variant = calculator.arch_variant();
    auto found = find_keys(*bench, before);
    if (calculator.arch() == arch_woodstock)
        for (const int banks : {0x02, 0x20, 0x22}) {
            if (!found.empty()) break;
            calculator.set_arch_variant(variant | banks);
            if (!calculator.write(path) || !(bench = Bench::open(path, error))) return fail(error);
            found = find_keys(*bench, before);
        }
    if (display) {
        find_annunciators(*bench, found, *display);
        write_display(calculator, *display);
    }
    for (const auto& [name, code] : found) {
        // Two keys never share a code: the other one takes what is free now.
        for (auto& [other, its] : after)
            if (its == code) its = after[name];
        after[name] = code;
    }
    if (found.empty()) {
        if (calculator.arch_variant() != variant) {
            calculator.set_arch_variant(variant);
            calculator.write(path);
        }
        return fail("No keys write numbers, so they cannot be found. " + look_at_the_dump);
    }
    std::string missing;
    for (const KeyboardKey& key : keys_of(*keyboard)) {
        const std::string name(key.name);
        calculator.set_key_code(key.code, after[name], name);
        if (!found.count(name) && name != "ON") missing += "  " + name;
    }
    if (const auto flag = find_program_flag(*bench, found["2"]))
        write_program_switch(calculator, *flag);
    if (!calculator.write(path)) return fail("cannot write " + path);
    dprintf(terminal, "Found %zu of %zu keys.\n", found.size(), after.size());
    if (!missing.empty())
        dprintf(terminal, "These may have each other's codes:%s\n", missing.c_str());
    return 0;
}
