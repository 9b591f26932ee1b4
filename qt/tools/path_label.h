// A path to look at and to copy. Where it is longer than its place, its end shows.
#pragma once

#include <QLineEdit>

namespace qdq {

class PathLabel : public QLineEdit {
public:
    PathLabel() {
        setReadOnly(true);
        setFrame(false);
        setFocusPolicy(Qt::ClickFocus);
        setStyleSheet("background: transparent");
    }
    void setPath(const QString& path) {
        if (text() != path) setText(path);
        setToolTip(path);
    }
};

// For sentences with a path in them: lines may end behind each folder.
inline QString breakable(QString text) { return text.replace('/', QStringLiteral("/\u200B")); }

}  // namespace qdq
