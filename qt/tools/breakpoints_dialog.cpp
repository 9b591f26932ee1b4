/*
 * Shows the breakpoints as a list, and changes them by a typed address or by the selected line.
 * The buttons never edit the list themselves: they call the debugger and tell the host, and
 * refresh() then reads the breakpoints back and rebuilds the lines if they differ. rows and the
 * list must therefore stay in step, line by line.
 */
#include "tools/breakpoints_dialog.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

#include "tools/mono_font.h"

namespace qdq {

BreakpointsDialog::BreakpointsDialog(ToolHost& owner)
    : ToolWindow(owner, tr("Breakpoints"), {480, 415}) {
    address = new QLineEdit("0000");
    auto* set = new QPushButton(tr("Set"));
    auto* clear = new QPushButton(tr("Clear address"));
    list = new QListWidget;
    list->setFont(mono());
    auto* toggle = new QPushButton(tr("Enable / disable"));
    auto* remove = new QPushButton(tr("Remove selected"));
    enabled = new QCheckBox(tr("Enable breakpoints"));
    note = outcomeLine(tr("Run or Edit > Pause resumes from a breakpoint."));
    // In a dialog, Enter presses an auto-default button. These three give that up, so that Enter
    // after typing an address does not clear or remove anything.
    for (auto* button : {clear, toggle, remove}) button->setAutoDefault(false);
    setObjectName("breakpoints");
    address->setObjectName("bpAddress");
    set->setObjectName("bpSet");
    clear->setObjectName("bpClear");
    list->setObjectName("bpList");
    toggle->setObjectName("bpToggle");
    remove->setObjectName("bpRemove");
    enabled->setObjectName("bpMaster");
    note->setObjectName("bpNote");

    auto* column = new QVBoxLayout(this);
    column->addWidget(new QLabel(tr("Hex, octal (50400o), 2#5100, HP-41 name or @moduleLabel")));
    auto* top = new QHBoxLayout;
    top->addWidget(address, 1);
    top->addWidget(set);
    top->addWidget(clear);
    column->addLayout(top);
    column->addWidget(list, 1);
    auto* bottom = new QHBoxLayout;
    bottom->addWidget(toggle);
    bottom->addWidget(remove);
    bottom->addStretch();
    column->addLayout(bottom);
    column->addWidget(enabled);
    column->addWidget(note);

    // Makes a click handler from a function that takes the typed text. It holds copies of this and
    // the function pointer, so it outlives the constructor, and it asks for app() at each click.
    const auto typed = [this](bool (*change)(qdq_app*, const std::string&)) {
        return [this, change] {
            note->setText(change(app(), address->text().toStdString())
                              ? tr("Breakpoint list updated.")
                              : tr("Invalid address/name, or breakpoint list is full."));
            host.calculatorChanged();
        };
    };
    const auto selected = [this](void (*change)(qdq_app*, const qdq_breakpoint&)) {
        return [this, change] {
            // Without a current line the row is -1 and nothing is changed. The function gets the
            // breakpoint itself, not its row number.
            if (const int row = list->currentRow(); row >= 0) change(app(), rows[size_t(row)]);
            host.calculatorChanged();
        };
    };
    connect(set, &QPushButton::clicked, this, typed(qdq_bp_set));
    connect(clear, &QPushButton::clicked, this, typed(qdq_bp_clear));
    connect(toggle, &QPushButton::clicked, this, selected(qdq_bp_toggle));
    connect(remove, &QPushButton::clicked, this, selected(qdq_bp_remove));
    // clicked comes from the user alone. toggled would also fire for the setChecked() in refresh()
    // and send the state back as a command.
    connect(enabled, &QCheckBox::clicked, this, [this](bool on) {
        qdq_debug_action(app(), qdq_debug_command::all_breakpoints, 0, on);
        host.calculatorChanged();
    });
    refreshEvery(250);
}

void BreakpointsDialog::refresh() {
    // Comes before the early return, since the switch can change while the list stays the same.
    enabled->setChecked(qdq_bp_enabled(app()));
    auto now = qdq_breakpoints(app());
    if (now == rows) return;
    const int row = list->currentRow();
    // Must be read from the old rows, before the new ones replace them.
    const auto selected = row < 0 ? qdq_breakpoint() : rows[size_t(row)];
    rows = std::move(now);
    list->clear();
    for (const qdq_breakpoint& one : rows) {
        list->addItem(
            QString("[%1] %2").arg(one.enabled ? "x" : " ", QString::fromStdString(one.text)));
        // Bank and address identify the breakpoint, so it stays selected when it is toggled or
        // moves. If the third of three is selected and the first is removed, it is found again as
        // row 1.
        if (row >= 0 && one.bank == selected.bank && one.address == selected.address)
            list->setCurrentRow(list->count() - 1);
    }
}

}  // namespace qdq
