// Programs from files and to files. On an HP-41 a .raw file holds them as they lie in its memory,
// and they go there and come from there at once.
#include <QComboBox>
#include <QFile>
#include <QFileDialog>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QStringEncoder>

#include "bridge/files.h"
#include "message.h"
#include "new_file.h"
#include "tools/program_memory_window.h"

namespace qdq {
namespace {

// Both are counted in bytes. longestCode has to stay the smaller one: readFile() reads at most
// longestListing + 1 bytes, and importRaw() can tell that a file is too long only from what was
// read.
constexpr qint64 longestListing = 262144, longestCode = 8192;

bool isRaw(const QString& path) { return path.endsWith(".raw", Qt::CaseInsensitive); }

// The listing comes as UTF-8 and is passed on as it is unless the format wants UTF-16. Then it is
// written low byte first behind a byte order mark: "A" becomes FF FE 41 00.
std::string bytesOf(const qdq_pm_format& format, const std::string& listing) {
    if (!format.utf16) return listing;
    QStringEncoder encoder(QStringEncoder::Utf16LE, QStringEncoder::Flag::WriteBom);
    return QByteArray(encoder(QString::fromStdString(listing))).toStdString();
}

// The name of a program, as far as files can have it.
QString fileName(QString program) {
    // Cuts off what the list shows behind the name and replaces what file systems refuse: "A/B
    // (12)" becomes "A_B". For .END. the result is empty, so no name is suggested.
    program = program.section(" (", 0, 0);
    program.replace(QRegularExpression(R"([\\/:*?"<>|\x00-\x1F])"), "_");
    return program == ".END." ? QString() : program;
}

}  // namespace

void ProgramMemoryWindow::importFile() {
    const QString path = QFileDialog::getOpenFileName(
        this, tr("Import"), {},
        inAnyCase(
            hp41() ? tr("Program listings and HP-41 programs (*.lst *.txt *.prog *.raw);;Program "
                        "listings (*.lst *.txt *.prog);;HP-41 programs (*.raw);;All files (*)")
                   : tr("Program listings (*.txt *.lst *.prog *.10c *.11c *.12c *.15c *.16c *.19c "
                        "*.25 *.25c *.29c *.33c *.33e *.34c *.38c *.38e *.55 *.65 *.67 *.95c "
                        "*.97);;All files (*)")));
    if (!path.isEmpty()) readFile(path);
}

void ProgramMemoryWindow::readFile(const QString& path) {
    QFile file(path);
    const bool opened = QFileInfo(path).isFile() && file.open(QFile::ReadOnly);
    // One byte more than allowed is enough to notice a file that is too long without reading all
    // of it. A file that was not opened gives no bytes and ends at the next test.
    const QByteArray bytes = file.read(longestListing + 1);
    if (!opened || file.error() != QFile::NoError)
        return setStatus(tr("Cannot read the UTF-8 listing."));
    // This must come before the decoding, as raw files are not text. For other models a .raw file
    // is read like any listing.
    if (hp41() && isRaw(path)) return importRaw(bytes);
    if (bytes.size() > longestListing) return setStatus(tr("Cannot read the UTF-8 listing."));
    std::string message;
    const auto listing = qdq_listing_decode(bytes.toStdString(), message);
    if (!listing) return setStatus(QString::fromStdString(message));
    // The listing is copied into the function, which may run only when the question has been
    // answered.
    const auto run = [this, listing = *listing] { programTaken(qdq_pm_import(*editor, listing)); };
    if (!typed()) return run();
    host.ask(this, QMessageBox::Question, windowTitle(),
             tr("The listing takes the place of the text that you are editing. Continue?"),
             {{QMessageBox::No}, {QMessageBox::Yes, run}});
}

void ProgramMemoryWindow::importRaw(const QByteArray& bytes) {
    if (bytes.size() > longestCode)
        return setStatus(tr("The file is too large for HP-41 program memory."));
    const auto run = [this, code = bytes.toStdString()] {
        // The number of programs before the import is the row of the first one added behind them:
        // with 3 before and 5 after, row 3 is shown. If the number has not grown, min() gives the
        // last row.
        const int before = int(qdq_pm_catalog(app()).size());
        std::string message;
        const bool imported = qdq_hp41_import_raw(app(), code, message);
        if (imported) {
            // The text page is closed first, because viewProgram() would leave a typed text in
            // place or open the page again.
            if (textMode()) leaveText();
            viewProgram(std::min(before, int(qdq_pm_catalog(app()).size()) - 1));
            host.calculatorChanged();
        }
        // Set last, since viewProgram() puts a message of its own into the status line.
        setStatus(QString::fromStdString(message));
    };
    if (!edited() && !typed()) return run();
    host.ask(this, QMessageBox::Question, windowTitle(),
             tr("Importing a .raw file adds its programs to calculator memory and discards the "
                "unapplied edits here. Continue?"),
             {{QMessageBox::No}, {QMessageBox::Yes, run}});
}

// Raw files hold what is in memory, and not what is edited here.
bool ProgramMemoryWindow::rawBlocked() {
    // Sets the status itself when it returns true, so callers have nothing more to do than return.
    const bool blocked = typed() || edited();
    if (blocked)
        setStatus(
            tr("Apply or Reload first: a .raw file holds the programs as they are in "
               "calculator memory."));
    return blocked;
}

void ProgramMemoryWindow::write(const QString& path, const std::string& bytes,
                                const QString& failure) {
    setStatus(qdq_write_file(path.toStdString(), bytes)
                  ? tr("Saved %1.").arg(QFileInfo(path).fileName())
                  : failure);
}

void ProgramMemoryWindow::exportFile() {
    const auto formats = qdq_pm_formats(app());
    if (formats.empty()) return setStatus(QString::fromStdString(qdq_pm_unread_message(*editor)));
    const bool isText = typed();
    // Holds the text as it was when the export began. It is used twice: for a trial before the
    // dialog, and for the format that the user picks.
    const auto written = [&, text = text->toPlainText().toStdString()](const auto& format) {
        return isText ? qdq_pm_export_edited_as(*editor, format.key, text)
                      : qdq_pm_export_as(*editor, format.key);
    };
    // Tried with the first format, so that nobody chooses a file for a program that cannot be
    // exported.
    if (!written(formats[0]))
        return setStatus(isText ? tr("Could not export the listing. Check the edited steps.")
                                : QString::fromStdString(qdq_pm_unread_message(*editor)));

    QStringList filters, suffixes;
    // Both lists grow together, and their first entries are in the order of formats, so one index
    // serves all three. The raw entry comes last and has no counterpart in formats.
    const auto offer = [&](const QString& label, const QString& suffix) {
        filters << QString("%1 (*.%2)").arg(label, suffix);
        suffixes << suffix;
    };
    for (const auto& format : formats)
        offer(filters.isEmpty() ? tr("Quenderil program listing")
                                : QString::fromStdString(format.label),
              QString::fromStdString(format.extension));
    if (hp41()) offer(tr("HP-41 program"), "raw");
    NewFileDialog dialog(this, tr("Export"));
    forNewFile(dialog);
    dialog.setNameFilters(filters);
    const auto chosen = [&] {
        return std::max(0, int(filters.indexOf(dialog.selectedNameFilter())));
    };
    const auto suffix = [&] { dialog.setDefaultSuffix(suffixes[chosen()]); };
    connect(&dialog, &QFileDialog::filterSelected, &dialog, suffix);
    // filterSelected does not tell of the filter that the dialog starts with, so its suffix is set
    // by hand.
    suffix();
    dialog.selectFile(hp41() ? fileName(programs->currentText()) : tr("program"));
    if (!dialog.exec()) return;

    const QString path = dialog.selectedFiles().value(0);
    const QString failure = tr("Could not export the program.");
    // The name of the file decides, and not the filter, so the check for edits has to wait until
    // the dialog is closed.
    if (hp41() && isRaw(path)) {
        if (rawBlocked()) return;
        const auto code = qdq_hp41_program_bytes(app(), qdq_pm_index(*editor));
        if (code.empty()) return setStatus(tr("This program cannot be written as .raw."));
        return write(path, code, failure);
    }
    // With the raw filter and a name that ends otherwise, the index lies one past the end: with 3
    // formats it is 3, and the first format is used.
    const auto& format = formats[size_t(chosen()) < formats.size() ? size_t(chosen()) : 0];
    const auto listing = written(format);
    if (!listing) return setStatus(QString::fromStdString(qdq_pm_message(*editor)));
    const bool ours = &format == &formats[0];
    write(path, bytesOf(format, *listing), ours ? tr("Could not export the listing.") : failure);
}

// Only raw files are written here, so edits and an empty memory are reported before the dialog
// opens.
void ProgramMemoryWindow::exportAll() {
    if (rawBlocked()) return;
    const auto code = qdq_hp41_all_program_bytes(app());
    if (code.empty()) return setStatus(tr("No HP-41 programs to export."));
    NewFileDialog dialog(this, tr("Export All"), {}, tr("HP-41 programs (*.raw)"));
    forNewFile(dialog);
    dialog.setDefaultSuffix("raw");
    dialog.selectFile("programs.raw");
    if (dialog.exec())
        write(dialog.selectedFiles().value(0), code, tr("Could not export the programs."));
}

}  // namespace qdq
