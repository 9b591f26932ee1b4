/*
 * Checks the listing and size-limited reading of files in a temporary folder, and the numbering of
 * file names.
 */
#include "base/files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

namespace {

TEST(Files, AreReadWhenTheyAreFiles) {
    std::string folder = std::filesystem::temp_directory_path() / "qdq-base-XXXXXX";
    ASSERT_TRUE(mkdtemp(folder.data()));
    std::ofstream(folder + "/b") << "text";
    // An ordinary open for reading would wait here for a writer and hang the test.
    ASSERT_EQ(mkfifo((folder + "/a").c_str(), 0600), 0);
    EXPECT_EQ(names_in(folder), (std::vector<std::string>{"a", "b"}));
    // The limit is inclusive: four bytes pass with 4 and are refused, not shortened, with 3.
    EXPECT_EQ(read_whole(folder + "/b", 4), "text");
    EXPECT_FALSE(read_whole(folder + "/b", 3));
    EXPECT_FALSE(read_whole(folder + "/a", 4)) << "a pipe that nobody writes to";
    std::filesystem::remove_all(folder);
    EXPECT_TRUE(names_in(folder).empty());
}

TEST(Files, GetNumbersThatFitIntoTheirNames) {
    EXPECT_EQ(numbered_name("math.1.mod", 2), "math.1-2.mod");
    // "-12" would make 258 of these 255 characters, so the stem is cut to 243: 243 + 3 + 4 = 250.
    const std::string longest = numbered_name(std::string(251, 'x') + ".mod", 12);
    EXPECT_EQ(longest.size(), 250u);
    EXPECT_TRUE(longest.ends_with("xx-12.mod"));
}

}  // namespace
