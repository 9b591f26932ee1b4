/*
 * Shows a value in a line edit and guards what the user types over it. Three flags hold the state:
 * setEditing() sets editing, show() sets writable, and typing sets typed; offer() derives from
 * them what can be used. Emitting entered() does not clear typed, so the text stays until forget()
 * is called or edit mode ends.
 */
#include "tools/value_field.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

#include "tools/mono_font.h"

namespace qdq {

ValueField::ValueField(bool buttons)
    : edit(new QLineEdit),
      undo(new QPushButton(tr("Undo"))),
      set(new QPushButton(tr("Set"))),
      withButtons(buttons) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(edit, 1);
    edit->setFont(mono());
    // Room for all that a calculator can show, and none to spare for the buttons.
    edit->setMinimumWidth(QFontMetrics(mono()).horizontalAdvance("-1,234,567.890 "));
    for (auto* button : {undo, set}) {
        button->setAutoDefault(false);
        button->setFixedWidth(fontMetrics().horizontalAdvance(button->text()) + 20);
        row->addWidget(button);
    }
    const auto enter = [this] {
        if (editing && writable && typed) emit entered(edit->text());
    };
    connect(edit, &QLineEdit::returnPressed, this, enter);
    connect(set, &QPushButton::clicked, this, enter);
    // textEdited comes from the user's typing and not from setText(), so show() does not mark its
    // own value as typed.
    connect(edit, &QLineEdit::textEdited, this, [this] {
        typed = true;
        offer();
    });
    connect(undo, &QPushButton::clicked, this, [this] {
        // Comes before the signal, so that a receiver calling show() can already replace the text.
        forget();
        emit undone();
    });
    offer();
}

void ValueField::show(const QString& value, bool canBeChanged) {
    writable = canBeChanged;
    if (!typed && edit->text() != value) {
        edit->setText(value);
        edit->setCursorPosition(0);
    }
    offer();
}

void ValueField::setEditing(bool on) {
    editing = on;
    // The typed text itself stays in the line until the next show() replaces it.
    if (!on) typed = false;
    offer();
}

void ValueField::forget() {
    typed = false;
    offer();
}

void ValueField::selectAll() { edit->selectAll(); }

void ValueField::offer() {
    edit->setReadOnly(!editing || !writable);
    undo->setVisible(editing && withButtons);
    set->setVisible(editing && withButtons);
    undo->setEnabled(typed);
    set->setEnabled(writable && typed);  // what is shown is often rounded
}

}  // namespace qdq
