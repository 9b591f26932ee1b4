// The program memory of the HP-65 and the branches that work with it.
#include "classic_machine.h"

namespace {

// Runs the memory words and branches of the HP-65 and compares the registers with tables. Among
// the codes 077 is the top, 075 the pointer, 071 a mark, and 053 stands before the code of a
// label. The memory words change hp65_program, pass single codes through hp65_buffer and set
// hp65_busy, which must run out before flag 5 rises. The branch tests compare a machine that ran
// the words with a second one set to the expected values.
enum : int {
    end_to_a = 00170,
    buffer_to_rom_address = 00100,
    memory_insert = 00200,
    mark_and_search = 00400,
    memory_delete = 00600,
    search_for_label = 01200,
    pointer_advance = 01400,
    memory_initialize = 01600,
};

struct Hp65 : ClassicMachine {
    Hp65() : ClassicMachine("2") {}

    // Codes in octal from the first cell on; zeros follow.
    void fill(const std::string& codes) {
        r().hp65_program = {};
        std::istringstream text(codes);
        size_t n = 0;
        // The text must hold no more codes than hp65_program has cells.
        for (int code; text >> std::oct >> code;)
            r().hp65_program[n++] = static_cast<uint8_t>(code);
    }
    std::string codes() {
        size_t used = r().hp65_program.size();
        while (used && !r().hp65_program[used - 1]) --used;
        std::ostringstream text;
        for (size_t n = 0; n < used; ++n)
            text << (n ? " " : "") << std::oct << int{r().hp65_program[n]};
        return text.str();
    }
    // The count is in characters, not codes: 1 1 75 takes six.
    std::string last_codes(size_t count) {
        const std::string all = codes();
        return all.substr(all.size() - count);
    }
};

TEST(hp65_memory, works_on_the_steps_around_the_pointer) {
    // The pointer is a code among the steps: insert puts the buffer before it, advance swaps it
    // with the next code. A search looks for 053 followed by the buffer, from the pointer on and
    // then from the top; with 12 in the buffer, 75 53 12 becomes 53 12 75. A mark takes one more
    // cell, 103 instead of 102, and moves in place of the pointer, which keeps the place to return
    // to. A search in vain removes the mark and loads the code before the pointer.
    const struct {
        const char* name;
        int word;
        int length, buffer;
        const char* before;
        const char* after;
        int new_length, new_buffer, busy;
    } cases[] = {
        {"insert", memory_insert, 102, 053, "77 75 12", "77 53 75 12", 102, 053, 10},
        {"delete", memory_delete, 102, 0, "77 11 12 75 13", "77 11 75 13", 102, 011, 10},
        {"delete at the top", memory_delete, 102, 0, "77 75 13", "77 75 13", 102, 077, 10},
        {"advance", pointer_advance, 102, 0, "77 75 13 14", "77 13 75 14", 102, 013, 7},
        {"search", search_for_label, 102, 012, "77 53 11 75 53 12 1", "77 53 11 53 12 75 1", 102,
         012, 12},
        {"search from the top again", search_for_label, 102, 011, "77 53 11 3 75 1",
         "77 53 11 75 3 1", 102, 011, 12},
        {"search in vain", search_for_label, 102, 014, "77 53 11 75 1", "77 75 53 11 1", 102, 077,
         12},
        {"mark", mark_and_search, 102, 011, "77 53 11 3 75 1", "77 53 11 71 3 75 1", 103, 011, 12},
        {"mark again", mark_and_search, 103, 012, "77 53 11 71 3 75 53 12",
         "77 53 11 3 75 53 12 71", 103, 012, 12},
        {"mark in vain", mark_and_search, 103, 014, "77 53 11 71 3 75 1", "77 53 11 3 75 1", 102, 3,
         12},
        {"search from a mark", search_for_label, 103, 011, "77 75 53 11 2 71 1",
         "77 75 53 11 71 2 1", 103, 011, 12},
        {"back to the mark", search_for_label, 103, 014, "77 11 75 3 71 1", "77 11 75 3 1", 102,
         011, 12},
        {"insert without a pointer", memory_insert, 102, 3, "77 1", "77 1", 102, 3, 5},
        {"delete without a pointer", memory_delete, 102, 3, "77 1", "77 1", 102, 3, 0},
        {"initialize", memory_initialize, 103, 3, "1 2 3", "77 75", 102, 077, 7},
        {"advance unusable memory", pointer_advance, 1, 3, "77 75 1", "77 75 1", 1, 3, 0},
        {"insert into unusable memory", memory_insert, 0, 3, "77 75 1", "77 75 1", 0, 3, 5},
    };
    for (const auto& c : cases) {
        Hp65 m;
        m.fill(c.before);
        m.r().hp65_length = static_cast<uint8_t>(c.length);
        m.r().hp65_buffer = static_cast<uint8_t>(c.buffer);
        // Cleared so that the count afterwards comes from the word under test alone; 0 then means
        // that nothing was started.
        m.r().hp65_busy = 0;
        m.run({c.word});
        EXPECT_EQ(m.codes(), c.after) << c.name;
        EXPECT_EQ(m.r().hp65_length, c.new_length) << c.name;
        EXPECT_EQ(m.r().hp65_buffer, c.new_buffer) << c.name;
        EXPECT_EQ(m.r().hp65_busy, c.busy) << c.name;
    }
}

TEST(hp65_memory, holds_a_hundred_steps) {
    Hp65 m;
    // Of the 102 cells, 077 and 075 take two, which leaves room for a hundred steps.
    for (int step = 1; step <= 100; ++step) {
        m.r().hp65_buffer = 1;
        m.run({memory_insert});
        ASSERT_EQ(m.r().hp65_busy, 10) << step;
    }
    EXPECT_EQ(m.r().hp65_end, 3);
    EXPECT_EQ(m.last_codes(6), "1 1 75");
    // The memory takes no further step. Flag 5 is not among the flags, since each insert set the
    // count to 10 again before it ran out.
    m.run({end_to_a, memory_insert});
    EXPECT_EQ(m.r().hp65_busy, 5) << "full";
    EXPECT_EQ(m.r().a, 1u);
    EXPECT_EQ(m.r().hp65_flags, 4);
    m.run({pointer_advance});  // from the end to the top
    EXPECT_EQ(m.codes().substr(0, 7), "77 75 1");
    // The memory is still full, so the 1 stays; the 2 went when the pointer left the end.
    EXPECT_EQ(m.r().hp65_end, 1);
}

TEST(hp65_memory, raises_flag_5_when_it_is_done) {
    Hp65 m;
    m.run({memory_insert});
    sim_advance(*m.sim, 9);
    EXPECT_EQ(m.r().hp65_flags, 0);
    sim_advance(*m.sim, 1);
    EXPECT_EQ(m.r().hp65_flags, 1 << 5);
    // The word clears flag 5 and passes it on as status bit 11.
    m.run({01340, 00000});  // fs?c 5
    EXPECT_EQ(m.r().hp65_flags, 0);
    EXPECT_EQ(m.r().s, classic_status(11));
}

struct example {
    const char* name;
    std::vector<int> words;
    const char* before;
    const char* after;
};

TEST(hp65_branches, take_the_delayed_selects_with_them) {
    // The buffer can lead a branch: 0x53 + 0x3f makes pc 0x92. With flag 7 set, a jsb or key jump
    // leaves the low six bits of its address in the buffer, so 0x53 gives 0x13, and clears the
    // flag.
    const example cases[] = {
        {"delayed selects wait", {00764, 01264, 00000}, "", "del_rom=3 del_group=1"},
        {"a branch takes both",
         {00764, 01264, 00517},
         "",
         "del_rom=3 del_group=1 rom=3 group=1 pc=53"},
        {"a branch not taken", {00517}, "del_rom=3 del_group=1 carry=1 hp65_offset=5", ""},
        {"jsb takes the ROM", {00515}, "del_rom=3 del_group=1", "rom=3 pc=53 ret_pc=65"},
        {"select rom 2", {00420}, "del_rom=3 del_group=1", "rom=2 del_rom=2 group=1"},
        {"1 -> s0", {00004}, "del_group=1", "group=1 s=1"},
        {"c exchange m", {00250}, "del_group=1 c=1 m=2", "group=1 c=2 m=1"},
        {"1 -> f 3", {00640}, "hp65_flags=1", "hp65_flags=9"},
        {"1 -> f 0, an illegal word", {00040}, "", ""},
        {"fs?c 3, clear", {00740}, "hp65_flags=f7", ""},
        {"jsb tells its address",
         {00515},
         "del_rom=1 hp65_flags=81",
         "hp65_flags=1 pc=53 ret_pc=65 hp65_buffer=13"},
        {"so does a key", {00320}, "key_buf=f1 hp65_flags=80", "hp65_flags=0 pc=f1 hp65_buffer=31"},
        {"the step leads the next branch",
         {buffer_to_rom_address, 00517},
         "del_rom=1 hp65_buffer=3f",
         "pc=92"},
        {"s3 follows its flag", {00000}, "s=8", "s=0"},
    };
    for (const example& e : cases) {
        Hp65 m, expected;
        for (Hp65* one : {&m, &expected}) {
            set_registers(one->cpu(), "rom=1 pc=64 hp65_busy=0");
            set_registers(one->cpu(), e.before);
        }
        m.run(e.words);
        // Registers are written in hex, so pc=64 is 100. Both machines got the same start, and a
        // row names only what the words change beyond this advance and the cleared carry.
        expected.r().pc = static_cast<uint8_t>(100 + e.words.size());
        expected.r().carry = false;
        set_registers(expected.cpu(), e.after);
        EXPECT_EQ(all_registers(m.cpu()), all_registers(expected.cpu())) << e.name;
    }
}

TEST(hp65_debugger, moves_the_delayed_selects_along) {
    Hp65 m;
    // A branch takes its page from the delayed selects, so debug_set_pc has to set these as well
    // for the branch to stay in page 0xB00.
    sim_write_rom(*m.sim, 0, 0xB00, 00517);
    classic_processor.debug_set_pc(*m.sim, 0xB00);
    sim_advance(*m.sim, 1);
    EXPECT_EQ(m.r().rom_address(), 0xB53);
}

TEST(hp65_trace, shows_where_a_branch_goes) {
    Hp65 m;
    std::string text;
    m.sim->on_trace = [&](const std::string& part) { text += part; };
    // These run before the trace is on, so the target shown later comes from selects already
    // pending: 0x800 + 0x300 + 0x53 is 05523.
    m.run({00764, 01264, 00000});
    sim_set_debug_flag(*m.sim, debug_flag_trace, true);
    m.run({00517});
    EXPECT_NE(text.find("go to 0-5523\n"), std::string::npos) << text;
    EXPECT_EQ(m.r().rom_address(), 05523);
}

}  // namespace
