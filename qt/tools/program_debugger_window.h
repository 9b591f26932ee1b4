// The debugger of the calculator's own keystroke program.
#pragma once

#include "bridge/program_debugger.h"
#include "tools/code_list.h"
#include "tools/tool_window.h"

class QCheckBox;
class QComboBox;
class QLabel;

namespace qdq {

class CommandRow;

class ProgramDebuggerWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit ProgramDebuggerWindow(ToolHost& host);
    void refresh() override;
    void calculatorReplaced() override;

private:
    void command(qdq_debug_command command);
    void readProgram(const qdq_program_status& now);
    void showSteps(const qdq_program_status& now);
    void showStatus(const qdq_program_status& now);

    QComboBox* programs;
    CodeList* steps;
    CommandRow* commands;
    QCheckBox* breakpoints;
    QLabel* status;

    std::vector<qdq_program_row> rows;
    bool read = false;  // the rows are what the calculator has now
    unsigned calculator = 0, program = 0;
    uint64_t version = 0;
    std::optional<unsigned> chosen;  // a program that is looked at in place of the current one
    std::optional<CodeList::Position> cursor;
    qdq_program_position last;
    QString message;  // of the last command
};

}  // namespace qdq
