// Each run of the tests has a folder of its own for what they write: two at once must not meet.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace {

struct OwnFolder : testing::Environment {
    void SetUp() override {
        folder = std::filesystem::temp_directory_path() / "qdq-tests-XXXXXX";
        ASSERT_TRUE(mkdtemp(folder.data()));
        setenv("TMPDIR", folder.c_str(), true);
    }
    void TearDown() override { std::filesystem::remove_all(folder); }
    std::string folder;
};

const auto* own = testing::AddGlobalTestEnvironment(new OwnFolder);

}  // namespace
