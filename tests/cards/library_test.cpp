// Card collections: their files, their order, and the two sides of a card.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>

#include "cards/catalog.h"
#include "cards/library_card.h"
#include "cards/library_order.h"
#include "cards/picture/artwork.h"
#include "cards/translation.h"

namespace {

// Gives each test a temporary folder of its own, so that the manifests written by one test can't
// be found by the next. The folder string ends in a slash after SetUp, and the tests rely on that
// when they append bare file names to it.
struct Library : testing::Test {
    std::string folder;
    void SetUp() override {
        // mkdtemp overwrites the six X's in the string's own buffer, so they have to be its last
        // characters. That is why the slash is added after the call.
        folder = std::filesystem::temp_directory_path() / "qdq-library-XXXXXX";
        ASSERT_TRUE(mkdtemp(folder.data()));
        folder += '/';
    }
    void TearDown() override { std::filesystem::remove_all(folder); }
    // Parent folders are made first, which lets a name such as "b/manifest.xml" work in an empty
    // folder. The stream is a temporary that closes at the end of its statement, so the text is on
    // disk before a reader opens it.
    void write(const std::string& name, const std::string& text) const {
        std::filesystem::create_directories(std::filesystem::path(folder + name).parent_path());
        std::ofstream(folder + name) << text;
    }
    // Replaces manifest.xml on each call, so a test can try many libraries in a row. The text in
    // before goes ahead of the root element, where a DOCTYPE belongs.
    std::optional<qd_card_library> open(const std::string& inside, const char* before = "") {
        write("manifest.xml", before + ("<library version='1'>" + inside + "</library>"));
        return qd_card_library_open(folder + "manifest.xml", error);
    }
    std::string error;
};

const std::string pac = "<pac id='p' name='HP-65 Pac'/>";
// Builds a card that is complete by itself. What is passed in more comes after the required
// elements, so a title given there is the second one and tests for duplicates.
std::string card(const std::string& attributes, const std::string& more, const char* id = "A-1") {
    return "<card " + attributes + "><pac>p</pac><id>" + id +
           "</id><title>T</title><file>f.prog</file><provenance>mine</provenance>" + more +
           "</card>";
}

TEST_F(Library, OpensWhenEveryPartIsAsItShouldBe) {
    const std::string one = card("", "");
    const struct {
        std::string inside;
        int cards;  // -1: refused
        const char* error = "";
    } cases[] = {
        {pac, 0},
        {"<source/>", -1, "It has no cards."},
        {pac + "<source/>" + one, 1},
        {one, -1, "Card 1, A-1: There is no \"pac\" with the \"id\" \"p\"."},
        {pac + one + one, -1, "Card 2, A-1: Another card has its \"id\"."},
        {pac + one + card("", "", "A-2"), 2},
        {pac + "<book/>", -1, "\"book\" is unknown."},
        {pac + "\n<card>", -1, "Line 2: It is damaged or cut short."},
        {pac + card("kind='hp67-xml'", "<steps>224</steps>"), 1},
        {pac + card("kind='hp67-xml' angle='rad'", ""), -1,
         "Card 1, A-1: \"angle\" can only be \"rad\", on a card of the HP-65."},
        {pac + card("kind='other'", ""), -1,
         "Card 1, A-1: \"kind\" is \"hp65-prog\" or \"hp67-xml\"."},
        {pac + card("angle='rad' start='resume'", "<steps>0100</steps>"), 1},
        {pac + card("angle='deg'", ""), -1,
         "Card 1, A-1: \"angle\" can only be \"rad\", on a card of the HP-65."},
        {pac + card("", "<steps>101</steps>"), -1, "Card 1, A-1: \"steps\" is a number up to 100."},
        {pac + card("", "<steps></steps>"), -1, "Card 1, A-1: \"steps\" is a number up to 100."},
        {pac + card("", "<label key='A'>x</label><label key='E'>y</label>"), 1},
        {pac + card("", "<label key='A'>x</label><label key='A'>y</label>"), -1,
         "Card 1, A-1: \"label\" is there twice."},
        {pac + card("", "<label key='F'>x</label>"), -1,
         "Card 1, A-1: The \"key\" of a \"label\" is a letter from A to E."},
        {pac + card("", "<label key='AB'>x</label>"), -1,
         "Card 1, A-1: The \"key\" of a \"label\" is a letter from A to E."},
        {pac + card("", "<title>again</title>"), -1, "Card 1, A-1: \"title\" is there twice."},
        {pac + card("", "<title key='A'>again</title>"), -1,
         "Card 1, A-1: \"title\" is there twice."},
        {pac + card("", "<name>" + std::string(32, 'n') + "</name>"), -1,
         "Card 1, A-1: \"name\" has more than 31 bytes."},
        {pac + card("", "<name><b/></name>"), -1, "Card 1, A-1: \"name\" can only hold text."},
        {pac + "<card><pac>p</pac><title>T</title></card>", -1, "Card 1: \"id\" is missing."},
        {pac + "<card><pac>p</pac><id>i</id><title>T</title><file>../f</file>"
               "<provenance>m</provenance></card>",
         -1, "Card 1, i: \"file\" is the name of a file in the same folder."},
    };
    for (const auto& [inside, cards, why] : cases) {
        const auto library = open(inside);
        // A refusal becomes -1, because a library with a pac and no cards opens with a size of 0
        // and must not be confused with it.
        EXPECT_EQ(library ? static_cast<int>(library->entries.size()) : -1, cards) << inside;
        // The same error string serves all rows, so a library that opens must also leave it empty,
        // even right after a row that was refused.
        EXPECT_EQ(error, why) << inside;
    }
    EXPECT_FALSE(open(pac, "<!DOCTYPE library>"));
}

// Takes a library through its whole life: created, filled, labelled, written as text and opened
// again. The second half compares what was read with what was held in memory.
TEST_F(Library, IsMadeByTheUserAndReadAgain) {
    EXPECT_FALSE(qd_card_library_create(folder + "manifest.xml", "", "Mine"));
    auto mine = qd_card_library_create(folder + "manifest.xml", "user-created", "My <cards>");
    ASSERT_TRUE(mine);
    qd_card_entry entry;
    entry.pac = "user-created";
    entry.id = entry.title = "One";
    entry.file = "one.prog";
    entry.provenance = "me";
    entry.rad = true;
    // The highest number of steps that is accepted here; the change to 101 below misses it by one.
    entry.steps = 100;
    ASSERT_TRUE(qd_card_library_add(*mine, entry));
    // Starts from the accepted entry but gives it a new id and file, so that the single change is
    // the only possible reason for a refusal. An accepted copy stays in the library, which is why
    // the call that succeeds comes last and leaves two entries.
    const auto refused = [&](auto change) {
        qd_card_entry other = entry;
        other.id = "Two";
        other.file = "two.prog";
        change(other);
        return !qd_card_library_add(*mine, other);
    };
    EXPECT_TRUE(refused([](auto& e) { e.id = "One"; }));
    // Differs from "one.prog" in case alone. It counts as the same file, as it would on a file
    // system that ignores case.
    EXPECT_TRUE(refused([](auto& e) { e.file = "ONE.prog"; }));
    EXPECT_TRUE(refused([](auto& e) { e.file = "a/b"; }));
    EXPECT_TRUE(refused([](auto& e) { e.pac = "other"; }));
    EXPECT_TRUE(refused([](auto& e) { e.steps = 101; }));
    EXPECT_TRUE(refused([](auto& e) { e.title = "\x01"; }));
    EXPECT_FALSE(refused([](auto& e) { e.name = "second"; }));

    // Four lines are one too many for a label; the three lines of "1\n2\n3" are accepted further
    // down.
    EXPECT_FALSE(qd_card_library_set_labels(*mine, 0, {"1\n2\n3\n4", "", "", "", ""}));
    // The library has entries 0 and 1, so 2 is the first index past its end.
    EXPECT_FALSE(qd_card_library_set_labels(*mine, 2, {}));
    // These labels need care on their way through XML: an ampersand that must be escaped, line
    // breaks that must survive, and a sign outside ASCII.
    ASSERT_TRUE(qd_card_library_set_labels(*mine, 0, {"a & b", "", "1\n2\n3", "", "√"}));
    write("manifest.xml", qd_card_library_text(*mine));
    const auto again = qd_card_library_open(folder + "manifest.xml", error);
    ASSERT_TRUE(again && again->entries.size() == 2);
    EXPECT_TRUE(again->user());
    EXPECT_EQ(again->entries[0].labels, mine->entries[0].labels);
    EXPECT_TRUE(again->entries[0].rad);
    EXPECT_EQ(again->entries[1].name, "second");
    // The angle brackets come from the name given at creation, so they must have been escaped in
    // the text and restored by the reader.
    EXPECT_EQ(again->entries[1].pac_name, "My <cards>");
}

// A run of digits is compared by its value, so 7 comes before 10 although the character 7 is
// greater than 1. Leading zeros don't count: "a07b" equals "a7b", and "a007b" against "a7c" is
// decided by b and c. Case is not folded, since "Z" comes before "a".
TEST(CardOrder, CountsNumbersInNames) {
    const struct {
        const char *left, *right;
        int order;
    } cases[] = {{"SD-7", "SD-10", -1}, {"a07b", "a7b", 0}, {"a007b", "a7c", -1}, {"Z", "a", -1},
                 {"a", "a1", -1},       {"a1", "a", 1},     {"0", "00", 0},       {"10", "9", 1},
                 {"1a", "a1", -1},      {"", "", 0}};
    for (const auto& [left, right, order] : cases)
        EXPECT_EQ(qd_natural_compare(left, right), order) << left << ' ' << right;
}

// On its own calculator a pac loses the machine's name, and on an HP-41 it gets it exactly once:
// "Math Pac" and "HP-65 Math Pac" both become "HP-65 Math Pac" on other models that may show them.
// A pac without a name falls back on its id, as "x" does. No label at all means that the pac is
// not for this model.
TEST(CardOrder, NamesPacsForTheCalculator) {
    const struct {
        bool hp65;
        const char *pac, *name, *model, *label;  // null: none
    } cases[] = {
        {false, "standard-hp67-revd", "Standard Pac", "41cx", "HP-67 Standard Pac"},
        {false, "standard-hp67-revd", "Standard Pac", "67", "Standard Pac"},
        {false, "standard-hp67-revd", "Standard Pac", "97", nullptr},
        {false, "standard-hp97-revc", "Standard Pac", "67", nullptr},
        {false, "ul-1", "HP-67/97 Users' Library Solutions: Games", "67", "UL: Games"},
        {false, "ul-1", "HP-67/97 Users' Library Solutions: Games", "41c", "HP-67/97 UL: Games"},
        {false, "x", "", "41c", "HP-67/97 x"},
        {true, "math", "HP-65 Math Pac", "65", "Math Pac"},
        {true, "math", "Math Pac", "41cx", "HP-65 Math Pac"},
        {true, "math", "HP-65 Math Pac", "", "Math Pac"},
        {true, "math", "HP-65 Math Pac", "67", nullptr},
    };
    for (const auto& [hp65, pac_id, name, model, label] : cases) {
        qd_card_entry entry;
        entry.hp65 = hp65;
        entry.pac = pac_id;
        entry.pac_name = name;
        const auto found = qd_card_pac_label(entry, model);
        EXPECT_EQ(found.value_or("none"), label ? label : "none") << pac_id << ' ' << model;
    }
}

TEST(CardInventory, FindsTheCollections) {
    using names = std::vector<std::string>;
    // The first row holds traps for a reader that merely searches the text: a bracket inside a
    // string, an id nested in another object, an escaped quote and an entry without an id, which
    // is skipped. An empty array gives an empty list, while a missing, wrongly typed or cut-off
    // one gives nothing, without the ids read up to there.
    const struct {
        const char* text;
        std::optional<names> found;
    } cases[] = {
        {R"({"v": [1, {"a": "]"}], "card_packs": {"n": -1e3, "collections": [
             {"id": "a", "x": {"id": "no"}}, {"id": "b\"c"}, {"title": "t"}, {"id": "d"}]}})",
         names{"a", "b\"c", "d"}},
        {R"({"card_packs": {"collections": []}})", names{}},
        {R"({"card_packs": {"collections": {}}})", std::nullopt},
        {R"({"card_packs": {"collections": [{"id": "a"})", std::nullopt},
        {R"({"card_packs": {}})", std::nullopt},
        {R"({"other": 1})", std::nullopt},
        {R"({"a": "unfinished)", std::nullopt},
        {"{", std::nullopt},
        {"", std::nullopt},
    };
    for (const auto& [text, found] : cases)
        EXPECT_EQ(qd_card_inventory_collections(text), found) << text;
}

// The sides follow from the names together with what else is in the library. A-3 and A-4 pair up
// as 1 and 2, and B takes B-2 as its second side. C-2 has no partner, so it counts as side 1 in
// spite of its number.
TEST(CardSides, AreFoundByTheirNames) {
    qd_card_library library;
    for (const char* name : {"A-1", "A-2", "A-3", "A-4", "A-0", "B", "B-2", "C-2", "D", "E-1"}) {
        qd_card_entry entry;
        entry.id = name;
        library.entries.push_back(entry);
    }
    const struct {
        const char* name;
        int side;
        const char* other;
    } cases[] = {{"A-1", 1, "A-2"}, {"A-2", 2, "A-1"}, {"A-3", 1, "A-4"}, {"A-4", 2, "A-3"},
                 {"A-0", 1, ""},    {"B", 1, "B-2"},   {"B-2", 2, "B"},   {"C-2", 1, ""},
                 {"D", 1, ""},      {"E-1", 1, ""}};
    for (const auto& [name, side, other] : cases)
        for (const auto& entry : library.entries) {
            if (entry.id != name) continue;
            const card_side found = opposite_side(library, entry);
            EXPECT_EQ(found.side, side) << name;
            EXPECT_EQ(found.other ? found.other->id : "", other) << name;
        }
    // The result is how many leading characters of the id remain once the side is cut off:
    // "SD-03A-2" keeps the six of "SD-03A", and "12b" keeps two. For "-1" nothing would be left,
    // so its full length is returned.
    EXPECT_EQ(card_program_length("sd", "SD-03A-2", false), 6u);
    EXPECT_EQ(card_program_length("sd", "SD-03A2", false), 5u);
    EXPECT_EQ(card_program_length("sd", "SD-03A2", true), 6u);
    EXPECT_EQ(card_program_length("ul-x", "12b", true), 2u);
    EXPECT_EQ(card_program_length("sd", "-1", true), 2u);
}

TEST_F(Library, HasPicturesThatWindowsSaved) {
    // The file starts with a byte order mark and ends its lines with a carriage return. The byte
    // B2 alone is not valid UTF-8; it has to be taken as the superscript two of the Windows code
    // page and converted.
    write("card.vector", "\uFEFF[card]\r\ntitle: x\xB2\r\n");
    const auto card = qd_card_vector_load_sidecar(folder + "card");
    ASSERT_TRUE(card);
    EXPECT_EQ(card->title, "x\u00B2");
}

// The listed collection comes first although the case of its id differs, and the others follow by
// folder name, with C after b. The manifest's own name is matched without regard to case too.
TEST_F(Library, IsOneOfMany) {
    const std::string good = "<library version='1'>" + pac + "</library>";
    for (const char* name :
         {"b/manifest.xml", "C/MANIFEST.XML", "a/manifest.xml", "listed/manifest.xml"})
        write(name, good);
    write("models.json", R"({"card_packs": {"collections": [{"id": "LISTED"}]}})");
    std::string message;
    auto catalog = qd_card_catalog_open(folder, folder + "models.json", message);
    EXPECT_EQ(message, "");
    std::string order;
    for (const auto& library : catalog.collections)
        order += std::filesystem::path(library.directory).parent_path().filename().string() + ' ';
    EXPECT_EQ(order, "listed a b C ");

    write("broken/manifest.xml", "<library/>");
    write("empty/other.xml", good);
    // With a, b, C and listed this makes 129 good collections, one above the limit. No models file
    // is given now, so listed loses its place in front and, being last by name, is the one left
    // out. The folder without a manifest is passed over silently.
    for (int i = 0; i < 125; ++i) write("d" + std::to_string(i) + "/manifest.xml", good);
    catalog = qd_card_catalog_open(folder, "", message);
    EXPECT_EQ(catalog.collections.size(), most_collections);
    EXPECT_EQ(message,
              "Not loaded from the cards folder: broken (manifest.xml can't be read. It does not "
              "begin with <library version=\"1\">.); listed (over the limit of 128 collections or "
              "8192 cards)");
}

// Refusals are for people with a card in their hand.
TEST(CardPreflight, TranslatesOrSaysWhyNot) {
    // One report serves all four calls, so each call has to replace the message of the one before.
    translation_report report;
    EXPECT_FALSE(qd_hp65_card_preflight("PROG 1\n24\n", "41cx", 0, report));
    EXPECT_EQ(report.message, "Select an HP-67 or HP-97 to translate this card.");
    EXPECT_FALSE(qd_hp65_card_preflight("no card", "67", 0, report));
    EXPECT_EQ(report.message, "The card does not contain a readable HP-65 program.");
    EXPECT_FALSE(qd_hp65_card_preflight("PROG 6\n23\n11\n31\n04\n34\n09\n", "67", 0, report));
    EXPECT_EQ(report.message, "Uses register 9 in a way that can't be translated.");
    // The number after PROG is the count of code lines that follow, four here. A translation that
    // succeeds still leaves a message, so an empty message can't be used as the sign of success.
    const auto program = qd_hp65_card_preflight("PROG 4\n23\n11\n61\n24\n", "67", 1, report);
    ASSERT_TRUE(program) << report.message;
    EXPECT_EQ(program->model, "67");
    EXPECT_EQ(report.message, "This card has not been checked on the emulated calculators.");
}

}  // namespace
