// A window beside the calculator that shows something of it. It stays for as long as the
// calculator's window does; closing it hides it. Where it was, and how large, is remembered.
#pragma once

#include <QDialog>
#include <QLabel>
#include <QTimer>

#include "tools/tool_host.h"

namespace qdq {

class ToolWindow : public QDialog {
    Q_OBJECT

public:
    ToolWindow(ToolHost& host, const QString& title, QSize firstSize = {});
    ~ToolWindow() override;

    void bringForward();
    void showCalculator();  // after it changed, or became another one
    // Shows what the calculator holds now. Called whenever the window is opened and, while it is
    // visible, when the calculator, its face or its contents are others.
    virtual void refresh() {}
    // Called while the window is visible: modules, memory or firmware are others.
    virtual void calculatorReplaced() { refresh(); }
    // Called while the window is hidden: it may not keep anything of a calculator that was closed.
    virtual void letGo() {}
    // Whether something that the user changed here, and the calculator does not have yet, is lost
    // when another calculator comes, or when the program ends.
    virtual bool losesEdits(bool /*atEnd*/) const { return false; }

protected:
    // Says over this window why something that was tried here could not be done.
    void warn(const QString& text);
    // A line for what became of the last change made here. It is told of one calculator, and until
    // the window is closed; then the hint stands there again.
    QLabel* outcomeLine(const QString& hint = {});
    void refreshEvery(int milliseconds);  // while it is visible
    qdq_app* app() const { return host.app(); }
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

    ToolHost& host;

private:
    void placeBeside();
    void remember() const;
    void forgetOutcome();
    QString place;  // the name that its place is remembered by
    QTimer timer;
    unsigned about = 0;  // the calculator that was shown
    QLabel* outcome = nullptr;
    QString hint;
};

}  // namespace qdq
