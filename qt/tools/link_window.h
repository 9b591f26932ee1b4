// Connects one of the calculator's links, and shows what becomes of it.
#pragma once

#include <array>

#include "bridge/links.h"
#include "tools/tool_window.h"

class QCheckBox;
class QLabel;
class QLineEdit;

namespace qdq {

class LinkWindow : public ToolWindow {
    Q_OBJECT

public:
    LinkWindow(ToolHost& host, qdq_link link);
    void refresh() override;
    QString connectNow();  // why it failed, or nothing

private:
    std::optional<unsigned> number(size_t field) const;  // 0 without such a field

    qdq_link link;
    std::array<QLineEdit*, 3> fields{};
    QCheckBox* autoIdy = nullptr;
    QLabel* status;
};

}  // namespace qdq
