// Asks where a new file shall be, and proposes a name in the folder that was used last.
#pragma once

#include <QString>

class QFileDialog;
class QWidget;

namespace qdq {

// The dialog is for a file to be written, and asks before it writes over another one. Those of GTK
// desktops would only look for the name as it was typed, before it gets its ending.
void forNewFile(QFileDialog&);

// Empty when the user thought better of it.
QString chooseNewFile(QWidget* parent, const QString& title, const QString& filter,
                      const QString& name);

}  // namespace qdq
