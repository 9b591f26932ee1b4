// A new HP-41, and HP-41s from other programs and for them.
#include <QFileDialog>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "main_window.h"
#include "message.h"
#include "new_file.h"

namespace qdq {
namespace {

// Starts new HP-41 sessions and moves HP-41s in and out as V41 configurations and DM41 dumps. The
// menu entries lead through a question or chooseFile() to the method that does the work. A new
// session and a dump change the open calculator inside replaceCalculator(), while openLod() builds
// a second calculator and puts it on show only when the import has succeeded. Exports leave the
// calculator in its place.
bool isHp41(const qdq_app* app) { return qdq_has_capability(app, qdq_capability::hp41); }

// Only marked for translation here; tr() looks the words up when they are used, in the language
// then set.
const char* const newSession = QT_TRANSLATE_NOOP("qdq::MainWindow", "New HP-41 session");
const char* const lodFiles = QT_TRANSLATE_NOOP("qdq::MainWindow", "V41 configuration (*.lod)");
const char* const configuration = QT_TRANSLATE_NOOP("qdq::MainWindow", "V41 configuration");

}  // namespace

void MainWindow::addHp41Entries(QMenu* menu) {
    addEntry(menu, tr("&New HP-41 Session..."), isHp41, [this] { newHp41Session(); });
    addEntry(menu, tr("Import V41 Configuration..."), isHp41, [this] {
        chooseFile(tr("Import V41 Configuration"), tr(lodFiles), {},
                   [this](const QString& path) { openLod(path); });
    });
    addEntry(menu, tr("Export V41 Configuration..."), isHp41, [this] {
        chooseFile(tr("Export V41 Configuration"), tr(lodFiles), "lod",
                   [this](const QString& path) { exportLod(path); });
    });
    addEntry(menu, tr("Import HP-41 DM41 Dump..."), isHp41, [this] {
        chooseFile(tr("Import HP-41 DM41 Dump"), tr("DM41 dump (*.d41);;All files (*)"), {},
                   [this](const QString& path) { importDump(path); });
    });
    addEntry(menu, tr("Export HP-41 DM41 Dump..."), isHp41, [this] {
        chooseFile(tr("Export HP-41 DM41 Dump"), tr("DM41 dump (*.d41)"), "d41",
                   [this](const QString& path) { exportDump(path); });
    });
}

// An empty newSuffix asks for a file that exists, any other for a new file with that suffix. The
// method returns at once: run is called later, when a file has been chosen, and not at all after a
// cancel.
void MainWindow::chooseFile(const QString& title, const QString& filter, const QString& newSuffix,
                            std::function<void(const QString&)> run) {
    auto* dialog =
        new NewFileDialog(this, title, {}, newSuffix.isEmpty() ? inAnyCase(filter) : filter);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    if (newSuffix.isEmpty()) {
        dialog->setFileMode(QFileDialog::ExistingFile);
    } else {
        forNewFile(*dialog);
        dialog->setDefaultSuffix(newSuffix);  // before it asks about writing over a file
        // A modelId() of "41cx" with the suffix "d41" proposes "41cx.d41".
        dialog->selectFile(modelId() + '.' + newSuffix);
    }
    connect(dialog, &QFileDialog::fileSelected, this, std::move(run));
    dialog->open();
}

void MainWindow::newHp41Session() {
    ask(this, QMessageBox::Question, tr(newSession),
        tr("Start a new HP-41 session with cleared calculator memory.\n\n"
           "Remove the plug-in modules too?"),
        {{QMessageBox::No, [this] { startHp41Session(false); }},
         {QMessageBox::Yes, [this] { startHp41Session(true); }},
         {QMessageBox::Cancel}});
}

bool MainWindow::startHp41Session(bool removeModules) {
    // The step refers to locals of this method, so it has to run before replaceCalculator()
    // returns. The same holds for importDump().
    return replaceCalculator([&] {
        std::string why;
        if (qdq_hp41_new(face->app(), removeModules, why)) return true;
        error(tr(newSession), tr("Cannot start a new session: a module file is unavailable. "
                                 "Nothing changed.") +
                                  "\n\n" + QString::fromStdString(why));
        return false;
    });
}

// True means that the new calculator is on show. False means that the file was refused, which is
// told here, or that the user kept the present calculator.
bool MainWindow::openLod(const QString& path) {
    std::string why;
    // Refers to why instead of copying it, so it shows the reason that stands when it is called.
    const auto refuse = [&] {
        const QString reason = QString::fromStdString(why);
        error(tr(configuration),
              tr("Cannot open the V41 configuration or find its prepared calculator.\nCheck the "
                 ".lod file and its MOD/RAW sidecars.\n%1%2The current calculator was preserved.")
                  .arg(reason, reason.isEmpty() ? "" : "\n"));
        return false;
    };
    const std::string model = qdq_hp41_lod_model(path.toStdString(), why);
    if (model.empty()) return refuse();
    // Stands ready in case no entry of the catalog matches: "41cx" gives "There is no HP-41CX
    // among the calculators." A later failure writes over it.
    why = "There is no HP-" + QString::fromStdString(model).toUpper().toStdString() +
          " among the calculators.";
    // It comes into a calculator of its own, which takes the place of this one when it has all.
    const unsigned count = scanCatalog();
    // Two rounds over the catalog, the first for adaptive skins alone. With a plain match at 0 and
    // an adaptive one at 1, number 1 is tried first and 0 only if that fails.
    for (const bool adaptive : {true, false})
        for (unsigned i = 0; i < count; ++i) {
            const auto* item = qdq_catalog_item(i);
            if (item->name != model || item->adaptive != adaptive) continue;
            const std::string skin = item->path;
            qdq_app_ref opened = qdq_open(skin);
            if (!opened) {
                why = qdq_open_error();
                continue;
            }
            // One skin that fails does not end the search; the next match gets its turn with a
            // calculator of its own.
            if (!qdq_hp41_import_lod(opened.get(), path.toStdString(), why)) continue;
            // Fetched right after the import but shown only once the calculator is in place, so
            // nothing is told if the user backs out below.
            const QString told = QString::fromStdString(qdq_state_notice());
            // Asked before adopt() takes the present calculator's place, and only when there is
            // something to replace it with. A refusal drops the new calculator and ends the search
            // without an error.
            if (!editsMayGo() || !leaveCalculator()) return false;
            const QString skinPath = QString::fromStdString(skin);
            face->adopt(std::move(opened));
            // The state comes from the file, so no saved state is resumed.
            states.startAnew(modelOf(skinPath));
            // The skin becomes the current path and the one for the next start, while the recent
            // calculators list the .lod file.
            afterOpen(skinPath, path);
            if (!told.isEmpty()) notice(tr(configuration), told);
            return true;
        }
    return refuse();
}

void MainWindow::exportLod(const QString& path) {
    std::string why;
    if (!qdq_hp41_export_lod(face->app(), path.toStdString(), why))
        error(tr("V41 export"), tr("Cannot export LOD. Check the destination folder, installed "
                                   "module files, and HP-41 configuration.") +
                                    "\n\n" + QString::fromStdString(why));
}

void MainWindow::importDump(const QString& path) {
    const bool done = replaceCalculator([&] {
        std::string why;
        if (qdq_hp41_import_dump(face->app(), path.toStdString(), why)) return true;
        error(tr("DM41 import"), tr("Cannot import dump. Select the matching HP-41 memory "
                                    "configuration and a valid DM41 file.") +
                                     "\n\n" + QString::fromStdString(why));
        return false;
    });
    // Holds only if the import went through; a failure has already been told inside the step.
    if (done)
        notice(tr("DM41 import"), tr("Dump imported. Press ON to resume the calculator. Modules "
                                     "are configured separately."));
}

void MainWindow::exportDump(const QString& path) {
    // The export gives back no reason, only success or failure, so the message stays general.
    if (!qdq_hp41_export_dump(face->app(), path.toStdString()))
        error(tr("DM41 export"), tr("Cannot export this calculator as a DM41 dump."));
}

}  // namespace qdq
