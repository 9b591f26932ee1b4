// The paper that the calculator has printed, as a roll to scroll through. A dot is a whole number
// of the screen's pixels; what is left of the width is margin.
#pragma once

#include <QAbstractScrollArea>
#include <QImage>

namespace qdq {

class ToolHost;

class PaperView : public QAbstractScrollArea {
    Q_OBJECT

public:
    explicit PaperView(const ToolHost& host);

    void refresh();    // looks for new printing
    QImage picture();  // the part that is in view

signals:
    void clicked();  // on the paper
    void menuRequested(QPoint globalPosition);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    // Everything that the picture and the scroll bar follow. All sizes, and what the scroll bar
    // counts, are pixels of the screen.
    struct Shown {
        unsigned calculator = 0;  // its serial number: 0 for none
        int lines = 0;
        unsigned revision = 0;
        QSize view;
        bool font = false, blue = false;  // characters of a font, or dots
        bool operator==(const Shown&) const = default;
        int paperWidth() const;
    };
    Shown current() const;

    const ToolHost& host;
    Shown shown;
    QImage drawn;  // with the font, which takes its time; null when something has changed
    int drawnFrom = 0;
};

}  // namespace qdq
