// The printer's paper in a window of its own.
#pragma once

#include "tools/tool_window.h"

namespace qdq {

class PaperView;

class PaperWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit PaperWindow(ToolHost& host);
    void refresh() override;

private:
    void showMenu(QPoint position);
    PaperView* view;
};

}  // namespace qdq
