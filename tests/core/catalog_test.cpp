/*
 * Lays out folders of small calculators on disk and checks what a scan makes of them. catalog_scan
 * turns the root folder into ordered entries, catalog_faults takes the same root with those
 * entries and gives a reason for each faulty folder, and catalog_find picks an entry by a name as
 * a user may type it. Results are joined into one text before they are compared, so their order
 * counts as much as their contents.
 */
#include "core/catalog.h"

#include <gtest/gtest.h>

#include "mini_calculator.h"

namespace {
TEST(Catalog, ListsPreparedCalculators) {
    const MiniCalculator mini;
    const std::string skin = MiniCalculator::skin("mini");
    mini.add("mini-adaptive", "mini", skin);
    mini.add("mini-night", "mini", skin);
    // The label in the skin takes precedence: this entry reads "By day", while mini-night gets
    // "night" from the end of its folder's name.
    mini.add("mini-day", "mini", MiniCalculator::skin("mini", "label \"By day\"\n"));
    mini.add("mini-landscape", "mini", skin);  // goes with another one
    mini.add("15c", "15c", MiniCalculator::skin("15c"));
    mini.add("mend", "mend", MiniCalculator::skin("other"));  // for another model
    mini.add("with space", "with space", skin);
    // The order in this file decides that night comes before day. The byte order mark in front
    // must not stick to the first name, or mini-night would not be recognised in the list.
    mini.write("variants.txt", "\uFEFFmini-night\nmini-day\n");

    std::string found;
    for (const auto& entry : catalog_scan(mini.root))
        found += entry.name + " " + entry.folder + " " + entry.variant + "\n";
    EXPECT_EQ(found,
              "15c 15c \n"
              "mini mini-adaptive \n"
              "mini mini \n"
              "mini mini-night night\n"
              "mini mini-day By day\n");
    EXPECT_TRUE(catalog_scan(mini.root + "nowhere").empty());
}

TEST(Catalog, SaysWhichFoldersCannotBeOpened) {
    const MiniCalculator mini;
    const std::string skin = MiniCalculator::skin("mini");
    mini.add("mend", "mend", MiniCalculator::skin("other"));
    mini.add("with space", "with space", skin);
    mini.add("copy", "mini", skin);
    mini.add("mini-landscape", "mini", skin);  // has no fault
    mini.write("skinless/skinless.qcf", "");
    mini.write("mini-bare/mini.kml", skin);
    mini.write("notes/read me.txt", "no calculator");
    // The length is given because the text has a NUL inside: without the 12, the string would end
    // after the four bytes in front of it.
    mini.add("binary", "binary", std::string("\x89PNG\0\x01 model", 12));
    mini.add("faceless", "faceless", MiniCalculator::skin("faceless"));
    mini.write("faceless/mini.face", "face 1\nsize 200\n");
    mini.add("unplugged", "unplugged", MiniCalculator::skin("unplugged"));
    std::filesystem::remove(mini.root + "unplugged/unplugged.qcf");
    // A link to nowhere still has a name in the folder but cannot be opened, which gives "cannot
    // be read" and not "is missing". The file has to be removed first, since a link cannot be
    // created over it.
    std::filesystem::create_symlink("/gone/disk", mini.root + "unplugged/unplugged.qcf");
    mini.add("broken", "broken", MiniCalculator::skin("broken"));
    mini.write("broken/broken.qcf",
               "<calcdef version='1.0' arch='nut' platform='x' model='broken'/>");

    std::string found;
    for (const auto& fault : catalog_faults(mini.root, catalog_scan(mini.root)))
        found += fault.folder + ": " + fault.reason + "\n";
    EXPECT_EQ(found,
              "binary: binary.kml: This is no skin, for it is no text.\n"
              "broken: broken.qcf: Unknown platform x\n"
              "copy: The folder and its files need one name, such as mini.\n"
              "faceless: mini.face:2: Declare the face size immediately after the format version.\n"
              "mend: The skin is for another model, \"other\".\n"
              "mini-bare: Its definition, mini.qcf, is missing.\n"
              "skinless: Its skin, skinless.kml, is missing.\n"
              "unplugged: Its definition, unplugged.qcf, cannot be read.\n"
              "with space: The folder's name may have letters, digits, - and _ alone.\n");

    // Scans anew at each call, so that changed files are seen. The colon in the pattern picks
    // faults inside a definition, such as "broken.qcf: Unknown platform x", and passes over
    // "unplugged.qcf, cannot be read".
    const auto broken = [&] {
        std::string folders;
        for (const auto& fault : catalog_faults(mini.root, catalog_scan(mini.root)))
            if (fault.reason.find(".qcf: ") != std::string::npos) folders += fault.folder + " ";
        return folders;
    };
    mini.write("broken/broken.qcf", MiniCalculator::definition);
    EXPECT_EQ(broken(), "") << "mended";
    mini.write("mini/mini.qcf", "<calcdef version='1.0' arch='nut' platform='x' model='mini'/>");
    EXPECT_EQ(broken(), "mini ");
}

TEST(Catalog, FindsCalculatorsByName) {
    const MiniCalculator mini;
    mini.add("mini-adaptive", "mini", MiniCalculator::skin("mini"));
    mini.add("15c", "15c", MiniCalculator::skin("15c"));
    const auto entries = catalog_scan(mini.root);
    // Case does not matter, and "hp" with or without a separator may precede the model, but is no
    // name by itself. For "mini" there are two folders, and the adaptive one wins.
    const std::pair<const char*, const char*> cases[] = {
        {"mini", "mini-adaptive"},
        {"MINI-Adaptive", "mini-adaptive"},
        {"15C", "15c"},
        {"hp15c", "15c"},
        {"HP-15c", "15c"},
        {"hp_15c", "15c"},
        {"", "none"},
        {"hp", "none"},
        {"16c", "none"},
    };
    for (const auto& [name, folder] : cases) {
        const auto* entry = catalog_find(entries, name);
        EXPECT_EQ(entry ? entry->folder : "none", folder) << name;
    }
}
}  // namespace
