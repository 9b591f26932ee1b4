// Asks an X11 window manager to keep a window's proportions while the user drags its edges. Only
// it can: a program that corrects the size afterwards fights with the mouse.
#pragma once

#include <QSize>

class QWidget;

namespace qdq {

bool windowManagerKeepsAspect();  // on this platform
// The proportions of the whole window; none: it is free. GNOME's window manager knows no part that
// would keep its height, like a menu bar.
void setWindowAspect(const QWidget& window, QSize proportions);

// The user has asked for the window, elsewhere. Window managers that let no program take the
// keyboard by itself would only say that it is ready.
bool activateForUser(const QWidget& window);

// The user may be dragging an edge of the window: to resize it now would be to fight, too.
bool mouseButtonHeld(const QWidget& window);

}  // namespace qdq
