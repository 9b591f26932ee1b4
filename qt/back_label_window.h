// The label on the calculator's back, in a window beside the calculator. Each model has a place
// and size of its own for it.
#pragma once

#include <QImage>
#include <QWidget>

namespace qdq {

class FaceWidget;

class BackLabelWindow : public QWidget {
    Q_OBJECT

public:
    BackLabelWindow(FaceWidget& face, QWidget* parent);
    void open();
    void refresh();  // follows the calculator

signals:
    void shownChanged(bool shown);

protected:
    void paintEvent(QPaintEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void remember();
    QSize firstSize() const;
    void render();

    FaceWidget& face;
    QString model;  // whose label, and whose place on the screen
    QImage label;
    QSize rendered;  // the window's size when it was painted
};

}  // namespace qdq
