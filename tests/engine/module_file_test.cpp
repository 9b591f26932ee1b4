// Module files of both layouts, whole and damaged.
#include "engine/module_file.h"

#include "base/sha256.h"
#include "module_writer.h"

namespace {

// Writes module files with written_module and reads them back with read_module_file. One test
// compares the header, digest and words of good files in both layouts. The others spoil one byte
// or the length and expect a refusal with an error text. The offsets used for the damage follow
// the order in which written_module::bytes lays out its fields.
TEST(module_file, both_layouts_say_the_same) {
    for (const bool wide : {false, true}) {
        written_module module{.title = "FORTH 41", .part_number = "82106A", .hardware = 7};
        module.wide = wide;
        module.with("5 4Fg1k2 5Fg1b3p");
        std::string error;
        const auto file = read_module_file(module.write("whole.mod"), error);
        ASSERT_TRUE(file) << error;
        EXPECT_EQ(file->header.title, "FORTH 41");
        EXPECT_EQ(file->header.version, "1A");
        EXPECT_EQ(file->header.part_number, "82106A");
        // The digest covers the whole file as written, so it differs between the two layouts.
        EXPECT_EQ(file->digest, sha_256_text(calc_sha_256(module.bytes())));
        ASSERT_EQ(file->pages.size(), 3u);
        const mod1_page& last = file->pages[2];
        EXPECT_EQ(last.name, "PAGE");
        EXPECT_EQ(last.page, page_upper_in_port);
        // Three fields in one number: group 1, bank 3 and bank group 0 give 100 + 30 + 0 = 130.
        EXPECT_EQ(last.page_group * 100 + last.bank * 10 + last.bank_group, 130);
        EXPECT_TRUE(last.ram && last.write_protect);
        for (size_t n = 0; n < 3; ++n)
            for (size_t at = 0; at < 4096; ++at)
                ASSERT_EQ(file->pages[n].words[at], written_page::word(n, at)) << at;
    }
}

// One byte to overwrite in a good MOD2 file of a single page, and the exact text that the reader
// then prints to stderr. An empty text means that the refusal shows in the error string alone.
struct damage {
    const char* name;
    size_t offset;
    int byte;
    const char* printed;
};
void PrintTo(const damage& d, std::ostream* out) { *out << d.name; }

class ModuleFileDamage : public testing::TestWithParam<damage> {};

// Page fields are counted from here: 29 is the place, 30 the group, 31 the bank, and the words
// begin at 36. In MOD2 a word has two bytes, high byte first, so 36 + 2 * 4095 is the high byte of
// the last word, and a 4 there sets bit 10.
constexpr size_t first_page = mod1_header_bytes;
INSTANTIATE_TEST_SUITE_P(
    fields, ModuleFileDamage,
    testing::Values(
        damage{"another tag", 3, '3', ""}, damage{"a tag that goes on", 4, ' ', ""},
        damage{"too many memory modules", 692, 5,
               "Bad mod header field MemModules value 5 (0x05)\n"},
        damage{"unknown hardware", 691, 11, "Bad mod header field Hardware value 11 (0x0b)\n"},
        damage{"a page too many", 696, 2, ""},
        damage{"a place between", first_page + 29, 16, "Bad mod page field Page value 16 (0x10)\n"},
        damage{"a place beyond", first_page + 29, 112,
               "Bad mod page field Page value 112 (0x70)\n"},
        damage{"bank 0", first_page + 31, 0, "Bad mod page field Bank value 0 (0x00)\n"},
        damage{"bank 5", first_page + 31, 5, "Bad mod page field Bank value 5 (0x05)\n"},
        damage{"a group for a page of its own", first_page + 30, 1,
               "Bad mod page field PageGroup value 1 (0x01)\nBad mod page field Page value 31 "
               "(0x1f)\n"},
        damage{"a word of eleven bits", first_page + 36 + 2 * 4095, 4, ""}));

TEST_P(ModuleFileDamage, is_found) {
    written_module module;
    // The offset of the damaged word holds for two bytes to a word, so the layout must be MOD2.
    module.wide = true;
    std::string bytes = module.with("1F").bytes();
    bytes[GetParam().offset] = static_cast<char>(GetParam().byte);
    const std::string path = testing::TempDir() + "damaged.mod";
    std::ofstream(path, std::ios::binary) << bytes;
    std::string error;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(read_module_file(path, error));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), GetParam().printed);
    EXPECT_NE(error, "");
}

TEST(module_file, must_have_its_exact_length) {
    std::string error;
    for (const bool wide : {false, true}) {
        written_module module;
        module.wide = wide;
        const std::string bytes = module.with("8 9").bytes();
        // Nothing at all, one byte less than the header of 729, and one byte less or more than the
        // whole file. The added x supplies the byte too many.
        for (const size_t length : {size_t{0}, size_t{728}, bytes.size() - 1, bytes.size() + 1}) {
            const std::string path = testing::TempDir() + "length.mod";
            std::ofstream(path, std::ios::binary) << (bytes + "x").substr(0, length);
            EXPECT_FALSE(read_module_file(path, error)) << length;
        }
    }
    EXPECT_FALSE(read_module_file(testing::TempDir() + "nowhere.mod", error));
    EXPECT_EQ(error, "The module file was not found.");
}

}  // namespace
