#include "listing/siblings.h"

#include <map>

#include "base/words.h"
#include "listing/catalog.h"
#include "listing/names.h"

namespace {
struct Pair {
    std::string_view source, target;
    bool one_way = false;
};
constexpr Pair pairs[] = {{"67", "97"}, {"19c", "29c"}, {"25 25c", "29c", true}};

// Steps that do something else on the other calculator, by model and keycodes, with the name that
// they are told by. Printing on an HP-67 is a pause.
struct Exception {
    std::string_view models, codes, name;
};
constexpr Exception exceptions[] = {
    {"67", "31 84", "PRT X"},
    {"67", "35 84", "SPACE"},
    {"67", "32 84", "PRT STK"},
    {"67", "35 74", "PRT REG"},
    {"97", "16 -11", "SPACE"},
    {"97", "16 -13", "PRT REG"},
    {"25 25c", "14 51", "x≥y? (HP-29C skips on equality)"},
    {"25 25c", "14 03", "yˣ (changes random results)"},
    // The HP-29C keeps its sums in other registers, and branches by labels.
    {"25 25c", "25", "Σ+"},
    {"25 25c", "14 25", "Σ−"},
    {"25 25c", "14 21", "x̄"},
    {"25 25c", "14 22", "s"},
    {"25 25c", "14 33", "CL REG"},
};

const Pair* pair_of(std::string_view source, std::string_view target) {
    for (const auto& pair : pairs) {
        const bool forth = has_word(pair.source, source) && pair.target == target;
        if (forth || (!pair.one_way && pair.target == source && has_word(pair.source, target)))
            return &pair;
    }
    return nullptr;
}

std::string plain_name(std::string_view model, const qd_program_step& step) {
    return qd_listing_name(model, qd_progmem_mnemonic_label(model, step)).value_or("");
}
}  // namespace

bool are_siblings(std::string_view source, std::string_view target) {
    return pair_of(source, target);
}

sibling_step on_sibling(std::string_view source, std::string_view target,
                        const qd_program_step& step) {
    const auto place = qd_progmem_mnemonic_catalog_find(source, step);
    if (!place) return {{}, step.text.empty() ? join(step.codes) : step.text};
    const qd_program_step& known = qd_progmem_mnemonic_catalog(source)[*place];
    const std::string codes = join(known.codes);
    for (const auto& exception : exceptions)
        if (has_word(exception.models, source) && codes == exception.codes)
            return {{}, std::string(exception.name)};
    // GTO 00 of the HP-25 ends a program, as a label behind it will on the HP-29C.
    if (source.starts_with("25") && known.codes[0] == "13")
        return codes == "13 00" ? sibling_step{{"13", "09"}, ""} : sibling_step{{}, known.text};
    static const auto by_name = [] {
        std::map<std::string, std::map<std::string, std::vector<std::string>>> models;
        for (const std::string model : {"67", "97", "19c", "29c"})
            for (const auto& one : qd_progmem_mnemonic_catalog(model))
                models[model].emplace(plain_name(model, one), one.codes);
        return models;
    }();
    const auto& names = by_name.at(std::string(target));
    const auto found = names.find(plain_name(source, known));
    if (found == names.end()) return {{}, known.text};
    return {found->second, ""};
}
