// What the window with the calculator does for its tools.
#pragma once

#include <functional>

#include "message.h"

struct qdq_app;

namespace qdq {

class CardCatalog;
class ToolHost;
class ToolWindow;
using MakeWindow = ToolWindow* (*)(ToolHost&);

// Makes a window of a class below qt/tools/; what stands behind the class goes to its constructor,
// too. Each has one window, which is made when it is first needed.
template <class Window, auto... arguments>
inline constexpr MakeWindow toolWindow =
    [](ToolHost& host) -> ToolWindow* { return new Window(host, arguments...); };

class ToolHost {
public:
    virtual ~ToolHost() = default;

    // The open calculator, which may be none, and a number that each calculator has for itself. Ask
    // anew every time: the user can choose another one.
    virtual qdq_app* app() const = 0;
    virtual unsigned serial() const = 0;
    virtual const QString& calculators() const = 0;  // the folder
    virtual CardCatalog& cards() = 0;                // the collections beside it
    virtual QWidget* widget() = 0;                   // for dialogs to lie over

    // To be called when a tool has changed something that the calculator may show.
    virtual void calculatorChanged() = 0;
    // The same when its modules, its memory or its firmware are others than before.
    virtual void calculatorReplaced() = 0;
    // For changes that cost something: the calculator is saved first, and what was saved stays.
    // When the user keeps the calculator because it cannot be saved, `change` does not run. It
    // tells whether it has replaced something, and has told the user why when it has not.
    virtual bool replaceCalculator(const std::function<bool()>& change) = 0;

    // Opens another tool: open<ProgramMemoryWindow>().
    template <class Window, auto... arguments>
    Window& open() {
        return static_cast<Window&>(openTool(toolWindow<Window, arguments...>));
    }
    virtual ToolWindow& openTool(MakeWindow) = 0;
    // Any entry of the menus, by its text without "&", and whether this calculator has it.
    virtual void choose(const QString& entry) = 0;
    virtual bool offers(const QString& entry) const = 0;

    virtual void error(const QString& title, const QString& text) = 0;
    virtual void notice(const QString& title, const QString& text) = 0;  // needs no answer
    // A question about the open calculator, over the window that asks. No answer acts on another.
    virtual void ask(QWidget* over, QMessageBox::Icon icon, const QString& title,
                     const QString& text, Answers answers) = 0;
};

}  // namespace qdq
