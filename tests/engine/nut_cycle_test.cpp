// How the Nut runs: calls, sleep, pauses, peripherals in control, tones, the trace.
#include "engine/beeper.h"
#include "engine/debug.h"
#include "engine/record.h"
#include "nut_machine.h"

namespace {

// The upper eight bits of each word hold half of the address: 0x0D1 >> 2 is 0x34 and 0x048 >> 2 is
// 0x12. The call pushes 0x102, finds an empty word at 0x1234 and pops it again one cycle later.
TEST(nut_cycle, a_call_to_an_empty_word_returns_at_once) {
    NutMachine m("voyager");
    m.r().pc = 0x100;
    m.r().carry = false;
    m.run({0x0D1, 0x048});  // NCXQ 1234, where no page is
    EXPECT_EQ(m.r().pc, 0x1234);
    sim_advance(*m.sim, 1);
    EXPECT_EQ(m.r().pc, 0x102);
    EXPECT_EQ(m.r().stack[0], 0);
}

TEST(nut_cycle, the_return_stack_holds_four) {
    NutMachine m("voyager");
    for (uint64_t address = 1; address <= 5; ++address) {
        // The address field of C begins at digit 3, hence the shift by 12 bits.
        m.r().c = address << 12;
        m.run({0x170});  // STK=C
    }
    std::string came_back;
    for (int n = 0; n < 5; ++n) {
        m.run({0x1B0});  // C=STK
        came_back += std::to_string(m.r().c >> 12);
    }
    // The fifth push drops the 1. Four pops then return 5, 4, 3 and 2, and the emptied stack
    // yields 0.
    EXPECT_EQ(came_back, "54320");
}

TEST(nut_cycle, powoff_sleeps_only_before_a_zero) {
    NutMachine m("voyager");
    m.r().pc = 0x100;
    // 0x2A0 would set decimal mode if it were executed, so the flag shows that it was skipped.
    m.run({0x060, 0x2A0});  // POWOFF, and a word that it skips; then the clock goes on
    EXPECT_TRUE(m.r().awake);
    EXPECT_FALSE(m.r().decimal);
    m.r().pc = 0x100;
    // POWOFF is still at 0x100 from the first run; just the word behind it becomes zero, which
    // turns the skip into sleep.
    sim_write_rom(*m.sim, 0, 0x101, 0);
    const uint64_t before = m.sim->cycle_count;
    sim_advance(*m.sim, 100);
    EXPECT_FALSE(m.r().awake);
    EXPECT_EQ(m.r().pc, 0);
    EXPECT_TRUE(m.r().carry) << "slept with the display off";
    // Of the 100 cycles asked for one is counted, because the advance ends when the processor
    // falls asleep.
    EXPECT_EQ(m.sim->cycle_count, before + 1);
}

TEST(nut_cycle, a_peripheral_takes_control_until_a_word_gives_it_back) {
    NutMachine m("voyager");
    // Static, because a lambda without captures can use it.
    static std::vector<int> heard;
    heard.clear();
    m.r().selpf_fcn[9] = [](sim_handle&, int word) {
        heard.push_back(word);
        return true;
    };
    // While the peripheral has control, 0x2A0 goes to the handler and does not set decimal mode.
    // The set bit 0 of 0x003 ends that control, and the handler's true arrives in the carry.
    m.run({0x264, 0x2A0, 0x003});  // SELP 9, a word for it, a question that ends its control
    EXPECT_EQ(heard, (std::vector{0x2A0, 0x003}));
    EXPECT_FALSE(m.r().decimal);
    EXPECT_TRUE(m.r().carry);
    EXPECT_EQ(m.r().inst_state, inst_normal);
}

TEST(nut_cycle, pauses_only_on_the_faster_voyagers) {
    NutMachine old("voyager"), fast("voyager", "0x100");
    for (NutMachine* m : {&old, &fast}) {
        // 8 x 0.75 ms are 6 ms, or 24 cycles. One of them passes within run() and 23 in the next
        // advance, so SETDEC takes effect one cycle later. The older model goes straight on to it.
        m->r().c = 0x5008;  // 8 x 0.75 ms at 4000 cycles a second
        m->run({0x118, 0x2A0});
    }
    EXPECT_TRUE(old.r().decimal);
    EXPECT_FALSE(fast.r().decimal);
    EXPECT_EQ(fast.r().c, 0x5000u);
    sim_advance(*fast.sim, 23);
    EXPECT_FALSE(fast.r().decimal);
    sim_advance(*fast.sim, 1);
    EXPECT_TRUE(fast.r().decimal);
}

TEST(nut_cycle, changes_of_fo_make_a_tone_that_ends_with_them) {
    NutMachine m("coconut");
    qd_audio_silence();
    std::array<int16_t, 4> samples{};
    // Each call renders four new samples, so it also moves the audio output on.
    const auto sounds = [&] {
        qd_audio_render(samples, 44100);
        return samples[0] != 0;
    };
    // F=SB copies the flag to FO in the third and sixth cycle. The leading NOP keeps that distance
    // of three cycles when the sequence is repeated, which is why the repeat raises no new audio
    // event.
    m.run({0x000, 0x388, 0x258, 0x000, 0x384, 0x258});  // SETF 0, F=SB, NOP, CLRF 0, F=SB
    EXPECT_TRUE(sounds());
    const uint32_t started = qd_audio_events();
    m.run({0x000, 0x388, 0x258, 0x000, 0x384, 0x258});
    EXPECT_EQ(qd_audio_events(), started) << "the same period goes on as one tone";
    // Silence comes when FO has been still long enough: after 20 quiet cycles the tone is still
    // there, after 22 it is gone.
    sim_advance(*m.sim, 20);
    EXPECT_TRUE(sounds());
    sim_advance(*m.sim, 2);
    EXPECT_FALSE(sounds());
    m.r().pc = 0x200;
    m.run({0x388, 0x258, 0x000, 0x384, 0x258});
    EXPECT_TRUE(sounds());
    // Stopping the machine cuts the tone at once, without waiting for those quiet cycles.
    sim_stop(*m.sim);
    EXPECT_FALSE(sounds());
}

TEST(nut_cycle, a_breakpoint_waits_for_the_end_of_a_pause) {
    NutMachine m("voyager", "0x100");
    sim_write_rom(*m.sim, 0, 0, 0x018);  // a second: 4000 cycles
    sim_set_breakpoint(*m.sim, 1);
    sim_advance(*m.sim, 10'000);
    // One cycle for the instruction and 4000 for its pause; the breakpoint at the next address
    // takes effect after both.
    EXPECT_EQ(m.sim->cycle_count, 4001u);
    EXPECT_EQ(m.r().pc, 1);
    sim_debug_resume(*m.sim);
    // Resuming leaves the breakpoint at 1 behind, and ten empty words bring pc to 11.
    sim_advance(*m.sim, 10);
    EXPECT_EQ(m.r().pc, 11);

    m.r().pc = 0;
    sim_single_inst(*m.sim);
    EXPECT_EQ(m.sim->cycle_count, 4001u + 10 + 4001) << "a single step is through with it, too";
}

// NOP has bit 0 clear, so it does not end the peripheral's control, and a step that waited for
// that would run on. The step gives up after 4096 words, the SELP included.
TEST(nut_cycle, an_instruction_ends_even_when_its_peripheral_never_does) {
    NutMachine m("voyager");
    sim_write_rom(*m.sim, 0, 0, 0x264);  // SELP 9, and 4095 words of NOP
    sim_single_inst(*m.sim);
    EXPECT_EQ(m.r().pc, 4096 % 0x10000);
}

TEST(nut_cycle, reset_keeps_what_the_hardware_keeps) {
    NutMachine m("voyager");
    set_registers(m.cpu(),
                  "a=1 b=2 c=3 m=4 n=5 g=6 p=7 q=8 q_sel=1 fo=9 s=3 stack=a decimal=1 "
                  "pc=123 ram_addr=41 pf_addr=fd ext_flag=1 inst_state=5 carry=0");
    sim_reset(*m.sim);
    NutMachine fresh("voyager");
    // What is set here survives a reset. The other registers written above, such as pc, s and
    // inst_state, must return to the values of a new machine.
    set_registers(fresh.cpu(), "g=6 fo=9 stack=a decimal=1 ram_addr=41 pf_addr=fd ext_flag=1");
    EXPECT_EQ(all_registers(m.cpu()), all_registers(fresh.cpu()));
    EXPECT_TRUE(m.r().carry);
}

TEST(nut_registers, refuse_what_the_processor_cannot_hold) {
    NutMachine m("voyager");
    // Many values lie just past a limit: digit pointers reach 13, banks 3, and A has 56 bits. For
    // inst_state a limit is not enough: the reset test sets 5, yet 1 is refused here.
    const std::pair<const char*, uint64_t> impossible[] = {
        {"a", uint64_t{1} << 56}, {"p", 14},       {"q", 15},           {"s", 0x4000},
        {"active_bank", 4},       {"kb_state", 5}, {"inst_state", 1},   {"inst_state", 7},
        {"first_word", 0x400},    {"selpf", 16},   {"ram_addr", 0x400}, {"carry", 2}};
    const std::string before = all_registers(m.cpu());
    for (const auto& [name, value] : impossible)
        EXPECT_FALSE(sim_write_register(m.cpu(), sim_find_register(m.cpu(), name), 0, value))
            << name;
    EXPECT_EQ(all_registers(m.cpu()), before);
}

TEST(nut_registers, a_bank_written_by_the_debugger_is_the_one_that_runs) {
    NutMachine m("voyager");
    // The word is put in bank 1 alone, so decimal mode proves which bank was fetched from.
    sim_write_rom(*m.sim, 1, 0, 0x2A0);  // SETDEC
    set_registers(m.cpu(), "active_bank=1 pc=0");
    sim_advance(*m.sim, 1);
    EXPECT_TRUE(m.r().decimal);
}

TEST(nut_trace, shows_the_state_before_each_instruction) {
    NutMachine m("voyager");
    std::string text;
    m.sim->on_trace = [&](const std::string& part) { text += part; };
    set_registers(m.cpu(), "a=1234 q=3 q_sel=1 g=5 s=205 stack=abc carry=0");
    sim_set_debug_flag(*m.sim, debug_flag_trace, true);
    m.run({0x2A0});
    // The selected pointer is printed with a capital letter, here Q. The status 0x205 shows as its
    // set bits 0, 2 and 9, with dots for the others.
    EXPECT_EQ(text.substr(0, text.find("pc=")),
              "cycle     0  p=0 Q=3 g=05 carry=0  stat=0.2......9....\n"
              "a=00000000001234\nb=00000000000000\nc=00000000000000\nm=00000000000000\n"
              "n=00000000000000\nstack: 0abc 0000 0000 0000\n");
    EXPECT_NE(text.find("pc=0000: "), std::string::npos) << text;
}

TEST(nut_record, tells_the_debugger_of_fetches_and_flow) {
    NutMachine m("voyager");
    sim_record_open(*m.sim);
    m.r().carry = false;
    m.run({0x001, 0x004});  // NCXQ 0100
    const record_entry& call = m.sim->record->current_entry;
    // Both words of the call belong to one record entry, and 0x004 >> 2 = 1 supplies the high byte
    // of the address 0x100.
    EXPECT_EQ(call.fetches, 2u);
    EXPECT_EQ(call.words[1], 0x004);
    EXPECT_EQ(call.note, note_call);
    EXPECT_EQ(call.next_address, 0x100u);
}

TEST(nut_object_file, reads_lines_and_skips_the_rest) {
    const auto line = nut_processor.parse_object_line("1Abf:3e0");
    ASSERT_TRUE(line);
    EXPECT_EQ(line->banks, 1u);
    EXPECT_EQ(line->address, 0x1ABF);
    EXPECT_EQ(line->word, 0x3E0);
    // The accepted form is four hexadecimal digits, a colon and three more. These lines break it
    // by length, separator or a letter that is no digit.
    for (const char* other : {"# 34567", "", "1234:56", "1234-567", "12g4:567", "1234:5x7"})
        EXPECT_FALSE(nut_processor.parse_object_line(other)) << other;
}

}  // namespace
