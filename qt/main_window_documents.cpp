// Choosing a calculator from the catalogue, a file or those opened before, and opening it.
#include <QApplication>
#include <QFileDialog>
#include <QFileInfo>
#include <QMenu>
#include <QMenuBar>
#include <QProcess>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "main_window.h"
#include "settings.h"

namespace qdq {
namespace {

constexpr int longestRecent = 10;

// Which calculator a first start shows: these before all others.
const std::string defaults[] = {"15c", "rpn"};

// Shows "&" itself, not the letter behind it underlined.
QString literally(QString text) { return text.replace('&', "&&"); }

}  // namespace

void MainWindow::buildFileMenu() {
    QMenu* menu = menuBar()->addMenu(tr("&File"));
    add(
        menu, tr("&New Window"), [this] { newWindow(); }, QKeySequence::New);
    menu->addSeparator();

    chooseMenu = menu->addMenu(tr("&Choose Calculator"));
    // Reading all calculators takes a moment that the start of the program does not have.
    connect(chooseMenu, &QMenu::aboutToShow, this, [this] {
        if (chooseMenu->isEmpty()) refreshCatalog();
    });
    add(
        menu, tr("&Open Calculator..."), [this] { openCalculatorDialog(); }, QKeySequence::Open);
    recentMenu = menu->addMenu(tr("&Recent Calculators"));
    recentMenu->setToolTipsVisible(true);
    refreshRecent();
    menu->addSeparator();

    add(
        menu, tr("E&xit"), [this] { close(); }, QKeySequence::Quit);
}

void MainWindow::newWindow() { QProcess::startDetached(QApplication::applicationFilePath(), {}); }

unsigned MainWindow::scanCatalog() {
    return calculatorsFolder.isEmpty() ? 0 : qdq_catalog_scan(calculatorsFolder.toStdString());
}

void MainWindow::refreshCatalog() {
    chooseMenu->clear();
    const unsigned count = scanCatalog();
    for (unsigned i = 0; i < count; ++i) {
        const auto text = qdq_catalog_menu_entry(i);
        if (!text) continue;
        const QString path = QString::fromStdString(qdq_catalog_item(i)->path);
        add(chooseMenu, literally(QString::fromStdString(*text)),
            [this, path] { openDocument(path); });
    }
    if (chooseMenu->isEmpty())
        chooseMenu->addAction(tr("No prepared calculators found"))->setEnabled(false);
}

void MainWindow::openCalculatorDialog() {
    const QString path = QFileDialog::getOpenFileName(
        this, tr("Open Calculator"), calculatorsFolder, tr("Calculator (*.kml);;All files (*)"));
    if (!path.isEmpty()) openDocument(path);
}

bool MainWindow::openDocument(const QString& path) {
    QString why;
    if (face->open(path, &why)) return afterOpen(path);
    error(tr("Open Calculator"), tr("Cannot open %1.\n\n%2").arg(path, why));
    return false;
}

bool MainWindow::afterOpen(const QString& path) {
    settings().setValue("last", path);
    face->setZoom(defaultZoom());
    fitWindowToFace();
    remember(path);
    return true;
}

bool MainWindow::openLastOrDefault() {
    const QString last = settings().value("last").toString();
    if (QFileInfo(last).isFile() && openDocument(last)) return true;

    const unsigned count = scanCatalog();
    if (!count) return false;
    const qdq_catalog_view* chosen = nullptr;
    for (const std::string& name : defaults)
        for (unsigned i = 0; i < count && !chosen; ++i)
            if (qdq_catalog_item(i)->name == name) chosen = qdq_catalog_item(i);
    if (!chosen) chosen = qdq_catalog_item(0);
    return openDocument(QString::fromStdString(chosen->path));
}

void MainWindow::calculatorReplaced() {
    refreshModelMenus();
    updateTools();
    refreshToolWindows();
    face->refresh();
    wake();
}

void MainWindow::refreshModelMenus() {
    refreshEnabled();
    updateViewExtras();
}

void MainWindow::dragEnterEvent(QDragEnterEvent*) {}
void MainWindow::dropEvent(QDropEvent*) {}

void MainWindow::resetCalculator() {}
void MainWindow::factoryReset(bool) {}

void MainWindow::applyTitle() {
    const QString title = QString::fromStdString(qdq_model_title(face->app()));
    setWindowTitle(title.isEmpty() ? "Quenderil+" : title + " - Quenderil+");
}

void MainWindow::remember(const QString& path) {
    QStringList recent = settings().value("recent").toStringList();
    recent.removeAll(path);
    recent.prepend(path);
    settings().setValue("recent", recent.mid(0, longestRecent));
    refreshRecent();
}

void MainWindow::refreshRecent() {
    // The entry that was chosen may be the one that brings us here: it goes when it is done.
    for (QAction* old : recentMenu->actions()) {
        recentMenu->removeAction(old);
        old->deleteLater();
    }
    for (const QString& path : settings().value("recent").toStringList())
        add(recentMenu, literally(QFileInfo(path).fileName()), [this, path] {
            openDocument(path);
        })->setToolTip(path);
    recentMenu->menuAction()->setEnabled(!recentMenu->isEmpty());
}

}  // namespace qdq
