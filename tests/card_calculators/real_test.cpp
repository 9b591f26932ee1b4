// For people who have the ROMs: set QDQ_CALCULATORS to a folder with a folder for each calculator.
// An HP-67 and HP-97 record a program on cards of ours and read it back, and an HP-41 with a module
// of its card reader, "card-reader.mod" in that folder, makes a program of the same cards.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "cards/card_file.h"
#include "cards/hp41_reader.h"
#include "cards/library_card.h"
#include "cards/room.h"
#include "core/calculator.h"
#include "core/clock.h"
#include "core/peripherals.h"
#include "core/sockets.h"
#include "engine/modules.h"
#include "listing/reader.h"
#include "programs/program_memory.h"

namespace fs = std::filesystem;

namespace {

// Null when the variable is unset or qd_open fails. The reason in error is dropped, so a
// calculator that is absent is passed over and not reported.
std::unique_ptr<qdq_app> open(const std::string& model) {
    const char* folder = std::getenv("QDQ_CALCULATORS");
    std::string error;
    auto app = folder ? qd_open(fs::path(folder) / model / (model + ".kml"), error) : nullptr;
    if (app) qd_run(*app, 200000);
    return app;
}

std::vector<std::string> codes(const qd_program& program) {
    std::vector<std::string> all;
    for (const auto& step : program.steps) all.push_back(codes_of(step));
    return all;
}

TEST(RealCardReaders, KeepPrograms) {
    // The sockets are shared state, so they are emptied before the card functions are plugged in.
    sockets() = {};
    plug_in_cards();
    int tried = 0;
    for (const std::string model : {"67", "97"}) {
        SCOPED_TRACE(model);
        auto app = open(model);
        if (!app) continue;
        ++tried;
        std::string message;
        auto program =
            qd_program_parse("# model: 67\n001 31 25 11\n002 33 01\n003 35 22\n", message);
        // Each model gets three steps in its own key codes, few enough for one side of a card.
        if (model == "97")
            program = qd_program_parse("# model: 97\n001 21 11\n002 35 01\n003 24\n", message);
        ASSERT_TRUE(program) << message;
        translation_report report;
        const auto sides = qd_magcard_stamp_program(*app, *program, report);
        ASSERT_EQ(sides.size(), 1u) << report.message;
        const std::string folder = testing::TempDir();
        ASSERT_TRUE(qd_magcard_write(folder + "card.xml", sides[0]));

        qd_card_library library;
        library.directory = folder;
        library.entries.emplace_back();
        library.entries[0].hp65 = false;
        library.entries[0].file = "card.xml";
        library.entries[0].id = "CARD";
        // The calculator is opened anew, so the steps read back below must come from the card and
        // not from memory left by the recording.
        app = open(model);
        ASSERT_TRUE(qd_card_load(*app, library, library.entries[0], message)) << message;
        const auto back = qd_progmem_read(*app, message);
        ASSERT_TRUE(back) << message;
        auto read = codes(*back);
        // Program memory may hold more steps than were recorded, so only the first three are
        // compared. Were there fewer, resize would add empty strings and the comparison would
        // fail.
        read.resize(program->steps.size());
        EXPECT_EQ(read, codes(*program));

        const auto hp41 = open("41cx");
        // getenv cannot be null here, as open(model) gave a calculator above. The HP-41 part is
        // optional: without the calculator or the module, the loop goes on.
        const std::string reader = std::string(std::getenv("QDQ_CALCULATORS")) + "/card-reader.mod";
        if (!hp41 || !fs::exists(reader)) continue;
        ASSERT_TRUE(sim_install_module(*hp41->machine.sim, reader, 4, false, message)) << message;
        EXPECT_FALSE(qd_hp41_card_program(*hp41, sides, report).empty()) << report.message;
    }
    if (!tried) GTEST_SKIP() << "QDQ_CALCULATORS names no folder with an HP-67 or HP-97.";
}

}  // namespace
