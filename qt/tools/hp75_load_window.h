// The HP-75's files in a file of the computer, to choose those that go into its memory.
#pragma once

#include <QDialog>

#include "bridge/hp75_files.h"

class QTreeWidget;

namespace qdq {

class ToolHost;

void chooseHp75Program(ToolHost& host);  // and load it
void loadHp75Program(ToolHost& host, const QString& path);

class Hp75LoadWindow : public QDialog {
    Q_OBJECT

public:
    Hp75LoadWindow(const QString& path, const qdq_hp75_files& files,
                   const std::vector<qdq_hp75_file>& list, QWidget* parent);
    std::vector<bool> marked() const;

private:
    QTreeWidget* rows;
};

}  // namespace qdq
