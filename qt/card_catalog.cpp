#include "card_catalog.h"

#include <QFileInfo>

namespace qdq {

qdq_card_catalog* CardCatalog::get() {
    if (std::exchange(tried, true)) return handle.get();
    QString cards, models;
    for (const char* place : {"/../cards", "/cards"})
        if (const QFileInfo found(folder + place); cards.isEmpty() && found.isDir())
            cards = found.absoluteFilePath();
    for (const char* place : {"/models.json", "/../models.json"})
        if (const QFileInfo found(folder + place); models.isEmpty() && found.isFile())
            models = found.absoluteFilePath();
    if (cards.isEmpty()) return nullptr;
    std::string message;
    handle = qdq_cards_open(cards.toStdString(), models.toStdString(), message);
    problems = QString::fromStdString(message);
    return handle.get();
}

}  // namespace qdq
