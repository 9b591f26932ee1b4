#include "tools/modules_window.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QSignalBlocker>

#include "message.h"
#include "new_file.h"
#include "settings.h"
#include "tools/module_browser.h"

namespace qdq {
namespace {

// What is behind an entry of a port's list, beside the paths of files.
const QString browseEntry = "*browse", fileEntry = "*file", inPortEntry = "*inport";

}  // namespace

ModulesWindow::ModulesWindow(ToolHost& owner) : ToolWindow(owner, tr("HP-41 Modules")) {
    auto* column = new QVBoxLayout(this);
    auto* grid = new QGridLayout;
    for (int n = 0; n < 4; ++n) grid->addWidget(makePort(ports[size_t(n)], n + 1), n / 2, n % 2);
    column->addLayout(grid, 1);
    column->addWidget(status = outcomeLine());
    auto* close = new QPushButton(tr("Close"));
    close->setAutoDefault(false);
    column->addWidget(close, 0, Qt::AlignRight);
    connect(close, &QPushButton::clicked, this, &QWidget::close);
}

QWidget* ModulesWindow::makePort(Port& port, int number) {
    port.number = number;
    auto* box = new QGroupBox(tr("Port %1").arg(number));
    port.module = new QLabel;
    port.module->setWordWrap(true);
    port.choices = new QComboBox;
    port.choices->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    port.choices->setMinimumContentsLength(30);
    port.choices->setPlaceholderText(tr("Pick a module"));
    port.load = new QPushButton(tr("Load"));
    port.remove = new QPushButton(tr("Remove"));
    port.move = new QPushButton(tr("Move to port"));
    port.destination = new QComboBox;
    for (auto* button : {port.load, port.remove, port.move}) button->setAutoDefault(false);

    auto* column = new QVBoxLayout(box);
    auto* change = new QHBoxLayout;
    change->addWidget(port.load);
    change->addWidget(port.remove);
    auto* moving = new QHBoxLayout;
    moving->addWidget(port.move);
    moving->addWidget(port.destination);
    column->addWidget(port.module, 1);
    column->addWidget(port.choices);
    column->addLayout(change);
    column->addLayout(moving);

    connect(port.choices, &QComboBox::activated, this, [this, &port] {
        if (port.choices->currentData() == browseEntry) browseFor(port);
    });
    connect(port.load, &QPushButton::clicked, this, [this, &port] { loadChosen(port); });
    connect(port.remove, &QPushButton::clicked, this, [this, &port] { remove(port); });
    connect(port.move, &QPushButton::clicked, this, [this, &port] { move(port); });
    return box;
}

void ModulesWindow::refresh() {
    const auto now = qdq_module_ports(app());
    for (Port& port : ports) {
        const qdq_module_port& module = now[size_t(port.number - 1)];
        port.module->setText(QString::fromStdString(module.label));
        port.load->setText(module.present ? tr("Replace") : tr("Load"));
        for (QWidget* widget :
             std::initializer_list<QWidget*>{port.remove, port.move, port.destination})
            widget->setEnabled(module.present);
        const QVariant before = port.destination->currentData();
        port.destination->clear();
        for (const Port& other : ports)
            if (other.number != port.number)
                port.destination->addItem(tr("Port %1").arg(other.number), other.number);
        port.destination->setCurrentIndex(std::max(0, port.destination->findData(before)));
        fillChoices(port);
    }
}

void ModulesWindow::fillChoices(Port& port) {
    const QSignalBlocker blocker(port.choices);
    const QString before = port.choices->currentData().toString();
    port.choices->clear();
    port.choices->addItem(tr("Browse Modules..."), browseEntry);
    int picked = -1;
    for (const auto& choice :
         qdq_module_choices(app(), port.number, setting::recentModules.get().toStdString(),
                            port.picked.toStdString())) {
        const QString path = QString::fromStdString(choice.path);
        if (!port.picked.isEmpty() && path.endsWith('/' + port.picked, Qt::CaseInsensitive))
            picked = port.choices->count();
        port.choices->addItem(QString::fromStdString(choice.label),
                              choice.in_port ? inPortEntry : path);
    }
    port.choices->addItem(tr("From file..."), fileEntry);
    // What was picked in the browser holds until something else is chosen in the list.
    if (!before.isEmpty() && before != browseEntry)
        picked = before.startsWith('*') ? -1 : port.choices->findData(before);
    port.choices->setCurrentIndex(picked);
}

void ModulesWindow::browseFor(Port& port) {
    if (!browser) {
        browser = new ModuleBrowser(host, this);
        connect(browser, &ModuleBrowser::picked, this, [this](const QString& file) {
            setting::recentModules.set(QString::fromStdString(qdq_module_recents_add(
                app(), file.toStdString(), setting::recentModules.latest().toStdString())));
            browsing->picked = file;
            browsing->choices->setCurrentIndex(-1);
            fillChoices(*browsing);
        });
    }
    browsing = &port;
    browser->refresh();
    browser->show();
    browser->raise();
}

void ModulesWindow::loadChosen(Port& port) {
    const QString chosen = port.choices->currentData().toString();
    if (chosen.isEmpty())
        status->setText(tr("Pick a module in the list first."));
    else if (chosen == inPortEntry)
        status->setText(tr("That module is already in the port."));
    else if (chosen == browseEntry)
        browseFor(port);
    else if (chosen == fileEntry)
        loadFile(port);
    else
        load(port, chosen.toStdString());
}

void ModulesWindow::loadFile(Port& port) {
    const QString file = QFileDialog::getOpenFileName(this, tr("HP-41 module"), {},
                                                      inAnyCase(tr("HP-41 module (*.mod)")));
    if (!file.isEmpty()) load(port, file.toStdString());
}

void ModulesWindow::load(Port& port, const std::string& path) {
    change(qdq_module_change::install, port.number, 0, path, tr("Module loaded."),
           [this, &port, path](std::string& error) {
               if (!qdq_module_install(app(), path, port.number, error)) return false;
               const std::string file = qdq_module_ports(app())[size_t(port.number - 1)].file;
               setting::recentModules.set(QString::fromStdString(qdq_module_recents_add(
                   app(), file, setting::recentModules.latest().toStdString())));
               port.picked.clear();
               return true;
           });
}

void ModulesWindow::remove(const Port& port) {
    change(qdq_module_change::remove, port.number, 0, {}, tr("Module removed."),
           [this, number = port.number](std::string& error) {
               return qdq_module_remove(app(), number, error);
           });
}

void ModulesWindow::move(const Port& port) {
    const int destination = port.destination->currentData().toInt();
    change(qdq_module_change::move, port.number, destination, {}, tr("Module moved."),
           [this, number = port.number, destination](std::string& error) {
               return qdq_module_move_to(app(), number, destination, error);
           });
}

void ModulesWindow::change(qdq_module_change kind, int port, int destination,
                           const std::string& path, const QString& done,
                           const std::function<bool(std::string& error)>& make) {
    const bool loads = kind == qdq_module_change::install;
    const auto prospect = qdq_module_preview(app(), kind, port, destination, path);
    const QString sentences = QString::fromStdString(prospect.text);
    if (!prospect.possible) return refused(sentences, loads);

    const auto run = [=, this] {
        std::string error;
        if (make(error)) {
            status->setText(done);
            return true;
        }
        refused(QString::fromStdString(error), loads);
        return false;
    };
    if (prospect.lossless) {
        if (run()) host.calculatorReplaced();
        return;
    }
    host.ask(
        this, QMessageBox::Warning, windowTitle(), sentences,
        {{QMessageBox::Cancel}, {QMessageBox::Ok, [=, this] { host.replaceCalculator(run); }}});
}

void ModulesWindow::refused(const QString& reason, bool alsoInBox) {
    status->setText(reason);
    if (alsoInBox) showMessage(this, QMessageBox::Warning, tr("Modules"), reason);
}

}  // namespace qdq
