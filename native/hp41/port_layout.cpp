// Ports for modules of which only the amount of memory matters.
#include <algorithm>

#include "engine/hp41_ram.h"
#include "hp41/ports.h"

namespace {

constexpr int port_count = 4;

class search {
public:
    search(std::span<const qd_port_module> records, std::span<const int> wanted, unsigned present)
        : modules(records), preferred(wanted) {
        for (const qd_port_module& module : modules) {
            before.push_back(present);
            expected.push_back(
                sim_hp41_ram_blocks_by_count(module.mem_modules, module.xmem_modules, present));
            present |= expected.back();
        }
        place(0, 0);
    }
    std::optional<qd_port_layout> best;

private:
    void place(size_t n, int moved) {
        if (best && moved >= best->moved) return;
        if (n == modules.size()) {
            best = {moved, ports};
            return;
        }
        for (int turn = 0; turn < port_count; ++turn) {
            const int port = (preferred[n] - 1 + turn) % port_count + 1;
            if (!admissible(n, port)) continue;
            ports.push_back(port);
            place(n + 1, moved + (port != preferred[n]));
            ports.pop_back();
        }
    }

    bool admissible(size_t n, int port) const {
        const qd_port_module& module = modules[n];
        return std::ranges::find(ports, port) == ports.end() &&
               (!module.fixed_port || module.fixed_port == port) &&
               sim_hp41_ram_blocks(module.mem_modules, module.xmem_modules, module.part, port,
                                   before[n]) == expected[n];
    }

    std::span<const qd_port_module> modules;
    std::span<const int> preferred;
    std::vector<unsigned> before;    // blocks that are taken when the module comes
    std::vector<unsigned> expected;  // blocks that it should get
    std::vector<int> ports;
};

}  // namespace

std::optional<qd_port_layout> qd_ports_for_count_layout(std::span<const qd_port_module> modules,
                                                        std::span<const int> preferred,
                                                        unsigned taken) {
    if (modules.size() > port_count || preferred.size() != modules.size()) return std::nullopt;
    if (std::ranges::any_of(preferred, [](int port) { return port < 1 || port > port_count; }))
        return std::nullopt;
    return search(modules, preferred, taken).best;
}
