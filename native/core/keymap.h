// Which keys of the calculator a host key presses.
#pragma once

#include <string>
#include <vector>

struct kml_t;
struct qd_face;
struct qdq_app;

struct keymap_entry {
    int code = 0;        // the calculator's key code
    std::string legend;  // as printed on the key, for example "ENTER↑", "CHS" or "7"
};
using keymap = std::vector<keymap_entry>;

// The keys of a face by what is written largest on each.
keymap keymap_of_face(const qd_face& face);

// The calculator key for a host key: the one with that character or that meaning, or for a letter
// the first one that begins with it. -1 when there is none.
int key_for_host_key(const keymap& keys, int host_key);

// What the skin's own rules say, or else the keymap.
std::vector<int> keys_for_host_key(const qdq_app& app, int host_key);
