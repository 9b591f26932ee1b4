/*
 * Reads and writes single places in an HP-41's memory: a register, a flag or the ALPHA text. Each
 * line of the form has its own inputs and a Read and a Write button, built by row(), whose
 * handlers call the bridge. They end in finish(), which shows the problem or clears the status
 * line. Nothing is read until Read is pressed.
 */
#include "tools/memory_edit_window.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

#include "bridge/memory.h"
#include "tools/mono_font.h"

namespace qdq {
namespace {

// 14 hexadecimal digits are 56 bits, so a register fits in a uint64_t with its top 8 bits zero.
constexpr int registers = 1024, flags = 56, alphaLength = 24, digitsOfRegister = 14;

}  // namespace

MemoryEditWindow::MemoryEditWindow(ToolHost& owner)
    : ToolWindow(owner, tr("HP-41 Memory Editor")), status(outcomeLine()) {
    auto* form = new QFormLayout(this);
    form->addRow(tr("Register"), registerRow());
    form->addRow(tr("Flag"), flagRow());
    form->addRow(tr("Alpha"), alphaRow());
    form->addRow(status);
}

// The host is told only of a write that succeeded; a read changes nothing in the calculator.
void MemoryEditWindow::finish(const std::string& problem, bool written) {
    status->setText(QString::fromStdString(problem));
    if (written && problem.empty()) host.calculatorChanged();
}

namespace {

template <class Read, class Write>
QHBoxLayout* row(std::initializer_list<QWidget*> fields, const QString& readName,
                 const QString& writeName, Read read, Write write) {
    auto* layout = new QHBoxLayout;
    // Spin boxes keep their width, and the other fields take the space that is left.
    for (QWidget* field : fields) layout->addWidget(field, qobject_cast<QSpinBox*>(field) ? 0 : 1);
    auto* readButton = new QPushButton(readName);
    auto* writeButton = new QPushButton(writeName);
    for (auto* button : {readButton, writeButton}) {
        // Otherwise Enter in a field could press one of these buttons.
        button->setAutoDefault(false);
        layout->addWidget(button);
    }
    // The button is also the context, so the connection ends with it. The handlers hold copies of
    // the input pointers, as the functions that made them have long returned.
    QObject::connect(readButton, &QPushButton::clicked, readButton, read);
    QObject::connect(writeButton, &QPushButton::clicked, writeButton, write);
    return layout;
}

}  // namespace

QLayout* MemoryEditWindow::registerRow() {
    auto* number = new QSpinBox;
    number->setRange(0, registers - 1);
    number->setDisplayIntegerBase(16);
    number->setPrefix("0x");
    number->setFont(mono());  // it is as wide as 3FF, which would be narrower than 110
    auto* digits = new QLineEdit;
    digits->setPlaceholderText(tr("14 hexadecimal digits"));
    digits->setFont(mono());
    // Wider than the 14 digits, to leave room for the placeholder of 21 characters.
    digits->setMinimumWidth(digits->fontMetrics().horizontalAdvance(QString(22, '0')));
    const auto read = [=, this] {
        uint64_t value = 0;
        const std::string problem = qdq_mem_read_register(app(), number->value(), value);
        // Padded to full length: 0x1A appears as 12 zeros and "1A". After a failed read the field
        // keeps its text.
        if (problem.empty())
            digits->setText(QString("%1").arg(value, digitsOfRegister, 16, QChar('0')).toUpper());
        finish(problem, false);
    };
    const auto write = [=, this] {
        bool valid = false;
        const uint64_t value = digits->text().toULongLong(&valid, 16);
        // An empty field is not valid either. The length counts every character, so 15 digits are
        // refused even if the first is 0, and no value above 56 bits gets through.
        if (!valid || digits->text().size() > digitsOfRegister)
            return status->setText(tr("Enter up to 14 hexadecimal digits."));
        finish(qdq_mem_write_register(app(), number->value(), value), true);
    };
    return row({number, digits}, tr("Read"), tr("Write"), read, write);
}

QLayout* MemoryEditWindow::flagRow() {
    auto* number = new QSpinBox;
    number->setRange(0, flags - 1);
    auto* set = new QCheckBox(tr("Set"));
    const auto read = [=, this] {
        bool on = false;
        const std::string problem = qdq_mem_flag_read(app(), number->value(), on);
        // A failed read leaves the box alone, so its state is then not that of the flag.
        if (problem.empty()) set->setChecked(on);
        finish(problem, false);
    };
    const auto write = [=, this] {
        finish(qdq_mem_flag_write(app(), number->value(), set->isChecked()), true);
    };
    return row({number, set}, tr("Read"), tr("Write"), read, write);
}

QLayout* MemoryEditWindow::alphaRow() {
    auto* text = new QLineEdit;
    // The limit holds for text that is read as well, since the field cuts longer text off.
    text->setMaxLength(alphaLength);
    const auto read = [=, this] {
        std::string alpha;
        const std::string problem = qdq_mem_alpha_read(app(), alpha);
        if (problem.empty()) text->setText(QString::fromStdString(alpha));
        finish(problem, false);
    };
    const auto write = [=, this] {
        finish(qdq_mem_alpha_write(app(), text->text().toStdString()), true);
    };
    return row({text}, tr("Read"), tr("Write"), read, write);
}

}  // namespace qdq
