// The microcontroller of the low-power board: a PIC16F1, the enhanced mid-range core, with the
// peripherals that the board uses. It knows nothing of the board, which plugs into its hooks.
#pragma once

#include <array>
#include <cstdint>
#include <functional>

constexpr unsigned pic_hz = 4'000'000;  // instruction cycles a second

// Special function registers, by their place in data memory.
namespace sfr {
enum address : unsigned {
    indf0 = 0x00,
    indf1,
    pcl,
    status,
    fsr0l,
    fsr0h,
    fsr1l,
    fsr1h,
    bsr,
    wreg,
    pclath,
    intcon,
    porta = 0x0C,
    portb,
    portc,
    portd,
    porte,
    pir1 = 0x11,
    pir2,
    tmr0 = 0x15,
    tmr1l,
    tmr1h,
    t1con,
    tmr2 = 0x1A,
    pr2,
    t2con,
    trisa = 0x8C,
    trisb,
    trisc,
    trisd,
    trise,
    pie1 = 0x91,
    pie2,
    option_reg = 0x95,
    adresl = 0x9B,
    adresh,
    adcon0,
    lata = 0x10C,
    latb,
    latc,
    latd,
    late,
    txreg = 0x19A,
    spbrgl,
    spbrgh,
    rcsta,
    txsta,
    baudcon,
    ssp1buf = 0x211,
    ssp1stat = 0x214,
    ssp1con1,
    ccpr1l = 0x291,
    ccp1con = 0x293,
    ccpr2l = 0x298,
    ccp2con = 0x29A,
    iocbp = 0x394,
    iocbn,
    iocbf,
    status_shad = 0xFE4,
    stkptr = 0xFED,
    tosl,
    tosh,
};
}  // namespace sfr

// What an interrupt saves from STATUS_SHAD on, and its return restores.
constexpr std::array<unsigned, 8> pic_shadowed{sfr::status, sfr::wreg,  sfr::bsr,   sfr::pclath,
                                               sfr::fsr0l,  sfr::fsr0h, sfr::fsr1l, sfr::fsr1h};

namespace pic_bit {
enum : uint8_t {
    // STATUS
    c = 0x01,
    dc = 0x02,
    z = 0x04,
    pd = 0x08,
    to = 0x10,
    // INTCON
    iocif = 0x01,
    intf = 0x02,
    tmr0if = 0x04,
    peie = 0x40,
    gie = 0x80,
    // PIR1
    tmr1if = 0x01,
    tmr2if = 0x02,
    ssp1if = 0x08,
    txif = 0x10,
    adif = 0x40,
    // where they stand
    tmr1on = 0x01,
    tmr2on = 0x04,
    adon = 0x01,
    adgo = 0x02,
    sspbf = 0x01,
    sspen = 0x20,
    wcol = 0x80,
    trmt = 0x02,
    txen = 0x20,
};
}  // namespace pic_bit

constexpr unsigned pic_program_words = 32768;
using pic_program = std::array<uint16_t, pic_program_words>;

// All that a running core remembers; every time is in instruction cycles since the last reset.
struct lp_pic_state {
    std::array<uint8_t, 4096> mem{};  // 32 banks of 128 bytes
    std::array<uint8_t, 5> pins{};    // input levels of ports A to E
    std::array<uint8_t, 2> pwm{};     // output levels of CCP1 and CCP2
    std::array<uint16_t, 31> stack{};
    uint16_t pc = 0;
    uint64_t cycle = 0;
    int64_t balance = 0;  // cycles that the last run took too many, negative

    bool sleeping = false;
    bool ssp_busy = false;
    bool adc_busy = false;
    bool tx_pending = false;  // a byte waits behind the one that is being sent

    uint8_t ssp_tx = 0;
    uint8_t adc_channel = 0;
    uint8_t tx_byte = 0;
    uint64_t ssp_done = 0;
    uint64_t adc_done = 0;
    uint64_t tx_done = 0;
    uint32_t tx_frame = 0;  // what one sent byte lasts

    uint32_t t0_presc = 0;
    uint32_t t1_presc = 0;
    uint8_t t2_presc = 0;
    uint8_t t2_postsc = 0;
    std::array<uint16_t, 2> duty{};  // of the PWM period that runs
    uint32_t t1cki_hz = 0;           // the clock on Timer1's input; 0: none
    uint64_t t1cki_phase = 0;        // in cycles x t1cki_hz; pic_hz of them are a tick
};

// What the core is wired to; any may be missing.
struct lp_pic_hooks {
    std::function<void()> pins;                           // an output may have changed
    std::function<uint8_t(uint8_t sent)> spi;             // the byte that came back
    std::function<int(int channel)> adc;                  // ten bits
    std::function<void(uint8_t)> sent;                    // over the serial line
    std::function<void()> restarted;                      // `cycle` counts from 0 again
    std::function<void(int pc, int intcon)> instruction;  // before each fetch
};

struct lp_pic : lp_pic_state {
    const pic_program* program = nullptr;
    lp_pic_hooks hooks;
    int instruction_cycles = 1;  // of the instruction that executes

    uint8_t& w() { return mem[sfr::wreg]; }
    uint16_t fsr(unsigned n) const {
        return static_cast<uint16_t>(mem[sfr::fsr0l + 2 * n] | mem[sfr::fsr0h + 2 * n] << 8);
    }
    void set_fsr(unsigned n, unsigned value) {
        mem[sfr::fsr0l + 2 * n] = static_cast<uint8_t>(value);
        mem[sfr::fsr0h + 2 * n] = static_cast<uint8_t>(value >> 8);
    }
};

void lp_pic_init(lp_pic&);   // power on; program and hooks stay
void lp_pic_reset(lp_pic&);  // RAM keeps its contents
void lp_pic_run(lp_pic&, int64_t cycles);
// Port 0 to 4 is A to E.
void lp_pic_set_pins(lp_pic&, unsigned port, uint8_t value, uint8_t mask);

// How the core's files work together.

// Data memory as instructions see it, with what registers do when they are read and written.
uint8_t pic_read(lp_pic&, unsigned address);
void pic_write(lp_pic&, unsigned address, uint8_t value);
uint8_t pic_read_indirect(lp_pic&, unsigned fsr);
void pic_write_indirect(lp_pic&, unsigned fsr, uint8_t value);

void pic_execute(lp_pic&, int word);
void pic_push(lp_pic&);
void pic_pop(lp_pic&);
bool pic_interrupt_pending(lp_pic&);

// Peripherals.
void pic_elapse(lp_pic&, int cycles);  // time passes for all of them
bool pic_timer1_tick(lp_pic&);         // of its clock input; true when the timer overflows
void pic_update_pwm(lp_pic&);
void pic_update_tx_flags(lp_pic&);
void pic_update_tx_frame(lp_pic&);
unsigned pic_timer2_prescale(const lp_pic&);
inline bool pic_pwm_runs(const lp_pic& p, unsigned ccpcon) {
    constexpr uint8_t pwm_mode = 0x0C;
    return (p.mem[ccpcon] & pwm_mode) == pwm_mode && p.mem[sfr::t2con] & pic_bit::tmr2on;
}
