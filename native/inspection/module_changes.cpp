/*
 * Plans a change of modules, tells what it would cost, and carries it out. plan_change checks the
 * request against the ports and lists those that are unplugged; the preview turns that plan into
 * sentences about main memory, extended memory and module RAM. Installing, removing and moving go
 * through the same check, then gather the files of the modules that stay and hand the full list to
 * qd_hp41_rebuild_powered_off. If one of those files is missing or has other contents, they stop
 * before the rebuild.
 */
#include "inspection/module_changes.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "base/files.h"
#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/module_files.h"
#include "engine/hp41_ram.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/nut/module_pages.h"
#include "hp41/memory.h"
#include "hp41/modules.h"
#include "hp41/ports.h"
#include "inspection/module_ram.h"
#include "inspection/powered_off.h"

namespace {

constexpr int port_count = 4;
constexpr int pointers_register = 0x00D;
constexpr int first_module_register = 0x100;
// In a mask of RAM blocks bits 0 to 3 stand for main memory and bits 4 to 6 for extended memory.
constexpr unsigned main_blocks = 0x0F;

bool is_port(int port) { return port >= 1 && port <= port_count; }

bool refuse(std::string& error, std::string reason) {
    error = std::move(reason);
    return false;
}

// A change as it is planned: the ports after it, and those whose modules are unplugged.
struct Plan {
    qd_module_change kind;
    qd_port_table before, after;
    // In rising order. Empty when the ports end up with the contents they had, and then nothing is
    // lost.
    std::vector<int> unplugged;

    qd_port_module& at(int port) { return after[static_cast<size_t>(port - 1)]; }
    const qd_port_module& was(int port) const { return before[static_cast<size_t>(port - 1)]; }
};

hp41_model model_of(const qdq_app& app) { return qd_hp41_model_of(qd_active_model(app)); }

// Gives no value, with the reason in error, when the change is not possible. Each case fills in
// the ports after the change; a case that breaks out of the switch goes on to have its port
// counted as unplugged and the whole set of ports checked.
std::optional<Plan> plan_change(qdq_app& app, qd_module_change kind, int port, int destination,
                                const std::string& path, std::string& error) {
    const auto give_up = [&](std::string reason) {
        error = std::move(reason);
        return std::nullopt;
    };
    sim_handle& sim = *app.machine.sim;
    const auto current = qd_ports_current(sim);
    if (!current) return give_up("Modules plug into an HP-41.");
    if (!is_port(port)) return give_up("Choose a port from 1 to 4.");
    Plan plan{kind, *current, *current, {}};
    switch (kind) {
        case qd_module_change::install: {
            const auto module = qd_port_module_read(path);
            if (!module) return give_up("This file is not an HP-41 module (MOD1 or MOD2).");
            // The call has put its reason into error, so give_up is not needed.
            if (!qd_port_accepts(model_of(app), plan.before, port, *module, error)) return {};
            plan.at(port) = *module;
            if (qd_module_is_in_port(sim, port, path)) return plan;  // it keeps what it holds
            break;
        }
        case qd_module_change::remove:
            if (!plan.was(port).present) return give_up(format_text("Port %d is empty.", port));
            plan.at(port) = {};
            break;
        case qd_module_change::move:
            if (!is_port(destination) || destination == port || !plan.was(port).present)
                return give_up("Choose an occupied port and a different port to move it to.");
            std::swap(plan.at(port), plan.at(destination));
            // With an empty destination only the module that moves is unplugged.
            if (!plan.was(destination).present) break;
            // Two modules with equal contents trade places without a difference, so nothing counts
            // as unplugged.
            if (qd_module_is_in_port(sim, port, plugin_module_get_by_port(sim, destination)->path))
                return plan;
            plan.unplugged.push_back(destination);
            break;
    }
    if (plan.was(port).present) plan.unplugged.push_back(port);
    // A move from port 1 to port 3 has put 3 before 1. Sorted, the losses are told in the order of
    // the ports.
    std::ranges::sort(plan.unplugged);
    if (!qd_ports_valid(model_of(app), plan.after, error)) return {};
    return plan;
}

// Sentences with a blank between them.
void add(std::string& text, const std::string& sentence) {
    if (!text.empty()) text += ' ';
    text += sentence;
}

unsigned blocks_in(const sim_handle& sim, int port) {
    const plugin_module* module = plugin_module_get_by_port(sim, port);
    return module ? module->ram_blocks : 0;
}

// The port whose module brought a block; 0 when none of the unplugged ones did.
int owner_of(const sim_handle& sim, const Plan& plan, unsigned block) {
    // Shifting comes before the & here: the mask is moved down by the block's number and its
    // lowest bit tested.
    for (const int port : plan.unplugged)
        if (blocks_in(sim, port) >> block & 1) return port;
    return 0;
}

// Finds the lowest lost block of main memory and compares it with the curtain, the address of R00:
// programs lie below it, data registers from it upwards. A loss below the curtain costs all of
// memory, one above it costs registers alone.
void main_memory_loss(sim_handle& sim, const Plan& plan, std::string& text) {
    unsigned block = 0;
    while (block < 4 && !owner_of(sim, plan, block)) ++block;
    if (block == 4) return;
    const int port = owner_of(sim, plan, block);
    const int base = hp41_ram_block_table[block].base;
    // The address of R00 is in the ten bits from bit 12 of this register.
    const int curtain =
        static_cast<int>(sim_read_ram(sim, pointers_register).value_or(0) >> 12 & 0x3FF);
    // Walks up from 0x100 to the last register that answers without a gap, at most 0x1FF.
    int top = first_module_register - 1;
    while (top < 0x1FF && sim_read_ram(sim, top + 1)) ++top;

    // The main memory that the modules will bring after the change, each reckoned for its new
    // port.
    unsigned supplied = 0;
    for (int p = 1; p <= port_count; ++p) {
        const qd_port_module& module = plan.after[static_cast<size_t>(p - 1)];
        if (module.present)
            supplied |=
                sim_hp41_ram_blocks(module.mem_modules, module.xmem_modules, module.part, p, 0);
    }
    // Only an unbroken run of blocks from the lowest one counts. Blocks 0, 1 and 3 give the mask
    // 1011, so two blocks, and the new top is 0xFF + 128 = 0x17F.
    const int new_top = first_module_register - 1 + 64 * std::countr_one(supplied & main_blocks);
    const std::string part = plan.was(port).part.empty() ? "module" : plan.was(port).part;

    const bool moves = plan.kind == qd_module_change::move;
    // The SIZE advised lifts the curtain to the start of the lost block, so that it holds data
    // registers alone. With base 0x140 and top 0x17F that is 064, and the curtain comes to 0x180 -
    // 64 = 0x140.
    if (base < curtain)
        return add(text, format_text(
                             "The program/data partition is in the %s in port %d: %s it gives "
                             "MEMORY LOST. Unplugging it clears all of Continuous Memory "
                             "(HP-41C/41CV Operating Manual p. 23)%s. To keep memory, execute SIZE "
                             "%03d or more first.",
                             part.c_str(), port,
                             moves                                    ? "moving"
                             : plan.kind == qd_module_change::install ? "replacing"
                                                                      : "removing",
                             moves ? ", even when it goes straight into another port" : "",
                             top - base + 1));
    // The block lies beyond a gap, above the registers that were counted.
    if (top < base) return;
    // Another module, or the same one in its new port, fills the addresses again, so SIZE stays
    // but the contents do not.
    if (new_top >= top)
        return add(text, format_text("Data registers R%02d to R%02d, held by the %s, come back "
                                     "cleared: a module loses its contents when it is unplugged "
                                     "(00041-90328 p. 23). Programs and the other registers are "
                                     "kept.",
                                     base - curtain, top - curtain, part.c_str()));
    // With the curtain at 0x110, base 0x140, top 0x17F and a new top of 0x13F, R48 to R111 go and
    // SIZE becomes 048.
    add(text,
        format_text("Data registers R%02d to R%02d, held by the %s in port %d, are lost: SIZE "
                    "becomes %03d. Programs and the other registers are kept.",
                    base - curtain, top - curtain, part.c_str(), port, new_top - curtain + 1));
}

// A file behind one that is lost is lost with it.
std::string lost_files(const std::vector<qd_mem_xm_file>& files, unsigned block) {
    // From the first file that touches the block, all that follow in the report are named. If the
    // second of three does, the second and third are lost and the first is not.
    const auto first = std::ranges::find_if(
        files, [&](const qd_mem_xm_file& file) { return file.area_mask >> block & 1; });
    std::string names;
    for (auto file = first; file != files.end(); ++file)
        names += (names.empty() ? "" : ", ") + printable(qd_state_module_title(file->name));
    const auto count = files.end() - first;
    if (count == 0) return {};
    return count == 1 ? ", and with them the file " + names +
                            ", which reaches into it or follows one that does"
                      : ", and with them the files " + names +
                            ", which reach into it or follow one that does";
}

void extended_memory_loss(sim_handle& sim, const Plan& plan, std::string& text) {
    // Block 4 takes the rest of extended memory with it, so blocks 5 and 6 get no sentences of
    // their own.
    if (owner_of(sim, plan, 4))
        return add(text,
                   "All extended memory is lost (82181A instructions 82181-90001 p. 1: removing "
                   "the 82180A loses all information in extended memory).");
    for (const unsigned block : {5u, 6u})
        if (const int port = owner_of(sim, plan, block))
            add(text, format_text("The 238 extended-memory registers of the 82181A in port %d are "
                                  "lost%s (82180A manual p. 20).",
                                  port, lost_files(*qd_mem_xm_report(sim), block).c_str()));
}

// A page of RAM holds something else than its module file does.
bool page_was_written(sim_handle& sim, const module_ram_page& page, const module_file* file) {
    for (int n = 0; n < 4096; ++n) {
        // Without a file the page is compared with zeros. The slot serves as index into the file's
        // pages, which is why the caller passes a file only if its digest matches the module's.
        const int fresh =
            file ? file->pages[static_cast<size_t>(page.slot)].words[static_cast<size_t>(n)] : 0;
        // A word that cannot be read counts as unchanged.
        if (sim_module_page_read(sim, *page.module, page.slot, n).value_or(fresh) != fresh)
            return true;
    }
    return false;
}

void module_ram_loss(sim_handle& sim, const Plan& plan, std::string& text) {
    const auto pages = module_ram_pages(sim);
    for (const int port : plan.unplugged) {
        const plugin_module* module = plugin_module_get_by_port(sim, port);
        if (!module) continue;
        std::string ignored;
        auto file = read_module_file(module->path, ignored);
        // A file changed since it was plugged in no longer tells what the RAM held at first. The
        // comparison with zeros then takes any other word as written.
        if (file && file->digest != module->digest) file.reset();
        const auto written = [&](const module_ram_page& page) {
            return page.module == module && page_was_written(sim, page, file ? &*file : nullptr);
        };
        // One sentence for a port, however many of its pages were written.
        if (std::ranges::any_of(pages, written))
            add(text, format_text("What was written into the RAM of %s in port %d is lost.",
                                  qd_port_module_label(plan.was(port)).c_str(), port));
    }
}

std::string losses(sim_handle& sim, const Plan& plan) {
    std::string text;
    main_memory_loss(sim, plan, text);
    extended_memory_loss(sim, plan, text);
    module_ram_loss(sim, plan, text);
    for (const int port : plan.unplugged)
        if (plan.was(port).part == "82182A")
            add(text, "The time module's clock and settings reset (82182A manual p. 7).");
    // The callers can rely on a text: no sentence at all becomes qd_nothing_lost.
    return text.empty() ? qd_nothing_lost : text;
}

// The modules in all ports but one, each with a file that still has its contents.
std::optional<std::vector<plugged_module>> modules_besides(const qdq_app& app, int port) {
    std::vector<plugged_module> modules;
    for (const auto& module : app.machine.sim->modules) {
        // Ports start at 1, so a caller that passes 0 keeps the modules of all of them.
        if (module->port == port) continue;
        std::string ignored;
        const auto path = find_module_file(app, file_name_of(module->path), module->digest);
        const auto file = path ? read_module_file(*path, ignored) : std::nullopt;
        // One module without its file spoils the whole list, as a rebuild from the rest would
        // silently unplug it.
        if (!file || file->digest != module->digest) return std::nullopt;
        modules.push_back({module->port, *path});
    }
    return modules;
}

}  // namespace

bool qd_module_is_in_port(const sim_handle& sim, int port, const std::string& path) {
    const plugin_module* module = plugin_module_get_by_port(sim, port);
    std::string ignored;
    // An empty port and a file that cannot be read both give false.
    const auto file = module ? read_module_file(path, ignored) : std::nullopt;
    return file && file->digest == module->digest;
}

bool qd_module_change_preview(qdq_app& app, qd_module_change kind, int port, int destination,
                              const std::string& path, std::string& text) {
    // The text serves twice: plan_change leaves the reason for a refusal in it, and a plan
    // replaces it with the losses.
    const auto plan = plan_change(app, kind, port, destination, path, text);
    if (plan) text = losses(*app.machine.sim, *plan);
    return plan.has_value();
}

bool qd_module_install(qdq_app& app, const std::string& path, int port, std::string& error) {
    const auto plan = plan_change(app, qd_module_change::install, port, 0, path, error);
    if (!plan) return false;
    auto modules = modules_besides(app, port);
    if (!modules)
        return refuse(error,
                      "Cannot plug this module in: the file of another module is "
                      "unavailable. Nothing changed.");
    // The port's old module was left out of the list, so the new one takes its place without a
    // step to remove it.
    modules->push_back({port, path});
    if (qd_hp41_rebuild_powered_off(app, *modules, error)) return true;
    // Puts a more exact reason in place of the rebuild's, if there is one. The question goes to
    // the machine as it stands, where an occupied port still holds the module that was to be
    // replaced, so it is asked for an empty port alone.
    if (!plan->was(port).present)
        if (auto reason = qd_port_module_fixed_page_in_use(*app.machine.sim, path))
            error = std::move(*reason);
    return false;
}

bool qd_module_remove(qdq_app& app, int port, std::string& error) {
    if (!plan_change(app, qd_module_change::remove, port, 0, {}, error)) return false;
    auto modules = modules_besides(app, port);
    if (!modules)
        return refuse(error,
                      "Cannot remove this module: a remaining module file is unavailable. "
                      "Nothing changed.");
    return qd_hp41_rebuild_powered_off(app, *modules, error);
}

bool qd_module_move_to(qdq_app& app, int port, int destination, std::string& error) {
    if (!plan_change(app, qd_module_change::move, port, destination, {}, error)) return false;
    auto modules = modules_besides(app, 0);
    if (!modules)
        return refuse(error,
                      "Cannot move this module: the file of a module is unavailable. "
                      "Nothing changed.");
    // Both directions are settled in one expression, from the old port. For a move from 1 to 3, 1
    // becomes 3, 3 becomes 1 and 2 stays; two steps in a row would send the first module back
    // again.
    for (plugged_module& one : *modules)
        one.port = one.port == port ? destination : one.port == destination ? port : one.port;
    // The exchange has upset the order, and the list is handed on sorted by port.
    std::ranges::sort(*modules, {}, &plugged_module::port);
    return qd_hp41_rebuild_powered_off(app, *modules, error);
}
