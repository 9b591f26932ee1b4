// What a window does, through the only door that it has.
#include <gtest/gtest.h>

#include "../core/mini_calculator.h"
#include "bridge/qdq.h"

namespace {
TEST(Door, LeadsFromTheCatalogToARunningCalculator) {
    const MiniCalculator mini;
    mini.add("15c", "15c", MiniCalculator::skin("15c"));
    mini.add("15c-night", "15c", MiniCalculator::skin("15c"));
    mini.add("12c-old", "12c", MiniCalculator::skin("12c"));
    // The three added here and the mini calculator itself. Entries count from 0, so item 4 below
    // is just past the end.
    ASSERT_EQ(qdq_catalog_scan(mini.root), 4u);
    EXPECT_EQ(qdq_catalog_names(), "12c 15c mini");
    EXPECT_EQ(qdq_catalog_menu_entry(0), "HP-12c (old)");
    // Both 15c entries share one title, and only the first of them gets a line in the menu.
    EXPECT_EQ(qdq_catalog_menu_entry(1), "HP-15c");
    EXPECT_EQ(qdq_catalog_menu_entry(2), std::nullopt) << "the same calculator again";
    EXPECT_EQ(qdq_catalog_item(4), nullptr);
    EXPECT_EQ(qdq_catalog_resolve("hp-mini"), mini.path());
    EXPECT_EQ(qdq_kml_model(mini.path()), "mini");
    // The second path makes a detour through another folder; the comparison must see past the
    // spelling.
    EXPECT_TRUE(qdq_same_path(mini.path(), mini.root + "15c/../mini/mini.kml"));

    EXPECT_FALSE(qdq_open(mini.root + "nothing.kml"));
    EXPECT_NE(qdq_open_error(), "");
    const auto app = qdq_open(*qdq_catalog_resolve("mini"));
    ASSERT_TRUE(app) << qdq_open_error();
    EXPECT_EQ(qdq_model_title(app.get()), "mini");
    EXPECT_EQ(qdq_shown_design_size(app.get()), (qdq_size{200, 200}));

    // The first call draws everything that is pending, so the second has nothing to do and says
    // so. Without it, the change after the key could not be told from the first drawing.
    qdq_draw(app.get());
    EXPECT_FALSE(qdq_draw(app.get()));
    qdq_key(app.get(), 1, '7', true);
    // Gives the machine time to notice the key and change its display.
    qdq_tick(app.get(), 0.2);
    qdq_rect changed;
    EXPECT_TRUE(qdq_draw(app.get(), &changed)) << "the key and the display";
    EXPECT_GT(changed.height, 0);
    // Only the part that changed is reported, not the full 200 rows of the face.
    EXPECT_LT(changed.height, 200);

    EXPECT_TRUE(qdq_hover_control(app.get(), 30, 120));
    EXPECT_FALSE(qdq_hover_control(app.get(), 5, 190));
    EXPECT_TRUE(qdq_skin_control(app.get(), 160, 30));
    EXPECT_TRUE(qdq_skin_drag(app.get(), 20, 20)) << "the display glass";
}
}  // namespace
