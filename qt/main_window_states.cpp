// What a calculator remembers: keeping it, going on from it, and making the calculator forget.
#include <QDir>
#include <QFileDialog>
#include <QSaveFile>
#include <QStandardPaths>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "main_window.h"
#include "message.h"

namespace qdq {
namespace {

constexpr int minute = 60000;  // ms
constexpr int soon = 1000;     // when a key is held just now

const char* const saveTitle = QT_TRANSLATE_NOOP("qdq::MainWindow", "Save State");
const char* const saveFailed =
    QT_TRANSLATE_NOOP("qdq::MainWindow",
                      "Cannot save the state. Check the path and the free space. The previous "
                      "state file is kept.");

bool copyTo(const QString& target, const QString& source) {
    QFile from(source);
    QSaveFile to(target);
    return from.open(QFile::ReadOnly) && to.open(QFile::WriteOnly) &&
           to.write(from.readAll()) == from.size() && to.commit();
}

}  // namespace

void MainWindow::startAutosave() {
    autosaveTimer.setSingleShot(true);
    autosaveTimer.setTimerType(Qt::PreciseTimer);
    connect(&autosaveTimer, &QTimer::timeout, this, [this] {
        const bool ready = !face->app() || qdq_save_ready(face->app());
        if (ready && option(AutoSave)) autosaveNow();
        autosaveTimer.start(ready ? minute : soon);
    });
    autosaveTimer.start(minute);
}

bool MainWindow::saveState(const QString& path) {
    return qdq_state_save(face->app(), path.toStdString());
}

bool MainWindow::autosaveNow() {
    return qdq_save_ready(face->app()) &&
           states.write(StateFiles::Recovery,
                        [this](const QString& path) { return saveState(path); });
}

bool MainWindow::saveCalculator() {
    if (!face->app()) return true;
    const auto save = [this](const QString& path) { return saveState(path); };
    const bool recovery = option(AutoSave);
    if (recovery && !states.write(StateFiles::Recovery, save)) return false;
    if (!option(SaveOnExit)) return true;
    if (!recovery) return states.write(StateFiles::Saved, save);
    // The same to the last byte: whoever goes on from one of them knows the other one, too.
    const QString written = states.path(StateFiles::Recovery);
    return states.write(StateFiles::Saved,
                        [&](const QString& path) { return copyTo(path, written); });
}

bool MainWindow::leaveCalculator() {
    cancelPaste(false);
    return saveCalculator() ||
           askNow(this, QMessageBox::Warning, tr(saveTitle),
                  tr(saveFailed) + "\n\n" + tr("Leave this calculator without saving it?"),
                  QMessageBox::Yes | QMessageBox::No) == QMessageBox::Yes;
}

void MainWindow::saveOnExit() {
    if (!saveCalculator())
        askNow(this, QMessageBox::Warning, tr(saveTitle), tr(saveFailed), QMessageBox::Ok);
}

void MainWindow::resumeLatest(const QString& model) {
    const auto latest = states.latest(model);
    if (latest && qdq_state_restore(face->app(), latest->path.toStdString()))
        return states.goOnFrom(model, *latest);
    states.startAnew(model);
    if (latest)
        error(tr("Open Calculator"),
              tr("The saved state could not be restored. %1 A new calculator was started.")
                  .arg(QString::fromStdString(qdq_state_notice())));
}

bool MainWindow::openStateFile(const QString& path) {
    const std::string file = path.toStdString();
    const auto refuse = [&](const QString& why) {
        error(tr("Open State"), why);
        return false;
    };
    const auto unreadable = [&] {
        return refuse(
            tr("Cannot open that state file: %1").arg(QString::fromStdString(qdq_state_notice())));
    };

    scanCatalog();
    const auto named = qdq_state_model(file);
    if (!named) return unreadable();
    const auto skin = qdq_catalog_resolve(*named);
    if (!face->app() && !skin) return refuse(tr("Open a calculator first."));
    if (!leaveCalculator()) return false;

    const QString skinPath = QString::fromStdString(skin.value_or(std::string()));
    if (face->app() && (!skin || modelOf(skinPath) == states.model())) {
        if (!qdq_state_restore(face->app(), file)) return unreadable();
        states.forget();
        remember(path);
        calculatorReplaced();
        return true;
    }
    // Another calculator: it takes the place of this one when it has its state.
    qdq_app_ref opened = qdq_open(*skin);
    if (!opened)
        return refuse(
            tr("Cannot open %1.\n\n%2").arg(skinPath, QString::fromStdString(qdq_open_error())));
    if (!qdq_state_restore(opened.get(), file)) return unreadable();
    face->adopt(std::move(opened));
    states.startAnew(modelOf(skinPath));
    afterOpen(skinPath, path);
    return true;
}

void MainWindow::openState() {
    auto* dialog =
        new QFileDialog(this, tr("Open State"), stateFolder, tr("Quenderil state (*.qsv)"));
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::ExistingFile);
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
        stateFolder = QFileInfo(path).path();
        openDocument(path);
    });
    dialog->open();
}

void MainWindow::saveStateAs() {
    auto* dialog = new QFileDialog(this, tr("Save State As"), {}, tr("Quenderil state (*.qsv)"));
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix("qsv");  // before it asks about writing over a file
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
        stateFolder = QFileInfo(path).path();
        if (!saveState(path)) error(tr(saveTitle), tr(saveFailed));
    });
    dialog->open();
}

void MainWindow::resetCalculator() {
    if (!face->app()) return;
    ask(QMessageBox::Question, "Quenderil+", tr("Reset the calculator?"), QMessageBox::Yes,
        QMessageBox::No, [this] {
            cancelPaste(false);
            qdq_reset(face->app());
            wake();
        });
}

void MainWindow::factoryReset() {
    if (!face->app()) return;
    const QString name = modelId().toUpper();
    ask(QMessageBox::Warning, tr("Factory Reset"),
        tr("Clear programs, registers and plug-in modules on the %1?\n\nThe current firmware, "
           "appearance and explicit state files are kept.")
            .arg(name[0].isDigit() ? "HP-" + name : name),
        QMessageBox::Ok, QMessageBox::Cancel, [this] {
            const QString folder =
                QStandardPaths::writableLocation(QStandardPaths::AppLocalDataLocation) +
                "/FactoryReset";
            const QString fresh = folder + '/' + states.model() + ".qsv";
            QDir().mkpath(folder);
            if (!leaveCalculator()) return;
            if (!qdq_factory_reset(face->app(), fresh.toStdString()))
                return error(tr("Factory Reset"),
                             tr("Factory Reset could not save a fresh state. Release any key, "
                                "finish any card transaction, and check the recovery folder and "
                                "free space. Your calculator and saved state were kept."));
            states.forget();
            calculatorReplaced();
        });
}

}  // namespace qdq
