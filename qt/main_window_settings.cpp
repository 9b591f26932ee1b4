// The user's choices: keeping them, and having window and calculator follow them.
#include <QLayout>
#include <QMenuBar>

#include "face_widget.h"
#include "main_window.h"
#include "paper_font.h"
#include "settings.h"
#include "settings_dialog.h"

namespace qdq {
namespace {

QString keyOf(unsigned option) { return QString("options/%1").arg(option); }

// An HP-41's paper has a choice of its own.
const char* paperFontKey(const qdq_app* app) {
    return qdq_paper_font_optional(app) ? "settings/paperFont41" : "settings/paperFont";
}

}  // namespace

bool MainWindow::option(unsigned number) const {
    constexpr unsigned onAtFirst = AutoSave | SaveOnExit | TitleBar | MenuBar;
    return settings().value(keyOf(number), (number & onAtFirst) != 0).toBool();
}

void MainWindow::setOption(unsigned number, bool on) {
    if (option(number) == on) return;
    settings().setValue(keyOf(number), on);
    applyOptions();
}

void MainWindow::applyOptions() {
    const bool framed = option(TitleBar), menus = option(MenuBar);
    const QSize shown = face->size();
    menuBar()->setVisible(menus);
    if (isVisible() && !isMaximized() && !isFullScreen()) {
        // The face keeps its size: the window grows or shrinks by the menu bar.
        layout()->activate();
        snapping = true;
        resize(size() + shown - face->size());
        snapping = false;
        referenceSize = size();
    }
    face->dragAnywhere = !framed || !menus;
    face->setFrameless(!framed);
    updateBoxing();

    Qt::WindowFlags flags = windowFlags();
    flags.setFlag(Qt::WindowStaysOnTopHint, option(AlwaysOnTop));
    flags.setFlag(Qt::FramelessWindowHint, !framed);
    if (flags != windowFlags()) {
        const bool visible = isVisible();
        setWindowFlags(flags);  // hides the window
        if (visible) show();
    }
    refreshShape();
}

void MainWindow::applyCoreSettings() {
    qdq_set_keymap_scheme(face->app(), settings().value("settings/alphaKeys", false).toBool());
    qdq_dialect_set(settings().value("settings/dialect", 0).toInt());
    qdq_set_host_clock(settings().value("settings/hostClock", true).toBool());
}

void MainWindow::showSettings() {
    Choices now;
    for (const unsigned number : {1, 4, 2048, 8, 16, 32, 64}) now.options[number] = option(number);
    now.sound = settings().value("sound", true).toBool();
    now.hostClock = qdq_host_clock();
    now.bluePrint = bluePrint();
    if (paperFontAvailable() && (!face->app() || qdq_paper_font_applies(face->app())))
        now.paperFont = settings()
                            .value(paperFontKey(face->app()), !qdq_paper_font_optional(face->app()))
                            .toBool();
    now.scaling = scaling();
    now.resume = option(AlwaysNew) ? 2 : option(AlwaysResume) ? 1 : 0;
    now.alphabetic = qdq_keymap_alphabetic();
    now.dialect = qdq_dialect_get();

    auto* dialog = new SettingsDialog(now, face->app(), this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QDialog::accepted, this, [=, this] {
        const Choices chosen = dialog->chosen();
        for (auto choice = chosen.options.begin(); choice != chosen.options.end(); ++choice)
            setOption(choice.key(), choice.value());
        setOption(AlwaysResume, chosen.resume == 1);
        setOption(AlwaysNew, chosen.resume == 2);
        settings().setValue("sound", chosen.sound);
        setSoundEnabled(chosen.sound);
        settings().setValue("settings/hostClock", chosen.hostClock);
        settings().setValue("settings/alphaKeys", chosen.alphabetic);
        settings().setValue("settings/dialect", chosen.dialect);
        applyCoreSettings();
        setScaling(chosen.scaling);
        if (chosen.paperFont) settings().setValue(paperFontKey(face->app()), *chosen.paperFont);
        setBluePrint(chosen.bluePrint);
        applyPaper();
        face->refresh();
    });
    dialog->open();
}

bool MainWindow::paperFontDrawn() const {
    return paperFontAvailable() &&
           qdq_paper_font_draw(face->app(), settings().value("settings/paperFont", true).toBool(),
                               settings().value("settings/paperFont41", false).toBool());
}

}  // namespace qdq
