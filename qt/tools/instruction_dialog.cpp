#include "tools/instruction_dialog.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QListWidget>
#include <algorithm>

#include "tools/mono_font.h"

namespace qdq {

QString instructionText(const qdq_pm_row& choice) {
    return QString::fromStdString(choice.codes + ": " + choice.label);
}

InstructionDialog::InstructionDialog(std::vector<qdq_pm_row> offered, const std::string& codes,
                                     QWidget* parent)
    : QDialog(parent), choices(std::move(offered)) {
    const auto own = std::ranges::find(choices, codes, &qdq_pm_row::codes);
    before = own == choices.end() ? -1 : int(own - choices.begin());
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(tr("Instruction"));
    words = new QLineEdit;
    words->setPlaceholderText(tr("Type to filter"));
    list = new QListWidget;
    list->setFont(mono());
    for (const auto& choice : choices) list->addItem(instructionText(choice));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    auto* column = new QVBoxLayout(this);
    column->addWidget(words);
    column->addWidget(list);
    column->addWidget(buttons);
    connect(words, &QLineEdit::textChanged, this, &InstructionDialog::filter);
    connect(list, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    filter();
}

void InstructionDialog::filter() {
    int first = -1;
    for (int n = 0; n < list->count(); ++n) {
        QListWidgetItem* item = list->item(n);
        item->setHidden(!item->text().contains(words->text(), Qt::CaseInsensitive));
        if (first < 0 && !item->isHidden()) first = n;
    }
    list->setCurrentRow(words->text().isEmpty() ? before : first);
}

std::string InstructionDialog::codes() const {
    const int row = list->currentRow();
    return row < 0 ? std::string() : choices[size_t(row)].codes;
}
QString InstructionDialog::typed() const { return words->text(); }

}  // namespace qdq
