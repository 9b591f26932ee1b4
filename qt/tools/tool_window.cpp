#include "tools/tool_window.h"

#include <QHideEvent>

#include "settings.h"

namespace qdq {

ToolWindow::ToolWindow(ToolHost& owner, const QString& title, QSize firstSize)
    : QDialog(owner.widget(), Qt::Window), host(owner), place(title) {
    setWindowTitle(title);
    if (firstSize.isValid()) resize(firstSize);
    connect(&timer, &QTimer::timeout, this, [this] { refresh(); });
}

ToolWindow::~ToolWindow() {
    if (isVisible()) remember();
}

void ToolWindow::bringForward() {
    if (isVisible())
        refresh();
    else
        restoreGeometry(setting::toolPlace.of(place).get());
    isMinimized() ? showNormal() : show();
    raise();
    activateWindow();
}

void ToolWindow::remember() const { setting::toolPlace.of(place).set(saveGeometry()); }

void ToolWindow::refreshEvery(int milliseconds) {
    timer.setInterval(milliseconds);
    if (isVisible()) timer.start();
}

void ToolWindow::showEvent(QShowEvent* event) {
    refresh();
    QDialog::showEvent(event);
    if (timer.interval() > 0) timer.start();
}

void ToolWindow::hideEvent(QHideEvent* event) {
    timer.stop();
    if (!event->spontaneous()) remember();
    QDialog::hideEvent(event);
}

}  // namespace qdq
