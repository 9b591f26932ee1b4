// Shows one open calculator and hands it what the mouse and the keyboard do. The calculator paints
// itself; the widget puts its picture on the screen.
#pragma once

#include <QHash>
#include <QImage>
#include <QTimer>
#include <QWidget>
#include <functional>

#include "bridge/qdq.h"
#include "card_band.h"

namespace qdq {

class FaceWidget : public QWidget {
    Q_OBJECT

public:
    // How a picture of another size than its place is scaled.
    enum Scaling { Lanczos, Halftone, NearestNeighbor };

    explicit FaceWidget(QWidget* parent = nullptr);
    ~FaceWidget() override;

    int scaling = Lanczos;
    bool dragAnywhere = false;  // a press beside the keys moves the window

    // --- The calculator (face_widget.cpp) ---
    qdq_app* app() const { return calculator.get(); }
    // On failure the calculator before stays, and `error` says why.
    bool open(const QString& path, QString* error = nullptr);
    void adopt(qdq_app_ref taken);
    unsigned serial() const { return adopted; }  // another for each calculator
    // Another skin for the calculator, which runs on.
    bool selectSkin(const QString& path, QString* error = nullptr);
    void step(double seconds);
    // To be called after anything that changes the face.
    void refresh();
    // As a factor, 0 for as fast as possible. Ctrl+Tab overrides it for as long as it is held.
    void setSpeed(double factor);
    double speed() const { return chosenSpeed; }

    // --- How it lies in the window ---
    void setTransparentMargins(bool on);
    // Whether the face tells its outline, now and whenever it changes.
    void setShaped(bool on);
    // Draws the paper in a printing calculator's slot, so many pixels large, in place of its dots.
    using PaperPainter = std::function<QImage(QSize pixels, const qdq_face_paper_view& part)>;
    void setPaperPainter(PaperPainter painter);
    // Where the card on the face may have its picture from.
    void setCardCollections(CardBand::Collections from) { card.collections = std::move(from); }

    // --- Its size and place, in logical pixels (face_geometry.cpp) ---
    QSize design() const { return designSize; }
    QSizeF oneX() const;  // the face's size at zoom 1
    double zoom() const { return zoomFactor; }
    void setZoom(double factor);
    QSize sizeHint() const override;
    QRect faceRect() const;
    void setLetterbox(bool on);
    void setFrameless(bool on);
    void syncDesign();  // after the calculator was asked for another layout
    // Pixels of the calculator's picture; x = -1 from onFace beside the face.
    QPoint toCore(QPointF point) const;
    QPoint onFace(QPointF point) const;

signals:
    void faceChanged();
    void shapeChanged(const QRegion& outline);
    void userInput();      // before a press reaches the calculator
    void inputReleased();  // before a release does
    void contextMenuAt(QPoint globalPosition);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

    // --- Input (face_input.cpp) ---
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool focusNextPrevChild(bool) override { return false; }  // Tab is a calculator's key

private:
    void showChanges();
    void fitToWidget(bool takeDesign);
    void takeFace();
    QRegion outline() const;
    QRect onWidget(const qdq_rect& part) const;
    void paintFace(QPainter& painter);
    void paintPaper(QPainter& painter);
    void paintReason(QPainter& painter);
    void rush(bool on);

    Qt::Edges edgesAt(QPointF point) const;
    bool dragStartsMove(QPointF point) const;
    bool startMove(QPointF point);
    void releasePointer();
    bool repeats(int key, quint64 time);
    void releaseKey(int key);
    void releaseWaitingKey();

    qdq_app_ref calculator;
    unsigned adopted = 0;
    QString reason;  // why no calculator is open
    QSize designSize{0, 0};
    double zoomFactor = 1.0;
    double fittedRatio = 0;  // device pixel ratio that the face was last fitted for
    bool letterbox = false;
    bool frameless = false;
    bool transparentMargins = false;
    bool shaped = false;
    double chosenSpeed = 1;
    bool rushing = false;

    PaperPainter paperPainter;
    QImage paper;
    QString paperKey;  // of what the picture shows

    CardBand card;

    qdq_scaler_ref scaler;
    quint64 frame = 0;  // tells the scaler one picture from the next

    bool pointerPressed = false;
    QHash<int, quint64> heldKeys;  // key identity to when it was pressed
    int repeating = 0;             // the key that went up to be pressed again
    struct {
        int identity = 0;
        quint64 pressed = 0, time = 0;
    } letGo;            // the key that may only repeat
    QTimer letGoTimer;  // at its end, it does not
};

}  // namespace qdq
