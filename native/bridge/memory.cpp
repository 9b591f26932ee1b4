/*
 * Reads and writes registers, flags and the alpha text of the simulated calculator, and turns its
 * RAM and modules into rows and text to show. The register, flag and alpha calls answer through
 * take or written, which turn the engine's status into the reason for the user. A null app is
 * dealt with before the simulation is reached.
 */
#include "bridge/memory.h"

#include "base/hp41_characters.h"
#include "base/text.h"
#include "core/app.h"
#include "hp41/memory.h"
#include "hp41/modules.h"
#include "inspection/nut_ram.h"

namespace {

constexpr char no_calculator[] = "No calculator.";

// QD_MEM_OK is kept away from qd_mem_status_text, because an empty string is the sign of success.
std::string text_of(qd_mem_status status) {
    return status == QD_MEM_OK ? std::string() : qd_mem_status_text(status);
}

// Overwrites the value only when the answer holds one.
template <class T, class Value>
std::string take(const qd_mem_answer<T>& answer, Value& value) {
    if (answer) value = *answer;
    return text_of(answer.status);
}

// The counter goes up only after a write that succeeded; a refused one must not count as a change.
std::string written(qdq_app& app, qd_mem_status status) {
    if (status == QD_MEM_OK) ++app.input.touched;
    return text_of(status);
}

}  // namespace

std::string qdq_mem_read_register(qdq_app* app, int address, uint64_t& value) {
    return app ? take(qd_mem_read_register(*app->machine.sim, address), value) : no_calculator;
}
std::string qdq_mem_write_register(qdq_app* app, int address, uint64_t value) {
    if (!app) return no_calculator;
    return written(*app, qd_mem_write_register(*app->machine.sim, address, value));
}
std::string qdq_mem_flag_read(qdq_app* app, int flag, bool& set) {
    return app ? take(qd_mem_flag_read(*app->machine.sim, flag), set) : no_calculator;
}
std::string qdq_mem_flag_write(qdq_app* app, int flag, bool set) {
    if (!app) return no_calculator;
    return written(*app, qd_mem_flag_write(*app->machine.sim, flag, set));
}
std::string qdq_mem_alpha_read(qdq_app* app, std::string& text) {
    if (!app) return no_calculator;
    const std::string problem = take(qd_mem_alpha_read(*app->machine.sim), text);
    text = qd_hp41_alpha_text(text);
    return problem;
}
std::string qdq_mem_alpha_write(qdq_app* app, const std::string& text) {
    if (!app) return no_calculator;
    const auto codes = qd_hp41_alpha_codes(text, *qd_mem_alpha_read(*app->machine.sim));
    // The return comes before the write, so alpha stays as it was rather than taking the part of
    // the text that could be converted.
    if (!codes) return "The calculator has no such character.";
    return written(*app, qd_mem_alpha_write(*app->machine.sim, *codes));
}

std::vector<qdq_nut_ram_row> qdq_nut_ram_map(qdq_app* app) {
    std::vector<qdq_nut_ram_row> rows;
    if (!app) return rows;
    for (const qd_nut_ram_entry& entry : qd_nut_ram_read(*app)) {
        // Starts with address -1 and no place or data, which is how rows of other kinds stay. Only
        // a register row gets an address; a row of words has its own in the text of the place.
        qdq_nut_ram_row row{entry.depth, static_cast<char>(entry.kind), -1, {}, {}, entry.text};
        if (entry.kind == nut_ram_row::reg) {
            row.address = entry.address;
            // Padded with zeros to the width for this calculator: with 3 digits, address 192
            // becomes "0C0".
            row.place =
                format_text("%0*X", qd_nut_ram_digits(*app), static_cast<unsigned>(entry.address));
            row.data = qd_nut_ram_bytes(entry.value);
        }
        if (entry.kind == nut_ram_row::words) {
            // Page 9 and address 4660 become "9:1234".
            row.place = format_text("%d:%04X", entry.page, static_cast<unsigned>(entry.address));
            row.data = qd_nut_ram_words_text(entry.words);
        }
        rows.push_back(std::move(row));
    }
    return rows;
}

bool qdq_nut_ram_set(qdq_app* app, int address, const std::string& bytes, std::string& error) {
    if (app) return qd_nut_ram_set(*app, address, bytes, error);
    error = no_calculator;
    return false;
}

std::string qdq_module_text(qdq_app* app, bool full) {
    if (!app) return {};
    return full ? qd_module_report(*app->machine.sim) : qd_module_pages(*app->machine.sim);
}
