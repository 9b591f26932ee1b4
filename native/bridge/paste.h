// Numbers between the clipboard and the calculator.
#pragma once

#include <cstddef>
#include <memory>
#include <string>

struct qdq_app;

// Lets the calculator deal with the keys that were typed, at once. A program that still runs then
// is not waited for.
void qdq_finish_input(qdq_app*);

// The display as a number that other programs read and that can be pasted again: "6.02E23" where it
// shows 6.02 and, at its end, 23.
std::string qdq_display_value(const qdq_app*);

// A number is in X as soon as the paste begins. Text for the HP-75 takes its time; cancel a paste
// that goes on before you let go of it.
struct qdq_paste;
void qdq_paste_free(qdq_paste*);
struct qdq_paste_closer {
    void operator()(qdq_paste* paste) const { qdq_paste_free(paste); }
};
using qdq_paste_ref = std::unique_ptr<qdq_paste, qdq_paste_closer>;

size_t qdq_paste_max_text();  // bytes
// None, with the reason for the user, when the text cannot be pasted now.
qdq_paste_ref qdq_paste_begin(qdq_app*, const std::string& text, std::string& message);
enum class qdq_paste_state {
    over,  // it was before
    goes_on,
    done,     // everything is keyed in
    stopped,  // the reason says why
};
// To be called after every tick with the time since the beginning.
qdq_paste_state qdq_paste_tick(qdq_paste*, qdq_app*, double milliseconds);
void qdq_paste_cancel(qdq_paste*, qdq_app*, const std::string& reason);
std::string qdq_paste_reason(const qdq_paste*);
