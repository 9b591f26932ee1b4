/*
 * Unfolds compact instruction tables into one list of steps for each group of models, and finds
 * and names steps by it. The lists are built together on the first request and never change
 * afterwards, so places and references into them stay good. Lookup goes through a key that levels
 * out differences in writing. What is not found is named by its keys, and on the HP-55 the step
 * before is asked first.
 */
#include "listing/catalog.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "base/keyboards.h"
#include "base/text.h"
#include "base/words.h"
#include "listing/instructions/tables.h"

namespace {
// One side of a run such as "13 00..49".
struct Run {
    std::string text;
    int length = 1;

    // In "13 00..49" the last part is "49", and as many characters before the dots give "00":
    // length 50, text "13 00". Ends that are not digits are counted by their first characters, so
    // "A..E" has 5. Dots at the very start are no run.
    explicit Run(std::string_view written) : text(written) {
        const size_t dots = written.rfind("..");
        if (dots == written.npos || dots == 0) return;
        const auto last = written.substr(dots + 2);
        const auto first = written.substr(dots - last.size(), last.size());
        length = 1 + (all_digits(last) ? *parse_integer(last, 10) - *parse_integer(first, 10)
                                       : last.front() - first.front());
        text.resize(dots);
    }
    // Counts up in the text itself, carrying over nines: "13 09" becomes "13 10", and the width
    // stays. Before the nines there must be a digit to carry into.
    void next() {
        size_t place = text.size() - 1;
        for (; text[place] == '9'; --place) text[place] = '0';
        ++text[place];
    }
};

qd_program_step step_of(std::string_view codes, std::string_view name) {
    qd_program_step step;
    for (const auto code : words(codes)) step.codes.emplace_back(code);
    // A last word "u" is a mark and no keycode. At least one word has to be there, as back() needs
    // it.
    step.user = step.codes.back() == "u";
    if (step.user) step.codes.pop_back();
    step.text = name;
    return step;
}

// How the same step is found, however it is written.
std::string key_of(const qd_program_step& step) {
    // The space before each code keeps "1 23" and "12 3" apart. Zeros before a digit go, also
    // behind a minus sign, but a lone zero stays: "00" gives " 0", "-05" gives " -5", and a user
    // step of "42" and "07" gives "u 42 7".
    std::string key = step.user ? "u" : "";
    for (std::string_view code : step.codes) {
        key += ' ';
        if (code.starts_with('-')) {  // "-05"
            key += '-';
            code.remove_prefix(1);
        }
        while (code.size() > 1 && code[0] == '0' && is_digit(code[1])) code.remove_prefix(1);
        key += upper_case(code);
    }
    return key;
}

struct Catalog {
    std::string_view models;
    std::vector<qd_program_step> steps;
    std::unordered_map<std::string, size_t> places;

    explicit Catalog(const instruction_table& table) : models(table.models) {
        for (const auto row : words(table.steps, ";")) {
            const size_t equals = row.find('=');
            // Both sides count up together, but the length is taken from the codes alone, so the
            // name has to be a run just as long. "13 00..02=x 00..02" makes three steps, from "x
            // 00" to "x 02".
            Run codes(trim(row.substr(0, equals))), name(row.substr(equals + 1));
            for (int left = codes.length; left > 0; --left) {
                steps.push_back(step_of(codes.text, name.text));
                // The last step is not counted up, because a run that ends in nines may have no
                // digit left to carry into.
                if (left == 1) break;
                codes.next();
                name.next();
            }
        }
        // emplace keeps what is there, so of two steps with the same key the earlier one is found.
        for (size_t i = 0; i < steps.size(); ++i) places.emplace(key_of(steps[i]), i);
    }
};

const Catalog* catalog_of(std::string_view model) {
    // Made once and complete before a pointer into it is given out; adding to it later could move
    // the catalogs.
    static const std::vector<Catalog> all = [] {
        std::vector<Catalog> made;
        for (const auto tables : {classic_instructions, woodstock_instructions, spice_instructions,
                                  voyager_instructions})
            for (const auto& table : tables) made.emplace_back(table);
        return made;
    }();
    for (const auto& catalog : all)
        if (has_word(catalog.models, plain_model(model))) return &catalog;
    return nullptr;
}

// For steps that the model cannot hold.
std::string named_by_keys(std::string_view model, const qd_program_step& step) {
    std::vector<std::string> names;
    const Keyboard* keyboard = keyboard_of(model);
    for (const auto& code : step.codes) {
        const auto value = parse_integer(code, 10);
        // A number from 0 to 9 is shown without its zero, "05" as "5". A key of the keyboard with
        // that code replaces the name, and codes that are no numbers stay as written.
        std::string name = value && *value >= 0 && *value <= 9 ? std::to_string(*value) : code;
        if (keyboard && value)
            for (const auto& key : keys_of(*keyboard))
                if (key.code == *value) name = key.name;
        names.push_back(std::move(name));
    }
    return join(names);
}

// An empty name means that the shift does nothing on that key. The keycodes are compared as text,
// so "1" does not find "01".
struct Shift {
    const char *keycode, *f, *g;
};
constexpr Shift shifts[] = {
    {"00", "R←P", "R→P"},     {"01", "H←H.MS", "H→H.MS"}, {"02", "D←R", "D→R"},
    {"03", "Btu←J", "Btu→J"}, {"04", "lbm←kg", "lbm→kg"}, {"05", "lbf←N", "lbf→N"},
    {"06", "°F←°C", "°F→°C"}, {"07", "in←mm", "in→mm"},   {"08", "ft←m", "ft→m"},
    {"09", "gal←l", "gal→l"}, {"11", "Σ−", ""},           {"12", "sin", "sin⁻¹"},
    {"13", "cos", "cos⁻¹"},   {"14", "tan", "tan⁻¹"},     {"21", "L.R.", ""},
    {"22", "ln", "eˣ"},       {"23", "log", "10ˣ"},       {"24", "SCI", ""},
    {"33", "x̄", "s"},         {"34", "LAST x", ""},       {"41", "H.MS +", "H.MS −"},
    {"42", "√x", "x²"},       {"43", "n!", ""},           {"44", "CLR", "CL .R"},
    {"51", "DEG", ""},        {"61", "RAD", ""},          {"71", "GRD", ""},
    {"83", "π", ""},
};
}  // namespace

std::string_view plain_model(std::string_view model) {
    if (model == "15c-ce") return "15c";
    if (model == "12c-improved") return "12c";
    if (model == "16c-plus") return "16c";
    return model;
}

const std::vector<qd_program_step>& qd_progmem_mnemonic_catalog(std::string_view model) {
    // A reference is returned, so the empty list has to outlive the call.
    static const std::vector<qd_program_step> none;
    const Catalog* catalog = catalog_of(model);
    return catalog ? catalog->steps : none;
}

std::optional<size_t> qd_progmem_mnemonic_catalog_find(std::string_view model,
                                                       const qd_program_step& step) {
    const Catalog* catalog = catalog_of(model);
    if (!catalog) return std::nullopt;
    const auto place = catalog->places.find(key_of(step));
    if (place == catalog->places.end()) return std::nullopt;
    return place->second;
}

std::string qd_progmem_mnemonic_label(std::string_view model, const qd_program_step& step) {
    const auto place = qd_progmem_mnemonic_catalog_find(model, step);
    // The place fits this list because both calls choose the catalog by the same model.
    return place ? qd_progmem_mnemonic_catalog(model)[*place].text : named_by_keys(model, step);
}

std::string step_name(const qd_program& program, size_t place) {
    const auto& step = program.steps[place];
    // The label is empty when the step before was no shift and this is no jump; then the name
    // comes from the catalog as for other models.
    if (program.model == "55" && place > 0 && !step.codes.empty())
        if (auto label =
                qd_progmem_hp55_shift_label(step.codes[0], join(program.steps[place - 1].codes));
            !label.empty())
            return label;
    // The codes of an HP-41 are bytes, which no key stands for.
    const bool keyed = !step.codes.empty() && !program.model.starts_with("41");
    return keyed ? qd_progmem_mnemonic_label(program.model, step) : step.text;
}

qd_program_step known_step(std::string_view model, const qd_program_step& step) {
    qd_program_step known = step;
    // A step that is not in the catalog keeps its own codes, but its text is still replaced, by
    // the names of its keys.
    if (const auto place = qd_progmem_mnemonic_catalog_find(model, step))
        known.codes = qd_progmem_mnemonic_catalog(model)[*place].codes;
    known.text = qd_progmem_mnemonic_label(model, step);
    return known;
}

std::string qd_progmem_hp55_shift_label(std::string_view keycode, std::string_view previous) {
    const bool f = previous == "31", g = previous == "32";
    // A minus sign and two digits are a jump. "-05" gives "GTO 05" by itself and "f x≤y? GTO 05"
    // after "31".
    if (keycode.size() == 3 && keycode.front() == '-' && all_digits(keycode.substr(1)))
        return (f ? "f x≤y? GTO " : g ? "g x=y? GTO " : "GTO ") + std::string(keycode.substr(1));
    for (const auto& shift : shifts) {
        if (keycode != shift.keycode) continue;
        const std::string_view label = f ? shift.f : g ? shift.g : "";
        return label.empty() ? "" : (f ? "f " : "g ") + std::string(label);
    }
    return "";
}
