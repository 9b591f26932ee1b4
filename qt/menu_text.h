// Texts from outside as texts of menus.
#pragma once

#include <QString>

namespace qdq {

// Shows "&" itself, not the letter behind it underlined.
inline QString literally(QString text) { return text.replace('&', "&&"); }

}  // namespace qdq
