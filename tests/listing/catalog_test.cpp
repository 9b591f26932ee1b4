/*
 * Checks the step catalogs of the calculators against the keys that enter them, the templates, the
 * listing names and the labels, and then the reading of HP-65 cards. The catalog tests go through
 * whole models, so an entry added to a catalog is covered without a new row, though the total of
 * entries has to follow. Labels and cards are checked by tables of single cases. The tests share
 * only the list of models and step_of(), and none depends on another having run.
 */
#include "listing/catalog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>

#include "base/files.h"
#include "base/text.h"
#include "base/words.h"
#include "listing/hp65.h"
#include "listing/names.h"
#include "listing/profiles.h"

namespace {
// The models whose catalog entries must all have keys. Adding one changes the total in
// HoldsWhatTheKeysCanEnter.
const std::vector<std::string> keyed_models{"25",  "29c", "19c", "33e", "34c", "38e", "11c", "15c",
                                            "16c", "12c", "10c", "95c", "55",  "67",  "97"};

// Splits the codes at blanks and turns a final "u" into the user flag: "44 11 u" becomes the codes
// 44 and 11 with user set. There must be at least one word, since the last one is looked at.
qd_program_step step_of(std::string_view codes) {
    qd_program_step step;
    for (const auto code : words(codes)) step.codes.emplace_back(code);
    step.user = step.codes.back() == "u";
    if (step.user) step.codes.pop_back();
    return step;
}

// Programs are keyed in where the templates say that the switch is at PRGM and at RUN.
TEST(Catalog, KnowsTheSwitchesOfTheTemplates) {
    for (const auto& model : keyed_models) {
        const qd_key_profile& profile = *profile_for(model);
        // A negative number stands for a model without such a switch.
        if (profile.mode_switch < 0) continue;
        const std::string text = read_whole(TEMPLATES "/" + model + ".qcf", 1 << 20).value();
        const size_t at = text.find(format_text("<switch number=\"%d\"", profile.mode_switch));
        // Searches from the switch onwards, so that an equal position of an earlier switch is not
        // taken. The name runs from behind the opening quote to the next quote.
        const auto position = [&](int number) {
            const std::string start = format_text("position=\"%d\" name=\"", number);
            const size_t name = text.find(start, at) + start.size();
            return text.substr(name, text.find('"', name) - name);
        };
        EXPECT_EQ(position(profile.prgm_position), model == "67" ? "W/PRGM" : "PRGM") << model;
        EXPECT_EQ(position(profile.run_position), "RUN") << model;
    }
}

// All that a model can hold has keys that enter it, and no instruction is the beginning of another:
// the calculator would wait for the rest.
TEST(Catalog, HoldsWhatTheKeysCanEnter) {
    size_t entries = 0;
    for (const auto& model : keyed_models) {
        // Sorted by key sequence, on which the comparison of neighbours below relies.
        std::map<std::vector<int>, std::string> keyed;
        for (const auto& step : qd_progmem_mnemonic_catalog(model)) {
            ++entries;
            const auto keys = step_keys(model, step);
            ASSERT_TRUE(keys) << model << ": " << join(step.codes) << " " << step.text;
            // Such a step must have keys and is counted, but it would collide with its plain twin
            // in the map.
            if (step.user) continue;  // the same keys in another mode
            const auto other = keyed.emplace(*keys, step.text);
            EXPECT_TRUE(other.second)
                << model << ": " << step.text << " and " << other.first->second;
        }
        // Neighbours are enough: in sorted order, whatever stands between a sequence and a longer
        // one that starts with it starts with it too. So 1, 2 would be followed directly by some
        // 1, 2, x. The map must not be empty, or there would be no next row.
        for (auto row = keyed.begin(), next = std::next(row); next != keyed.end(); ++row, ++next)
            EXPECT_FALSE(
                std::equal(row->first.begin(), row->first.end(), next->first.begin(),
                           next->first.begin() +
                               static_cast<long>(std::min(row->first.size(), next->first.size()))))
                << model << ": " << row->second << " begins " << next->second;
    }
    // Guards against entries that vanish or appear unnoticed, as the checks above see only those
    // that are there.
    EXPECT_EQ(entries, 3958u);
}

TEST(Catalog, NamesEachInstructionOnceInAscii) {
    for (const auto& model : qd_program_list_models()) {
        std::map<std::string, std::string> names;
        for (const auto& step : qd_progmem_mnemonic_catalog(model)) {
            const auto name = qd_listing_name(model, step.text);
            ASSERT_TRUE(name) << model << ": " << step.text;
            // Two steps under one name could not be told apart when a listing is read back.
            const auto [other, is_new] = names.emplace(*name, step.text);
            EXPECT_TRUE(is_new) << model << ": " << step.text << " and " << other->second << " are "
                                << *name;
        }
    }
}

TEST(Catalog, FindsStepsHoweverTheyAreWritten) {
    // A model's variants, such as 12c-improved and 16c-plus, must be found as well as the plain
    // ones.
    const struct {
        const char *model, *codes, *label;
    } rows[] = {
        {"25", "14 3", "f yˣ"},
        {"25", "15 23", "g STO"},  // a key without such a function
        {"33c", "13 5", "GTO 05"},
        {"29c", "23 22", "STO i"},
        {"10c", "22 7", "GTO 07"},
        {"10c", "44 20 3", "STO × 3"},
        {"12c-improved", "43 33 7", "g GTO 07"},
        {"12c", "43 1", "g x̂, r"},
        {"16c-plus", "21 B", "GSB B"},
        {"16c", "43 35", "g CLx"},
        {"34c", "23 14 24", "STO (i)"},
        {"34c", "14 72 11", "f INTEGRATE A"},
        {"38e", "21 12", "STO i"},
        {"15c-ce", "44 11 u", "STO A (USER)"},
        {"67", "31 25 5", "LBL 5"},
        {"95c", "62 63 b7", "JUMP B 7"},
        {"65", "35 01", "NOP"},
        {"55", "-07", "GTO 07"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(qd_progmem_mnemonic_label(row.model, step_of(row.codes)), row.label)
            << row.model << " " << row.codes;
    // The user flag is part of what is looked up: with it these codes match no entry of the 11c.
    EXPECT_FALSE(qd_progmem_mnemonic_catalog_find("11c", step_of("44 1 u")));
    // The second argument is the shift code that stands before the step. It turns a plain GTO into
    // a conditional one, and a pair without a meaning gives an empty label.
    EXPECT_EQ(qd_progmem_hp55_shift_label("-07", "31"), "f x≤y? GTO 07");
    EXPECT_EQ(qd_progmem_hp55_shift_label("12", "32"), "g sin⁻¹");
    EXPECT_EQ(qd_progmem_hp55_shift_label("15", "31"), "");
}

// Every code that a key makes reads back as itself.
TEST(HP65, KnowsItsCodes) {
    std::set<std::string> keycodes;
    // Tries codes beyond both ends as well. Those without a key give an empty text and are
    // skipped, which leaves 59 of the 66.
    for (int code = -1; code <= 64; ++code) {
        const std::string text = qd_hp65_card_keycode(code);
        if (text.empty()) continue;
        keycodes.insert(text);
        // Blanks around the codes must not matter.
        EXPECT_EQ(keycode_to_code("  " + text + " "), code);
    }
    EXPECT_EQ(keycodes.size(), 59u);
    EXPECT_EQ(qd_hp65_card_keycode(0), "35 01");
    EXPECT_EQ(qd_hp65_card_keycode(41), "35 24");
    EXPECT_EQ(qd_hp65_card_keycode(62), "41");
}

TEST(HP65, ReadsCards) {
    // The label after the CARD line is long and holds no codes, so the program must remain one
    // step.
    const std::string lettered = "PROG 1\n23\nCARD QD-LABEL\n" + std::string(300, 'x');
    // The strict reader wants a PROG line whose count fits the steps: two announced and three
    // given is refused, while the editor's reader takes all three. An unreadable code or count is
    // refused by both.
    const struct {
        const char* text;
        int steps, lenient;  // -1: refused
    } rows[] = {
        {"PROG 2\n23\n35   01\n", 2, 2},
        {"PROG 0\n", 0, 0},
        {"PROG 2\r\n001: 23\r\n002: 11\r\nHELP 1\r\nanything", 2, 2},
        {lettered.c_str(), 1, 1},
        {"PROG 2\n23\n11\n24\n", -1, 3},
        {"PROG 3\n23\n11\n", -1, 2},
        {"PROG 101\n", -1, 0},
        {"23\n11", -1, 2},
        {"PROG x\n23", -1, -1},
        {"PROG 1\n99", -1, -1},
        {"", -1, 0},
    };
    for (const auto& row : rows) {
        const auto strict = qd_hp65_listing_codes(row.text),
                   lenient = qd_hp65_editor_codes(row.text);
        // An empty program counts as 0 and a refusal as -1, so the two cannot be confused.
        EXPECT_EQ(strict ? static_cast<int>(strict->size()) : -1, row.steps) << row.text;
        EXPECT_EQ(lenient ? static_cast<int>(lenient->size()) : -1, row.lenient) << row.text;
    }
    const auto program = qd_hp65_card_program("PROG 1\n35 07");
    ASSERT_TRUE(program);
    EXPECT_EQ(program->steps[0].codes, (std::vector<std::string>{"35", "07"}));
}
}  // namespace
