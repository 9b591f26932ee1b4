// Texts from outside as texts of menus.
#pragma once

#include <QString>
#include <string>

namespace qdq {

// Shows "&" itself, not the letter behind it underlined.
inline QString literally(QString text) { return text.replace('&', "&&"); }
inline QString literally(const std::string& text) {
    return literally(QString::fromStdString(text));
}

}  // namespace qdq
