/*
 * Shows and changes what is plugged into an HP-75: ROM modules in its ports, the RAM module and
 * the pod. The functions that change something answer with a text, which without a calculator is
 * the message kept here.
 */
#include "bridge/hp75_modules.h"

#include "hp75/memory.h"
#include "hp75/modules.h"

namespace {
constexpr const char* no_calculator = "No calculator is open.";
}

// A module is known to the core by its place in hp75_known_modules, so the loop runs over indices.
// Unavailable ones are left out, and a position in the result is therefore no such index; the file
// name identifies the module. Without a calculator the loop does not start.
std::vector<qdq_hp75_module> qdq_hp75_modules(const qdq_app* app) {
    std::vector<qdq_hp75_module> found;
    for (size_t n = 0; app && n < hp75_known_modules.size(); ++n)
        if (qd_hp75_module_available(*app, n))
            found.push_back({hp75_known_modules[n].file, hp75_known_modules[n].name});
    return found;
}

std::string qdq_hp75_port_label(const qdq_app* app, int port) {
    return app ? qd_hp75_port_label(*app, port) : "Empty";
}
bool qdq_hp75_port_has_diagnostic(const qdq_app* app, int port) {
    return app && qd_hp75_has_diagnostic(*app, port);
}
// Judges the file alone, so it works before a module is plugged in.
bool qdq_hp75_is_diagnostic(const std::string& file) { return hp75_is_diagnostic_rom(file); }
std::string qdq_hp75_port_change(qdq_app* app, int port, const std::string& file) {
    return app ? qd_hp75_port_change(*app, port, file) : no_calculator;
}

bool qdq_hp75_ram_module(const qdq_app* app) { return app && qd_hp75_ram_module(*app); }
std::string qdq_hp75_ram_change(qdq_app* app, bool present) {
    return app ? qd_hp75_ram_change(*app, present) : no_calculator;
}

bool qdq_hp75_pod_available(const qdq_app* app) { return app && qd_hp75_pod_available(*app); }
int qdq_hp75_pod(const qdq_app* app) { return app ? qd_hp75_pod(*app) : 0; }
std::string qdq_hp75_pod_change(qdq_app* app, int kb) {
    return app ? qd_hp75_pod_change(*app, kb) : no_calculator;
}
