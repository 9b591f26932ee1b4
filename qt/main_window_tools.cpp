// The Tools menu, made from its table, and what the tools need of this window.
#include <QMenu>
#include <QMenuBar>

#include "face_widget.h"
#include "main_window.h"
#include "message.h"
#include "tools/debugger_window.h"
#include "tools/table.h"
#include "tools/tool_window.h"

namespace qdq {

// Turns the tool table into menu entries and keeps one window for each maker in toolWindows. A row
// of the table fills a submenu, runs a function on this window, or names a maker, which openTool()
// calls at first use and whose window it brings forward later. When the calculator changes, is
// replaced or is paused, refreshToolWindows() hides windows that no longer apply and shows again
// those that it hid itself.
void MainWindow::buildToolsMenu() {
    toolsMenu = menuBar()->addMenu(tr("&Tools"));
    const Tool* before = nullptr;
    for (const Tool& tool : tools()) {
        // Compares neighbours only, so the rows of a section have to stand together: A, A, B gives
        // one separator, A, B, A gives two.
        if (before && before->section != tool.section) toolsMenu->addSeparator();
        before = &tool;
        if (const auto* fill = std::get_if<void (*)(ToolHost&, QMenu&)>(&tool.act)) {
            QMenu* menu = toolsMenu->addMenu(tr(tool.text));
            ruledEntries.append({menu->menuAction(), tool.rule});
            const auto refill = [this, menu, fill = *fill] {
                menu->clear();
                fill(*this, *menu);
            };
            refill();
            connect(menu, &QMenu::aboutToShow, this, refill);
            continue;
        }
        // The row is kept by reference until the entry is triggered, so the table behind tools()
        // has to outlive the menu.
        addEntry(toolsMenu, tr(tool.text), tool.rule, [this, &tool] {
            if (!face->app()) return;
            if (const auto* make = std::get_if<MakeWindow>(&tool.act))
                openTool(*make);
            else
                std::get<void (*)(ToolHost&)>(tool.act)(*this);
        });
    }
}

void MainWindow::startInDebugger() {
    if (!app()) return;
    // Asked first because togglePause() would set a paused calculator running again. The pause
    // stays even where debugging is not supported and no window opens.
    if (!qdq_paused(app())) togglePause();
    if (qdq_debug_supported(app())) open<DebuggerWindow>();
}

ToolWindow& MainWindow::openTool(MakeWindow make) {
    // A new maker gets a null entry here, filled by the next line. Loops over toolWindows use the
    // pointers unchecked, so a maker has to return a window.
    ToolWindow*& window = toolWindows[make];
    if (!window) window = make(*this);
    keepOnTop(*window);
    window->bringForward();
    return *window;
}

// Those that the menu does not have for this calculator go, until one comes that has them.
void MainWindow::refreshToolWindows() {
    const auto offered = [this](MakeWindow make) {
        const auto opens = [=](const Tool& tool) {
            const auto* made = std::get_if<MakeWindow>(&tool.act);
            return made && *made == make;
        };
        const auto tool = std::find_if(tools().begin(), tools().end(), opens);
        // A maker without a row counts as offered even with no calculator. One with a row needs a
        // calculator, and its rule, if it has one, must agree.
        return tool == tools().end() || (app() && (!tool->rule || tool->rule(app())));
    };
    for (const auto& [make, window] : toolWindows) {
        if (!offered(make)) {
            // Only a window that was visible is noted, so one that the user had closed does not
            // come back by itself.
            if (window->isVisible()) putAway.insert(window);
            window->hide();
        } else if (window->isVisible()) {
            window->showCalculator();
        } else if (putAway.contains(window)) {
            window->show();
            activateWindow();  // the user works with the calculator
        }
        // Looks at the state after the changes above. Dropping the note lets a later close by the
        // user last; letGo() runs at each refresh while the window is hidden, so it must bear
        // repetition.
        if (window->isVisible())
            putAway.remove(window);
        else
            window->letGo();
    }
}

qdq_app* MainWindow::app() const { return face->app(); }

unsigned MainWindow::serial() const { return face->serial(); }

void MainWindow::choose(const QString& entry) {
    if (QAction* found = action(entry)) found->trigger();
}

bool MainWindow::offers(const QString& entry) const {
    const QAction* found = action(entry);
    return found && found->isVisible();
}

void MainWindow::calculatorChanged() {
    face->refresh();
    refreshEnabled();
    applyTitle();   // the debugger may have stopped it
    updateTools();  // some entries depend on what the calculator holds
    refreshToolWindows();
    wake();
}

// To be called after the calculator inside the open one was replaced.
void MainWindow::calculatorReplaced() {
    stateFolder = StateFiles::folder(StateFiles::Saved);  // the old memory is kept there
    refreshModelMenus();
    updateTools();
    for (const auto& [make, window] : toolWindows)
        if (window->isVisible()) window->calculatorReplaced();
    refreshToolWindows();
    face->refresh();
    wake();
}

bool MainWindow::editsMayGo(bool atEnd) {
    for (const auto& [make, window] : toolWindows) {
        if (!window->losesEdits(atEnd)) continue;
        window->bringForward();
        // Closing the question counts as No: askNow() then finds no matching answer, and this
        // stays false.
        bool lost = false;
        askNow(window, QMessageBox::Question, window->windowTitle(),
               tr("%1 has changes that were not applied to the calculator. Go on and lose them?")
                   .arg(window->windowTitle()),
               {{QMessageBox::No}, {QMessageBox::Yes, [&] { lost = true; }}});
        if (!lost) return false;
    }
    return true;
}

bool MainWindow::replaceCalculator(const std::function<bool()>& change) {
    // The change runs only after leaving was agreed to. If it fails, the states are not forgotten
    // and no window hears of a replacement.
    if (!leaveCalculator() || !change()) return false;
    states.forget();
    calculatorReplaced();
    return true;
}

}  // namespace qdq
