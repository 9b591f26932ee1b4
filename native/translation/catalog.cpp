/*
 * Builds the table of what a model can do, from a command's name to the keycode steps that enter
 * it. Most models take their rows straight from the mnemonic catalog, with the names made by
 * make_name. The HP-65 and HP-55 need more, because many of their functions take several steps,
 * and these are put together here from prefix and key. The HP-41 brings a list of its own. A
 * finished table is indexed by name and kept for the rest of the run, so later requests for the
 * model get the same object.
 */
#include "translation/catalog.h"

#include <array>
#include <map>

#include "base/words.h"
#include "listing/catalog.h"
#include "translation/hp41/catalog.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

struct operator_key {
    char name;
    const char* keycode;
};
// Used for storage arithmetic on both the HP-65 and the HP-55: STO+3 is "33 61 03", three steps.
constexpr operator_key OPERATORS[] = {{'+', "61"}, {'-', "51"}, {'*', "71"}, {'/', "81"}};

// Steps of one keycode each.
std::vector<qd_program_step> keyed(std::string_view keycodes) {
    std::vector<qd_program_step> steps;
    for (const std::string_view code : words(keycodes)) {
        steps.emplace_back();
        steps.back().codes.emplace_back(code);
    }
    return steps;
}

// Collects commands in the order they are added and lets names repeat. The order matters, because
// the finished catalog finds the first of equal names.
class builder {
public:
    void add(std::string name, std::vector<qd_program_step> steps) {
        commands.push_back({std::move(name), std::move(steps)});
    }
    void add(std::string name, const std::string& keycodes) {
        add(std::move(name), keyed(keycodes));
    }
    // The pointer holds only until the next add, which may move the vector's contents.
    const catalog_command* find(std::string_view name) const {
        for (const catalog_command& command : commands)
            if (command.name == name) return &command;
        return nullptr;
    }
    std::vector<catalog_command> commands;
};

// Digit keys have two-figure codes with a leading zero: 7 is "07".
std::string digit_key(int digit) { return "0" + std::to_string(digit); }

void add_rows(builder& made, std::string_view model) {
    for (const qd_program_step& row : qd_progmem_mnemonic_catalog(model)) {
        qd_program_step step;
        step.codes = row.codes;
        step.user = row.user;
        // Rows that make_name has no name for are left out.
        if (const auto name = make_name(model, row.text)) made.add(*name, {step});
    }
}

// Two keys of the HP-65's functions that its memory does not merge into one step.
struct key_pair {
    const char *name, *keys;
};
// Each code becomes a step, so SIN is two steps wide here. The tests carry SKIP2 in their names
// because on this model they pass over two steps, room for a two-step branch such as "22 01".
constexpr key_pair HP65_FUNCTIONS[] = {
    {"OCTALTODECIMAL", "32 00"},
    {"DECIMALTOOCTAL", "31 00"},
    {"R->P", "31 01"},
    {"R<-P", "32 01"},
    {"H.MS+", "31 02"},
    {"H.MS-", "32 02"},
    {"H->H.MS", "31 03"},
    {"H<-H.MS", "32 03"},
    {"SIN", "31 04"},
    {"SIN^-1", "32 04"},
    {"COS", "31 05"},
    {"COS^-1", "32 05"},
    {"TAN", "31 06"},
    {"TAN^-1", "32 06"},
    {"LN", "31 07"},
    {"E^X", "32 07"},
    {"LOG", "31 08"},
    {"10^X", "32 08"},
    {"SQRT", "31 09"},
    {"X^2", "32 09"},
    {"INT", "31 83"},
    {"FRAC", "32 83"},
    {"CLSTK", "31 42"},
    {"CLREG", "31 43"},
    {"SF1", "31 51"},
    {"CF1", "32 51"},
    {"SF2", "31 71"},
    {"CF2", "32 71"},
    {"PI", "35 02"},
    {"FACT", "35 03"},
    {"INV", "35 04"},
    {"Y^X", "35 05"},
    {"ABS", "35 06"},
    {"DEG", "35 41"},
    {"RAD", "35 42"},
    {"GRD", "35 43"},
    {"FS?1:SKIP2", "31 61"},
    {"FC?1:SKIP2", "32 61"},
    {"FS?2:SKIP2", "31 81"},
    {"FC?2:SKIP2", "32 81"},
    {"DSZ:SKIP2", "35 83"},
};

void add_hp65(builder& made) {
    for (const qd_program_step& row : qd_progmem_mnemonic_catalog("65")) {
        const std::string codes = join(row.codes);
        // A prefix alone does nothing. Its combinations are added below with their full key
        // sequences.
        if (has_word("21 22 23 31 32 33 34 35", codes)) continue;  // keys that begin a function
        auto name = make_name("65", row.text);
        if (!name) continue;
        // The size is that of the joined text, so 2 means a single keycode.
        if (codes.size() == 2 && *name >= "A" && *name <= "E" && name->size() == 1)
            name = "GSB" + *name;  // a label's key calls it
        if (codes == "71") name = "*";
        // Gives comparisons from the rows the same suffix as the flag tests in the table above.
        if (name->ends_with('?')) *name += ":SKIP2";
        qd_program_step step;
        step.codes = row.codes;
        made.add(*name, {step});
    }
    for (const key_pair& function : HP65_FUNCTIONS) made.add(function.name, function.keys);
    // Labels 0 to 9 are digits, and 10 to 14 are A to E with the codes 11 to 15. For 12 the name
    // is C and the key "13", so LBLC is "23 13".
    for (int label = 0; label < 15; label++) {
        const bool digit = label < 10;
        const std::string name(1, static_cast<char>(digit ? '0' + label : 'A' + label - 10));
        const std::string key = digit ? digit_key(label) : std::to_string(label + 1);
        made.add("LBL" + name, "23 " + key);
        made.add("GTO" + name, "22 " + key);
        if (!digit) continue;
        made.add("SCI" + name, "21 " + key);
        made.add("FIX" + name, "21 83 " + key);
    }
    // Register 9 is not merged with its store or recall key, so each takes two steps.
    made.add("STO9", "33 09");
    made.add("RCL9", "34 09");
    // Starts at 1, as this model has no register 0.
    for (int index = 1; index < 10; index++)
        for (const operator_key& key : OPERATORS)
            made.add(std::string("STO") + key.name + std::to_string(index),
                     std::string("33 ") + key.keycode + " " + digit_key(index));
}

// Every key is a step of its own. Its comparisons only ever guard the branch behind them: 31 -07 is
// "X<=Y?" and "GTO@7".
void add_hp55(builder& made) {
    for (const qd_program_step& row : qd_progmem_mnemonic_catalog("55")) {
        const std::string& key = row.codes.front();
        if (key == "31" || key == "32") continue;
        for (const char* shift : {"31", "32"}) {
            const std::string label = qd_progmem_hp55_shift_label(key, shift);
            // Shifted GTO labels are left out since there the shift is a comparison and the key
            // its branch. SCI needs a digit behind it and is added with one below.
            if (label.empty() || label.find("GTO ") != label.npos || label == "f SCI") continue;
            if (const auto name = make_name("55", label))
                made.add(*name, std::string(shift) + " " + key);
        }
        // These keys are incomplete without a digit and are added in the loop below as FIX, STO
        // and RCL.
        if (has_word("24 33 34", key)) continue;
        if (const auto name = make_name("55", row.text)) made.add(*name, key);
    }
    made.add("X<=Y?", "31");
    made.add("X=Y?", "32");
    for (int i = 0; i < 10; i++) {
        const std::string digit = std::to_string(i), key = digit_key(i);
        made.add("STO" + digit, "33 " + key);
        // The code 83 is the decimal point, which reaches the second set of registers: STO.3 is
        // "33 83 03".
        made.add("STO." + digit, "33 83 " + key);
        made.add("RCL" + digit, "34 " + key);
        made.add("RCL." + digit, "34 83 " + key);
        made.add("FIX" + digit, "24 " + key);
        made.add("SCI" + digit, "31 24 " + key);
        for (const operator_key& op : OPERATORS)
            made.add(std::string("STO") + op.name + digit,
                     std::string("33 ") + op.keycode + " " + key);
    }
}

// Choose the format and the digits at once, as all others do.
void add_display_pairs(builder& made) {
    for (const char* mode : {"FIX", "SCI", "ENG"})
        for (int digits = 0; digits < 10; digits++) {
            // Looked up anew for each pair because add may move the commands. Both steps are
            // copied before add runs. FIX and DSP2 together make FIX2, two steps wide; a pair with
            // a missing half is left out.
            const catalog_command* first = made.find(mode);
            const catalog_command* second = made.find("DSP" + std::to_string(digits));
            if (first && second)
                made.add(mode + std::to_string(digits), {first->steps[0], second->steps[0]});
        }
}

command_catalog build_catalog(std::string_view model) {
    // The HP-41 is matched by how its name begins, and a name that ends in "printer" asks for the
    // printer's commands too.
    if (model.starts_with("41")) return command_catalog(hp41_commands(model.ends_with("printer")));
    builder made;
    if (model == "65")
        add_hp65(made);
    else if (model == "55")
        add_hp55(made);
    else
        add_rows(made, model);
    if (is_hp6797(model)) add_display_pairs(made);
    return command_catalog(std::move(made.commands));
}

}  // namespace

command_catalog::command_catalog(std::vector<catalog_command> commands) : all(std::move(commands)) {
    // The keys and pointers refer to elements of all, so that vector must not change from here on.
    // Moving the catalog keeps them valid, but a copy would still point into its source. emplace
    // ignores a name that is already there, which lets the first one win.
    for (const catalog_command& command : all) by_name.emplace(command.name, &command);
}

const catalog_command* command_catalog::find(std::string_view name) const {
    const auto found = by_name.find(name);
    return found == by_name.end() ? nullptr : found->second;
}

const command_catalog& catalog_of(std::string_view model) {
    // Nodes of a std::map stay where they are, so references handed out earlier survive the adding
    // of further models. The transparent comparison finds a string_view without building a string.
    static std::map<std::string, command_catalog, std::less<>> built;
    auto found = built.find(model);
    if (found == built.end())
        found = built.try_emplace(std::string(model), build_catalog(model)).first;
    return found->second;
}
