#pragma once

#include <QFont>

namespace qdq {

// For code, addresses and digits in columns.
inline QFont mono() {
    QFont font("Monospace");
    font.setStyleHint(QFont::TypeWriter);
    return font;
}

}  // namespace qdq
