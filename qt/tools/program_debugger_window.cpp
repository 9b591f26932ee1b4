/*
 * Shows the steps of the calculator's program and sends debugger commands for them. The work is
 * done in refresh(): it asks for the state, forgets cursor and chosen when the position or the
 * calculator has changed, lets readProgram() read the rows if they are out of date, and fills the
 * list, the buttons and the status line from them. The handlers of the list and of the box only
 * set cursor or chosen and then refresh. A command ends in host.calculatorChanged().
 */
#include "tools/program_debugger_window.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>

#include "bridge/time.h"
#include "tools/command_row.h"

namespace qdq {

ProgramDebuggerWindow::ProgramDebuggerWindow(ToolHost& owner)
    : ToolWindow(owner, tr("Program Debugger"), {560, 520}) {
    programs = new QComboBox;
    steps = new CodeList;
    commands = new CommandRow(this);
    breakpoints = new QCheckBox(tr("Enable program breakpoints"));
    status = new QLabel;
    status->setWordWrap(true);
    auto* column = new QVBoxLayout(this);
    column->addWidget(programs);
    column->addWidget(steps, 1);
    column->addWidget(commands);
    column->addWidget(breakpoints);
    column->addWidget(status);
    programs->hide();

    connect(steps, &CodeList::positionChosen, this, [this](const auto& position) {
        cursor = position;
        refresh();
    });
    // activated comes from the user alone, so the setCurrentIndex() in readProgram() does not
    // count as a choice.
    connect(programs, &QComboBox::activated, this, [this] {
        chosen = programs->currentData().toUInt();
        cursor.reset();
        refresh();
    });
    connect(commands, &CommandRow::chosen, this, &ProgramDebuggerWindow::command);
    // clicked, unlike toggled, stays silent at the setChecked() in refresh(), which would
    // otherwise send the action back to the calculator.
    connect(breakpoints, &QCheckBox::clicked, this, [this](bool on) {
        qdq_program_debug_action(app(), qdq_debug_command::all_breakpoints, {}, on);
        refresh();
    });
    steps->setFocus();
    refreshEvery(250);
}

void ProgramDebuggerWindow::refresh() {
    const auto now = qdq_program_debug_state(app(), cursor.has_value(), !rows.empty());
    breakpoints->setEnabled(now.has_value());
    if (!now) {
        status->setText(app() ? tr("This calculator has no %1.").arg(windowTitle().toLower())
                              : QString());
        commands->offer(0, false);
        steps->show({}, {});
        rows.clear();
        read = false;
        programs->hide();
        return;
    }
    // This must come before readProgram(), which sets calculator to the present serial number and
    // so would hide that another calculator has come.
    if (now->at != last || calculator != host.serial()) {
        cursor.reset();
        chosen.reset();
    }
    last = now->at;
    readProgram(*now);
    showSteps(*now);
    // Asked a second time because both arguments may differ by now: the cursor may have been
    // dropped and the rows read or cleared since the first call.
    const auto offered = qdq_program_debug_state(app(), cursor.has_value(), !rows.empty());
    commands->offer(offered->actions, now->running);
    breakpoints->setChecked(now->breakpoints_on);
    showStatus(*now);
}

// Modules have programs, too.
void ProgramDebuggerWindow::calculatorReplaced() {
    ++version;  // whatever was read is of another memory
    refresh();
}

void ProgramDebuggerWindow::readProgram(const qdq_program_status& now) {
    unsigned wanted = chosen.value_or(now.at.program);
    const bool same = calculator == host.serial() && program == wanted && version == now.version;
    // A reading that failed leaves read false, so the next refresh tries again even though program
    // and version are the same.
    if (same && read) return;
    if (!same) {
        programs->clear();
        for (const auto& choice : qdq_program_debug_catalog(app()))
            programs->addItem(QString::fromStdString(choice.name), choice.program);
        programs->setVisible(programs->count() > 0);
        rows.clear();
        // findData() gives -1 for a program that is no longer in the catalog, and the view falls
        // back to the current one.
        if (chosen && programs->findData(wanted) < 0) {  // it has gone since
            chosen.reset();
            wanted = now.at.program;
        }
    }
    programs->setCurrentIndex(programs->findData(wanted));
    calculator = host.serial();
    program = wanted;
    version = now.version;
    auto found = qdq_program_debug_rows(app(), program);
    read = found.has_value();
    if (found) rows = std::move(*found);
}

void ProgramDebuggerWindow::showSteps(const qdq_program_status& now) {
    QList<CodeList::Row> shown;
    // Steps are padded to three digits: step 7 shows as 007.
    for (const qdq_program_row& row : rows)
        shown.append({{int(program), int(row.step)},
                      true,
                      qdq_program_debug_mark(app(), {program, row.step}),
                      QString("%1").arg(row.step, 3, 10, QChar('0')),
                      QString::fromStdString(row.text),
                      QString::fromStdString(row.codes)});
    steps->show(shown, CodeList::Position{int(now.at.program), int(now.at.step)});
    steps->select(cursor);
}

void ProgramDebuggerWindow::showStatus(const qdq_program_status& now) {
    QStringList parts;
    if (rows.empty()) {
        // One that stands still shows no steps, whatever it holds.
        const bool unread = !read && qdq_paused(app());
        parts << (unread ? tr("Resume the calculator before reading program memory.")
                         : tr("No stored steps"));
    } else {
        parts << (now.running ? tr("Running") : tr("Stopped"))
              << tr("Step %1%2")
                     .arg(now.at.step, 3, 10, QChar('0'))
                     .arg(now.at.step ? QString() : tr(" (top of program)"))
              << QString::fromStdString(now.elapsed);
    }
    if (!now.reason.empty()) parts << QString::fromStdString(now.reason);
    if (!message.isEmpty()) parts << message;
    status->setText(parts.join(" · "));
}

// Without a cursor a default position goes along. The message is set before the host is told,
// since showStatus() adds it at each refresh until a command succeeds.
void ProgramDebuggerWindow::command(qdq_debug_command command) {
    const auto at = cursor.value_or(CodeList::Position{});
    const bool done =
        qdq_program_debug_action(app(), command, {unsigned(at.area), unsigned(at.address)});
    message = done ? QString() : tr("Debugger command unavailable.");
    host.calculatorChanged();
}

}  // namespace qdq
