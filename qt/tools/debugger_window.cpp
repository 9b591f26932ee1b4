/*
 * Shows a machine's code, registers, memory and histories, and passes the user's commands to the
 * bridge. The display goes through refresh, which reads the state, decides whether the machine has
 * moved and then fills the panes. Three fields steer it: cursor is the chosen row, browsed the
 * address being looked at or -1 for the program counter, and last the state seen before.
 */
#include "tools/debugger_window.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QSignalBlocker>
#include <QSplitter>
#include <QTabWidget>

#include "tools/memory_pane.h"
#include "tools/register_pane.h"
#include "tools/text_pane.h"

namespace qdq {

DebuggerWindow::DebuggerWindow(ToolHost& owner)
    : ToolWindow(owner, tr("Internal Debugger"), {1040, 680}) {
    code = new CodeList;
    registers = new RegisterPane(host, this);
    memory = new MemoryPane(host, this);
    tabs = new QTabWidget;
    static const char* const titles[] = {QT_TR_NOOP("History"), QT_TR_NOOP("Transfers"),
                                         QT_TR_NOOP("Returns")};
    for (size_t n = 0; n < histories.size(); ++n) {
        histories[n] = new TextPane;
        tabs->addTab(histories[n], tr(titles[n]));
    }
    address = new QLineEdit;
    address->setPlaceholderText(tr("Address (hex) or name"));
    auto* browseButton = new QPushButton(tr("Browse"));
    auto* pcButton = new QPushButton(tr("PC"));
    for (auto* button : {browseButton, pcButton}) button->setAutoDefault(false);
    commands = new CommandRow(this);
    breakpoints = new QCheckBox(tr("Enable breakpoints"));
    status = new QLabel;
    status->setWordWrap(true);

    auto* details = new QSplitter(Qt::Vertical);
    for (QWidget* part : std::initializer_list<QWidget*>{registers, memory, tabs})
        details->addWidget(part);
    for (int n = 0; n < 3; ++n) details->setStretchFactor(n, n < 2 ? 3 : 2);
    auto* panes = new QSplitter;
    panes->addWidget(code);
    panes->addWidget(details);
    panes->setStretchFactor(0, 3);
    panes->setStretchFactor(1, 2);
    panes->setSizes({560, 440});

    auto* column = new QVBoxLayout(this);
    // The panes are made first, because buildMenus fills the Inspect menu at once, and that reads
    // registers.
    column->setMenuBar(buildMenus());
    auto* search = new QHBoxLayout;
    search->addWidget(address, 1);
    search->addWidget(browseButton);
    search->addWidget(pcButton);
    column->addLayout(search);
    column->addWidget(panes, 1);
    column->addWidget(commands);
    column->addWidget(breakpoints);
    column->addWidget(status);

    connect(code, &CodeList::positionChosen, this, [this](const auto& position) {
        // Whether a row is chosen is an argument of qdq_debug_state, so the actions on offer are
        // read again.
        cursor = position;
        refresh();
    });
    connect(commands, &CommandRow::chosen, this, &DebuggerWindow::command);
    connect(browseButton, &QPushButton::clicked, this, &DebuggerWindow::browseTyped);
    connect(address, &QLineEdit::returnPressed, this, &DebuggerWindow::browseTyped);
    connect(pcButton, &QPushButton::clicked, this, [this] { browse(-1); });
    // clicked and not toggled, since setChecked in refresh can send toggled too and would then
    // repeat the action.
    connect(breakpoints, &QCheckBox::clicked, this, [this](bool on) {
        qdq_debug_action(app(), qdq_debug_command::all_breakpoints, 0, on);
        refresh();
    });
    connect(tabs, &QTabWidget::currentChanged, this, &DebuggerWindow::showHistory);
    connect(registers, &RegisterPane::written, this, [this] { changed({}); });
    connect(memory, &MemoryPane::written, this, [this] { changed({}); });
    code->setFocus();
    refreshEvery(250);
}

void DebuggerWindow::refresh() {
    const auto now = qdq_debug_state(app(), cursor.has_value());
    breakpoints->setEnabled(now.has_value());
    if (!now) {
        status->setText(app() ? tr("This calculator has no %1.").arg(windowTitle().toLower())
                              : QString());
        commands->offer(0, false);
        code->show({}, {});
        return;
    }
    // What the panes and last hold belongs to the previous calculator, so it is dropped before
    // anything is compared or drawn.
    if (calculator != host.serial()) {
        calculator = host.serial();
        registers->forget();
        memory->forget();
        if (profileView) profileView->hide();
        last = {};
        last.running = true;  // whatever it stands at is news
        message.clear();
    }
    // A step or a stop ends browsing; a machine that runs is always somewhere else.
    const bool moved = last.running || now->cycles != last.cycles || now->address != last.address ||
                       now->bank != last.bank;
    // moved compares with the previous state, so last may be replaced only after it.
    last = *now;
    if (!now->running && moved) {
        browsed = -1;
        cursor = {now->bank, now->address};
        // The state above was read with the cursor as it was, perhaps none. Now there is one, so
        // the actions are asked for again.
        last.actions = qdq_debug_state(app(), true)->actions;
    }
    showCode();
    commands->offer(last.actions, last.running);
    breakpoints->setChecked(now->breakpoints_on);
    showStatus(*now);
    registers->refresh();
    memory->refresh();
    showHistory();
}

void DebuggerWindow::calculatorReplaced() {
    // Makes refresh take the calculator for a new one whenever host.serial() is not 0.
    calculator = 0;
    refresh();
}

void DebuggerWindow::showCode() {
    QList<CodeList::Row> rows;
    for (const qdq_debug_row& row : qdq_debug_code(app(), browsed, code->rowsInView()))
        rows.append({{row.bank, row.address},
                     row.boundary,
                     row.mark,
                     QString::fromStdString(row.place),
                     QString::fromStdString(row.text),
                     QString::fromStdString(row.words),
                     row.target});
    // show comes before select, since it may rebuild the items, and the selection is lost with
    // them.
    code->show(rows, CodeList::Position{last.bank, last.address});
    code->select(cursor);
}

void DebuggerWindow::showStatus(const qdq_debug_status& now) {
    QStringList parts = {now.running ? tr("Running") : tr("Stopped"),
                         QString::fromStdString(now.place),
                         tr("Cycle %1 (+%2)").arg(now.cycles).arg(now.cycles_since_command)};
    if (!now.reason.empty()) parts << QString::fromStdString(now.reason);
    if (!message.isEmpty()) parts << message;
    status->setText(parts.join(" · "));
}

// The number of the tab is cast to qdq_debug_text, so the tabs must keep the order of that
// enumeration. Only the visible tab is fetched, and a change of tab calls this again.
void DebuggerWindow::showHistory() {
    const int tab = tabs->currentIndex();
    histories[size_t(tab)]->show(
        QString::fromStdString(qdq_debug_report(app(), static_cast<qdq_debug_text>(tab))));
}

// For results that concern this window alone, while changed also tells the host. Both set message
// first, as the refresh that follows displays it.
void DebuggerWindow::say(const QString& text) {
    message = text;
    refresh();
}

void DebuggerWindow::changed(const QString& text) {
    message = text;
    host.calculatorChanged();  // which refreshes this window, too
}

void DebuggerWindow::command(qdq_debug_command command) {
    // Without a chosen row the address is -1, and the bridge decides whether the command can do
    // without one.
    const auto at = cursor.value_or(CodeList::Position{0, -1});
    const bool done = qdq_debug_action(app(), command, at.area, at.address);
    // The empty text after a success also removes the message of an earlier command.
    changed(done ? QString() : tr("Debugger command unavailable."));
}

// Takes an address, or -1 to follow the program counter again. The chosen row is dropped, as it
// need not be among the rows shown next.
void DebuggerWindow::browse(int from) {
    browsed = from;
    cursor.reset();
    refresh();
}

void DebuggerWindow::browseTyped() {
    const auto found = qdq_debug_resolve(app(), address->text().trimmed().toStdString());
    // Set before browse, which refreshes at once and displays it. A name or address that is found
    // clears an older complaint.
    message = found ? QString() : tr("Enter a hexadecimal address or a known name.");
    if (found)
        browse(*found);
    else
        refresh();
}

}  // namespace qdq
