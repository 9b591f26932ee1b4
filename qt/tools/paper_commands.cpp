#include "tools/paper_commands.h"

#include <QClipboard>
#include <QCoreApplication>
#include <QFileDialog>
#include <QGuiApplication>
#include <QMenu>
#include <optional>

#include "bridge/files.h"
#include "bridge/paper.h"
#include "message.h"
#include "new_file.h"
#include "settings.h"
#include "tools/tool_host.h"

namespace qdq {
namespace {

QString tr(const char* text) { return QCoreApplication::translate("qdq::Printer", text); }

constexpr struct {
    const char* text;
    qdq_print_mode mode;
} printerModes[] = {{"MAN (manual)", qdq_print_mode::manual},
                    {"NORM (normal)", qdq_print_mode::normal},
                    {"TRACE", qdq_print_mode::trace}};

// Says so when there is none.
std::optional<std::string> paperText(ToolHost& host) {
    if (!qdq_paper_lines(host.app())) {
        host.notice(tr("Printer"), tr("There is no printed paper."));
        return {};
    }
    const auto text = qdq_paper_text(host.app());
    if (text) return text;
    host.notice(tr("Printer"), tr("This paper cannot be read as text."));
    return {};
}

}  // namespace

void tearPaper(ToolHost& host) {
    if (!qdq_paper_lines(host.app())) return;
    const auto tear = [&host] {
        qdq_paper_clear(host.app());
        host.calculatorChanged();
    };
    host.ask(host.widget(), QMessageBox::Question, tr("Printer"), tr("Tear off the printed paper?"),
             {{QMessageBox::No}, {QMessageBox::Yes, tear}});
}

void exportPaper(ToolHost& host) {
    QWidget* over = windowInUse(host.widget());
    const auto refuse = [&] {
        showMessage(over, QMessageBox::Warning, tr("Printer"),
                    tr("No paper to export, or the file could not be written."));
    };
    if (!qdq_paper_lines(host.app())) return refuse();
    QFileDialog dialog(over, tr("Export Printer Paper"));
    forNewFile(dialog);
    dialog.setNameFilters({tr("PNG image (*.png)"), tr("Portable bitmap (*.pbm)")});
    dialog.setDefaultSuffix("png");
    dialog.selectFile(tr("paper"));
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
        QGuiApplication::clipboard()->setText(QString::fromStdString(*text));
}

void savePaperText(ToolHost& host) {
    const auto text = paperText(host);
    if (!text) return;
    QWidget* over = windowInUse(host.widget());
    QFileDialog dialog(over, tr("Save Printer Paper as Text"), {}, tr("Text file (*.txt)"));
    forNewFile(dialog);
    dialog.setDefaultSuffix("txt");
    dialog.selectFile(tr("paper") + ".txt");
    if (!dialog.exec()) return;
    if (!qdq_write_file(dialog.selectedFiles().value(0).toStdString(), *text))
        showMessage(over, QMessageBox::Warning, tr("Printer"),
                    tr("The text file could not be written."));
}

void fillPrinterModes(ToolHost& host, QMenu& menu) {
    const auto current = qdq_printer_mode(host.app());
    for (const auto& [text, mode] : printerModes) {
        QAction* entry = menu.addAction(
            tr(text), &menu, [&host, mode = mode] { qdq_set_printer_mode(host.app(), mode); });
        entry->setCheckable(true);
        entry->setChecked(mode == current);
    }
}

}  // namespace qdq
