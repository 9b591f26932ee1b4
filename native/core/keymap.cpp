/*
 * Turns keys of the computer into key codes of the calculator. A keymap comes from the keyboard of
 * a known model or from the legends of a face, and its constructor works out the bindings of both
 * schemes at once, so that a later press only searches a list. For a press the rules of the skin
 * come first, then the hooks in sockets(), then the keymap in force, whose codes are translated
 * when the board plays another model. The reverse question, which host keys press a given key, is
 * answered by trying each host key on that same path, so it follows the settings and the keys held
 * at the moment.
 */
#include "core/keymap.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "base/keyboards.h"
#include "base/text.h"
#include "core/app.h"
#include "core/host_keys.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "engine/lowpower/lowpower.h"
#include "face/face.h"
#include "face/kml.h"

namespace {
constexpr size_t most_bindings = 8;

// Faces spell and space their legends differently: "R ↓", "LAST x".
struct Spelling {
    std::string_view name;
    std::vector<std::string_view> others;
};
// The first entry that matches wins, and its name replaces the legend. Entries without other
// spellings still serve: they bring a legend that differs only in case or spaces to the one name
// that find() compares exactly.
const std::vector<Spelling>& spellings() {
    static const std::vector<Spelling> table{
        {"ENTER↑", {"ENTER", "ENTER^", "ENT↑"}},
        {"x≷y", {"x⇄y", "x⇆y", "x↔y", "x<>y"}},
        {"−", {"–", "-"}},
        {"×", {"✕", "x", "*"}},
        {"÷", {"/"}},
        {".", {"•", "·", "∙"}},
        {"√x", {"√"}},
        {"1/x", {"¹/x"}},
        {"yˣ", {"y^x"}},
        {"LSTx", {"LASTx"}},
        {"CLx", {}},
        {"R↓", {}},
        {"STO", {}},
        {"RCL", {}},
        {"CHS", {}},
        {"EEX", {}},
        {"R/S", {}},
    };
    return table;
}

// Spaces go before the comparison, so "R ↓" becomes "R↓". A legend that is not in the table is
// returned without its spaces, but otherwise as the face has it.
std::string name_of_legend(std::string_view legend) {
    std::string text;
    std::copy_if(legend.begin(), legend.end(), std::back_inserter(text),
                 [](char c) { return c != ' '; });
    for (const auto& spelling : spellings()) {
        const auto same = [&](std::string_view other) { return equal_ignoring_case(text, other); };
        if (same(spelling.name) ||
            std::any_of(spelling.others.begin(), spelling.others.end(), same))
            return std::string(spelling.name);
    }
    return text;
}

// The text lies on the key at rest.
bool decorates(const qd_face_item& item, const qd_face_key& key) {
    // Art of a key belongs to it by code, wherever it lies, and only state 0 counts. Other text
    // belongs to the key whose area contains its anchor, edges included, unless it depends on a
    // switch.
    if (item.key_art) return item.key_code == key.code && item.key_state == 0;
    return !item.switch_index && item.x >= key.hit.x && item.x <= key.hit.right() &&
           item.y >= key.hit.y && item.y <= key.hit.bottom();
}

// Above a key that says nothing itself.
std::string legend_above(const qd_face& face, const qd_face_key& key) {
    // Takes the lowest centred text that is still above the key, y growing downwards. For a key 40
    // wide and 30 high, the text must be less than 10 from the middle and less than 18 above the
    // top edge.
    const qd_face_item* nearest = nullptr;
    for (const auto& item : face.items) {
        const double distance = key.hit.y - item.y;
        if (item.kind == QD_ITEM_TEXT && item.align == QD_ALIGN_CENTER && !item.key_art &&
            std::abs(item.x - key.hit.x - key.hit.w / 2) < key.hit.w / 4 && distance > 0 &&
            distance < key.hit.h * 0.6 && (!nearest || item.y > nearest->y))
            nearest = &item;
    }
    return nearest ? nearest->text : std::string();
}

std::vector<keymap_key> named_keys(const Keyboard& keyboard) {
    std::vector<keymap_key> keys;
    for (const auto& key : keys_of(keyboard))
        keys.push_back({key.code, std::string(key.name), key.letter});
    return keys;
}

// Follows the conditions of a rule recursively and appends the codes in order. Each condition is
// decided by keys_down, so the same rule can give other keys while one is held. Commands of other
// kinds add nothing.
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

bool is_character(int host_key) { return host_key >= ' ' && host_key <= '~'; }
}  // namespace

keymap::keymap(std::vector<keymap_key> keys) : keys_(std::move(keys)) {
    if (const auto eex = find("EEX")) exponent_ = {*eex};
    bind();
}

keymap::keymap(const Keyboard& keyboard)
    : keys_(named_keys(keyboard)), digits_(keyboard.digits), exponent_(keyboard.exponent) {
    // A single EEX key replaces the sequence that the keyboard gives for an exponent. The search
    // needs keys_ filled, and bind() needs both keys_ and digits_, so they come in this order.
    if (const auto eex = find("EEX")) exponent_ = {*eex};
    bind();
}

std::optional<int> keymap::find(std::string_view name) const {
    for (const auto& key : keys_)
        if (key.name == name) return key.code;
    return std::nullopt;
}

std::optional<int> keymap::with_letter(char letter) const {
    for (const auto& key : keys_)
        if (key.letter == letter) return key.code;
    return std::nullopt;
}

// Tries the readings of a host key from the most to the least specific and takes the first that
// names an existing key: digit, then label (alphabetic scheme only), then known meanings, then the
// first letter of a name.
std::optional<int> keymap::meant_by(int host_key, bool alphabetic) const {
    if (is_character(host_key)) {
        const char character = upper_case(static_cast<char>(host_key));
        const std::string_view name(&character, 1);
        // Digits come before labels, so a letter that the keyboard counts among its digits types
        // that digit in both schemes.
        if (digits_.find(character) != std::string::npos)
            if (const auto key = find(name)) return key;
        if (alphabetic) {
            if (const auto key = with_letter(character)) return key;
            if (character >= 'A' && character <= 'Z')
                if (const auto key = find(name)) return key;
        }
    }
    for (const auto meaning : meanings_of(host_key))
        if (const auto key = find(meaning)) return key;
    // The last resort takes the first key, in the order of keys_, whose name begins with the
    // letter. That order therefore decides between names with the same initial.
    if (host_key >= 'a' && host_key <= 'z')
        for (const auto& key : keys_)
            if (!key.name.empty() &&
                upper_case(key.name.front()) == upper_case(static_cast<char>(host_key)) &&
                key.name != "ENTER↑")  // where EEX is no key of its own, E is not ENTER
                return key.code;
    return std::nullopt;
}

void keymap::bind() {
    // The scheme is the index: 0 semantic, 1 alphabetic. Host keys without a meaning are not
    // stored, and pressed_by() returns nothing for them.
    for (const bool alphabetic : {false, true})
        for (const int host_key : host_keys())
            if (const auto code = meant_by(host_key, alphabetic))
                bound_[alphabetic].emplace_back(host_key, *code);
}

std::optional<int> keymap::pressed_by(int host_key, bool alphabetic) const {
    for (const auto& [host, code] : bound_[alphabetic])
        if (host == host_key) return code;
    return std::nullopt;
}

const keymap* qd_keymap_find(std::string_view model) {
    // Built once per keyboard, so model names that share a keyboard share the keymap. Nodes of a
    // std::map do not move, which keeps the returned pointers valid when others are added;
    // qd_keymap() hands out references to them.
    static std::map<const Keyboard*, keymap> known;
    const Keyboard* keyboard = keyboard_of(model);
    if (!keyboard) return nullptr;
    return &known.try_emplace(keyboard, *keyboard).first->second;
}

keymap keymap_of_face(const qd_face& face) {
    std::vector<keymap_key> keys;
    for (const auto& key : face.keys) {
        double largest = 0;
        std::string legend;
        for (const auto& item : face.items) {
            if (item.kind != QD_ITEM_TEXT || !decorates(item, key)) continue;
            // Larger text discards what was gathered, and text of equal size is appended in the
            // order of the face. Sizes 8 "x", 12 "E", 12 "N", 12 "T" give "ENT".
            if (item.text_size > largest) legend.clear();
            largest = std::max(largest, item.text_size);
            // A tall key has its word letter by letter.
            if (item.text_size == largest) legend += item.text;
        }
        if (legend.empty()) legend = legend_above(face, key);
        // A key without any legend is left out and cannot be found by name. Keys from a face have
        // no letter, so with_letter() does not find them either.
        if (!legend.empty()) keys.push_back({key.code, name_of_legend(legend)});
    }
    return keymap(std::move(keys));
}

const keymap& qd_keymap(const qdq_app& app) {
    // The skin's own keymap serves when the board plays the model of the faceplate, names none, or
    // plays one without a known keyboard.
    const auto played = qd_lp_active_model(*app.machine.sim);
    if (!played.empty() && played != app.skin.kml.model)
        if (const keymap* keys = qd_keymap_find(played)) return *keys;
    return app.skin.keys;
}

std::vector<int> keys_to_press(const qdq_app& app, int code) {
    // Compares addresses, not contents: when the keymap in force is the skin's own object, its
    // codes are already those of the faceplate.
    if (&qd_keymap(app) == &app.skin.keys) return {code};
    return qd_lp_model_keys(*app.machine.sim, code);
}

std::optional<int> qd_key_lookup(const qdq_app& app, char character) {
    const keymap& keys = qd_keymap(app);
    if (const auto key = keys.with_letter(character)) return key;
    return keys.pressed_by(character, false);
}

std::vector<int> keys_by_skin(const qdq_app& app, int host_key) {
    std::vector<int> keys;
    // Rules for the same host key are tried in order until one gives keys; the later ones are then
    // ignored.
    for (const auto& rule : app.skin.kml.scancodes)
        if (rule.scancode == host_key && keys.empty()) collect(app, rule.commands, keys);
    return keys;
}

std::vector<int> keys_for_host_key(const qdq_app& app, int host_key) {
    if (auto keys = keys_by_skin(app, host_key); !keys.empty()) return keys;
    // A hook that returns nothing passes the key on. A negative code uses it up without pressing
    // anything, and any other code is pressed as it is, without keys_to_press().
    for (const auto meaning : sockets().host_key_meanings)
        if (const auto key = meaning(app, host_key))
            return *key < 0 ? std::vector<int>{} : std::vector{*key};
    const auto key = qd_keymap(app).pressed_by(host_key, settings().alphabetic_keys);
    return key ? keys_to_press(app, *key) : std::vector<int>{};
}

std::vector<int> qd_key_bindings(const qdq_app& app, int code) {
    std::vector<int> bound;
    for (const int host_key : host_keys()) {
        if (bound.size() == most_bindings) break;
        // Only a host key that presses this one key alone counts, not one that presses it together
        // with others.
        if (keys_for_host_key(app, host_key) == std::vector{code}) bound.push_back(host_key);
    }
    return bound;
}

void qd_set_keymap_alphabetic(bool alphabetic) { settings().alphabetic_keys = alphabetic; }
bool qd_keymap_alphabetic() { return settings().alphabetic_keys; }
