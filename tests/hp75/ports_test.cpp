// Modules go in and out of the HP-75's ports, and a refusal says why.
#include "hp75/ports.h"

#include <filesystem>
#include <fstream>

#include "base/clock.h"
#include "core/settings.h"
#include "hp75/clock.h"
#include "hp75/memory.h"
#include "hp75/power.h"
#include "hp75_machine.h"

namespace {

namespace fs = std::filesystem;

// Changes the modules and the Pod of an HP-75 and checks the refusals, and which bank then shows
// in the window at 6000. SetUp() copies the definition and the ROMs into a temporary folder, where
// tests may rewrite or delete module files, and ends by turning the machine off, because changes
// are refused while it is on. Each file from make() is filled with one number, and in_window()
// returns that number to tell whose bank it found.
struct Hp75Ports : Hp75Machine {
    fs::path folder = fs::path(testing::TempDir()) / "hp75_ports";

    void SetUp() override {
        fs::remove_all(folder);
        fs::create_directories(folder / "roms");
        fs::copy(HP75_DEFINITION, folder);
        fs::copy(fs::path(HP75_DEFINITION).parent_path() / "roms", folder / "roms");
        make("MATH.BIN", 16384, 1);
        make("IOROM.BIN", 8192, 2);
        make("DIAG75.BIN", 8192, 3);
        make("EXPPOD.BIN", 16384, 4);
        make("ODD.BIN", 20000, 5);
        // This SetUp() replaces the one of Hp75Machine without calling it, so it registers the
        // processor itself.
        sim_register_processor(arch_capricorn, capricorn_processor);
        sim = fresh(folder / fs::path(HP75_DEFINITION).filename());
        ASSERT_TRUE(sim) << error;
        run(0.1);
        capricorn_type(*sim, 160);
        run(0.1);
        ASSERT_TRUE(capricorn_is_off(*sim));
    }
    void TearDown() override { fs::remove_all(folder); }

    void make(const char* name, size_t size, char fill) {
        std::ofstream(folder / "roms" / name) << std::string(size, fill);
    }
    int in_window(uint8_t bank) {
        hp75_select_slot(machine(), bank);
        // An empty window gives 0, which is why the modules are filled with numbers from 1 up.
        return hp75_peek(machine(), 0x6000).value_or(0);
    }
};

TEST_F(Hp75Ports, TakeModules) {
    // Port 2 is filled first, yet MATH in port 1 gets banks 30 and 32 and moves IOROM to 34.
    EXPECT_EQ(hp75_change_port(machine(), 2, "IOROM.BIN"), "");
    EXPECT_EQ(hp75_change_port(machine(), 1, "MATH.BIN"), "");
    EXPECT_EQ(in_window(0x30), 1);
    EXPECT_EQ(in_window(0x34), 2) << "banks are numbered by port";
    fs::remove(folder / "roms/IOROM.BIN");
    EXPECT_EQ(hp75_change_port(machine(), 1, ""), "");
    EXPECT_EQ(in_window(0x30), 2) << "a module stays when its file has gone";
}

TEST_F(Hp75Ports, SayWhatDoesNotFit) {
    hp75_change_port(machine(), 1, "MATH.BIN");
    // The path with two dots leads to a file that exists and is still refused: the file must be
    // named without a path.
    const std::tuple<int, const char*, const char*> refused[] = {
        {4, "IOROM.BIN", "There is no HP-75 port 4."},
        {2, "MATH.BIN", "That module is already in port 1."},
        {2, "NONE.BIN", "The module file cannot be read."},
        {2, "../roms/IOROM.BIN", "The module file cannot be read."},
        {2, "ODD.BIN", "An HP-75 ROM module is 8, 16, 24 or 32 KB; this file is 20000 bytes."},
    };
    for (const auto& [port, file, why] : refused)
        EXPECT_EQ(hp75_change_port(machine(), port, file), why);
    // The refusals above must leave port 1 as it was.
    EXPECT_EQ(hp75_port_file(machine(), 1), "MATH.BIN");
    hp75_wake(machine());
    EXPECT_EQ(hp75_change_port(machine(), 1, ""),
              "Turn the HP-75 off before changing its modules.");
}

TEST_F(Hp75Ports, GiveTheThirdToThePod) {
    hp75_change_port(machine(), 3, "IOROM.BIN");
    EXPECT_EQ(hp75_change_pod(machine(), 64),
              "The Expansion Pod goes in port 3: take the module out of port 3 first.");
    hp75_change_port(machine(), 3, "");
    make("EXPPOD.BIN", 8192, 4);
    EXPECT_EQ(hp75_change_pod(machine(), 64),
              "The Expansion Pod's ROM (EXPPOD.BIN) must be 16 KB.");
    make("EXPPOD.BIN", 16384, 4);
    EXPECT_EQ(hp75_change_pod(machine(), 64), "");
    EXPECT_EQ(in_window(0x32), 4);
    EXPECT_EQ(hp75_change_port(machine(), 3, "IOROM.BIN"),
              "The Expansion Pod is in port 3. Take the Pod away first.");
    EXPECT_EQ(hp75_change_pod(machine(), 0), "");
    EXPECT_EQ(in_window(0x30), 0);
}

TEST_F(Hp75Ports, GiveBackWhatTheDiagnosticRomTook) {
    machine().memory.ram[100] = 42;
    machine().clock = {.timer = 123456};
    EXPECT_EQ(hp75_change_port(machine(), 1, "DIAG75.BIN"), "");
    EXPECT_TRUE(machine().memory.diagnostic);
    // The cold start and the zeroed timer disturb the live state, so the old values checked below
    // have to come from what was put aside when the ROM went in.
    hp75_cold_start(machine());
    machine().clock.timer = 0;
    EXPECT_EQ(hp75_change_port(machine(), 2, "DIAG75.BIN"),
              "Turn the HP-75 off before changing its modules.");
    // Taking the diagnostic ROM out works in the same state in which port 2 was just refused.
    EXPECT_EQ(hp75_change_port(machine(), 1, ""), "");
    EXPECT_EQ(machine().memory.ram[100], 42);
    EXPECT_EQ(machine().clock.timer, 123456u);
    EXPECT_FALSE(machine().deep_sleep);
    // The host's time stands still here, so a difference of exactly 0 can be expected after
    // run(1).
    settings().wall_clock = [] { return int64_t{1'800'000'000} * 1'000'000; };
    machine().follows_host_clock = true;
    run(1);
    EXPECT_EQ(hp75_clock_behind(machine(), hp75_local_time()), 0);
    // The settings outlive this test, so the real clock has to go back for those that follow.
    settings().wall_clock = get_wall_clock_us;
}

}  // namespace
