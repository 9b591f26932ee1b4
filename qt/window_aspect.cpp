/*
 * Does on X11 what needs the window manager or the X server directly: it fixes a window's
 * proportions, asks for its activation and reads the mouse buttons. All of it goes over Qt's own
 * connection, which is null on other platforms; the functions then do nothing or return false.
 * Those that take a window also need its native window to exist, and internalWinId() tells this
 * without creating one. Replies are allocated by xcb and released with free().
 */
#include "window_aspect.h"

#include <xcb/xcb.h>

#include <QGuiApplication>
#include <QWidget>
#include <array>
#include <cstdlib>
#include <memory>

namespace qdq {
namespace {

// WM_NORMAL_HINTS, as the conventions for X11 clients lay it out.
enum Hint {
    // Positions in an array of 32-bit words, not flag values.
    Flags,
    MinAspectWidth = 11,
    MinAspectHeight,
    MaxAspectWidth,
    MaxAspectHeight,
    HintCount = 18
};
constexpr uint32_t hasAspect = 1 << 7, hasBase = 1 << 8;

xcb_connection_t* connection() {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

}  // namespace

bool windowManagerKeepsAspect() { return connection(); }

void setWindowAspect(const QWidget& window, QSize proportions) {
    xcb_connection_t* x11 = connection();
    if (!x11 || !window.internalWinId()) return;
    const auto id = xcb_window_t(window.internalWinId());
    const auto cookie = xcb_get_property(x11, false, id, XCB_ATOM_WM_NORMAL_HINTS,
                                         XCB_ATOM_WM_SIZE_HINTS, 0, HintCount);
    const std::unique_ptr<xcb_get_property_reply_t, decltype(&free)> reply(
        xcb_get_property_reply(x11, cookie, nullptr), free);
    // Hints that are absent or of another size are left alone, as the code below copies exactly 18
    // words, 72 bytes.
    if (!reply || reply->format != 32 ||
        xcb_get_property_value_length(reply.get()) != HintCount * 4)
        return;

    std::array<uint32_t, HintCount> before, hints;
    memcpy(before.data(), xcb_get_property_value(reply.get()), sizeof before);
    hints = before;
    // With a base size, window managers subtract it before they compare proportions; without it,
    // the ratio holds for the whole window. An empty size leaves both flags off and so lifts the
    // restriction.
    hints[Flags] &= ~(hasAspect | hasBase);
    if (!proportions.isEmpty()) {
        hints[Flags] |= hasAspect;
        // Equal limits allow a single ratio: 3 by 4 gives 3/4 as both the smallest and the
        // largest.
        hints[MinAspectWidth] = hints[MaxAspectWidth] = uint32_t(proportions.width());
        hints[MinAspectHeight] = hints[MaxAspectHeight] = uint32_t(proportions.height());
    }
    // Writing the same hints again would still notify the window manager.
    if (hints == before) return;
    xcb_change_property(x11, XCB_PROP_MODE_REPLACE, id, XCB_ATOM_WM_NORMAL_HINTS,
                        XCB_ATOM_WM_SIZE_HINTS, 32, HintCount, hints.data());
    xcb_flush(x11);
}

bool activateForUser(const QWidget& window) {
    xcb_connection_t* x11 = connection();
    if (!x11 || !window.internalWinId()) return false;
    xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x11)).data->root;
    static constexpr char name[] = "_NET_ACTIVE_WINDOW";
    const auto cookie = xcb_intern_atom(x11, false, sizeof name - 1, name);
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&free)> atom(
        xcb_intern_atom_reply(x11, cookie, nullptr), free);
    if (!atom) return false;
    constexpr uint32_t byUser = 2;  // what programs ask for themselves may be refused
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = xcb_window_t(window.internalWinId());
    event.type = atom->atom;
    event.data.data32[0] = byUser;
    // The message names the window but goes to the root window, where the window manager listens
    // with these masks.
    xcb_send_event(x11, false, root,
                   XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                   reinterpret_cast<const char*>(&event));
    xcb_flush(x11);
    // Tells that the request was sent, not that the window became active.
    return true;
}

bool mouseButtonHeld(const QWidget& window) {
    xcb_connection_t* x11 = connection();
    if (!x11 || !window.internalWinId()) return false;
    const auto cookie = xcb_query_pointer(x11, xcb_window_t(window.internalWinId()));
    const std::unique_ptr<xcb_query_pointer_reply_t, decltype(&free)> reply(
        xcb_query_pointer_reply(x11, cookie, nullptr), free);
    // Asks the server for the state at this moment, independent of the events Qt has handled. The
    // wheel's buttons, 4 and 5, do not count.
    return reply && reply->mask & (XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_2 | XCB_BUTTON_MASK_3);
}

}  // namespace qdq
