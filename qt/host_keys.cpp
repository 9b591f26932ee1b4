/*
 * Turns a Qt key event into a calculator key code, trying the cheapest certainties first: the
 * physical key left of 1, then the function keys, then the table, and last the character that was
 * typed. The modifiers are read once and passed down, since Control belongs to the HP-75 but is a
 * command elsewhere. A result of 0 means that the event is not for the calculator.
 */
#include "host_keys.h"

#include <QKeyEvent>

#include "bridge/keyboard.h"

namespace qdq {
namespace {

constexpr int scanCodeBits = 0x1FF;
constexpr int keyLeftOfOne = 49;  // types another character on every keyboard layout

// Rows with Hp75Control must stand above the plain ones for the same key: Control+Backspace on an
// HP-75 stops at the first, everything else falls through to the Any row.
enum Needs { Any, Hp75, Hp75Control };

// The first row that fits decides.
constexpr struct {
    int key;
    Needs needs;
    int code;
} keys[] = {
    {Qt::Key_Tab, Any, qdq_key_tab},
    {Qt::Key_Backtab, Any, qdq_key_shift_tab},
    {Qt::Key_Shift, Hp75, qdq_key_shift},
    {Qt::Key_Control, Hp75, qdq_key_control},
    {Qt::Key_CapsLock, Hp75, qdq_key_caps_lock},
    {Qt::Key_Delete, Hp75Control, qdq_key_ctrl_delete},
    {Qt::Key_Backspace, Hp75Control, qdq_key_ctrl_backspace},
    {Qt::Key_Insert, Hp75, qdq_key_insert},
    {Qt::Key_Home, Hp75, qdq_key_home},
    {Qt::Key_End, Hp75, qdq_key_end},
    {Qt::Key_Left, Hp75, qdq_key_left},
    {Qt::Key_Up, Hp75, qdq_key_up},
    {Qt::Key_Right, Hp75, qdq_key_right},
    {Qt::Key_Down, Hp75, qdq_key_down},
    {Qt::Key_PageUp, Hp75, qdq_key_page_up},
    {Qt::Key_Space, Any, qdq_key_space},
    {Qt::Key_Escape, Any, qdq_key_escape},
    {Qt::Key_Backspace, Any, qdq_key_backspace},
    {Qt::Key_Return, Any, qdq_key_enter},
    {Qt::Key_Enter, Any, qdq_key_enter},
    {Qt::Key_Delete, Any, qdq_key_delete},
    {Qt::Key_PageDown, Any, qdq_key_page_down},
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
    // Counts from the first code, so the twelve codes must be consecutive: Shift+F3 on an HP-75
    // gives qdq_key_shift_f1 + 2.
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12)
        return (hp75 && shift && !control ? qdq_key_shift_f1 : qdq_key_f1) + key - Qt::Key_F1;
    for (const auto& row : keys)
        if (row.key == key && fits(row.needs, hp75, control))
            return command && row.code == ' ' ? 0 : row.code;

    const QString text = event.text();
    ushort typed = text.isEmpty() ? 0 : text[0].unicode();
    // Must precede the range check, which would drop an Arabic-Indic three instead of passing it
    // as '3'.
    if (QChar(typed).isDigit()) typed = '0' + QChar(typed).digitValue();  // of any script
    if (typed == u'ı' || typed == u'İ') typed = 'i';  // a Turkish keyboard has two keys for it
    // An empty text, still 0 here, and control characters end here too.
    if (typed < 33 || typed > 126 || command) return 0;
    return typed >= 'A' && typed <= 'Z' ? typed - 'A' + 'a' : typed;
}

int keyIdentity(const QKeyEvent& event) {
    // Events that no keyboard made have no scan code.
    const int scanCode = event.nativeScanCode() & scanCodeBits;
    // The two marks keep a scan code from equalling a Qt key number.
    return scanCode ? scanCode | 0x10000 : event.key() | 0x40000000;
}

}  // namespace qdq
