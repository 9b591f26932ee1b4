/*
 * Puts the names of host keys on the keys of a face and checks which labels are written, where
 * they lie and what they do to the legend below. Labelled loads and resolves a face and applies
 * the labels in its constructor. Labels are appended to the layout, so the index own parts the
 * face's items from theirs.
 */
#include "face/key_labels.h"

#include "face_fixture.h"

namespace {

// A wide key, a narrow one, and a button for the paper. The first key has a legend and a name
// plate.
const std::string keys =
    "face 1\n"
    "size 200 200\n"
    "font regular \"DejaVuSans.ttf\"\n"
    "display 10 10 100 40 #9ca58c #101410\n"
    "digits 2 10 10 20 40\n"
    "segment a 0 0 10 0 10 10\n"
    "key 1 10 100 80 40\n"
    "text 50 120 14 #ff8040 center \"SIN\"\n"
    "tag wordmark\n"
    "text 50 110 6 #ff8040 center \"MAKER\"\n"
    "tag none\n"
    "key 2 100 100 14 40\n"
    "paper 130 10 60 40\n"
    "paperbutton 130 100 60 40\n";

struct Labelled {
    explicit Labelled(const std::vector<qd_key_label>& labels, const std::string& text = keys)
        : face(load_face_text(text)), layout(qd_face_resolve(*face, 200, 200).value()) {
        // Has to be counted before the labels are added, or written() would find none.
        own = layout.items.size();
        qd_face_apply_keymap(labels, layout);
    }
    // What is written on the labels, and between which edges.
    std::string written() const {
        std::string all;
        for (size_t i = own; i < layout.items.size(); ++i)
            if (layout.items[i].kind == QD_ITEM_TEXT) all += layout.items[i].text + " ";
        return all;
    }
    std::unique_ptr<qd_face> face;
    qd_face_layout layout;
    size_t own = 0;
};

TEST(KeyLabels, NameTheHostKeysOfEachKey) {
    const struct {
        const char* what;
        std::vector<qd_key_label> labels;
        const char* written;
    } cases[] = {
        {"two names on a wide key", {{1, "S", "F2"}}, "S F2 "},
        {"a narrow key has room for the first", {{2, "Page Up", "Page Down"}}, "Page Up "},
        {"the paper button, and a key that the face lacks", {{9, "X", ""}, {255, "P", ""}}, "P "},
        {"no name, no label", {{1, "", ""}}, ""},
    };
    // Code 255 stands for the paper button. Code 9 matches no key of the face and is passed over.
    for (const auto& c : cases) EXPECT_EQ(Labelled(c.labels).written(), c.written) << c.what;

    // The key that feeds the paper is labelled as a key.
    std::string shared = keys;
    // Only 26 characters are left from here, and replace() stops at the end of the string.
    shared.replace(shared.find("paperbutton"), 30, "paperbutton key 1\n");
    // The key has one label: its own wins, and that of code 255 shows only when it is alone.
    EXPECT_EQ(Labelled({{1, "S", ""}, {255, "P", ""}}, shared).written(), "S ");
    EXPECT_EQ(Labelled({{255, "P", ""}}, shared).written(), "P ");
}

TEST(KeyLabels, LieOnTheKeyAndDimItsLegend) {
    const Labelled labelled({{1, "Return", "Enter"}});
    for (size_t i = labelled.own; i < labelled.layout.items.size(); ++i) {
        const auto& item = labelled.layout.items[i];
        if (item.kind != QD_ITEM_RECT) continue;
        EXPECT_GE(item.x, 10);
        EXPECT_LE(item.x + item.w, 90);
    }
    // The legend keeps its colour, ff8040, and only its alpha falls from FF to 50.
    EXPECT_EQ(labelled.layout.items[0].fill, 0x50FF8040u);
    EXPECT_EQ(labelled.layout.items[1].fill, 0xFFFF8040u) << "a maker's name stays";
}

}  // namespace
