// Text in columns that somebody reads while it changes.
#pragma once

#include <QPlainTextEdit>

namespace qdq {

class TextPane : public QPlainTextEdit {
    Q_OBJECT

public:
    explicit TextPane(QWidget* parent = nullptr);
    void show(const QString& text);  // stays where it was scrolled to
    QString line() const;            // that the cursor is in
};

}  // namespace qdq
