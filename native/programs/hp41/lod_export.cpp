/*
 * Writes the current HP-41 as V41 text, with its modules as files beside it. The entry function
 * first brings the processor to the end of an instruction, so that the registers agree with each
 * other, then lets one object append the sections to a single string in a fixed order. Module
 * files are published before the text is written and are kept only once it is on disk. What
 * another emulator has no directive for, such as the ROM page of a HEPAX, goes into a comment.
 */
#include "base/atomic_file.h"
#include "base/files.h"
#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "engine/memory.h"
#include "engine/nut/hepax.h"
#include "engine/tables.h"
#include "hp41/breakpoint_lines.h"
#include "programs/hp41/files.h"
#include "programs/hp41/lod.h"
#include "programs/hp41/lod_modules.h"

namespace {

class Export {
public:
    Export(const qdq_app& of, PublishedFiles& beside, std::string& reason)
        : model(qd_active_model(of)), sim(*of.machine.sim), files(beside), error(reason) {}

    std::optional<std::string> run() {
        text = lod_beginning;
        text += "$MODULE NUT-" + upper_case(model.substr(2)) + "\n";
        if (!modules()) return std::nullopt;
        registers();
        processor();
        memory();
        loop();
        const auto breakpoints = qd_breakpoint_lod_export(sim);
        // The import reads no more than this, so a longer file could not be read back.
        if (!breakpoints || text.size() + breakpoints->size() >= longest_lod) {
            error = "There are too many breakpoints for a configuration.";
            return std::nullopt;
        }
        return text + *breakpoints;
    }

private:
    // A missing chip or register counts as 0, so the sections can ask without a check first.
    uint64_t value(chip_type of, const char* name, int element = 0) const {
        const chip* chip = sim_find_chip_of_type(sim, of);
        return chip ? sim_register(*chip, name, element).value_or(0) : 0;
    }
    uint64_t cpu(const char* name, int element = 0) const {
        return value(chip_type::nut_cpu, name, element);
    }

    // A space would end the name when the line is split: "MY GAMES.MOD" is written as
    // "MY%20GAMES.MOD".
    void add_module(std::string name) {
        for (size_t at; (at = name.find(' ')) != name.npos;) name.replace(at, 1, "%20");
        text += "$MODULE " + name + "\n";
    }

    // Extended memory that no module accounts for goes into a module file of its own. A 41cx
    // starts at 1 for what is built in: with 3 present and one module that brings 1, counted is 2
    // and the published file holds 1.
    bool modules() {
        int counted = model == "41cx";
        for (const auto& module : sim.modules) {
            const auto name = publish_module(sim, *module, files, error);
            if (!name) return false;
            add_module(*name);
            counted += module->header.xmem_modules;
        }
        const auto present = qd_hp41_xmem_count(sim);
        if (!present || *present < counted) {
            error = "Extended memory that leaves out a module before it has no place in the file.";
            return false;
        }
        if (*present == counted) return true;
        const auto name = publish_extended_memory(*present - counted, files);
        if (!name) {
            error = "The modules cannot be written beside the configuration.";
            return false;
        }
        add_module(*name);
        return true;
    }

    void registers() {
        for (const lod_register& reg : lod_registers) {
            const chip* chip = sim_find_chip_of_type(sim, reg.of);
            const auto now = chip ? sim_register(*chip, reg.name, reg.element) : std::nullopt;
            // No chip, no line: the import then leaves that register as the reset made it.
            if (!now) continue;
            text += format_text("%s %0*lX", reg.directive, reg.digits, *now);
            if (std::string_view(reg.name) == "pc" &&
                sim_find_chip_of_type(sim, chip_type::nut_hepax))
                text += format_text(" ; %s %lX", lod_hepax_note,
                                    value(chip_type::nut_hepax, "rom_page"));
            text += '\n';
        }
    }

    // The status register is split into its low 8 and its upper bits. Sleep is 0 when awake, 1
    // with the display on and 2 with it off; the hexadecimal mode is the inverse of decimal.
    void processor() {
        constexpr uint64_t peripheral_flags = 0x3000;
        const uint64_t status = cpu("s"), flags = cpu("ext_flag");
        const int light_sleep = nut(sim).display_on;
        text += format_text(
            ":ST_REG %02lX\n:XST_REG %02lX\n:FI_REG %04lX %04lX %04lX\n:BATTERY 0\n:sleep_mode "
            "%d\n:hex_mode %d\n:perph_in_control 0\n:active_bank ",
            status & 0xFF, status >> 8, flags, flags & peripheral_flags,
            value(chip_type::nut_blinky, "flags"), cpu("awake") ? 0 : 2 - light_sleep,
            !cpu("decimal"));
        // Page 15 comes first, and banks count from 1 in the file but from 0 in the register.
        for (int page = 15; page >= 0; --page)
            text += static_cast<char>('1' + cpu("active_bank", page));
        text += '\n';
    }

    void memory() {
        for (int address = 0; address < 1024; ++address) {
            const auto now = sim_read_ram(sim, address);
            if (!now) continue;
            text += format_text(":RAM %03X", static_cast<unsigned>(address));
            // A register is 56 bits, written as seven bytes from the highest down, so the first
            // shift is 48.
            for (int byte = 6; byte >= 0; --byte)
                text += format_text(" %02X", static_cast<unsigned>(*now >> 8 * byte & 0xFF));
            text += '\n';
        }
    }

    void loop() {
        constexpr int registers_of_loop = 9;
        if (!sim_find_chip_of_type(sim, chip_type::nut_grapenuts)) return;
        text += ":HPIL_REG";
        for (int n = 0; n < registers_of_loop; ++n)
            text += format_text(" %02lX", value(chip_type::nut_grapenuts, "register", n));
        text += '\n';
    }

    std::string model, text;
    sim_handle& sim;
    PublishedFiles& files;
    std::string& error;
};

// The file has no place for half an instruction.
bool finish_instruction(sim_handle& sim) {
    constexpr int longest = 4096;  // cycles
    const chip& processor = *sim.chips.front();
    const auto between = [&] { return sim_register(processor, "inst_state") == 0u; };
    const bool ran = sim.running;
    sim_stop(sim);
    for (int n = 0; n < longest && !between() && sim_register(processor, "awake") == 1u; ++n)
        sim_single_cycle(sim);
    if (ran) sim_start(sim);
    return between();
}

}  // namespace

bool qd_hp41_export_lod(qdq_app& app, const std::string& path, std::string& error) {
    sim_handle& sim = *app.machine.sim;
    const auto refuse = [&](const char* reason) {
        error = reason;
        return false;
    };
    if (sim.platform != platform_coconut) return refuse("This is not an HP-41.");
    // Comes before the look at key_down, which refuses the export while it is set.
    qd_release(app);
    if (sim_register(*sim.chips.front(), "key_down") == 1u || !finish_instruction(sim))
        return refuse("The calculator is at work. Wait until it is done.");
    if (!hepax_exportable_home(sim))
        return refuse("Another module is in the place where the HEPAX belongs.");
    PublishedFiles files(folder_of(path));
    const auto text = Export(app, files, error).run();
    if (!text) return false;
    if (!qd_write_file_atomic(path, *text)) return refuse("The file cannot be written.");
    // Every return before this one leaves the module files unkept, so a failed export takes them
    // away again.
    files.keep();
    return true;
}
