// The paper that the calculator has printed, as a roll to scroll through.
#pragma once

#include <QAbstractScrollArea>
#include <QImage>
#include <QTimer>

namespace qdq {

class FaceWidget;

class PaperWindow : public QAbstractScrollArea {
    Q_OBJECT

public:
    PaperWindow(const FaceWidget& face, QWidget* parent);

    void setStyle(bool font, bool blue);  // characters of a font, or dots
    void refresh();                       // looks for new printing
    void redraw();
    QImage picture();  // the part that is in view

signals:
    void tearRequested();
    void menuRequested(QPoint globalPosition);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    // Everything that the scroll bar follows.
    struct Shown {
        unsigned calculator = 0;  // its serial number: 0 for none
        int lines = 0;
        unsigned revision = 0;
        QSize view;
        bool operator==(const Shown&) const = default;
    };
    Shown current() const;

    const FaceWidget& face;
    QTimer poll;
    Shown shown;
    bool font = false, blue = false;
    QImage drawn;  // with the font, which takes its time; null when something has changed
    int drawnFrom = 0;
};

}  // namespace qdq
