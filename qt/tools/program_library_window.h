// Ready programs, a book at a time, and a button that puts one into the calculator.
#pragma once

#include "bridge/program_library.h"
#include "tools/tool_window.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QPlainTextEdit;
class QPushButton;
class QTreeWidget;

namespace qdq {

class ProgramLibraryWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit ProgramLibraryWindow(ToolHost& host);
    void refresh() override;

private:
    void fillRows();
    void describe();
    const qdq_library_program* selected() const;
    void loadSelected();
    void load(int program, bool replace);

    qdq_programs_ref library;
    std::vector<qdq_library_book> shown;
    QComboBox* books;
    QCheckBox* allModels;
    QTreeWidget* programs;
    QPlainTextEdit* description;
    QPushButton* loadButton;
    QLabel* status;
};

}  // namespace qdq
