// The program as text: edited in place of the steps, and through the clipboard.
#include <QBoxLayout>
#include <QClipboard>
#include <QGuiApplication>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QStackedWidget>
#include <QTreeWidget>

#include "message.h"
#include "tools/mono_font.h"
#include "tools/program_memory_window.h"

namespace qdq {

QWidget* ProgramMemoryWindow::makeText() {
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins({});
    auto* row = new QHBoxLayout;
    addButton(row, tr("Cancel"), &ProgramMemoryWindow::cancelText);
    addButton(row, tr("Convert Text to Steps"), &ProgramMemoryWindow::convertText);
    row->addStretch();
    column->addLayout(row);
    text = new QPlainTextEdit;
    text->setFont(mono());
    text->setLineWrapMode(QPlainTextEdit::NoWrap);
    column->addWidget(text, 1);
    return page;
}

bool ProgramMemoryWindow::textMode() const { return pages->currentIndex() == 1; }
bool ProgramMemoryWindow::typed() const { return textMode() && text->document()->isModified(); }

// A text stays when another calculator comes. A draft that was given up is there until the window
// is shown again.
bool ProgramMemoryWindow::losesEdits(bool atEnd) const {
    return (edited() && calculator == host.serial()) || (atEnd && typed());
}

void ProgramMemoryWindow::showText() {
    const auto listing = qdq_pm_text(*editor);
    const bool first = hp41() && qdq_pm_catalog(app()).empty();  // there is nothing to show yet
    if (!listing && !first)
        return setStatus(QString::fromStdString(qdq_pm_unread_message(*editor)));
    beforeText = status->text();
    textOf = calculator;
    textSlot = qdq_pm_index(*editor);
    text->setPlainText(QString::fromStdString(listing.value_or("")));
    pages->setCurrentIndex(1);
    updateButtons();
    if (hp41()) setStatus(tr("Text line \"ABC\", append |-\"ABC\", raw bytes BYTES F2 41 42."));
    text->setFocus();
}

void ProgramMemoryWindow::leaveText() {
    pages->setCurrentIndex(0);
    updateButtons();
    steps->setFocus();
}

void ProgramMemoryWindow::cancelText() {
    leaveText();
    setStatus(beforeText);  // what is said of the text is over
    refresh();              // the calculator may have got another program meanwhile
}

void ProgramMemoryWindow::convertText() {
    const std::string typed = text->toPlainText().toStdString();
    if (textOf == calculator) return listingTaken(qdq_pm_convert(*editor, typed));
    // A calculator was opened meanwhile. An HP-41 shows its first program, which may not be the
    // text's. Others were read before they had their memory.
    if (hp41()) return listingTaken(qdq_pm_paste(*editor, typed));
    const int last = std::max(0, int(qdq_pm_catalog(app()).size()) - 1);
    qdq_pm_open(*editor, app(), std::clamp(textSlot, 0, last));
    programTaken(qdq_pm_convert(*editor, typed));
}

void ProgramMemoryWindow::listingTaken(bool taken) {
    if (taken) leaveText();
    updated(taken, -1);
    const QString errors = QString::fromStdString(qdq_pm_errors(*editor)).trimmed();
    if (!taken && !errors.isEmpty())
        showMessage(this, QMessageBox::Warning, tr("Listing errors"), errors);
}

void ProgramMemoryWindow::programTaken(bool taken) {
    replaces |= taken && !hp41();  // which adds it, and names those that go
    listingTaken(taken);
}

void ProgramMemoryWindow::pasteListing() {
    const QString listing = QGuiApplication::clipboard()->text();
    if (listing.isEmpty())
        return setStatus(tr("The clipboard text could not be read as a listing."));
    if (!textMode()) return programTaken(qdq_pm_paste(*editor, listing.toStdString()));
    text->insertPlainText(listing);  // where the cursor is
    text->setFocus();
}

void ProgramMemoryWindow::copyListing() {
    const auto listing = textMode() ? text->toPlainText().toStdString() : qdq_pm_text(*editor);
    if (!listing) return setStatus(QString::fromStdString(qdq_pm_unread_message(*editor)));
    QGuiApplication::clipboard()->setText(QString::fromStdString(*listing));
    setStatus(tr("Copied the listing."));
}

}  // namespace qdq
