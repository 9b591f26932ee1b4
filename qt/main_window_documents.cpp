// Choosing a calculator from the catalog, a file or those opened before, and opening it.
#include <QApplication>
#include <QDir>
#include <QDropEvent>
#include <QFileDialog>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QProcess>
#include <QStandardPaths>

#include "bridge/qdq.h"
#include "catalog.h"
#include "face_widget.h"
#include "main_window.h"
#include "menu_text.h"
#include "message.h"
#include "new_file.h"
#include "screen_menu.h"
#include "tools/hp75_load_window.h"

namespace qdq {
namespace {

constexpr int longestRecent = 10;
constexpr int longestReason = 100;  // in a menu

// Which calculator a first start shows: these before all others.
const std::string defaults[] = {"15c", "rpn"};

bool isState(const QString& path) { return path.endsWith(".qsv", Qt::CaseInsensitive); }

// The file stays the user's: told that it was moved, a file manager would delete it.
void acceptCopy(QDropEvent& event) {
    event.setDropAction(Qt::CopyAction);
    event.accept();
}

// The document that a drag brings; empty when there is none.
QString documentOf(const QMimeData* data) {
    for (const QUrl& url : data->urls()) {
        const QString path = url.toLocalFile();
        if (isState(path) || path.endsWith(".kml", Qt::CaseInsensitive)) return path;
    }
    return {};
}

}  // namespace

void MainWindow::buildFileMenu() {
    QMenu* menu = menuBar()->addMenu(tr("&File"));
    add(
        menu, tr("&New Window"), [this] { newWindow(); }, QKeySequence::New);
    menu->addSeparator();

    chooseMenu = menu->addMenu(tr("&Choose Calculator"));
    chooseMenu->setToolTipsVisible(true);
    // Reading all calculators takes a moment that the start of the program does not have. People
    // come here again when they have mended one, or brought another.
    connect(chooseMenu, &QMenu::aboutToShow, this, &MainWindow::refreshCatalog);
    add(
        menu, tr("&Open Calculator..."), [this] { openCalculatorDialog(); }, QKeySequence::Open);
    QMenu* skins = menu->addMenu(tr("Select &skin"));
    connect(skins, &QMenu::aboutToShow, this, [=, this] {
        scanCatalog();
        fillSkinMenu(skins, true);
    });
    QMenu* firmware = menu->addMenu(tr("F&irmware"));
    connect(firmware, &QMenu::aboutToShow, this, [=, this] { fillFirmwareMenu(firmware); });
    recentMenu = menu->addMenu(tr("&Recent Calculators"));
    recentMenu->setToolTipsVisible(true);
    connect(menu, &QMenu::aboutToShow, this, &MainWindow::refreshRecent);
    refreshRecent();
    menu->addSeparator();

    QAction* open = add(menu, tr("&Open State..."), [this] { openState(); });
    QAction* save = add(
        menu, tr("&Save State As..."), [this] { saveStateAs(); }, QKeySequence::Save);
    addHp41Entries(menu);
    menu->addSeparator();

    add(menu, tr("&Settings..."), [this] { showSettings(); });
    add(
        menu, tr("E&xit"), [this] { close(); }, QKeySequence::Quit);
    calculatorEntries += {skins->menuAction(), firmware->menuAction(), open, save};
}

void MainWindow::newWindow() {
    QStringList arguments{"--new-window"};
    if (!calculatorsFolder.isEmpty()) arguments += {"--faceplates", calculatorsFolder};
    QProcess::startDetached(QApplication::applicationFilePath(), arguments);
}

unsigned MainWindow::scanCatalog() {
    if (calculatorsFolder.isEmpty() || !qdq_catalog_scan(calculatorsFolder.toStdString())) return 0;
    const auto addPacks = [](const QString& folder) {
        qdq_catalog_pacs((folder + "/faceplate-pacs").toStdString());
    };
    const QDir beside(QFileInfo(calculatorsFolder).absolutePath());
    addPacks(beside.path());
    for (const QString& folder : beside.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        addPacks(beside.filePath(folder));
    qdq_catalog_pacs(ownPacks());
    return qdq_catalog_count();
}

void MainWindow::refreshCatalog() {
    chooseMenu->clear();
    const unsigned count = scanCatalog();
    for (unsigned i = 0; i < count; ++i) {
        const auto text = qdq_catalog_menu_entry(i);
        if (!text) continue;
        const QString path = QString::fromStdString(qdq_catalog_item(i)->path);
        add(chooseMenu, literally(*text), [this, path] { chooseCalculator(path); });
    }
    if (chooseMenu->isEmpty())
        chooseMenu->addAction(tr("No prepared calculators found"))->setEnabled(false);
    const auto faults = qdq_catalog_faults(calculatorsFolder.toStdString());
    if (!faults.empty()) chooseMenu->addSeparator();
    for (const auto& fault : faults) {
        const QString reason = QString::fromStdString(fault.reason);
        QAction* entry = chooseMenu->addAction(literally(
            QString::fromStdString(fault.folder) + ": " +
            (reason.size() > longestReason ? reason.left(longestReason) + QChar(0x2026) : reason)));
        entry->setToolTip(reason);
        entry->setEnabled(false);
    }
}

QString MainWindow::modelOf(const QString& skin) {
    // The catalog's names may be spelled in other letters than the skin's.
    return QString::fromStdString(qdq_kml_model(skin.toStdString()).value_or("")).toLower();
}

void MainWindow::chooseCalculator(const QString& path) {
    scanCatalog();
    const QString name = catalogName(path), target = chosenSkin(path);
    if (!editsMayGo() || !leaveCalculator()) return;

    const auto latest = states.latest(modelOf(path));
    if (!latest || option(qdq_always_new) || option(qdq_always_resume)) {
        openCalculator(target, latest && !option(qdq_always_new));
        return;
    }
    const QString when = QLocale().toString(latest->savedAt, QLocale::ShortFormat);
    // The calculator goes on while the user thinks.
    const auto open = [=, this](bool resume) {
        if (leaveCalculator()) openCalculator(target, resume);
    };
    auto* box = askQuestion(
        this, QMessageBox::Question, tr("Choose Calculator"),
        tr("Resume %1 from its latest saved state?\n\n%2, saved %3\n\nYes: resume it.  No: start "
           "a new calculator.\n(Settings > Choose Calculator can make this automatic.)")
            .arg(name,
                 latest->kind == StateFiles::Recovery ? tr("Recovery autosave")
                                                      : tr("Your saved state"),
                 when),
        {{QMessageBox::Yes, [=] { open(true); }},
         {QMessageBox::No, [=] { open(false); }},
         {QMessageBox::Cancel}});
    box->setObjectName("resumeAsk");
}

void MainWindow::openCalculatorDialog() {
    const QString path = QFileDialog::getOpenFileName(
        this, tr("Open Calculator"), calculatorsFolder,
        inAnyCase(tr("Calculator or state (*.kml *.qsv);;All files (*)")));
    if (!path.isEmpty()) openDocument(path);
}

bool MainWindow::openDocument(const QString& path) {
    if (isState(path)) return openStateFile(path);
    if (path.endsWith(".lod", Qt::CaseInsensitive)) return openLod(path);
    return editsMayGo() && leaveCalculator() && openCalculator(path, option(qdq_save_on_exit));
}

bool MainWindow::openCalculator(const QString& path, bool resume) {
    QString why;
    bool opened = face->open(path, &why);
    // A skin from elsewhere needs a calculator of the catalog, which may not have been read yet.
    if (!opened && !qdq_catalog_count() && scanCatalog()) opened = face->open(path, &why);
    if (!opened) {
        error(tr("Open Calculator"), tr("Cannot open %1.\n\n%2").arg(path, why));
        return false;
    }
    const QString model = modelOf(path);
    resume ? resumeLatest(model) : states.startAnew(model);
    afterOpen(path, path);
    return true;
}

void MainWindow::afterOpen(const QString& path, const QString& document) {
    currentPath = path;
    setting::last.set(path);
    applyOrientation();
    applySavedView();
    applySavedSpeed();
    screenMenu->applySaved();
    applySavedZoom();
    applyPaper();
    fitWindowToFace();
    remember(document);
    calculatorReplaced();  // its state brought modules, and what they offer
}

bool MainWindow::openLastOrDefault() {
    const QString last = setting::last.get();
    if (QFileInfo(last).isFile() && openDocument(last)) return true;

    const unsigned count = scanCatalog();
    if (!count) return false;
    const qdq_catalog_view* chosen = nullptr;
    for (const std::string& name : defaults)
        for (unsigned i = 0; i < count && !chosen; ++i)
            if (qdq_catalog_item(i)->name == name) chosen = qdq_catalog_item(i);
    if (!chosen) chosen = qdq_catalog_item(0);
    return openDocument(chosenSkin(QString::fromStdString(chosen->path)));
}

void MainWindow::refreshModelMenus() {
    refreshEnabled();
    updateViewExtras();
}

void MainWindow::applyTitle() {
    QString title = QString::fromStdString(qdq_model_title(face->app()));
    if (qdq_paused(face->app())) title += tr(" (paused)");
    setWindowTitle(title.isEmpty() ? "Quenderil+" : title + " - Quenderil+");
}

void MainWindow::remember(const QString& path) {
    QStringList recent = setting::recent.latest();
    recent.removeAll(path);
    recent.prepend(path);
    setting::recent.set(recent.mid(0, longestRecent));
    refreshRecent();
}

void MainWindow::refreshRecent() {
    // The entry that was chosen may be the one that brings us here: it goes when it is done.
    for (QAction* old : recentMenu->actions()) {
        recentMenu->removeAction(old);
        old->deleteLater();
    }
    for (const QString& path : setting::recent.get()) {
        // The program removes old states of its own. Other files may be on a disk that comes back.
        if (StateFiles::isOwn(path) && !QFileInfo::exists(path)) continue;
        add(recentMenu, literally(QFileInfo(path).fileName()), [this, path] {
            openDocument(path);
        })->setToolTip(path);
    }
    recentMenu->menuAction()->setEnabled(!recentMenu->isEmpty());
}

// Any other file may be one for the memory of an HP-75.
QString MainWindow::droppedFile(const QMimeData* data) const {
    const QString document = documentOf(data);
    if (!document.isEmpty() || !qdq_has_capability(face->app(), qdq_capability::hp75))
        return document;
    for (const QUrl& url : data->urls())
        if (url.isLocalFile()) return url.toLocalFile();
    return {};
}

void MainWindow::dragEnterEvent(QDragEnterEvent* event) {
    if (!droppedFile(event->mimeData()).isEmpty()) acceptCopy(*event);
}

void MainWindow::dropEvent(QDropEvent* event) {
    const QString path = droppedFile(event->mimeData());
    const bool document = !documentOf(event->mimeData()).isEmpty();
    if (path.isEmpty()) return;
    acceptCopy(*event);
    activateWindow();
    // The program that the file comes from waits for the end of the drop.
    QTimer::singleShot(0, this, [this, path, document] {
        document ? void(openDocument(path)) : loadHp75Program(*this, path);
    });
}

}  // namespace qdq
