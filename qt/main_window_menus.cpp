// What all menus are built with, and the same menus under the right mouse button.
#include <QMenu>
#include <QMenuBar>

#include "main_window.h"

namespace qdq {

void MainWindow::buildMenus() { buildFileMenu(); }

QAction* MainWindow::add(QMenu* menu, const QString& text, std::function<void()> run,
                         const QKeySequence& shortcut) {
    QAction* action = menu->addAction(text);
    if (!shortcut.isEmpty()) action->setShortcut(shortcut);
    connect(action, &QAction::triggered, this, [run = std::move(run)] { run(); });
    return action;
}

void MainWindow::showMenusAt(QPoint position) {
    QMenu popup(this);
    for (QAction* menu : menuBar()->actions())
        if (menu->isVisible()) popup.addAction(menu);
    popup.exec(position);
}

}  // namespace qdq
