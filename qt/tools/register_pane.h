// The registers of one of the calculator's chips, which can be changed while it stands still.
#pragma once

#include <QWidget>

#include "bridge/debugger.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QTreeWidget;

namespace qdq {

class ToolHost;

// The ways to show a register's digits, as many as the calculator has.
void fillFormats(QComboBox& box, qdq_app* app);
// What the calculator holds, into a field that nobody has typed into.
void showDigits(QLineEdit& edit, const QString& digits);

class RegisterPane : public QWidget {
    Q_OBJECT

public:
    RegisterPane(ToolHost& host, QWidget* parent);
    void refresh();
    void forget();  // the calculator is another one
    void setAll(bool all);
    bool showsAll() const;

signals:
    void written();

private:
    void load();   // the register that is selected, to be changed
    void close();  // nothing is being changed
    void write();
    qdq_debug_target target() const;

    ToolHost& host;
    QComboBox *chips, *formats;
    QCheckBox* all;
    QTreeWidget* tree;
    QLabel *name, *outcome;
    QLineEdit* digits;
    QPushButton* writeButton;
};

}  // namespace qdq
