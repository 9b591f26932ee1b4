#include "tools/instruction_dialog.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QListWidget>

#include "tools/mono_font.h"

namespace qdq {

QString instructionText(const qdq_pm_row& choice) {
    return QString::fromStdString(choice.codes + ": " + choice.label);
}

InstructionDialog::InstructionDialog(std::vector<qdq_pm_row> offered, QWidget* parent)
    : QDialog(parent), choices(std::move(offered)) {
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
    QListWidgetItem* first = nullptr;
    for (int n = 0; n < list->count(); ++n) {
        QListWidgetItem* item = list->item(n);
        item->setHidden(!item->text().contains(words->text(), Qt::CaseInsensitive));
        if (!first && !item->isHidden()) first = item;
    }
    list->setCurrentItem(first);
}

std::string InstructionDialog::codes() const {
    const int row = list->currentRow();
    return row < 0 ? std::string() : choices[size_t(row)].codes;
}
QString InstructionDialog::typed() const { return words->text(); }

}  // namespace qdq
