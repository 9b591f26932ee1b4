// The memory of an HP-41 or a Voyager as a tree of what it holds. A double click changes a
// register.
#pragma once

#include "bridge/memory.h"
#include "tools/tool_window.h"

class QTreeWidget;
class QTreeWidgetItem;

namespace qdq {

class NutRamWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit NutRamWindow(ToolHost& host);
    void refresh() override;

private:
    void build();
    void edit(const QTreeWidgetItem* item);
    QTreeWidget* tree;
    std::vector<qdq_nut_ram_row> rows;  // as the tree shows them
};

}  // namespace qdq
