// Ports for modules of which only the amount of memory matters.
#include <algorithm>

#include "engine/hp41_ram.h"
#include "hp41/ports.h"

namespace {

constexpr int port_count = 4;

// Tries ports for the modules one after another, depth first, and does all of it in the
// constructor; afterwards only `best` is of interest.
class search {
public:
    // Each module gets the blocks that its turn gives it, or (`together`) all get them together.
    search(std::span<const qd_port_module> records, std::span<const int> wanted, unsigned taken,
           bool together = false)
        : modules(records), preferred(wanted), each(!together), all(taken) {
        // Each module's blocks are counted on top of those before it, so the order of the list
        // matters. When the loop ends, `all` is the goal, which place() needs from its first call.
        for (const qd_port_module& module : modules) {
            expected.push_back(
                sim_hp41_ram_blocks_by_count(module.mem_modules, module.xmem_modules, all));
            all |= expected.back();
        }
        place(0, 0, taken);
    }
    std::optional<qd_port_layout> best;

private:
    void place(size_t n, int moved, unsigned present) {
        // `moved` never falls further down, so a layout that is only as good cannot win: the first
        // of equals stays.
        if (best && moved >= best->moved) return;
        if (n == modules.size()) {
            if (present == all) best = {moved, ports};
            return;
        }
        const qd_port_module& module = modules[n];
        for (int turn = 0; turn < port_count; ++turn) {
            // Starts at the preferred port and wraps around: 3 gives 3, 4, 1, 2.
            const int port = (preferred[n] - 1 + turn) % port_count + 1;
            if (std::ranges::find(ports, port) != ports.end()) continue;
            if (module.fixed_port && module.fixed_port != port) continue;
            const unsigned blocks = sim_hp41_ram_blocks(module.mem_modules, module.xmem_modules,
                                                        module.part, port, present);
            if (each && blocks != expected[n]) continue;
            ports.push_back(port);
            place(n + 1, moved + (port != preferred[n]), present | blocks);
            ports.pop_back();
        }
    }

    std::span<const qd_port_module> modules;
    std::span<const int> preferred;
    const bool each;
    std::vector<unsigned> expected;  // blocks for each module
    unsigned all;                    // that there are in the end
    std::vector<int> ports;
};

}  // namespace

// Preferred ports must be 1 to 4, one for each module. An empty list gives an empty layout with
// nothing moved.
std::optional<qd_port_layout> qd_ports_for_count_layout(std::span<const qd_port_module> modules,
                                                        std::span<const int> preferred,
                                                        unsigned taken) {
    if (modules.size() > port_count || preferred.size() != modules.size()) return std::nullopt;
    if (std::ranges::any_of(preferred, [](int port) { return port < 1 || port > port_count; }))
        return std::nullopt;
    // The strict search goes first; only if it fails may modules swap blocks among themselves, as
    // long as the total is the same.
    const auto layout = search(modules, preferred, taken).best;
    return layout ? layout : search(modules, preferred, taken, true).best;
}
