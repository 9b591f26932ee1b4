// The PIC's instructions, under the mnemonics of its data sheet.
#include "engine/lowpower/pic16.h"

namespace {

using pic_op = void (*)(lp_pic&, int word);

// Fields of a word.
constexpr bool to_file(int word) { return word & 0x80; }
// The bit's number stands in bits 7 to 9, which is why each bit instruction has eight rows in the
// table below.
constexpr int bit_of(int word) { return 1 << (word >> 7 & 7); }
constexpr uint8_t literal(int word) { return static_cast<uint8_t>(word); }
constexpr unsigned fsr_of(int word) { return word >> 6 & 1; }
// Two's complement, -32 to 31: 0x3F gives 63 - 64 = -1.
constexpr int signed_6(int word) { return (word & 0x3F) - (word & 0x20) * 2; }
// Likewise from -256 to 255: 0x1FF gives 511 - 512 = -1.
constexpr int signed_9(int word) { return (word & 0x1FF) - (word & 0x100) * 2; }

// The core registers and the common memory are the same in every bank.
unsigned file_address(const lp_pic& p, int word) {
    // The word has seven bits of address and BSR gives the bank: with BSR at 2, 0x0C becomes 2 *
    // 128 + 12 = 0x10C, LATA.
    const unsigned f = word & 0x7F;
    return f < 0x0C || f >= 0x70 ? f : (p.mem[sfr::bsr] & 0x1F) * 128 + f;
}

// What changes a port changes its latch, whatever the pins say.
unsigned changed_address(const lp_pic& p, int word) {
    const unsigned address = file_address(p, word);
    const bool port = address >= sfr::porta && address <= sfr::porte;
    // PORTB at 0x0D becomes LATB at 0x10D. Without this, changing one bit would copy the input
    // levels of the other pins into the latch.
    return port ? address - sfr::porta + sfr::lata : address;
}

// Only the bits in `which` change, so a caller may pass 0xFF to set them all.
void set_flags(lp_pic& p, uint8_t which, int value) {
    uint8_t& status = p.mem[sfr::status];
    status = static_cast<uint8_t>((status & ~which) | (value & which));
}

// Takes the result before it is cut to a byte: both 0 and 0x100 set Z, and -1 from a decrement of
// 0 becomes 0xFF.
uint8_t zero(lp_pic& p, int result) {
    set_flags(p, pic_bit::z, result & 0xFF ? 0 : pic_bit::z);
    return static_cast<uint8_t>(result);
}
bool carry(const lp_pic& p) { return p.mem[sfr::status] & pic_bit::c; }

// 0x0F + 0x01 sets the digit carry alone; 0xFF + 0x01 sets both carries and, as the byte left is
// 0, Z.
uint8_t add(lp_pic& p, uint8_t a, uint8_t b, bool carry_in) {
    const int sum = a + b + carry_in;
    const bool digit_carry = (a & 15) + (b & 15) + carry_in > 15;
    set_flags(p, pic_bit::c | pic_bit::dc,
              (sum > 0xFF ? pic_bit::c : 0) | (digit_carry ? pic_bit::dc : 0));
    return zero(p, sum);
}
// The carry is set when nothing is borrowed.
uint8_t subtract(lp_pic& p, uint8_t from, uint8_t b, bool no_borrow) {
    // Adds the complement: 5 - 3 is 5 + 0xFC + 1 = 0x102, so 2 with the carry set; 3 - 5 is 3 +
    // 0xFA + 1 = 0xFE with it clear.
    return add(p, from, static_cast<uint8_t>(~b), no_borrow);
}
// The carry must come as 0 or 1, its place in STATUS. Z is left alone; the shifts that also set it
// wrap this in zero().
uint8_t shifted(lp_pic& p, int result, int carry_out) {
    set_flags(p, pic_bit::c, carry_out);
    return static_cast<uint8_t>(result);
}

// From a file register through an operation to the register or to W.
using file_operation = uint8_t (*)(lp_pic&, uint8_t f);
template <file_operation operation, bool sets_flags = true>
void on_file(lp_pic& p, int word) {
    // With W as the target nothing is written back, so a port is read at its own address and not
    // at its latch.
    if (!to_file(word)) {
        p.w() = operation(p, pic_read(p, file_address(p, word)));
        return;
    }
    const unsigned address = changed_address(p, word);
    const uint8_t result = operation(p, pic_read(p, address));
    // Kept before the write, since a write to STATUS would replace the flags that the operation
    // has just set.
    const uint8_t flags = p.mem[sfr::status];
    pic_write(p, address, result);
    // An instruction's own flags win over what it writes into STATUS.
    if (sets_flags && address == sfr::status) set_flags(p, 7, flags);
}

uint8_t subwf(lp_pic& p, uint8_t f) { return subtract(p, f, p.w(), true); }
uint8_t decf(lp_pic& p, uint8_t f) { return zero(p, f - 1); }
uint8_t iorwf(lp_pic& p, uint8_t f) { return zero(p, f | p.w()); }
uint8_t andwf(lp_pic& p, uint8_t f) { return zero(p, f & p.w()); }
uint8_t xorwf(lp_pic& p, uint8_t f) { return zero(p, f ^ p.w()); }
uint8_t addwf(lp_pic& p, uint8_t f) { return add(p, f, p.w(), false); }
uint8_t movf(lp_pic& p, uint8_t f) { return zero(p, f); }
uint8_t comf(lp_pic& p, uint8_t f) { return zero(p, ~f); }
uint8_t incf(lp_pic& p, uint8_t f) { return zero(p, f + 1); }
// Rotates through nine bits: 0x01 with the carry set becomes 0x80, and the bit that drops out is
// the new carry. The old carry is read as an argument, before shifted() replaces it.
uint8_t rrf(lp_pic& p, uint8_t f) { return shifted(p, f >> 1 | carry(p) << 7, f & 1); }
uint8_t rlf(lp_pic& p, uint8_t f) { return shifted(p, f << 1 | carry(p), f >> 7); }
uint8_t swapf(lp_pic&, uint8_t f) { return static_cast<uint8_t>(f << 4 | f >> 4); }
uint8_t lslf(lp_pic& p, uint8_t f) { return zero(p, shifted(p, f << 1, f >> 7)); }
uint8_t lsrf(lp_pic& p, uint8_t f) { return zero(p, shifted(p, f >> 1, f & 1)); }
// The sign bit stays: 0x82 becomes 0xC1 with the carry clear.
uint8_t asrf(lp_pic& p, uint8_t f) { return zero(p, shifted(p, f >> 1 | (f & 0x80), f & 1)); }
// The carry of the step before says that nothing was borrowed, which lets subtractions chain over
// several bytes, lowest first.
uint8_t subwfb(lp_pic& p, uint8_t f) { return subtract(p, f, p.w(), carry(p)); }
uint8_t addwfc(lp_pic& p, uint8_t f) { return add(p, f, p.w(), carry(p)); }

// A skipped word takes a cycle more than the skip only if it would have gone elsewhere.
void skip(lp_pic& p) {
    // lp_pic_run has already moved the program counter on, so it stands on the word to be skipped.
    const int word = (*p.program)[p.pc];
    const bool call_or_goto = word >> 12 == 2;
    const bool bra = word >> 9 == 0x19, retlw = word >> 8 == 0x34;
    const bool return_or_computed = word >= 0x08 && word <= 0x0B;
    if (call_or_goto || bra || retlw || return_or_computed) p.instruction_cycles = 2;
    p.pc = (p.pc + 1) & 0x7FFF;
}

template <int step>
void step_and_skip(lp_pic& p, int word) {
    const unsigned address = to_file(word) ? changed_address(p, word) : file_address(p, word);
    // Wraps within a byte: counting 0 down gives 0xFF and no skip, counting 0xFF up gives 0 and a
    // skip. No flag is set, unlike in DECF and INCF.
    const auto result = static_cast<uint8_t>(pic_read(p, address) + step);
    if (to_file(word))
        pic_write(p, address, result);
    else
        p.w() = result;
    if (!result) skip(p);
}

void movwf(lp_pic& p, int word) { pic_write(p, file_address(p, word), p.w()); }
void clrw(lp_pic& p, int) { p.w() = zero(p, 0); }
void clrf(lp_pic& p, int word) {
    const unsigned address = file_address(p, word);
    // STATUS is not written, so C, DC, TO and PD survive its clearing, and only Z is set.
    if (address != sfr::status) pic_write(p, address, 0);
    zero(p, 0);
}

void bcf(lp_pic& p, int word) {
    const unsigned address = changed_address(p, word);
    // The whole byte is read and written back, so a register that reacts to writing does so for
    // all of its bits.
    pic_write(p, address, static_cast<uint8_t>(pic_read(p, address) & ~bit_of(word)));
}
void bsf(lp_pic& p, int word) {
    const unsigned address = changed_address(p, word);
    pic_write(p, address, static_cast<uint8_t>(pic_read(p, address) | bit_of(word)));
}
void btfsc(lp_pic& p, int word) {
    if (!(pic_read(p, file_address(p, word)) & bit_of(word))) skip(p);
}
void btfss(lp_pic& p, int word) {
    if (pic_read(p, file_address(p, word)) & bit_of(word)) skip(p);
}

void jump(lp_pic& p, int address) {
    // The mask wraps the address in both directions, so a relative jump may cross either end of
    // program memory.
    p.pc = address & 0x7FFF;
    p.instruction_cycles = 2;
}
void return_from_call(lp_pic& p) {
    pic_pop(p);
    p.instruction_cycles = 2;
}

// The eleven bits of the word, and the page that PCLATH selects.
void goto_k(lp_pic& p, int word) { jump(p, (p.mem[sfr::pclath] & 0x78) << 8 | (word & 0x7FF)); }
void call(lp_pic& p, int word) {
    // The push comes before the jump replaces the program counter, which here is the word after
    // the call.
    pic_push(p);
    goto_k(p, word);
}
// Counted from the following word: an offset of -1 jumps to the instruction itself.
void bra(lp_pic& p, int word) { jump(p, p.pc + signed_9(word)); }
void brw(lp_pic& p) { jump(p, p.pc + p.w()); }
void callw(lp_pic& p) {
    pic_push(p);
    // All of PCLATH counts here, as W gives only the lower eight bits; CALL and GOTO bring eleven
    // of their own.
    jump(p, p.mem[sfr::pclath] << 8 | p.w());
}
void retlw(lp_pic& p, int word) {
    p.w() = literal(word);
    return_from_call(p);
}
void retfie(lp_pic& p) {
    return_from_call(p);
    // An interrupt that is still pending is taken before the next instruction, as lp_pic_run looks
    // at GIE first.
    p.mem[sfr::intcon] |= pic_bit::gie;
    for (unsigned n = 0; n < pic_shadowed.size(); ++n)
        p.mem[pic_shadowed[n]] = p.mem[sfr::status_shad + n];
}

void movlw(lp_pic& p, int word) { p.w() = literal(word); }
void movlp(lp_pic& p, int word) { p.mem[sfr::pclath] = word & 0x7F; }
void iorlw(lp_pic& p, int word) { p.w() = zero(p, p.w() | literal(word)); }
void andlw(lp_pic& p, int word) { p.w() = zero(p, p.w() & literal(word)); }
void xorlw(lp_pic& p, int word) { p.w() = zero(p, p.w() ^ literal(word)); }
void addlw(lp_pic& p, int word) { p.w() = add(p, literal(word), p.w(), false); }
// The literal minus W, not W minus the literal.
void sublw(lp_pic& p, int word) { p.w() = subtract(p, literal(word), p.w(), true); }

void addfsr(lp_pic& p, int word) {
    const unsigned n = fsr_of(word);
    // Wraps at 16 bits, because set_fsr stores just two bytes: 0 with -1 becomes 0xFFFF. No flag
    // changes.
    p.set_fsr(n, p.fsr(n) + static_cast<unsigned>(signed_6(word)));
}

// Callers may pass a sum beyond 16 bits, which is cut here. Reading sets Z; the writing
// counterparts leave the flags alone.
void load_indirect(lp_pic& p, unsigned fsr) { p.w() = zero(p, pic_read_indirect(p, fsr & 0xFFFF)); }
void moviw_k(lp_pic& p, int word) {
    load_indirect(p, p.fsr(fsr_of(word)) + static_cast<unsigned>(signed_6(word)));
}
void movwi_k(lp_pic& p, int word) {
    // The offset serves this access only; the FSR keeps its value.
    const unsigned fsr = p.fsr(fsr_of(word)) + static_cast<unsigned>(signed_6(word));
    pic_write_indirect(p, fsr & 0xFFFF, p.w());
}
// 00 0000 0001 wnmm: MOVWI if w is set; modes ++FSR, --FSR, FSR++, FSR--.
void move_and_step(lp_pic& p, int word) {
    // 0x12 reads through FSR0 and then increments it; 0x1F writes through FSR1 and then decrements
    // it.
    const bool write = word & 8, after = word & 2;
    const unsigned n = word >> 2 & 1;
    const unsigned step = word & 1 ? -1u : 1u;
    if (!after) p.set_fsr(n, p.fsr(n) + step);
    if (write)
        pic_write_indirect(p, p.fsr(n), p.w());
    else
        load_indirect(p, p.fsr(n));
    if (after) p.set_fsr(n, p.fsr(n) + step);  // an FSR may have pointed at itself
}

void sleep(lp_pic& p) {
    // An enabled interrupt that is already pending, even with GIE clear, keeps the core from
    // falling asleep; otherwise nothing might come to wake it.
    if (pic_interrupt_pending(p)) return set_flags(p, pic_bit::to | pic_bit::pd, 0xFF);
    // Only marks the state: this instruction still takes its cycle, and lp_pic_run passes the time
    // from its next turn on.
    p.sleeping = true;
    set_flags(p, pic_bit::to | pic_bit::pd, pic_bit::to);
}

// 00 0000 0xxx xxxx. Whatever has no meaning does nothing.
void control(lp_pic& p, int word) {
    // The two groups with operands in their lower bits go first; what is left can be told apart by
    // its whole value.
    if ((word & 0x70) == 0x10) return move_and_step(p, word);
    if ((word & 0x60) == 0x20) {  // MOVLB
        p.mem[sfr::bsr] = word & 0x1F;
        return;
    }
    switch (word) {
        case 0x01:
            // The reset puts the program counter at 0, after lp_pic_run had moved it on, so
            // execution continues there.
            return lp_pic_reset(p);
        case 0x08:
            return return_from_call(p);
        case 0x09:
            return retfie(p);
        case 0x0A:
            return callw(p);
        case 0x0B:
            return brw(p);
        case 0x62:
            return pic_write(p, sfr::option_reg, p.w());
        case 0x63:
            return sleep(p);
        case 0x64:  // CLRWDT
            return set_flags(p, pic_bit::to | pic_bit::pd, 0xFF);
        case 0x65:
        case 0x66:
        case 0x67:
            // 0x65 to 0x67 stand for TRISA to TRISC.
            return pic_write(p, sfr::trisa + static_cast<unsigned>(word - 0x65), p.w());
    }
}

// By the upper seven bits of the word. Several rows in a turn differ in d, or in what the operation
// reads from the word.
constexpr std::array<pic_op, 128> operations = [] {
    // Filled strictly in the order of the opcodes, so a row added, dropped or moved shifts all
    // that follow. The counts must add up to 128: 32 for the file operations, 32 for single bits,
    // 32 for CALL and GOTO and 32 for the rest.
    std::array<pic_op, 128> table{};
    size_t next = 0;
    const auto rows = [&](size_t count, pic_op op) {
        while (count--) table[next++] = op;
    };
    rows(1, control);
    rows(1, movwf);
    rows(1, clrw);
    rows(1, clrf);
    rows(2, on_file<subwf>);
    rows(2, on_file<decf>);
    rows(2, on_file<iorwf>);
    rows(2, on_file<andwf>);
    rows(2, on_file<xorwf>);
    rows(2, on_file<addwf>);
    rows(2, on_file<movf>);
    rows(2, on_file<comf>);
    rows(2, on_file<incf>);
    rows(2, step_and_skip<-1>);  // DECFSZ
    rows(2, on_file<rrf>);
    rows(2, on_file<rlf>);
    rows(2, on_file<swapf, false>);
    rows(2, step_and_skip<1>);  // INCFSZ
    rows(8, bcf);
    rows(8, bsf);
    rows(8, btfsc);
    rows(8, btfss);
    // Sixteen rows, since four of the eleven address bits reach into the index.
    rows(16, call);
    rows(16, goto_k);
    rows(2, movlw);
    rows(1, addfsr);
    rows(1, movlp);
    rows(4, bra);
    rows(2, retlw);
    rows(2, on_file<lslf>);
    rows(2, on_file<lsrf>);
    rows(2, on_file<asrf>);
    rows(2, iorlw);
    rows(2, andlw);
    rows(2, xorlw);
    rows(2, on_file<subwfb>);
    rows(2, sublw);
    rows(2, on_file<addwfc>);
    rows(2, addlw);
    rows(1, moviw_k);
    rows(1, movwi_k);
    return table;
}();
// One row too few would leave the last entry empty and fail here; one too many would not compile
// as a constant.
static_assert(operations.back() == movwi_k);

}  // namespace

// The word must fit 14 bits, as 0x3FFF >> 7 is 127, the last row. take_program refuses larger ones
// when the firmware is loaded.
void pic_execute(lp_pic& p, int word) { operations[static_cast<size_t>(word >> 7)](p, word); }

namespace {
void show_top(lp_pic& p, int address) {
    p.mem[sfr::tosl] = static_cast<uint8_t>(address);
    p.mem[sfr::tosh] = address >> 8 & 0x3F;
}
}  // namespace

// STKPTR counts the entries in its lower five bits; above them stand overflow and underflow.
void pic_push(lp_pic& p) {
    uint8_t& pointer = p.mem[sfr::stkptr];
    const unsigned index = pointer & 31;
    // The stack has 31 entries, 0 to 30, so a pointer of 31 would lead outside it. Pushes do not
    // produce it, but the register could hold it; the push then starts over at the bottom.
    if (index == 31) {
        p.stack[0] = p.pc;
        pointer = 1;
    } else {
        p.stack[index] = p.pc;
        // The push that fills entry 30 brings the count back to 0 and sets the overflow bit; the
        // next one overwrites entry 0.
        pointer = index == 30 ? 0x80 : static_cast<uint8_t>(pointer + 1);
    }
    show_top(p, p.pc);
}

void pic_pop(lp_pic& p) {
    uint8_t& pointer = p.mem[sfr::stkptr];
    // From a count of 0 it goes to entry 30 with the underflow bit: 0x5E is 0x40 + 30. Right after
    // an overflow that is the entry pushed last, so the return still finds its address.
    pointer = pointer & 31 ? static_cast<uint8_t>(pointer - 1) : 0x5E;
    p.pc = p.stack[pointer & 31] & 0x7FFF;
    show_top(p, p.pc);
}
