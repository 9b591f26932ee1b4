// The keys of a calculator by their names, and which keys of the computer press them. Names are
// spelled the same on all models, for example "ENTER↑", "x≷y", "R↓", "CLx", "←", "−", "." and "7".
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct qd_face;
struct qdq_app;
struct Keyboard;

struct keymap_key {
    int code = 0;  // the calculator's key code
    std::string name;
    char letter = 0;  // that the key has besides: A to E of the Voyagers, all of ALPHA on the HP-41
};

class keymap {
public:
    keymap() = default;
    explicit keymap(std::vector<keymap_key> keys);
    explicit keymap(const Keyboard&);

    const std::vector<keymap_key>& keys() const { return keys_; }
    std::optional<int> find(std::string_view name) const;
    std::optional<int> with_letter(char letter) const;
    // What is pressed to begin an exponent; nothing where a number has none.
    const std::vector<int>& exponent() const { return exponent_; }

    // In the alphabetic scheme letters press the keys labelled with them, in the semantic one the
    // functions that they stand for.
    std::optional<int> pressed_by(int host_key, bool alphabetic) const;

private:
    void bind();
    std::optional<int> meant_by(int host_key, bool alphabetic) const;

    std::vector<keymap_key> keys_;
    std::string digits_ = "0123456789";
    std::vector<int> exponent_;
    std::array<std::vector<std::pair<int, int>>, 2> bound_;  // host key and code, by scheme
};

// Of a model that the program knows by name, for example "41cx"; null for others.
const keymap* qd_keymap_find(std::string_view model);
// By what is written largest on each key of a face, or above it.
keymap keymap_of_face(const qd_face& face);

// What the keys of the open calculator mean now.
const keymap& qd_keymap(const qdq_app& app);
// The keys to hold together for a key of that keymap: itself, except on a board that plays another
// model than the faceplate shows. Empty when the calculator has no such key.
std::vector<int> keys_to_press(const qdq_app& app, int code);

// The calculator key that types a character.
std::optional<int> qd_key_lookup(const qdq_app& app, char character);

// What the skin's own rules say, or else the keymap.
std::vector<int> keys_for_host_key(const qdq_app& app, int host_key);
std::vector<int> keys_by_skin(const qdq_app& app, int host_key);  // its rules alone
// The host keys that press this key now, the best first; at most eight.
std::vector<int> qd_key_bindings(const qdq_app& app, int code);

// For all calculators.
void qd_set_keymap_alphabetic(bool alphabetic);
bool qd_keymap_alphabetic();

// The keyboard as a text for people: how the scheme works, then key by key.
std::string qd_keyboard_help(const qdq_app& app);
