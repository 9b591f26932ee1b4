// Entries of the Tools menu for calculators with a reader for magnetic cards.
#pragma once

class QWidget;

namespace qdq {

class ToolHost;

void insertCard(ToolHost& host);
void insertBlankCard(ToolHost& host);
void removeCard(ToolHost& host);
void writeToCard(ToolHost& host);
void labelCard(ToolHost& host);
void saveCard(ToolHost& host);

// To be asked before anything takes the card's place: whether it may go. The user can save it
// first, when the calculator has written something on it that no file has yet. The question lies
// over the window that asks.
bool cardMayGo(ToolHost& host, QWidget* over);

}  // namespace qdq
