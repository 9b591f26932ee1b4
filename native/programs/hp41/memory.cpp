/*
 * Reads and changes the programs of a running HP-41. Queries take a fresh image through
 * hp41_memory, which gives none when the layout is not valid, and work on that copy. Changes go
 * through change_hp41_memory: it waits for the calculator to come to rest, reads the registers
 * again, lets the caller alter a copy and commits the difference.
 */
#include "programs/hp41/memory.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "listing/hp41/disassembler.h"

namespace {

constexpr uint64_t program_runs = 1 << 13;

// True when nothing is under way that knows where programs lie. A function that works on memory,
// such as SIZE, gets the time to end.
bool stands_still(qdq_app& app, std::string& message) {
    constexpr uint64_t look = 100, longest_function = 200000;  // cycles: half a minute
    sim_handle& sim = *app.machine.sim;
    const chip& processor = *sim.chips.front();
    const auto refuse = [&](const char* reason) {
        message = reason;
        return false;
    };
    const bool held = !app.machine.keys_down.empty();
    // With a key held down the input is not finished and nothing is run, as the answer will be a
    // refusal anyway.
    if (sim.running && !held) qd_finish_input(app);
    const auto runs_program = [&] {
        // A status register that cannot be read counts as a running program, so doubt leads to a
        // refusal.
        return (sim_register(processor, "s").value_or(program_runs) & program_runs) != 0;
    };
    const auto is_awake = [&] { return sim_register(processor, "awake") == 1u; };
    // Runs in steps of 100 cycles, at most 2000 of them, and stops as soon as the processor sleeps
    // or a user program starts.
    for (uint64_t waited = 0;
         sim.running && !held && is_awake() && !runs_program() && waited < longest_function;
         waited += look)
        qd_run(app, look);
    if (held || runs_program())
        return refuse("Stop the HP-41 user program and release the keyboard before editing.");
    // Asleep, the processor has nothing under way, even if the simulation is paused. Awake, it has
    // either used up the waiting time or been paused in the middle of its work.
    if (!is_awake()) return true;
    return refuse(sim.running ? "The calculator is at work. Wait until it is done."
                              : "Resume the calculator before changing its programs.");
}

std::string text_of(const std::string& name) {
    return label_text(hp41_bytes(name.begin(), name.end()));
}

}  // namespace

std::optional<hp41_ram_image> hp41_memory(const qdq_app& app) {
    auto ram = read_ram(*app.machine.sim);
    if (ram && !valid_layout(*ram)) ram.reset();
    return ram;
}

bool change_hp41_memory(qdq_app& app, const hp41_change& change, std::string& message) {
    message.clear();
    if (!hp41_memory(app)) {
        message = "Cannot read the HP-41 program memory.";
        return false;
    }
    if (!stands_still(app, message)) return false;
    // Read anew, because waiting may have let a function move programs or change the size. The
    // commit compares against this image.
    const auto before = hp41_memory(app);
    if (!before) {
        message = "Cannot read the HP-41 program memory.";
        return false;
    }
    auto now = std::make_unique<hp41_ram_image>(*before);
    // A refused change has touched only the copy; the message is then the one that the change has
    // set.
    if (!change(*now, message)) return false;
    if (!commit_program(*app.machine.sim, *before, *now)) {
        message = "HP-41 RAM write failed; the prior image was restored.";
        return false;
    }
    ++app.input.touched;
    return true;
}

std::vector<program_entry> qd_hp41_programs(const qdq_app& app) {
    const auto ram = hp41_memory(app);
    return ram ? qd_hp41_programs(*ram) : std::vector<program_entry>{};
}

std::vector<program_entry> qd_hp41_programs(const hp41_ram_image& ram) {
    std::vector<program_entry> entries;
    const hp41_chain chain(ram);
    // Unnamed programs are numbered from 1 for the reader, while program() counts from 0.
    for (size_t index = 0; index < chain.programs.size(); ++index) {
        const hp41_bytes code = chain.program(index);
        const std::string name = hp41_program_name(code);
        entries.push_back(
            {name.empty() ? format_text("(unnamed) #%zu", index + 1) : text_of(name), code.size()});
    }
    return entries;
}

hp41_bytes qd_hp41_program_bytes(const qdq_app& app, size_t index) {
    const auto ram = hp41_memory(app);
    return ram ? hp41_chain(*ram).program(index) : hp41_bytes{};
}

hp41_bytes qd_hp41_all_program_bytes(const qdq_app& app) {
    hp41_bytes all;
    const auto ram = hp41_memory(app);
    if (!ram) return all;
    const hp41_chain chain(*ram);
    for (size_t index = 0; index < chain.programs.size(); ++index) {
        const hp41_bytes code = chain.program(index);
        all.insert(all.end(), code.begin(), code.end());
    }
    return all;
}

std::vector<std::string> qd_hp41_duplicate_labels(const qdq_app& app, hp41_code code) {
    std::vector<std::string> names;
    const auto there = hp41_labels(qd_hp41_all_program_bytes(app));
    for (const auto& label : hp41_labels(code)) {
        // Names are compared as raw bytes, but listed as text, so two labels that read alike
        // appear once.
        const bool taken =
            std::ranges::any_of(there, [&](const auto& other) { return other.name == label.name; });
        const std::string name = text_of(label.name);
        if (taken && !name.empty() && std::ranges::find(names, name) == names.end())
            names.push_back(name);
    }
    return names;
}

std::string qd_hp41_free_label(const qdq_app& app, const std::string& prefix, unsigned counter) {
    const auto there = hp41_labels(qd_hp41_all_program_bytes(app));
    // Ends for certain: program memory has at most 320 registers, or 2240 bytes, far too few for
    // labels with all 65536 names.
    for (;; ++counter) {
        std::string name = prefix;
        // Four bits make one letter from A to P, the highest first: 0 gives "AAAA", 0x12 gives
        // "AABC". Bits above the sixteenth are dropped, so the names start over after "PPPP".
        for (int digit = 3; digit >= 0; --digit)
            name += static_cast<char>('A' + (counter >> 4 * digit & 0xF));
        if (std::ranges::none_of(there, [&](const auto& label) { return label.name == name; }))
            return name;
    }
}

std::optional<qd_hp41_room> qd_hp41_room_for(const qdq_app& app, size_t bytes) {
    constexpr int main_memory_end = 0x200;
    const auto ram = hp41_memory(app);
    if (!ram) return std::nullopt;
    // Finds the end of the registers that are really there, which lies lower when memory is not
    // fully fitted. With the top at 0x200 and the curtain at 0x19C, the size is 100 data
    // registers.
    int top = ram->end();
    while (top < main_memory_end && ram->has(top)) ++top;
    // With the .END. at 0x190 and the first free register at 0xC4, 204 registers are free, or 1428
    // bytes.
    const int free = free_address(*ram);
    return qd_hp41_room{hp41_register_bytes * (ram->end() - free),
                        hp41_register_bytes * (top - 1 - free), top - ram->curtain(),
                        hp41_registers_needed(*ram, bytes)};
}

qd_hp41_probe qd_hp41_probe_bytes(const qdq_app& app, hp41_code code) {
    qd_hp41_probe probe = classify(code);
    // Only the usable length needs room, not what trails behind the last END. Without an HP-41 the
    // classification still stands.
    if (const auto ram = hp41_memory(app); ram && probe.kind != qd_hp41_probe::unusable)
        probe.registers_needed = hp41_registers_needed(*ram, probe.usable_length);
    return probe;
}
