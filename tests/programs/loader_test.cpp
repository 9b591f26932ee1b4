/*
 * Keys programs into a calculator double and checks that the return code, the report and the
 * memory read back tell the same story. Programs come from a model's catalog or are built from
 * keycodes by steps_of(), and pass through the fixture's load(), which fills the one report that
 * the fixture has. Some tests set a fault in the double's memory before a load or a readback, to
 * see that neither leaves or returns part of a program.
 */
#include "programs/loader.h"

#include "keyed_double.h"
#include "programs/readback.h"
#include "programs/registers/edit.h"

namespace {
struct Loader : WithDouble {
    translation_report report;
    // The report is shared by the loads of a test, so look at it before the next load.
    int load(const qd_program& program, const qd_load_options& options = {}) {
        return qd_program_load(*app, program, options, report);
    }
};

// All that the model can hold, in programs as long as its memory.
TEST_F(Loader, KeysInEveryInstructionAndReadsItBack) {
    for (const char* model : {"25", "29c", "19c", "33e", "34c", "38e", "11c", "15c", "16c", "12c",
                              "10c", "55", "67", "97", "95c"}) {
        open(model);
        const auto& catalog = qd_progmem_mnemonic_catalog(model);
        // A limit of 0 means that the model has no fixed number of steps; 500 then serves as the
        // size of a portion.
        const size_t most =
            qd_program_max_steps(model) ? static_cast<size_t>(qd_program_max_steps(model)) : 500;
        // The catalog is cut into portions that fit: 120 instructions on a model with 49 steps
        // would make loads of 49, 49 and 22.
        for (size_t first = 0; first < catalog.size(); first += most) {
            qd_program program;
            program.model = model;
            program.steps.assign(
                catalog.begin() + static_cast<long>(first),
                catalog.begin() + static_cast<long>(std::min(first + most, catalog.size())));
            ASSERT_EQ(load(program), 0) << model << ": " << report.message;
            EXPECT_EQ(report.verified, static_cast<int>(program.steps.size()));
            const bool slots = std::string(model) == "95c";
            const auto read =
                slots ? qd_hp95c_read_program(*app, 'A') : qd_program_snapshot_readback(*app, 512);
            ASSERT_TRUE(read) << model;
            // The readback may be longer than the program, because some models also show the steps
            // that were not filled.
            ASSERT_GE(read->size(), program.steps.size()) << model;
            for (size_t i = 0; i < program.steps.size(); ++i)
                EXPECT_TRUE(
                    shows((*read)[i], program.steps[i], slots ? 'A' : 0, static_cast<int>(i) + 1))
                    << model << " " << shown_text((*read)[i]) << " for " << program.steps[i].text;
        }
    }
}

// Each string is one step, with its keycodes separated by spaces.
qd_program steps_of(const std::string& model, std::initializer_list<const char*> codes) {
    qd_program program;
    program.model = model;
    for (const char* text : codes) {
        qd_program_step step;
        step.line = static_cast<int>(program.steps.size()) + 2;
        for (const auto code : words(text)) step.codes.emplace_back(code);
        program.steps.push_back(step);
    }
    return program;
}

TEST_F(Loader, RefusesWhatTheCalculatorCannotHold) {
    open("25");
    qd_program numbered = steps_of("25", {"21", "22"});
    numbered.steps[1].number = 5;
    // It also has the wrong step number from above. That it is refused with 4 and not 5 shows that
    // the length is checked before the numbers.
    qd_program long_program = numbered;
    long_program.steps.resize(50);
    const struct {
        qd_program program;
        int code;
        const char* message;
    } rows[] = {
        {steps_of("29c", {"21"}), 2, "The listing is for model 29c, but the calculator is 25."},
        {steps_of("25", {"21", "99 01 02"}), 5,
         "Listing line 3: keycodes 99 01 ... are not keys on the 25."},
        {numbered, 5, "Listing line 3: step number 5, expected 2."},
        {long_program, 4, "The listing has 50 steps; this model holds 49."},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(load(row.program), row.code);
        EXPECT_EQ(report.message, row.message);
        // A refused listing must not have cost a single key, or the program in the calculator
        // could already be damaged.
        EXPECT_EQ(report.keys, 0u);
    }
    EXPECT_EQ(load(steps_of("25c", {"21"})), 0) << "a sibling's program";
    // With the simulation stopped nothing can be keyed in, which has a code of its own.
    sim_stop(*app->machine.sim);
    EXPECT_EQ(load(steps_of("25", {"21"})), 3);
}

// Steps push those behind them down, and the last ones out of a full memory.
TEST_F(Loader, LeavesTheProgramThatItIsKeyedInBefore) {
    open("29c");
    qd_program there = steps_of("29c", {});
    // The 29C holds 98 steps, so 95 leave room for three: four more are refused and three are
    // taken.
    there.steps.assign(95, steps_of("29c", {"21"}).steps[0]);
    ASSERT_EQ(load(there), 0) << report.message;
    EXPECT_EQ(load(steps_of("29c", {"22", "22", "22", "22"}), {.replace = false}), 4);
    EXPECT_EQ(report.message, "The program in the calculator leaves room for 3 steps.");
    EXPECT_EQ(load(steps_of("29c", {"22", "22", "22"}), {.replace = false}), 0) << report.message;
    const auto now = *qd_program_snapshot_readback(*app, 99);
    // The three new steps are 1 to 3 and the old ones 4 to 98, so step 3 is a 22 and step 98 still
    // a 21. The last one was not pushed out.
    EXPECT_EQ(shown_text(now[2]) + shown_text(now[97]), "03  2298  21");
}

// Wherever a load ends, the calculator has either the new program or the old one.
TEST_F(Loader, KeepsTheOldProgramWhenItFails) {
    open("15c");
    const auto old = steps_of("15c", {"23", "24", "25"});
    ASSERT_EQ(load(old), 0);
    const auto before = readback_text(*qd_program_snapshot_readback(*app, 99));
    // As long as the old program but different at every step, so a mixture of the two would be
    // noticed.
    const auto fresh = steps_of("15c", {"42 21 11", "23", "43 32"});
    for (int key = 1; key < 30; ++key)
        for (int double_memory::*fault : {&double_memory::slips, &double_memory::stop_after}) {
            memory().*fault = key;
            const int code = load(fresh);
            // Cleared before the readback, which would otherwise meet the fault itself.
            memory().*fault = 0;
            const auto now = readback_text(*qd_program_snapshot_readback(*app, 99));
            // A load can succeed in spite of the fault. Then the new program must be there in
            // full, and the old one is put back for the next round.
            if (code == 0) {
                EXPECT_EQ(now, "01  42 21 11\n02  23\n03  43 32\n");
                ASSERT_EQ(load(old), 0);
                continue;
            }
            EXPECT_EQ(now, before) << "key " << key;
            EXPECT_TRUE(report.message.ends_with(" The previous program was restored."))
                << report.message;
        }
}

// Programs that come from another model.
TEST_F(Loader, GivesATranslationTheRegistersThatItNeeds) {
    open("33e");
    qd_program program = steps_of("33e", {"24 2"});
    program.translation.translated = true;
    // The place in the list is the flag's number: flag 0 is kept in register 3, flag 1 in register
    // 2, and the third has no register.
    program.translation.flag_registers = {"3", "2", ""};
    // One bit for each flag: 2 is binary 10, so flag 1 starts set and flag 0 clear.
    program.initial_flag_values = 2;
    ASSERT_EQ(load(program), 0) << report.message;
    EXPECT_EQ(memory_of(*app->machine.sim).ram[2], 0x01000000000000) << "flag 1 is set";
    EXPECT_EQ(memory_of(*app->machine.sim).ram[3], 0) << "and flag 0 is not";
}

// Whoever changed them would change the program.
TEST_F(Loader, TakesRegistersThatNobodyCanChangeThen) {
    for (const char* model : {"38e", "38c"}) {
        open(model);
        qd_program program = steps_of(model, {});
        // Eight steps cost no register, and after that each seven steps or part of them take one.
        // 9 and 15 steps take one, 16 take two, and 99 take (99 - 8) / 7 = 13, which leaves 7 of
        // the 20.
        for (const auto& [steps, left] : {std::pair{8, 20}, {9, 19}, {15, 19}, {16, 18}, {99, 7}}) {
            program.steps.assign(static_cast<size_t>(steps), steps_of(model, {"51"}).steps[0]);
            ASSERT_EQ(load(program), 0) << report.message;
            for (int n = 0; n < 20; ++n) {
                // The second ten have a point in their names: 13 becomes R.3.
                const std::string name = (n < 10 ? "R" : "R.") + std::to_string(n % 10);
                std::string error;
                EXPECT_EQ(qd_register_set(*app, row_kind::user, name, "1", error), n < left)
                    << steps << " steps, " << name;
                EXPECT_EQ(error, n < left ? "" : name + " holds steps of the program.");
            }
        }
    }
}

// Half a program would be written back by the next Apply.
TEST_F(Loader, ReadsAllOfAProgramOrNothing) {
    for (const char* model : {"25", "15c", "12c", "67", "95c"}) {
        open(model);
        const auto& catalog = qd_progmem_mnemonic_catalog(model);
        qd_program program;
        program.model = model;
        program.steps.assign(catalog.begin(), catalog.begin() + 20);
        ASSERT_EQ(load(program), 0) << report.message;
        const auto read = [&] {
            return profile_for(model)->slots ? qd_hp95c_read_program(*app, 'A')
                                             : qd_program_snapshot_readback(*app, 512);
        };
        // The length of an undisturbed readback is the measure, not the 20 steps loaded, as
        // unfilled steps may be shown too.
        const size_t all = read()->size();
        for (int slip = 1; slip < 30; ++slip) {
            memory().slips = slip;
            const auto steps = read();
            // Giving nothing is allowed, and so is a full readback; only a shorter one is wrong.
            EXPECT_TRUE(!steps || steps->size() >= all) << model << " misses key " << slip;
        }
    }
}

TEST_F(Loader, FillsTheMemoryOfAnHP55) {
    open("55");
    ASSERT_EQ(load(steps_of("55", {"31", "12", "-07"})), 0) << report.message;
    EXPECT_EQ(report.entered, 3);
    EXPECT_EQ(report.readback_text, "01  31\n02  12\n03  -07\n");
    // The report's text has just the three steps entered, while the calculator shows its whole
    // memory of 49.
    EXPECT_EQ(qd_program_snapshot_readback(*app, 99)->size(), 49u);
}

TEST_F(Loader, FillsSlotsOfAnHP95C) {
    open("95c");
    auto program = steps_of("95c", {"44", "42", "41", "21"});
    // The second step gets no bank and so stays in B, after the first.
    program.steps[0].bank = 'B';
    program.steps[2].bank = program.steps[3].bank = 'D';
    ASSERT_EQ(load(steps_of("95c", {"22"})), 0);
    ASSERT_EQ(load(program, {.slot = 'B'}), 0) << report.message;
    EXPECT_EQ(report.readback_text, "B-001  44\nB-002  42\nD-001  41\nD-002  21\n");
    EXPECT_EQ(readback_text(*qd_hp95c_read_program(*app, 'A')), "A-001  22\n")
        << "it was not named";
    // Changed behind the calculator's back, so that its memory counts more steps than the display
    // shows. The readback must then give nothing.
    memory().ram[50] = 3;
    EXPECT_FALSE(qd_hp95c_read_program(*app, 'B')) << "the display shows two of three steps";
    program.steps[3].bank = 'B';
    EXPECT_EQ(load(program), 5);
    EXPECT_EQ(report.message,
              "Listing line 5: each HP-95C program A through D must occupy a single block.");
}
}  // namespace
