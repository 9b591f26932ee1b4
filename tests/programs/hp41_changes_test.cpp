// Programs in the memory of an HP-41: whatever is added, edited or deleted, all others stay, and
// the calculator finds its way through them.
#include <gtest/gtest.h>

#include <algorithm>

#include "listing/hp41/encoder.h"
#include "made_up_hp41.h"
#include "programs/hp41/key_assignments.h"

namespace {

using Steps = std::vector<hp41_bytes>;

// The instructions without what the calculator changes by itself.
Steps steps_of(hp41_bytes code) {
    hp41_forget_distances(code, 0, code.size());
    Steps steps;
    bool number = false;
    for (size_t at = 0; at < code.size();) {
        const size_t size = std::max<size_t>(instruction_bytes(code, at), 1);
        hp41_bytes step(code.begin() + static_cast<long>(at),
                        code.begin() + static_cast<long>(at + size));
        at += size;
        const bool digit = is_hp41_digit(step[0]);
        // The first two bytes of a global label or END hold its distance to the one before, which
        // changes whenever programs move, so they are blanked. A label keeps its key and name,
        // which follow.
        if (is_hp41_global(step[0])) step[0] = step[1] = 0;
        if (step[0] == 0 && step.size() == 3) step[2] = 0;  // END
        // Digits in a row are one number and so one step: 12 is a single step of two bytes.
        if (digit && number)
            steps.back().push_back(step[0]);
        else if (step[0] != 0 || step.size() > 1)
            steps.push_back(step);
        // A null is dropped, but it ends a number: 12, a null and 34 stay two steps, while without
        // the null they would be the one number 1234.
        number = digit;
    }
    return steps;
}

std::vector<Steps> programs_of(const hp41_ram_image& ram) {
    std::vector<Steps> programs;
    const hp41_chain chain(ram);
    for (size_t i = 0; i < chain.programs.size(); ++i)
        programs.push_back(steps_of(chain.program(i)));
    return programs;
}

// Checks the layout, the chain of labels and ENDs, the free registers and the program pointer. An
// ASSERT here leaves only this function, so a caller that must stop has to ask HasFailure().
void expect_sound(const hp41_ram_image& ram) {
    ASSERT_TRUE(valid_layout(ram));
    const hp41_chain chain(ram);
    ASSERT_TRUE(chain.sound);
    std::optional<size_t> before;
    for (size_t at = 0; at < chain.code.size();
         at += std::max<size_t>(instruction_bytes(chain.code, at), 1)) {
        if (!is_hp41_global(chain.code[at])) continue;
        // Each link is the distance in bytes to the global before it, and the first has 0. With
        // globals at bytes 0 and 9, the second must hold 9.
        ASSERT_EQ(hp41_link(chain.code, at), before ? at - *before : 0) << "at " << at;
        before = at;
    }
    // The last global has to be the permanent .END., the three bytes at the end of the code.
    ASSERT_EQ(before, chain.code.size() - 3);
    for (int address = free_address(ram); address < ram.end(); ++address)
        ASSERT_EQ(ram[address], 0) << "free register " << address;
    // Above the first byte at most, or the calculator would run its data.
    const uint64_t pointer = (ram[12] & 0xFFF) * hp41_register_bytes + (ram[12] >> 12 & 0xF);
    // The low three hex digits are the register and the next one is the byte in it, so register
    // 1F0h and byte 3 make 496 * 7 + 3 = 3475. Programs lie below the curtain and run towards
    // lower addresses, which makes the curtain the upper bound.
    ASSERT_GE(pointer, static_cast<uint64_t>(ram.end() * hp41_register_bytes));
    ASSERT_LE(pointer, static_cast<uint64_t>(ram.curtain() * hp41_register_bytes));
}

// A key stays with the name that it is assigned to, unless an edited program asks for it. Undo
// brings back all but functions, which are no part of programs.
void expect_keys(const hp41_ram_image& before, const hp41_ram_image& now,
                 const hp41_ram_image& undone, bool appended) {
    const auto old_keys = keys_of(before), keys = keys_of(now), last_keys = keys_of(undone);
    ASSERT_TRUE(old_keys && keys && last_keys);
    const auto labels = hp41_labels(hp41_chain(now).code);
    for (const auto& key : *old_keys) {
        const auto& [number, name] = key;
        // A key counts as kept only with the same name on it; the same number with another name is
        // a loss.
        const bool stayed = std::ranges::find(*keys, key) != keys->end();
        const bool is_back = std::ranges::find(*last_keys, key) != last_keys->end();
        EXPECT_TRUE(stayed || !appended) << name << " lost key " << number;
        // A name that begins with N has to be back after Undo. Any other may be missing, but only
        // if the change itself had taken its key.
        EXPECT_TRUE(is_back || (!stayed && name[0] != 'N')) << name << " got no key back";
        // If nobody has the key any more, no label of that name may be left without a key, since
        // it could have had this one.
        for (const auto& label : labels)
            EXPECT_TRUE(keys->contains(number) || label.name != name || label.key)
                << name << " lost key " << number;
    }
}

// What an HP-41 leaves where a line was deleted.
void delete_a_line(hp41_ram_image& ram, RandomCode& random, std::vector<Steps>& programs) {
    hp41_chain chain(ram);
    const auto index = static_cast<size_t>(random.below(static_cast<int>(programs.size())));
    const auto range = chain.programs[index];
    for (size_t at = range.start; at < range.used;) {
        const size_t size = instruction_bytes(chain.code, at);
        const int first = chain.code[at];
        // These instructions have a single byte, so a null in its place deletes the whole line and
        // moves nothing else. Each is taken with a chance of one in four, and if none is, memory
        // stays as it was.
        if (first >= 0x40 && first < 0x90 && random.below(4) == 0) {
            const hp41_bytes before = chain.program(index);
            chain.code[at] = 0;
            ram.set_programs(chain.code);
            programs[index] = steps_of(hp41_chain(ram).program(index));
            // One step less also shows that the null is no step of its own and has not joined its
            // neighbours.
            EXPECT_EQ(programs[index].size() + 1, steps_of(before).size());
            return;
        }
        at += size;
    }
}

}  // namespace

TEST(Hp41Changes, ThousandsOfThemLeaveAllOtherProgramsAsTheyWere) {
    int refused = 0;
    for (unsigned seed = 0; seed < 8; ++seed) {
        RandomCode random{std::mt19937(seed)};
        hp41_ram_image ram = fresh_hp41(20 + random.below(200));
        ram[0xC0] = 0xF0'04'22'11'04'33'12;  // functions on keys 11h and 12h
        // Bits 28 and 29 go with the two keys assigned above. An assignment consists of the entry
        // and its bit, and both have to be there.
        ram[10] = uint64_t{3} << 28;
        ram[0xC1] = 0xAA'03'00'00'00'00'00;  // a buffer of three registers
        ram[0xC2] = 1;
        ram[0xC3] = 0;
        std::vector<Steps> programs;
        for (int change = 0; change < 200; ++change) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ", change " + std::to_string(change));
            // Of ten draws, four append, three edit, two delete a program and one deletes a line.
            // Without programs there is nothing to edit, so one is appended.
            const int what = random.below(10);
            const auto index =
                programs.empty()
                    ? 0
                    : static_cast<size_t>(random.below(static_cast<int>(programs.size())));
            // The change is made in a copy. If it is refused, the copy is dropped; if not, ram is
            // still there as the state before it.
            hp41_ram_image next = ram;
            std::string message;
            auto expected = programs;
            const hp41_bytes code = random.program(40, true);
            // Points into expected, so it must not be used once push_back has run, which may move
            // the programs. Only the branches without push_back use it.
            const auto at = expected.begin() + static_cast<long>(index);
            bool done;
            if (what < 4 || programs.empty()) {
                done = append_programs(next, code, message);
                expected.push_back(steps_of(code));
            } else if (what < 7) {
                done = edit_program(next, index, code, message);
                *at = steps_of(code);
            } else if (what < 9) {
                done = edit_program(next, index, {}, message);
                expected.erase(at);
            } else {
                // This works on ram and programs themselves and checks itself, so the comparison
                // and the Undo below are left out.
                delete_a_line(ram, random, programs);
                continue;
            }
            // A message and a failure belong together: a change that was made leaves no message,
            // and a refused one says why.
            ASSERT_NE(done, !message.empty()) << message;
            refused += !done;
            if (!done) continue;
            // A label's key may be taken from it by another program.
            const auto without_keys = [](std::vector<Steps> all) {
                // A label is the step that begins with the blanked 0 and has more than three
                // bytes; its fourth byte is the key.
                for (auto& program : all)
                    for (auto& step : program)
                        if (step[0] == 0 && step.size() > 3) step[3] = 0;
                return all;
            };
            expect_sound(next);
            ASSERT_EQ(without_keys(programs_of(next)), without_keys(expected));
            // The registers from the curtain upwards hold data, which no change to programs may
            // touch.
            for (int address = next.curtain(); address < 0x200; ++address)
                ASSERT_EQ(next[address], ram[address]);
            // Undo is tried on another copy, so that the run goes on from the changed memory and
            // programs pile up until it is full.
            hp41_ram_image undone = next;
            const auto changes = changes_between(hp41_chain(ram).all(), hp41_chain(next).all());
            ASSERT_TRUE(take_back(undone, changes, message)) << message;
            expect_sound(undone);
            ASSERT_TRUE(without_keys(programs_of(undone)) == without_keys(programs_of(ram)));
            expect_keys(ram, next, undone, what < 4);
            ram = next;
            programs = programs_of(ram);
            // The checks in the helpers end only the helpers, so without this a broken memory
            // would be carried through all changes that follow.
            if (HasFailure()) return;
        }
    }
    // There are 1600 changes. Too few refusals would mean that full memory was hardly tested, and
    // too many that little else was.
    EXPECT_GT(refused, 20) << "memory was hardly ever full";
    EXPECT_LT(refused, 1400);
}

namespace {

// One case: what is in memory, what is done to it, and the listings of all programs afterwards or
// the message of the refusal.
struct Row {
    const char* what;
    std::vector<const char*> programs;  // in memory
    int edited;                         // -1: the code is imported by the names of its programs
    const char* code;
    std::vector<const char*> now;  // none: it is refused
    const char* message = "";
};

const Row rows[]{
    {"the first program", {}, 0, "LBL \"AB\", RCL 01", {"01 LBL \"AB\"\n02 RCL 01\n03 END\n"}},
    {"a program in the middle",
     {"LBL \"A1\", GTO 05", "LBL \"B1\", 12, 34", "LBL \"C1\", PI"},
     1,
     "LBL \"B2\", 12, 34, +",
     {"01 LBL \"A1\"\n02 GTO 05\n03 END\n", "01 LBL \"B2\"\n02 12\n03 34\n04 +\n05 END\n",
      "01 LBL \"C1\"\n02 PI\n03 END\n"}},
    {"two by their names, in place",
     {"LBL \"A1\", SIN", "LBL \"B1\", COS"},
     -1,
     "LBL \"B1\", TAN, END\nLBL \"A1\", PI, END",
     {"01 LBL \"A1\"\n02 PI\n03 END\n", "01 LBL \"B1\"\n02 TAN\n03 END\n"}},
    {"one by a new name", {"PI"}, -1, "LBL \"B1\"", {"01 PI\n02 END\n", "01 LBL \"B1\"\n02 END\n"}},
    {"two of one name, of which the first replaces the old one",
     {"LBL \"A1\", SIN", "LBL \"B1\""},
     -1,
     "LBL \"A1\", TAN, END\nLBL \"A1\", PI, END",
     {"01 LBL \"A1\"\n02 TAN\n03 END\n", "01 LBL \"B1\"\n02 END\n",
      "01 LBL \"A1\"\n02 PI\n03 END\n"}},
    {"a name that two have",
     {"LBL \"A1\"", "LBL \"A1\""},
     -1,
     "LBL \"A1\", PI",
     {},
     "More than one HP-41 program has the imported name."},
    {"a missing program", {"PI"}, 3, "PI", {}, "Cannot locate this program in HP-41 RAM."},
    {"an instruction that is cut",
     {"PI"},
     0,
     "BYTES 1E F7 41",
     {},
     "Truncated HP-41 instruction at byte 1."},
    {"more than fits",
     {"PI"},
     0,
     nullptr,
     {},
     "Program memory needs 2 more register(s). Reduce "
     "SIZE or shorten the listing."},
};

}  // namespace

TEST(Hp41Changes, PutsProgramsWhereTheyBelong) {
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        // The row without code leaves ten of the 320 registers between C0h and 200h for programs.
        hp41_ram_image ram = fresh_hp41(row.code ? 17 : 0x200 - 0xC0 - 10);
        std::string message;
        for (const char* program : row.programs)
            ASSERT_TRUE(append_programs(ram, assembled(program), message)) << message;
        // 76 instructions of one byte and an END make 79 bytes, which take 12 registers of seven
        // bytes. With ten left, two are lacking, as the message says. Any row with code of its own
        // replaces these bytes.
        hp41_bytes code(76, 0x40);
        code.insert(code.end(), {0xC0, 0, 0x0D});
        if (row.code) code = assembled(row.code);
        // Keeps only the three bytes that the row names, so that the instruction runs past the
        // end. It goes by the word in the description, so another row must not have "cut" in its
        // own, not even within a longer word.
        if (std::string(row.what).find("cut") != std::string::npos) code.resize(3);
        const bool done = row.edited < 0
                              ? import_programs(ram, code, message).has_value()
                              : edit_program(ram, static_cast<size_t>(row.edited), code, message);
        // On success the message has to be empty, which is the default of the row.
        EXPECT_EQ(message, row.message);
        EXPECT_EQ(done, !row.now.empty());
        if (!done) continue;
        expect_sound(ram);
        EXPECT_EQ(hp41_chain(ram).programs.size(), row.now.size());
        for (size_t i = 0; i < row.now.size(); ++i)
            EXPECT_EQ(hp41_resident_text(ram, i).value_or("none"), row.now[i]);
    }
}

// Each of two programs fits into the memory when it is long, but not both.
TEST(Hp41Changes, AreTakenBackWhereMemoryIsFull) {
    const hp41_bytes short_ones[]{assembled("LBL \"A1\""), assembled("LBL \"B1\"")};
    const auto longer = [](hp41_bytes code) {
        // Puts 40 instructions of one byte in front of the END, whose three bytes have to stay
        // last.
        code.insert(code.end() - 3, 40, 0x40);
        return code;
    };
    for (const size_t grown : {0, 1}) {
        // Leaves 12 registers, or 84 bytes. A short program has 9 bytes and a long one 49, so one
        // of each fits, but two long ones would need 98.
        hp41_ram_image ram = fresh_hp41(0x200 - 0xC0 - 12);
        std::string message;
        for (const size_t n : {0, 1})
            ASSERT_TRUE(
                append_programs(ram, n == grown ? short_ones[n] : longer(short_ones[n]), message))
                << message;
        const auto before = hp41_chain(ram).all();
        // The long one has to shrink before the other can grow. Taking both back needs the
        // opposite order, whichever program comes first in memory, which is why both are tried as
        // the one that grows.
        ASSERT_TRUE(edit_program(ram, 1 - grown, short_ones[1 - grown], message)) << message;
        ASSERT_TRUE(edit_program(ram, grown, longer(short_ones[grown]), message)) << message;
        ASSERT_TRUE(take_back(ram, changes_between(before, hp41_chain(ram).all()), message))
            << message;
        EXPECT_EQ(programs_of(ram)[grown], steps_of(before[grown]));
    }
}

// The calculator stands at COS, and goes on there.
TEST(Hp41Changes, LeavesThePointerAtItsInstruction) {
    const struct {
        const char *now, *there;
    } cases[]{
        {"SIN, COS, PI, PI", "COS"},
        {"PI, SIN, COS, TAN", "COS"},
        {"SIN, TAN", "SIN"},  // whose next one is new
    };
    // Finds the first byte equal to that of the instruction. This does for the functions of one
    // byte used here, as the code holds no text or operands that could look the same.
    const auto position = [](const hp41_ram_image& ram, const char* instruction) {
        const hp41_chain chain(ram);
        return std::ranges::find(chain.code, assembled(instruction)[0]) - chain.code.begin();
    };
    for (const auto& one : cases) {
        hp41_ram_image ram = fresh_hp41();
        std::string message;
        ASSERT_TRUE(append_programs(ram, assembled("SIN, COS, TAN"), message)) << message;
        ram.set_pointer(static_cast<int>(position(ram, "COS")));
        ASSERT_TRUE(edit_program(ram, 0, assembled(one.now), message)) << message;
        // Where COS is still there, the pointer follows it to its new place. Where it is gone, the
        // pointer goes back to SIN, the last instruction before it that was kept.
        EXPECT_EQ(ram.pointer(), position(ram, one.there)) << one.now;
    }
}

// A program that was never closed ends at the .END., whose nulls are no part of it; that of TONE 0
// is.
TEST(Hp41Changes, ClosesAProgramThatIsStillOpen) {
    hp41_ram_image ram = fresh_hp41();
    hp41_bytes code = assembled("LBL \"AB\", TONE 0");
    // Turns the END into the permanent .END., so that the program has none of its own. The nulls
    // then fill the last register, at whose end the .END. has to stand.
    code.back() = 0x2D;
    while (code.size() % hp41_register_bytes != 0) code.insert(code.end() - 3, 0);
    // The only other global is the label at byte 0, so the distance equals the position of the
    // .END.: 11 bytes of code are filled up to 14, and the link is 11.
    hp41_set_link(code, code.size() - 3, code.size() - 3);
    ram.set_programs(code);
    std::string message;
    ASSERT_TRUE(append_programs(ram, assembled("LBL \"CD\""), message)) << message;
    expect_sound(ram);
    EXPECT_EQ(hp41_resident_text(ram, 0), "01 LBL \"AB\"\n02 TONE 0\n03 END\n");
    EXPECT_EQ(hp41_resident_text(ram, 1), "01 LBL \"CD\"\n02 END\n");
}

TEST(Hp41Changes, GivesAKeyToOneLabelOrFunction) {
    constexpr uint64_t key_11 = uint64_t{1} << 20;  // in register 10
    const auto assigned = [](const char* name) {
        hp41_bytes code = assembled(std::string("LBL \"") + name + "\"");
        // The fourth byte of a global label is its key, here key 1.
        code[3] = 1;
        return code;
    };
    hp41_ram_image ram = fresh_hp41();
    ram[0xC0] = 0xF0'04'22'02'04'33'01;  // functions on keys 1 and 2
    ram[10] = key_11;
    std::string message;
    ASSERT_TRUE(append_programs(ram, assembled("PI"), message));
    ASSERT_TRUE(append_programs(ram, assigned("OLD"), message));
    // An edited program gets the key that it asks for, even from a function or another label. An
    // appended one has to leave it to whoever has it, as OTHER shows below.
    ASSERT_TRUE(edit_program(ram, 0, assigned("NEW"), message)) << message;
    EXPECT_EQ(ram[0xC0], 0xF0'04'22'02'00'00'00) << "the function has lost the key";
    EXPECT_EQ(hp41_labels(hp41_chain(ram).code)[0].key, 1);
    EXPECT_EQ(hp41_labels(hp41_chain(ram).code)[1].key, 0);
    // The key has changed hands but is still in use, so its bit has to stay set.
    EXPECT_EQ(ram[10], key_11);
    // Empty code deletes the program. OLD does not get the key back, so the bit has to go too.
    ASSERT_TRUE(edit_program(ram, 0, {}, message));
    EXPECT_EQ(ram[10], 0) << "nobody has the key now";

    const auto keys = [&] { return keys_of(ram).value_or(std::map<int, std::string>{}); };
    ram[0xC0] = 0;
    ASSERT_TRUE(append_programs(ram, assigned("NEW"), message));
    EXPECT_EQ(keys(), (std::map<int, std::string>{{1, "NEW"}}));
    ASSERT_TRUE(append_programs(ram, assigned("OTHER"), message));
    EXPECT_EQ(keys(), (std::map<int, std::string>{{1, "NEW"}})) << "it was there first";
    // This label asks for no key but gets that of the older NEW, since the key belongs to the
    // name, and the name now leads to the later program.
    ASSERT_TRUE(append_programs(ram, assembled("LBL \"NEW\", SIN"), message));
    EXPECT_EQ(hp41_labels(hp41_chain(ram).program(3)).at(0).key, 1) << "XEQ finds this one, too";
    ASSERT_TRUE(edit_program(ram, 3, {}, message));
    EXPECT_EQ(keys(), (std::map<int, std::string>{{1, "NEW"}})) << "the one before is left";
}

TEST(Hp41Changes, JudgesForeignCode) {
    using enum qd_hp41_probe::Kind;
    const struct {
        hp41_bytes code;
        qd_hp41_probe::Kind kind;
        size_t length;
    } cases[]{
        {assembled("LBL 01, 12, +, GTO 01"), native, 9},
        {{0x11, 0x00, 0x40, 0xC0, 0x00, 0x0D}, non_native, 6},
        {{0x02, 0xB2, 0xB0, 0xC0, 0x00, 0x0D, 0x40}, native, 6},      // GTO 01, three bytes back
        {{0x40, 0x02, 0xB2, 0x90, 0xC0, 0x00, 0x0D}, non_native, 7},  // there is no label there
        {{0x40, 0x41}, unusable, 0},
    };
    for (const auto& one : cases) {
        const auto probe = classify(one.code);
        EXPECT_EQ(probe.kind, one.kind) << hexadecimal(one.code);
        EXPECT_EQ(probe.usable_length, one.length);
    }
}
