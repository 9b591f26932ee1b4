// Programs from files and to files.
#include <QFile>
#include <QFileDialog>
#include <QPlainTextEdit>
#include <QStringEncoder>

#include "bridge/files.h"
#include "tools/program_memory_window.h"

namespace qdq {
namespace {

constexpr qint64 longestListing = 262144;

std::string bytesOf(const qdq_pm_format& format, const std::string& listing) {
    if (!format.utf16) return listing;
    QStringEncoder encoder(QStringEncoder::Utf16LE, QStringEncoder::Flag::WriteBom);
    return QByteArray(encoder(QString::fromStdString(listing))).toStdString();
}

}  // namespace

void ProgramMemoryWindow::importFile() {
    const QString path = QFileDialog::getOpenFileName(
        this, tr("Import"), {},
        tr("Program listings (*.txt *.lst *.prog *.10c *.11c *.12c *.15c *.16c *.19c *.25 *.25c "
           "*.29c *.33c *.33e *.34c *.38c *.38e *.55 *.65 *.67 *.95c *.97);;All files (*)"));
    if (path.isEmpty()) return;
    QFile file(path);
    const bool opened = file.open(QFile::ReadOnly);
    const QByteArray bytes = file.read(longestListing + 1);
    if (!opened || file.error() != QFile::NoError || bytes.size() > longestListing)
        return setStatus(tr("Cannot read the UTF-8 listing."));
    std::string message;
    const auto listing = qdq_listing_decode(bytes.toStdString(), message);
    if (!listing) return setStatus(QString::fromStdString(message));
    listingTaken(textMode() ? qdq_pm_convert(*editor, *listing) : qdq_pm_import(*editor, *listing));
}

void ProgramMemoryWindow::exportFile() {
    const bool edits = textMode();
    const std::string typed = text->toPlainText().toStdString();
    const auto written = [&](const qdq_pm_format& format) {
        return edits ? qdq_pm_export_edited_as(*editor, format.key, typed)
                     : qdq_pm_export_as(*editor, format.key);
    };
    const auto formats = qdq_pm_formats(app());
    if (formats.empty()) return;
    const auto listing = written(formats[0]);
    if (!listing)
        return setStatus(edits ? tr("Could not export the listing. Check the edited steps.")
                               : QString::fromStdString(qdq_pm_unread_message(*editor)));

    QStringList filters;
    for (const auto& format : formats)
        filters << QString("%1 (*.%2)")
                       .arg(filters.isEmpty() ? tr("Quenderil program listing")
                                              : QString::fromStdString(format.label),
                            QString::fromStdString(format.extension));
    QFileDialog dialog(this, tr("Export"));
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setNameFilters(filters);
    const auto format = [&] {
        return formats[size_t(std::max(0, int(filters.indexOf(dialog.selectedNameFilter()))))];
    };
    const auto suffix = [&] {
        dialog.setDefaultSuffix(QString::fromStdString(format().extension));
    };
    connect(&dialog, &QFileDialog::filterSelected, &dialog, suffix);
    suffix();
    if (!dialog.exec()) return;

    const auto chosen = written(format());
    if (!chosen) return setStatus(QString::fromStdString(qdq_pm_message(*editor)));
    const QString path = dialog.selectedFiles().value(0);
    setStatus(qdq_write_file(path.toStdString(), bytesOf(format(), *chosen))
                  ? tr("Saved %1.").arg(QFileInfo(path).fileName())
                  : tr("Could not export the listing."));
}

}  // namespace qdq
