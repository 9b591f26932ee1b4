/*
 * Makes an HP-41 program from a listing of another model and checks that it fits the open
 * calculator. Listings of the 67 and 97 go first to the function plugged into the socket, if there
 * is one, and on to the translator when it gives nothing. Either plan then has to pass the same
 * tests of data registers and program room.
 */
#include "programs/hp41/translation.h"

#include "base/text.h"
#include "core/app.h"
#include "hp41/modules.h"
#include "programs/hp41/memory.h"
#include "translation/translate.h"

namespace {

std::optional<hp41_plan> translated(const qdq_app& app, const qd_program& program, unsigned number,
                                    translation_report& report) {
    constexpr int printer = 29, prx = 20, prstk = 19;
    sim_handle& sim = *app.machine.sim;
    const hp41_functions functions{qd_module_xrom_named(sim, printer, prx, "PRX"),
                                   qd_module_xrom_named(sim, printer, prstk, "PRSTK")};
    // The label is chosen before translating, because the translated code begins with it.
    std::string label = qd_hp41_free_label(app, "LIB", number);
    auto made = qd_program_translate_hp41(program, label, functions, report);
    if (!made) return std::nullopt;
    return hp41_plan{std::move(made->bytes), std::move(label), made->registers,
                     std::move(made->notes), std::move(made->lines)};
}

}  // namespace

plan_by_cards& hp41_card_socket() {
    // Set up at the first call, so that even a static initialiser elsewhere can plug in its
    // function. The reference gives all callers the same socket.
    static plan_by_cards plugged = nullptr;
    return plugged;
}

std::optional<hp41_plan> plan_hp41(const qdq_app& app, const qd_program& program, unsigned number,
                                   translation_report& report) {
    const bool on_cards = program.model == "67" || program.model == "97";
    const plan_by_cards through_reader = on_cards ? hp41_card_socket() : nullptr;
    auto found = through_reader ? through_reader(app, program, number) : std::nullopt;
    if (!found) found = translated(app, program, number, report);
    if (!found) return std::nullopt;
    const hp41_plan& plan = *found;
    const auto refuse = [&](std::string reason) {
        report.code = 5;
        report.message = std::move(reason);
        return std::nullopt;
    };
    const auto room = qd_hp41_room_for(app, plan.code.size());
    if (!room) return refuse("Could not read HP-41 program memory.");
    // A size of 26 means R00 to R25, so the text names size - 1 as the highest register.
    if (room->size < plan.size)
        return refuse(
            format_text("This listing uses data registers through R%02d. Set SIZE %03d or higher "
                        "and try again. Current SIZE is %03d.",
                        plan.size - 1, plan.size, room->size));
    if (room->registers_needed > 0)
        return refuse(format_text(
            "The translated program needs %zu bytes and %d are free. Remove programs or reduce "
            "SIZE while keeping at least %03d data registers.",
            plan.code.size(), room->free_bytes, plan.size));
    return found;
}
