// Where rooms above the core plug in. The bridge does it, once and at the start.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/xml.h"
#include "engine/events.h"
#include "face/shapes.h"

struct qdq_app;
struct sim_handle;

// A part of the saved state that another room keeps: any number of elements of one name.
struct StateSection {
    const char* element;
    // The machine that is saved may be a fresh one, which takes the calculator's place when its
    // state is on the disc: nothing that hangs on the machine of `app` belongs to it then.
    std::vector<xml_element> (*save)(const qdq_app& app, const sim_handle& saved);
    // Checks what the state has, which may be nothing, and returns what puts it into the
    // calculator; that runs once everything else is accepted. Empty, with the reason, when refused.
    std::function<void(qdq_app&)> (*read)(std::span<const xml_element> saved, std::string& error);
};

// Something that the live picture shows over the face, its switches and its pressed keys.
struct PictureLayer {
    // The parts that look different since it was asked last. The face may have been built anew
    // meanwhile, with another `layout_serial`; then all of the picture is painted whatever it says.
    std::vector<qd_rect> (*changed)(qdq_app&);
    void (*paint)(qdq_app&, const qd_rect& part);  // into `view.shown.live_pixels`
};

// True: the key is taken, and goes no further.
using HostKeyFilter = bool (*)(qdq_app&, int host_key, bool down);
using KeyFilter = bool (*)(qdq_app&, int key);

struct Sockets {
    std::vector<StateSection> state_sections;
    // The calculator has got a machine, and its chips are bound. The one before, if any, ends after
    // the call: links attach to their chips again, and traces stop.
    std::vector<void (*)(qdq_app&, sim_handle* before)> machine_bound;
    // Something is under way that a saved state cannot hold, such as a card between the rollers.
    std::vector<bool (*)(const qdq_app&)> busy;
    std::vector<unsigned (*)(const qdq_app&)> capabilities;  // further bits
    // The computer's keys, unless the skin has a rule for them, before the keymap looks at them.
    // Whoever takes a key also hears when it goes up, or when all keys are let go.
    std::vector<HostKeyFilter> host_keys;
    // The calculator's key that such a key of the computer stands for, for the hints on the face;
    // -1: none, and the keymap is not asked either.
    std::vector<std::optional<int> (*)(const qdq_app&, int host_key)> host_key_meanings;
    // The calculator's keys that a person presses with the mouse or the keyboard, before the
    // machine gets them, also while it stands still. They are key codes of the skin.
    std::vector<KeyFilter> pressed_keys;
    // Each HP-IL frame that the machine sent or received, reported by the rooms that have a loop.
    std::vector<void (*)(sim_handle&, bool received, unsigned frame)> hpil_frames;
    std::vector<PictureLayer> picture_layers;  // over the calculator's own
    // What moves with the host's time, running calculator or not: paper, links, other clocks.
    std::vector<void (*)(qdq_app&, double seconds)> tick_steps;
    // Something moves or waits for the host while the calculator sleeps, such as a blinking cursor
    // or an open link: the window's timer does not rest.
    std::vector<bool (*)(const qdq_app&)> restless;
    // A machine that takes text in place of single keys. `type` is false until it is ready for the
    // character.
    struct {
        bool (*present)(const qdq_app&) = nullptr;
        bool (*type)(qdq_app&, char32_t) = nullptr;
        bool (*takes)(char32_t) = nullptr;               // none: any
        std::string (*shown)(const qdq_app&) = nullptr;  // its display, in place of digits
    } typewriter;
    // Files of the overlay library that belong to what is plugged in.
    std::vector<std::vector<std::string> (*)(const qdq_app&)> module_overlays;
    // What chips report.
    void (*card_returned)(qdq_app&, std::unique_ptr<crc_card>) = nullptr;
};

Sockets& sockets();
