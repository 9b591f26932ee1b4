// The program library's own examples, pressed on the interpreter.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "base/words.h"
#include "listing/hp41_assembler.h"
#include "listing/reader.h"
#include "machine.h"
#include "proof.h"

namespace {
std::string read(const std::filesystem::path& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

// One line of a key script, "3 ENTER↑ 4 GSB 1": numbers, and keys that start the program.
event press(machine& m, std::string_view keys, bool& started) {
    const auto tokens = words(keys);
    event end{};
    for (size_t i = 0; i < tokens.size(); ++i) {
        const std::string token(tokens[i]);
        if (is_digit(token[0])) {
            m.t = m.z;
            m.z = m.y;
            m.y = m.x;
            m.x = decimal::of(std::strtold(token.c_str(), nullptr));
        } else if (token == "CHS") {
            m.x = -m.x;
        } else if (token == "ENTER↑") {
            continue;  // every number moves up the one before
        } else if (token == "R/S") {
            if (!started) m.start(0);
            end = m.run();
        } else if (token == "GSB") {
            m.start(tokens[++i]);
            end = m.run();
        } else if (token != "f") {  // before a letter key
            m.start(token);
            end = m.run();
        }
        started = started || end.kind == event_kind::stop;
    }
    return end;
}

machine open(const std::filesystem::path& path) {
    const std::string text = read(path), model = path.parent_path().filename();
    EXPECT_NE(text.find("# title: " + path.stem().string() + "\n"), text.npos) << path;
    std::string error;
    if (model.starts_with("41")) {
        const auto code = qd_hp41_assemble(text, error);
        if (!code) throw std::runtime_error(path.string() + ": " + error);
        return machine(code->bytes);
    }
    const auto program = qd_program_read_listing(text, "", false, error);
    if (!program) throw std::runtime_error(path.string() + ": " + error);
    EXPECT_EQ(program->model, model);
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
        machine m = open(file.path());
        bool started = false;
        auto script = file.path();
        const std::string text = read(script.replace_extension(".keys"));
        for (const auto line : words(text, "\n")) {
            if (!line.starts_with("keys:")) continue;
            const size_t arrow = line.find("=>");
            const event end = press(m, line.substr(5, arrow - 5), started);
            EXPECT_EQ(end.kind, event_kind::stop) << file.path() << end.why;
            const double shown = std::strtod(std::string(line.substr(arrow + 2)).c_str(), nullptr);
            EXPECT_NEAR(std::strtod(end.shown.text().c_str(), nullptr), shown, 0.005)
                << file.path();
            ++examples;
        }
    }
    EXPECT_GE(examples, 15);
}
}  // namespace
