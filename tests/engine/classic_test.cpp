// The Classic as a machine: display, keyboard, memory, power, and what the debugger sees of it.
#include <cstring>

#include "classic_machine.h"
#include "engine/debug.h"
#include "engine/record.h"

namespace {

// Checks the machine from outside: events, registers and ROM words go in, and the display text,
// registers, memory, trace or debugger answers are compared. Most tests set registers directly and
// then let instructions run, since a key or a display change takes effect only as the simulation
// advances. Events for restoring and for the power act at once. Where a whole state matters,
// all_registers is compared with an earlier copy or with a second machine.
TEST(classic_display, shows_a_behind_the_mask_in_b) {
    // A digit 9 in b blanks its place and a 2 puts a point after it. In a, the first digit and the
    // third from the end are signs, where 9 shows a minus and 0 a blank; 912 at the end thus reads
    // -12. With too many points only the last 15 characters remain.
    const struct {
        uint64_t a, b;
        const char* text;
    } cases[] = {
        {0x03141592654000, 0x02000000000999, " 3.141592654   "},
        {0x93141592654900, 0x02000000000000, "-3.141592654-00"},
        {0x01000000000912, 0x02009999999000, " 1.00       -12"},
        {0x01234567890000, 0x02222222222222, ".7.8.9.0. .0.0."},  // more than there is room for
    };
    for (const auto& c : cases) {
        ClassicMachine m;
        m.r().display_enable = true;
        m.r().a = c.a;
        m.r().b = c.b;
        sim_advance(*m.sim, 14);
        EXPECT_EQ(m.shown.substr(0, std::strlen(c.text)), c.text);
    }
}

TEST(classic_display, tells_only_of_changes_but_always_after_restoring) {
    ClassicMachine m;
    m.r().display_enable = true;
    sim_advance(*m.sim, 14);
    const int updates = m.updates;
    sim_advance(*m.sim, 1400);
    EXPECT_EQ(m.updates, updates);
    m.r().a = 0x07000000000000;
    // No instruction runs in between, so the event itself has to redraw the display.
    sim_event(*m.sim, event_restore_done);
    EXPECT_EQ(m.shown, " 7000000000 00 ");
}

TEST(classic_keyboard, wires_keys_to_an_address) {
    const auto key = [](int column, int row) { return static_cast<uint8_t>(column << 3 | row); };
    // Keys that share a row or column are wired together; their columns are combined by or, and
    // the highest row counts. In the last case rows 2, 3 and 6 are connected through columns 2 and
    // 1, which gives 16 | 2 | 1 = 19 and row 6. In the one before, column 8 in row 2 touches
    // nothing and drops out.
    const struct {
        std::vector<uint8_t> keys;
        int address;
    } cases[] = {
        {{}, classic_no_key},
        {{key(5, 3)}, key(5, 3)},
        {{key(1, 3), key(4, 3)}, key(5, 3)},
        {{key(1, 3), key(4, 6)}, key(4, 6)},                        // not connected: the higher row
        {{key(1, 3), key(8, 2), key(1, 6), key(2, 3)}, key(3, 6)},  // connected through column 1
        {{key(16, 2), key(2, 3), key(1, 3), key(1, 6), key(2, 2)}, key(19, 6)},
    };
    for (const auto& c : cases) EXPECT_EQ(classic_matrix_address(c.keys), c.address);
}

TEST(classic_keyboard, a_key_counts_from_the_next_instruction_on) {
    ClassicMachine m;
    sim_key(*m.sim, 42, true);
    EXPECT_EQ(m.r().key_buf, 256u);
    m.run({00044, 00024});  // 0 -> s0 is in vain while the key is held
    EXPECT_EQ(m.r().key_buf, 42u);
    EXPECT_TRUE(m.r().carry);
    // After the release, clearing s0 lasts, so the test of s0 leaves no carry.
    sim_key(*m.sim, 42, false);
    m.run({00044, 00024});
    EXPECT_FALSE(m.r().carry);
    EXPECT_EQ(m.r().key_buf, 42u) << "the address stays";

    // At most 16 held keys are kept; the seventeenth is dropped.
    for (int key = 1; key <= 17; ++key) sim_key(*m.sim, key, true);
    EXPECT_EQ(m.r().held_keys.size(), 16u);
    sim_event(*m.sim, event_key, all_keys_up, 0);
    EXPECT_TRUE(m.r().held_keys.empty());
}

TEST(classic_flags, set_status_bits_and_switch_the_power) {
    ClassicMachine m;
    sim_event(*m.sim, event_set_flag, 0, 1);
    sim_event(*m.sim, event_set_flag, 1, 1);
    m.run({00064, 00000});
    // The two flags hold status bits 3 and 11, which come back after clear status: 0x008 | 0x800.
    EXPECT_EQ(m.r().s, 0x808);

    m.r().display_enable = true;
    sim_write_ram(*m.sim, 3, 5);
    sim_advance(*m.sim, 14);
    EXPECT_NE(m.shown, std::string(15, ' '));
    // Flag 2 cuts the power: the display goes blank and no cycles pass, while the memory can still
    // be read. Only switching on again clears it and starts at address 0.
    sim_event(*m.sim, event_set_flag, 2, 1);
    EXPECT_EQ(m.shown, std::string(15, ' '));
    const uint64_t cycles = m.sim->cycle_count;
    sim_advance(*m.sim, 100);
    EXPECT_EQ(m.sim->cycle_count, cycles);
    EXPECT_EQ(sim_read_ram(*m.sim, 3), 5u);
    sim_event(*m.sim, event_set_flag, 2, 0);
    EXPECT_EQ(m.r().rom_address(), 0);
    EXPECT_EQ(sim_read_ram(*m.sim, 3), 0u);
}

TEST(classic_reset, keeps_what_the_hardware_keeps) {
    ClassicMachine m, fresh;
    set_registers(m.cpu(),
                  "a=1 b=2 c=3 d=4 e=5 f=6 m=7 p=8 s=9 pc=a rom=3 group=1 del_rom=2 del_rom_flag=1 "
                  "display_enable=1 key_buf=12 ret_pc=13 ram_addr=4 carry=1 ext_flag=2");
    sim_reset(*m.sim);
    // Names just the registers a reset leaves alone; the others must equal those of a new machine.
    set_registers(fresh.cpu(), "ret_pc=13 ram_addr=4 carry=1 ext_flag=2");
    EXPECT_EQ(all_registers(m.cpu()), all_registers(fresh.cpu()));
}

TEST(classic_memory, depends_on_the_model) {
    // The small model has its ten registers whatever the ram chip says, the large one only the
    // eight its chip declares.
    ClassicMachine small, large("1"), hp65("2");
    EXPECT_EQ(sim_get_max_ram_addr(*small.sim), 10);
    EXPECT_EQ(sim_get_max_ram_addr(*hp65.sim), 100);
    EXPECT_TRUE(sim_write_ram(*small.sim, 9, 1));
    EXPECT_FALSE(sim_write_ram(*small.sim, 10, 1));
    EXPECT_TRUE(sim_write_ram(*large.sim, 7, 1));
    EXPECT_FALSE(sim_write_ram(*large.sim, 8, 1)) << "no chip holds it";
    // The range would end at 101, past the hundred addresses there are.
    EXPECT_FALSE(sim_create_ram(*large.sim, 90, 11));
    EXPECT_FALSE(sim_write_rom(*small.sim, 0, 4096, 0));
    EXPECT_FALSE(sim_write_rom(*small.sim, 1, 0, 0));
    EXPECT_FALSE(sim_read_rom(*small.sim, 0, 0));

    // Two digits address a hundred registers where the exponent asks for it.
    set_registers(large.cpu(), "c=4200000000001");
    large.run({01160});
    EXPECT_EQ(large.r().ram_addr, 0x42u);
    set_registers(large.cpu(), "c=4200000000000");
    large.run({01160});
    EXPECT_EQ(large.r().ram_addr, 4u);
    set_registers(hp65.cpu(), "c=4200000000000");
    hp65.run({01160});
    EXPECT_EQ(hp65.r().ram_addr, 42u);
}

TEST(classic_registers, refuse_what_the_processor_cannot_hold) {
    ClassicMachine m("2");
    const std::string before = all_registers(m.cpu());
    // Each value is just past its limit: a has 14 digits of four bits, and key_buf may reach 256,
    // which stands for no key.
    const std::pair<const char*, uint64_t> impossible[] = {
        {"a", uint64_t{1} << 56}, {"p", 16}, {"s", 0x1000}, {"key_buf", 257}, {"hp65_length", 104}};
    for (const auto& [name, value] : impossible)
        EXPECT_FALSE(sim_write_register(m.cpu(), sim_find_register(m.cpu(), name), 0, value))
            << name;
    EXPECT_EQ(all_registers(m.cpu()), before);
}

TEST(classic_debugger, knows_where_returns_and_keys_go) {
    ClassicMachine m;
    sim_record_open(*m.sim);
    m.run({00764, 00515});  // delayed rom 3, jsb 0123
    const record_entry& call = m.sim->record->current_entry;
    EXPECT_EQ(call.note, note_call);
    EXPECT_EQ(call.next_address, 0x353u);
    sim_write_rom(*m.sim, 0, 0x353, 00060);
    sim_stop(*m.sim);
    // The jsb at address 1 saved only pc 2, so the return stays in ROM 3 and goes to 0x302, not to
    // ROM 0.
    EXPECT_EQ(sim_debug_live_target(*m.sim), 0x302);
    sim_write_rom(*m.sim, 0, 0x353, 00320);
    EXPECT_EQ(sim_debug_live_target(*m.sim), 0x300);
    sim_key(*m.sim, 42, true);
    EXPECT_EQ(sim_debug_live_target(*m.sim), 0x300 + 42);
}

TEST(classic_trace, shows_the_state_before_each_instruction) {
    ClassicMachine m;
    std::string text;
    m.sim->on_trace = [&](const std::string& part) { text += part; };
    // The address is shown as group 1, ROM 2 and octal 123 for 0x53, and s=205 has bits 0, 2 and
    // 9. With ROM 4 pending, the jsb goes to 0x800 + 0x400 + 0x53, octal 6123.
    set_registers(m.cpu(), "a=1234 s=205 p=7 group=1 rom=2 pc=53 del_rom_flag=1 del_rom=4");
    sim_set_debug_flag(*m.sim, debug_flag_trace, true);
    m.run({00515});
    EXPECT_EQ(text,
              "pc=12123  p=7  stat: 0 2 9\na: 00000000001234\nb: 00000000000000\n"
              "c: 00000000000000\nm: 00000000000000\njsb 0-6123\n\n");
    // Of a key, from the jump to its address until the next one is looked for.
    text.clear();
    sim_set_debug_flag(*m.sim, debug_flag_trace, false);
    sim_set_debug_flag(*m.sim, debug_flag_key_trace, true);
    set_registers(m.cpu(), "key_buf=10 pc=0");
    m.run({00000, 00320});
    m.run({00034, 00024, 00000});
    EXPECT_NE(text.find("keys -> rom address\n"), std::string::npos);
    EXPECT_NE(text.find("p - 1 -> p\n"), std::string::npos);
    EXPECT_EQ(text.find("if s0"), std::string::npos);
    EXPECT_EQ(text.find("nop"), std::string::npos);
}

TEST(classic_files, a_listing_gives_words_their_source) {
    ClassicMachine m;
    const std::string path = testing::TempDir() + "classic.lst";
    const std::string line = " 12    L13245:  .1..1..1.1  jsb  there";
    // The stream is a temporary, so the file is written and closed before it is read. Blanks and
    // the carriage return at the end must not reach the stored line.
    std::ofstream(path) << "Listing\n" << line << "  \r\n";
    EXPECT_TRUE(sim_read_listing_file(*m.sim, path));
    EXPECT_EQ(m.sim->listing_lines.at(05645), line);
    EXPECT_FALSE(sim_read_listing_file(*m.sim, path + ".missing"));
}

TEST(classic_files, read_dumps_and_listings) {
    const auto parse = [](const char* line) {
        const auto object = classic_parse_object_line(line);
        const auto word = object ? object : classic_parse_listing_line(line);
        // Address and word share one number, the word in the low twelve bits. L13245 is group 1,
        // ROM 3 and octal 245, together 04000 + 01400 + 0245 = 05645; the ones and points are the
        // bits of 0445.
        return word ? word->address * 010000 + word->word : -1;
    };
    EXPECT_EQ(parse("0123:0456"), 0123'0456);
    EXPECT_EQ(parse(" 12    L13245:  .1..1..1.1  jsb  there"), 05645'0445);
    for (const char* other :
         {"# 3456789", "0129:0000", "0123-0456", "0123:04561", "", " 12    L13245:  .1..1..1.",
          " 12    L23245:  .1..1..1.1", " 12    L13445:  .1..1..1.1", " 12    L13245:  .1..1x.1.1"})
        EXPECT_EQ(parse(other), -1) << other;
}

}  // namespace
