/*
 * Shows the printer's paper in a window that looks for new printing on a timer, and turns a click
 * or a choice in the menu into a paper command on the host.
 */
#include "tools/paper_window.h"

#include <QBoxLayout>
#include <QMenu>

#include "tools/paper_commands.h"
#include "tools/paper_view.h"

namespace qdq {

PaperWindow::PaperWindow(ToolHost& owner)
    : ToolWindow(owner, tr("Printer Paper"), {380, 600}), view(new PaperView(owner)) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(view);
    connect(view, &PaperView::clicked, this, [this] { tearPaper(host); });
    connect(view, &PaperView::menuRequested, this, &PaperWindow::showMenu);
    refreshEvery(250);
}

void PaperWindow::refresh() { view->refresh(); }

void PaperWindow::showMenu(QPoint position) {
    QMenu menu(this);
    menu.addAction(tr("Copy as Text"), this, [this] { copyPaperText(host); });
    menu.addAction(tr("Save as Text..."), this, [this] { savePaperText(host); });
    menu.addSeparator();
    menu.addAction(tr("Export Image..."), this, [this] { exportPaper(host); });
    menu.addAction(tr("Tear Off Paper"), this, [this] { tearPaper(host); });
    // exec() returns only when the menu has closed, so the menu can live on the stack.
    menu.exec(position);
}

}  // namespace qdq
