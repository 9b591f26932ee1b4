#include "settings_dialog.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

#include "bridge/qdq.h"

namespace qdq {

SettingsDialog::SettingsDialog(const Choices& choices, const qdq_app* app, QWidget* parent)
    : QDialog(parent) {
    setWindowTitle(tr("Settings"));
    auto* layout = new QVBoxLayout(this);
    for (const unsigned number : {1, 4, 2048, 8, 16, 32, 64})
        if (const auto label = qdq_option_label(number))
            options[number] = addBox(QString::fromStdString(*label), choices.options[number]);
    sound = addBox(tr("Sound"), choices.sound);
    hostClock = addBox(tr("Clock from the computer"), choices.hostClock);
    bluePrint = addBox(tr("Blue print color"), choices.bluePrint);

    rows = new QFormLayout;
    rows->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    layout->addLayout(rows);
    if (choices.paperFont)
        paper = addChoice(tr("Printer paper:"),
                          {tr("Dot matrix (ROM patterns)"), tr("HP printer font (smooth)")},
                          *choices.paperFont);
    scaling = addChoice(tr("Smooth scaling:"),
                        {tr("Lanczos"), tr("Halftone"), tr("Nearest neighbor")}, choices.scaling);
    resume =
        addChoice(tr("Choose Calculator:"),
                  {tr("Ask whether to resume the latest saved state"),
                   tr("Always resume the latest saved state"), tr("Always start a new calculator")},
                  choices.resume);
    keyboard = addChoice(tr("Keyboard:"), {tr("Semantic"), tr("Alphabetic")}, choices.alphabetic);

    auto* group = new QGroupBox(tr("Disassembler"));
    auto* column = new QVBoxLayout(group);
    dialects = new QButtonGroup(this);
    for (int i = 0; i < qdq_dialect_count(); ++i) {
        auto* button = new QRadioButton(QString::fromStdString(qdq_dialect_description(i)));
        button->setEnabled(qdq_dialect_supported(app, i));
        button->setChecked(i == choices.dialect);
        dialects->addButton(button, i);
        column->addWidget(button);
    }
    column->addWidget(new QLabel(tr("Unavailable dialects use Quenderil for this architecture.")));
    layout->addWidget(group);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    layout->addWidget(buttons);
}

QCheckBox* SettingsDialog::addBox(const QString& text, bool checked) {
    auto* box = new QCheckBox(text);
    box->setChecked(checked);
    layout()->addWidget(box);
    return box;
}

QComboBox* SettingsDialog::addChoice(const QString& text, const QStringList& texts, int current) {
    auto* choice = new QComboBox;
    choice->addItems(texts);
    choice->setCurrentIndex(current);
    rows->addRow(text, choice);
    return choice;
}

Choices SettingsDialog::chosen() const {
    Choices choices;
    for (auto box = options.begin(); box != options.end(); ++box)
        choices.options[box.key()] = box.value()->isChecked();
    choices.sound = sound->isChecked();
    choices.hostClock = hostClock->isChecked();
    choices.bluePrint = bluePrint->isChecked();
    if (paper) choices.paperFont = paper->currentIndex() == 1;
    choices.scaling = scaling->currentIndex();
    choices.resume = resume->currentIndex();
    choices.alphabetic = keyboard->currentIndex() == 1;
    choices.dialect = dialects->checkedId();
    return choices;
}

}  // namespace qdq
