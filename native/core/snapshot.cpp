/*
 * Copies what a simulator holds into plain values, and puts such values into another simulator.
 * Restoring goes from switches to modules to contents, because the chips, memory and pages of a
 * module can be found only once it is plugged in. Chips are matched by type, port and count, not
 * by pointer. The first part that does not fit ends a restore with a reason in `error`; what was
 * written until then stays, so the target must be one that can be thrown away.
 */
#include "core/snapshot.h"

#include <algorithm>

#include "base/text.h"
#include "engine/hp41_ram.h"
#include "engine/lowpower/lowpower.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/nut/module_pages.h"
#include "engine/tables.h"

namespace {

// A saved page is accepted only with exactly this many words.
constexpr int page_words = 4096;

const char* type_name(const chip& c) { return get_chip_type_info(c.detail->type).name; }
int port_of(const chip& c) { return c.module ? c.module->port : 0; }

// `nth` counts down only at chips whose type and port both match. With 1, the first match is
// passed over and the second returned; null when there are too few.
chip* find_chip(sim_handle& sim, const MachineSnapshot::Chip& saved) {
    int nth = saved.nth;
    for (const auto& one : sim.chips)
        if (saved.type == type_name(*one) && saved.port == port_of(*one) && nth-- == 0)
            return one.get();
    return nullptr;
}

// A low-power board has half a million bytes of flash: what is as the factory made it is left out,
// but for gaps that are not worth a new start.
void save_register(const sim_handle& sim, const chip& of, int index,
                   std::vector<MachineSnapshot::Register>& out) {
    // A gap of up to eight factory values is stored along with the rest, rather than starting
    // another run with its own name and position.
    constexpr int short_gap = 8;
    const reg_detail& reg = of.detail->regs[static_cast<size_t>(index)];
    const bool sparse = qd_lp_present(sim);
    MachineSnapshot::Register run{reg.name, 0, {}};
    const auto value_of = [&](int element) { return reg.get(of.data.get(), element); };
    for (int n = 0; n < reg.count; ++n) {
        // Elements left out are not written on restore either, so the target must still have its
        // factory values there. On other machines nothing is skipped, and the register becomes one
        // run from 0.
        if (sparse && qd_lp_factory_value(sim, of, index, n, value_of(n))) continue;
        int end = run.first + static_cast<int>(run.values.size());
        // If elements 0, 5 and 20 differ, `end` is 1 at n = 5, and the gap of 4 is filled: the run
        // holds 0 to 5. At n = 20 `end` is 6, the gap is 14, and a second run starts at 20.
        if (n - end > short_gap) {
            if (!run.values.empty()) out.push_back(run);
            run = {reg.name, n, {}};
            end = n;
        }
        for (; end <= n; ++end) run.values.push_back(value_of(end));
    }
    if (!run.values.empty()) out.push_back(std::move(run));
}

std::vector<MachineSnapshot::Chip> save_chips(sim_handle& sim) {
    std::vector<MachineSnapshot::Chip> chips;
    for (const auto& one : sim.chips) {
        MachineSnapshot::Chip saved{type_name(*one), port_of(*one), 0, {}};
        // Counts the equal chips saved before this one, in the order in which find_chip will pass
        // them: the first gets 0, the next 1.
        saved.nth = static_cast<int>(std::ranges::count_if(chips, [&](const auto& other) {
            return other.type == saved.type && other.port == saved.port;
        }));
        for (size_t n = 0; n < one->detail->regs.size(); ++n)
            if (one->detail->regs[n].set)
                save_register(sim, *one, static_cast<int>(n), saved.registers);
        chips.push_back(std::move(saved));
    }
    return chips;
}

std::vector<MachineSnapshot::Run> save_memory(sim_handle& sim) {
    std::vector<MachineSnapshot::Run> runs;
    for (int address = 0; address < sim_get_max_ram_addr(sim); ++address) {
        const auto word = sim_read_snapshot_ram(sim, address);
        if (!word) continue;
        // A run ends where an address has no word. Words at 0, 1, 2 and 8 give a run of three from
        // 0 and a run of one from 8.
        if (runs.empty() ||
            runs.back().first + static_cast<int>(runs.back().words.size()) != address)
            runs.push_back({address, {}});
        runs.back().words.push_back(*word);
    }
    return runs;
}

std::vector<MachineSnapshot::Page> save_pages(sim_handle& sim) {
    std::vector<MachineSnapshot::Page> pages;
    for (const auto& module : sim.modules)
        for (int slot = 0; slot < module->header.num_pages; ++slot) {
            const auto info = sim_module_page_info(sim, *module, slot);
            // Pages that are not RAM are left out; they come back with the module's file when it
            // is installed.
            if (!info || !info->ram) continue;
            MachineSnapshot::Page page{module->port, slot, info->write_enable, {}};
            for (int at = 0; at < page_words; ++at)
                page.words.push_back(static_cast<uint64_t>(
                    sim_module_page_read(sim, *module, slot, at).value_or(0)));
            pages.push_back(std::move(page));
        }
    return pages;
}

unsigned blocks_without_module(sim_handle& sim) {
    if (sim.platform != platform_coconut) return 0;
    unsigned blocks = sim_hp41_ram_present(sim);
    // Blocks 1111 with a module that brings 0011 leave 1100. Only these are created separately on
    // restore; the module brings its own again.
    for (const auto& module : sim.modules) blocks &= ~module->ram_blocks;
    return blocks;
}

// The result is false in every case, so a caller can set the reason and give up in one statement.
bool refuse(std::string& error, std::string reason) {
    error = std::move(reason);
    return false;
}

bool restore_chip(sim_handle& sim, const MachineSnapshot::Chip& saved, std::string& error) {
    chip* to = find_chip(sim, saved);
    if (!to)
        return refuse(error, format_text("The saved state has a chip that this calculator lacks: "
                                         "\"%s\".",
                                         printable(saved.type).c_str()));
    for (const auto& reg : saved.registers) {
        const int index = sim_find_register(*to, reg.name);
        int element = reg.first;
        for (const uint64_t value : reg.values)
            if (!sim_write_register(*to, index, element++, value))
                return refuse(error, format_text("The saved state is damaged: the register \"%s\" "
                                                 "of the %s cannot hold what it says.",
                                                 printable(reg.name).c_str(), to->detail->name));
    }
    return true;
}

bool restore_memory(sim_handle& sim, const MachineSnapshot::Run& saved, std::string& error) {
    int address = saved.first;
    for (const uint64_t word : saved.words) {
        if (!sim_write_snapshot_ram(sim, address, word))
            return refuse(error, format_text("The saved state does not fit the calculator's "
                                             "memory at address %d.",
                                             address));
        ++address;
    }
    return true;
}

bool restore_page(sim_handle& sim, const MachineSnapshot::Page& saved, std::string& error) {
    // Port 0 is the calculator itself and has no module: `info` stays empty then, and the page is
    // refused.
    const plugin_module* module =
        saved.port > 0 ? plugin_module_get_by_port(sim, saved.port) : nullptr;
    const auto info = module ? sim_module_page_info(sim, *module, saved.slot) : std::nullopt;
    bool ok = info && info->ram && saved.words.size() == page_words;
    for (int at = 0; ok && at < page_words; ++at) {
        const uint64_t word = saved.words[static_cast<size_t>(at)];
        // The limit is tested on all 64 bits before the cast to int, which could otherwise cut a
        // large number down to one that looks valid.
        ok = word <= 0x3FF &&
             sim_module_page_write(sim, *module, saved.slot, at, static_cast<int>(word));
    }
    // The write enable is set after the words, and only if all of them were taken.
    if (!ok || !sim_module_page_write_enable(sim, *module, saved.slot, saved.writable))
        return refuse(error, format_text("The saved state does not fit the memory of the module in "
                                         "port %d.",
                                         saved.port));
    return true;
}

// Whoever takes out a part of the file loses it knowingly, not by a fault of the disc.
bool is_whole(sim_handle& sim, const MachineSnapshot& saved) {
    // The first chip of the simulator counts as the processor. It must be in the saved state with
    // at least one register.
    const auto is_processor = [&](const auto& one) {
        return find_chip(sim, one) == sim.chips.front().get() && !one.registers.empty();
    };
    // Saved memory may be empty only if this simulator has no memory to save either.
    return std::ranges::any_of(saved.chips, is_processor) &&
           (!saved.memory.empty() || save_memory(sim).empty());
}

// Stops at the first part that is refused, so `error` keeps the reason for that one.
template <class Part, class Restore>
bool restore_each(sim_handle& sim, const std::vector<Part>& parts, Restore restore,
                  std::string& error) {
    return std::ranges::all_of(parts, [&](const Part& one) { return restore(sim, one, error); });
}

}  // namespace

MachineSnapshot snapshot_of(sim_handle& sim) {
    MachineSnapshot all;
    all.switches = sim.switch_position;
    for (const auto& module : sim.modules)
        all.modules.push_back({module->port, module->path, module->digest, module->rambox_bank});
    all.ram_blocks = blocks_without_module(sim);
    all.chips = save_chips(sim);
    all.memory = save_memory(sim);
    all.pages = save_pages(sim);
    return all;
}

void restore_switches(sim_handle& sim, const std::array<int, 4>& positions) {
    for (size_t n = 0; n < positions.size(); ++n)
        sim_set_switch(sim, static_cast<int>(n), positions[n]);
}

// Bit n of `ram_blocks` stands for entry n of the block table: 101 creates entries 0 and 2, unless
// memory can already be read at their base.
bool restore_modules(sim_handle& sim, const MachineSnapshot& saved, std::string& error) {
    if (saved.ram_blocks && sim.platform != platform_coconut)
        return refuse(error, "The saved state has memory that this calculator cannot have.");
    // First the memory that came without a module: modules take what is free then.
    for (size_t n = 0; n < hp41_ram_block_table.size(); ++n)
        if (const auto& block = hp41_ram_block_table[n];
            saved.ram_blocks >> n & 1 && !sim_read_ram(sim, block.base))
            sim_create_ram(sim, block.base, block.size);
    // The saved order is kept, since it can decide which free memory a module gets.
    for (const auto& module : saved.modules) {
        plugin_module* plugged = sim_install_module(sim, module.path, module.port, false, error);
        if (!plugged) return false;
        if (plugin_module_set_rambox_bank(*plugged, module.rambox)) sim_rambox_reconfigure(sim);
    }
    return true;
}

bool restore_contents(sim_handle& sim, const MachineSnapshot& saved, std::string& error) {
    // Checked before the first write and before the start event.
    if (!is_whole(sim, saved))
        return refuse(error, "The saved state is damaged: a part of the calculator is missing.");
    sim_event(sim, event_restore_start);
    if (!restore_each(sim, saved.chips, restore_chip, error) ||
        !restore_each(sim, saved.memory, restore_memory, error) ||
        !restore_each(sim, saved.pages, restore_page, error))
        return false;
    // Faults are asked for twice: with false before the done event, and with true after it. Either
    // one refuses the state.
    if (auto fault = sim_restore_fault(sim, false); !fault.empty())
        return refuse(error, std::move(fault));
    sim_event(sim, event_restore_done);
    auto fault = sim_restore_fault(sim, true);
    return fault.empty() || refuse(error, std::move(fault));
}

// The value is tried on element 0 only, and nothing is written.
bool qd_register_value_valid(const chip& of, std::string_view name, uint64_t value) {
    return sim_register_accepts(of, sim_find_register(of, name), 0, value);
}
