/*
 * Offers module files from several folders to keep_module_file and checks the path it returns and
 * what is then on disk. The cases share one module folder and run in order, so a later one depends
 * on the copies made by those before it. Refusals are checked last, by the text of the error.
 */
#include "core/module_files.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "core/calculator.h"
#include "core/settings.h"
#include "mini_calculator.h"

namespace {

TEST(ModuleFiles, AreKeptWhereSavedStatesFindThem) {
    const MiniCalculator mini;
    std::string error;
    const auto app = qd_open(mini.path(), error);
    ASSERT_TRUE(app) << error;
    settings().user_modules = mini.root + "user/modules";  // made when it is needed
    mini.write("modules/shipped.mod", "shipped");
    mini.write("disk/math.mod", "mathematics");
    mini.write("disk/math.mod.sym", "names");
    // It has the bytes of shipped.mod under another name, so the match has to come from the
    // contents.
    mini.write("disk/copy.mod", "shipped");
    mini.write("disk/Shipped.MOD", "a newer one");
    mini.write("stick/math.mod", "more mathematics");

    const std::string kept = settings().user_modules + "/math";
    // The second row repeats the first and must not make another copy. The third finds math.mod
    // taken by different contents and gets -2. Shipped.MOD clashes with shipped.mod although the
    // case differs.
    const struct {
        const char *file, *reason;
        std::string place;
    } cases[] = {
        {"disk/math.mod", "from elsewhere", kept + ".mod"},
        {"disk/math.mod", "once", kept + ".mod"},
        {"stick/math.mod", "another of the same name", kept + "-2.mod"},
        {"disk/copy.mod", "the program brings it", mini.root + "modules/shipped.mod"},
        {"disk/Shipped.MOD", "the program brings another one of the name",
         settings().user_modules + "/Shipped-2.MOD"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(keep_module_file(*app, mini.root + c.file, error), c.place) << c.reason << error;
    EXPECT_EQ(read_whole(kept + "-2.mod", 100), "more mathematics");
    EXPECT_EQ(read_whole(kept + ".mod.sym", 100), "names");
    // The module itself is unchanged, so its path stays, but the names file beside it must still
    // be refreshed.
    mini.write("disk/math.mod.sym", "better names");
    EXPECT_EQ(keep_module_file(*app, mini.root + "disk/math.mod", error), kept + ".mod");
    EXPECT_EQ(read_whole(kept + ".mod.sym", 100), "better names");

    EXPECT_FALSE(keep_module_file(*app, mini.root + "disk/gone.mod", error));
    EXPECT_NE(error.find("gone.mod"), std::string::npos);
    // A plain file stands where a parent folder is needed, so the module folder cannot be made.
    mini.write("file", "");
    settings().user_modules = mini.root + "file/modules";
    mini.write("disk/new.mod", "new");
    EXPECT_FALSE(keep_module_file(*app, mini.root + "disk/new.mod", error));
    EXPECT_NE(error.find("cannot be copied"), std::string::npos);
    // Settings are shared by the whole process and would reach later tests.
    settings().user_modules.clear();
}

}  // namespace
