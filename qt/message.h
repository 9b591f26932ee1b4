// Boxes with a message or a question over a window. Their text is shown as it is.
#pragma once

#include <QMessageBox>

namespace qdq {

// Returns at once, and the window waits; `finished` tells the button.
QMessageBox* showMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                         const QString& text,
                         QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                         QMessageBox::StandardButton byDefault = QMessageBox::NoButton);
// The window stays usable beside it.
void showNotice(QWidget* parent, const QString& title, const QString& text);
// Waits for the button: for what cannot go on without an answer.
QMessageBox::StandardButton askNow(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                                   const QString& text, QMessageBox::StandardButtons buttons,
                                   QMessageBox::StandardButton byDefault = QMessageBox::NoButton);

}  // namespace qdq
