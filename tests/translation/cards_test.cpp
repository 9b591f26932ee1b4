// The cards that come with the program, on the interpreter: they compute what their collection says
// of them, and so do their translations.
#include <gtest/gtest.h>

#include <fstream>

#include "base/words.h"
#include "listing/hp65.h"
#include "machine.h"
#include "proof.h"
#include "translation/translate.h"

namespace {

// One calculation, given as the keys to press and the number that is in X afterwards.
struct Example {
    const char* card;
    const char* keys;  // a number, and keys that start the program
    double result;
};
// The loan is 36 payments at 1 percent for 10000. At 0 percent it is simply 12000 / 24 = 500,
// where the usual formula would divide by zero. The divisor is tried in both orders, with ten
// digits and with 0. The cylinder has radius 2 and height 3: 12 pi is its volume, 20 pi its whole
// surface.
constexpr Example examples[] = {{"loan-payment", "36 A 1 B 10000 C D", 332.1431},
                                {"common-divisor", "91 35 A", 7},
                                {"common-divisor", "35 91 A", 7},
                                {"common-divisor", "9999999999 6 A", 3},
                                {"common-divisor", "84 0 A", 84},
                                {"loan-payment", "24 A 0 B 12000 C D", 500},
                                {"cylinder", "2 A 3 B C", 37.6991},
                                {"cylinder", "2 A 3 B D", 62.8319}};

// A card that cannot be read is noted as a failure and gives an empty program, so that the caller
// can go on.
qd_program read(const std::string& card) {
    std::ifstream file(TEST_DATA "/../../cards/first-cards/" + card + ".prog");
    const std::string text(std::istreambuf_iterator<char>(file), {});
    auto program = qd_hp65_card_program(text);
    EXPECT_TRUE(program) << card;
    return program.value_or(qd_program());
}

double computed(const qd_program& program, std::string_view keys) {
    machine m(program);
    for (const auto token : words(keys)) {
        if (is_digit(token[0])) {
            // A number moves X to Y and takes its place: "91 35" leaves 91 in Y and 35 in X. The
            // rest of the stack is not moved.
            m.y = m.x;
            m.x = decimal::of(std::strtold(std::string(token).c_str(), nullptr));
            continue;
        }
        // Any other token starts the program at that key, and it must run to a stop before the
        // next token counts.
        EXPECT_TRUE(m.start(token)) << token;
        EXPECT_EQ(m.run().kind, event_kind::stop);
    }
    return std::strtod(m.x.text().c_str(), nullptr);
}

TEST(FirstCards, ComputeWhatTheirCollectionSays) {
    for (const Example& example : examples) {
        SCOPED_TRACE(example.card);
        const qd_program card = read(example.card);
        // The expected results have four decimals, hence the tolerance.
        EXPECT_NEAR(computed(card, example.keys), example.result, 0.0001);
        for (const char* model : {"67", "97"}) {
            // The translation changes the program in place, so each model begins with a fresh copy
            // of the card.
            qd_program translated = card;
            translation_report report;
            ASSERT_TRUE(qd_program_translate_hp65(translated, model, report)) << report.message;
            EXPECT_NEAR(computed(translated, example.keys), example.result, 0.0001) << model;
            // Compares the two programs themselves, beyond the few numbers of the example. An
            // empty text means that no difference was found.
            const proof same = prove_same(card, translated);
            EXPECT_EQ(same.difference, "") << model;
        }
    }
}

}  // namespace
