// The PIC16 of the low-power board, by programs of a few instructions.
#include <algorithm>
#include <memory>

#include "pic_assembler.h"

namespace {

// A core with its own program memory. pic->program is a plain pointer to what the member program
// owns, so the two have to stay together.
struct Core {
    std::unique_ptr<lp_pic> pic = std::make_unique<lp_pic>();
    std::unique_ptr<pic_program> program = std::make_unique<pic_program>();

    // The program is attached and loaded before lp_pic_init runs. Words that the source does not
    // fill remain zero, which is NOP.
    explicit Core(const std::string& source = "", size_t at = 0) {
        pic->program = program.get();
        load(source, at);
        lp_pic_init(*pic);
    }
    // The place is counted in words, and words outside the source keep what they held, so a
    // program can be put together from several calls.
    void load(const std::string& source, size_t at = 0) {
        const auto words = assemble(source);
        std::copy(words.begin(), words.end(), program->begin() + static_cast<std::ptrdiff_t>(at));
    }
    // Goes straight to the memory array, past pic_read and pic_write. No peripheral notices such
    // an access, so a test that needs the side effects of a register must use those functions.
    uint8_t& operator[](unsigned address) { return pic->mem[address]; }
    void run(int64_t cycles) { lp_pic_run(*pic, cycles); }
    // Runs single instructions and tells what they took.
    uint64_t steps(int count) {
        const uint64_t start = pic->cycle;
        // lp_pic_run adds its cycles to the balance and stops when nothing is left. An instruction
        // of two cycles started with one leaves -1, and the next run(2) brings the balance back to
        // 1, which is just enough to start a single instruction.
        for (; count > 0; --count) run(1 - pic->balance);
        return pic->cycle - start;
    }
};

// W, file register 0x25 and the flags C, DC and Z before an instruction, and after it.
struct instruction_case {
    const char* source;
    int w, f;
    const char* flags;
    int w_after, f_after;
    const char* flags_after;
};
// GoogleTest finds this function by its argument's type and prints the case with it when a test
// fails. Without it the message would show raw bytes.
void PrintTo(const instruction_case& c, std::ostream* out) {
    *out << c.source << ", W " << c.w << ", f " << c.f << ", flags " << c.flags;
}

class PicInstruction : public testing::TestWithParam<instruction_case> {};

// Carry means "no borrow" when subtracting: 0x01 - 0x02 gives 0xFF and clears C. SUBWFB therefore
// takes one more away while C is clear: 5 - 1 - 1 = 3, but 4 with C set. Flags that an instruction
// does not touch must come through, so many cases begin with such a flag set, as MOVLW does with C
// and DC. The DW at the end is a word that must change nothing.
INSTANTIATE_TEST_SUITE_P(
    table, PicInstruction,
    testing::Values(instruction_case{"ADDWF 0x25,F", 0x0F, 0x01, "", 0x0F, 0x10, "d"},
                    instruction_case{"ADDWF 0x25,W", 0xFF, 0x01, "", 0x00, 0x01, "cdz"},
                    instruction_case{"ADDWFC 0x25,W", 0x10, 0xEF, "c", 0x00, 0xEF, "cdz"},
                    instruction_case{"ADDWFC 0x25,W", 0x10, 0xEF, "", 0xFF, 0xEF, ""},
                    instruction_case{"SUBWF 0x25,F", 0x01, 0x10, "", 0x01, 0x0F, "c"},
                    instruction_case{"SUBWF 0x25,F", 0x02, 0x01, "c", 0x02, 0xFF, ""},
                    instruction_case{"SUBWF 0x25,F", 0x22, 0x22, "", 0x22, 0x00, "cdz"},
                    instruction_case{"SUBWFB 0x25,W", 0x01, 0x05, "", 0x03, 0x05, "cd"},
                    instruction_case{"SUBWFB 0x25,W", 0x01, 0x05, "c", 0x04, 0x05, "cd"},
                    instruction_case{"SUBLW 0x05", 0x06, 0, "c", 0xFF, 0, ""},
                    instruction_case{"ADDLW 0x80", 0x80, 0, "d", 0x00, 0, "cz"},
                    instruction_case{"ANDWF 0x25,W", 0xF0, 0x0F, "cd", 0x00, 0x0F, "cdz"},
                    instruction_case{"IORWF 0x25,F", 0xF0, 0x0F, "z", 0xF0, 0xFF, ""},
                    instruction_case{"XORWF 0x25,F", 0xFF, 0x0F, "z", 0xFF, 0xF0, ""},
                    instruction_case{"ANDLW 0x0F", 0xF0, 0, "", 0, 0, "z"},
                    instruction_case{"IORLW 0x01", 0xF0, 0, "z", 0xF1, 0, ""},
                    instruction_case{"XORLW 0xF0", 0xF0, 0, "", 0, 0, "z"},
                    instruction_case{"MOVLW 0x00", 0x12, 0, "cd", 0, 0, "cd"},
                    instruction_case{"MOVF 0x25,F", 0x12, 0, "", 0x12, 0, "z"},
                    instruction_case{"MOVWF 0x25", 0x00, 0x12, "", 0, 0, ""},
                    instruction_case{"COMF 0x25,F", 0, 0xFF, "c", 0, 0, "cz"},
                    instruction_case{"INCF 0x25,F", 0, 0xFF, "", 0, 0, "z"},
                    instruction_case{"DECF 0x25,W", 0, 0x00, "cz", 0xFF, 0, "c"},
                    instruction_case{"RLF 0x25,F", 0, 0x80, "", 0, 0x00, "c"},
                    instruction_case{"RLF 0x25,F", 0, 0x40, "cz", 0, 0x81, "z"},
                    instruction_case{"RRF 0x25,W", 0, 0x01, "c", 0x80, 0x01, "c"},
                    instruction_case{"LSLF 0x25,F", 0, 0x80, "", 0, 0x00, "cz"},
                    instruction_case{"LSRF 0x25,F", 0, 0x81, "", 0, 0x40, "c"},
                    instruction_case{"ASRF 0x25,F", 0, 0x81, "", 0, 0xC0, "c"},
                    instruction_case{"SWAPF 0x25,F", 0, 0x12, "z", 0, 0x21, "z"},
                    instruction_case{"CLRF 0x25", 0x11, 0x12, "c", 0x11, 0, "cz"},
                    instruction_case{"CLRW", 0x11, 0x12, "c", 0, 0x12, "cz"},
                    instruction_case{"BSF 0x25,7", 0, 0x01, "", 0, 0x81, ""},
                    instruction_case{"BCF 0x25,0", 0, 0x01, "", 0, 0x00, ""},
                    instruction_case{"DW 0x0040", 0x11, 0x12, "cdz", 0x11, 0x12, "cdz"}));

TEST_P(PicInstruction, gives) {
    const instruction_case& c = GetParam();
    const auto bits = [](std::string flags) {
        int status = 0;
        // A letter other than c and d counts as Z, so a slip in the table would not be noticed
        // here.
        for (const char flag : flags) status |= flag == 'c' ? 1 : flag == 'd' ? 2 : 4;
        return status;
    };
    Core core(c.source);
    core[sfr::wreg] = static_cast<uint8_t>(c.w);
    core[0x25] = static_cast<uint8_t>(c.f);
    // Added with OR, since after the start STATUS already holds 0x18, the two bits for time-out
    // and power-down. The check at the end expects them unchanged.
    core[sfr::status] |= static_cast<uint8_t>(bits(c.flags));
    EXPECT_EQ(core.steps(1), 1u);
    EXPECT_EQ(core[sfr::wreg], c.w_after);
    EXPECT_EQ(core[0x25], c.f_after);
    EXPECT_EQ(core[sfr::status], 0x18 | bits(c.flags_after));
}

// Where an instruction leads from 0x100 with W = 0x20, PCLATH = 0x51, file register 0x25 = 0 and
// 0x26 = 0xFF, and how long it takes. A skipped instruction follows.
struct flow_case {
    const char* source;
    int pc;
    uint64_t cycles;
};
void PrintTo(const flow_case& c, std::ostream* out) { *out << c.source; }

class PicFlow : public testing::TestWithParam<flow_case> {};

// GOTO and CALL take their upper four bits from bits 3 to 6 of PCLATH: 0x51 gives 0x5000, and with
// 0x234 that is 0x5234. CALLW and writes to PCL use all of PCLATH: 0x5120. Adding to PCL starts
// from the next address, so 0x01 + 0x20 gives 0x5121, and BRW likewise reaches 0x101 + 0x20. The
// number after BRA is a target counted from the start of the source, which stands at 0x100.
INSTANTIATE_TEST_SUITE_P(
    table, PicFlow,
    testing::Values(
        flow_case{"GOTO 0x234", 0x5234, 2}, flow_case{"CALL 0x7FF", 0x57FF, 2},
        flow_case{"BRA 5", 0x105, 2}, flow_case{"BRA -2", 0xFE, 2}, flow_case{"BRW", 0x121, 2},
        flow_case{"CALLW", 0x5120, 2}, flow_case{"MOVWF PCL", 0x5120, 2},
        flow_case{"ADDWF PCL,F", 0x5121, 2}, flow_case{"INCFSZ 0x26,F\nGOTO 0", 0x102, 2},
        flow_case{"INCFSZ 0x26,F\nMOVLW 0", 0x102, 1}, flow_case{"INCFSZ 0x25,F\nGOTO 0", 0x101, 1},
        flow_case{"DECFSZ 0x25,W\nGOTO 0", 0x101, 1}, flow_case{"BTFSC 0x25,3\nRETLW 1", 0x102, 2},
        flow_case{"BTFSC 0x26,3\nRETLW 1", 0x101, 1}, flow_case{"BTFSS 0x26,3\nBRA 1", 0x102, 2},
        flow_case{"BTFSS 0x25,3\nBRA 1", 0x101, 1}));

TEST_P(PicFlow, goes) {
    Core core(GetParam().source, 0x100);
    // Set after the constructor, because the core starts at 0 and the program under test stands at
    // 0x100.
    core.pic->pc = 0x100;
    core[sfr::wreg] = 0x20;
    core[sfr::pclath] = 0x51;
    core[0x26] = 0xFF;
    EXPECT_EQ(core.steps(1), GetParam().cycles);
    EXPECT_EQ(core.pic->pc, GetParam().pc);
}

TEST(PicStack, ReturnsInOrderAndWrapsRound) {
    Core core(R"(
        CALL sub
        MOVWF 0x20
        SLEEP
  sub:  CALL deep
        RETLW 7
  deep: RETURN)");
    // More cycles than needed: SLEEP ends the program, which would otherwise run on into sub. The
    // 7 arrives in W by RETLW, passing through the return addresses of two nested calls.
    core.run(100);
    EXPECT_EQ(core[0x20], 7);
    EXPECT_TRUE(core.pic->sleeping);
    EXPECT_EQ(core[sfr::stkptr], 0);

    Core endless("CALL 0");
    // The pointer runs from 0 to 30. Thirty calls bring it to 30, and the next wraps it to 0 and
    // sets bit 7 for the overflow.
    endless.steps(30);
    EXPECT_EQ(endless[sfr::stkptr], 30);
    endless.steps(1);
    EXPECT_EQ(endless[sfr::stkptr], 0x80) << "overflow";
    Core empty("RETURN");
    // A return at pointer 0 wraps to 30 and sets bit 6, so STKPTR becomes 0x1E | 0x40 = 0x5E. The
    // address planted in that entry shows where the return took its target from.
    empty.pic->stack[30] = 0x1234;
    empty.steps(1);
    EXPECT_EQ(empty[sfr::stkptr], 0x5E) << "underflow";
    EXPECT_EQ(empty.pic->pc, 0x1234);
    EXPECT_EQ(empty[sfr::tosl] | empty[sfr::tosh] << 8, 0x1234);
}

TEST(PicMemory, BanksShareTheirCoreRegistersAndTheirCommonMemory) {
    Core core(R"(
        MOVLB 2
        MOVLW 0x11
        MOVWF 0x25    ; 0x125
        MOVWF 0x71
        MOVLB 3
        MOVF 0x71,W
        MOVWF 0x25    ; 0x1A5
        MOVF BSR,W
        MOVWF 0x70)");
    // An address is the bank times 0x80 plus the offset: bank 2 makes 0x125 of 0x25, bank 3 makes
    // 0x1A5. The value written to 0x71 in bank 2 is read back in bank 3, because 0x70 to 0x7F are
    // the same bytes in every bank, and so is BSR.
    core.steps(9);
    EXPECT_EQ(core[0x125], 0x11);
    EXPECT_EQ(core[0x1A5], 0x11);
    EXPECT_EQ(core[0x70], 3);
}

TEST(PicMemory, FsrsReachBanksLinearMemoryAndTheProgram) {
    // From 0x2000 on, the 80 general bytes of each bank follow one another without gaps: 0x204F is
    // the last of bank 0, at 0x6F, and 0x2050 the first of bank 1, at 0xA0. From 0x8000 on, an FSR
    // reads the low byte of a program word, which takes a second cycle. Address 0 is the indirect
    // register itself and reads as 0, as do the places with no memory behind them.
    struct {
        int fsr, value;
        uint64_t cycles;
    } const cases[] = {{0x2050, 0xA0, 1}, {0x204F, 0x6F, 1}, {0x00A0, 0xA0, 1}, {0x0171, 0x71, 1},
                       {0x0000, 0, 1},    {0x1000, 0, 1},    {0x2400, 0, 1},    {0x8000, 0x34, 2}};
    for (const auto& c : cases) {
        Core core("DW 0x1234", 0);
        // The instruction stands at word 1, since word 0 is the data that 0x8000 reads.
        core.load("MOVIW 0,0", 1);
        core.pic->pc = 1;
        for (unsigned address : {0x6Fu, 0x71u, 0xA0u})
            core[address] = static_cast<uint8_t>(address);
        core.pic->set_fsr(0, static_cast<unsigned>(c.fsr));
        EXPECT_EQ(core.steps(1), c.cycles) << c.fsr;
        EXPECT_EQ(core[sfr::wreg], c.value) << c.fsr;
        // The load sets Z from the value it brings, so the zero cases must show bit 2.
        EXPECT_EQ(core[sfr::status] & 4, c.value ? 0 : 4);
    }
}

TEST(PicMemory, FsrsStepBeforeAndAfter) {
    Core core(R"(
        MOVIW++n 0     ; program word 0
        MOVLW 0x55
        MOVWIn++ 1     ; 0x30
        MOVWI++n 1     ; 0x32
        ADDFSR 1,-3
        MOVWI 1,5      ; 0x34
        MOVIWn-- 1
        MOVIW--n 1)");
    // Stepping first takes 0x7FFF to 0x8000, across the border from data to program memory, so the
    // instruction reads its own low byte.
    core.pic->set_fsr(0, 0x7FFF);
    core.pic->set_fsr(1, 0x30);
    EXPECT_EQ(core.steps(1), 2u);
    EXPECT_EQ(core[sfr::wreg], (*core.program)[0] & 0xFF);
    // FSR1 goes 0x30, 0x31, 0x32, then 0x2F by ADDFSR. The offset 5 reaches 0x34 without moving
    // it, and the last two reads leave it at 0x2E and 0x2D. 0x31 stays 0, as the step before the
    // second write passes over it.
    core.steps(7);
    EXPECT_EQ(core[0x30], 0x55);
    EXPECT_EQ(core[0x31], 0);
    EXPECT_EQ(core[0x32], 0x55);
    EXPECT_EQ(core[0x34], 0x55);
    EXPECT_EQ(core.pic->fsr(0), 0x8000);
    EXPECT_EQ(core.pic->fsr(1), 0x2D);

    // An FSR that points at itself steps when the transfer is done.
    Core itself("MOVIWn++ 0\nMOVWIn-- 0");
    itself.pic->set_fsr(0, sfr::fsr0l);
    itself.steps(1);
    EXPECT_EQ(itself[sfr::wreg], sfr::fsr0l);
    itself.pic->set_fsr(0, sfr::fsr0l);
    itself[sfr::wreg] = 0x20;
    // The write puts 0x20 into FSR0L and the step then takes one away, leaving 0x1F. Stepping
    // before the write would leave 0x20.
    itself.steps(1);
    EXPECT_EQ(itself.pic->fsr(0), 0x1F);
}

TEST(PicPorts, ChangingABitDoesNotCopyTheInputs) {
    Core core(R"(
        BSF PORTB,3
        MOVF PORTB,W
        MOVWF 0x20)");
    // Only bit 0 is an input, and it is high from outside. BSF changes the latch from the latch,
    // not from the pins, so LATB becomes 0x08 and not 0x09. Reading PORTB joins the two: 0x08 |
    // 0x01.
    lp_pic_set_pins(*core.pic, 1, 0x01, 0xFF);
    core[sfr::trisb] = 0x01;
    core.steps(3);
    EXPECT_EQ(core[sfr::latb], 0x08);
    EXPECT_EQ(core[0x20], 0x09);
}

TEST(PicTimers, CountAndRaiseTheirFlags) {
    // Timer0 with a ratio of 1:4, Timer1 with 1:2, Timer2 with a period of 10 and every second one.
    Core core("loop: BRA loop");
    core[sfr::option_reg] = 0x01;
    core[sfr::t1con] = 0x11;
    core[sfr::t2con] = 0x0C;
    core[sfr::pr2] = 9;
    core[sfr::tmr0] = 0xFE;
    core[sfr::tmr1l] = 0xFC;
    core[sfr::tmr1h] = 0xFF;
    // Six cycles are one count of Timer0 and three of Timer1, which leaves both one short of
    // overflowing. The eighth cycle takes both over.
    core.run(6);
    EXPECT_EQ(core[sfr::tmr0], 0xFF);
    EXPECT_EQ(core[sfr::tmr1l], 0xFF);
    EXPECT_FALSE(core[sfr::pir1] & 3);
    core.run(2);
    EXPECT_EQ(core[sfr::intcon], pic_bit::tmr0if);
    EXPECT_EQ(core[sfr::pir1] & 3, 1);
    // Timer2 has finished one period at cycle 10, but its flag waits for the second, at cycle 20:
    // at 18 it is still clear.
    core.run(10);
    EXPECT_EQ(core[sfr::pir1] & 3, 1);
    core.run(2);
    EXPECT_EQ(core[sfr::pir1] & 3, 3);
    // With the smallest ratio selected it is 256 that it counts.
    core[sfr::option_reg] = 0x00;
    core.pic->t0_presc = 0;
    core[sfr::tmr0] = 0;
    core.run(2560);
    EXPECT_EQ(core[sfr::tmr0], 10);
}

TEST(PicTimers, PwmPulsesComeOncePerPeriod) {
    Core core("loop: BRA loop");
    std::string edges;
    // Each call notes the level of the second PWM output and the cycle, so the string holds both
    // the order and the times of the changes.
    core.pic->hooks.pins = [&] {
        edges += std::to_string(core.pic->pwm[1]) + "@" + std::to_string(core.pic->cycle) + " ";
    };
    core[sfr::pr2] = 19;
    core[sfr::ccpr2l] = 2;
    // Written through pic_write, because the output is to change at the write itself: both notes
    // bear cycle 0, before anything has run.
    pic_write(*core.pic, sfr::ccp2con, 0x0C);
    pic_write(*core.pic, sfr::t2con, 0x04);
    EXPECT_EQ(edges, "0@0 1@0 ");
    pic_write(*core.pic, sfr::trisc, 0);
    edges.clear();
    core.run(20);
    EXPECT_EQ(pic_read(*core.pic, sfr::portc), 0x02);
    core.run(30);
    // The duty counts from the first whole period on.
    EXPECT_EQ(edges, "0@28 1@40 0@48 ");
    EXPECT_EQ(pic_read(*core.pic, sfr::portc), 0);
}

TEST(PicInterrupts, SaveWhatTheirReturnRestores) {
    Core core(R"(
        BRA main
        NOP
        NOP
        NOP
        CLRF WREG      ; the vector
        MOVLB 5
        BCF INTCON,2
        INCF 0x70,F
        RETFIE
  main: MOVLB 1
        MOVLW 0x42
  loop: BRA loop)");
    // BRA, MOVLB and MOVLW have run, so W and BSR hold the values that the handler is about to
    // spoil. The NOPs above bring the handler to word 4, the interrupt vector.
    core.steps(3);
    core[sfr::intcon] = 0xA4;  // Timer0, enabled and due
    // Entering the interrupt is a step of its own: it takes two cycles and leaves the core before
    // the handler's first instruction.
    EXPECT_EQ(core.steps(1), 2u);
    EXPECT_EQ(core.pic->pc, 4);
    EXPECT_FALSE(core[sfr::intcon] & pic_bit::gie);
    core.run(50);
    // The handler clears the Timer0 flag before it returns. Were it still set, RETFIE would enable
    // interrupts and the vector would be taken again, so a count of 1 shows that it ran once.
    EXPECT_EQ(core[0x70], 1);
    EXPECT_EQ(core[sfr::wreg], 0x42);
    EXPECT_EQ(core[sfr::bsr], 1);
    EXPECT_EQ(core[sfr::intcon], 0xA0);
}

TEST(PicSleep, EndsWithAKeyOrTheClock) {
    Core core("SLEEP\nMOVLW 1\nSLEEP\nMOVLW 2");
    // The global enable stays clear throughout, so a wake-up goes on with the instruction after
    // SLEEP and not at the vector.
    core[sfr::intcon] = 0x48;  // changes of port B, and peripherals
    core[sfr::iocbn] = 0x02;
    // The pins are raised first, because IOCBN answers only to a fall, which comes with the second
    // call.
    lp_pic_set_pins(*core.pic, 1, 0x3E, 0x3E);
    core.run(1000);
    EXPECT_EQ(core[sfr::status], 0x10);
    // Time goes on for the sleeping core: the cycles are counted although no instruction runs.
    EXPECT_EQ(core.pic->cycle, 1000u);
    lp_pic_set_pins(*core.pic, 1, 0x00, 0x02);
    EXPECT_EQ(core[sfr::status], 0x18);
    // A flag left set would end the next SLEEP as soon as it began.
    core[sfr::iocbf] = core[sfr::intcon] = 0;

    // The next tick of 32768 Hz comes after 123 cycles.
    core[sfr::intcon] = pic_bit::peie;
    core[sfr::pie1] = 1;
    core[sfr::t1con] = 0x85;
    // One tick short of overflowing, so the first tick from outside raises the flag that wakes the
    // core.
    core[sfr::tmr1l] = core[sfr::tmr1h] = 0xFF;
    core.steps(2);
    EXPECT_TRUE(core.pic->sleeping);
    // The clock starts only once the core is asleep, so its first tick is measured from here:
    // 4,000,000 / 32768 is a little over 122 cycles. After 122 the core still sleeps, and two more
    // cover the tick and the MOVLW 2.
    core.pic->t1cki_hz = 32768;
    core.run(122);
    EXPECT_TRUE(core.pic->sleeping);
    core.run(2);
    EXPECT_EQ(core[sfr::wreg], 2);

    // Here the flag is up before SLEEP is reached, so the core must not stay asleep waiting for
    // something that has already happened.
    Core due("SLEEP");
    due[sfr::intcon] = pic_bit::peie;
    due[sfr::pie1] = 1;
    due[sfr::pir1] = 1;
    due[sfr::status] = 0;
    due.steps(1);
    EXPECT_FALSE(due.pic->sleeping);
    EXPECT_EQ(due[sfr::status], 0x18);
}

TEST(PicPeripherals, SpiConverterAndTransmitterTakeTheirTime) {
    Core core(R"(
        MOVLB 4
        MOVWF SSP1BUF
        MOVWF SSP1BUF  ; too early
        MOVLB 1
        MOVLW 0x7B     ; channel 30, go
        MOVWF ADCON0
        MOVLB 3
        MOVWF TXREG
        MOVWF TXREG
  loop: BRA loop)");
    std::string sent;
    // The answer differs from the byte sent, so SSP1BUF shows whether the received byte has
    // replaced it: 0x12 becomes 0x13.
    core.pic->hooks.spi = [&](uint8_t byte) { return static_cast<uint8_t>(byte + 1); };
    core.pic->hooks.adc = [](int channel) { return channel * 10; };
    core.pic->hooks.sent = [&](uint8_t byte) { sent += static_cast<char>(byte); };
    core[sfr::wreg] = 0x12;
    core[sfr::ssp1con1] = 0x20;
    core[sfr::txsta] = 0x26;
    // TXSTA was set past pic_write, so the length of a transmitted frame has to be worked out by
    // hand.
    pic_update_tx_frame(*core.pic);
    core.steps(9);
    EXPECT_EQ(core[sfr::ssp1con1], 0xA0) << "write collision";
    // The first byte is still going out, so the second waits in TXREG and the register is not
    // free.
    EXPECT_EQ(pic_read(*core.pic, sfr::pir1) & pic_bit::txif, 0);
    core.run(2);
    EXPECT_EQ(core[sfr::pir1] & pic_bit::ssp1if, pic_bit::ssp1if);
    EXPECT_EQ(pic_read(*core.pic, sfr::ssp1buf), 0x13);
    EXPECT_EQ(core[sfr::adresl], 0);
    core.run(96);
    // 0x7B is channel 30 in bits 2 to 6 with the go and enable bits, and the hook answers 30 * 10
    // = 300. When the conversion is done the go bit clears itself, which leaves 0x79. The same
    // 0x7B in W went to the transmitter twice, and as a character it is "{".
    EXPECT_EQ(core[sfr::adresh] << 8 | core[sfr::adresl], 300);
    EXPECT_EQ(core[sfr::adcon0], 0x79);
    EXPECT_EQ(sent, "{{");
}

TEST(PicReset, KeepsMemoryAndOutsideLevels) {
    Core core("RESET");
    // One byte of bank 0 and one of the common memory, both of which a reset by instruction has to
    // leave alone.
    core[0x20] = core[0x7F] = 0x55;
    core[sfr::pir1] = 0xFF;
    core[sfr::latb] = 0xFF;
    core.pic->t1cki_hz = 1024;
    lp_pic_set_pins(*core.pic, 0, 0x0F, 0xFF);
    core.steps(1);
    EXPECT_EQ(core[0x20], 0x55);
    EXPECT_EQ(core[0x7F], 0x55);
    // Bit 4 is the transmitter's, and it is set because its buffer is empty after the reset. The
    // other seven flags are cleared.
    EXPECT_EQ(core[sfr::pir1], 0x10);
    EXPECT_EQ(core[sfr::latb], 0);
    // The pin levels and the clock's frequency are set from outside the core, so its reset must
    // not change them.
    EXPECT_EQ(core.pic->pins[0], 0x0F);
    EXPECT_EQ(core.pic->t1cki_hz, 1024u);
    EXPECT_EQ(core.pic->pc, 0);
}

}  // namespace
