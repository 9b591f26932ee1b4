// The magnetic card that lies on the face, above the keys A to E: its picture, or its texts.
#pragma once

#include <QImage>
#include <QPoint>
#include <QRect>
#include <QString>
#include <functional>

class QPainter;
struct qdq_app;
struct qdq_card_catalog;
struct qdq_band_info;

namespace qdq {

class CardBand {
public:
    using Collections = std::function<const qdq_card_catalog*()>;
    Collections collections;  // asked once there is a card

    // The face fills this place of the window, whose device has so many pixels a logical one.
    void paint(QPainter& painter, qdq_app* app, const QRect& face, double ratio);
    // Turns the card over when this point of the calculator's picture lies on it.
    bool click(qdq_app* app, QPoint point);
    // Another card, or none, since it was asked last.
    bool changed(const qdq_app* app);
    void forget() { key.clear(); }  // before another calculator's card

private:
    bool draw(qdq_app* app, const qdq_band_info& info, const QRect& face, const QRect& band);

    QImage image;
    QString key;  // of what the picture shows
    unsigned revision = 0;
};

}  // namespace qdq
