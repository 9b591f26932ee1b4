// What the user's choices are kept in between runs: each with its key, its type and its default.
#pragma once

#include <QByteArray>
#include <QSettings>
#include <QStringList>

#include "bridge/ui_tables.h"

namespace qdq {

QSettings& settings();

template <class T>
struct Setting {
    QString key;
    T byDefault{};

    T get() const {
        return settings().value(key, QVariant::fromValue(byDefault)).template value<T>();
    }
    // To add something to: another window of the program may have added to it, too.
    T latest() const {
        settings().sync();
        return get();
    }
    void set(const T& value) const { settings().setValue(key, QVariant::fromValue(value)); }
    void forget() const { settings().remove(key); }
    // For what is kept for each model, or for each window.
    Setting of(const QString& which) const { return {key + '/' + which, byDefault}; }
};

namespace setting {

// --- The window ---
inline const Setting<QByteArray> windowPlace{"window/geometry"};
inline const Setting<QByteArray> toolPlace{"tool"};  // of a tool window, by its title
inline const Setting<QString> last{"last"};          // the calculator that was open
inline const Setting<QStringList> recent{"recent"};
inline const Setting<bool> proportions{"proportions", false};
inline const Setting<int> scaling{"scaling", 0};  // a FaceWidget::Scaling
Setting<bool> option(qdq_option);

// --- Of a model ---
inline const Setting<QString> variant{"variant"};  // the folder of its skin
inline const Setting<bool> magnify{"magnify", false};
inline const Setting<bool> compact{"compact", false};
inline const Setting<bool> keymapLabels{"keymapLabels", false};
inline const Setting<QString> overlay{"overlay"};  // its name or file; "-" for none
inline const Setting<double> speed{"speed", 1};
inline const Setting<double> zoom{"zoom", 0};                        // 0: never chosen
inline const Setting<QString> lockedOrientation{"orientationLock"};  // "L", "P" or none
inline const Setting<QString> shownOrientation{"shownOrientation"};  // the same
inline const Setting<QByteArray> backLabelPlace{"backLabel"};

// --- All calculators ---
inline const Setting<bool> sound{"sound", true};
inline const Setting<bool> hostClock{"settings/hostClock", true};
inline const Setting<bool> alphabeticKeys{"settings/alphaKeys", false};
inline const Setting<int> dialect{"settings/dialect", 0};
inline const Setting<QString> hp41Font{"display/hp41Font"};
inline const Setting<QString> hp75Font{"display/hp75Font"};
inline const Setting<QString> hp75Size{"display/hp75Size"};  // "80x25"
inline const Setting<bool> hp75Hints{"display/hp75Hints", false};
inline const Setting<bool> keepAwake{"rezirorev/disableSleep", false};
inline const Setting<bool> guise{"rezirorev/showKeys", true};

// --- Modules ---
inline const Setting<QString> recentModules{"modules/recents"};  // names of files, a line each

// --- The devices on an HP-75's loop ---
inline const Setting<unsigned> hpilDevices{"hp75/HpilDevices"};  // which are on it
inline const Setting<QString> hpilDisc1{"hp75/HpilDisc1"};
inline const Setting<QString> hpilDisc2{"hp75/HpilDisc2"};
inline const Setting<bool> hpilDisc1ReadOnly{"hp75/HpilDisc1ReadOnly"};
inline const Setting<bool> hpilDisc2ReadOnly{"hp75/HpilDisc2ReadOnly"};
inline const Setting<QString> hpilDosIn{"hp75/HpilDosIn"};
inline const Setting<QString> hpilDosOut{"hp75/HpilDosOut"};

// --- Tools ---
inline const Setting<bool> editRegisters{"stack/editMode", false};

// --- Paper ---
inline const Setting<bool> bluePrint{"settings/bluePrint", false};
inline const Setting<bool> paperFont{"settings/paperFont", true};
inline const Setting<bool> paperFont41{"settings/paperFont41", false};  // of an HP-41's printer

}  // namespace setting
}  // namespace qdq
