// A calculator that runs on the low-power board in place of its own microcode.
#pragma once

#include <memory>
#include <string>

#include "engine/lowpower/clock.h"
#include "engine/lowpower/firmware.h"
#include "engine/lowpower/lowpower.h"
#include "engine/sim.h"

constexpr size_t lp_model_at = 0x6F003;  // in flash: the model that the firmware plays

struct lp_calc {
    lp_calc(sim_handle&, lp_board_type, int own_type, std::shared_ptr<const lp_firmware>);
    ~lp_calc();
    lp_calc(const lp_calc&) = delete;
    lp_calc& operator=(const lp_calc&) = delete;

    sim_handle& sim;
    std::shared_ptr<const lp_firmware> firmware;
    const int own_type;  // the model that the calculator is
    lp_board board;
    uint64_t image;  // of the firmware that the state belongs to
    bool powered = true;
    std::array<uint8_t, 256> keymap{};  // by hardware key code: row x 16 + column; 0: no key
    bool sleep_forced = false;          // kept awake, against the firmware's wish
    uint64_t cycle_acc = 0;             // cycles due to the core, in 1/65536
    uint64_t cycles_per_tick = 0;       // the same for a word cycle
    lp_display shown{};                 // as last told
    int sound_id = -1;
    lp_infrared_receiver transport;
};

lp_calc* lp_calc_of(const sim_handle&);  // none without a board

void lp_power_on(lp_calc&);
void lp_factory_flash(lp_calc&);
void lp_clock_sync(lp_calc&);  // to the host's local time

extern const std::span<const reg_detail> lp_registers;

// The calculators of a board type share their clock chip's settings: the one that the user has open
// keeps them, and leaves them behind for the next.
struct lp_family_clock {
    const lp_rtc* published = nullptr;
    lp_rtc stored;
};
lp_family_clock& lp_clock_of(lp_board_type);

// What the host tells all boards.
struct lp_host {
    bool keep_awake = false;
    double volts = 3, celsius = 20;
};
lp_host& lp_host_settings();
