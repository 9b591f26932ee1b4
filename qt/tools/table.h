// The Tools menu: a row for each of its entries, in their order.
#pragma once

#include <span>
#include <variant>

#include "tools/tool_host.h"

class QMenu;

namespace qdq {

struct Tool {
    // A line is drawn between two of them.
    enum Section { Programs, Libraries, Modules, Memory, Cards, Links, Printer };
    Section section;
    const char* text;
    bool (*rule)(const qdq_app*);  // which calculators have it; never asked about none
    // What the entry opens or does; or a submenu, which is filled anew whenever it opens.
    std::variant<MakeWindow, void (*)(ToolHost&), void (*)(ToolHost&, QMenu&)> act;
};

std::span<const Tool> tools();

}  // namespace qdq
