// Starts and stops the instruction trace, and tells how far it is.
#pragma once

#include <QDialog>
#include <QTimer>

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;

namespace qdq {

class ToolHost;

class TraceDialog : public QDialog {
    Q_OBJECT

public:
    TraceDialog(QWidget* parent, ToolHost& host);

protected:
    void showEvent(QShowEvent* event) override;

private:
    void start();
    void refresh();

    ToolHost& host;
    QList<std::pair<unsigned, QCheckBox*>> options;
    QCheckBox* append = nullptr;
    QLineEdit *from, *to;
    QComboBox* bank;
    QLabel* status;
    QTimer timer;
};

}  // namespace qdq
