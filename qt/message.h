// Boxes with a message or a question over a window. Their text is shown as it is.
#pragma once

#include <QMessageBox>
#include <functional>
#include <vector>

namespace qdq {

// A button of a question, and what happens when it is clicked. Nothing else makes it happen: a
// question that is closed, by the user or by the end of the program, was not answered.
struct Answer {
    QMessageBox::StandardButton button;
    std::function<void()> run = {};
};
using Answers = std::vector<Answer>;

// The window that the user works with: the parent, or a tool of its. Where a dialog comes before
// the message, ask before it: no window is in use just when it has closed.
QWidget* windowInUse(QWidget* parent);

// Returns at once, and the window waits. Return clicks the first answer.
QMessageBox* askQuestion(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                         const QString& text, Answers answers);
// Returns when the question is gone: for what cannot go on without an answer.
void askNow(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text,
            const Answers& answers);

// Returns at once, and the window waits.
void showMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                 const QString& text);
// The window stays usable beside it.
void showNotice(QWidget* parent, const QString& title, const QString& text);

}  // namespace qdq
