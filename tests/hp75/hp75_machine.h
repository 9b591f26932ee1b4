// The HP-75 with its small system, for tests that type on it.
#pragma once

#include <gtest/gtest.h>

#include "engine/tables.h"
#include "hp75/capricorn.h"
#include "hp75/processor.h"

// Gives each test a machine of its own, started and already run for a tenth of a second. Its time
// passes only through run, which type calls after handing over the keys.
struct Hp75Machine : testing::Test {
    std::unique_ptr<sim_handle> sim;
    std::string error;

    void SetUp() override {
        sim_register_processor(arch_capricorn, capricorn_processor);
        sim = fresh();
        ASSERT_TRUE(sim) << error;
        run(0.1);
    }
    std::unique_ptr<sim_handle> fresh(const std::string& definition = HP75_DEFINITION) {
        auto made = sim_init(definition, nullptr, error);
        // On failure the result is null and error has the reason.
        if (made) sim_start(*made);
        return made;
    }
    hp75_machine& machine() { return *capricorn_machine(*sim); }
    void run(double seconds) { sim_advance(*sim, static_cast<uint64_t>(seconds * 100'000)); }
    void type(std::string_view text) {
        for (const char c : text) capricorn_type(*sim, c);
        // Each key gets 0.02 seconds, so five keys take 0.2 in all.
        run(0.02 * static_cast<double>(text.size()) + 0.1);
    }
    std::string shown() {
        const auto display = capricorn_display(*sim);
        std::string text(display->lcd.begin(), display->lcd.end());
        // For a blank display npos + 1 is 0, which gives an empty string.
        return text.substr(0, text.find_last_not_of(' ') + 1);
    }
};
