/*
 * Copies a running machine of each family, changes the copy's RAM and a switch, and checks that
 * the original sees the RAM change only once take_contents() has carried it over. The original
 * then runs on, to show that it still works.
 */
#include "programs/machine_copy.h"

#include "../core/families.h"
#include "core/calculator.h"
#include "core/snapshot.h"
#include "engine/memory.h"

namespace {
// Of every family: what is done in the copy shows only when the calculator takes it over.
TEST(MachineCopy, KeepsToItselfUntilItIsTaken) {
    const MiniCalculator mini;
    for (const Family& family : families()) {
        SCOPED_TRACE(family.name);
        family.write(mini);
        std::string error;
        const auto app = qd_open(family.path(mini), error);
        ASSERT_TRUE(app) << error;
        sim_handle& sim = *app->machine.sim;
        sim_advance(sim, 1000);
        Machine copy;
        ASSERT_TRUE(copy_machine(copy, app->machine, error)) << error;
        int address = 0;
        // Looks for the first cell that is not zero. If there is none, the RAM checks are left out
        // and the switch alone is tested.
        while (address < sim_get_max_ram_addr(sim) && !sim_read_snapshot_ram(sim, address))
            ++address;
        const bool has_ram = address < sim_get_max_ram_addr(sim);
        if (has_ram) {
            ASSERT_TRUE(sim_write_snapshot_ram(*copy.sim, address, 0x12345));
        }
        sim_set_switch(*copy.sim, 1, 1);
        if (has_ram) {
            EXPECT_NE(sim_read_snapshot_ram(sim, address), 0x12345);
        }
        ASSERT_TRUE(take_contents(app->machine, copy, error)) << error;
        if (has_ram) {
            EXPECT_EQ(sim_read_snapshot_ram(sim, address), 0x12345);
        }
        EXPECT_EQ(sim_get_switch(sim, 1), 1);
        sim_advance(sim, 1000);
    }
}
}  // namespace
