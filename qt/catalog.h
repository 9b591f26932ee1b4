// The calculators of the catalog, and the skins that the user chose for them.
#pragma once

#include <QString>
#include <string>

namespace qdq {

// Under which the catalog has a skin; empty for one from elsewhere.
QString catalogName(const QString& skin);
// What the user wants to see of a calculator that was asked for by its name or its entry.
QString chosenSkin(const QString& skin);
std::string ownPacks();  // the user's folder of faceplate packs

}  // namespace qdq
