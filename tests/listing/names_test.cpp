/*
 * Checks that the many spellings of a mnemonic lead to one ASCII name, and that HP-41 steps get a
 * spelling for files from which the encoder makes the same bytes. Tables hold the single cases;
 * the last loop takes every command the encoder knows.
 */
#include "listing/names.h"
#include "listing/hp41/encoder.h"

#include <gtest/gtest.h>

namespace {
TEST(Names, AreTheSameHoweverAMnemonicIsWritten) {
    // Prefix keys, letter case, leading zeros and a missing question mark must not matter: "sf 01"
    // gives SF 1, and X=0 gives X=0?.
    const struct {
        const char *written, *name;  // empty: none
    } rows[] = {
        {"ENTER ↑", "ENTER"},
        {"ENTER^", "ENTER"},
        {"x⇄y", "X<>Y"},
        {"x≷y", "X<>Y"},
        {"x≠y?", "X!=Y?"},
        {"g x≤y", "X<=Y?"},
        {"X=0", "X=0?"},
        {"X<>0", "X!=0?"},
        {"f x⇄ 0", "X<> 0"},
        {"f x⇄ .5", "X<> .5"},
        {"RCL (i)", "RCL (i)"},
        {"f LBL a", "LBL a"},
        {"sto 01", "STO 01"},
        {"sto+1", "STO + 1"},
        {"ST+ 5", "STO + 5"},
        {"sf 01", "SF 1"},
        {"TEST 7", "TEST 7 (X>Y?)"},
        {"TESTX=Y?", "TEST 5 (X=Y?)"},
        {"√x", "SQRT"},
        {"√x̅", "SQRT"},
        {"x̄", "MEAN"},
        {"SIN⁻¹", "ASIN"},
        {"g RLCn", "RLCN"},
        {"RLC", "RLC"},
        {"F2?", "F? 2"},
        {"*LBL A", "LBL A"},
        {"LAST  x", "LASTX"},
        {"☺", ""},

        {"", ""},
    };
    for (const auto& row : rows)
        EXPECT_EQ(qd_listing_ascii_name(row.written).value_or(""), row.name) << row.written;
    // The same text needs the model to be understood.
    EXPECT_EQ(qd_listing_name("38e", "f INT"), "SIMPLE INTEREST");
    EXPECT_EQ(qd_listing_name("25", "f INT"), "INT");
}

TEST(Names, OfTheHP41HaveTheirOwnSpellingInFiles) {
    // A character without a plain name is escaped inside quotes, as ↑ is by \x5E; where that is
    // impossible there is no name.
    const struct {
        const char *shown, *file;
    } rows[] = {
        {"ST+ 05", "STO + 05"}, {"\"A↑B\"", "\"A\\x5EB\""},   {"XEQ a", "XEQ a"},
        {"1.5 E-3", "1.5 E-3"}, {"XROM 25,01", "XROM 25,01"}, {"X≠Y?", "X!=Y?"},
        {"\"☺\"", ""},
    };
    for (const auto& row : rows)
        EXPECT_EQ(qd_listing_hp41_name(row.shown, true).value_or(""), row.file) << row.shown;
    EXPECT_EQ(qd_listing_hp41_name("STO + 05", false), "ST+ 05");
    // A command without a file name becomes an empty row here and fails the comparison.
    for (const auto& command : hp41_commands())
        EXPECT_EQ(qd_hp41_encode_row(qd_listing_hp41_name(command.name, true).value_or("")),
                  command.bytes)
            << command.name;
}
}  // namespace
