// The Tools menu: what works beside the calculator's face, in sections.
#include <QMenu>
#include <QMenuBar>

#include "main_window.h"

namespace qdq {

void MainWindow::buildToolsMenu() {
    constexpr int separators = 6;
    toolsMenu = menuBar()->addMenu(tr("&Tools"));
    for (int i = 0; i < separators; ++i) toolSeparators += toolsMenu->addSeparator();
    buildPrinterTools();
}

QAction* MainWindow::addTool(int section, const QString& text, Rule rule,
                             std::function<void()> run) {
    QAction* tool = addEntry(toolsMenu, text, std::move(rule), std::move(run));
    toolsMenu->insertAction(toolSeparators.value(section), tool);  // none: at the end
    return tool;
}

QMenu* MainWindow::addToolMenu(int section, const QString& text, Rule rule) {
    auto* menu = new QMenu(text, toolsMenu);
    toolsMenu->insertMenu(toolSeparators.value(section), menu);
    ruledEntries.append({menu->menuAction(), std::move(rule)});
    return menu;
}

}  // namespace qdq
