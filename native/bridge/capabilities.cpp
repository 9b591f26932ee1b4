/*
 * Answers what the open calculator has by testing one bit of the mask from qd_capabilities. The
 * bridge's own enumeration is translated to the core's bits here, so that its users need no core
 * header. Without a calculator the answers are false.
 */
#include "bridge/capabilities.h"

#include "core/calculator.h"
#include "core/peripherals.h"

namespace {

// Without a default case, a compiler can warn when a new enumerator is left out. A value outside
// the enumeration gives 0, which matches no capability.
unsigned bit(qdq_capability wanted) {
    switch (wanted) {
        case qdq_capability::hp41:
            return capability::hp41;
        case qdq_capability::card_reader:
            return capability::card_reader;
        case qdq_capability::printer:
            return capability::printer;
        case qdq_capability::hpil:
            return capability::hpil;
        case qdq_capability::infrared:
            return capability::infrared;
        case qdq_capability::printer_mode:
            return capability::printer_mode;
        case qdq_capability::program_library:
            return capability::program_library;
        case qdq_capability::program_view:
            return capability::program_view;
        case qdq_capability::nut_ram:
            return capability::nut_ram;
        case qdq_capability::hp75:
            return capability::hp75;
        case qdq_capability::hp75_screen:
            return capability::hp75_screen;
    }
    return 0;
}

}  // namespace

bool qdq_has_capability(const qdq_app* app, qdq_capability wanted) {
    return app && qd_capabilities(*app) & bit(wanted);
}
bool qdq_is_hp65(const qdq_app* app) { return app && qd_is_hp65(*app); }
