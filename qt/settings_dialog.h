// All of the user's general choices in one dialog. It shows the choices that it is given, and has
// those that the user made when it is accepted.
#pragma once

#include <QDialog>
#include <QMap>
#include <optional>

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QFormLayout;

struct qdq_app;

namespace qdq {

struct Choices {
    QMap<unsigned, bool> options;  // of the window, by their numbers
    bool sound = true;
    bool hostClock = true;
    bool bluePrint = false;
    std::optional<bool> paperFont;  // nothing where there is no choice
    int scaling = 0;
    int resume = 0;  // 0: ask, 1: always, 2: never
    bool alphabetic = false;
    int dialect = 0;
};

class SettingsDialog : public QDialog {
    Q_OBJECT

public:
    // The calculator tells which dialects it has; there may be none.
    SettingsDialog(const Choices& choices, const qdq_app* app, QWidget* parent);
    Choices chosen() const;

private:
    QCheckBox* addBox(const QString& text, bool checked);
    QComboBox* addChoice(const QString& label, const QStringList& texts, int current);

    QFormLayout* rows;
    QMap<unsigned, QCheckBox*> options;
    QCheckBox *sound, *hostClock, *bluePrint;
    QComboBox *paper = nullptr, *scaling, *resume, *keyboard;
    QButtonGroup* dialects;
};

}  // namespace qdq
