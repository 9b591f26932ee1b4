// The PIC's data memory: banks, the two ways through an FSR, and the registers that do something
// when they are read or written.
#include "engine/lowpower/pic16.h"

namespace {

// Carries out reads and writes of the PIC's data memory: plain cells go straight to p.mem, while
// register addresses pass through a switch that applies the side effects. pic_read and pic_write
// take an address with the bank already in it; the indirect pair first turns an FSR into such an
// address and then calls them, and they call back for INDF0 and INDF1. Effects that take time are
// only noted here, as cycle deadlines in lp_pic, for pic_elapse to act on later. Writes to latch,
// direction, Timer2 control or CCP control registers end in the pins hook.
constexpr unsigned ports = 5;

bool is_port(unsigned address) { return address >= sfr::porta && address < sfr::porta + ports; }

// Registers stand in the first 32 places of a bank; what lies behind them is memory.
bool is_memory(unsigned address) { return address & 0x60; }

// A pin whose TRIS bit is set shows the outside level from p.pins, the others show what the PIC
// drives. On port A, TRIS 0x0F, latch 0xA5 and pins 0x3C read as 0xAC.
uint8_t read_port(const lp_pic& p, unsigned port) {
    const uint8_t inputs = p.mem[sfr::trisa + port];
    uint8_t outputs = p.mem[sfr::lata + port];
    // A running PWM replaces its latch bit before TRIS is applied, so a pin turned to input still
    // reads the outside level.
    if (sfr::porta + port == sfr::portc) {
        const auto drive = [&](unsigned ccpcon, uint8_t level, int bit) {
            if (pic_pwm_runs(p, ccpcon))
                outputs = static_cast<uint8_t>((outputs & ~(1 << bit)) | level << bit);
        };
        drive(sfr::ccp1con, p.pwm[0], 2);
        drive(sfr::ccp2con, p.pwm[1], 1);
    }
    return static_cast<uint8_t>((outputs & ~inputs) | (p.pins[port] & inputs));
}

void changed(lp_pic& p) {
    if (p.hooks.pins) p.hooks.pins();
}

// IOCIF only sums up IOCBF, so this must follow a change to either register. The comparison gives
// 0 or 1, which fits because the flag is bit 0.
void update_iocif(lp_pic& p) {
    uint8_t& intcon = p.mem[sfr::intcon];
    intcon = static_cast<uint8_t>((intcon & ~pic_bit::iocif) | (p.mem[sfr::iocbf] != 0));
}

// Works on the value being written, because pic_write stores ADCON0 only afterwards. Clearing ADON
// drops a running conversion without result or flag; setting GO again while one runs neither
// restarts it nor changes its channel.
void start_conversion(lp_pic& p, uint8_t control) {
    constexpr int conversion_cycles = 96;
    if (!(control & pic_bit::adon)) {
        p.adc_busy = false;
    } else if (control & pic_bit::adgo && !p.adc_busy) {
        p.adc_busy = true;
        // The channel is in bits 2 to 6: a control byte of 0x7B selects channel 30.
        p.adc_channel = control >> 2 & 0x1F;
        p.adc_done = p.cycle + conversion_cycles;
    }
}

// The first byte goes straight out; the next waits until that one is through.
void transmit(lp_pic& p, uint8_t byte) {
    if (!(p.mem[sfr::txsta] & pic_bit::txen)) return;
    if (!p.tx_pending && p.cycle >= p.tx_done) {
        p.tx_done = p.cycle + p.tx_frame;
        // The hook gets the byte when its frame begins, not when it ends; tx_done is what keeps
        // the next one back.
        if (p.hooks.sent) p.hooks.sent(byte);
    } else {
        // Only one byte can wait, so a further write before it leaves replaces it.
        p.tx_pending = true;
        p.tx_byte = byte;
    }
}

void start_spi(lp_pic& p, uint8_t byte) {
    constexpr unsigned byte_cycles[] = {8, 32, 128};
    uint8_t& control = p.mem[sfr::ssp1con1];
    const unsigned mode = control & 0x0F;
    if (!(control & pic_bit::sspen) || mode > 2) return;
    if (p.ssp_busy) {
        // A byte written during a transfer is not sent: the running one goes on with ssp_tx, and
        // WCOL tells the firmware.
        control |= pic_bit::wcol;
        return;
    }
    p.ssp_busy = true;
    p.ssp_tx = byte;
    p.mem[sfr::ssp1stat] &= static_cast<uint8_t>(~pic_bit::sspbf);
    // A bit takes 1, 4 or 16 cycles in modes 0 to 2, so a byte in mode 1 is through after 32.
    p.ssp_done = p.cycle + byte_cycles[mode];
}

// Where an FSR below program memory points; the first two places, which would be the FSRs' own
// targets again, and the gaps are nowhere.
constexpr unsigned nowhere = ~0u;
// Linear addresses join the 80 memory bytes of successive banks into one run: 0x204F gives 0x6F,
// the last of bank 0, and 0x2050 gives 0xA0, the first of bank 1.
unsigned target(unsigned fsr) {
    constexpr unsigned linear = 0x2000, linear_end = 0x2400, bank_memory = 80;
    if (fsr >= linear && fsr < linear_end) {
        const unsigned at = fsr - linear;
        return at / bank_memory * 128 + 0x20 + at % bank_memory;
    }
    if (fsr >= 0x1000 || fsr <= sfr::indf1) return nowhere;
    const unsigned offset = fsr & 0x7F;
    // The top 16 places are common to all banks and kept once, in bank 0: 0x1F0 becomes 0x70.
    return offset >= 0x70 ? offset : fsr;
}

}  // namespace

uint8_t pic_read_indirect(lp_pic& p, unsigned fsr) {
    // With bit 15 set the FSR points into program memory, of whose words only the low byte can be
    // read, at the cost of a second cycle.
    if (fsr & 0x8000) {
        p.instruction_cycles = 2;
        return static_cast<uint8_t>((*p.program)[fsr & 0x7FFF]);
    }
    const unsigned address = target(fsr);
    return address == nowhere ? 0 : pic_read(p, address);
}

// A write aimed at program memory changes nothing but still takes two cycles; one aimed at nowhere
// is dropped.
void pic_write_indirect(lp_pic& p, unsigned fsr, uint8_t value) {
    if (fsr & 0x8000)
        p.instruction_cycles = 2;
    else if (const unsigned address = target(fsr); address != nowhere)
        pic_write(p, address, value);
}

uint8_t pic_read(lp_pic& p, unsigned address) {
    if (is_memory(address)) return p.mem[address];
    if (is_port(address)) return read_port(p, address - sfr::porta);
    switch (address) {
        case sfr::indf0:
        case sfr::indf1:
            return pic_read_indirect(p, p.fsr(address));
        case sfr::pcl:
            return static_cast<uint8_t>(p.pc);
        case sfr::pir1:
        case sfr::txsta:
            // TXIF and TRMT are not kept up to date as time passes, so they are worked out just
            // before they are read.
            pic_update_tx_flags(p);
            break;
        case sfr::ssp1buf:
            p.mem[sfr::ssp1stat] &= static_cast<uint8_t>(~pic_bit::sspbf);
            break;
    }
    return p.mem[address];
}

void pic_write(lp_pic& p, unsigned address, uint8_t value) {
    uint8_t& stored = p.mem[address];
    if (is_memory(address)) {
        stored = value;
        return;
    }
    // Only these bits change.
    const auto store = [&](uint8_t mask) {
        stored = static_cast<uint8_t>((stored & ~mask) | (value & mask));
    };
    switch (address) {
        case sfr::indf0:
        case sfr::indf1:
            return pic_write_indirect(p, p.fsr(address), value);
        case sfr::pcl:
            // PCLATH supplies the upper seven bits of the jump: 0x12 there and a value of 0x34
            // lead to 0x1234.
            p.pc = static_cast<uint16_t>((p.mem[sfr::pclath] & 0x7F) << 8 | value);
            p.instruction_cycles = 2;
            return;
        case sfr::status:
            stored = static_cast<uint8_t>((stored & (pic_bit::pd | pic_bit::to)) | (value & 7));
            return;
        case sfr::intcon:
            // Bit 0 is left out because IOCIF cannot be written; it follows IOCBF.
            store(0xFE);
            return update_iocif(p);
        case sfr::porta:
        case sfr::portb:
        case sfr::portc:
        case sfr::portd:
        case sfr::porte:
            // Ports keep nothing of their own. The write lands in the latch, whose case also tells
            // the board.
            return pic_write(p, address - sfr::porta + sfr::lata, value);
        case sfr::lata:
        case sfr::latb:
        case sfr::latc:
        case sfr::latd:
        case sfr::late:
        case sfr::trisa:
        case sfr::trisb:
        case sfr::trisc:
        case sfr::trisd:
        case sfr::trise:
            stored = value;
            return changed(p);
        case sfr::pir1:
            stored = value & 0xCF;
            return;
        case sfr::pir2:
            stored = value & 0x97;
            return;
        case sfr::tmr0:
        case sfr::option_reg:
            p.t0_presc = 0;
            break;
        case sfr::t1con:
            p.t1_presc = 0;
            break;
        case sfr::tmr2:
            p.t2_presc = 0;
            break;
        case sfr::t2con:
            p.t2_presc = 0;
            // T2CON also decides whether and how the PWM runs, so it needs the same recalculation,
            // after the value is stored.
            [[fallthrough]];
        case sfr::ccp1con:
        case sfr::ccp2con:
            stored = value;
            pic_update_pwm(p);
            return changed(p);
        case sfr::adcon0:
            start_conversion(p, value);
            break;
        case sfr::txreg:
            return transmit(p, value);
        case sfr::spbrgl:
        case sfr::spbrgh:
        case sfr::baudcon:
            stored = value;
            return pic_update_tx_frame(p);
        case sfr::rcsta:
            return store(0xFB);
        case sfr::txsta:
            store(static_cast<uint8_t>(~pic_bit::trmt));
            return pic_update_tx_frame(p);
        case sfr::ssp1buf:
            stored = value;
            return start_spi(p, value);
        case sfr::ssp1stat:
            stored = static_cast<uint8_t>((value & 0xC0) | (stored & pic_bit::sspbf));
            return;
        case sfr::iocbf:
            // Firmware can only clear these flags: a 0 clears a bit, a 1 leaves it as it was.
            stored &= value;
            return update_iocif(p);
    }
    stored = value;
}
