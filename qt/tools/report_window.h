// What is in the pages of an HP-41's ROM, as text: in full, or a line each.
#pragma once

#include "tools/tool_window.h"

namespace qdq {

class TextPane;

enum class RomReport { modules, pages };

class ReportWindow : public ToolWindow {
    Q_OBJECT

public:
    ReportWindow(ToolHost& host, RomReport which);
    void refresh() override;

private:
    RomReport which;
    TextPane* text;
};

}  // namespace qdq
