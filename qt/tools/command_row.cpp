/*
 * Makes a button and a key for each entry of debugCommands, and sends both through one function to
 * the signal chosen. The buttons stay disabled until offer says what is possible, and it must be
 * called again when that changes.
 */
#include "tools/command_row.h"

#include <QBoxLayout>
#include <QShortcut>

namespace qdq {

CommandRow::CommandRow(QWidget* parent) : QWidget(parent) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    for (size_t n = 0; n < debugCommands.size(); ++n) {
        const DebugCommand& command = debugCommands[n];
        auto* button = new QPushButton(QString("%1 %2").arg(name(command), command.key), this);
        button->setAutoDefault(false);
        button->setEnabled(false);
        row->addWidget(button);
        buttons[n] = button;
        // A key does not pass through the button, so the button's enabled state is checked here.
        // While the machine runs, the entry for run sends stop instead.
        const auto choose = [this, button, which = command.command] {
            const bool stop = stops && which == qdq_debug_command::run;
            if (button->isEnabled()) emit chosen(stop ? qdq_debug_command::stop : which);
        };
        connect(button, &QPushButton::clicked, this, choose);
        // A button's own shortcut would click it only a moment later.
        auto* key = new QShortcut(QKeySequence(command.key), parent->window());
        key->setAutoRepeat(command.repeats);
        connect(key, &QShortcut::activated, this, choose);
    }
}

void CommandRow::offer(unsigned actions, bool running) {
    stops = running;
    buttons.front()->setText(
        QString("%1 %2").arg(running ? tr("Stop") : name(debugCommands.front()), "F5"));
    // Each command's value is the number of its bit: one with the value 3 would be offered by 8 in
    // actions.
    for (size_t n = 0; n < buttons.size(); ++n)
        buttons[n]->setEnabled(actions >> static_cast<unsigned>(debugCommands[n].command) & 1);
    if (running) buttons.front()->setEnabled(true);
}

QString CommandRow::name(const DebugCommand& command) { return tr(command.name); }

}  // namespace qdq
