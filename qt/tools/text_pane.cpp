/*
 * Shows read-only text without wrapping and keeps the reader's place when the text is replaced.
 */
#include "tools/text_pane.h"

#include <QScrollBar>
#include <QTextBlock>

#include "tools/mono_font.h"

namespace qdq {

TextPane::TextPane(QWidget* parent) : QPlainTextEdit(parent) {
    setReadOnly(true);
    setLineWrapMode(NoWrap);
    setFont(mono());
}

void TextPane::show(const QString& text) {
    if (text == toPlainText()) return;
    // setPlainText() sends the view back to the top, so both positions are read first.
    const int across = horizontalScrollBar()->value(), down = verticalScrollBar()->value();
    setPlainText(text);
    horizontalScrollBar()->setValue(across);
    verticalScrollBar()->setValue(down);
}

QString TextPane::line() const { return textCursor().block().text(); }

}  // namespace qdq
