// Keys of the computer's keyboard as the numbers by which the calculators know them.
#pragma once

class QKeyEvent;

namespace qdq {

// The code of the key that an event is about; 0 when no calculator has a use for it.
int hostKey(const QKeyEvent& event, bool hp75);

// Which key of the keyboard it is, whatever it types: a press and its release have the same.
int keyIdentity(const QKeyEvent& event);

}  // namespace qdq
