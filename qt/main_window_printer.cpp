// The printer in the Tools menu: its mode, its paper in a window, and what leaves the program.
#include <QActionGroup>
#include <QClipboard>
#include <QFileDialog>
#include <QGuiApplication>
#include <QMenu>
#include <QSaveFile>

#include "face_widget.h"
#include "main_window.h"
#include "paper_font.h"
#include "paper_window.h"

namespace qdq {
namespace {

enum Capability { HasPrinter = 0x4, HasPrinterMode = 0x20 };

// The numbers are what qdq_printer_mode() takes, not positions: TRACE stands last but is 1.
// Entries can be reordered freely as long as each text keeps its number.
constexpr struct {
    const char* text;
    int mode;
} printerModes[] = {{"MAN (manual)", 0}, {"NORM (normal)", 2}, {"TRACE", 1}};

}  // namespace

void MainWindow::buildPrinterTools() {
    constexpr int section = 6;
    // The mode menu and the paper entries ask for different capabilities, so each is offered by
    // its own rule.
    buildPrinterModes(addToolMenu(section, tr("82143A Printer Mode"), [](const qdq_app* app) {
        return qdq_has_capability(app, HasPrinterMode);
    }));
    const auto printer = [](const qdq_app* app) { return qdq_has_capability(app, HasPrinter); };
    addTool(section, tr("Printer Paper"), printer, [this] { showPaper(); });
    addTool(section, tr("Export Printer Paper..."), printer, [this] { exportPaper(); });
    addTool(section, tr("Copy Printer Paper as Text"), printer, [this] { copyPaperText(); });
    addTool(section, tr("Save Printer Paper as Text..."), printer, [this] { savePaperText(); });
    addTool(section, tr("Clear Printer Paper"), printer, [this] { tearPaper(); });
}

void MainWindow::buildPrinterModes(QMenu* menu) {
    // The group makes the entries exclusive, and as a child of the menu it is deleted with it.
    auto* modes = new QActionGroup(menu);
    for (const auto& [text, mode] : printerModes) {
        QAction* entry =
            add(menu, tr(text), [this, mode = mode] { qdq_printer_mode(face->app(), mode); });
        entry->setCheckable(true);
        entry->setData(mode);
        modes->addAction(entry);
    }
    // The check marks are set anew each time the menu opens, from the mode the calculator reports,
    // so they are right even if it was changed elsewhere. The -1 is none of the modes in the
    // table.
    connect(menu, &QMenu::aboutToShow, this, [this, modes] {
        const int current = qdq_printer_mode(face->app(), -1);
        for (QAction* entry : modes->actions()) entry->setChecked(entry->data() == current);
    });
}

void MainWindow::showPaper() {
    if (!face->app()) return;
    // The window is made on first use and then kept, so its signals are connected once.
    // applyPaper() must come after the assignment, since it styles the window through this
    // pointer.
    if (!paperWindow) {
        paperWindow = new PaperWindow(*face, this);
        connect(paperWindow, &PaperWindow::tearRequested, this, &MainWindow::tearPaper);
        connect(paperWindow, &PaperWindow::menuRequested, this, &MainWindow::showPaperMenu);
        applyPaper();
    }
    paperWindow->show();
    paperWindow->raise();
    paperWindow->activateWindow();
}

void MainWindow::showPaperMenu(QPoint position) {
    QMenu menu(this);
    add(&menu, tr("Copy as Text"), [this] { copyPaperText(); });
    add(&menu, tr("Save as Text..."), [this] { savePaperText(); });
    menu.addSeparator();
    add(&menu, tr("Export Image..."), [this] { exportPaper(); });
    add(&menu, tr("Tear Off Paper"), [this] { tearPaper(); });
    // exec() returns only when the menu is closed, so the menu can live on the stack.
    menu.exec(position);
}

void MainWindow::tearPaper() {
    if (!qdq_paper_lines(face->app())) return;
    // The paper is cleared only in the answer to Yes. The tool windows are refreshed after that,
    // so that they do not go on showing the old lines.
    ask(QMessageBox::Question, tr("Printer"), tr("Tear off the printed paper?"), QMessageBox::Yes,
        QMessageBox::No, [this] {
            qdq_paper_clear(face->app());
            refreshToolWindows();
            wake();
        });
}

void MainWindow::exportPaper() {
    const auto refuse = [this] {
        error(tr("Printer"), tr("No paper to export, or the file could not be written."));
    };
    if (!qdq_paper_lines(face->app())) return refuse();
    QFileDialog dialog(this, tr("Export Printer Paper"));
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setNameFilters({tr("PNG image (*.png)"), tr("Portable bitmap (*.pbm)")});
    // Set here for the filter selected at the start; the signal below comes only when the user
    // picks another. With the bitmap filter, "roll" becomes "roll.pbm".
    dialog.setDefaultSuffix("png");
    connect(&dialog, &QFileDialog::filterSelected, &dialog, [&](const QString& filter) {
        dialog.setDefaultSuffix(filter.contains("*.pbm") ? "pbm" : "png");
    });
    if (!dialog.exec()) return;
    const std::string path = dialog.selectedFiles().value(0).toStdString();
    // The name decides the format, not the filter: "roll.PBM" is written as a bitmap even under
    // the PNG filter, and any ending other than .pbm gives a PNG. Only the PNG is told about blue
    // print.
    const bool bitmap = QString::fromStdString(path).endsWith(".pbm", Qt::CaseInsensitive);
    if (!(bitmap ? qdq_paper_save_pbm(face->app(), path)
                 : qdq_paper_save_png(face->app(), path, bluePrint())))
        refuse();
}

// An empty result means that the user has already been told why, so callers just stop. No paper
// and paper that cannot be read as text get different messages.
std::optional<QByteArray> MainWindow::paperText() {
    if (!qdq_paper_lines(face->app())) {
        notice(tr("Printer"), tr("There is no printed paper."));
        return {};
    }
    const auto text = qdq_paper_text(face->app());
    if (text) return QByteArray::fromStdString(*text);
    notice(tr("Printer"), tr("This paper cannot be read as text."));
    return {};
}

void MainWindow::copyPaperText() {
    if (const auto text = paperText())
        QGuiApplication::clipboard()->setText(QString::fromUtf8(*text));
}

void MainWindow::savePaperText() {
    // Fetched before the dialog opens, so nobody is asked for a file name when there is nothing to
    // save.
    const auto text = paperText();
    if (!text) return;
    QFileDialog dialog(this, tr("Save Printer Paper as Text"), {}, tr("Text file (*.txt)"));
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix("txt");
    if (!dialog.exec()) return;
    // QSaveFile replaces the target only in commit(). If opening, writing or committing fails, a
    // file that was there before keeps its contents. A short write counts as a failure, too.
    QSaveFile file(dialog.selectedFiles().value(0));
    if (!file.open(QFile::WriteOnly) || file.write(*text) != text->size() || !file.commit())
        error(tr("Printer"), tr("The text file could not be written."));
}

// Brings calculator, paper window and face to the same font and colour, so it has to run again
// when either choice changes.
void MainWindow::applyPaper() {
    const bool font = paperFontDrawn();
    qdq_set_paper_blue(face->app(), bluePrint());
    qdq_paper_font_use(face->app(), font ? paperFontBand : nullptr);
    if (paperWindow) paperWindow->setStyle(font, bluePrint());
    // Without the font the face must lose its painter, or it would go on drawing with the one set
    // earlier.
    if (!font) return face->setPaperPainter(nullptr);
    // The painter asks for the colour at each drawing, but whether there is a painter is settled
    // only here.
    face->setPaperPainter([this](QSize pixels, const qdq_face_paper_view& part) {
        return paperFontFacePaper(face->app(), pixels, part.rows, part.first, bluePrint());
    });
}

}  // namespace qdq
