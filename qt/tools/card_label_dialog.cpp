/*
 * Lets the user edit the title and the five key labels of the calculator's card. The constructor
 * fills the fields from the bridge, and OK reads them back, compares them with what the card then
 * holds and writes only if there is a difference. The bridge judges the texts, so a refusal leaves
 * the dialog open with the user's input still in it.
 */
#include "tools/card_label_dialog.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "bridge/cards.h"
#include "message.h"
#include "tools/tool_host.h"

namespace qdq {

CardLabelDialog::CardLabelDialog(ToolHost& owner) : QDialog(owner.widget()), host(owner) {
    setWindowTitle(tr("Label Card"));
    const qdq_card_texts texts = qdq_card_texts_get(host.app()).value_or(qdq_card_texts());
    auto* form = new QFormLayout(this);
    title = new QLineEdit(QString::fromStdString(texts.title));
    title->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
    form->addRow(tr("Title"), title);
    for (size_t i = 0; i < labels.size(); ++i) {
        auto*& label = labels[i] = new QPlainTextEdit(QString::fromStdString(texts.labels[i]));
        label->setTabChangesFocus(true);
        label->setLineWrapMode(QPlainTextEdit::NoWrap);
        const int around = 2 * (label->frameWidth() + int(label->document()->documentMargin()));
        // Room for exactly the card's number of lines. With 2 lines, a line spacing of 15, a frame
        // of 1 and a margin of 4 the height is 2 * 15 + 2 * (1 + 4) = 40.
        label->setFixedHeight(texts.lines * label->fontMetrics().lineSpacing() + around);
        label->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        label->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        form->addRow(tr("Key %1").arg(QChar('A' + int(i))), label);
    }
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    form->addRow(buttons);
}

void CardLabelDialog::accept() {
    qdq_card_labels texts;
    for (size_t i = 0; i < labels.size(); ++i) texts[i] = labels[i]->toPlainText().toStdString();
    // Unchanged texts close the dialog at once, without a write and without calculatorChanged.
    const auto before = qdq_card_texts_get(host.app());
    if (before && before->title == title->text().toStdString() && before->labels == texts)
        return QDialog::accept();
    if (!qdq_card_label(host.app(), title->text().toStdString(), texts)) {
        showMessage(this, QMessageBox::Warning, tr("Label Card"),
                    tr("Check the line limit and use at most 79 UTF-8 bytes for the title and 39 "
                       "for each key."));
        return;
    }
    host.calculatorChanged();
    QDialog::accept();
}

}  // namespace qdq
