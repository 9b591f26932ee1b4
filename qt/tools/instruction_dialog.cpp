/*
 * Lets the user pick one instruction from a list that shrinks as words are typed. Each change of
 * the text runs filter(), which hides rows and moves the selection, and codes() reads the result
 * from the selected row. Rows of the list and entries of choices share their index, so the list
 * must not be sorted or thinned out.
 */
#include "tools/instruction_dialog.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QListWidget>
#include <QRegularExpression>
#include <algorithm>

#include "tools/mono_font.h"

namespace qdq {
namespace {

// As people type it: "rcl 7" for RCL 07.
QString plain(QString text) {
    // Drops zeros only where another digit follows: "07" becomes "7", "00" becomes "0", and "10"
    // stays.
    static const QRegularExpression zeros(R"(\b0+(?=\d))");
    return text.toLower().remove(zeros);
}

}  // namespace

// The codes are part of the text, so filter() finds an instruction by them as well as by its
// label.
QString instructionText(const qdq_pm_row& choice) {
    return QString::fromStdString(choice.codes + ": " + choice.label);
}

InstructionDialog::InstructionDialog(std::vector<qdq_pm_row> offered, const std::string& codes,
                                     QWidget* parent)
    : QDialog(parent), choices(std::move(offered)) {
    // Searches choices, because offered has been moved from.
    const auto own = std::ranges::find(choices, codes, &qdq_pm_row::codes);
    before = own == choices.end() ? -1 : int(own - choices.begin());
    // The dialog deletes itself, so it must be created with new, and codes() read before it is
    // gone.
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
    const QString typed = plain(words->text());
    int best = -1;
    bool whole = false;  // it is SIN, and not ASIN
    for (int n = 0; n < list->count(); ++n) {
        QListWidgetItem* item = list->item(n);
        item->setHidden(!plain(item->text()).contains(typed));
        const bool same = plain(QString::fromStdString(choices[size_t(n)].label)) == typed;
        // Takes the first visible row, then gives it up once for a label that matches entirely.
        // With "sin" typed and ASIN listed before SIN, best moves from ASIN to SIN and stays
        // there.
        if (!item->isHidden() && (best < 0 || (same && !whole))) best = n;
        whole |= same;
    }
    // A row of -1 clears the selection, and codes() is then empty.
    list->setCurrentRow(typed.isEmpty() ? before : best);
}

std::string InstructionDialog::codes() const {
    const int row = list->currentRow();
    return row < 0 ? std::string() : choices[size_t(row)].codes;
}
QString InstructionDialog::typed() const { return words->text(); }

}  // namespace qdq
