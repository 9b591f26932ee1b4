/*
 * Ties the chips of the running machine to the app. Binding goes through the simulator's chips,
 * notes those that have to do with printing, cards, HP-IL or infrared, and routes the messages of
 * every chip to the app. The pointers belong to one machine, so binding has to be done again
 * whenever the machine changes, and before the capabilities are asked for, because those are read
 * from the pointers.
 */
#include "core/peripherals.h"

#include "core/app.h"
#include "core/calculator.h"
#include "core/sockets.h"
#include "engine/lowpower/lowpower.h"
#include "engine/modules.h"
#include "engine/tables.h"

namespace {

// One kind of chip and the one or two members of Peripherals that it fills.
struct binding {
    chip_type type;
    chip* Peripherals::*first;
    chip* Peripherals::*second = nullptr;
};
constexpr binding bindings[] = {
    {chip_type::nut_grapenuts, &Peripherals::hpil},
    {chip_type::capricorn_cpu, &Peripherals::hpil, &Peripherals::printer},  // one on its loop
    {chip_type::nut_blinky, &Peripherals::infrared},
    {chip_type::rezirorev_lp, &Peripherals::infrared, &Peripherals::printer},
    {chip_type::woodstock_pick, &Peripherals::printer},
    {chip_type::nut_helios, &Peripherals::printer},
    {chip_type::woodstock_crc, &Peripherals::card_reader},
};

// Visitor for what a chip reports. A returned card is moved on only when somebody has registered
// to take it; otherwise it goes with the message.
struct receiver {
    qdq_app& app;
    void operator()(printed_line& line) const { qd_line_printed(app, line); }
    void operator()(std::unique_ptr<crc_card>& card) const {
        if (const auto take = sockets().card_returned) take(app, std::move(card));
    }
};

bool has_card_reader_module(const sim_handle& sim) {
    for (const auto& module : sim.modules)
        if (module->header.hardware == hardware_card_reader) return true;
    return false;
}

}  // namespace

void qd_peripherals_bind(qdq_app& app) {
    sim_handle& sim = *app.machine.sim;
    // Clears pointers to chips of an earlier machine, which may be about to disappear.
    app.peripherals = {};
    for (const auto& one : sim.chips) {
        const chip_type type = one->detail->type;
        for (const auto& row : bindings) {
            if (row.type != type) continue;
            app.peripherals.*row.first = one.get();
            if (row.second) app.peripherals.*row.second = one.get();
        }
        // These models have no separate chip for it: the processor chip itself stands as the
        // printer.
        if (type == chip_type::woodstock_act && sim.arch_variant & variant::printing_hp10)
            app.peripherals.printer = one.get();
        // The callback holds the app by reference, so the app must outlive the chips or they must
        // be bound anew.
        one->message_callback = [&app](chip&, chip_message message) {
            std::visit(receiver{app}, message);
        };
    }
    qd_lp_publish(sim);
}

void qd_machine_bound(qdq_app& app, sim_handle* before) {
    qd_peripherals_bind(app);
    // The attached parts run after binding, so they find the pointers already set.
    for (const auto attach : sockets().machine_bound) attach(app, before);
}

unsigned qd_capabilities(const qdq_app& app) {
    const sim_handle& sim = *app.machine.sim;
    const Peripherals& bound = app.peripherals;
    const bool hp41 = sim.platform == platform_coconut;
    // Only this type of printer chip counts, and only when it has a "status" register to read.
    const bool mode = bound.printer && bound.printer->detail->type == chip_type::nut_helios &&
                      sim_register(*bound.printer, "status");
    const std::pair<bool, unsigned> bits[] = {
        {hp41, capability::hp41},
        {bound.card_reader || qd_is_hp65(app), capability::card_reader},
        {bound.printer, capability::printer},
        {bound.hpil, capability::hpil},
        {bound.infrared, capability::infrared},
        {mode, capability::printer_mode},
        {hp41 && has_card_reader_module(sim), capability::card_reader_module},
        {qd_is_hp75(app), capability::hp75},
    };
    unsigned all = 0;
    for (const auto& [has, bit] : bits)
        if (has) all |= bit;
    for (const auto more : sockets().capabilities) all |= more(app);
    return all;
}
