// The View menu, and how fast time passes in what it shows.
#include <QActionGroup>
#include <QFileInfo>
#include <QMenu>
#include <QMenuBar>

#include "back_label_window.h"
#include "bridge/qdq.h"
#include "face_widget.h"
#include "main_window.h"
#include "overlay_menu.h"
#include "screen_menu.h"

namespace qdq {

// Builds the View menu from the rows of qdq_ux_menu() and carries out and saves what is chosen in
// it. Each time the menu opens, refreshViewMenu() sets its entries from the calculator and the
// face. Most choices are stored for the model and come back through applySavedSpeed() and
// applySavedView(), while the HP-41 font is one setting for all models. The build has to come
// first, as the other methods use the entries and submenus it makes without checking them.
void MainWindow::buildViewMenu() {
    // Static because each entry made from this table keeps a reference to its row and reads it
    // when triggered.
    static constexpr struct {
        qdq_command command;
        void (MainWindow::*run)();
        QAction* MainWindow::*entry;
        bool checkable;
    } commands[] = {
        {qdq_command::rotate, &MainWindow::rotate, &MainWindow::rotateEntry, false},
        {qdq_command::lock_orientation, &MainWindow::toggleLock, &MainWindow::lockEntry, true},
        {qdq_command::keep_proportions, &MainWindow::toggleProportions,
         &MainWindow::proportionsEntry, true},
        {qdq_command::magnify, &MainWindow::toggleMagnify, &MainWindow::magnifyEntry, true},
        {qdq_command::compact, &MainWindow::toggleCompact, &MainWindow::compactEntry, true},
        {qdq_command::back_label, &MainWindow::showBackLabel, &MainWindow::backLabelEntry, true},
    };

    QMenu* menu = menuBar()->addMenu(tr("&View"));
    connect(menu, &QMenu::aboutToShow, this, &MainWindow::refreshViewMenu);
    for (const auto& row : qdq_ux_menu(qdq_menu::view)) {
        const QString text = QString::fromStdString(row.text);
        if (row.command == qdq_command::separator) {
            menu->addSeparator();
        } else if (row.command == qdq_command::speeds) {
            buildSpeedMenu(menu->addMenu(text));
        } else if (row.command == qdq_command::zooms) {
            buildZoomMenu(menu->addMenu(text));
        } else if (row.command == qdq_command::variants) {
            QMenu* variants = menu->addMenu(text);
            // Puts the submenu itself among the entries that are greyed while there is no
            // calculator.
            viewEntries += variants->menuAction();
            connect(variants, &QMenu::aboutToShow, this,
                    [=, this] { fillSkinMenu(variants, false); });
        }
        // A command that is neither handled above nor listed in the table adds nothing to the
        // menu.
        for (const auto& command : commands) {
            if (command.command != row.command) continue;
            QAction* entry = add(menu, text, [this, &command] { (this->*command.run)(); });
            entry->setCheckable(command.checkable);
            this->*command.entry = entry;
        }
    }
    // The entry for proportions is left out, so it stays usable without a calculator: its setting
    // belongs to no model. The pointers are copied here, so this has to follow the loop that sets
    // them.
    viewEntries += {rotateEntry, lockEntry, magnifyEntry, compactEntry, backLabelEntry};

    overlayMenu = new OverlayMenu(*face, menu);
    overlayMenu->openLibrary(calculatorsFolder);
    connect(overlayMenu, &OverlayMenu::refused, this, &MainWindow::error);
    menu->addMenu(overlayMenu);

    displayFontMenu = menu->addMenu(tr("HP-41 Display Font"));
    buildDisplayFontMenu(displayFontMenu);
    screenMenu = new ScreenMenu(*face, menu);
    menu->addMenu(screenMenu);
}

void MainWindow::refreshViewMenu() {
    qdq_app* app = face->app();
    // Has to come first: the lines below narrow this for single entries, and the loop would enable
    // the lock and the back label again.
    for (QAction* entry : viewEntries) entry->setEnabled(app);
    // An adaptive face without a second orientation has no partner either.
    rotateEntry->setVisible(
        qdq_has_two_orientations(app) ||
        (app && !qdq_adaptive(app) && qdq_paired_orientation(app, currentPath.toStdString())));
    lockEntry->setEnabled(qdq_has_two_orientations(app));
    lockEntry->setChecked(qdq_orientation_lock(app));
    proportionsEntry->setChecked(keepProportions());
    magnifyEntry->setChecked(qdq_magnify(app));
    compactEntry->setVisible(qdq_has_compact(app));
    compactEntry->setChecked(qdq_compact(app));
    backLabelEntry->setEnabled(qdq_back_available(app));
    backLabelEntry->setChecked(backLabel && backLabel->isVisible());
    // Two conditions: without an overlay to offer the submenu disappears, and with one but on a
    // face that is not adaptive it is shown greyed.
    overlayMenu->menuAction()->setVisible(qdq_overlay_available(app));
    overlayMenu->menuAction()->setEnabled(qdq_adaptive(app));
    // Compared exactly, so a mark appears only if the face reports the very number that
    // qdq_speed_value() gave. At a speed outside the list no entry is checked.
    for (QAction* speed : speeds->actions())
        speed->setChecked(speed->data().toDouble() == face->speed());
}

void MainWindow::buildSpeedMenu(QMenu* menu) {
    speeds = new QActionGroup(menu);
    for (int i = 0; i < qdq_speed_count(); ++i) {
        QAction* speed =
            add(menu, QString::fromStdString(qdq_speed_label(i)), [this, i] { setSpeed(i); });
        speed->setCheckable(true);
        // Holds the speed itself, since refreshViewMenu() knows the face's speed but not its
        // index.
        speed->setData(qdq_speed_value(i));
        speeds->addAction(speed);
        viewEntries += speed;
    }
}

void MainWindow::setSpeed(int index) {
    if (!face->app()) return;
    face->setSpeed(qdq_speed_value(index));
    // Stores the speed that the face reports after the change, not the index, so the saved choice
    // does not depend on the order of the list.
    setting::speed.of(modelId()).set(face->speed());
}

void MainWindow::applySavedSpeed() { face->setSpeed(setting::speed.of(modelId()).get()); }

// What the user chose to see of this model.
void MainWindow::applySavedView() {
    qdq_app* app = face->app();
    qdq_set_magnify(app, setting::magnify.of(modelId()).get());
    // A saved choice is passed on only where the model has a compact form; the keymap labels below
    // are treated alike.
    if (qdq_has_compact(app)) qdq_set_compact(app, setting::compact.of(modelId()).get());
    if (qdq_keymap_labels_available(app))
        qdq_set_keymap_labels(app, setting::keymapLabels.of(modelId()).get());
    overlayMenu->restore();
    face->syncDesign();
}

void MainWindow::toggleMagnify() {
    qdq_set_magnify(face->app(), !qdq_magnify(face->app()));
    // Reads the state back instead of storing the wish: if magnify was off and the calculator
    // stays off, off is saved.
    setting::magnify.of(modelId()).set(qdq_magnify(face->app()));
    face->refresh();
}

void MainWindow::buildDisplayFontMenu(QMenu* menu) {
    const auto saved = setting::hp41Font.get().toStdString();
    // Comes before the loop, whose check marks show the font in force. A saved name that is not
    // found gives a negative index and leaves the current font alone.
    if (const int font = qdq_hp41_font_find(saved); font >= 0) qdq_hp41_set_font(nullptr, font);

    auto* fonts = new QActionGroup(menu);
    // The list ends at the first null name. Its index serves only while the program runs;
    // setHp41Font() saves the name.
    for (int i = 0; const char* name = qdq_hp41_font_name(i); ++i) {
        QAction* font = add(menu, name, [this, i] { setHp41Font(i); });
        font->setCheckable(true);
        // Set only while building. Later the group, exclusive by default, moves the mark when
        // another font is clicked.
        font->setChecked(i == qdq_hp41_font());
        fonts->addAction(font);
    }
}

void MainWindow::setHp41Font(int index) {
    qdq_hp41_set_font(face->app(), index);
    setting::hp41Font.set(qdq_hp41_font_name(index));
    face->refresh();
}

void MainWindow::updateViewExtras() {
    displayFontMenu->menuAction()->setVisible(qdq_hp41_font_applies(face->app()));
    screenMenu->menuAction()->setVisible(
        qdq_has_capability(face->app(), qdq_capability::hp75_screen));
    // There is no such window until showBackLabel() was first used.
    if (backLabel) backLabel->refresh();
}

void MainWindow::showBackLabel() {
    if (!qdq_back_available(face->app())) return;
    if (!backLabel) {
        backLabel = new BackLabelWindow(*face, this);
        // Keeps the check mark right when the window is closed by other means than this entry.
        connect(backLabel, &BackLabelWindow::shownChanged, this,
                [this](bool shown) { backLabelEntry->setChecked(shown); });
    }
    keepOnTop(*backLabel);
    // A second call closes what the first one opened. The cast is needed because close() returns a
    // bool, and both branches of ?: must be void here.
    backLabel->isVisible() ? void(backLabel->close()) : backLabel->open();
}

void MainWindow::togglePause() {
    qdq_pause(face->app());
    showPause();
    wake();
}

// A tool window whose rule fails during a pause is hidden by this call and comes back with a later
// one, once the rule holds again.
void MainWindow::showPause() {
    refreshEnabled();
    applyTitle();
    refreshToolWindows();  // some can show nothing of a calculator that stands still
}

void MainWindow::setKeymapLabels(bool on) {
    qdq_set_keymap_labels(face->app(), on);
    // Saves the value asked for without reading it back, unlike toggleMagnify(). applySavedView()
    // uses it only where such labels are available.
    setting::keymapLabels.of(modelId()).set(on);
    face->refresh();
}

}  // namespace qdq
