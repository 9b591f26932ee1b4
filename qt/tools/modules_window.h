// The four ports of an HP-41: what is plugged in, and what could be.
#pragma once

#include <array>

#include "bridge/modules.h"
#include "tools/tool_window.h"

class QComboBox;
class QLabel;
class QPushButton;

namespace qdq {

class ModuleBrowser;

class ModulesWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit ModulesWindow(ToolHost& host);
    void refresh() override;

private:
    struct Port {
        int number = 0;
        QLabel* module = nullptr;
        QComboBox* choices = nullptr;
        QPushButton *load = nullptr, *remove = nullptr, *move = nullptr;
        QComboBox* destination = nullptr;
        QString picked;  // in the browser, until it is plugged in
    };
    QWidget* makePort(Port& port, int number);
    void fillChoices(Port& port);
    void browseFor(Port& port);
    void loadChosen(Port& port);
    void loadFile(Port& port);

    void load(Port& port, const std::string& path);
    void remove(const Port& port);
    void move(const Port& port);
    // Asks first when the change costs something of the calculator's memory.
    void change(qdq_module_change kind, int port, int destination, const std::string& path,
                const QString& done, const std::function<bool(std::string& error)>& make);
    void refused(const QString& reason, bool alsoInBox);

    std::array<Port, 4> ports;
    QLabel* status;
    ModuleBrowser* browser = nullptr;
    Port* browsing = nullptr;  // the port that the browser is open for
};

}  // namespace qdq
