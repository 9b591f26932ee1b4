#include "host_keys.h"

#include <QKeyEvent>

namespace qdq {
namespace {

constexpr int scanCodeBits = 0x1FF;
constexpr int keyLeftOfOne = 49;  // types another character on every keyboard layout
constexpr int functionKeys = 0x1001;
constexpr int shiftedFunctionKeys = 0x1201;  // the HP-75 tells them apart

enum Needs { Any, Hp75, Hp75Control };

// The first row that fits decides.
constexpr struct {
    int key;
    Needs needs;
    int code;
} keys[] = {
    {Qt::Key_Tab, Any, 9},
    {Qt::Key_Backtab, Any, 0x1101},
    {Qt::Key_Shift, Hp75, 0x1300},
    {Qt::Key_Control, Hp75, 0x1301},
    {Qt::Key_CapsLock, Hp75, 0x1302},
    {Qt::Key_Delete, Hp75Control, 0x110B},
    {Qt::Key_Backspace, Hp75Control, 0x110A},
    {Qt::Key_Insert, Hp75, 0x1109},
    {Qt::Key_Home, Hp75, 0x1106},
    {Qt::Key_End, Hp75, 0x1107},
    {Qt::Key_Left, Hp75, 0x1102},
    {Qt::Key_Up, Hp75, 0x1104},
    {Qt::Key_Right, Hp75, 0x1103},
    {Qt::Key_Down, Hp75, 0x1105},
    {Qt::Key_PageUp, Hp75, 0x1108},
    {Qt::Key_Space, Any, 32},
    {Qt::Key_Escape, Any, 27},
    {Qt::Key_Backspace, Any, 8},
    {Qt::Key_Return, Any, 13},
    {Qt::Key_Enter, Any, 13},
    {Qt::Key_Delete, Any, 127},
    {Qt::Key_PageDown, Any, 0x1100},
};

bool fits(Needs needs, bool hp75, bool control) {
    return needs == Any || (hp75 && (needs == Hp75 || control));
}

// With these, characters are commands to the window or to the desktop.
bool isCommand(const QKeyEvent& event, bool hp75) {
    Qt::KeyboardModifiers command = Qt::AltModifier | Qt::MetaModifier;
    if (!hp75) command |= Qt::ControlModifier;
    return event.modifiers() & command;
}

}  // namespace

int hostKey(const QKeyEvent& event, bool hp75) {
    const bool command = isCommand(event, hp75);
    if ((event.nativeScanCode() & scanCodeBits) == keyLeftOfOne) return command ? 0 : '`';

    const bool control = event.modifiers() & Qt::ControlModifier;
    const bool shift = event.modifiers() & Qt::ShiftModifier;
    const int key = event.key();
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12)
        return (hp75 && shift && !control ? shiftedFunctionKeys : functionKeys) + key - Qt::Key_F1;
    for (const auto& row : keys)
        if (row.key == key && fits(row.needs, hp75, control))
            return command && row.code == ' ' ? 0 : row.code;

    const QString text = event.text();
    const ushort typed = text.isEmpty() ? 0 : text[0].unicode();
    if (typed < 33 || typed > 126 || command) return 0;
    return typed >= 'A' && typed <= 'Z' ? typed - 'A' + 'a' : typed;
}

int keyIdentity(const QKeyEvent& event) {
    // Events that no keyboard made have no scan code.
    const int scanCode = event.nativeScanCode() & scanCodeBits;
    return scanCode ? scanCode | 0x10000 : event.key() | 0x40000000;
}

}  // namespace qdq
