/*
 * Turns what the engine has recorded into text: the two rings of instructions and transfers, the
 * return stack and the profile. The rings and the profile come from the simulator's record, while
 * return addresses are read from the processor's registers at the moment of asking. The HP-75's
 * processor takes its own branch where its words, symbols or stack differ.
 */
#include "inspection/history.h"

#include <algorithm>

#include "base/text.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/record.h"
#include "engine/tables.h"
#include "hp75/capricorn.h"
#include "inspection/capricorn.h"
#include "inspection/code.h"

namespace {

const record_ring& ring_of(sim_handle& sim, qd_debug_ring which) {
    const sim_record& record = sim_record_open(sim);
    return which == qd_debug_ring::instructions ? record.retire_ring : record.flow_ring;
}

std::string place(const sim_handle& sim, unsigned bank, unsigned address) {
    return qd_debug_place(sim, static_cast<int>(bank), static_cast<int>(address));
}

// The HP-75 shows one byte and no count of fetches. Elsewhere a second word appears when more than
// one was fetched, so two fetches end in "(+2)".
std::string instruction_line(const sim_handle& sim, const record_entry& entry) {
    if (qd_capricorn(sim))
        return place(sim, 0, entry.address) +
               format_text("  %02X  cycle %lu", entry.words[0], entry.serial);
    std::string text =
        place(sim, entry.bank, entry.address) + format_text("  %03X", entry.words[0]);
    if (entry.fetches > 1) text += format_text(" %03X", entry.words[1]);
    return text + format_text("  cycle %lu (+%u)", entry.serial, entry.fetches);
}

std::string transfer_line(sim_handle& sim, const record_entry& entry) {
    // The entry's note is used directly as the index, so notes in the flow ring must stay within 0
    // to 3 and in this order.
    static const char* const kinds[] = {"", "call", "return", "stack edit"};
    const std::string symbol =
        qd_capricorn(sim) ? " " + qd_capricorn_symbol(sim, static_cast<int>(entry.next_address))
                          : std::string();
    return place(sim, entry.bank, entry.address) + "  " + kinds[entry.note] + " → " +
           place(sim, entry.next_bank, entry.next_address) + symbol +
           format_text("  cycle %lu", entry.serial);
}

}  // namespace

std::vector<std::string> qd_debug_history(sim_handle& sim, qd_debug_ring which) {
    const record_ring& ring = ring_of(sim, which);
    // An empty ring still gives one line, so the list is never empty.
    if (!ring.count) return {"No completed instructions recorded"};
    std::vector<std::string> lines;
    for (uint32_t age = 0; age < ring.count; ++age) {
        const record_entry& entry = ring.newest(age);
        // An entry with a message is an event, not an instruction, and looks the same in both
        // rings.
        if (entry.message)
            lines.push_back(format_text("— %s (cycle %lu)", entry.message, entry.serial));
        else
            lines.push_back(which == qd_debug_ring::instructions ? instruction_line(sim, entry)
                                                                 : transfer_line(sim, entry));
    }
    return lines;
}

int qd_debug_return_address(sim_handle& sim, int level) {
    if (qd_capricorn(sim)) return capricorn_return_address(sim, level);
    const chip& cpu = *sim.chips.front();
    // A register the processor lacks reads as 0, which the debugger takes as no return address.
    const auto read = [&](const char* name, int element = 0) {
        return static_cast<int>(sim_register(cpu, name, element).value_or(0));
    };
    // ret_pc supplies the low eight bits and the current pc the rest: pc 0x0345 with ret_pc 0x12
    // gives 0x0312. There is a single level, so `level` has no effect.
    if (sim.arch == arch_classic) return (sim_current_pc(sim).value_or(0) & ~0xFF) | read("ret_pc");
    if (sim.arch == arch_nut) return read("stack", level);
    // Two entries used in turn, the newest being the one sp doesn't select: with sp 0, level 0
    // reads element 1 and level 1 reads element 0.
    return read("stack", ((read("sp") + 1) & 1) ^ (level & 1));
}

std::vector<std::string> qd_debug_returns(sim_handle& sim) {
    if (qd_capricorn(sim)) return qd_capricorn_returns(sim);
    std::vector<std::string> lines;
    for (int level = 0; level < sim.ops->return_stack; ++level)
        lines.push_back(format_text("%s  %04X", level ? "Older" : "Next ",
                                    static_cast<unsigned>(qd_debug_return_address(sim, level))));
    return lines;
}

std::string qd_debug_profile(sim_handle& sim) {
    const sim_record& record = sim_record_open(sim);
    if (record.profile_table.empty()) return "No recorded profile";
    std::vector<profile_entry> entries;
    // Entries that were never executed are left out, so the heading's number of addresses counts
    // executed ones.
    std::ranges::copy_if(record.profile_table, std::back_inserter(entries),
                         [](const profile_entry& entry) { return entry.count != 0; });
    // Inverting the cycles puts the largest first in an ascending sort, since ~900 is less than
    // ~100. Ties follow in order of port, bank and address, which keeps the output stable.
    std::ranges::sort(entries, {}, [](const profile_entry& e) {
        return std::tuple(~e.cycles, e.port, e.bank, e.address);
    });
    std::string text = format_text(
        "%s  |  %zu addresses  |  %lu sleep ticks\r\n"
        "Bank#PC    Instructions       Cycles  Module\r\n",
        record.profiling         ? "Recording"
        : record.profile_message ? record.profile_message
                                 : "Stopped",
        entries.size(), record.profile_sleep_cycles);
    for (const profile_entry& entry : entries) {
        text += place(sim, entry.bank, entry.address) +
                format_text("  %14lu %12lu  ", entry.count, entry.cycles);
        // Port 0 means the built-in ROM; other values also index port_names.
        text += entry.port ? format_text("Port %d  ", entry.port) +
                                 record.port_names[static_cast<size_t>(entry.port)]
                           : "Built-in";
        text += "\r\n";
    }
    return text;
}
