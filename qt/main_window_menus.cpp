// What all menus are built with, which of their entries a calculator has, and the same menus under
// the right mouse button.
#include <QApplication>
#include <QMenu>
#include <QMenuBar>

#include "face_widget.h"
#include "main_window.h"

namespace qdq {
namespace {

QString plain(QString text) { return text.remove('&').section('\t', 0, 0); }

}  // namespace

void MainWindow::buildMenus() {
    buildFileMenu();
    buildEditMenu();
    buildViewMenu();
    buildToolsMenu();
    buildHelpMenu();
    // Escape closes a menu and leaves the keyboard with the menu bar, where numbers would be lost.
    const auto giveBack = [this] {
        if (!QApplication::activePopupWidget()) face->setFocus();
    };
    for (const QAction* entry : menuBar()->actions())
        connect(entry->menu(), &QMenu::aboutToHide, this,
                [=, this] { QTimer::singleShot(0, this, giveBack); });
}

QAction* MainWindow::add(QMenu* menu, const QString& text, std::function<void()> run,
                         const QKeySequence& shortcut) {
    QAction* action = menu->addAction(text);
    if (!shortcut.isEmpty()) action->setShortcut(shortcut);
    action->setAutoRepeat(false);  // a held Ctrl+V would fill the stack
    connect(action, &QAction::triggered, this, [run = std::move(run)] { run(); });
    return action;
}

QAction* MainWindow::addEntry(QMenu* menu, const QString& text, Rule rule,
                              std::function<void()> run) {
    QAction* action = add(menu, text, std::move(run));
    ruledEntries.append({action, std::move(rule)});
    return action;
}

// Menus hide separators that have nothing visible on one side by themselves.
void MainWindow::updateTools() {
    const qdq_app* app = face->app();
    for (const auto& [action, rule] : ruledEntries) {
        const bool has = app && (!rule || rule(app));
        action->setVisible(has);
        action->setEnabled(has);
    }
    const auto tools = toolsMenu->actions();
    toolsMenu->menuAction()->setVisible(std::any_of(tools.begin(), tools.end(), [](QAction* tool) {
        return tool->isVisible() && !tool->isSeparator();
    }));
}

void MainWindow::refreshEnabled() {
    const qdq_app* app = face->app();
    for (QAction* entry : calculatorEntries) entry->setEnabled(app);
    pauseEntry->setChecked(qdq_paused(app));
    keymapEntry->setEnabled(qdq_keymap_labels_available(app));
    keymapEntry->setChecked(qdq_keymap_labels(app));
    documentationMenu->menuAction()->setVisible(!qdq_docs(app).empty());
    refreshViewMenu();
}

void MainWindow::showMenusAt(QPoint position) {
    // They belong to the menu bar, and do nothing while it is hidden.
    QCoreApplication::setAttribute(Qt::AA_DontShowShortcutsInContextMenus, !menuBar()->isVisible());
    QMenu popup(this);
    for (QAction* menu : menuBar()->actions())
        if (menu->isVisible()) popup.addAction(menu);
    popup.exec(position);
}

QMenu* MainWindow::menu(const QString& title) const {
    for (const QAction* entry : menuBar()->actions())
        if (entry->isVisible() && plain(entry->text()) == title) return entry->menu();
    return nullptr;
}

QAction* MainWindow::action(const QString& name) const {
    QList<QMenu*> menus;
    for (const QAction* entry : menuBar()->actions()) menus += entry->menu();
    for (qsizetype i = 0; i < menus.size(); ++i)
        for (QAction* entry : menus[i]->actions()) {
            if (entry->menu()) menus += entry->menu();
            if (plain(entry->text()) == name) return entry;
        }
    return nullptr;
}

}  // namespace qdq
