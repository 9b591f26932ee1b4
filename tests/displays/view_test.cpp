// The calculator that comes with the program, shown in other ways and as before again; and what
// cannot be shown.
#include <filesystem>
#include <functional>

#include "faces.h"
#include "programs.h"

namespace {

// Keeps one calculator open for a test. A fatal failure in SetUp keeps the test's body from
// running, so the body may use app without asking again.
class Views : public testing::Test {
protected:
    void SetUp() override {
        app = qdq_open(RPN_FOLDER "rpn.kml");
        ASSERT_TRUE(app) << qdq_open_error();
    }
    // Lets 0.16 seconds pass in ten small steps before the one draw, so that a key or a change of
    // view has taken effect in the picture.
    void run() {
        for (int n = 0; n < 10; ++n) qdq_tick(app.get(), 0.016);
        qdq_draw(app.get());
    }
    // Gives a copy, since the pointer leads to the calculator's own picture and a comparison needs
    // the one from before a change as well.
    std::vector<uint32_t> pixels() {
        run();
        const uint32_t* first = qdq_pixels(app.get());
        return {first, first + qdq_width(app.get()) * qdq_height(app.get())};
    }
    qdq_app_ref app;
};

TEST_F(Views, LoseNothing) {
    std::string error;
    ASSERT_TRUE(qdq_overlay_open_library(OVERLAYS, error)) << error;
    ASSERT_TRUE(qdq_overlay_choose(app.get(), 0, error)) << error;
    ASSERT_TRUE(qdq_fit(app.get(), 600, 470));
    run();
    // Time passes both while a key is down and after it is up, so that the calculator notices each
    // of them. The underscore changes the sign: the text expected below begins with a minus.
    for (const char key : std::string("1234.5_")) {
        qdq_key(app.get(), 1, key, true);
        run();
        qdq_key_release(app.get(), 1);
        run();
    }
    const std::string text = qdq_display_text(app.get());
    EXPECT_EQ(text, "-1,234.5     ");
    // The reference for everything below. It is taken after the typing, the fit to 600 by 470 and
    // the choice of the overlay, so all of these have to survive each change.
    const auto before = pixels();
    const int width = qdq_width(app.get()), height = qdq_height(app.get());

    using Change = std::function<void(qdq_app*, bool there)>;
    // With true a change is made, with false it is taken back. For the portrait, taking back means
    // fitting to 600 by 470 again, so these numbers must agree with the first fit above.
    const std::pair<const char*, Change> changes[] = {
        {"portrait",
         [](qdq_app* shown, bool there) { qdq_fit(shown, there ? 350 : 600, there ? 600 : 470); }},
        {"magnified", qdq_set_magnify},
        {"Compact", qdq_set_compact},
        {"host keys", qdq_set_keymap_labels},
    };
    const auto expect_all_back = [&](const std::string& after) {
        EXPECT_EQ(pixels(), before) << after;
        EXPECT_EQ(qdq_width(app.get()), width) << after;
        EXPECT_EQ(qdq_height(app.get()), height) << after;
    };
    // One change at a time. The picture has to differ in between, or getting the old one back
    // would prove nothing; the number and the overlay must stay meanwhile.
    for (const auto& [name, change] : changes) {
        change(app.get(), true);
        EXPECT_NE(pixels(), before) << name;
        EXPECT_EQ(qdq_display_text(app.get()), text) << name;
        EXPECT_EQ(qdq_overlay_choice(app.get()), 0) << name;
        change(app.get(), false);
        expect_all_back(name);
    }
    for (const auto& [name, change] : changes) change(app.get(), true);
    // Takes the changes back in reverse order, the last one first. The index is unsigned, so it is
    // compared before it is lowered: with four changes the body sees 3, 2, 1, 0 and the loop ends
    // without an index below zero.
    for (size_t n = std::size(changes); n-- > 0;) changes[n].second(app.get(), false);
    expect_all_back("everything");
}

// A case swaps one part of the mini calculator for the text and expects exactly this reason.
// "overlay" is no file name but selects the other branch of the test.
struct Refusal {
    const char* file;  // of a sound calculator, or an overlay for it
    std::string text;
    std::string reason;  // behind the skin's folder
};
// GoogleTest finds this by its name and the argument's type, so it has to stay in the namespace of
// Refusal. A failing case is then listed by its reason.
void PrintTo(const Refusal& refusal, std::ostream* out) { *out << refusal.reason; }

const std::string pictures =
    "global model \"mini\" image \"body.png\" end\n"
    "lcd offset 10 10 size 60 20 digits 3 size 20 20 end segment 'a' rect offset 0 0 size 8 8 end "
    "end\n";
std::string face_with(const std::string& line) { return MiniCalculator::face + line; }

class Refusals : public testing::TestWithParam<Refusal> {};
INSTANTIATE_TEST_SUITE_P(
    all, Refusals,
    testing::Values(
        Refusal{"mini.kml", "global\nmodle \"mini\"\nend\n",
                "mini.kml:2: unknown keyword\nmodle \"mini\""},
        Refusal{"mini.kml", "global title \"Mini\" face \"mini.face\" end\n",
                "mini.kml: the skin does not say which calculator model it is for"},
        Refusal{"mini.kml", pictures, "mini.kml: body.png: A referenced skin image is missing."},
        Refusal{"mini.kml", MiniCalculator::skin("mini", "dmstyle\n"),
                "mini.kml: a dot matrix in place of digits needs a face with 11 or 12 "
                "digits and at most 12 annunciators"},
        Refusal{"mini.face", face_with("circle 10 10 5\n"),
                "mini.face:27: Check the statement type and its required fields."},
        Refusal{"mini.face", face_with("font bold \"gone.ttf\"\n"),
                "mini.face:27: cannot read font file: gone.ttf"},
        Refusal{"mini.face", face_with("font bold \"mini.kml\"\n"),
                "mini.face:27: font file is not a usable TrueType font"},
        Refusal{"mini.face", face_with("text 10 190 8 #ffffff left \"計算機\"\n"),
                "mini.face:27: The regular font lacks a character of the text \"計算機\"."},
        Refusal{"overlay", "SIN COS TAN",
                "The overlay cannot be read. Line 1: It is damaged or cut short."},
        Refusal{"overlay", "<overlay><key code='99' text='SIN'/></overlay>",
                "This skin's faceplate cannot take an overlay."},
        Refusal{"overlay", "<overlay><key code='17' text='計'/></overlay>",
                "No font has all characters of the overlay's legend \"計\"."}));

TEST_P(Refusals, SayWhyInASentence) {
    const MiniCalculator mini;
    const auto& [file, text, reason] = GetParam();
    std::string error;
    // Compares the characters; with two plain char pointers, == would compare addresses.
    if (file == std::string("overlay")) {
        // The calculator itself has to open here, so that only the overlay can be refused, and the
        // reason comes through the argument instead of qdq_open_error.
        const auto app = qdq_open(mini.path());
        ASSERT_TRUE(app) << qdq_open_error();
        EXPECT_FALSE(qdq_overlay_choose_text(app.get(), text, error));
    } else {
        // Only this one file is replaced. The calculator's others stay as they were, so the
        // refusal has to come from the text of the case.
        std::filesystem::remove(mini.root + "mini/" + file);
        mini.write(std::string("mini/") + file, text);
        EXPECT_FALSE(qdq_open(mini.path()));
        error = qdq_open_error();
        const std::string folder = mini.root + "mini/";
        // Cuts the folder off only where the message starts with it, so "<folder>mini.kml:2:
        // unknown keyword" becomes "mini.kml:2: unknown keyword". A message without a path stays
        // whole.
        if (error.rfind(folder, 0) == 0) error.erase(0, folder.size());
    }
    EXPECT_EQ(error, reason);
}

}  // namespace
