// Where rooms above the core plug in. The bridge does it, once and at the start.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/xml.h"
#include "engine/events.h"

struct qdq_app;
struct sim_handle;

// A part of the saved state that another room keeps.
struct StateSection {
    const char* element;                                 // its name in the file
    std::optional<xml_element> (*save)(const qdq_app&);  // none: there is nothing to save
    // Checks what the state has, which may be nothing, and returns what puts it into the
    // calculator; that runs once everything else is accepted. Empty, with the reason, when refused.
    std::function<void(qdq_app&)> (*read)(const xml_element* saved, std::string& error);
};

struct Sockets {
    std::vector<StateSection> state_sections;
    // The calculator has got a machine, and its chips are bound. The one before, if any, ends after
    // the call: links attach to their chips again, and traces stop.
    std::vector<void (*)(qdq_app&, sim_handle* before)> machine_bound;
    // Something is under way that a saved state cannot hold, such as a card between the rollers.
    std::vector<bool (*)(const qdq_app&)> busy;
    std::vector<unsigned (*)(const qdq_app&)> capabilities;  // further bits
    // What moves with the host's time, running calculator or not: paper, links, other clocks.
    std::vector<void (*)(qdq_app&, double seconds)> tick_steps;
    // A machine that takes text in place of single keys. `type` is false until it is ready for the
    // character.
    struct {
        bool (*present)(const qdq_app&) = nullptr;
        bool (*type)(qdq_app&, char32_t) = nullptr;
    } typewriter;
    // Files of the overlay library that belong to what is plugged in.
    std::vector<std::vector<std::string> (*)(const qdq_app&)> module_overlays;
    // What chips report.
    void (*card_returned)(qdq_app&, std::unique_ptr<crc_card>) = nullptr;
};

Sockets& sockets();
