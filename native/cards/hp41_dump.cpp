/*
 * Brings a card file into the calculator by one of two paths. A file that reads as a magnetic card
 * goes through the card reader as a data track; the bytes of any other are probed for kind and
 * room, then appended to program memory. The message is set ahead of the early checks, so a plain
 * return of false already carries its reason.
 */
#include "cards/hp41_dump.h"

#include "base/text.h"
#include "cards/card_file.h"
#include "cards/hp41_reader.h"
#include "core/app.h"
#include "core/peripherals.h"
#include "programs/hp41/files.h"
#include "programs/hp41/memory.h"

bool qd_card41_read(qdq_app& app, const std::string& path, std::string& message) {
    message = "This is not an HP-41.";
    if (!(qd_capabilities(app) & capability::hp41)) return false;
    if (qd_magcard_read(path)) return qd_hp41_data_track(app, path, false, message);

    std::string warning;
    const hp41_bytes code = read_program_file(path, warning).value_or(hp41_bytes());
    const auto probe = qd_hp41_probe_bytes(app, code);
    message = "This file holds no HP-41 program. Only program cards can be read.";
    if (probe.kind == qd_hp41_probe::unusable) return false;
    // This comes before the change to memory, so a program that is too long is refused with the
    // number of registers it lacks.
    if (probe.registers_needed > 0) {
        message = format_text("Not enough program memory: %d more register(s) needed.",
                              probe.registers_needed);
        return false;
    }
    qd_release(app);
    const auto append = [&](hp41_ram_image& ram, std::string& why) {
        return append_programs(ram, code, why);
    };
    std::string reason;
    if (!change_hp41_memory(app, append, reason)) {
        message = "The program could not be added to memory. " + reason;
        return false;
    }
    message = probe.kind == qd_hp41_probe::native
                  ? "Program card read into program memory."
                  : "Read a program written by another calculator or tool; its jump offsets were "
                    "normalized.";
    message += note_on_cut_off(code);
    if (!warning.empty()) message += " Warning: " + warning;
    return true;
}
