/*
 * Shows the calculator's stack, flags, registers and matrices, and lets them be edited. A timer
 * calls for a refresh, which compares the rows just read with the last ones and stops if they are
 * equal. The widgets are built anew only when the calculator or the shape of the rows changes;
 * otherwise showRows() puts new values into those that exist. Edits go through write(), which
 * tells the host, and that refreshes the window. Typed text stays in a field until forget() is
 * called on it.
 */
#include "tools/stack_window.h"

#include <QCheckBox>
#include <QClipboard>
#include <QGridLayout>
#include <QGuiApplication>
#include <QHeaderView>
#include <QHideEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QTreeWidget>

#include "settings.h"
#include "tools/flag_grid.h"
#include "tools/matrix_pane.h"
#include "tools/mono_font.h"
#include "tools/value_field.h"

namespace qdq {
namespace {

constexpr int pollEvery = 100;  // milliseconds

QString textOf(const std::string& text) { return QString::fromStdString(text); }

}  // namespace

StackWindow::StackWindow(ToolHost& owner)
    : ToolWindow(owner, tr("Stack and Registers"), {420, 520}),
      editMode(new QCheckBox(tr("Edit Mode"))) {
    auto* column = new QVBoxLayout(this);
    auto* top = new QHBoxLayout;
    auto* copyButton = new QPushButton(tr("Copy to Clipboard"));
    copyButton->setAutoDefault(false);
    top->addWidget(copyButton);
    top->addWidget(editMode);
    top->addStretch();
    column->addLayout(top);
    // Set before toggled is connected, so that the stored choice is not written back and no rows
    // are shown yet.
    editMode->setChecked(setting::editRegisters.get());
    connect(copyButton, &QPushButton::clicked, this, &StackWindow::copy);
    connect(editMode, &QCheckBox::toggled, this, [this](bool on) {
        setting::editRegisters.set(on);
        offerEditing();
        showRows();
    });
    refreshEvery(pollEvery);
}

void StackWindow::refresh() {
    auto now = qdq_reg_rows(app());
    if (now.empty()) return hide();  // no calculator, or one without registers
    // The serial counts too: another calculator may hold equal rows, but its widgets are still to
    // be built.
    if (now == rows && calculator == host.serial()) return;
    // When this returns true, the rows read above are taken as outdated and read once more.
    if (qdq_reg_learn(app())) now = qdq_reg_rows(app());
    // build() and showRows() work from this member, so it is replaced before either runs.
    rows = std::move(now);

    // Stack and flag rows count with their labels, other kinds only by being there. Stack rows X
    // and Y with registers 00 and 01 give SX, SY, R; a register 02 changes nothing, but a stack
    // row Z adds SZ and causes a rebuild.
    QStringList wanted;
    for (const qdq_reg_row& row : rows)
        if (row.kind == 'S' || row.kind == 'F')
            wanted.append(row.kind + textOf(row.label));
        else if (!wanted.contains(QString(row.kind)))
            wanted.append(QString(row.kind));
    if (wanted != shape || calculator != host.serial()) {
        shape = wanted;
        calculator = host.serial();
        build();
    }
    showRows();
}

// Who closes it has given up what was typed: the next time it would look like a value.
void StackWindow::hideEvent(QHideEvent* event) {
    ToolWindow::hideEvent(event);
    // A spontaneous hide comes from the window system, as when the window is minimized; typed text
    // survives that.
    if (event->spontaneous()) return;
    for (ValueField* field : findChildren<ValueField*>()) field->forget();
    showRows();
}

// Each character of the argument is a kind of its own: "ME" finds the rows of both, in the order
// in which they came.
std::vector<qdq_reg_row> StackWindow::rowsOf(const char* kinds) const {
    std::vector<qdq_reg_row> found;
    for (const qdq_reg_row& row : rows)
        if (std::string_view(kinds).find(row.kind) != std::string_view::npos) found.push_back(row);
    return found;
}

// --- Its widgets ---

void StackWindow::build() {
    if (content) {
        // Deletion waits for the event loop, so the old widgets are hidden and taken from the
        // layout at once.
        content->hide();
        layout()->removeWidget(content);
        content->deleteLater();  // one of its buttons may be what led here
    }
    content = new QWidget;
    // These point into the old content. What the new rows do not call for stays null, and the
    // methods that show values test for that.
    stack.clear();
    flags = nullptr;
    registers = nullptr;
    registerField = nullptr;
    matrices = nullptr;
    layout()->addWidget(content);

    auto* columns = new QHBoxLayout(content);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->addWidget(buildStack());
    auto* right = new QVBoxLayout;
    columns->addLayout(right, 1);
    if (!rowsOf("R").empty()) right->addWidget(buildRegisters(), 1);
    if (!rowsOf("M").empty()) {
        matrices = new MatrixPane;
        right->addWidget(matrices, 1);
        connect(matrices, &MatrixPane::entered, this,
                [this](const QString& name, const QString& text) {
                    // The pane is told only when the calculator took the value.
                    if (write('E', name, text)) matrices->written();
                });
    }
    // The check box reports only changes, so new widgets have to be told the present mode.
    offerEditing();
}

QWidget* StackWindow::buildStack() {
    auto* pane = new QWidget;
    auto* column = new QVBoxLayout(pane);
    column->setContentsMargins(0, 0, 0, 0);
    auto* grid = new QGridLayout;
    column->addLayout(grid);
    // Fields are appended in the order of the rows; showRows() relies on that to pair them.
    for (const qdq_reg_row& row : rowsOf("S")) {
        const QString name = textOf(row.label);
        // A long text, which needs the room.
        auto* field = new ValueField(name != "Alpha");
        field->line().setAccessibleName(name);
        const int line = static_cast<int>(stack.size());
        grid->addWidget(new QLabel(name), line, 0);
        grid->addWidget(field, line, 1);
        stack.append(field);
        connect(field, &ValueField::undone, this, &StackWindow::showRows);
        connect(field, &ValueField::entered, this, [this, field, name](const QString& text) {
            // A rejected text stays in the field, where it can be corrected.
            if (!write('S', name, text)) return;
            // The refresh within write() came while the typed text was still there, so the value
            // is shown again once it is forgotten.
            field->forget();
            showRows();
        });
    }
    for (const qdq_reg_row& row : rowsOf("N")) {
        auto* note = new QLabel(textOf(row.value));
        note->setWordWrap(true);
        column->addWidget(note);
    }
    if (const auto all = rowsOf("F"); !all.empty()) {
        flags = new FlagGrid(all, app());
        column->addWidget(flags);
        connect(flags, &FlagGrid::chosen, this, &StackWindow::changeFlag);
    }
    column->addStretch();
    return pane;
}

QWidget* StackWindow::buildRegisters() {
    auto* pane = new QWidget;
    auto* column = new QVBoxLayout(pane);
    column->setContentsMargins(0, 0, 0, 0);
    registers = new QTreeWidget;
    registers->setColumnCount(2);
    registers->setHeaderHidden(true);
    registers->setRootIsDecorated(false);
    registers->setUniformRowHeights(true);
    registers->setMinimumHeight(120);
    registers->setFont(mono());
    registerField = new ValueField;
    registerField->line().setPlaceholderText(tr("Select a register"));
    column->addWidget(new QLabel(tr("Registers")));
    column->addWidget(registers, 1);
    column->addWidget(registerField);
    // What was typed for the previous register is given up. The new value is selected, so that
    // typing replaces it.
    connect(registers, &QTreeWidget::currentItemChanged, this, [this] {
        registerField->forget();
        showRegister();
        registerField->selectAll();
    });
    connect(registerField, &ValueField::undone, this, &StackWindow::showRegister);
    connect(registerField, &ValueField::entered, this, [this](const QString& text) {
        const auto* item = registers->currentItem();
        // The label in the first column is the register's address for the bridge.
        if (!item || !write('R', item->text(0), text)) return;
        registerField->forget();
        showRegister();
    });
    return pane;
}

// --- What they show ---

void StackWindow::showRows() {
    const auto values = rowsOf("S");
    // There is a row for each field, since any change in the stack labels makes refresh() build
    // the fields anew.
    for (qsizetype n = 0; n < stack.size(); ++n) {
        const qdq_reg_row& row = values[static_cast<size_t>(n)];
        stack[n]->show(textOf(row.value), row.writable);
    }
    if (flags) flags->show(rowsOf("F"));
    if (matrices) matrices->show(rowsOf("ME"));
    if (!registers) return;

    const auto all = rowsOf("R");
    const int count = static_cast<int>(all.size());
    // Remembered by name, because rows can shift: if one is added ahead of the chosen register at
    // index 5, the selection has to move to index 6.
    const QString chosen = registers->currentItem() ? registers->currentItem()->text(0) : QString();
    {
        // Rows come and go with the sums; what is typed is for the register that was chosen.
        const QSignalBlocker blocker(registers);
        // An item that is taken out belongs to the caller, hence the delete.
        while (registers->topLevelItemCount() > count)
            delete registers->takeTopLevelItem(registers->topLevelItemCount() - 1);
        while (registers->topLevelItemCount() < count)
            registers->addTopLevelItem(new QTreeWidgetItem);
        QTreeWidgetItem* same = nullptr;
        for (int n = 0; n < count; ++n) {
            const qdq_reg_row& row = all[static_cast<size_t>(n)];
            QTreeWidgetItem& item = *registers->topLevelItem(n);
            const QString name = textOf(row.label), value = textOf(row.value);
            if (item.text(0) != name) item.setText(0, name);
            if (item.text(1) != value) item.setText(1, value);
            item.setData(0, Qt::UserRole, row.writable);
            if (name == chosen) same = &item;
        }
        if (registers->currentItem() != same) registers->setCurrentItem(same);
        // The chosen register is gone, or none was chosen, so typed text has no register left to
        // go to.
        if (!same) registerField->forget();
    }
    // An exponent that is cut off makes another number.
    const QAbstractItemView& list = *registers;
    // Starts with the frame on both sides and room for the scroll bar, whether or not it is
    // showing.
    int whole = 2 * registers->frameWidth() + registers->verticalScrollBar()->sizeHint().width();
    for (const int column : {0, 1}) {
        registers->resizeColumnToContents(column);
        // Asked through the base class, where this method is public; QTreeView makes it protected.
        whole += list.sizeHintForColumn(column);
    }
    // The width only grows: after 300, a need of 260 leaves it at 300, so changing values do not
    // make the layout jump back and forth.
    registers->setMinimumWidth(std::max(registers->minimumWidth(), whole));
    showRegister();
}

// Without a selection the field is empty and not writable. The user role holds whether the
// register may be written, as set in showRows().
void StackWindow::showRegister() {
    const auto* item = registers->currentItem();
    registerField->show(item ? item->text(1) : QString(),
                        item && item->data(0, Qt::UserRole).toBool());
}

// --- Changes ---

void StackWindow::offerEditing() {
    const bool on = editMode->isChecked();
    for (ValueField* field : stack) field->setEditing(on);
    // The stack fields stay visible to show their values; this one is needed only for editing, as
    // the list shows the values already.
    if (registerField) {
        registerField->setVisible(on);
        registerField->setEditing(on);
    }
    if (matrices) matrices->setEditing(on);
}

// The result tells the caller whether to drop what was typed; on refusal the bridge's message is
// shown here.
bool StackWindow::write(char kind, const QString& label, const QString& text) {
    std::string error;
    const bool done = qdq_reg_set(app(), kind, label.toStdString(), text.toStdString(), error);
    if (done)
        host.calculatorChanged();  // which refreshes this window, too
    else
        warn(textOf(error));
    return done;
}

void StackWindow::changeFlag(const QString& flag, bool set) {
    // Holds copies of the flag and its new state, as the answer may come after this method has
    // returned.
    const auto change = [=, this] { write('F', flag, set ? "1" : "0"); };
    const std::string question = qdq_flag_question(app(), flag.toStdString(), set);
    // No question means that the flag can be changed at once. Otherwise only Yes leads to the
    // write.
    if (question.empty()) return change();
    host.ask(this, QMessageBox::Question, windowTitle(), textOf(question),
             {{QMessageBox::No}, {QMessageBox::Yes, change}});
}

// The text comes from the calculator, not from the fields, so edits not yet entered are not in it.
// If it is empty, the clipboard keeps what it had.
void StackWindow::copy() {
    const QString text = textOf(qdq_reg_clipboard(app()));
    if (text.isEmpty())
        warn(tr("Could not copy to the clipboard."));
    else
        QGuiApplication::clipboard()->setText(text);
}

}  // namespace qdq
