/*
 * Checks how a Qt key event becomes the number that a calculator is given, and how two events are
 * recognised as the same physical key. A table runs each event through hostKey() twice, once for
 * calculators in general and once for the HP-75, which tells more keys and modifiers apart. A
 * result of 0 stands for a key that has no number.
 */
#include "host_keys.h"

#include <gtest/gtest.h>

#include <QKeyEvent>

namespace {

// The scan code defaults to 100 so that it differs from 49, which the table uses for the key left
// of 1.
QKeyEvent event(int key, Qt::KeyboardModifiers modifiers = {}, const char* text = "",
                quint32 scanCode = 100) {
    return {QEvent::KeyPress, key, modifiers, scanCode, 0, 0, text};
}

TEST(HostKeys, HaveTheNumbersThatCalculatorsKnow) {
    const Qt::KeyboardModifiers none, shift = Qt::ShiftModifier, control = Qt::ControlModifier,
                                      alt = Qt::AltModifier, super = Qt::MetaModifier;
    // Shift+F2 is 0x1002 in general, but 0x1202 on an HP-75, where Shift adds 0x200; with Ctrl as
    // well it is 0x1002 again. Scan code 49 decides over the text: that key types "^" here and
    // still gives 96, the code of "`".
    const struct {
        const char* name;
        QKeyEvent event;
        int code, onHp75;
    } cases[] = {
        {"a digit", event(Qt::Key_7, none, "7"), '7', '7'},
        {"a Persian digit", event(0x6F7, none, "۷"), '7', '7'},
        {"a raised digit", event(Qt::Key_twosuperior, none, "²"), 0, 0},
        {"a letter", event(Qt::Key_A, none, "a"), 'a', 'a'},
        {"a capital", event(Qt::Key_A, shift, "A"), 'a', 'a'},
        {"a Turkish I", event(Qt::Key_I, none, "ı"), 'i', 'i'},
        {"an accented letter", event(Qt::Key_Eacute, none, "é"), 0, 0},
        {"a control character", event(Qt::Key_A, control, "\x01"), 0, 0},
        {"Ctrl++", event(Qt::Key_Plus, control, "+"), 0, '+'},
        {"Alt+7", event(Qt::Key_7, alt, "7"), 0, 0},
        {"Super+Space", event(Qt::Key_Space, super, " "), 0, 0},
        {"Ctrl+`", event(Qt::Key_QuoteLeft, control, "`", 49), 0, '`'},
        {"the key left of 1", event(Qt::Key_AsciiCircum, none, "^", 49), 96, 96},
        {"Enter", event(Qt::Key_Enter, none, "\r"), 13, 13},
        {"Tab", event(Qt::Key_Tab, none, "\t"), 9, 9},
        {"Shift+Tab", event(Qt::Key_Backtab, shift), 0x1101, 0x1101},
        {"Delete", event(Qt::Key_Delete, shift, "\x7F"), 127, 127},
        {"Ctrl+Delete", event(Qt::Key_Delete, control), 127, 0x110B},
        {"F2", event(Qt::Key_F2), 0x1002, 0x1002},
        {"F12", event(Qt::Key_F12), 0x100C, 0x100C},
        {"Shift+F2", event(Qt::Key_F2, shift), 0x1002, 0x1202},
        {"Ctrl+Shift+F2", event(Qt::Key_F2, shift | control), 0x1002, 0x1002},
        {"Left", event(Qt::Key_Left), 0, 0x1102},
        {"Page Down", event(Qt::Key_PageDown), 0x1100, 0x1100},
        {"Shift", event(Qt::Key_Shift, shift), 0, 0x1300},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(qdq::hostKey(c.event, false), c.code) << c.name;
        EXPECT_EQ(qdq::hostKey(c.event, true), c.onHp75) << c.name << " on an HP-75";
    }
}

TEST(HostKeys, AreTheSameKeyWhateverTheyType) {
    EXPECT_EQ(qdq::keyIdentity(event(Qt::Key_1, {}, "1", 10)),
              qdq::keyIdentity(event(Qt::Key_Exclam, Qt::ShiftModifier, "!", 10)));
    // A scan code of 0 identifies nothing, so the two have to differ by their Qt keys.
    EXPECT_NE(qdq::keyIdentity(event(Qt::Key_1, {}, "1", 0)),
              qdq::keyIdentity(event(Qt::Key_2, {}, "2", 0)))
        << "keys that no keyboard sent";
}

}  // namespace
