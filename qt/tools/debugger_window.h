// The debugger of the calculator's own processor: its code around the place where it stands, its
// registers and memory, and what it did last.
#pragma once

#include "tools/code_list.h"
#include "tools/command_row.h"
#include "tools/tool_window.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QMenu;
class QMenuBar;
class QTabWidget;

namespace qdq {

class MemoryPane;
class RegisterPane;
class TextPane;

class DebuggerWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit DebuggerWindow(ToolHost& host);
    void refresh() override;
    void calculatorReplaced() override;

private:
    void command(qdq_debug_command command);
    void changed(const QString& message);  // by something that was done here
    void browse(int address);              // -1: where the machine stands
    void browseTyped();
    void say(const QString& message);
    void showCode();
    void showHistory();
    void showStatus(const qdq_debug_status& now);

    // The menus (debugger_menus.cpp)
    QMenuBar* buildMenus();
    void fillEvents(QMenu* menu);
    void fillInspect(QMenu* menu);
    void followSelected();
    void setPcAtCursor();
    void watchWrites();
    void toggleProfile();
    void viewProfile();
    void stepMultiple();
    void openTab(int index);

    CodeList* code;
    CommandRow* commands;
    QLineEdit* address;
    QCheckBox* breakpoints;
    QTabWidget* tabs;
    std::array<TextPane*, 3> histories{};  // instructions, transfers, returns
    RegisterPane* registers;
    MemoryPane* memory;
    QLabel* status;

    unsigned calculator = 0;  // its serial number, when it was last seen
    qdq_debug_status last;
    std::optional<CodeList::Position> cursor;
    int browsed = -1;  // the address from which code is shown
    QString message;   // of the last command
    QDialog *profileView = nullptr, *steps = nullptr;
};

}  // namespace qdq
