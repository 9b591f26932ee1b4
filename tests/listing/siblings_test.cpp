/*
 * Checks how the keycodes of a step are carried over to a related calculator model. The steps come
 * from the catalog of the source, pass through on_sibling(), and are looked up in the catalog of
 * the target. Single keycodes with known counterparts follow in a table.
 */
#include "listing/siblings.h"

#include <gtest/gtest.h>

#include "base/words.h"
#include "listing/catalog.h"

namespace {
TEST(Siblings, ShareMostOfTheirSteps) {
    const struct {
        const char *source, *target;
        int moved;
    } rows[] = {{"67", "97", 246},
                {"97", "67", 246},
                {"19c", "29c", 232},
                {"29c", "19c", 232},
                {"25", "29c", 133}};
    for (const auto& row : rows) {
        ASSERT_TRUE(are_siblings(row.source, row.target));
        int moved = 0;
        for (const auto& step : qd_progmem_mnemonic_catalog(row.source)) {
            const auto there = on_sibling(row.source, row.target, step);
            moved += !there.codes.empty();
            // Either keycodes or an obstacle must come back, not both and not neither.
            EXPECT_EQ(there.codes.empty(), !there.obstacle.empty());
            if (there.codes.empty()) continue;
            qd_program_step back;
            back.codes = there.codes;
            EXPECT_TRUE(qd_progmem_mnemonic_catalog_find(row.target, back)) << step.text;
            // The way back must give the old keycodes. The 25 is left out, as the 29c does not
            // count it as a sibling.
            if (std::string(row.source) != "25") {
                EXPECT_EQ(on_sibling(row.target, row.source, back).codes, step.codes) << step.text;
            }
        }
        // The count is exact, so a changed catalog can require new numbers above.
        EXPECT_EQ(moved, row.moved) << row.source;
    }
    EXPECT_FALSE(are_siblings("29c", "25"));
}

TEST(Siblings, HaveTheirKeysElsewhere) {
    const struct {
        const char *source, *codes, *target, *there;
    } rows[] = {
        {"67", "84", "97", "51"},          {"67", "35 62", "97", "52"},
        {"67", "31 25 11", "97", "21 11"}, {"19c", "64", "29c", "74"},
        {"19c", "16 23", "29c", "14 33"},  {"19c", "45 31 12", "29c", "23 41 22"},
        {"25", "00", "29c", "00"},         {"25", "21", "29c", "21"},
        {"25", "13 00", "29c", "13 09"},
    };
    for (const auto& row : rows) {
        qd_program_step step;
        for (const auto code : words(row.codes)) step.codes.emplace_back(code);
        EXPECT_EQ(join(on_sibling(row.source, row.target, step).codes), row.there) << row.codes;
    }
}
}  // namespace
