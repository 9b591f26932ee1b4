#include "tools/tool_window.h"

#include <QApplication>
#include <QHideEvent>
#include <QKeyEvent>
#include <QMessageBox>
#include <QResizeEvent>
#include <QScreen>
#include <QWindow>
#include <utility>

#include "message.h"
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
    else if (!restoreGeometry(setting::toolPlace.of(place).get()))
        placeBeside();
    isMinimized() ? showNormal() : show();
    raise();
    activateWindow();
}

// The first time, it lies beside the calculator as far as there is room, and not over other tools.
void ToolWindow::placeBeside() {
    if (!testAttribute(Qt::WA_Resized)) adjustSize();
    const QRect calculator = host.widget()->frameGeometry();
    const QRect room = host.widget()->screen()->availableGeometry();
    const QSize frame = calculator.size() - host.widget()->size();  // it will have one like it
    // As it will be when it is shown, and with its buttons on the screen.
    resize(size().boundedTo(room.size() - frame).expandedTo(minimumSizeHint()));
    const QSize own = size() + frame;
    const int left = calculator.left() - room.left(), right = room.right() - calculator.right();
    QPoint corner(calculator.right() + 1, calculator.top());
    if (right < own.width() && right < left) corner.setX(calculator.left() - own.width());
    const auto others = host.widget()->findChildren<ToolWindow*>();
    for (const ToolWindow* other : others)
        if (other->isVisible() && other->pos() == corner) corner += QPoint(24, 24);
    corner.setX(std::max(room.left(), std::min(corner.x(), room.right() + 1 - own.width())));
    corner.setY(std::max(room.top(), std::min(corner.y(), room.bottom() + 1 - own.height())));
    move(corner);
}

void ToolWindow::remember() const { setting::toolPlace.of(place).set(saveGeometry()); }

void ToolWindow::warn(const QString& text) {
    showMessage(this, QMessageBox::Warning, windowTitle(), text);
}

QLabel* ToolWindow::outcomeLine(const QString& text) {
    outcome = new QLabel(hint = text);
    outcome->setWordWrap(true);
    return outcome;
}

void ToolWindow::forgetOutcome() {
    if (outcome) outcome->setText(hint);
}

void ToolWindow::showCalculator() {
    if (std::exchange(about, host.serial()) != host.serial()) forgetOutcome();
    refresh();
}

void ToolWindow::refreshEvery(int milliseconds) {
    timer.setInterval(milliseconds);
    if (isVisible()) timer.start();
}

// Return in a field may have opened a message, whose button it would press at once.
void ToolWindow::keyPressEvent(QKeyEvent* event) {
    if (!QApplication::activeModalWidget()) QDialog::keyPressEvent(event);
}

void ToolWindow::showEvent(QShowEvent* event) {
    // Names and texts of files stand in these sentences, and are no markup.
    for (QLabel* label : findChildren<QLabel*>()) label->setTextFormat(Qt::PlainText);
    showCalculator();
    QDialog::showEvent(event);
    if (timer.interval() > 0) timer.start();
}

// What it shows may need more room than it was placed for.
void ToolWindow::resizeEvent(QResizeEvent* event) {
    QDialog::resizeEvent(event);
    if (width() <= event->oldSize().width() || width() > minimumSizeHint().width()) return;
    const QRect room = screen()->availableGeometry(), own = frameGeometry();
    if (own.right() > room.right() && windowHandle())  // which knows a frame that is still to come
        windowHandle()->setFramePosition(
            {std::max(room.left(), room.right() + 1 - own.width()), own.top()});
}

void ToolWindow::hideEvent(QHideEvent* event) {
    timer.stop();
    if (!event->spontaneous()) {
        remember();
        forgetOutcome();
        // Its own dialogs go along: they would act on whatever calculator comes. Messages stay.
        for (auto* own : findChildren<QDialog*>(Qt::FindDirectChildrenOnly))
            if (own->isVisible() && !qobject_cast<QMessageBox*>(own)) own->close();
    }
    QDialog::hideEvent(event);
}

}  // namespace qdq
