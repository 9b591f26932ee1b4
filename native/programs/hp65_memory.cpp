/*
 * Reads, writes and lists the program memory of a simulated HP-65, which lies in the registers of
 * one chip. read_program_codes yields exactly 100 codes or nothing, with the marks among them
 * taken out. Import and load turn their input into codes for replace_program, which saves the
 * registers, writes, reads back, and restores them if the result differs. Both refuse while the
 * switch stands at program.
 */
#include "programs/hp65_memory.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/input.h"
#include "listing/hp65.h"

namespace {
// The marks share the memory with the codes. The start mark must be the first element, while the
// pointer mark and a possible second mark are accepted anywhere behind it.
constexpr int start_mark = 63, pointer_mark = 61, second_mark = 57;
constexpr uint64_t program_loaded = 0x20;
constexpr int run_switch = 1, program_position = 1;
constexpr std::array one_code_each{39, 40};  // they repeat the keycodes of 12 and 3

// The chip is known by having the program register. The handle goes on owning it, so the pointer
// must not outlive the handle.
chip* program_chip(sim_handle& sim) {
    for (const auto& one : sim.chips)
        if (sim_find_register(*one, "hp65_program") >= 0) return one.get();
    return nullptr;
}

bool write(chip& to, const char* name, uint64_t value, int element = 0) {
    return sim_write_register(to, sim_find_register(to, name), element, value);
}

// What a program is written to.
struct Saved {
    std::vector<std::pair<const char*, std::vector<uint64_t>>> registers;

    explicit Saved(const chip& from) {
        for (const char* name : {"hp65_program", "hp65_length", "hp65_end", "hp65_busy",
                                 "hp65_buffer", "hp65_flags"}) {
            std::vector<uint64_t> values;
            // Elements are read until there are no more, so the length of a register need not be
            // known here.
            while (const auto value = sim_register(from, name, static_cast<int>(values.size())))
                values.push_back(*value);
            registers.emplace_back(name, std::move(values));
        }
    }
    void restore(chip& to) const {
        for (const auto& [name, values] : registers)
            for (size_t i = 0; i < values.size(); ++i)
                write(to, name, values[i], static_cast<int>(i));
    }
};

bool replace_program(qdq_app& app, const std::vector<int>& codes) {
    qd_release(app);
    chip* memory = program_chip(*app.machine.sim);
    if (!memory) return false;
    const Saved before(*memory);
    // Short programs are compared with zeros added up to 100 codes, as apply_program writes them.
    // Reading back also rejects codes without a known key, so such a program ends in a restore.
    const auto same = [&] {
        auto expected = codes;
        expected.resize(hp65_steps, 0);
        return read_program_codes(*app.machine.sim) == expected;
    };
    if (apply_program(*app.machine.sim, codes) && same()) {
        // Reached only when the memory holds the new program; a failed try leaves these two alone.
        ++app.input.touched;
        app.clock.still_seconds = 0;
        return true;
    }
    before.restore(*memory);
    return false;
}

bool ready_for_program(const qdq_app& app) {
    sim_handle& sim = *app.machine.sim;
    const chip* memory = program_chip(sim);
    // A busy register that gives no value counts as idle.
    return memory && sim_get_switch(sim, run_switch) != program_position &&
           sim_register(*memory, "hp65_busy").value_or(0) == 0;
}
}  // namespace

std::optional<std::vector<int>> read_program_codes(sim_handle& sim) {
    const chip* memory = program_chip(sim);
    if (!memory) return std::nullopt;
    const auto length = static_cast<int>(sim_register(*memory, "hp65_length").value_or(0));
    // The start mark, the pointer mark and 100 codes make 102; a second mark makes 103.
    if ((length != 102 && length != 103) || sim_register(*memory, "hp65_program") != start_mark)
        return std::nullopt;
    std::vector<int> codes;
    int pointers = 0, seconds = 0;
    for (int i = 1; i < length; ++i) {
        const int code = static_cast<int>(sim_register(*memory, "hp65_program", i).value_or(64));
        if (code == pointer_mark) {
            ++pointers;
        } else if (code == second_mark) {
            ++seconds;
        } else {
            const bool known = !qd_hp65_card_keycode(code).empty() ||
                               std::ranges::find(one_code_each, code) != one_code_each.end();
            if (!known) return std::nullopt;
            codes.push_back(code);
        }
    }
    // A length of 103 asks for exactly one second mark, and 102 for none.
    if (pointers != 1 || seconds != length - 102 || codes.size() != hp65_steps) return std::nullopt;
    return codes;
}

bool apply_program(sim_handle& sim, const std::vector<int>& codes) {
    chip* memory = program_chip(sim);
    if (!memory || codes.size() > hp65_steps) return false;
    // Once a write fails, done holds back the later ones and the memory stays half written.
    // replace_program undoes that; another caller has to do so itself.
    bool done = write(*memory, "hp65_program", start_mark, 0) &&
                write(*memory, "hp65_program", pointer_mark, 1);
    // Codes go to elements 2 to 101, behind the start mark and the pointer, and zeros fill the
    // rest so that nothing of the old program remains.
    for (size_t i = 0; i < hp65_steps; ++i)
        done = done && write(*memory, "hp65_program",
                             i < codes.size() ? static_cast<uint64_t>(codes[i]) : 0,
                             static_cast<int>(i) + 2);
    // The bit is added to the flags as they are, so the others keep their state.
    const uint64_t flags = sim_register(*memory, "hp65_flags").value_or(0);
    return done && write(*memory, "hp65_length", 102) &&
           write(*memory, "hp65_end", codes.size() == hp65_steps) &&
           write(*memory, "hp65_busy", 0) && write(*memory, "hp65_buffer", start_mark) &&
           write(*memory, "hp65_flags", flags | program_loaded);
}

std::optional<std::string> qd_hp65_card_text(const qdq_app& app) {
    auto codes = read_program_codes(*app.machine.sim);
    if (!codes) return std::nullopt;
    while (!codes->empty() && codes->back() == 0) codes->pop_back();
    // Trailing zeros are gone by now: 3 steps and 97 zeros give PROG 3, while zeros between steps
    // stay.
    std::string text = format_text("PROG %zu\n", codes->size());
    for (const int code : *codes) {
        const std::string keycode = qd_hp65_card_keycode(code);
        if (keycode.empty()) return std::nullopt;
        text += keycode + "\n";
    }
    return text;
}

// Unlike the card text this shows all 100 steps, trailing zeros included, and it also has a
// keycode to show for 39 and 40.
std::optional<std::string> qd_hp65_program_view(const qdq_app& app) {
    const auto codes = read_program_codes(*app.machine.sim);
    if (!codes) return std::nullopt;
    std::string text;
    for (size_t i = 0; i < codes->size(); ++i) {
        const int code = (*codes)[i];
        text += format_text("%03zu  %s\n", i + 1,
                            qd_hp65_card_keycode(code == 39   ? 12
                                                 : code == 40 ? 3
                                                              : code)
                                .c_str());
    }
    return text;
}

bool qd_hp65_import_text(qdq_app& app, std::string_view text, std::string& message) {
    const auto codes = qd_hp65_listing_codes(text);
    // Both tests come before the first write, so an import refused here leaves the old program in
    // place.
    if (!codes || !ready_for_program(app)) {
        message =
            "Use a valid HP-65 PROG listing with the calculator in RUN and the card reader idle.";
        return false;
    }
    if (replace_program(app, *codes)) return true;
    message = "Could not update HP-65 program memory.";
    return false;
}

int qd_hp65_load_program(qdq_app& app, const qd_program& program, translation_report& report) {
    report = {};
    // The code goes into the report and back to the caller: 6 for the switch, 5 for other
    // refusals, while success returns 0.
    const auto refuse = [&](int code, std::string message, int step = -1) {
        report.code = code;
        report.message = std::move(message);
        report.step = step;
        return code;
    };
    if (!qd_is_hp65(app) || program.model != "65" || program.steps.empty() ||
        program.steps.size() > hp65_steps)
        return refuse(5, "The listing does not fit the HP-65's 100 program steps.");
    if (sim_get_switch(*app.machine.sim, run_switch) == program_position)
        return refuse(6, "Switch the HP-65 to RUN to replace its program.");
    std::vector<int> codes;
    for (const auto& step : program.steps) {
        // report.step counts from 0, the step in the messages from 1.
        const int place = static_cast<int>(codes.size());
        const auto code = step.user ? std::nullopt : keycode_to_code(join(step.codes));
        if (!code)
            return refuse(5, format_text("Invalid HP-65 stored code at step %d.", place + 1),
                          place);
        codes.push_back(*code);
        report.readback_text +=
            format_text("%03d  %s\n", place + 1, qd_hp65_card_keycode(*code).c_str());
    }
    if (!replace_program(app, codes)) {
        report.readback_text.clear();
        return refuse(5, "The HP-65 program could not be loaded.");
    }
    // Both numbers are the same, because replace_program succeeds only when all the codes read
    // back as they were written.
    report.entered = report.verified = static_cast<int>(codes.size());
    report.message = format_text("Loaded and verified %d steps.", report.verified);
    return 0;
}
