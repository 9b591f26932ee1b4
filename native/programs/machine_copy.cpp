/*
 * Opens a second machine from the same definition, then restores the snapshot's switches, modules
 * and contents in that order; the way back carries only switches and contents.
 */
#include "programs/machine_copy.h"

#include "core/snapshot.h"

bool copy_machine(Machine& copy, const Machine& of, std::string& error) {
    const MachineSnapshot all = snapshot_of(*of.sim);
    if (!machine_open(copy, of.definition_path, error)) return false;
    copy.sim->silent = true;
    restore_switches(*copy.sim, all.switches);
    return restore_modules(*copy.sim, all, error) && restore_contents(*copy.sim, all, error);
}

bool take_contents(Machine& machine, const Machine& copy, std::string& error) {
    const MachineSnapshot all = snapshot_of(*copy.sim), before = snapshot_of(*machine.sim);
    restore_switches(*machine.sim, all.switches);
    if (restore_contents(*machine.sim, all, error)) return true;
    // The earlier snapshot goes back; this restore reports into its own string, so the caller
    // keeps the first failure's reason.
    std::string ignored;
    restore_switches(*machine.sim, before.switches);
    restore_contents(*machine.sim, before, ignored);
    return false;
}
