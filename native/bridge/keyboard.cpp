#include "bridge/keyboard.h"

#include "core/app.h"
#include "core/appearance.h"
#include "core/keymap.h"

void qdq_set_keymap_scheme(qdq_app* app, bool alphabetic) {
    qd_set_keymap_alphabetic(alphabetic);
    if (app) qd_keymap_labels_refresh(*app);
}
bool qdq_keymap_alphabetic() { return qd_keymap_alphabetic(); }
std::string qdq_keyboard_help(const qdq_app* app) {
    return app ? qd_keyboard_help(*app) : std::string();
}
