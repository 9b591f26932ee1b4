// People keep their states for years. The files in states/ were written by the first version, with
// a value in every register, and every later one must open them: a register can be added, but one
// that is there keeps its name and all the values that it could have.
#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "base/files.h"
#include "core/state_file.h"
#include "families.h"

namespace {

std::map<std::string, uint64_t> values(const MachineSnapshot& machine) {
    std::map<std::string, uint64_t> all;
    const auto add = [&](const std::string& name, int first, const std::vector<uint64_t>& words) {
        for (const uint64_t word : words) all[name + " " + std::to_string(first++)] = word;
    };
    for (const auto& chip : machine.chips)
        for (const auto& reg : chip.registers)
            add(chip.type + " " + reg.name, reg.first, reg.values);
    for (const auto& run : machine.memory) add("memory word", run.first, run.words);
    for (size_t n = 0; n < machine.switches.size(); ++n)
        all["switch " + std::to_string(n)] = static_cast<uint64_t>(machine.switches[n]);
    return all;
}

TEST(OldStates, OpenInThisVersion) {
    const MiniCalculator mini;
    for (const Family& family : families()) {
        family.write(mini);
        const std::string name = std::string(family.model) + "/" + family.model + ".qcf";
        std::string error;
        const auto sim = sim_init(
            mini.root + name, [](int, const segment_words&) {}, error);
        ASSERT_TRUE(sim) << error;
        const std::string path = std::string(TEST_DATA "/states/") + family.model + ".qsv";
        const auto old = read_state(read_whole(path, 1 << 20).value_or(""), error);
        ASSERT_TRUE(old) << path << ": " << error;
        restore_switches(*sim, old->machine.switches);
        ASSERT_TRUE(restore_modules(*sim, old->machine, error) &&
                    restore_contents(*sim, old->machine, error))
            << path << ": " << error;

        const auto now = values(snapshot_of(*sim));
        for (const auto& [place, value] : values(old->machine)) {
            std::string type, reg;
            std::istringstream(place) >> type >> reg;
            const bool renewed =
                (" " + std::string(family.renewed) + " ").find(" " + reg + " ") != reg.npos;
            EXPECT_TRUE(renewed || (now.contains(place) && now.at(place) == value))
                << path << ": " << place;
        }
    }
}

}  // namespace
