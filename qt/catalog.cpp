/*
 * Leads from a skin's path to its name in the catalog, and from that name to the variant that the
 * settings hold for it.
 */
#include "catalog.h"

#include <QStandardPaths>

#include "bridge/qdq.h"
#include "settings.h"

namespace qdq {

QString catalogName(const QString& skin) {
    for (unsigned i = 0; i < qdq_catalog_count(); ++i)
        if (qdq_same_path(qdq_catalog_item(i)->path, skin.toStdString()))
            return QString::fromStdString(qdq_catalog_item(i)->name);
    return {};
}

QString chosenSkin(const QString& skin) {
    const QString name = catalogName(skin);
    const QString variant = setting::variant.of(name).get();
    const auto chosen = qdq_variant_path(name.toStdString(), variant.toStdString());
    // Without a path for the variant, the skin that was asked for comes back unchanged.
    return chosen ? QString::fromStdString(*chosen) : skin;
}

std::string ownPacks() {
    return QStandardPaths::writableLocation(QStandardPaths::AppDataLocation).toStdString() +
           "/faceplate-pacs";
}

}  // namespace qdq
