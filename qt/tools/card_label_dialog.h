// What the user writes on the card in the calculator: a title, and a label above each key.
#pragma once

#include <QDialog>
#include <array>

class QLineEdit;
class QPlainTextEdit;

namespace qdq {

class ToolHost;

class CardLabelDialog : public QDialog {
    Q_OBJECT

public:
    explicit CardLabelDialog(ToolHost& host);
    void accept() override;  // stays open while a text is not valid

private:
    ToolHost& host;
    QLineEdit* title;
    std::array<QPlainTextEdit*, 5> labels;
};

}  // namespace qdq
