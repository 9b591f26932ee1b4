/*
 * Keeps one store for the whole program, made on first use.
 */
#include "settings.h"

namespace qdq {

QSettings& settings() {
    static QSettings store(QSettings::NativeFormat, QSettings::UserScope, "quenderil-plus",
                           "quenderil-plus");
    return store;
}

// An option's number is its key, so renumbering would lose saved choices.
Setting<bool> setting::option(qdq_option option) {
    constexpr unsigned onAtFirst = qdq_auto_save | qdq_save_on_exit | qdq_title_bar | qdq_menu_bar;
    return {QString("options/%1").arg(int(option)), (option & onAtFirst) != 0};
}

}  // namespace qdq
