#include "message.h"

#include <QApplication>
#include <memory>

namespace qdq {
namespace {

// The parent, or the tool of its that the user works with: there the box is seen, and has the
// keyboard.
QWidget* windowInUse(QWidget* parent) {
    QWidget* active = QApplication::activeWindow();
    if (!active || active->isModal()) return parent;
    return active->parentWidget() == parent ? active : parent;
}

std::unique_ptr<QMessageBox> make(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                                  const QString& text, QMessageBox::StandardButtons buttons) {
    auto box = std::make_unique<QMessageBox>(icon, title, text, buttons, windowInUse(parent));
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    return box;
}

}  // namespace

QMessageBox* showMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                         const QString& text, QMessageBox::StandardButtons buttons,
                         QMessageBox::StandardButton byDefault) {
    QMessageBox* box = make(parent, icon, title, text, buttons).release();
    box->setDefaultButton(byDefault);
    box->open();
    return box;
}

void showNotice(QWidget* parent, const QString& title, const QString& text) {
    QMessageBox* box =
        make(parent, QMessageBox::Information, title, text, QMessageBox::Ok).release();
    box->setModal(false);  // before it is shown, or the window stays blocked for ever
    box->show();
}

QMessageBox::StandardButton askNow(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                                   const QString& text, QMessageBox::StandardButtons buttons,
                                   QMessageBox::StandardButton byDefault) {
    const auto box = make(parent, icon, title, text, buttons);
    box->setAttribute(Qt::WA_DeleteOnClose, false);
    box->setDefaultButton(byDefault);
    return QMessageBox::StandardButton(box->exec());
}

}  // namespace qdq
