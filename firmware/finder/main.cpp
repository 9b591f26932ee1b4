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

int fail(const std::string& why) {
    dprintf(terminal, "%s\n", why.c_str());
    return 1;
}

// A Voyager's display has to be readable before its keys can be told apart.
bool find_display(definition& calculator, const std::string& path, std::string& error) {
    const auto bench = Bench::open(path, error);
    if (!bench || !bench->has_voyager_display()) return error.empty();
    const auto map = find_display_map(*bench, error);
    if (!map) return false;
    for (size_t cell = 0; cell < map->bit.size(); ++cell)
        for (size_t segment = 0; segment < map->bit[cell].size(); ++segment)
            if (const int bit = map->bit[cell][segment]; bit >= 0)
                calculator.set_segment(static_cast<int>(cell), static_cast<char>('a' + segment),
                                       9 + bit / 56, bit % 56);
    return calculator.write(path);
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
    if (!error.empty() || !find_display(calculator, path, error)) return fail(error);
    const auto bench = Bench::open(path, error);
    if (!bench) return fail(error);
    const Keyboard* keyboard = keyboard_of(calculator.model());
    if (!keyboard)
        return fail("The keys of the model " + calculator.model() + " have no names yet.");

    std::map<std::string, int> before;
    for (const KeyboardKey& key : keys_of(*keyboard))
        if (const auto code = calculator.key_code(key.code)) before[std::string(key.name)] = *code;
    auto after = before;
    const auto found = find_keys(*bench, before);
    for (const auto& [name, code] : found) {
        // Two keys never share a code: the other one takes what is free now.
        for (auto& [other, its] : after)
            if (its == code) its = after[name];
        after[name] = code;
    }
    if (found.empty())
        return fail(
            "No keys write numbers, so they cannot be found. Start the calculator: if its display "
            "stays\n"
            "dark, the dump is not complete, or arch_variant is another one.");
    std::string missing;
    for (const KeyboardKey& key : keys_of(*keyboard)) {
        const std::string name(key.name);
        if (!after.count(name)) continue;
        calculator.set_key_code(key.code, after[name]);
        if (!found.count(name) && name != "ON") missing += "  " + name;
    }
    if (bench->position != bench->run_position)
        calculator.turn_switch(calculator.model().starts_with("9") ? 2 : 1);
    if (!calculator.write(path)) return fail("cannot write " + path);
    dprintf(terminal, "Found %zu of %zu keys.\n", found.size(), after.size());
    if (!missing.empty())
        dprintf(terminal, "These may have each other's codes:%s\n", missing.c_str());
    return 0;
}
