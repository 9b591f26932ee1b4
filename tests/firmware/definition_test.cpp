// A definition from a template and a dump of somebody's ROM.
#include "definition.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "engine/memory.h"
#include "engine/tables.h"
#include "object_file.h"

namespace {

// The sizes count words: the low ROM has the addresses 0 and 1, the high one 0x1000 to 0x100F.
const char* const template_text = R"(<calcdef version="1.0" arch="nut" platform="voyager" model="x">
<chip id="cpu" type="nut_cpu"><inst_clock freq="215000"/></chip>
<chip id="low" type="nut_rom"><memory addr_space="inst" base_addr="0" size="2"/></chip>
<chip id="high" type="nut_rom"><memory addr_space="inst" base_addr="0x1000" size="16"/></chip>
</calcdef>)";

struct dump : testing::Test {
    // Declared before the two paths, which are built from it when the object is initialized.
    const std::string folder = testing::TempDir() + "definition_test";
    const std::string template_path = folder + "/x.qcf.in";
    const std::string result_path = folder + "/x.qcf";

    dump() {
        std::filesystem::create_directories(folder);
        // The stream is a temporary, so the file is closed and complete at the end of this
        // statement, before make reads it.
        std::ofstream(template_path) << template_text;
    }
    ~dump() override { std::filesystem::remove_all(folder); }

    // The first step that fails leaves its reason in error and keeps the later ones from running.
    // An empty string means that the result was written.
    std::string make(const std::string& object_file) const {
        std::string error;
        definition d = definition::read(template_path, error);
        const auto words = read_object_file(object_file, d.arch(), error);
        if (error.empty()) d.put(words, error);
        if (error.empty() && !d.write(result_path)) error = "not written";
        return error;
    }
};

}  // namespace

TEST_F(dump, becomes_a_calculator) {
    // One text with several forms: a remark, line ends with a carriage return, a blank or a tab
    // before the word, and small letters as digits. The last address is the last word of the high
    // ROM.
    ASSERT_EQ(make("# my ROM\r\n0000:123\r\n0001: 3E0\r\n100f\t2aa\r\n"), "");
    std::string error;
    const auto sim = sim_init(result_path, {}, error);
    ASSERT_TRUE(sim) << error;
    EXPECT_EQ(sim_read_rom(*sim, 0, 0x0000), 0x123);
    EXPECT_EQ(sim_read_rom(*sim, 0, 0x0001), 0x3E0);
    EXPECT_EQ(sim_read_rom(*sim, 0, 0x100F), 0x2AA);
}

TEST_F(dump, is_refused_with_the_reason) {
    const std::string wanted =
        ". A dump has one word a line, its address in front: 0123:3e0, in hexadecimal. "
        "docs/calculators.md shows the forms";
    // Two digits are too few for a word, so 3E is refused rather than read as 03E.
    EXPECT_EQ(make("0000:123\n0001:3E\n0002:\n"), "line 2 holds no word" + wanted);
    // Ten bits reach up to 3FF, and 4E0 lies above that.
    EXPECT_EQ(make("0000:123\n0001:4E0\n"), "line 2 has a word of more than ten bits" + wanted);
    EXPECT_EQ(make("0000:123\n0000:123 # again\n0000:124\n"),
              "line 3 has another word for an address that was there before" + wanted);
    // The length has to be given, because the text begins with a zero byte and would otherwise end
    // there.
    EXPECT_EQ(make({"\0\1\2\3\0\1", 6}), "this is no text file" + wanted);
    // The dump itself is well formed, so the advice about its form is absent. The low ROM ends at
    // address 1.
    EXPECT_EQ(make("0002:123\n"), "the definition has no ROM at $0002");
    EXPECT_EQ(make("# nothing\n"), "there is no word in it" + wanted);
}
