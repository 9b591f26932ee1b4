#include "tools/paper_commands.h"

#include <QClipboard>
#include <QCoreApplication>
#include <QFileDialog>
#include <QGuiApplication>
#include <QMenu>
#include <QSaveFile>
#include <optional>

#include "bridge/paper.h"
#include "settings.h"
#include "tools/tool_host.h"

namespace qdq {
namespace {

QString tr(const char* text) { return QCoreApplication::translate("qdq::Printer", text); }

constexpr struct {
    const char* text;
    int mode;
} printerModes[] = {{"MAN (manual)", 0}, {"NORM (normal)", 2}, {"TRACE", 1}};

// Says so when there is none.
std::optional<QByteArray> paperText(ToolHost& host) {
    if (!qdq_paper_lines(host.app())) {
        host.notice(tr("Printer"), tr("There is no printed paper."));
        return {};
    }
    const auto text = qdq_paper_text(host.app());
    if (text) return QByteArray::fromStdString(*text);
    host.notice(tr("Printer"), tr("This paper cannot be read as text."));
    return {};
}

}  // namespace

void tearPaper(ToolHost& host) {
    if (!qdq_paper_lines(host.app())) return;
    host.ask(QMessageBox::Question, tr("Printer"), tr("Tear off the printed paper?"),
             QMessageBox::Yes, QMessageBox::No, [&host] {
                 qdq_paper_clear(host.app());
                 host.calculatorChanged();
             });
}

void exportPaper(ToolHost& host) {
    const auto refuse = [&] {
        host.error(tr("Printer"), tr("No paper to export, or the file could not be written."));
    };
    if (!qdq_paper_lines(host.app())) return refuse();
    QFileDialog dialog(host.widget(), tr("Export Printer Paper"));
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setNameFilters({tr("PNG image (*.png)"), tr("Portable bitmap (*.pbm)")});
    dialog.setDefaultSuffix("png");
    QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog, [&](const QString& filter) {
        dialog.setDefaultSuffix(filter.contains("*.pbm") ? "pbm" : "png");
    });
    if (!dialog.exec()) return;
    const std::string path = dialog.selectedFiles().value(0).toStdString();
    const bool bitmap = QString::fromStdString(path).endsWith(".pbm", Qt::CaseInsensitive);
    if (!(bitmap ? qdq_paper_save_pbm(host.app(), path)
                 : qdq_paper_save_png(host.app(), path, setting::bluePrint.get())))
        refuse();
}

void copyPaperText(ToolHost& host) {
    if (const auto text = paperText(host))
        QGuiApplication::clipboard()->setText(QString::fromUtf8(*text));
}

void savePaperText(ToolHost& host) {
    const auto text = paperText(host);
    if (!text) return;
    QFileDialog dialog(host.widget(), tr("Save Printer Paper as Text"), {},
                       tr("Text file (*.txt)"));
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix("txt");
    if (!dialog.exec()) return;
    QSaveFile file(dialog.selectedFiles().value(0));
    if (!file.open(QFile::WriteOnly) || file.write(*text) != text->size() || !file.commit())
        host.error(tr("Printer"), tr("The text file could not be written."));
}

void fillPrinterModes(ToolHost& host, QMenu& menu) {
    const int current = qdq_printer_mode(host.app(), -1);
    for (const auto& [text, mode] : printerModes) {
        QAction* entry = menu.addAction(
            tr(text), &menu, [&host, mode = mode] { qdq_printer_mode(host.app(), mode); });
        entry->setCheckable(true);
        entry->setChecked(mode == current);
    }
}

}  // namespace qdq
