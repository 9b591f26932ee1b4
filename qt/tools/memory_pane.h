// A page of data memory, with a field to change a word of it while the calculator stands still.
#pragma once

#include <QWidget>

class QComboBox;
class QLabel;
class QLineEdit;

namespace qdq {

class TextPane;
class ToolHost;

class MemoryPane : public QWidget {
    Q_OBJECT

public:
    MemoryPane(ToolHost& host, QWidget* parent);
    void refresh();
    void forget();  // the calculator is another one

signals:
    void written();

private:
    void turn(int pages);
    void load();
    void write();

    ToolHost& host;
    QLineEdit *page, *address, *value;
    QComboBox* formats;
    TextPane* text;
    QLabel* outcome;
};

}  // namespace qdq
