// For people who have the ROMs: set QDQ_CALCULATORS to a folder with a folder for each calculator.
// Programs are keyed into every one that takes them, and the library's examples are worked through.
// Nothing else can prove how long keys must be held and how steps are shown.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "core/calculator.h"
#include "core/clock.h"
#include "listing/catalog.h"
#include "listing/profiles.h"
#include "listing/reader.h"
#include "programs/hp41/files.h"
#include "programs/key_script.h"
#include "programs/loader.h"
#include "programs/readback.h"

namespace fs = std::filesystem;

namespace {
// A folder without a definition, such as faceplates/rpn, is no calculator yet.
bool has_definition(const fs::path& folder) {
    // Only the folder itself is searched, not those inside it.
    for (const auto& file : fs::directory_iterator(folder))
        if (file.path().extension() == ".qcf") return true;
    return false;
}

// A missing folder gives an empty list rather than an exception. Links are followed, so
// calculators may be kept elsewhere, and the result is sorted because directories are listed in no
// fixed order.
std::vector<fs::path> skins(const fs::path& folder) {
    std::vector<fs::path> found;
    if (!fs::is_directory(folder)) return found;
    const auto links_too = fs::directory_options::follow_directory_symlink;
    for (const auto& file : fs::recursive_directory_iterator(folder, links_too))
        if (file.path().extension() == ".kml" && has_definition(file.path().parent_path()))
            found.push_back(file.path());
    std::sort(found.begin(), found.end());
    return found;
}

void key_in_everything(qdq_app& app, const std::string& model) {
    const auto& catalog = qd_progmem_mnemonic_catalog(model);
    const int most = qd_program_max_steps(model);
    // A model without a fixed limit gets portions of 200 steps; the others get as many as they
    // hold.
    const size_t size = most ? static_cast<size_t>(most) : 200;
    for (size_t first = 0; first < catalog.size(); first += size) {
        qd_program program;
        program.model = model;
        program.steps.assign(
            catalog.begin() + static_cast<long>(first),
            catalog.begin() + static_cast<long>(std::min(first + size, catalog.size())));
        translation_report report;
        // A failed portion does not end the loop, so one run shows which others fail.
        EXPECT_EQ(qd_program_load(app, program, {}, report), 0) << model << ": " << report.message;
    }
}

// Each .txt listing is loaded and then worked by the .keys script of the same name beside it.
// Models without a folder have no examples.
void work_through_examples(qdq_app& app, const std::string& model) {
    const fs::path folder = fs::path(TEST_DATA "/../../programs") / model;
    if (!fs::exists(folder)) return;
    for (const auto& file : fs::directory_iterator(folder)) {
        if (file.path().extension() != ".txt") continue;
        std::string error;
        const auto program = qd_program_read_file(file.path(), "", error);
        ASSERT_TRUE(program) << error;
        translation_report report;
        // A listing that cannot be loaded ends the examples of this calculator, since its script
        // would run on the wrong program. The test goes on with the next calculator.
        ASSERT_EQ(qd_program_load(app, *program, {}, report), 0) << report.message;
        // A copy, because replace_extension() changes the path in place and the messages below
        // still need the listing's own.
        auto script = file.path();
        std::ifstream keys(script.replace_extension(".keys"));
        const std::string text{std::istreambuf_iterator<char>(keys), {}};
        const auto result = qd_script_run(app, text);
        EXPECT_EQ(result.code, 0) << file.path() << ": " << result.message << "\n" << result.log;
    }
}

// Its programs go into its memory, which the operating system has to make first.
void work_through_hp41_examples(qdq_app& app, const std::string& model) {
    qd_run(app, 20000);
    for (const auto& file : fs::directory_iterator(TEST_DATA "/../../programs/41c")) {
        if (file.path().extension() != ".txt") continue;
        std::string message;
        EXPECT_TRUE(qd_hp41_import_raw_file_report(app, file.path(), message)) << message;
        auto script = file.path();
        std::ifstream keys(script.replace_extension(".keys"));
        std::string text{std::istreambuf_iterator<char>(keys), {}};
        // The examples are shared by the HP-41 models, so the script's first line is replaced by
        // one that names the calculator at hand. The line end stays, as find() stops before it.
        text.replace(0, text.find('\n'), "model: " + model);
        const auto result = qd_script_run(app, text);
        EXPECT_EQ(result.code, 0) << file.path() << ": " << result.message << "\n" << result.log;
    }
}

TEST(RealCalculators, TakeEveryProgram) {
    const char* folder = std::getenv("QDQ_CALCULATORS");
    if (!folder) GTEST_SKIP() << "QDQ_CALCULATORS names no folder with calculators.";
    int tried = 0;
    for (const auto& skin : skins(folder)) {
        std::string error;
        const auto app = qd_open(skin, error);
        if (!app) {
            // Recorded as a failure without leaving the loop, so one broken calculator does not
            // hide the others.
            ADD_FAILURE() << skin << ": " << error;
            continue;
        }
        const std::string model = qd_active_model(*app);
        SCOPED_TRACE(skin);
        // Counts the calculators that have something to try, by adding 0 or 1 for each.
        tried += model.starts_with("41") || qd_program_model_supported(model);
        // An HP-41 takes its examples as raw files into memory, by a way of its own, before it is
        // asked whether the model also takes keyed programs.
        if (model.starts_with("41")) work_through_hp41_examples(*app, model);
        if (!qd_program_model_supported(model)) continue;
        key_in_everything(*app, model);
        work_through_examples(*app, model);
    }
    // A wrong folder would otherwise pass without anything having been tried.
    EXPECT_GT(tried, 0) << "No calculator in " << folder << " takes programs.";
}
}  // namespace
