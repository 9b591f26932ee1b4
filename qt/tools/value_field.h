// A value of the calculator as a line of text. In edit mode it can be typed over: what was typed
// stays until it is set or undone, whatever the calculator does meanwhile.
#pragma once

#include <QWidget>

class QLineEdit;
class QPushButton;

namespace qdq {

class ValueField : public QWidget {
    Q_OBJECT

public:
    explicit ValueField(bool buttons = true);
    void show(const QString& value, bool canBeChanged);
    void setEditing(bool on);
    void forget();  // what was typed; the next value is shown
    void selectAll();
    QLineEdit& line() { return *edit; }

signals:
    void entered(const QString& text);
    void undone();

private:
    void offer();
    QLineEdit* edit;
    QPushButton *undo, *set;
    const bool withButtons;
    bool typed = false, writable = false, editing = false;
};

}  // namespace qdq
