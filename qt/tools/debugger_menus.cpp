// The debugger's menus, and what is behind their entries.
#include <QCheckBox>
#include <QFormLayout>
#include <QInputDialog>
#include <QLabel>
#include <QMenuBar>
#include <QRegularExpression>
#include <QSpinBox>
#include <QTabWidget>

#include "tools/breakpoints_dialog.h"
#include "tools/debugger_window.h"
#include "tools/register_pane.h"
#include "tools/text_pane.h"
#include "tools/trace_dialog.h"

namespace qdq {
namespace {

// The label in stepMultiple also names this limit in its text, so change both.
constexpr int mostSteps = 100000;

// One dialog of a kind for each parent: a direct child of that type is used again, and the
// arguments then go unused. A new one belongs to the parent, which deletes it.
template <class Dialog>
Dialog& only(QWidget* parent, auto&&... arguments) {
    auto* dialog = parent->findChild<Dialog*>({}, Qt::FindDirectChildrenOnly);
    return dialog ? *dialog : *new Dialog(parent, arguments...);
}

void toFront(QDialog& dialog) {
    dialog.show();
    dialog.raise();
    dialog.activateWindow();
}

}  // namespace

// Entries that depend on the machine are brought up to date by aboutToShow, just before their menu
// opens, so refresh need not touch the menus.
QMenuBar* DebuggerWindow::buildMenus() {
    auto* bar = new QMenuBar(this);
    QMenu* execution = bar->addMenu(tr("&Execution"));
    for (const DebugCommand& entry : debugCommands) {
        // This one has its place in the Breakpoints menu.
        if (entry.command == qdq_debug_command::breakpoint) continue;
        // The key behind the tab is only displayed. CommandRow already has a shortcut for it, and
        // a second one in the same window would make the key ambiguous.
        QAction* action =
            execution->addAction(QString("%1\t%2").arg(CommandRow::name(entry), entry.key), this,
                                 [this, which = entry.command] { command(which); });
        connect(execution, &QMenu::aboutToShow, action,
                [this, action, which = entry.command] { action->setEnabled(last.can(which)); });
    }
    execution->addAction(tr("Step multiple..."), this, &DebuggerWindow::stepMultiple);

    QMenu* stops = bar->addMenu(tr("&Breakpoints"));
    stops->addAction(tr("Toggle at cursor\tF2"), this,
                     [this] { command(qdq_debug_command::breakpoint); });
    stops->addAction(tr("Manage breakpoints..."), this, [this] { host.open<BreakpointsDialog>(); });
    QMenu* events = stops->addMenu(tr("Stop on"));
    // Tied to the outer menu, because fillEvents hides the entry of the inner one when it is
    // empty, and a hidden menu could not be opened to be filled again.
    connect(stops, &QMenu::aboutToShow, this, [this, events] { fillEvents(events); });

    QMenu* trace = bar->addMenu(tr("&Trace"));
    trace->addAction(tr("Instruction trace..."), this,
                     [this] { toFront(only<TraceDialog>(this, host)); });
    trace->addAction(tr("Last instructions"), this, [this] { openTab(0); });
    trace->addAction(tr("Calls and returns"), this, [this] { openTab(1); });
    QAction* profile =
        trace->addAction(tr("Start new profile"), this, &DebuggerWindow::toggleProfile);
    trace->addAction(tr("View profile..."), this, &DebuggerWindow::viewProfile);
    connect(trace, &QMenu::aboutToShow, this, [this, profile] {
        profile->setText(qdq_debug_events_now(app()).profiling ? tr("Stop profile")
                                                               : tr("Start new profile"));
    });

    QMenu* inspect = bar->addMenu(tr("&Inspect"));
    connect(inspect, &QMenu::aboutToShow, this, [this, inspect] { fillInspect(inspect); });
    fillInspect(inspect);
    return bar;
}

// Builds the menu from two masks: offered says which events are listed, on which of them are
// checked. With offered 5 and on 4, the interval timer and the watch alarm are listed, and only
// the alarm is checked.
void DebuggerWindow::fillEvents(QMenu* menu) {
    static constexpr struct {
        unsigned bit;
        const char* name;
    } all[] = {{1, QT_TR_NOOP("41 interval timer")},
               {2, QT_TR_NOOP("41 clock alarm")},
               {4, QT_TR_NOOP("Watch alarm")},
               {8, QT_TR_NOOP("Watch wake")}};
    menu->clear();
    const auto now = qdq_debug_events_now(app());
    for (const auto& event : all) {
        if (!(now.offered & event.bit)) continue;
        QAction* entry = menu->addAction(tr(event.name), this, [this, bit = event.bit](bool on) {
            qdq_debug_action(app(), qdq_debug_command::events, int(bit), on);
        });
        entry->setCheckable(true);
        // This does not send triggered, which the function above is connected to, so filling the
        // menu changes nothing in the debugger.
        entry->setChecked(now.on & event.bit);
    }
    menu->menuAction()->setVisible(!menu->isEmpty());
}

void DebuggerWindow::fillInspect(QMenu* menu) {
    menu->clear();
    menu->addAction(tr("Show program counter"), this, [this] { browse(-1); });
    menu->addAction(tr("Follow selected address"), this, &DebuggerWindow::followSelected);
    QAction* set = menu->addAction(tr("Set PC at cursor"), this, &DebuggerWindow::setPcAtCursor);
    set->setEnabled(cursor && last.can(qdq_debug_command::run));
    QAction* all = menu->addAction(tr("Show all CPU register fields"));
    all->setCheckable(true);
    all->setChecked(registers && registers->showsAll());
    // Connected after setChecked, otherwise filling the menu could already call setAll.
    connect(all, &QAction::toggled, this, [this](bool on) { registers->setAll(on); });
    if (qdq_debug_capricorn(app()))
        menu->addAction(tr("Watch writes..."), this, &DebuggerWindow::watchWrites);
    menu->addSeparator();
    // The host is asked for these tools by their translated text, so the names here must match
    // those that it knows.
    for (const char* tool :
         {QT_TR_NOOP("Stack and Registers..."), QT_TR_NOOP("Program Memory..."),
          QT_TR_NOOP("HP-41 Memory Editor..."), QT_TR_NOOP("HP-41 ROM Page View...")})
        if (host.offers(tr(tool)))
            menu->addAction(tr(tool), this, [this, tool] { host.choose(tr(tool)); });
}

void DebuggerWindow::openTab(int index) {
    tabs->setCurrentIndex(index);
    // If the tab was already current, setCurrentIndex sends no signal, and this is what renews its
    // text.
    refresh();
}

// The address in the line of a report, or else the one that is selected in the code.
void DebuggerWindow::followSelected() {
    // Takes 3 or 4 hexadecimal digits at the start of the line, after an optional "Next" or
    // "Older" and an optional decimal number with # or /. "Next 1#82CE" captures 82CE, which is
    // 33486. Five digits in a row do not match, as the word must end after the captured ones.
    static const QRegularExpression place(
        "^(?:(?:Next|Older)\\s+)?(?:[0-9]+[#/])?([0-9A-Fa-f]{3,4})\\b");
    const auto match = place.match(histories[size_t(tabs->currentIndex())]->line());
    if (match.hasMatch())
        browse(match.captured(1).toInt(nullptr, 16));
    else if (cursor)
        browse(cursor->address);
}

void DebuggerWindow::setPcAtCursor() {
    // Checked again here, as the menu's state dates from when it was filled.
    if (!cursor || !last.can(qdq_debug_command::run)) return;
    const bool done =
        qdq_debug_action(app(), qdq_debug_command::set_pc, cursor->area, cursor->address);
    // Ends browsing, so the code list goes back to the program counter.
    browsed = -1;
    changed(done ? tr("Program counter set") : tr("Unable to execute at this instruction"));
}

void DebuggerWindow::watchWrites() {
    bool accepted = false;
    const QString what = QInputDialog::getText(this, tr("Watch writes"),
                                               tr("Watch writes (82CE+2, EDFILE, R52; clear)"),
                                               QLineEdit::Normal, {}, &accepted);
    // The text is passed on as typed, even when empty, and the answer goes to the status line.
    // Cancel changes nothing.
    if (accepted) say(QString::fromStdString(qdq_debug_watch(app(), what.toStdString())));
}

void DebuggerWindow::toggleProfile() {
    // Read before the action, which turns it around, so that the message below tells what was just
    // done.
    const bool stop = qdq_debug_events_now(app()).profiling;
    const bool done = qdq_debug_action(app(), qdq_debug_command::profile, 0, !stop);
    say(!done ? tr("Unable to allocate profile") : stop ? tr("Profile stopped") : tr("Profiling"));
}

void DebuggerWindow::viewProfile() {
    // Made once and kept, while its text is fetched anew at each call. refresh hides it when
    // another calculator comes.
    if (!profileView) {
        profileView = new QDialog(this);
        profileView->setWindowTitle(tr("Instruction profile"));
        profileView->resize(730, 500);
        (new QVBoxLayout(profileView))->addWidget(new TextPane);
    }
    profileView->findChild<TextPane*>()->show(
        QString::fromStdString(qdq_debug_report(app(), qdq_debug_text::profile)).remove('\r'));
    toFront(*profileView);
}

void DebuggerWindow::stepMultiple() {
    // The dialog is kept after it is closed, so the count is still there the next time.
    if (!steps) {
        steps = new QDialog(this);
        steps->setWindowTitle(tr("Step Multiple Instructions"));
        auto* form = new QFormLayout(steps);
        auto* count = new QSpinBox;
        count->setRange(1, mostSteps);
        count->setValue(100);
        auto* step = new QPushButton(tr("Step"));
        step->setDefault(true);
        auto* result = new QLabel;
        steps->setObjectName("stepMultiple");
        count->setObjectName("stepCount");
        step->setObjectName("stepGo");
        result->setObjectName("stepResult");
        form->addRow(tr("Instructions (1-100000):"), count);
        form->addRow(step);
        form->addRow(result);
        // count and result belong to the dialog, which is kept as long as the window, so the
        // captured pointers stay good. The number told is the one that qdq_debug_steps returns,
        // not the one asked for.
        connect(step, &QPushButton::clicked, this, [this, count, result] {
            const int done = qdq_debug_steps(app(), count->value());
            const QString text = tr("Stepped %1 instruction(s); paused").arg(done);
            result->setText(text);
            changed(text);
        });
    }
    toFront(*steps);
}

}  // namespace qdq
