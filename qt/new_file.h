// Asks where a new file shall be, and proposes a name in the folder that was used last.
#pragma once

#include <QString>

class QWidget;

namespace qdq {

// Empty when the user thought better of it.
QString chooseNewFile(QWidget* parent, const QString& title, const QString& filter,
                      const QString& name);

}  // namespace qdq
