// The matrices of an HP-15C, one at a time.
#pragma once

#include <QWidget>

#include "bridge/registers.h"

class QComboBox;
class QLabel;
class QTableWidget;

namespace qdq {

class ValueField;

class MatrixPane : public QWidget {
    Q_OBJECT

public:
    MatrixPane();
    void show(std::vector<qdq_reg_row> matricesWithElements);
    void setEditing(bool on);
    void written();  // what was typed is in the calculator

signals:
    void entered(const QString& element, const QString& text);

private:
    void showMatrix();
    void showElement();
    const qdq_reg_row* current() const;  // the element that is selected

    std::vector<qdq_reg_row> rows;
    size_t first = 0;  // element of the matrix that is shown
    QComboBox* choice;
    QTableWidget* table;
    QLabel* name;
    ValueField* field;
};

}  // namespace qdq
