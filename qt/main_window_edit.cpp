// The Edit menu: pausing and resetting the calculator, and numbers between it and the clipboard.
#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>
#include <QMenuBar>

#include "face_widget.h"
#include "main_window.h"

namespace qdq {
namespace {

// Builds the Edit menu from a table of rows and carries out its commands. The copy commands settle
// pending input through finishInput() before they read the display. A paste is a job spread over
// time: paste() starts it together with its clock, pasteTick() hands it the elapsed time until it
// ends, and cancelPaste() breaks it off. While it lasts, pasteJob holds it and the window title
// tells of it.
constexpr const char* pasteTitle = QT_TRANSLATE_NOOP("qdq::MainWindow", "Paste as entry into X");

}  // namespace

void MainWindow::buildEditMenu() {
    // Each command in the table of the Edit menu needs a row here, separators aside: at() throws
    // for one that is missing.
    static const std::map<qdq_command, void (MainWindow::*)()> commands{
        {qdq_command::pause, &MainWindow::togglePause},
        {qdq_command::reset, &MainWindow::resetCalculator},
        {qdq_command::factory_reset, &MainWindow::factoryReset},
        {qdq_command::copy_value, &MainWindow::copyDisplayValue},
        {qdq_command::copy_text, &MainWindow::copyDisplayText},
        {qdq_command::copy_image, &MainWindow::copyDisplayImage},
        {qdq_command::paste, &MainWindow::paste},
    };
    QMenu* menu = menuBar()->addMenu(tr("&Edit"));
    for (const auto& row : qdq_ux_menu(qdq_menu::edit)) {
        if (row.command == qdq_command::separator) {
            menu->addSeparator();
            continue;
        }
        // A row's text is the label, then perhaps a tab and a shortcut: "Paste\tCtrl+V" gives
        // "Paste" and "Ctrl+V". Without a tab, value(1) is empty and the entry has no shortcut.
        const QStringList text = QString::fromStdString(row.text).split('\t');
        QAction* entry = add(
            menu, text[0], [this, run = commands.at(row.command)] { (this->*run)(); },
            QKeySequence(text.value(1)));
        calculatorEntries += entry;
        if (row.command == qdq_command::pause) pauseEntry = entry;
    }
    // Needs a pause row in the table, since the loop takes pauseEntry from it.
    pauseEntry->setCheckable(true);
}

// What was typed just before belongs to what the display says.
void MainWindow::finishInput() {
    qdq_finish_input(face->app());
    face->step(0);
}

void MainWindow::copyDisplayValue() {
    finishInput();
    if (face->app())
        QGuiApplication::clipboard()->setText(
            QString::fromStdString(qdq_display_value(face->app())));
}

void MainWindow::copyDisplayText() {
    finishInput();
    if (face->app())
        QGuiApplication::clipboard()->setText(
            QString::fromStdString(qdq_display_text(face->app())).trimmed());
}

void MainWindow::copyDisplayImage() {
    finishInput();
    const uint32_t* pixels = qdq_pixels(face->app());
    if (!pixels) return;
    // This constructor borrows the calculator's pixels and copies nothing. Four bytes a pixel
    // leave no padding between lines: a width of 100 makes lines of 400 bytes.
    const QImage picture(reinterpret_cast<const uchar*>(pixels), qdq_width(face->app()),
                         qdq_height(face->app()), QImage::Format_ARGB32);
    QGuiApplication::clipboard()->setImage(picture.copy());  // the calculator paints on
}

void MainWindow::paste() {
    if (!face->app()) return;
    // Comes before the other checks, so an earlier paste ends, without a notice, even when the new
    // one is refused.
    cancelPaste(false);
    if (qdq_paused(face->app()))
        return notice(tr(pasteTitle), tr("Open and resume the calculator before pasting."));

    const QString text = QGuiApplication::clipboard()->text();
    if (text.isEmpty()) return error(tr(pasteTitle), tr("The clipboard does not contain text."));
    // The limit counts UTF-8 bytes, not characters: "é" takes two.
    const std::string bytes = text.toStdString();
    if (bytes.size() > qdq_paste_max_text())
        return error(tr(pasteTitle),
                     tr("Clipboard text is empty, invalid Unicode, or exceeds 4096 UTF-8 bytes."));

    std::string why;
    pasteJob = qdq_paste_begin(face->app(), bytes, why);
    if (!pasteJob) return error(tr(pasteTitle), QString::fromStdString(why));
    pasteClock.start();
    wake();
    // Has to stand before the first tick. A short paste may end in that tick, which puts the usual
    // title back; set later, this one would stay.
    setWindowTitle(tr("Pasting into calculator - Escape or other input cancels"));
    face->step(0);
    pasteTick();
}

void MainWindow::pasteTick() {
    const auto state = qdq_paste_tick(pasteJob.get(), face->app(), double(pasteClock.elapsed()));
    if (state == qdq_paste_state::goes_on) return;
    // The reason belongs to the job, so it is copied out before the job is dropped.
    const QString reason = QString::fromStdString(qdq_paste_reason(pasteJob.get()));
    pasteJob.reset();
    applyTitle();
    // Any other ending passes without a notice.
    if (state == qdq_paste_state::stopped)
        notice(tr(pasteTitle),
               tr("Paste stopped: %1 Any input already entered remains on the calculator.")
                   .arg(reason));
}

void MainWindow::cancelPaste(bool tell) {
    // With no paste under way this does nothing, so a caller need not check first.
    if (!pasteJob) return;
    qdq_paste_cancel(pasteJob.get(), face->app(), "Input or calculator context changed.");
    pasteJob.reset();
    applyTitle();
    if (tell)
        notice(tr(pasteTitle),
               tr("Paste cancelled. Any input already entered remains on the calculator."));
}

}  // namespace qdq
