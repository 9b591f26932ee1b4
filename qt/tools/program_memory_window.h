// The program in the calculator as a list of steps, or as text. All changes go into a draft, which
// reaches the calculator with Apply.
#pragma once

#include "bridge/program_editor.h"
#include "tools/tool_window.h"

class QBoxLayout;
class QComboBox;
class QLabel;
class QPlainTextEdit;
class QPushButton;
class QStackedWidget;
class QTreeWidget;
class QTreeWidgetItem;

namespace qdq {

class ProgramMemoryWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit ProgramMemoryWindow(ToolHost& host);
    // Keeps what was edited here; only Reload gives that up.
    void refresh() override;
    void letGo() override;
    bool losesEdits(bool atEnd) const override;
    void setStatus(const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    // --- The window, and the steps (program_memory_window.cpp) ---
    QPushButton* addButton(QBoxLayout* row, const QString& text, void (ProgramMemoryWindow::*run)(),
                           std::function<bool()> rule = {});
    QWidget* makeSteps();
    QWidget* makeText();
    bool open() const { return qdq_pm_edits(*editor, app()); }
    bool edited() const { return qdq_pm_pending(*editor); }
    bool hp41() const { return qdq_pm_kind(app()) == qdq_program_kind::hp41; }
    void reload();
    void reloadIfWanted();  // edits that were not applied go
    void chooseProgram();
    void viewProgram(int program);
    void fillChoices();
    void fillRows();
    void updateButtons();
    void showPrograms();
    // After an edit: shows the draft when it has changed, and in any case what came of it.
    void updated(bool changed, int row);
    bool edit(const char* command, int row, const std::string& codes);
    int selectedRow() const;
    int pickedChoice() const;  // -1: none
    void insertStep();
    void changeStep();
    void removeStep();
    void undoStep();
    void redoStep();
    void applySteps();
    void editCodes(int row);
    void codesEdited(QTreeWidgetItem* item, int column);
    void chooseInstruction(int row);
    void newProgram();

    // --- The listing (program_memory_text.cpp) ---
    bool textMode() const;
    bool typed() const;  // a text that nobody has edited is just another view of the program
    void showText();
    void leaveText();
    void cancelText();
    void convertText();
    void copyListing();
    void pasteListing();
    void listingTaken(bool taken);
    void programTaken(bool taken);  // a listing from elsewhere

    // --- Files (program_memory_files.cpp) ---
    void importFile();
    void readFile(const QString& path);
    void importRaw(const QByteArray& bytes);
    void exportFile();
    void exportAll();
    bool rawBlocked();
    void write(const QString& path, const std::string& bytes, const QString& failure);

    qdq_pm_ref editor;
    unsigned calculator = 0;  // that the draft is of
    std::vector<qdq_pm_row> choices;
    bool replaces = false;      // the draft came from elsewhere, in place of the program
    bool codesRefused = false;  // those of a cell that was closed just now
    bool stopped = false;       // the button that closed it: what is wrong stays to be read
    bool continued = false;     // the selected step was inserted just now; the next one follows it

    QLabel* programLabel;
    QComboBox *programs, *instructions;
    QStackedWidget* pages;
    QTreeWidget* steps;
    QPlainTextEdit* text;
    QString beforeText;   // what the status line said
    unsigned textOf = 0;  // the calculator whose program is edited as text
    int textSlot = 0;     // and which of its programs
    QPushButton *newButton, *allButton, *undoButton, *redoButton;
    QLabel* status;
    std::vector<std::pair<QPushButton*, std::function<bool()>>> rules;
};

}  // namespace qdq
