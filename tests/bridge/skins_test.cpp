// Choosing among the skins of a calculator, as a window's menus do.
#include <gtest/gtest.h>

#include "../core/mini_calculator.h"
#include "bridge/qdq.h"

namespace {

// A calculator with a night skin of its own, and two packs, of which one has a faulty manifest.
class Skins : public testing::Test {
protected:
    // The order matters: the files exist before the scan, and the packs are added to the scanned
    // catalog before the calculator is opened.
    void SetUp() override {
        const std::string skin = MiniCalculator::skin("mini");
        mini.add("mini-night", "mini", skin);
        // Of the four skins two can be used here: one is for another model and one names a file
        // that does not exist. WORN.KML is stored in small letters, so names must match regardless
        // of case.
        pack("photos", R"(<pack name="Photos" kind="Vector">
            <skin model="mini" file="front.kml"/>
            <skin model="mini" variant="Worn" file="WORN.KML"/>
            <skin model="97" file="front.kml"/>
            <skin model="mini" variant="Lost" file="lost.kml"/>
            </pack>)");
        // Its only skin points to a file outside the folder of the pack.
        pack("broken", R"(<pack name="Broken"><skin model="mini" file="../mini.kml"/></pack>)");
        ASSERT_EQ(qdq_catalog_scan(mini.root), 2u);
        qdq_catalog_pacs(mini.root + "packs");
        // A folder that does not exist adds nothing and does no harm.
        qdq_catalog_pacs(mini.root + "nowhere");
        app = qdq_open(mini.path());
        ASSERT_TRUE(app) << qdq_open_error();
    }
    void pack(const std::string& name, const std::string& manifest) const {
        const std::string place = "packs/" + name;
        mini.add(place, "front", MiniCalculator::skin("mini"));
        mini.write(place + "/worn.kml", MiniCalculator::skin("mini"));
        mini.write(place + "/MANIFEST.XML", manifest);  // as DOS wrote names
        // Takes the calculator definition away, so the skins of a pack can only open with that of
        // the calculator itself.
        std::filesystem::remove(mini.root + place + "/front.qcf");
    }
    std::string photos(const std::string& file) const { return mini.root + "packs/photos/" + file; }
    // A line a choice; the current one is marked.
    std::string choices(const std::string& current, bool all) const {
        // With all set, a pack is one line; otherwise the variants of the skin family that is
        // current are listed.
        std::string text;
        for (const auto& one : qdq_skin_choices(app.get(), current, all))
            text += one.label + (one.current ? " *" : "") + (one.own ? " (own)\n" : "\n");
        return text;
    }

    MiniCalculator mini;
    qdq_app_ref app;
};

TEST_F(Skins, OffersTheCalculatorsOwnAndThoseOfPacks) {
    // Two from the scan, and the front and worn skins of the photo pack.
    EXPECT_EQ(qdq_catalog_count(), 4u);
    EXPECT_EQ(qdq_catalog_names(), "mini");
    const std::string packs = "Photos (Vector, Landscape, 2 Variants)";
    EXPECT_EQ(choices(mini.path(), true), "Default * (own)\n" + packs + "\n");
    EXPECT_EQ(choices(mini.path(), false), "Default * (own)\nnight\n");
    // The pack is marked as current although its second variant is the one in use.
    EXPECT_EQ(choices(photos("worn.kml"), true), "Default (own)\n" + packs + " *\n");
    EXPECT_EQ(choices(photos("worn.kml"), false), "Photos\nWorn *\n");

    std::string message;
    ASSERT_TRUE(qdq_select_skin(app.get(), photos("worn.kml"), message)) << message;
    EXPECT_FALSE(qdq_select_skin(nullptr, photos("worn.kml"), message));
    EXPECT_EQ(message, "Open a calculator first.");
    EXPECT_TRUE(qdq_open(photos("front.kml"))) << "with the definition of the calculator's own";
}

TEST_F(Skins, RemembersAChoiceByName) {
    // Each path is turned into a name and back. The default skin is the exception on the way back:
    // its name is no variant, so nothing is returned.
    const struct {
        std::string path, name;
        bool variant;
    } cases[] = {
        {mini.path(), "mini", false},
        {mini.root + "mini-night/mini.kml", "mini-night", true},
        {photos("front.kml"), "mini-pac-Photos", true},
        {photos("worn.kml"), "mini-pac-Photos-Worn", true},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(qdq_skin_folder(c.path), c.name);
        EXPECT_EQ(qdq_variant_path("mini", c.name),
                  c.variant ? std::optional(c.path) : std::nullopt);
    }
    EXPECT_EQ(qdq_skin_folder("elsewhere.kml"), std::nullopt);
    EXPECT_EQ(qdq_variant_path("15c", "mini-night"), std::nullopt) << "of another calculator";
    EXPECT_EQ(qdq_default_skin("mini"), mini.path());
    EXPECT_EQ(qdq_default_skin("15c"), std::nullopt);
}

TEST_F(Skins, SaysWhatBecameOfEachPack) {
    // The report looks for packs in a folder of this name next to the one it is given.
    std::filesystem::rename(mini.root + "packs", mini.root + "faceplate-pacs");
    const std::string report = qdq_debug_pacs(mini.root + "mini");
    // It counts the skins that a manifest lists, so "4 skins" includes the unusable ones, and a
    // refused pack is named with its reason.
    for (const char* part : {"Faceplate pacs searched beside faceplates in ",
                             "photos: Photos, 4 skins", "broken: Each of its skins needs"})
        EXPECT_NE(report.find(part), std::string::npos) << report;
    // No packs lie beside the first folder, so the hit can only come from the second argument.
    EXPECT_NE(
        qdq_debug_pacs("/nowhere/calculators", mini.root + "faceplate-pacs").find("photos: Photos"),
        std::string::npos)
        << "the user's own";
    EXPECT_EQ(qdq_debug_pacs(""), "");
}

TEST_F(Skins, FindsThePartnerInTheOtherOrientation) {
    // All skins so far are equally wide and high, so none counts as the other orientation.
    EXPECT_EQ(qdq_paired_orientation(app.get(), mini.path()), std::nullopt);
    mini.add("mini-portrait", "mini", MiniCalculator::skin("mini"));
    std::string tall = MiniCalculator::face;
    // The replaced text is 12 characters long. With 300 rows for 200 columns the face is now
    // taller than wide.
    tall.replace(tall.find("size 200 200"), 12, "size 200 300");
    mini.write("mini-portrait/mini.face", tall);
    EXPECT_EQ(qdq_paired_orientation(app.get(), mini.path()), mini.root + "mini-portrait/mini.kml");
}

TEST_F(Skins, DrawsCalculatorsAsIcons) {
    // The model is found regardless of case, and each size asked for gives one square picture.
    const auto icons = qdq_model_icons("MINI", {16, 64});
    ASSERT_EQ(icons.size(), 2u);
    ASSERT_EQ(icons[1].size(), 64u * 64u);
    // Row 32, column 8 of 64 corresponds to about (25, 100) on the face of 200 by 200.
    EXPECT_EQ(icons[1][32 * 64 + 8], 0xFF0000FF) << "its first key";
    EXPECT_TRUE(qdq_model_icons("nothing", {16}).empty());
    EXPECT_TRUE(qdq_model_icons("mini", {0}).empty());
}

}  // namespace
