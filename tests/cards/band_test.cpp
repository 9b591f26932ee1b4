// What can be written on a card, and the files that keep it.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>

#include "base/atomic_file.h"
#include "base/files.h"
#include "cards/card_file.h"
#include "cards/slot_picture.h"

namespace {

TEST(CardBand, TakesTextsThatFitAndHaveNoControlCharacters) {
    // Each text is judged by two rules: label is the answer for false, hp65_label for true. 39
    // characters fit and 40 do not; a third line is taken for the HP-65 only. C2 85 is a whole
    // UTF-8 character, while 85 alone is a stray continuation byte, ED A0 80 a surrogate and EF BF
    // BE the noncharacter U+FFFE. The text with a NUL is given its length, or it would end after
    // "a".
    const struct {
        std::string text;
        bool label, hp65_label;
    } cases[] = {
        {"", true, true},
        {std::string(39, 'x'), true, true},
        {std::string(40, 'x'), false, false},
        {"one\ntwo", true, true},
        {"one\ntwo\nthree", false, true},
        {"a\fb", false, false},
        {"\xC2\x85", true, true},
        {"\x85", false, false},
        {"\xED\xA0\x80", false, false},
        {"\xEF\xBF\xBE", false, false},
        {std::string("a\0b", 3), false, false},
        {"x² → √y", true, true},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(qd_card_valid_label(c.text, false), c.label) << c.text;
        EXPECT_EQ(qd_card_valid_label(c.text, true), c.hp65_label) << c.text;
    }
}

class CardFile : public testing::Test {
protected:
    // The process id keeps test runs at the same time from writing to each other's file.
    const std::string path = testing::TempDir() + "card-" + std::to_string(getpid());
    void TearDown() override { unlink(path.c_str()); }
    // The file as it would be written, with a part of it exchanged.
    std::optional<magcard> read_with(const std::string& old, const std::string& now) const {
        crc_card side;
        // Each word has a value of its own, so a case can name one of them: word 0 is written as
        // 4000000, and word 33 as 4000021.
        for (uint32_t i = 0; i < 34; ++i) side.words[i] = 0x400'0000 + i;
        card_band band;
        band.side = 2;
        band.clipped = 2;
        band.title = "A \"title\" <&>";
        band.labels[1] = "up\ndown";
        side.write_protect = true;
        EXPECT_TRUE(qd_magcard_write(path, side, &band, "67"));
        std::string text = read_whole(path, 10000).value();
        // Only the first match is exchanged. If the text is not found, the expectation names it
        // and replace then throws, so a case that no longer fits the file cannot pass unseen.
        const size_t at = text.find(old);
        EXPECT_NE(at, std::string::npos) << old;
        text.replace(at, old.size(), now);
        EXPECT_TRUE(qd_write_file_atomic(path, text));
        return qd_magcard_read(path);
    }
};

TEST_F(CardFile, KeepsTheCard) {
    const auto card = read_with("", "");
    ASSERT_TRUE(card && card->band);
    EXPECT_TRUE(card->side.write_protect);
    EXPECT_EQ(card->side.words[33], 0x400'0021u);
    EXPECT_EQ(card->band->title, "A \"title\" <&>");
    EXPECT_EQ(card->band->labels[1], "up\ndown");
    EXPECT_TRUE(card->band->protects());
    // Without a band the file has 37 lines: one for each of the 34 words and three for the rest.
    // Reading it back must give a card without a band, not an empty one.
    ASSERT_TRUE(qd_magcard_write(path, card->side));
    const std::string plain = read_whole(path, 10000).value();
    EXPECT_EQ(std::count(plain.begin(), plain.end(), '\n'), 37);
    EXPECT_FALSE(qd_magcard_read(path)->band);
}

TEST_F(CardFile, IsReadOnlyWhenItIsWhole) {
    // Counts and version must match to the letter, and taking out a word or putting two in its
    // place breaks the count of 34. Words are hexadecimal, with or without 0x, and have at most 28
    // bits, so 10000000 is one bit too long. A document type is refused, as is a file cut before
    // its closing tag.
    const struct {
        const char *old, *now;
        bool reads;
    } cases[] = {
        {"version=\"1.0\" w", "version=\"1.00\" w", false},
        {"word-count=\"34\"", "word-count=\"034\"", false},
        {"  <word>4000000</word>\n", "", false},
        {"  <word>4000000</word>\n", "<word>1</word><word>2</word>", false},
        {"<word>4000000<", "<word>10000000<", false},
        {"<word>4000000<", "<word>0xabc<", true},
        {"<word>4000000<", "<word>-1<", false},
        {"<word>4000000<", "<word>12 34<", false},
        {"write-protect=\"1\"", "write-protect=\"yes\"", true},
        {"side=\"2\"", "side=\"3\"", false},
        {"side=\"2\"", "side=\"0\"", false},
        {"clipped=\"2\"", "clipped=\"4\"", false},
        {"labelled=\"0\"", "labelled=\"2\"", false},
        {"<magcard", "<!DOCTYPE magcard [<!ENTITY a \"b\">]><magcard", false},
        {"</magcard>", "", false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(read_with(c.old, c.now).has_value(), c.reads) << c.old << " -> " << c.now;
    // The table shows only that "yes" does not spoil the file; here it is seen to count as not
    // protected.
    EXPECT_FALSE(read_with("write-protect=\"1\"", "write-protect=\"yes\"")->side.write_protect);
}

TEST(CardBand, FollowsCardsThatWereRenamed) {
    card_band band;
    band.side = 1;
    band.pac = "games67";
    band.id = "GM17-2";
    // The lambda changes band itself. EXPECT_EQ takes band by reference, so the last check
    // compares with a band whose file is already "mine.xml".
    const auto read = [&](const char* file) {
        band.file = file;
        return qd_card_slot_read(qd_card_slot_element("67", band)).value();
    };
    EXPECT_EQ(read("GM-17-2.xml").id, "GA17A-2");
    EXPECT_EQ(read("GM-17-2.xml").file, "GA-17A-2.xml");
    // The id is still the old GM17-2 but comes back unchanged: it takes the old file name as well
    // for a card to be renamed.
    EXPECT_EQ(read("mine.xml"), band);
}

TEST(CardPicture, KnowsWhichLabelIsForTheKeyAfterF) {
    card_band band;
    band.side = 1;
    // The forms a label can have: one text alone, an f: line with or without a blank, two lines
    // without a mark, where the upper one is for f, and both on one line with a semicolon.
    band.labels = {"SIN", "SIN\nf: ASIN", "ASIN\nSIN", "SIN; f: ASIN", "SIN\nf:ASIN"};
    const qd_card_vector card = qd_card_vector_slot(band, false);
    EXPECT_TRUE(card.from_slot && card.tab1_intact);
    EXPECT_EQ(card.n_labels, (std::array<std::string, 5>{"SIN", "SIN", "SIN", "SIN", "SIN"}));
    EXPECT_EQ(card.f_labels, (std::array<std::string, 5>{"", "ASIN", "ASIN", "ASIN", "ASIN"}));
    // With true the label is not divided, and both lines stay with the key.
    EXPECT_EQ(qd_card_vector_slot(band, true).n_labels[2], "ASIN\nSIN");
    // A label may be for f alone, which leaves the key's own text empty, and the f: line may also
    // come first.
    band.labels = {"f: ASIN", "f:ASIN\nSIN"};
    EXPECT_EQ(qd_card_vector_slot(band, false).n_labels, (std::array<std::string, 5>{"", "SIN"}));
    EXPECT_EQ(qd_card_vector_slot(band, false).f_labels,
              (std::array<std::string, 5>{"ASIN", "ASIN"}));
    band.id = "GA17A-1";  // of a collection
    // Only the id has changed since the checks above, so it alone decides that the picture is not
    // made from the slot.
    EXPECT_FALSE(qd_card_vector_slot(band, false).from_slot);
}

}  // namespace
