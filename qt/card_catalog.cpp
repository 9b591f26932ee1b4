#include "card_catalog.h"

#include <QFileInfo>

#include "command_line.h"

namespace qdq {

qdq_card_catalog* CardCatalog::get() {
    if (std::exchange(tried, true)) return handle.get();
    const QString cards = findBeside(folder, "cards");
    if (cards.isEmpty()) return nullptr;
    QString models = folder + "/models.json";
    if (!QFileInfo::exists(models)) models = findBeside(folder, "models.json");
    std::string message;
    handle = qdq_cards_open(cards.toStdString(), models.toStdString(), message);
    problems = QString::fromStdString(message);
    return handle.get();
}

}  // namespace qdq
