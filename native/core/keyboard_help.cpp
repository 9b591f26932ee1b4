// The keyboard reference: which keys of the computer press which keys of the calculator.
#include <algorithm>

#include "core/app.h"
#include "core/host_keys.h"
#include "core/keymap.h"
#include "core/sockets.h"

namespace {
constexpr const char* numbers_first =
    "First the numbers, then what to do with them: 2 Enter 3 + gives 5.\n\n";
constexpr const char* semantic =
    "Digits and + - * / press themselves. A letter presses the function that it stands for: S is "
    "STO, R is RCL. To press keys by the letters printed on them, choose the alphabetic keyboard "
    "in the settings.\n";
constexpr const char* alphabetic =
    "Letters press the keys that are labelled with them; other letters press the function that "
    "they stand for. Digits and + - * / press themselves. For functions first, choose the "
    "semantic keyboard in the settings.\n";
constexpr const char* typed =
    "Type as on any keyboard: what you write appears on the calculator.\n";

// Width of the name column, in characters. "STO" is followed by 7 spaces; a name of 10 characters
// or more still gets one, so that it never runs into the host keys.
constexpr size_t name_width = 10;

// Counts code points, since the names are UTF-8 and std::string counts bytes. Continuation bytes
// look like 10xxxxxx and are skipped: "R↓" has 4 bytes but counts as 2, which keeps the columns
// straight.
size_t characters(const std::string& text) {
    return static_cast<size_t>(
        std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

std::string caps(const qdq_app& app, int code) {
    std::string all;
    for (const int host_key : qd_key_bindings(app, code))
        all += (all.empty() ? "" : ", ") + qd_keymap_host_cap(host_key);
    return all;
}

// Nobody knows what is written on the keys of such a skin.
std::string help_of_pictures(const qdq_app& app) {
    std::string listed;
    // The rules are evaluated with the keys held at this moment, so a rule that depends on a held
    // key is listed by its present branch.
    for (const int host_key : host_keys())
        if (!keys_by_skin(app, host_key).empty())
            listed += (listed.empty() ? "" : ", ") + qd_keymap_host_cap(host_key);
    if (listed.empty())
        return "This skin lists no keys of the computer: press the calculator's keys with the "
               "mouse.\n";
    return "This skin itself lists the keys of the computer that press the calculator's: " +
           listed + ". Press the others with the mouse.\n";
}
}  // namespace

std::string qd_keyboard_help(const qdq_app& app) {
    const auto& keys = qd_keymap(app);
    if (keys.keys().empty()) return help_of_pictures(app);
    std::string text = keys.find("ENTER↑") || keys.find("SAVE↑") ? numbers_first : "";
    const auto& typewriter = sockets().typewriter;
    if (typewriter.present && typewriter.present(app))
        text += typed;
    else
        text += qd_keymap_alphabetic() ? alphabetic : semantic;
    text += '\n';
    for (const auto& key : keys.keys()) {
        // The names come from the keymap in force, but qd_key_bindings expects a code of the
        // faceplate, so the code is translated first. An empty result means that there is no such
        // key. Several keys held together are left out too, because a binding stands for exactly
        // one code.
        const auto pressed = keys_to_press(app, key.code);
        if (pressed.size() != 1) continue;
        const auto host = caps(app, pressed.front());
        if (host.empty()) continue;
        const size_t width = characters(key.name);
        text += key.name + std::string(width < name_width ? name_width - width : 1, ' ') + host;
        text += '\n';
    }
    return text;
}
