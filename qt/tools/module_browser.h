// All HP-41 modules that there are, to search through and to choose one from.
#pragma once

#include <QDialog>

#include "bridge/modules.h"

class QComboBox;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;
class QTreeWidget;

namespace qdq {

class ToolHost;

class ModuleBrowser : public QDialog {
    Q_OBJECT

public:
    ModuleBrowser(ToolHost& host, QWidget* parent);
    void refresh();

signals:
    void picked(const QString& file);

private:
    const qdq_module_row* current() const;
    void showDetails();
    void pick();

    ToolHost& host;
    QComboBox* filter;
    QLineEdit* search;
    QTreeWidget* table;
    QPlainTextEdit* details;
    QPushButton* select;
    std::vector<qdq_module_row> rows;
};

}  // namespace qdq
