// All instructions of a calculator, and a line that leaves those with the typed words.
#pragma once

#include <QDialog>

#include "bridge/program_editor.h"

class QLineEdit;
class QListWidget;

namespace qdq {

QString instructionText(const qdq_pm_row& choice);

class InstructionDialog : public QDialog {
    Q_OBJECT

public:
    // `codes` are those of the step that it is for: who only looks leaves it as it is.
    InstructionDialog(std::vector<qdq_pm_row> choices, const std::string& codes, QWidget* parent);
    std::string codes() const;  // of the chosen one; empty when none is left
    QString typed() const;

private:
    void filter();
    std::vector<qdq_pm_row> choices;
    int before;  // the step's own one; -1 when it is not in the list
    QLineEdit* words;
    QListWidget* list;
};

}  // namespace qdq
