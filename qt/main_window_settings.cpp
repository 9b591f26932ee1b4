// The user's choices: keeping them, and having window and calculator follow them.
#include <QLayout>
#include <QMenuBar>
#include <QWindow>

#include "back_label_window.h"
#include "face_widget.h"
#include "main_window.h"
#include "paper_font.h"
#include "settings_dialog.h"
#include "tools/tool_window.h"

namespace qdq {

void MainWindow::applyOptions() {
    const bool framed = option(qdq_title_bar), menus = option(qdq_menu_bar);
    const QSize shown = face->size();
    menuBar()->setVisible(menus);
    if (isVisible() && !fillsScreen()) {
        // The face keeps its size: the window grows or shrinks by the menu bar.
        layout()->activate();
        resizeWindow(size() + shown - face->size());
    }
    face->dragAnywhere = !framed || !menus;
    face->setFrameless(!framed);
    updateBoxing();

    Qt::WindowFlags flags = windowFlags();
    flags.setFlag(Qt::WindowStaysOnTopHint, option(qdq_always_on_top));
    flags.setFlag(Qt::FramelessWindowHint, !framed);
    for (const auto& [make, window] : toolWindows) keepOnTop(*window);
    if (backLabel) keepOnTop(*backLabel);
    if (flags != windowFlags()) {
        const bool visible = isVisible();
        setWindowFlags(flags);  // hides the window
        if (visible) show();
    }
    refreshShape();
}

// A calculator that is always on top would lie over its other windows. They need not be hidden for
// this.
void MainWindow::keepOnTop(QWidget& own) {
    const bool on = option(qdq_always_on_top);
    own.overrideWindowFlags(own.windowFlags().setFlag(Qt::WindowStaysOnTopHint, on));
    if (QWindow* shown = own.windowHandle()) shown->setFlag(Qt::WindowStaysOnTopHint, on);
}

void MainWindow::applyCoreSettings() {
    qdq_set_keymap_scheme(face->app(), setting::alphabeticKeys.get());
    qdq_dialect_set(setting::dialect.get());
    qdq_set_host_clock(setting::hostClock.get());
}

void MainWindow::showSettings() {
    auto* dialog = new SettingsDialog(face->app(), this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QDialog::accepted, this, [this] {
        applyOptions();
        setSoundEnabled(setting::sound.get());
        applyCoreSettings();
        face->scaling = setting::scaling.get();
        applyPaper();
        calculatorChanged();
    });
    dialog->open();
}

void MainWindow::applyPaper() {
    const bool font = paperFontDrawn(face->app()), blue = setting::bluePrint.get();
    qdq_set_paper_blue(face->app(), blue);
    qdq_paper_font_use(face->app(), font ? paperFontBand : nullptr);
    if (!font) return face->setPaperPainter(nullptr);
    face->setPaperPainter([this, blue](QSize pixels, const qdq_face_paper_view& part) {
        return paperFontFacePaper(face->app(), pixels, part.rows, part.first, blue);
    });
}

}  // namespace qdq
