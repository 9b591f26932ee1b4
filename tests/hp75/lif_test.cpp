// LIF volumes, and the HP-75's files in them and beside them.
#include "hp75/lif.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <random>

#include "hp75/load_files.h"

namespace {

namespace fs = std::filesystem;

// Builds LIF volumes in memory, reads them back both whole and damaged, and hands the same kind of
// bytes to the HP-75 file reader as files on disk. The volume tests start from small_disc(), whose
// fixed layout makes their record numbers and byte offsets exact. The file tests work in a folder
// that is deleted after each of them, and basic_file() supplies the HP-75 file that travels
// through discs, loaders and files of its own.
std::vector<uint8_t> bytes_of(std::string_view text) { return {text.begin(), text.end()}; }

// Two records of 256 bytes and a directory of two come first, so ONE starts at record 4. Its 300
// bytes take two records and the empty TWO takes record 6, which leaves 505 of the 512 free.
lif_volume small_disc() {
    auto disc = lif_volume::create(512, 2, "MINE", {0x26, 0x12, 0x31, 0x23, 0x59, 0x00});
    EXPECT_EQ(disc.add({.name = "ONE", .type = 1}, std::vector<uint8_t>(300, '1')), "");
    EXPECT_EQ(disc.add({.name = "TWO", .type = 0xE080}, {}), "");
    return disc;
}

TEST(Lif, KeepsFilesWhole) {
    std::string error;
    const auto disc = lif_volume::read(small_disc().image(), error);
    ASSERT_TRUE(disc) << error;
    EXPECT_EQ(disc->label(), "MINE");
    EXPECT_EQ(disc->records(), 512u);
    const auto files = disc->files();
    ASSERT_EQ(files.size(), 2u);
    EXPECT_EQ(files[0].first, 4u);
    EXPECT_EQ(files[0].records, 2u);
    EXPECT_EQ(disc->content(files[0])[299], '1');
    // The content runs to the end of the last record, and the bytes after the 300th are zero.
    EXPECT_EQ(disc->content(files[0])[300], 0);
    EXPECT_EQ(files[1].first, 6u);
    EXPECT_EQ(files[1].records, 1u) << "an empty file has a record";
    EXPECT_EQ(lif_type_name(files[1].type), "PGM41");
}

TEST(Lif, SaysWhatDoesNotFit) {
    auto disc = small_disc();
    EXPECT_EQ(disc.add({.name = "ONE", .type = 1}, {}), "a file with that name already exists");
    // One record more than the 505 that are free.
    EXPECT_EQ(disc.add({.name = "BIG", .type = 1}, std::vector<uint8_t>(506 * 256)),
              "LIF volume has insufficient contiguous free space");
    // Two directory records hold 16 entries of 32 bytes. With ONE and TWO these 14 fill them, so
    // LAST is refused although records are still free.
    for (int n = 0; n < 14; ++n)
        EXPECT_EQ(disc.add({.name = "F" + std::to_string(n), .type = 1}, {}), "");
    EXPECT_EQ(disc.add({.name = "LAST", .type = 1}, {}), "LIF directory is full");
    std::string error;
    // A full directory has no entry left to mark its end, and must be readable all the same.
    EXPECT_TRUE(lif_volume::read(disc.image(), error)) << error;
}

// Each changes one byte of a sound disc.
TEST(Lif, RefusesDamagedDiscs) {
    // Entries start at byte 512, with the first record in their bytes 12 to 15 and the length in
    // 16 to 19, high byte first. A 3 at 512 + 15 puts ONE into the directory, a 9 at 512 + 18
    // makes its length 0902h, or 2306 records, and a 5 at 544 + 15 puts TWO on ONE's second
    // record.
    struct {
        size_t at;
        uint8_t value;
        const char* why;
    } cases[] = {
        {1, 1, "not a LIF volume (missing 8000h header signature)"},
        {31, 0, "invalid LIF volume header (directory or geometry out of range)"},
        {19, 0, "invalid LIF volume header (directory or geometry out of range)"},
        {512, 7, "corrupt LIF directory (invalid filename bytes)"},
        {512 + 15, 3, "corrupt LIF directory (file overlaps volume header or directory)"},
        {512 + 18, 9, "corrupt LIF directory (file extends past end of image or medium)"},
        {512 + 19, 0, "corrupt LIF directory (active file has zero length)"},
        {544 + 15, 5, "corrupt LIF directory (two files share the same sectors)"},
    };
    for (const auto& c : cases) {
        auto image = small_disc().image();
        image[c.at] = c.value;
        std::string error;
        EXPECT_FALSE(lif_volume::read(image, error));
        EXPECT_EQ(error, c.why);
    }
    std::string error;
    // No volume comes back, but the error stays empty: that is how a caller tells blank from
    // damaged.
    EXPECT_FALSE(lif_volume::read(std::vector<uint8_t>(512, 0xFF), error));
    EXPECT_EQ(error, "") << "a blank medium";
}

TEST(Lif, SurvivesAnyImage) {
    std::mt19937 random(75);
    const auto sound = small_disc().image();
    for (int run = 0; run < 3000; ++run) {
        auto image = sound;
        // n is unsigned, so n + 1 becomes zero once n has gone below zero. The body runs one to
        // four times, and about half of the changes hit the first 64 bytes.
        for (unsigned n = random() % 4; n + 1; --n)
            image[random() % (random() % 2 ? 64 : image.size())] =
                static_cast<uint8_t>(random() % 3 ? random() : 0xFF * (random() % 2));
        if (random() % 4 == 0) image.resize(1 + random() % image.size());
        std::string error;
        if (auto disc = lif_volume::read(image, error)) {
            for (const lif_file& file : disc->files()) disc->content(file);
            disc->add({.name = "NEW", .type = 1}, std::vector<uint8_t>(random() % 5000));
        }
    }
}

struct Hp75Files : testing::Test {
    fs::path folder = fs::path(testing::TempDir()) / "hp75_files";
    std::string error;
    void SetUp() override { fs::create_directories(folder); }
    void TearDown() override { fs::remove_all(folder); }

    std::optional<hp75_file_set> read(const char* name, std::string_view bytes) {
        // The stream is a temporary that closes at the end of this statement, so the file is
        // complete before it is read.
        std::ofstream(folder / name, std::ios::binary) << bytes;
        return hp75_read_files(folder / name, error);
    }
};

// A header of 18 bytes and five of content: byte 2 holds that length, byte 5 the B for BASIC, and
// the name fills bytes 10 to 17, padded with blanks. The literal needs its length of 10 because it
// contains zero bytes.
std::string basic_file(std::string_view name) {
    std::string file("\0\0\x05\0\0B\0\0\0\0", 10);
    file += name;
    file.resize(18, ' ');
    return file + "12345";
}

TEST_F(Hp75Files, NewDiscsDescribeThemselves) {
    const std::string path = folder / "NEW.DAT";
    EXPECT_EQ(lif_describe(path).text, "blank medium");
    EXPECT_EQ(lif_new_image(path, 0), "");
    // The file has only 18 records, so the 128 KB reported below cannot come from its length.
    EXPECT_EQ(fs::file_size(path), 18 * 256u);
    EXPECT_EQ(lif_describe(path).text, "0 files, 128 KB");
    EXPECT_EQ(lif_new_image(path, 6), "");
    EXPECT_EQ(lif_describe(path).text, "0 files, 16 MB");
    EXPECT_NE(lif_new_image(folder, 0), "");
    std::ofstream(path) << "something else";
    EXPECT_FALSE(lif_describe(path).usable);
}

TEST_F(Hp75Files, AreFoundOnDiscs) {
    auto disc = small_disc();
    const auto file = bytes_of(basic_file("GAME"));
    disc.add({.name = "GAME", .type = 0xE088}, file);
    disc.add({.name = "LONGERNAME", .type = 0xE088}, file);
    const auto& image = disc.image();
    const auto set = read("disc.lif", {reinterpret_cast<const char*>(image.data()), image.size()});
    ASSERT_TRUE(set) << error;
    EXPECT_EQ(set->source, "LIF image MINE");
    ASSERT_EQ(set->files.size(), 4u);
    EXPECT_TRUE(set->files[0].loadable);
    EXPECT_EQ(set->files[1].remark, "not an HP-75 file (LIF type PGM41)");
    // The size counts the content alone, while the data keeps the 18-byte header and drops the
    // padding of the record.
    EXPECT_EQ(set->files[2].size, 5u);
    EXPECT_EQ(set->files[2].data, file);
    EXPECT_EQ(set->files[3].name, "LONGERNA");

    EXPECT_EQ(hp75_write_loader(folder / "loader.lif", {set->files[2], set->files[3]}), "");
    const auto again = hp75_read_files(folder / "loader.lif", error);
    ASSERT_TRUE(again) << error;
    EXPECT_EQ(again->files[1].data, file);
    EXPECT_EQ(hp75_write_loader(folder / "loader.lif", {set->files[2], set->files[2]}),
              "GAME cannot be loaded together with the others: a file with that name already "
              "exists. Load it alone.");
}

TEST_F(Hp75Files, AreReadAloneAndAsListings) {
    const auto own = read("any.bin", basic_file("GAME"));
    ASSERT_TRUE(own) << error;
    EXPECT_EQ(own->files[0].name, "GAME");
    EXPECT_EQ(hp75_kind_name(own->files[0]), "BASIC");
    // A blank name in the header is replaced by the name of the file, in capitals and without its
    // extension.
    EXPECT_EQ(read("other.bin", basic_file("     "))->files[0].name, "OTHER");
    EXPECT_FALSE(read("my prog.bin", basic_file("")));

    const auto plain = read("game.txt", "10 DISP 1\r\n\r\n20 END\r\n");
    ASSERT_TRUE(plain) << error;
    EXPECT_EQ(plain->files[0].name, "GAME");
    EXPECT_EQ(plain->files[0].lines, (std::vector<std::string>{"10 DISP 1", "20 END"}));
    EXPECT_EQ(read("a.txt", "name: Chess\nmodel: 75C\n10 END")->files[0].name, "CHESS");
    EXPECT_FALSE(read("a.txt", "model: 41C\n10 END"));
    EXPECT_FALSE(read("a.txt", "10 END\nand more"));
    // Its first line reads like the header of a BASIC file with 8480 bytes.
    EXPECT_EQ(read("a.txt", "10 ! BLACKJACK\n20 !" + std::string(8480, '-') + '\x1A')->source,
              "BASIC listing");

    EXPECT_EQ(read("a.txt", "# model: 75c\n# name: go\n# a game\n10 END")->files[0].name, "GO");
    EXPECT_FALSE(read("a.txt", "# a game\n# model: 75c\n10 END\n# name: GO"));
    EXPECT_EQ(error, "Line 4: invalid HP-75 BASIC listing.");
    EXPECT_FALSE(read("a.txt", ""));
    // This device never ends, so the reader must not wait for the end of the file.
    EXPECT_FALSE(hp75_read_files("/dev/zero", error));
    // It is there, and reading it fails.
    EXPECT_FALSE(hp75_read_files("/proc/self/mem", error));
    EXPECT_EQ(error, "The file cannot be opened.");
}

}  // namespace
