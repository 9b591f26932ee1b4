// The low-power board for the rest of the program. A replacement for the electronics of Woodstock
// and Spice calculators, it plays any model of its family, whatever the faceplate says. Models are
// numbers: 0 to 10 are the HP-21, 22, 25, 27, 29C, 31E, 32E, 33E, 34C, 37E and 38E; the Woodstock
// board also plays 11 to 16, the HP-67, 35, 45, 55, 70 and 80.
//
// All of it may be asked of any simulator; one without the board gives none, 0 or false.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sim.h"

// Puts the board into a simulator with a Woodstock processor. False with the reason, in words for
// the user.
bool qd_lp_install(sim_handle&, std::string& error);

bool qd_lp_present(const sim_handle&);
void qd_lp_publish(sim_handle&);  // this is the calculator that the user has open
void qd_lp_factory_reset(sim_handle&);
std::span<const uint8_t> qd_lp_flash(const sim_handle&);

// A saved field's element that need not be saved.
bool qd_lp_factory_value(const sim_handle&, const chip&, int reg, int element, uint64_t value);

// The model that it is, and the one that it plays now; -1: none.
int qd_lp_own_type(const sim_handle&);
int qd_lp_running(const sim_handle&);
bool qd_lp_hp55_without_ram(const sim_handle&);
const char* qd_lp_face_model(int type);                     // none for the models after the HP-38E
std::string_view qd_lp_active_model(const sim_handle&);     // empty when none
std::string qd_lp_model_name(const sim_handle&, int type);  // as the firmware calls it, "HP-34C"

struct lp_guise {
    const char* face = nullptr;    // the model whose key legends apply
    const char* labels = nullptr;  // letters for the top row, if it has any
};
lp_guise qd_lp_guise_face(const sim_handle&, int type);
// The board's keys, pressed together, for a key of the model played; none, one or two.
std::vector<int> qd_lp_model_keys(const sim_handle&, int key);
bool qd_lp_program_mode(const sim_handle&);

// Keys and switches by the definition's numbers; false leaves them to the processor.
bool qd_lp_key(sim_handle&, int user_keycode, bool down);
bool qd_lp_switch(sim_handle&, int number, int position);
void qd_lp_run_slide(sim_handle&, bool right);
bool qd_lp_run_slide_right(const sim_handle&);
bool qd_lp_powered(const sim_handle&);
bool qd_lp_asleep(const sim_handle&);

// For all boards of the program.
void qd_lp_set_keep_awake(bool);
bool qd_lp_keep_awake();
void qd_lp_set_host_sensors(double volts, double celsius);

std::optional<segment_words> qd_lp_display(const sim_handle&);
// The registers of the calculator that the firmware plays.
uint64_t qd_lp_act_register(const sim_handle&, std::string_view name);
uint64_t qd_lp_act_ram(const sim_handle&, int number);

// Bytes that leave through the infrared diode, each with the frame's half-bits 25 and 24.
using lp_infrared_receiver = std::function<void(uint8_t byte, bool, bool)>;
void qd_lp_transport(chip&, lp_infrared_receiver);

// Makes `to` a silent double of `from`, to read values back from by pressing keys. Both must be the
// same model.
bool qd_lp_copy_for_readback(sim_handle& to, const sim_handle& from);
