// The calculator's stack, flags and registers while it is used, and changes to them.
#pragma once

#include "bridge/registers.h"
#include "tools/tool_window.h"

class QCheckBox;
class QTreeWidget;

namespace qdq {

class FlagGrid;
class MatrixPane;
class ValueField;

class StackWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit StackWindow(ToolHost& host);
    void refresh() override;

protected:
    void hideEvent(QHideEvent* event) override;

private:
    void build();  // for a calculator that has other rows
    QWidget* buildStack();
    QWidget* buildRegisters();
    void showRows();
    void showRegister();
    void offerEditing();
    bool write(char kind, const QString& label, const QString& text);
    void changeFlag(const QString& flag, bool set);
    void copy();
    std::vector<qdq_reg_row> rowsOf(const char* kinds) const;

    std::vector<qdq_reg_row> rows;
    // What the widgets were made for.
    QStringList shape;
    unsigned calculator = 0;
    QWidget* content = nullptr;
    QCheckBox* editMode;
    // In `content`; none where the calculator has no such rows.
    QList<ValueField*> stack;
    FlagGrid* flags = nullptr;
    QTreeWidget* registers = nullptr;
    ValueField* registerField = nullptr;
    MatrixPane* matrices = nullptr;
};

}  // namespace qdq
