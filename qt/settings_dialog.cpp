/*
 * Fills one page of controls from the stored settings and writes them back only when the dialog is
 * accepted. Each control leaves a closure in keeps that reads it and stores its value; accept()
 * runs them all, while Cancel runs none, so there is nothing to undo. A control that is not shown
 * leaves no closure, and its stored value stays as it was.
 */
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
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QWheelEvent>

#include "bridge/qdq.h"
#include "paper_font.h"

namespace qdq {
namespace {

// The wheel is for the page. On its way it would choose whatever the pointer comes to lie on.
struct Choice : QComboBox {
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};

}  // namespace

SettingsDialog::SettingsDialog(const qdq_app* app, QWidget* parent)
    : QDialog(parent), page(new QWidget), column(new QVBoxLayout(page)), rows(new QFormLayout) {
    setWindowTitle(tr("Settings"));
    settings().sync();  // OK keeps all that is shown, also what another window has changed
    for (const qdq_option option : {qdq_always_on_top, qdq_single_instance, qdq_window_per_model,
                                    qdq_auto_save, qdq_save_on_exit, qdq_title_bar, qdq_menu_bar})
        if (const auto label = qdq_option_label(option))
            addBox(QString::fromStdString(*label), setting::option(option));
    addBox(tr("Sound"), setting::sound);
    addBox(tr("Clock from the computer"), setting::hostClock);
    addBox(tr("Blue print color"), setting::bluePrint);

    rows->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    column->addLayout(rows);
    if (paperFontAvailable() && (!app || qdq_paper_font_applies(app))) {
        // The reference is bound to one of the two global settings, so the closure that captures
        // it stays valid after the constructor. The bool doubles as the index: false is 0, the ROM
        // patterns, and true is 1, the smooth font.
        const auto& font = qdq_paper_font_optional(app) ? setting::paperFont41 : setting::paperFont;
        addChoice(tr("Printer paper:"),
                  {tr("Dot matrix (ROM patterns)"), tr("HP printer font (smooth)")}, font.get(),
                  [&font](int chosen) { font.set(chosen == 1); });
    }
    // The index itself is stored, so the order of these texts must stay that of
    // FaceWidget::Scaling.
    addChoice(tr("Smooth scaling:"), {tr("Lanczos"), tr("Halftone"), tr("Nearest neighbor")},
              setting::scaling.get(), [](int chosen) { setting::scaling.set(chosen); });
    addResume();
    addChoice(tr("Keyboard:"), {tr("Semantic"), tr("Alphabetic")}, setting::alphabeticKeys.get(),
              [](int chosen) { setting::alphabeticKeys.set(chosen == 1); });
    addDialects(app);

    auto* scroll = new QScrollArea;
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setWidgetResizable(true);
    scroll->setWidget(page);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(scroll);
    layout->addWidget(buttons);
}

// Everything is in view where the screen has room for it.
void SettingsDialog::showEvent(QShowEvent* event) {
    constexpr int frame = 40;
    auto* scroll = findChild<QScrollArea*>();
    const QSize beside = layout()->totalSizeHint() - scroll->sizeHint();
    const QSize whole = page->sizeHint() + beside;
    const int tallest = screen()->availableSize().height() - frame;
    // Only a page too tall for the screen needs a scroll bar, whose width is added so that it
    // takes none from the page. With 1080 pixels available, tallest is 1040: a dialog of 1200 is
    // cut to 1040 and widened, one of 700 keeps its height.
    const int bar = whole.height() > tallest ? scroll->verticalScrollBar()->sizeHint().width() : 0;
    resize(whole.width() + bar, std::min(whole.height(), tallest));
    QDialog::showEvent(event);
}

void SettingsDialog::addBox(const QString& text, const Setting<bool>& setting) {
    auto* box = new QCheckBox(text);
    box->setChecked(setting.get());
    column->addWidget(box);
    // Copies the setting as well as the pointer: what option() returns is a temporary, long gone
    // when OK is pressed.
    keeps += [=] { setting.set(box->isChecked()); };
}

void SettingsDialog::addChoice(const QString& text, const QStringList& texts, int current,
                               std::function<void(int)> keep) {
    auto* choice = new Choice;
    choice->addItems(texts);
    choice->setCurrentIndex(current);
    rows->addRow(text, choice);
    keeps += [choice, keep = std::move(keep)] { keep(choice->currentIndex()); };
}

// Shows two options as one choice of three. If both are stored as true, never wins. Keeping writes
// both, so at most one is true afterwards: 1 sets always and clears never, 2 does the reverse, 0
// clears both.
void SettingsDialog::addResume() {
    const auto always = setting::option(qdq_always_resume), never = setting::option(qdq_always_new);
    addChoice(tr("Choose Calculator:"),
              {tr("Ask whether to resume the latest saved state"),
               tr("Always resume the latest saved state"), tr("Always start a new calculator")},
              never.get()    ? 2
              : always.get() ? 1
                             : 0,
              [=](int chosen) {
                  always.set(chosen == 1);
                  never.set(chosen == 2);
              });
}

void SettingsDialog::addDialects(const qdq_app* app) {
    auto* group = new QGroupBox(tr("Disassembler"));
    auto* layout = new QVBoxLayout(group);
    auto* dialects = new QButtonGroup(this);
    for (int i = 0; i < qdq_dialect_count(); ++i) {
        auto* button = new QRadioButton(QString::fromStdString(qdq_dialect_description(i)));
        button->setEnabled(qdq_dialect_supported(app, i));
        // The current dialect is checked even where its button is disabled, so OK stores it again
        // unless another is chosen. The id given below is the index that checkedId() returns.
        button->setChecked(i == qdq_dialect_get());
        dialects->addButton(button, i);
        layout->addWidget(button);
    }
    layout->addWidget(new QLabel(tr("Unavailable dialects use Quenderil for this architecture.")));
    column->addWidget(group);
    keeps += [dialects] { setting::dialect.set(dialects->checkedId()); };
}

// Stores first, so that whoever waits for the dialog to close finds the new values.
void SettingsDialog::accept() {
    for (const auto& keep : keeps) keep();
    QDialog::accept();
}

}  // namespace qdq
