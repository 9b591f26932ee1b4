/*
 * Shows what is plugged into an HP-75 and lets the user change it: the three front ports, the
 * memory slot and the Expansion Pod. A button leads to load(), remove(), changeMemory() or
 * changePod(), which may ask first through confirmed() and then calls the bridge. The bridge
 * answers with an error text, empty on success, and report() passes that on to the host, the
 * widgets and the status line. refresh() reads the state from the calculator again, so the widgets
 * follow it after a failed change too. The pod and port 3 depend on each other: while the pod is
 * attached, that port's controls are disabled.
 */
#include "tools/hp75_modules_window.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QFileDialog>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

#include "bridge/hp75_modules.h"
#include "message.h"
#include "new_file.h"

namespace qdq {
namespace {

constexpr int podPort = 3;
// Kept as the data of the "From file..." entry. load() recognises it and asks for a path, so it
// never reaches the bridge as a file name.
const QString anyFile = "*";  // to be chosen

QString asText(const std::string& text) { return QString::fromStdString(text); }

}  // namespace

Hp75ModulesWindow::Hp75ModulesWindow(ToolHost& owner)
    : ToolWindow(owner, tr("HP-75 Modules"), {760, 400}) {
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(new QLabel(tr("The HP-75C's three front ports, left to right.")));
    auto* row = new QHBoxLayout;
    for (int port = 1; port <= 3; ++port) row->addWidget(portBox(port));
    layout->addLayout(row);
    layout->addWidget(memoryBox());
    layout->addWidget(podBox());
    // This standing advice stays until load() or report() writes an outcome over it.
    status = outcomeLine(
        tr("Changes are made with the HP-75 off, as on a real one: it is turned off (SHIFT ATTN) "
           "for the change and on again. Its memory is kept, unless the memory module comes out."));
    layout->addWidget(status);
    layout->addStretch();
    // Enter in a list would press the first one, which changes port 1.
    for (auto* button : findChildren<QPushButton*>()) button->setAutoDefault(false);
}

QWidget* Hp75ModulesWindow::portBox(int number) {
    auto* box = new QGroupBox(tr("Port %1").arg(number));
    auto* layout = new QVBoxLayout(box);
    // Ports count from 1, and at() maps port 1 to ports[0]. The pointers filled in here must be
    // set for all three ports before refresh() runs, since it uses them unchecked.
    Port& port = at(number);
    layout->addWidget(port.holds = new QLabel);
    layout->addWidget(port.choice = new QComboBox);
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(port.load = new QPushButton);
    buttons->addWidget(port.remove = new QPushButton(tr("Remove")));
    layout->addLayout(buttons);
    // The number is captured by value because the click comes long after this function has
    // returned.
    connect(port.load, &QPushButton::clicked, this, [=, this] { load(number); });
    connect(port.remove, &QPushButton::clicked, this, [=, this] { remove(number); });
    return box;
}

QWidget* Hp75ModulesWindow::memoryBox() {
    auto* box = new QGroupBox(tr("Memory slot: 8 KB memory module"));
    auto* layout = new QHBoxLayout(box);
    layout->addWidget(memory = new QLabel, 1);
    layout->addWidget(memoryButton = new QPushButton);
    connect(memoryButton, &QPushButton::clicked, this, &Hp75ModulesWindow::changeMemory);
    return box;
}

QWidget* Hp75ModulesWindow::podBox() {
    auto* box = new QGroupBox(tr("Expansion Pod (HP 82718A)"));
    auto* layout = new QHBoxLayout(box);
    layout->addWidget(pod = new QLabel, 1);
    layout->addWidget(podSize = new QComboBox);
    // The order matters: refresh() and changePod() take index 0 as 32 KB and index 1 as 64 KB.
    podSize->addItems({tr("32 KB"), tr("64 KB")});
    layout->addWidget(podButton = new QPushButton);
    connect(podButton, &QPushButton::clicked, this, &Hp75ModulesWindow::changePod);
    return box;
}

void Hp75ModulesWindow::refresh() {
    // Without a calculator there is nothing to ask, and the widgets keep what they show.
    if (!app()) return;
    const int podMemory = qdq_hp75_pod(app());
    for (int number = 1; number <= 3; ++number) {
        Port& port = at(number);
        const QString holds = asText(qdq_hp75_port_label(app(), number));
        // The bridge's label "Empty" is the sign of a free port, so it is compared untranslated. A
        // port counts as taken only if it is port 3 and the pod has memory, which is any size but
        // 0.
        const bool occupied = holds != "Empty", taken = number == podPort && podMemory;
        port.holds->setText(holds);
        port.load->setText(occupied ? tr("Replace") : tr("Load"));
        port.load->setEnabled(!taken);
        port.choice->setEnabled(!taken);
        port.remove->setEnabled(occupied && !taken);
        // The list is rebuilt each time, so the choice is remembered by its file and not by its
        // index. "Choose..." has no data and gives an invalid value, which selects entry 0 again.
        // A module that is no longer offered makes findData() return -1, which max() also turns
        // into 0.
        const QVariant before = port.choice->currentData();
        port.choice->clear();
        port.choice->addItem(tr("Choose..."));
        for (const auto& module : qdq_hp75_modules(app()))
            port.choice->addItem(asText(module.name), asText(module.file));
        port.choice->addItem(tr("From file..."), anyFile);
        port.choice->setCurrentIndex(before.isValid() ? std::max(0, port.choice->findData(before))
                                                      : 0);
    }

    const bool available = qdq_hp75_pod_available(app());
    if (podMemory) {
        pod->setText(tr("Attached, in port 3: its ROM and %1 KB of electronic disc (\":XMEM\").")
                         .arg(podMemory));
        // The comparison serves as the index: 64 gives 1, and 32 gives 0.
        podSize->setCurrentIndex(podMemory == 64);
    } else {
        pod->setText(available
                         ? tr("Not attached. It takes port 3, which must be empty.")
                         : tr("Not attached. Its ROM (EXPPOD.BIN) is not in the ROM folder."));
    }
    podSize->setEnabled(!podMemory);
    podButton->setText(podMemory ? tr("Take Away") : tr("Attach"));
    // An attached pod can be taken away even when its ROM is not available; only attaching needs
    // the ROM.
    podButton->setEnabled(podMemory || available);

    const bool module = qdq_hp75_ram_module(app());
    memory->setText(module ? tr("In: 24 KB of memory (16 KB built in and the 8 KB module).")
                           : tr("Empty: 16 KB of memory, built in."));
    memoryButton->setText(module ? tr("Remove") : tr("Add"));
}

// Returns true only if Yes was chosen; any other way out leaves sure false. The flag is read as
// soon as askNow() returns, so the answer must have come by then. A warning lists No before Yes, a
// plain question the other way round.
bool Hp75ModulesWindow::confirmed(QMessageBox::Icon icon, const QString& question) {
    const bool costly = icon == QMessageBox::Warning;
    bool sure = false;
    const Answer yes{QMessageBox::Yes, [&] { sure = true; }}, no{QMessageBox::No};
    askNow(this, icon, windowTitle(), question, costly ? Answers{no, yes} : Answers{yes, no});
    return sure;
}

// Ends each attempted change, failed ones included. refresh() comes before the message, so that
// the window already shows the real state when warn() is called.
void Hp75ModulesWindow::report(const std::string& why, const QString& done) {
    host.calculatorChanged();
    refresh();
    status->setText(why.empty() ? done : asText(why));
    if (!why.empty()) warn(asText(why));
}

void Hp75ModulesWindow::load(int number) {
    const Port& port = at(number);
    QString file = port.choice->currentData().toString(), name = port.choice->currentText();
    // "Choose..." carries no data, so its file is empty and nothing is changed.
    if (file.isEmpty()) {
        status->setText(tr("Choose a module for port %1 first.").arg(number));
        return;
    }
    if (file == anyFile) {
        // The path also stands in for the name in the question below. A cancelled dialog returns
        // an empty path and ends the load.
        file = name = QFileDialog::getOpenFileName(
            this, windowTitle(), {}, inAnyCase(tr("HP-75 ROM image (*.bin);;All files (*)")));
        if (file.isEmpty()) return;
    }
    const QString holds = port.holds->text();
    // The Diagnostic ROM gets its own warning, whatever the port holds. Another module needs a
    // question only if it replaces an ordinary one: an empty port, or one with the Diagnostic ROM,
    // is filled without asking.
    if (qdq_hp75_is_diagnostic(file.toStdString())) {
        if (!confirmed(QMessageBox::Warning,
                       tr("Start the Diagnostic ROM? It takes over the calculator and uses its "
                          "memory for tests. Removing it restores the memory from before the "
                          "tests.")))
            return;
    } else if (holds != "Empty" && !qdq_hp75_port_has_diagnostic(app(), number)) {
        if (!confirmed(QMessageBox::Question,
                       tr("Replace %1 in port %2 with %3?\n\nThe HP-75 is turned off for the "
                          "change and on again, as a real one must be. Its memory is kept.")
                           .arg(holds, QString::number(number), name)))
            return;
    }
    const std::string why = qdq_hp75_port_change(app(), number, file.toStdString());
    // Must come before report(), whose refresh() would otherwise restore the old choice. After a
    // failure the choice stays, ready for another try.
    if (why.empty()) port.choice->setCurrentIndex(0);
    report(why, tr("%1 is in port %2.")
                    .arg(asText(qdq_hp75_port_label(app(), number)), QString::number(number)));
}

void Hp75ModulesWindow::remove(int number) {
    const QString after =
        qdq_hp75_port_has_diagnostic(app(), number)
            ? tr("The HP-75 restarts in normal mode.")
            : tr("The HP-75 is turned off for the change and on again, as a real one must be. Its "
                 "memory is kept.");
    if (!confirmed(QMessageBox::Question,
                   tr("Remove %1 from port %2?\n\n%3")
                       .arg(at(number).holds->text(), QString::number(number), after)))
        return;
    // An empty file name asks the bridge to clear the port.
    report(qdq_hp75_port_change(app(), number, {}), tr("Port %1 is empty.").arg(number));
}

void Hp75ModulesWindow::changeMemory() {
    const bool in = qdq_hp75_ram_module(app());
    if (in &&
        !confirmed(QMessageBox::Warning,
                   tr("Take the 8 KB memory module out?\n\nThe HP-75 loses its memory, as a real "
                      "one does: its programs and files are cleared, and it starts again and asks "
                      "for the time.")))
        return;
    // Returns whether the change succeeded, for replaceCalculator(). It refers to local variables,
    // so it has to run before this function ends. Only taking the module out, which clears the
    // memory, goes through the host; adding it runs directly.
    const auto change = [&] {
        const std::string why = qdq_hp75_ram_change(app(), !in);
        report(why, in ? tr("The memory module is out: the HP-75 has 16 KB of memory, cleared.")
                       : tr("The 8 KB memory module is in: the HP-75 has 24 KB of memory."));
        return why.empty();
    };
    in ? host.replaceCalculator(change) : change();
}

void Hp75ModulesWindow::changePod() {
    // An attached pod means 0, take it away. Otherwise the list decides: index 1 asks for 64 KB
    // and index 0 for 32 KB.
    const int wanted = qdq_hp75_pod(app()) ? 0 : podSize->currentIndex() ? 64 : 32;
    if (!wanted && !confirmed(QMessageBox::Warning,
                              tr("Take the Expansion Pod away?\n\nThe files on its electronic disc "
                                 "(\":XMEM\") are lost. The HP-75's own memory is kept.")))
        return;
    const auto change = [&] {
        const std::string why = qdq_hp75_pod_change(app(), wanted);
        report(why, wanted ? tr("The Expansion Pod is attached with %1 KB. INITIALIZE \":XMEM\" "
                                "prepares its disc.")
                                 .arg(wanted)
                           : tr("The Expansion Pod is away: port 3 is empty."));
        return why.empty();
    };
    // As with the memory module, the step that loses data goes through the host, and attaching
    // runs directly.
    wanted ? change() : host.replaceCalculator(change);
}

}  // namespace qdq
