// The examples of the page for owners of calculators open as they stand there.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>

#include "base/files.h"
#include "engine/sim.h"
#include "face/kml.h"
#include "face/load.h"

TEST(Page, has_examples_that_open) {
    // A page that cannot be read becomes an empty text; the test then fails at the counts below.
    const std::string page = read_whole(PAGE, 1 << 20).value_or("");
    // A block runs from three backticks, with or without a language in small letters, to the next
    // three. Group 1 is what stands between, and it may hold no backtick.
    const std::regex block("```[a-z]*\\n([^`]*)```");
    int definitions = 0, faces = 0, skins = 0;
    for (std::sregex_iterator at(page.begin(), page.end(), block), end; at != end; ++at) {
        const std::string text = (*at)[1];
        std::string error;
        // The first words of a block decide which reader gets it. Blocks that begin otherwise are
        // passed over.
        if (text.starts_with("<calcdef")) {
            const std::string path = testing::TempDir() + "page.qcf";
            std::ofstream(path) << text;
            EXPECT_TRUE(sim_init(path, {}, error)) << error;
            std::filesystem::remove(path);
            ++definitions;
        } else if (text.starts_with("face 1")) {
            EXPECT_TRUE(qd_face_load_bytes("page.face", text, error)) << error;
            ++faces;
        } else if (text.starts_with("global") || text.starts_with("scancode")) {
            EXPECT_TRUE(read_kml_text(text, error)) << error;
            ++skins;
        }
    }
    // Without the exact counts, an example whose beginning has changed would be skipped and never
    // missed.
    EXPECT_EQ(definitions, 1);
    EXPECT_EQ(faces, 1);
    EXPECT_EQ(skins, 2);
}
