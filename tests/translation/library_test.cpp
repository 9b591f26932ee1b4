// The program library's own examples, pressed on the interpreter.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "base/words.h"
#include "listing/hp41/assembler.h"
#include "listing/reader.h"
#include "machine.h"
#include "proof.h"

namespace {
// A file that cannot be opened reads as empty, so a program without a key script simply adds no
// examples.
std::string read(const std::filesystem::path& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

// One line of a key script, "3 ENTER↑ 4 GSB 1": numbers, and keys that start the program.
event press(machine& m, std::string_view keys, bool& started) {
    constexpr int patience = 1'000'000;
    const auto tokens = words(keys);
    event end{};
    for (size_t i = 0; i < tokens.size(); ++i) {
        const std::string token(tokens[i]);
        // A number has to begin with a digit: 0.01 and not .01, and a negative one is written with
        // CHS behind it.
        if (is_digit(token[0])) {
            // Each number lifts the stack by itself and the old t is lost, which is why ENTER↑ has
            // nothing left to do.
            m.t = m.z;
            m.z = m.y;
            m.y = m.x;
            m.x = decimal::of(std::strtold(token.c_str(), nullptr));
        } else if (token == "CHS") {
            m.x = -m.x;
        } else if (token == "ENTER↑") {
            continue;  // every number moves up the one before
        } else if (token == "R/S") {
            // Before the first stop R/S begins at the top; afterwards it continues where the
            // program stopped.
            if (!started) m.start(0);
            end = m.run(patience);
        } else if (token == "GSB") {
            // The next word is the label, so GSB must not end a line.
            m.start(tokens[++i]);
            end = m.run(patience);
        } else if (token != "f") {  // before a letter key
            m.start(token);
            end = m.run(patience);
        }
        // The flag belongs to the caller and outlasts the line, so a later line can continue the
        // same program with R/S.
        started = started || end.kind == event_kind::stop;
    }
    return end;
}

machine open(const std::filesystem::path& path) {
    // The name of the folder is the model, and the file's name has to be the title inside the
    // listing.
    const std::string text = read(path), model = path.parent_path().filename();
    EXPECT_NE(text.find("# title: " + path.stem().string() + "\n"), text.npos) << path;
    std::string error;
    // These programs are assembled to bytes and run from them; the other models go through the
    // listing reader. Both throw on failure, since there is no machine to return.
    if (model.starts_with("41")) {
        const auto code = qd_hp41_assemble(text, error);
        if (!code) throw std::runtime_error(path.string() + ": " + error);
        return machine(code->bytes);
    }
    const auto program = qd_program_read_listing(text, "", false, error);
    if (!program) throw std::runtime_error(path.string() + ": " + error);
    EXPECT_EQ(program->model, model);
    EXPECT_EQ(program->warning, "") << path;
    return machine(*program);
}

TEST(Library, DoesWhatItsExamplesSay) {
    int examples = 0;
    for (const auto& file :
         std::filesystem::recursive_directory_iterator(TEST_DATA "/../../programs")) {
        // Nothing here runs BASIC.
        if (file.path().extension() != ".txt" || file.path().filename() == "CMakeLists.txt" ||
            file.path().parent_path().filename() == "75c")
            continue;
        // One machine serves all lines of a script, so registers and stack carry over from one
        // example to the next.
        machine m = open(file.path());
        bool started = false;
        auto script = file.path();
        // Changes the copy, so that file.path() still names the program in the messages.
        const std::string text = read(script.replace_extension(".keys"));
        for (const auto line : words(text, "\n")) {
            if (!line.starts_with("keys:")) continue;
            const size_t arrow = line.find("=>");
            // Takes what lies between "keys:", five characters long, and the arrow; the expected
            // number follows the two characters of the arrow.
            const event end = press(m, line.substr(5, arrow - 5), started);
            EXPECT_EQ(end.kind, event_kind::stop) << file.path() << end.why;
            const double shown = std::strtod(std::string(line.substr(arrow + 2)).c_str(), nullptr);
            // Compares the number as displayed, within half a unit of the second decimal place.
            EXPECT_NEAR(std::strtod(end.shown.text().c_str(), nullptr), shown, 0.005)
                << file.path();
            ++examples;
        }
    }
    // Without this the test would also pass if the folder held no scripts.
    EXPECT_GE(examples, 15);
}

// Ten digits, none, and what a rounded quotient leads astray.
TEST(Library, ComputesForTheLargestAndTheSmallestInputsToo) {
    // The numbers are chosen for ten digits. 9688495576 / 6 rounds to the whole number 1614749263,
    // which is too large and would leave a remainder of -2. In the quadratic equation with
    // -1000000 and 1, the root of the discriminant rounds to 1000000, so a plain subtraction would
    // give 0 instead of 1e-6.
    const struct {
        const char *program, *keys;
        std::optional<double> result;  // none: Error
    } rows[] = {
        {"15c/Greatest common divisor", "6 9688495576 A", 2},
        {"29c/Greatest common divisor", "9688495576 6 GSB 1", 2},
        {"19c/Greatest common divisor", "9999999999 6 GSB 1", 3},
        {"15c/Greatest common divisor", "6903900570 CHS 5631661042 A", 92218},
        {"15c/Greatest common divisor", "84 0 A", 84},
        {"29c/Greatest common divisor", "0 84 GSB 1", 84},
        {"34c/Smallest prime factor", "1 A", 1},
        {"34c/Smallest prime factor", "2 A", 2},
        {"34c/Smallest prime factor", "9409 A", 97},
        {"34c/Smallest prime factor", "2147483647 A", 2147483647},
        {"11c/Triangle", "0.01 100000 100000 A", 500},
        {"11c/Triangle", "3 4 8 A", {}},
        {"11c/Triangle", "3 CHS 4 5 A", {}},
        {"10c/Parallel resistors", "20 0 R/S", 0},
        {"55/Parallel resistors", "0 0 R/S", 0},
        {"95c/Parallel resistors", "0 20 A 20 A", 0},
        {"25/Quadratic equation", "1000000 CHS 1 R/S R/S", 1e-6},
        {"25/Quadratic equation", "1000000 1 R/S R/S", -1e-6},
        {"25/Quadratic equation", "0 4 CHS R/S R/S", -2},
        {"25/Quadratic equation", "0 0 R/S R/S", 0},
        {"67/Loan payment", "12000 0 24 A", 500},
        {"97/Loan payment", "12000 0 24 A", 500},
        {"67/Loan payment", "12000 0.00000001 24 A", 500},
        {"97/Loan payment", "249000 0.002 6 A", 41502.90501},
        {"41c/Distance on the globe", "52.52 13.4 52.52 13.4 R/S", 0},
        {"41c/Distance on the globe", "52.52 13.4 52.529 13.4 R/S", 1.0007541},
        {"41c/Distance on the globe", "90 0 90 CHS 0 R/S", 20015.082},
        {"41c/Distance on the globe", "0 179 0 179 CHS R/S", 222.3898},
    };
    for (const auto& row : rows) {
        // A new machine for each row, so that nothing stays in the registers from the row before.
        machine m = open(std::string(TEST_DATA "/../../programs/") + row.program + ".txt");
        bool started = false;
        const event end = press(m, row.keys, started);
        EXPECT_EQ(end.kind, row.result ? event_kind::stop : event_kind::error)
            << row.program << ": " << row.keys << end.why;
        // After an expected error there is no result to compare.
        if (!row.result) continue;
        // Reads x itself and not the display, because 1e-6 would vanish in a few decimals. The
        // tolerance is relative, so an expected 0 must be met exactly.
        EXPECT_NEAR(static_cast<double>(m.x.value()), *row.result, 1e-7 * std::abs(*row.result))
            << row.program << ": " << row.keys;
    }
}
}  // namespace
