// The board's parts, for one another.
#pragma once

#include "engine/lowpower/board.h"

// Display and keys.
void lp_scan_display(lp_board&);  // the core's outputs may have changed
void lp_present_keys(lp_board&);  // the row selected now

// The serial flash.
void lp_select_flash(lp_board&, bool selected);
uint8_t lp_flash_byte(lp_board&, uint8_t sent);

// The clock chip.
void lp_select_clock(lp_board&, bool selected);
uint8_t lp_clock_byte(lp_board&, uint8_t sent);
void lp_clock_step(lp_board&);
void lp_update_interrupt(lp_board&);
uint32_t lp_clock_output_hz(const lp_rtc&);

// Infrared diode and buzzer.
void lp_infrared_level(lp_board&);
void lp_infrared_after_run(lp_board&);
void lp_buzzer_after_run(lp_board&);

int lp_adc_reading(const lp_board&, int channel);
