/*
 * Turns keys of the computer into keys and characters of the HP-75. Shift and Ctrl change what is
 * held, letters and keys known by their legend are pressed as physical keys with what is held, and
 * the rest goes through code_of() and is typed as a code. hp75_key_for() uses the same tables to
 * answer which key that would be, without pressing it. Pasted text skips the tables and enters the
 * queue directly, a character at a time.
 */
#include "hp75/host_keys.h"

#include <string_view>

#include "core/app.h"
#include "core/host_keys.h"
#include "hp75/capricorn.h"
#include "hp75/characters.h"
#include "hp75/keyboard.h"

namespace {

constexpr int attention = 128, left_arrow = 134, shifted = 32;
constexpr int carriage_return = 13, backspace = 8;

// The codes of F1 to F11: the arrows lie in between.
constexpr int function_code(int number) { return number < 4 ? 128 + number : 132 + number; }

struct coded_key {
    int host_key, code;
};
constexpr coded_key coded_keys[] = {
    {host_key::escape, attention},
    {host_key::enter, carriage_return},
    {host_key::backspace, backspace},
    {host_key::up, 132},
    {host_key::down, 133},
    {host_key::left, left_arrow},
    {host_key::right, left_arrow + 1},
};

// Keys that are found by what the face writes on them.
struct named_key {
    int host_key;
    std::string_view legend;
};
constexpr named_key named_keys[] = {
    {host_key::insert, "I/R"},
    {host_key::del, "DEL"},
    {host_key::tab, "TAB"},
    {host_key::caps_lock, "LOCK"},
};

// 0: the key has no code.
int code_of(int key, bool shift) {
    // Shift adds 32 to codes from 128 on: the left arrow, 134, becomes 166. Return and backspace
    // lie below and stay the same.
    const int more = shift ? shifted : 0;
    // The fifth function key has the offset 4 and so the code 136, past the arrows at 132 to 135.
    if (key >= host_key::f1 && key <= host_key::f11)
        return function_code(key - host_key::f1) + more;
    if (key >= host_key::shift_f1 && key <= host_key::shift_f11)
        return function_code(key - host_key::shift_f1) + shifted;
    for (const coded_key& one : coded_keys)
        if (one.host_key == key) return one.code >= attention ? one.code + more : one.code;
    return hp75_has_character(static_cast<char32_t>(key)) ? key : 0;
}

}  // namespace

bool hp75_takes_host_key(qdq_app& app, int key, bool down) {
    sim_handle& sim = *app.machine.sim;
    const hp75_machine* m = capricorn_machine(sim);
    if (!m) return false;
    const hp75_keyboard& keys = m->keyboard;
    if (key == host_key::shift || key == host_key::control) {
        // The call sets both keys, so the one that has not changed is passed on as it is held now;
        // otherwise pressing Ctrl would release Shift.
        capricorn_hold(sim, key == host_key::shift ? down : keys.shift_held,
                       key == host_key::control ? down : keys.control_held);
        return true;
    }
    // A press is complete in itself, so a release has nothing to undo, but it still counts as
    // taken.
    if (!down) return true;
    const auto press = [&](int number) {
        capricorn_press(sim, number, keys.shift_held, keys.control_held);
    };
    for (const named_key& named : named_keys)
        if (named.host_key == key)
            if (const auto number = app.skin.keys.find(named.legend)) press(*number);
    // Letters go as physical keys, so that the HP-75 itself applies Shift and Ctrl to them.
    if (key >= 'a' && key <= 'z')
        press(hp75_key_of(key));
    else if (const int code = code_of(key, keys.shift_held))
        capricorn_type(sim, code);
    return true;
}

std::optional<int> hp75_key_for(const qdq_app& app, int key) {
    // The HP-75's own keys are numbered below 128, so 128 and 129 cannot collide with one. An
    // empty result means that no HP-75 is running, -1 that it has no such key.
    constexpr int shift = 128, control = 129, none = -1;
    if (!capricorn_machine(*app.machine.sim)) return std::nullopt;
    if (key == host_key::shift) return shift;
    if (key == host_key::control) return control;
    for (const named_key& named : named_keys)
        if (named.host_key == key) return app.skin.keys.find(named.legend).value_or(none);
    // A key without a code gives 0, for which hp75_key_of() also gives 0.
    const int number = hp75_key_of(code_of(key, false));
    return number ? number : none;
}

bool hp75_can_type(const qdq_app& app) {
    const hp75_machine* m = capricorn_machine(*app.machine.sim);
    return m && m->memory.rom_loaded;
}

bool hp75_has_character(char32_t character) {
    return (character >= ' ' && character <= '~') || character == '\n' || character == '\r';
}

bool hp75_type(qdq_app& app, char32_t character) {
    constexpr size_t ahead = 16;  // of the program, which takes one after the other
    sim_handle& sim = *app.machine.sim;
    const hp75_machine* m = capricorn_machine(sim);
    // The limit lies below the 63 keys that the queue holds, so a long paste leaves room for keys
    // pressed meanwhile.
    if (!m || m->deep_sleep || m->keyboard.queue.size() >= ahead) return false;
    capricorn_type(sim, character == '\n' ? carriage_return : static_cast<int>(character));
    return true;
}

std::string hp75_shown_text(const qdq_app& app) {
    const auto shown = capricorn_display(*app.machine.sim);
    std::string text;
    for (const uint8_t character : shown->lcd) text += hp75_lcd_character(character);
    return text;
}
