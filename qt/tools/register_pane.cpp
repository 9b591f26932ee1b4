/*
 * Lists the registers of the chosen chip in a tree and lets the selected one be changed in a line
 * below it. refresh() fills the two boxes when they are empty, then reads the rows from the
 * calculator and finds the selected register again by its key. Selecting a row loads its digits;
 * write() sends them back and emits written() if they were accepted. The field's modified flag
 * ties these together: while it is set, refresh() leaves the digits alone.
 */
#include "tools/register_pane.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalBlocker>
#include <QTreeWidget>

#include "tools/mono_font.h"
#include "tools/tool_host.h"

namespace qdq {

void fillFormats(QComboBox& box, qdq_app* app) {
    // The position is the format number that is passed to the bridge, so the order matters, and
    // there must be at least as many names as the calculator reports formats.
    static const char* const names[] = {
        QT_TRANSLATE_NOOP("qdq::RegisterPane", "Raw hex"),
        QT_TRANSLATE_NOOP("qdq::RegisterPane", "Nibbles"),
        QT_TRANSLATE_NOOP("qdq::RegisterPane", "Bytes"),
        QT_TRANSLATE_NOOP("qdq::RegisterPane", "BCD fields"),
        QT_TRANSLATE_NOOP("qdq::RegisterPane", "ASCII (HP-41)"),
    };
    // Later calls keep what was chosen; only a box that was cleared, as by forget(), is filled
    // again.
    if (box.count()) return;
    for (int n = 0; n < qdq_debug_formats(app); ++n) box.addItem(RegisterPane::tr(names[n]));
}

// Setting the same text again would take the cursor from where somebody is about to type.
void showDigits(QLineEdit& edit, const QString& digits) {
    if (edit.text() != digits) edit.setText(digits);
    // setText() resets this flag itself, but equal text skips it, and the field would go on
    // counting as edited.
    edit.setModified(false);
}

RegisterPane::RegisterPane(ToolHost& owner, QWidget* parent) : QWidget(parent), host(owner) {
    chips = new QComboBox;
    formats = new QComboBox;
    all = new QCheckBox(tr("All"));
    all->setToolTip(tr("Show all register fields"));
    tree = new QTreeWidget;
    tree->setHeaderLabels({tr("Register"), tr("Value")});
    tree->setRootIsDecorated(false);
    tree->setUniformRowHeights(true);
    tree->setFont(mono());
    name = new QLabel;
    digits = new QLineEdit;
    digits->setFont(mono());
    writeButton = new QPushButton(tr("Write"));
    // Return in the field already calls write(); in a dialog, an auto-default button would be
    // pressed by it as well.
    writeButton->setAutoDefault(false);
    outcome = new QLabel;
    outcome->setWordWrap(true);
    outcome->hide();
    name->setObjectName("regLabel");
    digits->setObjectName("regEdit");
    writeButton->setObjectName("regWrite");
    outcome->setObjectName("editNote");

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    auto* choices = new QHBoxLayout;
    choices->addWidget(chips, 1);
    choices->addWidget(formats);
    choices->addWidget(all);
    auto* edit = new QHBoxLayout;
    edit->addWidget(name, 1);
    edit->addWidget(digits, 1);
    edit->addWidget(writeButton);
    column->addLayout(choices);
    column->addWidget(tree, 1);
    column->addLayout(edit);
    column->addWidget(outcome);

    // The selection goes before the refresh, so that a key from the old list is not looked for in
    // the new one. Digits that were typed go with it.
    const auto chosen = [this] {
        tree->setCurrentItem(nullptr);
        close();
        refresh();
    };
    // activated comes only from the user, so filling or clearing the boxes does not lead here.
    // toggled also comes from setChecked(), so setAll() refreshes the list when it changes the
    // box.
    connect(chips, &QComboBox::activated, this, chosen);
    connect(formats, &QComboBox::activated, this, chosen);
    connect(all, &QCheckBox::toggled, this, chosen);
    connect(tree, &QTreeWidget::currentItemChanged, this, [this] {
        outcome->hide();
        load();
    });
    connect(writeButton, &QPushButton::clicked, this, &RegisterPane::write);
    connect(digits, &QLineEdit::returnPressed, this, &RegisterPane::write);
    close();
}

// The boxes are emptied because refresh() asks for chips and formats only when there are none.
void RegisterPane::forget() {
    chips->clear();
    formats->clear();
    outcome->hide();
    close();
}

void RegisterPane::setAll(bool on) { all->setChecked(on); }
bool RegisterPane::showsAll() const { return all->isChecked(); }

void RegisterPane::refresh() {
    if (!chips->count())
        for (const auto& chip : qdq_debug_chips(host.app()))
            chips->addItem(QString::fromStdString(chip));
    fillFormats(*formats, host.app());

    // What somebody types stays, and the row that it is for.
    const QSignalBlocker blocker(tree);
    // Taken before rows are deleted or given other registers; -1 when none is selected.
    const int editing = target().key;
    const auto rows = qdq_debug_registers(host.app(), std::max(chips->currentIndex(), 0),
                                          all->isChecked(), std::max(formats->currentIndex(), 0));
    while (tree->topLevelItemCount() > int(rows.size())) delete tree->topLevelItem(0);
    while (tree->topLevelItemCount() < int(rows.size())) tree->addTopLevelItem(new QTreeWidgetItem);
    for (int n = 0; n < int(rows.size()); ++n) {
        const qdq_debug_register& row = rows[size_t(n)];
        QTreeWidgetItem* item = tree->topLevelItem(n);
        item->setText(0, QString::fromStdString(row.label));
        item->setText(1, QString::fromStdString(row.value));
        item->setData(0, Qt::UserRole, row.key);
        // The selection follows the key, not the position: if key 7 moves from row 3 to row 5, row
        // 5 becomes current. As signals are blocked, this loads nothing over typed digits.
        if (editing >= 0 && row.key == editing) tree->setCurrentItem(item);
    }
    tree->resizeColumnToContents(0);
    if (tree->currentItem() && !digits->isModified()) load();  // it may stand still only now
}

// Put together from the widgets at each call, so reading and writing both address what is selected
// at that moment. An empty chip box counts as chip 0.
qdq_debug_target RegisterPane::target() const {
    const QTreeWidgetItem* item = tree->currentItem();
    return {false, std::max(chips->currentIndex(), 0),
            item ? item->data(0, Qt::UserRole).toInt() : -1, all->isChecked()};
}

void RegisterPane::load() {
    const auto value = qdq_debug_edit_read(host.app(), target());
    // Without a value there is nothing to edit, so the field is emptied and disabled.
    if (!value) return close();
    name->setText(QString::fromStdString(value->label));
    showDigits(*digits, QString::fromStdString(value->digits));
    digits->setEnabled(true);
    writeButton->setEnabled(true);
}

void RegisterPane::close() {
    name->setText(tr("Select a register or RAM word to edit"));
    showDigits(*digits, {});
    digits->setEnabled(false);
    writeButton->setEnabled(false);
}

// After a rejection the digits stay and still count as modified, so they can be corrected and a
// refresh does not replace them.
void RegisterPane::write() {
    const bool done = qdq_debug_edit_write(host.app(), target(), digits->text().toStdString());
    outcome->setText(done ? tr("Value written")
                          : tr("Write rejected: check the hexadecimal value and register range"));
    outcome->show();
    if (!done) return;
    // Reset before the signal, so that a refresh it leads to may load what the calculator now
    // holds.
    digits->setModified(false);
    emit written();
}

}  // namespace qdq
