// One road for every rebuild. A fresh machine is built and filled beside the one that runs, and
// takes its place only when all of it worked; a fault leaves the calculator as it was.
#pragma once

#include <functional>
#include <string>

#include "engine/sim.h"

struct qdq_app;

// Fills the fresh simulator with what is carried over. False, with the reason for the user, when it
// cannot. The one that runs stands still meanwhile.
using MachineFill = std::function<bool(sim_handle& fresh, std::string& error)>;

// With the definition that the calculator has, or with another one.
bool qd_reconfigure(qdq_app&, const MachineFill&, std::string& error);
bool qd_reconfigure(qdq_app&, const std::string& definition_path, const MachineFill&,
                    std::string& error);

// Resets the processor; memory stays.
void qd_reset(qdq_app&);
// As the calculator left the factory, with its switches as they are. The fresh state is saved to
// the path first; only then it is used.
bool qd_factory_reset(qdq_app&, const std::string& state_path, std::string& error);
// An HP-41 with clear memory.
bool qd_hp41_new(qdq_app&, bool remove_modules, std::string& error);
