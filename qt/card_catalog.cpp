/*
 * Keeps one handle to the card collections and renews it when their manifests change on disk.
 * get() causes the first opening; later changes show only after a call of follow(). That replaces
 * stamp, messages and handle together, so a pointer from get() must not be kept across it.
 */
#include "card_catalog.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include "command_line.h"

namespace qdq {

namespace {

QString stampOf(const QString& cards) {
    QString stamp;
    for (const QFileInfo& one : QDir(cards).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
        for (const QFileInfo& manifest : QDir(one.filePath()).entryInfoList({"manifest.xml"}))
            stamp += QString("%1 %2 %3\n")
                         .arg(manifest.size())
                         .arg(manifest.lastModified().toMSecsSinceEpoch())
                         .arg(manifest.filePath());
    return stamp;
}

}  // namespace

qdq_card_catalog* CardCatalog::get() {
    if (!stamp) follow();
    return handle.get();
}

bool CardCatalog::follow() {
    const QString cards = findBeside(folder, "cards");
    const QString now = cards.isEmpty() ? "" : stampOf(cards);
    // An unset stamp differs even from an empty one, so the first call gets past this and returns
    // true, with or without a folder.
    if (stamp == now) return false;
    stamp = now;
    problems.clear();
    handle.reset();
    if (cards.isEmpty()) return true;
    QString models = folder + "/models.json";
    if (!QFileInfo::exists(models)) models = findBeside(folder, "models.json");
    std::string message;
    handle = qdq_cards_open(cards.toStdString(), models.toStdString(), message);
    problems = QString::fromStdString(message);
    return true;
}

}  // namespace qdq
