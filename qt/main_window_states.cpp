// What a calculator remembers: keeping it, going on from it, and making the calculator forget.
#include <QDir>
#include <QFileDialog>
#include <QStandardPaths>
#include <QToolTip>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "main_window.h"
#include "message.h"
#include "new_file.h"

namespace qdq {
namespace {

constexpr int minute = 60000;  // ms
constexpr int quiet = 5000;    // after the last key: the display may go at any time
constexpr int soon = 1000;     // when a key is held just now

const char* const saveTitle = QT_TRANSLATE_NOOP("qdq::MainWindow", "Save State");
const char* const saveFailed =
    QT_TRANSLATE_NOOP("qdq::MainWindow",
                      "Cannot save the state. Check the path and the free space. The previous "
                      "state file is kept.");

// Who works on with a full disk would lose it all when the session or the power ends. A box would
// take the keys that are typed just then; a tip stays until it is clicked away, or no longer true.
void tellUnsaved(bool unsaved) {
    constexpr int day = 24 * 60 * minute;
    constexpr int pointer = 24;  // tips are lower by that. Wayland shows none that stand apart.
    const QString text = MainWindow::tr(saveFailed);
    QWidget* used = QApplication::activeWindow();
    if (unsaved && used)
        QToolTip::showText(used->mapToGlobal(QPoint(0, used->height() - pointer)), text, used, {},
                           day);
    else if (!unsaved && QToolTip::text() == text)
        QToolTip::hideText();
}

}  // namespace

void MainWindow::startAutosave() {
    autosaveTimer.setSingleShot(true);
    autosaveTimer.setTimerType(Qt::PreciseTimer);
    connect(&autosaveTimer, &QTimer::timeout, this, [this] {
        const bool ready = !face->app() || qdq_save_ready(face->app());
        if (ready) tellUnsaved(option(qdq_auto_save) && !autosaveNow());
        autosaveDue.setRemainingTime(ready ? minute : soon);
        autosaveTimer.start(ready ? minute : soon);
    });
    autosaveDue.setRemainingTime(minute);
    autosaveTimer.start(minute);
}

// Who types on is not interrupted, but for a minute at most.
void MainWindow::autosaveSoon() {
    autosaveTimer.start(int(std::min<qint64>(quiet, autosaveDue.remainingTime())));
}

// Who goes to another window may end the session there, and on Wayland nobody is told of that.
void MainWindow::autosaveTyped() {
    if (autosaveTimer.interval() < minute) autosaveTimer.start(0);
}

bool MainWindow::keepState(const QString& path) {
    // There may be room for one of them only.
    return qdq_state_save(face->app(), path.toStdString(), true) &&
           qdq_paper_keep(face->app(), StateFiles::paperOf(path).toStdString());
}

bool MainWindow::takeState(const QString& path) {
    if (!qdq_state_restore(face->app(), path.toStdString())) return false;
    if (StateFiles::isOwn(path))
        qdq_paper_take(face->app(), StateFiles::paperOf(path).toStdString());
    return true;
}

bool MainWindow::autosaveNow() {
    return !face->app() || qdq_unused(face->app()) ||
           states.write(StateFiles::Recovery,
                        [this](const QString& path) { return keepState(path); });
}

bool MainWindow::saveCalculator() {
    // One that nobody has used must not hide what was there before it.
    if (!face->app() || qdq_unused(face->app())) return true;
    finishInput();
    const auto save = [this](const QString& path) { return keepState(path); };
    const bool recovery = option(qdq_auto_save);
    const bool recovered = recovery && states.write(StateFiles::Recovery, save);
    if (recovered) {  // closing the window leaves it, too, and must not write a later state
        autosaveDue.setRemainingTime(minute);
        autosaveTimer.start(minute);
    }
    if (!option(qdq_save_on_exit)) return recovered || !recovery;
    // The same to the last byte: whoever goes on from one of them knows the other one, too.
    const QString copied = states.path(StateFiles::Recovery);
    const bool saved = states.write(StateFiles::Saved, [&](const QString& path) {
        if (!recovered) return keepState(path);
        return qdq_paper_keep(face->app(), StateFiles::paperOf(path).toStdString()) &&
               StateFiles::copy(copied, path);
    });
    return saved || recovered;  // the next start finds either
}

bool MainWindow::leaveCalculator() {
    cancelPaste(false);
    bool leaves = saveCalculator();
    if (!leaves)
        askNow(this, QMessageBox::Warning, tr(saveTitle),
               tr(saveFailed) + "\n\n" + tr("Leave this calculator without saving it?"),
               {{QMessageBox::No}, {QMessageBox::Yes, [&] { leaves = true; }}});
    return leaves;
}

void MainWindow::saveUnasked() {
    cancelPaste(false);
    if (!saveCalculator()) fprintf(stderr, "quenderil-plus: %s\n", saveFailed);
    rememberWindow();
}

void MainWindow::resumeLatest(const QString& model) {
    QString refused, latest;
    // It lies there at once, where the user is told to look.
    const auto keptAs = [this](const QString& path) {
        return QFileInfo(states.keep(path)).fileName();
    };
    for (const auto& state : states.found(model)) {
        if (takeState(state.path)) {
            const QString otherRom = QString::fromStdString(qdq_state_notice());
            if (!otherRom.isEmpty()) {
                // It cannot go on in the middle of what other microcode did.
                qdq_reset(face->app());
                states.startAnew(model);
                error(tr("Open Calculator"),
                      tr("%1 It was switched off and on, which clears some models. File > Open "
                         "State brings back the old state, %2.")
                          .arg(otherRom, keptAs(state.path)));
                return;
            }
            states.goOnFrom(model, state);
            // It slept, and goes on. But if its new ROM is a bad dump, that may spoil its memory.
            if (qdq_state_of_another_rom()) states.keep(state.path);
            if (!refused.isEmpty())
                error(tr("Open Calculator"),
                      tr("The latest saved state could not be restored. %1 The calculator goes on "
                         "from the one saved %2.")
                          .arg(refused, QLocale().toString(state.savedAt, QLocale::ShortFormat)));
            return;
        }
        if (!refused.isEmpty()) continue;
        refused = QString::fromStdString(qdq_state_notice());
        latest = state.path;
    }
    states.startAnew(model);
    if (!refused.isEmpty())
        error(tr("Open Calculator"),
              tr("The saved state could not be restored. %1 A new calculator was started. File > "
                 "Open State still has the old one, %2.")
                  .arg(refused, keptAs(latest)));
}

bool MainWindow::openStateFile(const QString& path) {
    const auto refuse = [&](const QString& why) {
        error(tr("Open State"), why);
        return false;
    };
    const auto unreadable = [&] {
        return refuse(
            tr("Cannot open that state file: %1").arg(QString::fromStdString(qdq_state_notice())));
    };

    if (!QFileInfo::exists(path)) return refuse(tr("There is no file %1.").arg(path));
    scanCatalog();
    const auto named = qdq_state_model(path.toStdString());
    if (!named) return unreadable();
    const auto skin = qdq_catalog_resolve(*named);
    if (!face->app() && !skin) return refuse(tr("Open a calculator first."));
    const QString kept = states.keep(path);  // the file may be one that is written now
    if (!leaveCalculator()) return false;

    // Whoever wants this very state has it as it was. Only he can see whether it can go on.
    const auto tellOtherRom = [&] {
        const QString otherRom = QString::fromStdString(qdq_state_notice());
        if (!otherRom.isEmpty())
            error(
                tr("Open State"),
                tr("%1 If it does not answer, Edit > Reset switches it off and on.").arg(otherRom));
    };

    const QString skinPath = QString::fromStdString(skin.value_or(std::string()));
    if (face->app() && (!skin || modelOf(skinPath) == states.model())) {
        if (!takeState(kept)) return unreadable();
        tellOtherRom();
        states.forget();
        remember(kept);
        calculatorReplaced();
        return true;
    }
    // Another calculator: it takes the place of this one when it has its state.
    if (!editsMayGo()) return false;
    qdq_app_ref opened = qdq_open(*skin);
    if (!opened)
        return refuse(
            tr("Cannot open %1.\n\n%2").arg(skinPath, QString::fromStdString(qdq_open_error())));
    if (!qdq_state_restore(opened.get(), kept.toStdString())) return unreadable();
    tellOtherRom();
    if (StateFiles::isOwn(kept))
        qdq_paper_take(opened.get(), StateFiles::paperOf(kept).toStdString());
    face->adopt(std::move(opened));
    states.startAnew(modelOf(skinPath));
    afterOpen(skinPath, kept);
    return true;
}

void MainWindow::openState() {
    auto* dialog = new QFileDialog(this, tr("Open State"), stateFolder,
                                   inAnyCase(tr("Quenderil state (*.qsv)")));
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::ExistingFile);
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
        openDocument(path);
        stateFolder = QFileInfo(path).path();
    });
    dialog->open();
}

void MainWindow::saveStateAs() {
    auto* dialog =
        new NewFileDialog(this, tr("Save State As"), saveFolder, tr("Quenderil state (*.qsv)"));
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    forNewFile(*dialog);
    dialog->setDefaultSuffix("qsv");  // before it asks about writing over a file
    dialog->selectFile(modelId() + ".qsv");
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
        if (StateFiles::isOwn(path))
            return error(tr(saveTitle), tr("The program keeps its own states in this folder, and "
                                           "replaces them. Choose another folder."));
        stateFolder = saveFolder = QFileInfo(path).path();
        if (qdq_state_save(face->app(), path.toStdString())) return;
        const QFileInfo file(path);
        error(tr(saveTitle),
              file.exists() && !file.isWritable()
                  ? tr("%1 is protected from writing. Choose another name.").arg(file.fileName())
                  : tr(saveFailed));
    });
    dialog->open();
}

void MainWindow::resetCalculator() {
    if (!face->app()) return;
    // Many clear their program when they start.
    const auto reset = [this] {
        qdq_reset(face->app());
        return true;
    };
    ask(this, QMessageBox::Question, "Quenderil+", tr("Reset the calculator?"),
        {{QMessageBox::No}, {QMessageBox::Yes, [=, this] { replaceCalculator(reset); }}});
}

void MainWindow::factoryReset() {
    if (!face->app()) return;
    const QString name = modelId().toUpper();
    const auto reset = [this] {
        const QString folder =
            QStandardPaths::writableLocation(QStandardPaths::AppLocalDataLocation) +
            "/FactoryReset";
        const QString fresh = folder + '/' + states.model() + ".qsv";
        QDir().mkpath(folder);
        replaceCalculator([&] {
            std::string why;
            const bool reset = qdq_factory_reset(face->app(), fresh.toStdString(), why);
            if (!reset)
                error(tr("Factory Reset"), QString::fromStdString(why) + "\n\n" +
                                               tr("Your calculator and saved state were kept."));
            return reset;
        });
    };
    ask(this, QMessageBox::Warning, tr("Factory Reset"),
        tr("Clear programs, registers and plug-in modules on the %1?\n\nThe current firmware, "
           "appearance and explicit state files are kept.")
            .arg(name[0].isDigit() ? "HP-" + name : name),
        {{QMessageBox::Cancel}, {QMessageBox::Ok, reset}});
}

}  // namespace qdq
