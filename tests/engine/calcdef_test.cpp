// Definition files: what a good one gives, and why bad ones are refused.
#include "engine/calcdef_record.h"

#include "toy_machine.h"

namespace {
// The condition is evaluated first, so the error is filled in before it is returned. With "loaded"
// for success, good and bad definitions can be compared in the same way.
std::string refusal(const std::string& path) {
    sim_handle sim;
    std::string error;
    return calcdef_load(sim, path, error) ? "loaded" : error;
}

// Loads the text from a temporary file. Its name is not known beforehand, so where the message
// contains it PATH is put in its place, and the table can hold complete messages.
std::string refusal_of_text(const std::string& text) {
    const temporary_file file(text);
    std::string message = refusal(file.path);
    if (const size_t at = message.find(file.path); at != std::string::npos)
        message.replace(at, file.path.size(), "PATH");
    return message;
}

// The attributes go into the root element as they are, so a row can leave one out, misspell it or
// give it a bad value.
std::string machine(const std::string& attributes, const std::string& inside = "") {
    return "<calcdef version=\"1.0\" " + attributes + ">" + inside + "</calcdef>";
}
// A good root element with nothing in it. It does not load by itself: nut("") is in the table
// below because it has no chip.
std::string nut(const std::string& inside) {
    return machine("arch=\"nut\" platform=\"coconut\" model=\"41c\"", inside);
}
// The least that makes nut() load: a chip with a positive clock. Rows that test something behind
// the check for the clock need it in front.
const std::string nut_clock = "<chip type='nut_cpu'><inst_clock freq='375500'/></chip>";
// Puts a memory element into the toy machine's definition, which is good otherwise, so that the
// message is about the memory.
std::string memory(const std::string& attributes, const std::string& inside = "") {
    return toy_definition("<memory " + attributes + ">" + inside + "</memory>");
}
std::string keyboard(const std::string& inside) {
    return toy_definition("", "<keyboard>" + inside + "</keyboard>");
}
// The count is the function's own copy and is used up by the loop; 0 gives an empty string.
std::string many(int count, const std::string& text) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
}
// The names are numbered a0, a1 and so on, because XML forbids the same attribute twice in an
// element and the text would then be refused as unreadable instead.
std::string attributes(int count) {
    std::string all = "<part_info";
    for (int n = 0; n < count; ++n) all += " a" + std::to_string(n) + "=''";
    return all + "/>";
}

struct bad_definition {
    std::string text;
    const char* message;
};
}  // namespace

TEST(Definition, BadOnesSayWhy) {
    // Shared by the empty, the broken off and the oversized file and the one with a zero byte.
    // That byte is added as std::string(1, '\0'), since a literal "\0" would be taken for an empty
    // string. The oversized text is 8 MiB of blanks on top of a good definition.
    const char* unreadable = "invalid XML or unreadable/oversized QCF (8 MiB limit): PATH";
    const char* misplaced = "unsupported or misplaced QCF element near line 1";
    // The end counts as well as the start: address 4096 with size 1 and address 1 with size 4096
    // both end at 4097, one word beyond the 4096. Twice 2147483647 does not fit into 32 bits with
    // a sign, so that row also shows that the sum is not allowed to wrap round.
    const char* bounds = "memory address, size or banks exceed architecture bounds";
    // Architecture and platform can each be known and still not belong together, as with nut and
    // spice. An empty model gets the same answer.
    const char* unfit = "incompatible CPU architecture/platform or missing model";
    // Covers a chip of another architecture, an unknown type, a missing one, an index out of range
    // and too many chips. For nut_hepax 0 and 5 are refused, while 4 loads in the next test.
    const char* bad_chip = "unsupported chip type or index for architecture";
    // A refusal gives a single message, so apart from what a row tests it has to be good enough to
    // get past the earlier checks. Several rows are one step beyond a limit: 65 characters where
    // 64 are allowed, bit 56 where 55 loads, data 1024 where 0x3FF loads. Seventeen memories of
    // 65536 words make 1,114,112, while sixteen would make 1,048,576. Addresses of loc elements
    // come back in hexadecimal, so 16 is reported as 010.
    const bad_definition table[] = {
        {"", unreadable},
        {"<calcdef", unreadable},
        {toy_definition() + std::string(1, '\0'), unreadable},
        {toy_definition() + std::string(8u << 20, ' '), unreadable},
        {"<!DOCTYPE calcdef [<!ENTITY a 'b'>]>" + nut(nut_clock),
         "QCF entity/DTD declarations are not supported"},
        {"<chip/>", misplaced},
        {nut("<calcdef/>"), misplaced},
        {nut("<loc addr='1' data='1'/>"), misplaced},
        {nut("<![CDATA[x]]>"), misplaced},
        {nut(nut_clock + many(262144, "<hybrid/>")), misplaced},
        {nut("<hybrid>" + attributes(33) + "</hybrid>"), "too many element attributes"},
        {nut(""), "QCF requires a chip and a positive instruction clock"},
        {nut("<chip type='nut_cpu'/>"), "QCF requires a chip and a positive instruction clock"},
        {nut("<chip type='nut_cpu'><inst_clock freq='inf'/></chip>"),
         "clock frequency must be finite and between 0 and 100 MHz"},
        {nut("<chip type='nut_cpu'><inst_clock freq='1,5'/></chip>"),
         "clock frequency must be finite and between 0 and 100 MHz"},

        {machine("platform='coconut' model='x'"), "calcdef element doesn't have arch attribute"},
        {machine("arch='z80' platform='coconut' model='x'"), "Unknown architecture z80"},
        {machine("arch='nut' platform='x&#10;y' model='x'"), "Unknown platform x?y"},
        {machine("arch='nut' platform='spice' model='x'"), unfit},
        {machine("arch='saturn' platform='kangaroo' model='x'"), unfit},
        {machine("arch='nut' platform='coconut' model=''"), unfit},
        {machine("arch='woodstock' platform='woodstock' model='25c'"),
         "HP-25C requires a Woodstock definition with the CMOS RAM flag (arch_variant mask 0x08). "
         "Set arch_variant 0x08 in the definition."},
        {machine("arch='nut' platform='coconut' model='x' arch_variant='08'"),
         "invalid numeric attribute '08'"},

        {nut("<chip/>"), bad_chip},
        {nut("<chip type='voyager_r2d2'/>"), bad_chip},
        {nut("<chip type='classic_rom'/>"), bad_chip},
        {nut("<chip type='nut_rom' index='2'/>"), bad_chip},
        {nut("<chip type='nut_hepax' index='0'/>"), bad_chip},
        {nut("<chip type='nut_hepax' index='5'/>"), bad_chip},
        {nut(many(257, "<chip type='nut_rom'/>")), bad_chip},
        {nut(nut_clock + "<chip type='coconut_lcd'/>"),
         "required peripheral character generator 'coconut_lcd_0' is missing"},
        {machine("arch='classic' platform='classic' model='35'",
                 "<chip type='classic_ctc'><inst_clock freq='1'/></chip>"),
         "required display character generator 'anode_driver' is missing"},

        {memory("addr_space='inst' size='1'"), "memory element doesn't have base_addr attribute"},
        {memory("base_addr='0' size='1'"), "memory element doesn't have addr_space attribute"},
        {memory("addr_space='disc' base_addr='0' size='1'"), bounds},
        {memory("addr_space='inst' base_addr='0' size='0'"), bounds},
        {memory("addr_space='inst' base_addr='4096' size='1'"), bounds},
        {memory("addr_space='inst' base_addr='1' size='4096'"), bounds},
        {memory("addr_space='inst' base_addr='2147483647' size='2147483647'"), bounds},
        {memory("addr_space='data' base_addr='0' size='257'"), bounds},
        {memory("addr_space='inst' base_addr='1024' size='1' banks='2'"), bounds},
        {memory("addr_space='inst' base_addr='1024' size='1' banks=''"),
         "memory must be in at least one bank"},
        {memory("addr_space='inst' base_addr='1024' size='1' banks='0-'"), "invalid bank"},
        {machine("arch='woodstock' platform='spice' model='x' arch_variant='0x40'",
                 "<chip type='spice_act'><memory addr_space='inst' base_addr='0' size='1' "
                 "banks='02'/></chip>"),
         "ROM banks 2 and 3 cannot cover page 0 (the first 1K words)"},
        {nut("<chip type='nut_rom'>" +
             many(17, "<memory addr_space='inst' base_addr='0' size='65536'/>") + "</chip>"),
         "QCF total ROM storage exceeds one million words"},
        {memory("addr_space='inst' base_addr='8' size='8'", "<loc addr='7' data='0'/>"),
         "address 007 out of range"},
        {memory("addr_space='inst' base_addr='8' size='8'", "<loc addr='16' data='0'/>"),
         "address 010 out of range"},
        {memory("addr_space='data' base_addr='0' size='8'", "<loc addr='0' data='0'/>"),
         "address 000 out of range"},
        {memory("addr_space='inst' base_addr='8' size='8'", "<loc addr='8' data='1024'/>"),
         "invalid numeric attribute '1024'"},

        {toy_definition("<chargen type='segment' count='7'/>"),
         "only one chargen element allowed per chip"},
        {nut("<chip type='nut_rom'><chargen type='dots' count='7'/></chip>"),
         "unrecognized chargen type"},
        {nut("<chip type='nut_rom'><chargen type='bitmap' count='65'/></chip>"),
         "chargen count must be between 1 and 64"},
        {nut("<chip type='nut_rom'><chargen type='segment' count='2'><char id='256'>ab</char>"
             "</chargen></chip>"),
         "char id exceeds 255"},
        {nut("<chip type='nut_rom'><chargen type='segment' count='2'><char id=\"'ab'\">ab</char>"
             "</chargen></chip>"),
         "invalid character literal in id"},
        {nut("<chip type='nut_rom'><chargen type='segment' count='2'><char id='10'>a*</char>"
             "</chargen></chip>"),
         "invalid character '*' in segments"},
        {nut("<chip type='nut_rom'><chargen type='bitmap' count='2'><char id='10'>.*.</char>"
             "</chargen></chip>"),
         "char 0a incorrect bitmap pixel count 3, should be 2"},
        {nut("<chip type='nut_rom'><chargen type='bitmap' count='2'><char id='10'/></chargen>"
             "</chip>"),
         "missing character pattern"},

        {nut("<keyboard/><keyboard/>"), "only one keyboard element allowed per qcf file"},
        {keyboard("<key user_keycode='100' hw_keycode='1'/>"), "invalid numeric attribute '100'"},
        {keyboard("<key user_keycode='1' hw_keycode='256'/>"), "invalid numeric attribute '256'"},
        {keyboard("<key user_keycode='1'/>"), "key element doesn't have hw_keycode attribute"},
        {keyboard("<key user_keycode='1' hw_keycode='1' ret_line='ka,'/>"),
         "key has invalid ret_line attribute \"ka,\""},
        {keyboard("<key user_keycode='1' hw_keycode='1' ret_line='ka,kb,kc'/>"),
         "key element maximum of two ret_lines are supported"},
        {keyboard("<switch number='0'><switch_pos position='0'><flag chip_id='crc' number='ka' "
                  "value='1'/></switch_pos></switch>"),
         "unrecognized flag ka"},

        {toy_definition("<lcd digits='21' segments='9'/>"),
         "lcd element has invalid digits attribute 21"},
        {toy_definition("<lcd digits='2' segments='9'><digit digit='2'/></lcd>"),
         "digit element has invalid value 2"},
        {toy_definition("<lcd digits='2' segments='9'><digit digit='1'><segment segment='j' "
                        "reg='9' bit='0'/></digit></lcd>"),
         "segment element has invalid segment attribute 9"},
        {toy_definition("<lcd digits='2' segments='9'><digit digit='1'><segment segment='a' "
                        "reg='8' bit='0'/></digit></lcd>"),
         "segment element has invalid reg attribute 8"},
        {toy_definition("<lcd digits='2' segments='9'><digit digit='1'><segment segment='a' "
                        "reg='9' bit='56'/></digit></lcd>"),
         "segment element has invalid bit attribute 56"},
    };
    // A failure shows only the first 400 characters, as one of the texts is longer than 8 MiB.
    for (const auto& [text, message] : table)
        EXPECT_EQ(refusal_of_text(text), message) << text.substr(0, 400);
    // These are about the path and not the text, so they go round the temporary file: no name, a
    // file that does not exist, and a directory, which exists but cannot be read as a file.
    EXPECT_EQ(refusal(""), "missing QCF filename");
    EXPECT_EQ(refusal("/none/x.qcf"), "cannot open QCF file: /none/x.qcf");
    EXPECT_EQ(refusal("/tmp"), "cannot open QCF file: /tmp");
}

// The counterpart of the table: things that look odd but have to be accepted, such as capitals in
// the architecture, an unknown attribute, a blank before a number, a byte in a comment that is not
// UTF-8, and a DOCTYPE that only names a file, where one that declares an entity is refused.
TEST(Definition, GoodOnesLoad) {
    // Every entry has to be a std::string, not a bare literal, or the type of the list cannot be
    // deduced.
    for (const std::string& text : {
             nut(nut_clock + "<chip type='nut_hepax' index='4'/>"),
             "<!DOCTYPE calcdef SYSTEM \"calcdef.dtd\">" + nut(nut_clock),
             // The later of two chips with the same index counts, where none of them is installed.
             toy_definition("", "<chip type='woodstock_rom'/>"),
             machine("arch='NUT' platform='Voyager' model='12c' unheard='of'", nut_clock),
             nut(nut_clock + many(262140, "<hybrid/>")),
             keyboard("<key hw_keycode=' 0x12' user_keycode=' 11'/>"),  // aligned with "-11"
             "<!-- J\xFCrgen -->" + nut(nut_clock) + "\x1A",            // from an editor on Windows
         })
        EXPECT_EQ(refusal_of_text(text), "loaded") << text.substr(0, 400);
}

// Reads a loaded definition back through its query functions, without starting a machine. It
// covers how character patterns and LCD segments are turned into numbers, and what is given for
// those that do not exist.
TEST(Definition, DescribesDisplayAndData) {
    const temporary_file file(toy_definition(
        "<memory addr_space='data' base_addr='16' size='16'/>"
        "<lcd digits='2' segments='3'><digit digit='1'><segment segment='b' reg='10' bit='55'/>"
        "<segment segment='c' reg='9' bit='-1'/></digit></lcd>",
        "<chip id='dots' type='woodstock_ram'><chargen type='bitmap' count='4'>"
        "<char id='0x41'>.* **</char><char id=\"'&amp;'\">*<!-- -->...</char></chargen></chip>"));
    sim_handle sim;
    std::string error;
    const auto def = calcdef_load(sim, file.path, error);
    ASSERT_TRUE(def) << error;
    // The end of the highest data memory, 16 + 16, and not the number of words in it.
    EXPECT_EQ(calcdef_data_limit(*def), 32);
    EXPECT_EQ((*calcdef_get_char_gen(*def, "rom_0_anode_driver"))['0'], 0x3Fu);
    // Blanks in a pattern are skipped and the first pixel is the highest bit: ".* **" is 0111,
    // which is 7. The id 0x41 is the code of A.
    EXPECT_EQ((*calcdef_get_char_gen(*def, "dots"))['A'], 7u);
    // The XML comment inside the pattern does not break it: "*" and "..." together are 1000, which
    // is 8. The id is a quoted character, written as an XML entity.
    EXPECT_EQ((*calcdef_get_char_gen(*def, "dots"))['&'], 8u);
    // Names of character generators are compared with their case.
    EXPECT_FALSE(calcdef_get_char_gen(*def, "Dots"));
    // Both numbers count from 0, so segment 1 is the one the file calls 'b'.
    const auto segment = calcdef_get_lcd_segment(*def, 1, 1);
    ASSERT_TRUE(segment);
    EXPECT_EQ(segment->reg, 10);
    EXPECT_EQ(segment->bit, 55);
    // No segment is given for 'c', whose bit is -1, for a fourth segment where there are three,
    // for a third digit where there are two, and for a negative number.
    for (const auto& [digit, number] : {std::pair{1, 2}, {1, 3}, {2, 0}, {0, -1}})
        EXPECT_FALSE(calcdef_get_lcd_segment(*def, digit, number)) << digit << " " << number;
}

namespace {
// Adds nothing to ToyMachine; it only gives these tests a group name of their own.
struct Initialisation : ToyMachine {};
}  // namespace

TEST_F(Initialisation, FillsMemory) {
    // Address 3 of bank 1 belongs to both program memories. The first, with the digits 0 and 1 for
    // its banks, puts 0x3FF there; the second covers the address too but gives no data for it.
    open(
        toy_definition("<memory addr_space='inst' base_addr='0' size='4' banks='01'>"
                       "<loc addr='3' data='0x3FF'/></memory>"
                       // Of two memories at one place, the first of the file is written last.
                       "<memory addr_space='inst' base_addr='3' size='2' banks='1'/>"
                       "<memory addr_space='data' base_addr='0' size='4'/>"));
    // Bank 0 has only the first memory, so this shows that its word arrives in each bank it names.
    EXPECT_EQ(sim_read_rom(*sim, 0, 3), 0x3FF);
    // Here the order decides: if the second memory were written last, its own word would replace
    // the 0x3FF.
    EXPECT_EQ(sim_read_rom(*sim, 1, 3), 0x3FF);
}

// Both files keep within the bounds that are checked on loading, so the refusal comes from the
// later step that fills the machine, and the message has to name the address.
TEST_F(Initialisation, SaysWhatTheProcessorRefused) {
    const temporary_file rom(
        toy_definition("<memory addr_space='inst' base_addr='255' size='2'/>"));
    EXPECT_FALSE(sim_init(rom.path, nullptr, error));
    // The address is in octal here: 00400 is 256, the second of the two words. The first, 255,
    // went through.
    EXPECT_EQ(error, "cannot initialize ROM bank 0 address 00400");
    const temporary_file ram(toy_definition("<memory addr_space='data' base_addr='3' size='2'/>"));
    EXPECT_FALSE(sim_init(ram.path, nullptr, error));
    // The RAM is refused at its first address already. The message has to replace the one about
    // the ROM, as both calls use the same string.
    EXPECT_EQ(error, "cannot create RAM at 00003");
}
