#include "message.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <memory>

namespace qdq {

QWidget* windowInUse(QWidget* parent) {
    QWidget* active = QApplication::activeWindow();
    // A notice can go before the question does.
    if (!active || active->isModal() || qobject_cast<QMessageBox*>(active)) return parent;
    return active->parentWidget() == parent ? active : parent;
}

namespace {

// Whoever holds a key down a moment too long has not read what came up under it. On X11 a repeated
// key is let go and pressed at one time, which Qt does not always see.
class Box : public QMessageBox {
public:
    Box(Icon icon, const QString& title, const QString& text, StandardButtons buttons,
        QWidget* parent)
        : QMessageBox(icon, title, text, buttons, parent) {
        installEventFilter(this);
        for (QAbstractButton* button : this->buttons()) button->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        const bool pressed = event->type() == QEvent::KeyPress;
        if (!pressed && event->type() != QEvent::KeyRelease) return false;
        const auto* key = static_cast<QKeyEvent*>(event);
        const std::pair now{key->key(), key->timestamp()};
        if (!pressed) released = now;
        return pressed && (key->isAutoRepeat() || now == released);
    }

private:
    std::pair<int, quint64> released;
};

std::unique_ptr<QMessageBox> make(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                                  const QString& text, const Answers& answers) {
    QMessageBox::StandardButtons buttons;
    for (const Answer& answer : answers) buttons |= answer.button;
    auto box = std::make_unique<Box>(icon, title, text, buttons, windowInUse(parent));
    box->setDefaultButton(answers.front().button);
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    return box;
}

// `clicked` as QMessageBox::finished has it: no button when the box was closed.
void act(const Answers& answers, int clicked) {
    for (const Answer& answer : answers)
        if (answer.button == clicked && answer.run) return answer.run();
}

}  // namespace

QMessageBox* askQuestion(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                         const QString& text, Answers answers) {
    QMessageBox* box = make(parent, icon, title, text, answers).release();
    QObject::connect(box, &QMessageBox::finished, parent,
                     [answers = std::move(answers)](int clicked) { act(answers, clicked); });
    // For all windows. If it were for the parent's alone, Qt would send the keyboard past it when a
    // tool window had it before.
    box->setModal(true);
    box->show();
    return box;
}

void askNow(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text,
            const Answers& answers) {
    auto box = make(parent, icon, title, text, answers);
    box->setAttribute(Qt::WA_DeleteOnClose, false);
    int clicked = QMessageBox::NoButton;  // exec() takes closing for one of them
    QObject::connect(box.get(), &QMessageBox::finished, [&](int button) { clicked = button; });
    box->exec();
    box.reset();
    act(answers, clicked);
}

void showMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                 const QString& text) {
    askQuestion(parent, icon, title, text, {Answer{QMessageBox::Ok}});
}

void showNotice(QWidget* parent, const QString& title, const QString& text) {
    for (const auto* open : parent->findChildren<QMessageBox*>())
        if (open->isVisible() && open->text() == text) return;  // nobody has read it yet
    QMessageBox* box =
        make(parent, QMessageBox::Information, title, text, {Answer{QMessageBox::Ok}}).release();
    box->setModal(false);  // before it is shown, or the window stays blocked for ever
    box->show();
}

}  // namespace qdq
