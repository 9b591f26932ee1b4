#include "tools/memory_pane.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "bridge/debugger.h"
#include "tools/mono_font.h"
#include "tools/register_pane.h"
#include "tools/text_pane.h"
#include "tools/tool_host.h"

namespace qdq {
namespace {

constexpr int pageSize = 16;

// The number that stands there; none when it is no address.
std::optional<int> hexadecimal(const QLineEdit* edit) {
    bool valid = false;
    const int number = edit->text().trimmed().toInt(&valid, 16);
    return valid && number >= 0 ? std::optional(number) : std::nullopt;
}

}  // namespace

MemoryPane::MemoryPane(ToolHost& owner, QWidget* parent) : QWidget(parent), host(owner) {
    page = new QLineEdit("000");
    formats = new QComboBox;
    auto* previous = new QPushButton(tr("Previous"));
    auto* next = new QPushButton(tr("Next"));
    text = new TextPane;
    auto* hint = new QLabel(tr("RAM address (hex) / 56-bit value (hex)"));
    hint->setWordWrap(true);
    address = new QLineEdit;
    address->setMaximumWidth(70);
    value = new QLineEdit;
    auto* writeButton = new QPushButton(tr("Write"));
    outcome = new QLabel;
    outcome->setWordWrap(true);
    outcome->hide();
    address->setObjectName("ramAddress");
    value->setObjectName("ramEdit");
    writeButton->setObjectName("ramWrite");
    outcome->setObjectName("ramNote");
    for (auto* button : {previous, next, writeButton}) button->setAutoDefault(false);
    for (auto* edit : {page, address, value}) edit->setFont(mono());

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    auto* choices = new QHBoxLayout;
    choices->addWidget(page, 1);
    choices->addWidget(formats);
    choices->addWidget(previous);
    choices->addWidget(next);
    auto* edit = new QHBoxLayout;
    edit->addWidget(hint, 1);
    edit->addWidget(address);
    edit->addWidget(value, 1);
    edit->addWidget(writeButton);
    column->addLayout(choices);
    column->addWidget(text, 1);
    column->addLayout(edit);
    column->addWidget(outcome);

    connect(page, &QLineEdit::editingFinished, this, &MemoryPane::refresh);
    connect(formats, &QComboBox::activated, this, &MemoryPane::refresh);
    connect(previous, &QPushButton::clicked, this, [this] { turn(-1); });
    connect(next, &QPushButton::clicked, this, [this] { turn(1); });
    connect(address, &QLineEdit::editingFinished, this, &MemoryPane::load);
    connect(value, &QLineEdit::returnPressed, this, &MemoryPane::write);
    connect(writeButton, &QPushButton::clicked, this, &MemoryPane::write);
}

void MemoryPane::forget() {
    formats->clear();
    outcome->hide();
    showDigits(*value, {});
}

void MemoryPane::refresh() {
    fillFormats(*formats, host.app());
    text->show(QString::fromStdString(qdq_debug_memory(host.app(), hexadecimal(page).value_or(0),
                                                       std::max(formats->currentIndex(), 0))));
    if (!value->isModified()) load();  // the calculator has gone on, or stands still only now
}

void MemoryPane::turn(int pages) {
    const int row = hexadecimal(page).value_or(0) / pageSize + pages;
    page->setText(QString("%1").arg(std::max(row, 0) * pageSize, 3, 16, QChar('0')).toUpper());
    refresh();
}

void MemoryPane::load() {
    const auto at = hexadecimal(address);
    const auto read = at ? qdq_debug_edit_read(host.app(), {true, 0, *at, false}) : std::nullopt;
    showDigits(*value, read ? QString::fromStdString(read->digits) : QString());
}

void MemoryPane::write() {
    const int at = hexadecimal(address).value_or(-1);
    const std::string typed = value->text().toStdString();
    const bool bytes = qdq_debug_capricorn(host.app());
    const bool done = bytes ? qdq_debug_write_bytes(host.app(), at, typed)
                            : qdq_debug_edit_write(host.app(), {true, 0, at, false}, typed);
    outcome->setText(done ? (bytes ? tr("Bytes written") : tr("Value written"))
                          : tr("Write rejected: hex bytes, into RAM, while stopped"));
    outcome->show();
    if (!done) return;
    value->setModified(false);
    emit written();
}

}  // namespace qdq
