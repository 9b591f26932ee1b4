// Keys and switches under the pointer and on the host keyboard.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "face/kml.h"

struct qdq_app;

// Who holds a key: one of these, or a host key by its identity.
enum : int { held_by_pointer = -1, held_by_paste = -2 };

struct Input {
    struct Holder {
        int identity = 0;
        std::vector<int> keys;
    };
    std::vector<Holder> holders;

    struct Taken {  // a key of the computer that a room above the core has taken for itself
        int identity = 0;
        int host_key = 0;
        bool (*by)(qdq_app&, int host_key, bool down) = nullptr;
    };
    std::vector<Taken> taken;

    struct Step {
        int key = 0;
        bool pressed = false;
        bool alone = false;  // the press of a key that is not held together with the one before
    };
    std::deque<Step> waiting;  // for the calculator to notice the step before
    // By the clock's cycles:
    uint64_t next_at = 0;        // when it has
    uint64_t at_work_until = 0;  // when it has also done its work on that step

    struct Grip {  // of the pointer on a switch
        int number = 0;
        int position = 0;  // the one under the pointer
    };
    std::optional<Grip> grip;

    int last_key = 0;                // that was pressed
    unsigned touched = 0;            // how often a person pressed or entered something
    std::weak_ptr<const int> paste;  // the text that is being keyed in, if any
};

void qd_pointer(qdq_app& app, int x, int y);
void qd_pointer_move(qdq_app& app, int x, int y);  // x = -1: off the face
void qd_pointer_release(qdq_app& app);

void qd_key(qdq_app& app, int identity, int host_key);
void qd_key_release(qdq_app& app, int identity);

// Holds keys of the calculator together.
void qd_hold(qdq_app& app, int identity, const std::vector<int>& keys);

// Presses keys together for as long as a person would, but at once.
void qd_press(qdq_app& app, const std::vector<int>& keys);
// Lets the calculator deal with what was typed, at once. A program that still runs then goes on as
// before.
void qd_finish_input(qdq_app& app);

// Lets go of everything that is held, at once.
void qd_release(qdq_app& app);

// The code of the key there, which may be the one beside the printer's paper.
std::optional<int> key_at(const kml_t& skin, int x, int y);
const kml_button_t* button_at(const kml_t& skin, int x, int y);
bool on_glass(const kml_t& skin, int x, int y);  // of the display
// The number of the switch whose track or position names lie there.
std::optional<int> switch_at(const kml_t& skin, int x, int y);

// For the clock: cycles until a waiting key step can be delivered, and delivering what can be.
uint64_t input_due_in(const qdq_app& app);
void input_deliver(qdq_app& app);
