// What is one for the whole process, whatever calculators are open.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/clock.h"
#include "core/audio.h"
#include "core/catalog.h"
#include "display/overlay.h"
#include "face/preflight.h"

struct Settings {
    std::string open_error;    // why the last calculator could not be opened
    std::string state_notice;  // what became of the last saved state
    bool state_of_another_rom = false;
    std::string user_modules;  // folder of the modules that the user has
    std::vector<CatalogEntry> catalog;
    OverlayLibrary overlays;
    int hp41_font = 0;             // of its display; 0: segments
    int hp75_font = 0;             // of its screen
    bool alphabetic_keys = false;  // the host keyboard's scheme
    bool guise = true;             // low-power boards show the keys of the model that they play
    bool host_clock = true;        // the calculators' clocks follow the computer's
    int64_t (*wall_clock)() = get_wall_clock_us;
    std::unique_ptr<SoundDevice> sound;  // none while the program is silent

    struct CheckedSkin {
        std::string stamp;  // of the files that the answer depends on
        std::optional<qd_skin_info> info;
        std::string fault;   // without one
        bool opens = false;  // the definition beside it did
    };
    std::map<std::string, CheckedSkin> checked_skins;  // by path
};

Settings& settings();
