// What is plugged into the HP-75: three ports, a slot for memory, and the Expansion Pod.
#pragma once

#include <array>

#include "tools/tool_window.h"

class QComboBox;
class QLabel;
class QPushButton;

namespace qdq {

class Hp75ModulesWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit Hp75ModulesWindow(ToolHost& host);
    void refresh() override;

private:
    struct Port {
        QLabel* holds;
        QComboBox* choice;
        QPushButton *load, *remove;
    };
    QWidget* portBox(int port);
    QWidget* memoryBox();
    QWidget* podBox();
    Port& at(int port) { return ports[size_t(port - 1)]; }

    void load(int port);
    void remove(int port);
    void changeMemory();
    void changePod();
    bool confirmed(QMessageBox::Icon icon, const QString& question);
    void report(const std::string& why, const QString& done);

    std::array<Port, 3> ports{};
    QLabel *memory, *pod, *status;
    QComboBox* podSize;
    QPushButton *memoryButton, *podButton;
};

}  // namespace qdq
