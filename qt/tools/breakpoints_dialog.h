// The list of a processor's breakpoints.
#pragma once

#include <QDialog>

#include "bridge/debugger.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QListWidget;

namespace qdq {

class ToolHost;

class BreakpointsDialog : public QDialog {
    Q_OBJECT

public:
    BreakpointsDialog(QWidget* parent, ToolHost& host);
    void refresh();

signals:
    void changed();

private:
    void finish();  // a change of the list

    ToolHost& host;
    std::vector<qdq_breakpoint> rows;
    QLineEdit* address;
    QListWidget* list;
    QCheckBox* enabled;
    QLabel* note;
};

}  // namespace qdq
