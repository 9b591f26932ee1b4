#include "core/keymap.h"

#include <algorithm>
#include <map>
#include <optional>
#include <string_view>

#include "base/text.h"
#include "core/app.h"
#include "face/face.h"
#include "face/kml.h"

namespace {
// Legends that a host key stands for, the best first, as faces spell them.
struct host_key_meaning {
    int host_key;
    std::vector<std::string_view> legends;
};
const std::vector<host_key_meaning>& meanings() {
    static const std::vector<host_key_meaning> table{
        {'-', {"−", "–"}},
        {'*', {"×", "✕", "x"}},
        {'/', {"÷"}},
        {'.', {"•", "·", "∙"}},
        {',', {".", "•", "·", "∙"}},
        {13, {"ENTER", "ENTER↑", "="}},
        {8, {"←", "BSP", "CLx", "CL", "C"}},
        {127, {"CLx", "CL", "C", "←"}},
        {27, {"CLx", "CL", "C"}},
        {'c', {"CHS"}},
        {'d', {"R↓"}},
        {'e', {"EEX"}},
        {'l', {"LASTx", "LSTx"}},
        {'q', {"√x", "√"}},
        {'r', {"RCL"}},
        {'s', {"STO"}},
        {'x', {"x≷y", "x⇄y", "x⇆y", "x↔y", "x<>y"}},
    };
    return table;
}

// Faces space their legends differently: "R ↓", "LAST x".
std::string without_spaces(std::string_view text) {
    std::string result;
    std::copy_if(text.begin(), text.end(), std::back_inserter(result),
                 [](char c) { return c != ' '; });
    return result;
}

const keymap_entry* with_legend(const keymap& keys, std::string_view legend) {
    const auto it = std::find_if(keys.begin(), keys.end(), [&](const auto& key) {
        return equal_ignoring_case(without_spaces(key.legend), legend);
    });
    return it == keys.end() ? nullptr : &*it;
}

bool is_printable(int host_key) { return host_key > 32 && host_key < 127; }

// The text lies on the key at rest.
bool decorates(const qd_face_item& item, const qd_face_key& key) {
    if (item.key_art) return item.key_code == key.code && item.key_state == 0;
    return !item.switch_index && item.x >= key.hit.x && item.x <= key.hit.right() &&
           item.y >= key.hit.y && item.y <= key.hit.bottom();
}

void collect(const qdq_app& app, const std::vector<kml_command_t>& commands,
             std::vector<int>& keys) {
    const auto& down = app.machine.keys_down;
    for (const auto& command : commands) {
        if (command.kind == kml_command_kind::map) {
            keys.push_back(command.arg2);
        } else if (command.kind == kml_command_kind::ifpressed) {
            const bool pressed = std::find(down.begin(), down.end(), command.arg) != down.end();
            collect(app, pressed ? command.then_list : command.else_list, keys);
        }
    }
}
}  // namespace

keymap keymap_of_face(const qd_face& face) {
    keymap keys;
    for (const auto& key : face.keys) {
        double largest = 0;
        std::string legend;
        for (const auto& item : face.items) {
            if (item.kind != QD_ITEM_TEXT || !decorates(item, key)) continue;
            if (item.text_size > largest) legend.clear();
            largest = std::max(largest, item.text_size);
            // A tall key has its word letter by letter.
            if (item.text_size == largest) legend += item.text;
        }
        if (!legend.empty()) keys.push_back({key.code, legend});
    }
    return keys;
}

int key_for_host_key(const keymap& keys, int host_key) {
    if (is_printable(host_key)) {
        const auto character = static_cast<char>(host_key);
        if (const auto* key = with_legend(keys, {&character, 1})) return key->code;
    }
    for (const auto& meaning : meanings())
        if (meaning.host_key == host_key)
            for (const auto legend : meaning.legends)
                if (const auto* key = with_legend(keys, legend)) return key->code;
    if (host_key >= 'a' && host_key <= 'z')
        for (const auto& key : keys)
            if (!key.legend.empty() && (key.legend.front() | 0x20) == host_key) return key.code;
    return -1;
}

std::vector<int> keys_for_host_key(const qdq_app& app, int host_key) {
    for (const auto& rule : app.skin.kml.scancodes)
        if (rule.scancode == host_key) {
            std::vector<int> keys;
            collect(app, rule.commands, keys);
            if (!keys.empty()) return keys;
        }
    const int key = key_for_host_key(app.skin.keys, host_key);
    return key < 0 ? std::vector<int>{} : std::vector<int>{key};
}
