/*
 * Holds a constant row of data for each model, or group of like models, that is programmed by its
 * keys, and answers questions about programs from that row. profile_for finds the row; the limits,
 * the branch questions and the key sequences start from it. step_keys turns the keycodes of one
 * step into key presses: it asks qd_program_step_target which codes are a step number, then lets
 * Keys look up the keys on the model's keyboard. The byte count for the HP-15C needs no row and
 * works from the steps alone.
 */
#include "listing/profiles.h"

#include <algorithm>
#include <array>

#include "base/keyboards.h"
#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"

namespace {
// clang-format off
constexpr qd_key_profile profiles[] = {
    {.models = "25 25c", .mode_switch = 1, .run_position = 1, .clear_keys = "14 32",
     .start_keys = "13 0 0", .start_in_run = true, .sst_keys = "11", .branch_prefixes = "13",
     .max_steps = 49, .filler = "13 00", .hold = 32, .gap = 1000},
    {.models = "29c", .mode_switch = 1, .run_position = 1, .clear_keys = "14 32",
     .start_keys = "13 . 0 0", .start_in_run = true, .sst_keys = "11",
     .max_steps = 98, .filler = "74", .hold = 32, .gap = 1750},
    {.models = "19c", .mode_switch = 1, .run_position = 1, .clear_keys = "16 22",
     .start_keys = "14 . 0 0", .start_in_run = true, .sst_keys = "15",
     .max_steps = 98, .filler = "64", .hold = 32, .gap = 2250},
    {.models = "33e 33c", .mode_switch = 1, .run_position = 1, .clear_keys = "14 32",
     .start_keys = "13 0 0", .start_in_run = true, .sst_keys = "11", .branch_prefixes = "13|12",
     .max_steps = 49, .filler = "13 00", .hold = 32, .gap = 1450},
    {.models = "34c", .mode_switch = 1, .run_position = 1, .clear_keys = "14 32",
     .start_keys = "25 12", .start_in_run = true, .sst_keys = "25 24",
     .max_steps = 210, .hold = 32, .gap = 1500},
    {.models = "38e 38c", .mode_keys = "25 41", .clear_keys = "25 34",
     .start_keys = "25 42 0 0", .start_in_run = true, .sst_keys = "25 44",
     .branch_prefixes = "25 7", .max_steps = 99, .filler = "25 7 00", .hold = 32, .gap = 1150},
    {.models = "11c", .mode_keys = "43 31", .clear_keys = "42 33",
     .start_keys = "22 . 0 0 0", .sst_keys = "21",
     .max_steps = 203, .hold = 128, .gap = 2850, .dash = true},
    {.models = "15c 15c-192", .mode_keys = "43 31", .clear_keys = "42 33",
     .start_keys = "22 16 0 0 0", .sst_keys = "21", .hold = 128, .gap = 2950, .dash = true},
    {.models = "16c 16c-extended", .mode_keys = "43 31", .clear_keys = "42 33",
     .start_keys = "22 48 0 0 0", .sst_keys = "32", .hold = 128, .gap = 3300, .dash = true},
    {.models = "12c", .mode_keys = "42 31", .clear_keys = "42 33",
     .start_keys = "43 33 0 0", .start_in_run = true, .sst_keys = "32",
     .branch_prefixes = "43 33", .max_steps = 99, .filler = "43 33 00",
     .hold = 128, .gap = 2300, .dash = true},
    {.models = "10c", .mode_keys = "43", .clear_keys = "42 33",
     .start_keys = "22 0 0", .start_in_run = true, .sst_keys = "32", .branch_prefixes = "22",
     .max_steps = 79, .filler = "22 00", .hold = 128, .gap = 2250, .dash = true},
    {.models = "95c", .mode_switch = 2, .run_position = 1, .start_keys = "63 66", .sst_keys = "54",
     .max_steps = 200, .hold = 32, .gap = 4000, .slots = true},
    {.models = "55", .mode_switch = 1, .prgm_position = 1, .run_position = 2,
     .start_keys = "35 0 0", .start_in_run = true, .sst_keys = "25",
     .max_steps = 49, .filler = "-00", .hold = 32, .gap = 850, .fixed_memory = true,
     .branch_key = "35"},
    {.models = "67", .mode_switch = 1, .run_position = 1, .clear_keys = "31 44",
     .start_keys = "35 22", .start_in_run = true, .sst_keys = "25",
     .max_steps = 224, .filler = "84", .hold = 2000, .gap = 20000},
    {.models = "97", .mode_switch = 2, .run_position = 1, .clear_keys = "16 -54",
     .start_keys = "24", .start_in_run = true, .sst_keys = "26",
     .max_steps = 224, .filler = "51", .hold = 2000, .gap = 20000},
};
// clang-format on

constexpr size_t step_key_limit = 14;

bool is_branch(std::string_view code) {
    return code.size() == 3 && code.front() == '-' && all_digits(code.substr(1));
}
// Keycodes as numbers, as the branch prefixes name them; a letter counts as 0.
std::string value_of(std::string_view code) {
    // Writing the number anew drops leading zeros, so the code "07" matches the 7 in the prefix
    // "25 7".
    return std::to_string(parse_integer(code, 10).value_or(0));
}

// Collects the keys of one step.
struct Keys {
    std::vector<KeyboardKey> keyboard;
    std::vector<int> codes;
    // Once false it stays false, and codes may then be incomplete or hold a code that the keyboard
    // lacks. Callers must look at it before they use codes.
    bool known = true;

    void code(int code) {
        known = known && std::any_of(keyboard.begin(), keyboard.end(),
                                     [&](const auto& key) { return key.code == code; });
        codes.push_back(code);
    }
    // key is dereferenced only while known holds, which means that this name was found. After an
    // earlier failure nothing is added.
    void named(std::string_view name) {
        const auto key = std::find_if(keyboard.begin(), keyboard.end(),
                                      [&](const auto& k) { return k.name == name; });
        known = known && key != keyboard.end();
        if (known) codes.push_back(key->code);
    }
    void digits(std::string_view text) {
        known = known && all_digits(text);
        for (const char& digit : text) named({&digit, 1});
    }
    void letter(char letter) {
        if (letter >= 'a' && letter <= 'z') letter = static_cast<char>(letter - 'a' + 'A');
        named({&letter, 1});
    }
};

bool is_letter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
}  // namespace

// The result points into the constant table, so it stays valid for the whole run and nobody frees
// it.
const qd_key_profile* profile_for(std::string_view model) {
    for (const auto& profile : profiles)
        if (has_word(profile.models, plain_model(model))) return &profile;
    return nullptr;
}

bool qd_program_model_supported(std::string_view model) { return profile_for(model); }

std::vector<std::string> qd_program_list_models() {
    std::vector<std::string> models;
    for (const auto& profile : profiles)
        for (const auto model : words(profile.models)) models.emplace_back(model);
    // The 65 has no row in the table and is added by hand. Variants in one row stay neighbours in
    // this list, and other_models in reader.cpp counts on that.
    models.emplace_back("65");
    return models;
}

bool qd_program_model_accepts(std::string_view calculator, std::string_view listing) {
    calculator = plain_model(calculator);
    listing = plain_model(listing);
    const qd_key_profile* profile = profile_for(calculator);
    // This comes before the refusal below, so that a 15c-192 still takes a listing of its own
    // kind.
    if (calculator == listing) return profile || calculator == "65";
    // Only the larger memory takes what was written for it.
    if (listing == "15c-192" || listing == "16c-extended") return false;
    // Models of one row share listings: a 15c-192 takes one for the 15c. The 67 and 97 have
    // separate rows, so neither takes the other's here.
    return profile && has_word(profile->models, listing);
}

int qd_program_max_steps(std::string_view model) {
    const qd_key_profile* profile = profile_for(model);
    // An unknown model and a row without a limit, such as the 15c, both give 0, and the reader
    // then checks no length.
    return profile ? profile->max_steps : 0;
}

bool qd_program_step_targets(std::string_view model) {
    const qd_key_profile* profile = profile_for(model);
    return profile && !(profile->branch_key.empty() && profile->branch_prefixes.empty());
}

// Compares the growing path of leading codes with the prefixes. On the 38e "25 07 12" gives "25",
// then "25 7", which is a prefix, so the number is the one code at index 2.
std::optional<step_operand> qd_program_step_target(std::string_view model,
                                                   const std::vector<std::string>& codes) {
    const qd_key_profile* profile = profile_for(model);
    if (!profile) return std::nullopt;
    if (!profile->branch_key.empty() && codes.size() == 1 && is_branch(codes[0]))
        return step_operand{0, 1};
    const auto prefixes = words(profile->branch_prefixes, "|");
    std::string path;
    // The last code is left out, so a prefix with nothing behind it, such as "13" alone on the 25,
    // is no branch.
    for (size_t i = 0; i + 1 < codes.size(); ++i) {
        if (codes[i].empty() || (!is_digit(codes[i][0]) && codes[i][0] != '-')) break;
        path += (i ? " " : "") + value_of(codes[i]);
        if (std::find(prefixes.begin(), prefixes.end(), path) != prefixes.end())
            return step_operand{i + 1, codes.size() - i - 1};
    }
    return std::nullopt;
}

// Tries the readings of each code in a fixed order, since a code may fit several: a step number
// has to be recognized before its digits could pass for a single key.
std::optional<std::vector<int>> step_keys(std::string_view model, const qd_program_step& step) {
    const qd_key_profile* profile = profile_for(model);
    const Keyboard* keyboard = keyboard_of(model);
    if (!profile || !keyboard) return std::nullopt;
    Keys keys{keys_of(*keyboard), {}};
    const auto& codes = step.codes;
    // Flag 4 of the HP-97 says whether a card is to be read, and no plain digit sets it.
    if (profile->models == "97" && codes.size() == 3 && codes[0] == "16" &&
        (codes[1] == "21" || codes[1] == "22") && value_of(codes[2]) == "4") {
        // "16 21 04" becomes the key 22, then the point, 8 and E; "16 22 04" has 6 in place of 8.
        keys.code(22);
        keys.named(".");
        keys.named(codes[1] == "21" ? "8" : "6");
        keys.named("E");
        return keys.known ? std::optional(keys.codes) : std::nullopt;
    }
    const auto target = qd_program_step_target(model, codes);
    for (size_t i = 0; i < codes.size() && keys.known; ++i) {
        const std::string_view code = codes[i];
        if (code.empty()) return std::nullopt;
        if (!profile->branch_key.empty() && is_branch(code)) {
            // On the 55 "-07" becomes 35, 0, 7. The dereference relies on branch_key being a
            // numeral in the table.
            keys.code(static_cast<int>(*parse_integer(profile->branch_key)));
            keys.digits(code.substr(1));
        } else if (code.front() == '.') {
            keys.named(".");
            if (code.size() == 2 && is_letter(code[1]) && profile->models.starts_with("16c"))
                keys.letter(code[1]);
            else
                keys.digits(code.substr(1));
        } else if (target && i >= target->index) {
            // The digits of a step number are pressed one by one and keep their leading zeros: "13
            // 00" on the 25 is 13, 0, 0.
            keys.digits(code);
        } else if (is_letter(code.front())) {
            keys.letter(code.front());
            if (code.size() > 1) {
                keys.known = keys.known && profile->slots && code.size() == 2;
                keys.digits(code.substr(1));
            }
        } else {
            // Outside a step number "07" and "7" are both one press, of the key with that name.
            // Larger values are key codes and must be on the keyboard.
            const auto value = parse_integer(code, 10);
            if (!value) return std::nullopt;
            if (*value >= 0 && *value <= 9)
                keys.named(value_of(code));
            else
                keys.code(static_cast<int>(*value));
        }
    }
    if (!keys.known || keys.codes.empty() || keys.codes.size() > step_key_limit)
        return std::nullopt;
    return keys.codes;
}

// Counts two bytes for the forms picked out below and one for any other step. "44 40 1" takes two
// and "42 21 1" one, so both together make three.
int qd_program_15c_bytes(const qd_program& program) {
    const auto in = [](int64_t value, std::initializer_list<int> set) {
        return std::find(set.begin(), set.end(), value) != set.end();
    };
    int bytes = 0;
    for (const auto& step : program.steps) {
        std::array<int64_t, 3> k{};
        for (size_t i = 0; i < std::min(step.codes.size(), k.size()); ++i)
            k[i] = parse_integer(step.codes[i], 10).value_or(0);
        // The numbers in k cannot hold a leading point, so it is taken from the text: "42 21 .1"
        // takes two bytes.
        const bool dot = !step.codes.empty() && step.codes.back().starts_with('.');
        const bool registers = in(k[0], {44, 45});
        // With two codes, 22 or 32 needs a point to take two bytes, while 44 or 45 needs USER mode
        // and a second code from 11 to 15.
        bool two = false;
        if (step.codes.size() == 2)
            two = in(k[0], {22, 32}) ? dot : registers && step.user && k[1] >= 11 && k[1] <= 15;
        else if (step.codes.size() == 3 && k[0] == 42)
            two = in(k[1], {7, 8, 9, 10, 16, 20}) || (k[1] == 21 && dot) ||
                  (in(k[1], {4, 5, 6}) && (dot || (k[2] >= 2 && k[2] <= 15)));
        else if (step.codes.size() == 3 && k[0] == 43)
            two = in(k[1], {4, 5, 6});
        else if (step.codes.size() == 3 && registers)
            two = in(k[1], {10, 20, 30, 40}) || (k[0] == 44 && k[1] == 16) ||
                  (k[1] == 43 && k[2] == 24);
        bytes += two ? 2 : 1;
    }
    return bytes;
}
