#include "settings.h"

namespace qdq {

QSettings& settings() {
    static QSettings store(QSettings::NativeFormat, QSettings::UserScope, "quenderil-plus",
                           "quenderil-plus");
    return store;
}

}  // namespace qdq
