// A calculator without microcode, to key programs into. It turns keys into steps by the catalog
// of its model, as the real one does, and shows them as that one shows them. What it holds is in a
// chip's registers, so that it can be copied and saved like any other.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "../engine/temporary_file.h"
#include "base/keyboards.h"
#include "base/words.h"
#include "core/calculator.h"
#include "display/text.h"
#include "engine/calcdef.h"
#include "engine/tables.h"
#include "listing/catalog.h"
#include "listing/profiles.h"

// Simulates keying programs into a calculator, with no firmware behind it. A key arrives in event,
// waits while run counts down the busy cycles, and goes to take_key, which matches the keys so far
// against the table for the current mode and edits the program through enter and clear; shown
// turns the result into text. Each simulated machine has its own double_memory, but the model name
// and key tables are static and shared, so learn must run first, and two models can't be in use at
// once. WithDouble registers all this in place of the processor for a test and undoes it
// afterwards.
struct double_memory {
    std::array<uint16_t, 1024> steps{};  // places in the catalog
    std::array<int, 4> counts{};         // of steps; one, or one for each slot of the HP-95C
    int slot = 0;
    // Steps count from 1, so 0 is the place before the first step, where no codes are shown.
    int at = 0;  // the step that is shown
    bool program = false, user = false;
    std::array<int, 16> keys{};  // pressed so far, of a longer sequence
    int pending = 0;
    uint64_t busy = 0;  // cycles until it looks at its keys again
    int key = 0;
    // Counts down with each key and drops just the one that brings it to zero: at 2, the first key
    // is taken and the second is lost.
    int slips = 0;       // how many keys it will miss
    // The key that brings this to zero stops the simulation and is not taken; 0 turns it off.
    int stop_after = 0;  // breaks down after so many keys
    std::array<uint64_t, 64> ram{};

    // A reference into the current slot, so callers change the count through it. Models without
    // slots stay at slot 0.
    int& count() { return counts[static_cast<size_t>(slot)]; }
    // Where the HP-95C has the lengths of its programs, in decimal digits.
    void tell_counts() {
        // A count of 123 is stored as hexadecimal 123, one digit to each four bits. The order
        // follows the slots.
        constexpr size_t places[] = {49, 50, 57, 60};
        for (size_t n = 0; n < counts.size(); ++n)
            ram[places[n]] = static_cast<uint64_t>(counts[n] / 100 << 8 | counts[n] / 10 % 10 << 4 |
                                                   counts[n] % 10);
    }
    // Each slot has 256 entries, so step 5 of slot 2 is entry 517. Without slots, numbers can run
    // up to 1023.
    uint16_t& step(int number) { return steps[static_cast<size_t>(slot * 256 + number)]; }
};

inline double_memory& memory_of(sim_handle& sim) {
    return *static_cast<double_memory*>(sim.processor);
}

// Most models show all of their memory. What is not used holds the same step everywhere, and memory
// that is shared with registers grows by seven steps.
struct unused_memory {
    std::string_view models, codes;
    // clear lays down the first number of filler steps; enter adds the second each time a program
    // reaches the end of them.
    int steps = 0, more = 0;
};
inline constexpr unused_memory unused_memories[] = {
    {"25 25c 33e 33c", "13 00", 49},
    {"55", "-00", 49},
    {"12c", "43 33 00", 8, 7},
    {"38e 38c", "25 7 00", 8, 7},
    {"10c", "22 00", 9, 7},
    {"29c", "74", 98},
    {"19c", "64", 98},
    {"67", "84", 224},
    {"97", "51", 224},
};

class KeyedDouble {
public:
    // What keys mean on this model: steps, and what the keyboard does with them.
    struct Meaning {
        enum { step, mode, clear, start, single_step, user_mode } kind = step;
        size_t place = 0;  // in the catalog, or the slot
    };

    using Meanings = std::map<std::vector<int>, Meaning>;
    // Index 0 is run mode and 1 is program mode. The same keys can mean different things in each,
    // or nothing.
    static Meanings& meanings(bool program) {
        static std::array<Meanings, 2> table;
        return table[program];
    }
    // None where the memory ends with the program.
    static const unused_memory* unused() {
        const auto* found = std::ranges::find_if(
            unused_memories, [](const auto& one) { return has_word(one.models, model()); });
        return found == std::end(unused_memories) ? nullptr : found;
    }
    // Empties the current slot only. Where filler is used, the count then goes up again to the
    // starting size, so it gives the memory in use and not the number of steps keyed in.
    static void clear(double_memory& m) {
        m.count() = m.at = 0;
        if (unused()) grow(m, unused()->steps);
    }
    static void grow(double_memory& m, int steps) {
        qd_program_step filler;
        for (const auto code : words(unused()->codes)) filler.codes.emplace_back(code);
        const auto place = qd_progmem_mnemonic_catalog_find(model(), filler);
        if (!place) throw std::runtime_error(model() + " has no such step");
        // Stops at the model's limit even when more was asked for. A 12c starts with 8 steps and
        // goes to 15, then 22, as long as the limit allows.
        while (steps-- && m.count() < profile_for(model())->max_steps)
            m.step(++m.count()) = static_cast<uint16_t>(*place);
    }
    // Where branches are to numbers, a step takes the place of the one that was there. Elsewhere it
    // pushes the others down, and the last one falls out of a full memory.
    static void enter(double_memory& m, size_t place) {
        const bool replaces = qd_program_step_targets(model());
        const int most = profile_for(model())->max_steps;
        // Standing on the last step, there is nothing left to replace, so memory must grow first.
        // When it is full the key sequence has no effect, and the position stays.
        if (replaces && m.at == m.count()) {
            if (m.count() == most) return;
            grow(m, unused()->more);
        }
        if (!replaces) {
            // Without filler the program itself gets longer. With it the count stays, and the
            // shift below overwrites the last step.
            if (!unused()) ++m.count();
            // Runs from the end down so that no step is overwritten before it has been copied. At
            // step 2 of 5, step 4 moves to 5 and 3 to 4, which frees 3 for the new step.
            for (int i = m.count(); i > m.at + 1; --i) m.step(i) = m.step(i - 1);
        }
        // Moves on to the step just written, so the next one follows it. In USER mode the
        // neighbouring catalog entry is stored where there is one.
        m.step(++m.at) =
            static_cast<uint16_t>(place + static_cast<size_t>(m.user && has_user(place)));
    }
    static std::string& model() {
        static std::string name;
        return name;
    }

    // Rebuilds both tables from nothing, so that keys of the model before don't linger. The name
    // is set first because keys_of_text looks up the keyboard by it.
    static void learn(const std::string& name) {
        model() = name;
        const auto& profile = *profile_for(name);
        const auto& catalog = qd_progmem_mnemonic_catalog(name);
        auto &run = meanings(false), &program = meanings(true);
        run.clear();
        program.clear();
        // USER entries are left out because they have the same keys as the entry before them;
        // enter picks them by place. The assignments further down win over a step that has the
        // same keys.
        for (size_t i = 0; i < catalog.size(); ++i)
            if (!catalog[i].user) program[*step_keys(name, catalog[i])] = {Meaning::step, i};
        program[keys_of_text(profile.sst_keys)] = {Meaning::single_step};
        for (int slot = 0; profile.slots && slot < 4; ++slot) {
            auto start = keys_of_text(profile.start_keys);
            // Slots 0 to 3 are chosen by keys 31 to 34, both to go to a program and, after 62, to
            // clear it.
            start.push_back(31 + slot);
            program[start] = {Meaning::start, static_cast<size_t>(slot)};
            program[{62, 31 + slot}] = {Meaning::clear, static_cast<size_t>(slot)};
        }
        if (!profile.clear_keys.empty())
            program[keys_of_text(profile.clear_keys)] = {Meaning::clear};
        if (!profile.slots)
            (profile.start_in_run ? run
                                  : program)[keys_of_text(profile.start_keys)] = {Meaning::start};
        // Both tables get the mode keys, since the same sequence has to lead back again.
        for (auto* table : {&run, &program}) {
            if (!profile.mode_keys.empty())
                (*table)[keys_of_text(profile.mode_keys)] = {Meaning::mode};
            if (name.starts_with("15c") || name == "11c") (*table)[{42, 45}] = {Meaning::user_mode};
        }
    }

    static std::vector<int> keys_of_text(std::string_view text) {
        std::vector<int> codes;
        for (const auto word : words(text)) {
            // A word of one character is looked up as the name of a key, a longer one as its code.
            // Words that match no key add nothing.
            const bool named = word.size() == 1;
            for (const auto& key : keys_of(*keyboard_of(model())))
                if (named ? key.name == word : std::to_string(key.code) == word)
                    codes.push_back(key.code);
        }
        return codes;
    }

    static void take_key(sim_handle& sim, int key) {
        auto& m = memory_of(sim);
        // Comes before everything else, so the key that stops the machine leaves the sequence and
        // the program untouched.
        if (m.stop_after && --m.stop_after == 0) {
            sim_stop(sim);
            return;
        }
        if (m.slips && --m.slips == 0) return;
        m.keys[static_cast<size_t>(m.pending++)] = key;
        const std::vector<int> pressed(m.keys.begin(), m.keys.begin() + m.pending);
        const auto& known = meanings(m.program);
        const auto found = known.find(pressed);
        // The map sorts a sequence directly before those that begin with it, so looking at the
        // next larger entry is enough to tell whether more keys could complete one.
        const auto longer = known.upper_bound(pressed);
        const bool more = longer != known.end() && longer->first.size() > pressed.size() &&
                          std::equal(pressed.begin(), pressed.end(), longer->first.begin());
        // A complete sequence is carried out at once, even if a longer one begins the same way.
        // One that leads nowhere is dropped whole, its last key included, and so is one that fills
        // all 16 places of keys.
        if (found == known.end()) {
            if (!more || m.pending == 16) m.pending = 0;
            return;
        }
        m.pending = 0;
        const auto& profile = *profile_for(model());
        switch (found->second.kind) {
            case Meaning::step:
                enter(m, found->second.place);
                break;
            case Meaning::mode:
                m.program = !m.program;
                break;
            case Meaning::clear:
                m.slot = profile.slots ? static_cast<int>(found->second.place) : 0;
                clear(m);
                break;
            case Meaning::start:
                m.slot = static_cast<int>(found->second.place);
                m.at = 0;
                break;
            case Meaning::single_step:
                // From the last step it goes round to 0, the top of the program.
                m.at = m.at < m.count() ? m.at + 1 : 0;
                break;
            case Meaning::user_mode:
                m.user = !m.user;
                break;
        }
        // Done after every completed sequence, so the lengths in ram keep up with entering and
        // clearing.
        if (profile.slots) m.tell_counts();
    }

    // In USER mode the same keys are the next entry, "44 11 u".
    static bool has_user(size_t place) {
        // The catalog must keep a USER entry directly after its plain one for this to work.
        const auto& catalog = qd_progmem_mnemonic_catalog(model());
        return place + 1 < catalog.size() && catalog[place + 1].user;
    }

    static std::string shown(const sim_handle& sim) {
        auto& m = *static_cast<double_memory*>(sim.processor);
        const auto& profile = *profile_for(model());
        if (m.busy) return "";
        if (!m.program) return "   0.00    ";
        std::string codes;
        bool user = false;
        if (m.at > 0) {
            const auto& step = qd_progmem_mnemonic_catalog(model())[m.step(m.at)];
            user = step.user;
            for (const auto& code : step.codes)
                codes += (codes.empty() ? "" : profile.dash ? "," : " ") + code;
        }
        // Step 7 with codes 44 and 11 reads "007-44,11" with a dash and three digits, and "07 44
        // 11" without a dash.
        const bool three = profile.dash && model() != "10c" && model() != "12c";
        char number[16];
        std::snprintf(number, sizeof number, three ? "%03d" : "%02d", m.at);
        if (profile.slots) {
            // The slot's letter leads, so step 7 of slot 1 begins "b-007".
            std::snprintf(number, sizeof number, "%c-%03d", "AbCd"[m.slot], m.at);
            return number + std::string(" ") + codes;
        }
        if (profile.fixed_memory) return "    " + std::string(number) + "." + codes;
        return number + std::string(profile.dash ? (user ? "u" : "-") : " ") + codes;
    }

    // Nothing happens but after a key.
    static void run(sim_handle& sim, uint64_t cycles) {
        auto& m = memory_of(sim);
        const auto& profile = *profile_for(model());
        // A mode switch is read on every run, before a key is taken, so its position decides which
        // table that key is looked up in.
        if (profile.mode_switch >= 0)
            m.program = sim.switch_position[static_cast<size_t>(profile.mode_switch)] ==
                        profile.prgm_position;
        sim.cycle_count += cycles;
        if (!m.busy) return;
        // Limited to what is left, since an unsigned count would wrap round if 600 cycles were
        // taken from 500.
        m.busy -= std::min(m.busy, cycles);
        if (m.busy) return;
        take_key(sim, std::exchange(m.key, 0));
        sim.display_segments[2] = uint64_t{m.user} << 17;
        sim_send_display_update_to_gui(sim);
    }
    static bool cycle(sim_handle& sim) {
        run(sim, 1);
        return true;
    }

    static void event(sim_handle& sim, chip&, chip_event_code code, uint32_t key, uint32_t down) {
        auto& m = memory_of(sim);
        // Releases are ignored, and so are keys pressed while another is still being worked on:
        // there is no queue. A test has to let the busy cycles pass between keys.
        if (code != event_key || !down || m.busy) return;
        // Undoes the 100 that open adds to each key code for the hardware code.
        m.key = static_cast<int>(key) - 100;
        m.busy = 500;  // it works, and is dark meanwhile
    }
};

// Register names are tied to fields by member pointer, so a renamed or retyped field has to be
// changed here too.
inline constexpr reg_detail double_regs[] = {
    reg<&double_memory::steps>("steps", 16, 10),
    reg<&double_memory::counts>("counts", 16, 10),
    reg<&double_memory::slot>("slot", 2, 10),
    reg<&double_memory::at>("at", 16, 10),
    reg<&double_memory::program>("program", 1, 2),
    reg<&double_memory::user>("user", 1, 2),
    reg<&double_memory::keys>("keys", 32, 10),
    reg<&double_memory::pending>("pending", 8, 10),
    reg<&double_memory::busy>("busy", 64, 10),
    reg<&double_memory::key>("key", 32, 10),
    reg<&double_memory::slips>("slips", 16, 10),
    reg<&double_memory::stop_after>("stop_after", 16, 10),
};
inline const chip_detail double_detail{"Double", chip_type::woodstock_act, double_regs,
                                       KeyedDouble::event};

inline const processor_ops double_processor{
    .new_processor =
        [](sim_handle& sim) {
            chip& cpu = install_chip<double_memory>(sim, nullptr, double_detail);
            // The chip keeps ownership of the memory; this is a plain pointer to it and lasts only
            // as long as the chip.
            sim.processor = cpu.data.get();
            // As wide as the text that shown gives in run mode.
            sim.display_digits = 11;
        },
    .execute_cycle = KeyedDouble::cycle,
    .execute_instruction = KeyedDouble::cycle,
    .get_max_rom_bank = [](sim_handle&) { return 1; },
    .get_max_rom_addr = [](sim_handle&) { return 256; },
    .get_max_ram_addr = [](sim_handle&) { return 64; },
    .ram_installed = [](sim_handle&, int address) { return address < 64; },
    .read_ram = [](sim_handle& sim, int address) -> std::optional<uint64_t> {
        if (address < 0 || address > 63) return std::nullopt;
        return memory_of(sim).ram[static_cast<size_t>(address)];
    },
    .write_ram =
        [](sim_handle& sim, int address, uint64_t value) {
            if (address < 0 || address > 63) return false;
            memory_of(sim).ram[static_cast<size_t>(address)] = value;
            return true;
        },
    .run_cycles = KeyedDouble::run,
};

// Opens doubles while the test lasts.
struct WithDouble : testing::Test {
    // Initialised before the constructor's body runs, so it is fetched before the double is
    // registered.
    const processor_ops* before = sim_processor_dispatch(arch_woodstock);
    WithDouble() {
        sim_register_processor(arch_woodstock, double_processor);
        qd_register_display_reader(arch_woodstock, KeyedDouble::shown);
    }
    ~WithDouble() override {
        // The machine has to go while the double is still registered for it, so this comes before
        // the processor is put back.
        app.reset();
        sim_register_processor(arch_woodstock, *before);
        qd_register_display_reader(arch_woodstock, nullptr);
    }
    void open(const std::string& model) {
        // Must come before clear, which takes its filler and limit from the model that was learnt.
        KeyedDouble::learn(model);
        app = std::make_unique<qdq_app>();
        std::string keys;
        for (const auto& key : keys_of(*keyboard_of(model)))
            keys += "<key user_keycode='" + std::to_string(key.code) + "' hw_keycode='" +
                    std::to_string(key.code + 100) + "'/>";
        definition = std::make_unique<temporary_file>(
            "<?xml version='1.0'?><calcdef version='1.0' arch='woodstock' platform='woodstock' "
            "model='" +
            model +
            "'><chip id='rom_0_anode_driver' type='woodstock_rom_anode_driver'><inst_clock "
            "freq='196000'/><chargen type='segment' count='8'><char "
            "id='0'>abcdef..</char></chargen></chip><keyboard>" +
            keys + "</keyboard></calcdef>");
        std::string error;
        // A failure here only leaves open; the test that called it goes on unless it checks for
        // that.
        ASSERT_TRUE(machine_open(app->machine, definition->path, error)) << error;
        app->skin.keys = *qd_keymap_find(model);
        // The memory exists only once the machine is open. This gives it the model's starting
        // filler, which a zeroed memory lacks.
        KeyedDouble::clear(memory());
    }
    double_memory& memory() { return memory_of(*app->machine.sim); }
    std::unique_ptr<temporary_file> definition;
    std::unique_ptr<qdq_app> app;
};
