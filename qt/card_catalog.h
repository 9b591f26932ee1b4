// The card collections of the folder "cards" beside the calculators. Opened when somebody first
// needs them; the library and the card on the face share them.
#pragma once

#include <QString>
#include <optional>

#include "bridge/card_library.h"

namespace qdq {

class CardCatalog {
public:
    explicit CardCatalog(QString calculators) : folder(std::move(calculators)) {}
    qdq_card_catalog* get();                             // null without such a folder
    const QString& message() const { return problems; }  // what it had to leave out
    // Opens them again if a manifest came, went or is another one now.
    bool follow();

private:
    QString folder, problems;
    qdq_card_catalog_ref handle;
    std::optional<QString> stamp;  // of the manifests, once they were read
};

}  // namespace qdq
