// Reads and writes one register, one flag and the ALPHA register of an HP-41.
#pragma once

#include "tools/tool_window.h"

namespace qdq {

class MemoryEditWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit MemoryEditWindow(ToolHost& host);

private:
    void finish(const std::string& problem, bool written);
    QLayout* registerRow();
    QLayout* flagRow();
    QLayout* alphaRow();

    class QLabel* status;
};

}  // namespace qdq
