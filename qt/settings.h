// What the user's choices are kept in between runs. Every read names its own default.
#pragma once

#include <QSettings>

namespace qdq {

QSettings& settings();

}  // namespace qdq
