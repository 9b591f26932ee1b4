// The processors by architecture. Whoever builds one in this room enters it here.
#include <array>

#include "engine/classic/classic.h"
#include "engine/cricket/cricket.h"
#include "engine/nut/nut.h"
#include "engine/sim.h"
#include "engine/woodstock/woodstock.h"

namespace {
// Built on the first call, so a processor registered during static initialisation finds the table
// ready whatever the order of the files. Rows that nobody enters stay null.
std::array<const processor_ops*, arch_saturn + 1>& processors() {
    static std::array<const processor_ops*, arch_saturn + 1> table = [] {
        std::array<const processor_ops*, arch_saturn + 1> rows{};
        rows[arch_classic] = &classic_processor;
        rows[arch_woodstock] = &woodstock_processor;
        rows[arch_cricket] = &cricket_processor;
        rows[arch_nut] = &nut_processor;
        return rows;
    }();
    return table;
}
}  // namespace

// A negative number turns huge in the cast, so at() throws for it as for one past the table.
void sim_register_processor(int arch, const processor_ops& ops) {
    processors().at(static_cast<size_t>(arch)) = &ops;
}

const processor_ops* sim_processor_dispatch(int arch) {
    return arch > 0 && arch <= arch_saturn ? processors()[static_cast<size_t>(arch)] : nullptr;
}
