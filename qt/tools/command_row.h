// The commands of a debugger: buttons in a row, and their keys.
#pragma once

#include <QPushButton>
#include <array>

#include "bridge/debugger.h"

namespace qdq {

struct DebugCommand {
    const char* name;
    const char* key;
    qdq_debug_command command;
    bool repeats;  // while its key is held
};
inline constexpr std::array<DebugCommand, 7> debugCommands{{
    {QT_TRANSLATE_NOOP("qdq::CommandRow", "Run"), "F5", qdq_debug_command::run, false},
    {QT_TRANSLATE_NOOP("qdq::CommandRow", "Break"), "F11", qdq_debug_command::stop, false},
    {QT_TRANSLATE_NOOP("qdq::CommandRow", "Into"), "F7", qdq_debug_command::step, true},
    {QT_TRANSLATE_NOOP("qdq::CommandRow", "Over"), "F8", qdq_debug_command::step_over, true},
    {QT_TRANSLATE_NOOP("qdq::CommandRow", "Out"), "F9", qdq_debug_command::step_out, false},
    {QT_TRANSLATE_NOOP("qdq::CommandRow", "To cursor"), "F6", qdq_debug_command::run_to, false},
    {QT_TRANSLATE_NOOP("qdq::CommandRow", "Breakpoint"), "F2", qdq_debug_command::breakpoint,
     false},
}};

class CommandRow : public QWidget {
    Q_OBJECT

public:
    explicit CommandRow(QWidget* parent);
    // A bit for each command. The first button stops a machine that runs.
    void offer(unsigned actions, bool running);
    static QString name(const DebugCommand& command);

signals:
    void chosen(qdq_debug_command command);

private:
    std::array<QPushButton*, debugCommands.size()> buttons{};
    bool stops = false;
};

}  // namespace qdq
