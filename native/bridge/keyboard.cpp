/*
 * Passes the choice of keyboard scheme and requests for the help text on to the core. A
 * renumbering at one of the keys checked below stops the build.
 */
#include "bridge/keyboard.h"

#include "core/app.h"
#include "core/appearance.h"
#include "core/host_keys.h"
#include "core/keymap.h"

// Both sides count the keys between these alike.
static_assert(int{qdq_key_backspace} == host_key::backspace && int{qdq_key_tab} == host_key::tab &&
              int{qdq_key_enter} == host_key::enter && int{qdq_key_escape} == host_key::escape &&
              int{qdq_key_space} == host_key::space && int{qdq_key_delete} == host_key::del &&
              int{qdq_key_f1} == host_key::f1 && int{qdq_key_page_down} == host_key::page_down &&
              int{qdq_key_ctrl_delete} == host_key::ctrl_delete &&
              int{qdq_key_shift_f1} == host_key::shift_f1 &&
              int{qdq_key_caps_lock} == host_key::caps_lock);

void qdq_set_keymap_scheme(qdq_app* app, bool alphabetic) {
    qd_set_keymap_alphabetic(alphabetic);
    // The scheme is already set by then, even without a calculator; the labels have to follow it,
    // or they would show the old one.
    if (app) qd_keymap_labels_refresh(*app);
}
std::string qdq_keyboard_help(const qdq_app* app) {
    return app ? qd_keyboard_help(*app) : std::string();
}
