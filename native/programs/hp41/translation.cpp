#include "programs/hp41/translation.h"

#include "base/text.h"
#include "core/app.h"
#include "hp41/modules.h"
#include "programs/hp41/memory.h"
#include "translation/translate.h"

std::optional<hp41_plan> plan_hp41(const qdq_app& app, const qd_program& program, unsigned number,
                                   translation_report& report) {
    constexpr int printer = 29, prx = 20, prstk = 19;
    sim_handle& sim = *app.machine.sim;
    const hp41_functions functions{qd_module_xrom_named(sim, printer, prx, "PRX"),
                                   qd_module_xrom_named(sim, printer, prstk, "PRSTK")};
    hp41_plan plan;
    plan.label = qd_hp41_free_label(app, "LIB", number);
    auto made = qd_program_translate_hp41(program, plan.label, functions, report);
    const auto refuse = [&](std::string reason) {
        report.code = 5;
        report.message = std::move(reason);
        return std::nullopt;
    };
    if (!made) return std::nullopt;
    plan.code = std::move(made->bytes);
    plan.size = made->registers;
    plan.notes = std::move(made->notes);
    const auto room = qd_hp41_room_for(app, plan.code.size());
    if (!room) return refuse("Could not read HP-41 program memory.");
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
    return plan;
}
