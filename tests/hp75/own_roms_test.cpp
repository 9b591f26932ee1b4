// BASIC, for those who have an HP-75's ROMs: name their folder in QD_HP75_ROMS.
#include <cstdlib>
#include <filesystem>

#include "hp75_machine.h"

namespace {

namespace fs = std::filesystem;

TEST_F(Hp75Machine, AddsInBasicWithItsOwnRoms) {
    const char* roms = std::getenv("QD_HP75_ROMS");
    if (!roms) GTEST_SKIP() << "QD_HP75_ROMS names no folder.";
    const fs::path alone =
        fs::path(testing::TempDir()) / "hp75_own_roms" / "75";  // no ROMs near it
    fs::create_directories(alone);
    fs::copy_file(HP75_DEFINITION, alone / "75c.qcf", fs::copy_options::overwrite_existing);
    sim = fresh(alone / "75c.qcf");
    ASSERT_TRUE(sim) << error;
    EXPECT_EQ(machine().rom_message, "") << roms;
    run(5);
    type("2+3\r");
    run(2);
    EXPECT_NE(shown().find('5'), std::string::npos) << shown();
    fs::remove_all(alone.parent_path());
}

}  // namespace
