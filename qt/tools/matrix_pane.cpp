/*
 * Shows one matrix at a time as a table, with a field to edit the selected element. The rows come
 * as a flat list in which an 'M' row is a title and the 'E' rows after it are its elements, row by
 * row. showMatrix() lays them out from first on, and current() maps the selected cell back to its
 * row. A typed value leaves through entered(); the owner writes it and then calls written().
 */
#include "tools/matrix_pane.h"

#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QTableWidget>
#include <QVBoxLayout>

#include "tools/mono_font.h"
#include "tools/value_field.h"

namespace qdq {

MatrixPane::MatrixPane()
    : choice(new QComboBox),
      table(new QTableWidget),
      name(new QLabel(tr("Element"))),
      field(new ValueField) {
    table->setFont(mono());
    table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    table->setSelectionMode(QAbstractItemView::SingleSelection);
    table->setMinimumHeight(140);
    table->setTabKeyNavigation(false);  // Tab leads to the field for the element
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(new QLabel(tr("Matrices")));
    column->addWidget(choice);
    column->addWidget(table, 1);
    auto* editor = new QHBoxLayout;
    editor->addWidget(name);
    editor->addWidget(field, 1);
    column->addLayout(editor);
    // activated comes only from the user, so refilling the list in show() does not discard what is
    // being typed.
    connect(choice, &QComboBox::activated, this, [this] {
        field->forget();
        showMatrix();
    });
    connect(table, &QTableWidget::currentCellChanged, this, [this] {
        field->forget();
        showElement();
    });
    connect(field, &ValueField::undone, this, &MatrixPane::showElement);
    connect(field, &ValueField::entered, this, [this](const QString& text) {
        if (const auto* element = current())
            emit entered(QString::fromStdString(element->label), text);
    });
}

void MatrixPane::setEditing(bool on) {
    name->setVisible(on);
    field->setVisible(on);
    field->setEditing(on);
    showElement();
}

void MatrixPane::written() {
    field->forget();
    showElement();
}

void MatrixPane::show(std::vector<qdq_reg_row> matricesWithElements) {
    const auto* element = current();
    // The label is copied because element points into rows, which the next line replaces. After
    // that the element has to be looked up again.
    const std::string edited = element ? element->label : "";
    rows = std::move(matricesWithElements);
    QStringList titles;
    for (const qdq_reg_row& row : rows)
        if (row.kind == 'M') titles.append(QString::fromStdString(row.value));
    const QString chosen = choice->currentText().section(',', 0, 0);  // "Matrix A", of any size
    choice->clear();
    choice->addItems(titles);
    choice->setCurrentIndex(std::max(0, choice->findText(chosen, Qt::MatchStartsWith)));
    showMatrix();
    element = current();
    // The same element is still selected, so an unfinished entry may stay.
    if (element && element->label == edited) return;
    field->forget();  // what is typed was for an element that is gone, or elsewhere
    showElement();
}

void MatrixPane::showMatrix() {
    // Counts titles down: with index 1 the first 'M' row is passed and the second one stops the
    // loop. With no title at all the loop runs to the end and the table is emptied.
    int before = choice->currentIndex();
    size_t title = 0;
    while (title < rows.size() && (rows[title].kind != 'M' || before-- > 0)) ++title;
    if (title == rows.size()) return table->setRowCount(0);
    // Set before the table changes size, since that can move the current cell and so call
    // current(), which reads it.
    first = title + 1;
    size_t end = first;
    while (end < rows.size() && rows[end].kind == 'E') ++end;
    // At least 1, because it is a divisor below. The row count rounds up: 5 elements in 3 columns
    // need (5 + 2) / 3 = 2 rows.
    const int columns = std::max(rows[title].columns, 1);
    table->setColumnCount(columns);
    table->setRowCount((static_cast<int>(end - first) + columns - 1) / columns);
    for (size_t n = first; n < end; ++n) {
        const int place = static_cast<int>(n - first);
        const QString value = QString::fromStdString(rows[n].value);
        if (auto* cell = table->item(place / columns, place % columns))
            cell->setText(value);
        else
            table->setItem(place / columns, place % columns, new QTableWidgetItem(value));
    }
    table->resizeColumnsToContents();
    showElement();
}

// The reverse of the layout: row 1, column 1 of 3 columns is first + 4. A cell beyond the last
// element meets another title or the end of rows, and gives null. The pointer holds only until
// show() replaces rows.
const qdq_reg_row* MatrixPane::current() const {
    const int row = table->currentRow(), column = table->currentColumn();
    if (row < 0 || column < 0) return nullptr;
    const size_t place = first + static_cast<size_t>(row * table->columnCount() + column);
    return place < rows.size() && rows[place].kind == 'E' ? &rows[place] : nullptr;
}

void MatrixPane::showElement() {
    const auto* element = current();
    name->setText(element ? QString::fromStdString(element->label) : tr("Element"));
    // Without an element the field is empty and not writable.
    field->show(element ? QString::fromStdString(element->value) : QString(),
                element && element->writable);
}

}  // namespace qdq
