/*
 * Gives an HP-41 another set of modules while it keeps the memory that doesn't depend on a removed
 * one. The new machine is filled in a callback of qd_reconfigure: it gets its modules, the old one
 * is switched off by its own ROM, and a trimmed snapshot of the old goes into the new, which is
 * then switched on. A module counts as the same if its port and digest agree, and this decides on
 * its RAM, chips, pages and breakpoints. As switching off changes the old machine, a snapshot
 * taken beforehand restores it if the new one refuses the contents.
 */
#include "inspection/powered_off.h"

#include <algorithm>

#include "core/app.h"
#include "core/module_files.h"
#include "core/rebuild.h"
#include "core/snapshot.h"
#include "core/state_file.h"
#include "engine/debug.h"
#include "engine/hp41_ram.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/nut/module_pages.h"
#include "engine/nut/nut.h"
#include "engine/record.h"
#include "engine/tables.h"

namespace {

constexpr int status_end = 0x010, main_memory = 0x0C0, main_memory_end = 0x200;
constexpr int pointers_register = 0x00D;
// Bits 0 to 3, the first four entries of hp41_ram_block_table.
constexpr unsigned main_blocks = 0x0F;

// Runs the machine for itself: nobody hears it, and no debugger stops or records it.
class Unseen {
public:
    // Takes the record and the hook out of the machine for its lifetime, so sim.record is null
    // while it exists. The other settings are copied before they are changed below.
    explicit Unseen(sim_handle& machine)
        : sim(machine),
          record(std::move(sim.record)),
          hook(std::move(sim.instruction_hook)),
          running(sim.running),
          silent(sim.silent),
          paused(sim.io_pause),
          breakpoints(sim.debug.breakpoints_enabled) {
        // A moved-from std::function has no specified content, so it is emptied explicitly.
        sim.instruction_hook = nullptr;
        sim.silent = true;
        sim.io_pause = false;
        sim.debug.breakpoints_enabled = false;
        sim_start(sim);
    }
    ~Unseen() {
        // A machine that ran before goes on running. Otherwise it is stopped before the record and
        // the hook return, so they see nothing of this run.
        if (!running) sim_stop(sim);
        sim.record = std::move(record);
        sim.instruction_hook = std::move(hook);
        sim.silent = silent;
        sim.io_pause = paused;
        sim.debug.breakpoints_enabled = breakpoints;
    }

private:
    sim_handle& sim;
    std::unique_ptr<sim_record> record;
    std::function<void(sim_handle&)> hook;
    bool running, silent, paused, breakpoints;
};

// Presses ON until the calculator has done what it should. A ROM that does not answer keeps it as
// it is.
void power(sim_handle& sim, bool on) {
    const Unseen run(sim);
    nut_reg& r = nut(sim);
    // A step is 50 ms of the calculator's time. An attempt holds the key for one step and then
    // waits up to 60 more, about 3 seconds.
    const auto second = static_cast<uint64_t>(sim.cycles_per_us * 1e6);
    const uint64_t step = second / 20;
    constexpr int attempts = 3, longest_wait = 60;
    const auto done = [&] { return !r.awake && r.display_on == on; };
    // Switching on is finished for this loop as soon as the display is on, even if the processor
    // is still awake, because another press of ON would switch it off again. Switching off needs
    // both: the display off and the processor asleep.
    for (int n = 0; n < attempts && !(on ? r.display_on : done()); ++n) {
        nut_press_key(sim, r, nut_on_key);
        sim_advance(sim, step);
        nut_release_key(sim, r, nut_on_key);
        for (int wait = 0; wait < longest_wait && !done(); ++wait) sim_advance(sim, step);
    }
    if (on) sim_advance(sim, second / 4);
}

// The module of the new machine that is the same one as before: in its port, with its contents.
const plugin_module* kept(const sim_handle& fresh, const plugin_module& before) {
    const plugin_module* now = plugin_module_get_by_port(fresh, before.port);
    return now && now->digest == before.digest ? now : nullptr;
}

struct Carried {
    unsigned blocks = 0;      // of memory that stays
    bool main_memory = true;  // and the status registers: not when programs were in a lost block
    bool holds(int address) const {
        // 000–00F and 0C0–1FF. When programs were lost, this whole range goes, even the parts
        // whose own block stays.
        const bool main =
            address < status_end || (address >= ::main_memory && address < main_memory_end);
        if (main && !main_memory) return false;
        for (size_t n = 0; n < hp41_ram_block_table.size(); ++n) {
            const hp41_ram_block& block = hp41_ram_block_table[n];
            // Bit n of blocks stands for entry n of the table. An address that lies in no block
            // stays.
            if (address >= block.base && address < block.base + block.size) return blocks >> n & 1;
        }
        return true;
    }
};

Carried what_stays(sim_handle& old, const sim_handle& fresh, unsigned without_module) {
    Carried carried{without_module, true};
    unsigned lost = 0;
    for (const auto& module : old.modules) {
        const plugin_module* now = kept(fresh, *module);
        // A block stays if the module supplied it before and still does. With blocks 0 and 1
        // before and block 0 now, block 0 is carried and block 1 is lost. A module that is gone
        // loses all of its blocks.
        carried.blocks |= now ? module->ram_blocks & now->ram_blocks : 0;
        lost |= module->ram_blocks & ~(now ? now->ram_blocks : 0);
    }
    const uint64_t pointers = sim_read_ram(old, pointers_register).value_or(0);
    // The curtain is the lowest data register, with the programs below it. It stands in bits 12 to
    // 21: 1A0EF1 gives 1A0.
    const int curtain = static_cast<int>(pointers >> 12 & 0x3FF);
    for (size_t n = 0; n < hp41_ram_block_table.size(); ++n)
        if (lost & main_blocks & 1u << n && hp41_ram_block_table[n].base < curtain)
            carried.main_memory = false;
    return carried;
}

// A processor that sleeps with its display off, also when its ROM did not answer the key.
void switch_off(MachineSnapshot& state) {
    constexpr std::pair<const char*, uint64_t> off[] = {
        {"awake", 0},           {"pc", 0},    {"inst_state", 0}, {"xq_nop_return", 0},
        {"ce_pause_cycles", 0}, {"carry", 1}, {"enable", 0},  // of the display
    };
    for (auto& chip : state.chips)
        for (auto& reg : chip.registers)
            for (const auto& [name, value] : off)
                if ((chip.type == "nut_cpu" || chip.type == "coconut_lcd") && reg.name == name)
                    reg.values.front() = value;
}

// The old calculator's snapshot without what went with its modules. Memory that does not stay is as
// the fresh one has it.
MachineSnapshot for_fresh(MachineSnapshot old, sim_handle& fresh, const Carried& carried) {
    const auto stays = [&](int port) {
        // Port 0 belongs to the calculator itself and stays whatever is plugged in.
        if (port == 0) return true;
        const plugin_module* now = plugin_module_get_by_port(fresh, port);
        return now && std::ranges::any_of(old.modules, [&](const auto& module) {
                   return module.port == port && module.digest == now->digest;
               });
    };
    std::erase_if(old.chips, [&](const auto& chip) { return !stays(chip.port); });
    std::erase_if(old.pages, [&](const auto& page) { return !stays(page.port); });

    std::vector<MachineSnapshot::Run> memory;
    // Goes by the addresses of the fresh machine, so old registers that it lacks are dropped. Each
    // word starts with the fresh content and is replaced if the old snapshot has it and it is
    // carried: address 0C5 is word 5 of a run that starts at 0C0.
    for (int at = 0; at < sim_get_max_ram_addr(fresh); ++at) {
        auto word = sim_read_snapshot_ram(fresh, at);
        if (!word) continue;
        for (const auto& run : old.memory) {
            const int n = at - run.first;
            if (n >= 0 && static_cast<size_t>(n) < run.words.size() && carried.holds(at))
                word = run.words[static_cast<size_t>(n)];
        }
        memory.push_back({at, {*word}});
    }
    old.memory = std::move(memory);
    switch_off(old);
    return old;
}

// Those on the steps of programs that are where they were.
void keep_program_breakpoints(sim_handle& old, sim_handle& fresh, const Carried& carried) {
    // The old record is in place again here, since Unseen returned it at the end of power().
    if (!old.record || old.record->program.breakpoints.empty()) return;
    const auto stays = [&](const program_breakpoint& one) {
        if (!one.at.in_rom()) return carried.main_memory;
        // The upper half of a ROM program's number is its bank counted from 1, the lower half its
        // address: 1A123 is bank 0, page A.
        const int bank = static_cast<int>(one.at.program >> 16) - 1;
        const int page = static_cast<int>(one.at.program >> 12 & 15);
        const auto before = sim_get_page_info(old, bank, page);
        const auto now = sim_get_page_info(fresh, bank, page);
        if (!before || !now) return false;
        // The page must still come from the same module. Pages that belong to no module, before
        // and after, match as null pointers.
        return now->module == (before->module ? kept(fresh, *before->module) : nullptr);
    };
    program_stepping& program = sim_program_open(fresh).program;
    program.breakpoints_suspended = old.record->program.breakpoints_suspended;
    std::ranges::copy_if(old.record->program.breakpoints, std::back_inserter(program.breakpoints),
                         stays);
}

}  // namespace

bool qd_hp41_rebuild_powered_off(qdq_app& app, const std::vector<plugged_module>& modules,
                                 std::string& error) {
    sim_handle& old = *app.machine.sim;
    if (old.platform != platform_coconut) {
        error = "Modules plug into an HP-41.";
        return false;
    }
    if (!qd_save_ready(app)) {
        error = "Release every key, and finish any card transaction first.";
        return false;
    }
    // Taken before the old machine is run, as the state to return to.
    const MachineSnapshot before = snapshot_of(old);
    const auto fill = [&](sim_handle& fresh, std::string& reason) {
        MachineSnapshot plan;
        plan.ram_blocks = before.ram_blocks;
        for (const plugged_module& module : modules)
            plan.modules.push_back({module.port, module.path, {}, 0});
        restore_switches(fresh, before.switches);
        if (!restore_modules(fresh, plan, reason) || !keep_module_files(app, fresh, reason))
            return false;
        // The kept modules take over their bank setting. The cast is allowed because fresh itself
        // is not const.
        for (const auto& module : old.modules)
            if (const plugin_module* now = kept(fresh, *module))
                plugin_module_set_rambox_bank(*const_cast<plugin_module*>(now),
                                              module->rambox_bank);
        power(old, false);
        // Only now, with the old machine asleep, are its pointers and memory read, so that what
        // its ROM did while switching off is included.
        const Carried carried = what_stays(old, fresh, before.ram_blocks);
        if (!restore_contents(fresh, for_fresh(snapshot_of(old), fresh, carried), reason)) {
            // A separate text, so that reason keeps why the new machine refused.
            std::string ignored;
            restore_contents(old, before, ignored);  // as if nobody had touched it
            return false;
        }
        // The banks are reset and the RAM box is configured after the contents are in and before
        // the ROM runs, because power() already executes from these pages.
        nut_reset_banks(nut(fresh), true);
        sim_rambox_reconfigure(fresh);
        power(fresh, true);
        keep_program_breakpoints(old, fresh, carried);
        return true;
    };
    if (!qd_reconfigure(app, fill, error)) {
        error += " Nothing changed.";
        return false;
    }
    ++app.input.touched;
    return true;
}
