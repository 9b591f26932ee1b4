// The list of a processor's breakpoints.
#pragma once

#include "bridge/debugger.h"
#include "tools/tool_window.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QListWidget;

namespace qdq {

class BreakpointsDialog : public ToolWindow {
    Q_OBJECT

public:
    explicit BreakpointsDialog(ToolHost& host);
    void refresh() override;

private:
    // As refresh() last read them, in the order of the list's lines: the current row of the list
    // is an index into this.
    std::vector<qdq_breakpoint> rows;
    QLineEdit* address;
    QListWidget* list;
    QCheckBox* enabled;
    QLabel* note;
};

}  // namespace qdq
