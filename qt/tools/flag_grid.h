// The calculator's flags as boxes, ten in a row.
#pragma once

#include <QGroupBox>

#include "bridge/registers.h"

class QCheckBox;

namespace qdq {

class FlagGrid : public QGroupBox {
    Q_OBJECT

public:
    FlagGrid(const std::vector<qdq_reg_row>& flags, const qdq_app* app);
    void show(const std::vector<qdq_reg_row>& flags);

signals:
    void chosen(const QString& flag, bool set);  // the box itself follows the calculator

private:
    QList<QCheckBox*> boxes;
};

}  // namespace qdq
