/*
 * Shows a program as steps, lets them be edited as a draft, and writes the draft to the calculator
 * on Apply. The draft, its history and its messages are kept in editor, which the widgets mirror.
 * viewProgram() opens a program there. Step commands go through edit() to updated(), which fills
 * the rows again and shows the editor's message. The rules of the buttons are evaluated only in
 * updateButtons(), so it has to follow changes of page, selection or draft. While the calculator
 * stays the same, refresh() spares typed text and unapplied edits.
 */
#include "tools/program_memory_window.h"

#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QCompleter>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QShortcut>
#include <QSignalBlocker>
#include <QStackedWidget>
#include <QTimer>
#include <QTreeWidget>

#include "message.h"
#include "tools/instruction_dialog.h"
#include "tools/mono_font.h"

namespace qdq {

ProgramMemoryWindow::ProgramMemoryWindow(ToolHost& owner)
    : ToolWindow(owner, tr("Program Memory"), {760, 520}), editor(qdq_pm_create()) {
    const auto steady = [this] { return !textMode(); };
    const auto editable = [this] { return !textMode() && open(); };
    // The rules are kept after the constructor has returned, so they copy these functions instead
    // of referring to them.
    const auto selected = [=, this] { return editable() && selectedRow() >= 0; };

    auto* column = new QVBoxLayout(this);
    auto* choosing = new QHBoxLayout;
    programLabel = new QLabel(tr("Program"));
    programs = new QComboBox;
    programs->setMinimumWidth(220);
    choosing->addWidget(programLabel);
    choosing->addWidget(programs, 1);
    newButton = addButton(choosing, tr("New..."), &ProgramMemoryWindow::newProgram,
                          [=, this] { return editable() && !edited(); });
    column->addLayout(choosing);

    auto* listing = new QHBoxLayout;
    addButton(listing, tr("Edit as Text"), &ProgramMemoryWindow::showText, steady);
    addButton(listing, tr("Import..."), &ProgramMemoryWindow::importFile);
    addButton(listing, tr("Export..."), &ProgramMemoryWindow::exportFile);
    allButton = addButton(listing, tr("Export All..."), &ProgramMemoryWindow::exportAll);
    addButton(listing, tr("Copy"), &ProgramMemoryWindow::copyListing);
    addButton(listing, tr("Paste"), &ProgramMemoryWindow::pasteListing);
    listing->addStretch();
    column->addLayout(listing);

    pages = new QStackedWidget;
    // The order counts: textMode() takes page 1 for the text, and leaveText() goes back to page 0.
    pages->addWidget(makeSteps());
    pages->addWidget(makeText());
    column->addWidget(pages, 1);

    auto* editing = new QHBoxLayout;
    addButton(editing, tr("&Reload"), &ProgramMemoryWindow::reloadIfWanted, steady);
    instructions = new QComboBox;
    instructions->setMinimumWidth(240);
    instructions->setEditable(true);
    // What is typed here only searches the list. Without NoInsert, Enter would add it as an entry
    // that has no counterpart in choices.
    instructions->setInsertPolicy(QComboBox::NoInsert);
    instructions->setCompleter(new QCompleter(instructions->model(), instructions));
    instructions->completer()->setCaseSensitivity(Qt::CaseInsensitive);
    instructions->completer()->setCompletionMode(QCompleter::PopupCompletion);
    instructions->completer()->setFilterMode(Qt::MatchContains);
    instructions->lineEdit()->installEventFilter(this);
    editing->addWidget(instructions, 1);
    addButton(editing, tr("&Insert Step"), &ProgramMemoryWindow::insertStep, editable);
    addButton(editing, tr("&Change Step"), &ProgramMemoryWindow::changeStep, selected);
    addButton(editing, tr("Re&move Step"), &ProgramMemoryWindow::removeStep, selected);
    undoButton = addButton(editing, tr("&Undo"), &ProgramMemoryWindow::undoStep, [=, this] {
        return editable() && !qdq_pm_history_label(*editor, false).empty();
    });
    redoButton = addButton(editing, tr("Red&o"), &ProgramMemoryWindow::redoStep, [=, this] {
        return editable() && !qdq_pm_history_label(*editor, true).empty();
    });
    addButton(editing, tr("&Apply"), &ProgramMemoryWindow::applySteps, editable);
    column->addLayout(editing);

    status = new QLabel;
    status->setWordWrap(true);
    status->setTextInteractionFlags(Qt::TextSelectableByMouse);
    status->setAlignment(Qt::AlignTop);
    status->setMinimumHeight(2 * status->fontMetrics().lineSpacing());  // buttons stay in place
    column->addWidget(status);

    // activated comes from the user alone. The setCurrentIndex() in showPrograms() therefore does
    // not open a program.
    connect(programs, &QComboBox::activated, this, &ProgramMemoryWindow::chooseProgram);
    const auto onKey = [this](const char* keys, auto run) {
        connect(new QShortcut(QKeySequence(keys), this), &QShortcut::activated, this, run);
    };
    // click() does nothing on a disabled button, so the shortcuts obey the same rules, and it also
    // sends pressed, which closes an open cell first.
    onKey("Ctrl+Z", [this] { undoButton->click(); });
    onKey("Ctrl+Y", [this] { redoButton->click(); });
    onKey("F2", [this] { editCodes(selectedRow()); });
    updateButtons();
}

// The work is split between press and click. The press takes the focus from an open cell, which
// hands its codes to codesEdited(), and the click runs the command unless those codes were
// refused. A button without a rule is not touched by updateButtons().
QPushButton* ProgramMemoryWindow::addButton(QBoxLayout* row, const QString& label,
                                            void (ProgramMemoryWindow::*run)(),
                                            std::function<bool()> rule) {
    auto* button = new QPushButton(label);
    button->setAutoDefault(false);
    connect(button, &QPushButton::pressed, this, [this] {
        // Alt and a letter leaves a cell open, whose text belongs to the draft.
        if (steps->isAncestorOf(QApplication::focusWidget())) steps->setFocus();
        // Copied at the press, because the timer in codesEdited() resets codesRefused, usually
        // before the mouse button is released.
        stopped = codesRefused;
    });
    connect(button, &QPushButton::clicked, this, [this, run] {
        if (!stopped) (this->*run)();
    });
    if (rule) rules.emplace_back(button, std::move(rule));
    row->addWidget(button);
    return button;
}

QWidget* ProgramMemoryWindow::makeSteps() {
    steps = new QTreeWidget;
    steps->setHeaderLabels({tr("Step"), tr("Codes"), tr("Instruction")});
    steps->setRootIsDecorated(false);
    steps->setUniformRowHeights(true);
    steps->setFont(mono());
    steps->setEditTriggers(QTreeWidget::NoEditTriggers);  // only codes can be typed
    steps->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    steps->setColumnWidth(1, 180);
    // continued says that the next insertion goes on from the last one. Another selection ends
    // that.
    connect(steps, &QTreeWidget::itemSelectionChanged, this, [this] {
        continued = false;
        updateButtons();
    });
    // A click on the row that is already selected changes no selection, but is to end the run of
    // insertions, too.
    connect(steps, &QTreeWidget::itemClicked, this, [this] { continued = false; });
    // itemChanged also comes when code sets a cell, so fillRows() blocks the signals of the list.
    connect(steps, &QTreeWidget::itemChanged, this, &ProgramMemoryWindow::codesEdited);
    connect(steps, &QTreeWidget::itemDoubleClicked, this,
            [this](QTreeWidgetItem* item, int column) {
                const int row = steps->indexOfTopLevelItem(item);
                if (column == 1) editCodes(row);
                if (column == 2) chooseInstruction(row);
            });
    return steps;
}

void ProgramMemoryWindow::setStatus(const QString& message) { status->setText(message); }

// A click into the instructions' box selects what is there, which makes place for another.
bool ProgramMemoryWindow::eventFilter(QObject* watched, QEvent* event) {
    const QString chosen = instructions->itemText(instructions->currentIndex());
    // Selects only while the text is still that of the current entry, so a click into a half typed
    // search just moves the cursor.
    if (event->type() == QEvent::MouseButtonRelease && instructions->currentText() == chosen)
        instructions->lineEdit()->selectAll();
    return ToolWindow::eventFilter(watched, event);
}

// The calculator's own keys may have changed its programs, and what follows goes by their places.
void ProgramMemoryWindow::changeEvent(QEvent* event) {
    ToolWindow::changeEvent(event);
    // The event comes when the window loses its place in front as well, hence the second test.
    if (event->type() == QEvent::ActivationChange && isActiveWindow()) refresh();
}

void ProgramMemoryWindow::refresh() {
    if (!app()) {
        qdq_pm_close(*editor);
        return hide();
    }
    // Another calculator, or an editor with nothing open, means a reload in any case. With the
    // same calculator it takes an outdated program and neither typed text nor edits. Otherwise
    // just the list of programs is compared.
    const bool same = calculator == host.serial() && open();
    if (!same || (!typed() && !edited() && qdq_pm_outdated(*editor, app()))) return reload();
    showPrograms();
}

void ProgramMemoryWindow::letGo() {
    // calculator keeps the old serial number, so the next refresh() still sees that another one
    // has come.
    if (calculator != host.serial()) qdq_pm_close(*editor);
}

void ProgramMemoryWindow::reload() {
    if (!app()) return;
    // Compared before the new serial number is stored. The box is then emptied, so that a name
    // from the old calculator does not lead chooseProgram() to a program of the new one.
    const bool another = calculator != host.serial();
    calculator = host.serial();
    if (another) programs->clear();
    // A program with a known origin is opened again at that place. With -1 the box decides.
    const int origin = another ? -1 : qdq_pm_origin(*editor);
    origin < 0 ? chooseProgram() : viewProgram(origin);
}

void ProgramMemoryWindow::reloadIfWanted() {
    if (!edited()) return reload();
    host.ask(
        this, QMessageBox::Question, windowTitle(),
        tr("Reload gives up the edits that were not applied. Copy keeps them in the clipboard. "
           "Continue?"),
        {{QMessageBox::No}, {QMessageBox::Yes, [this] { reload(); }}});
}

// The list may be older than the programs in the calculator: what counts is the name that was
// chosen, and the row only among programs of one name.
void ProgramMemoryWindow::chooseProgram() {
    // Cuts at the last " (", so a name may contain one itself: "A (B) (12)" gives "A (B)". Without
    // any, left(-1) gives the whole text.
    const auto name = [](const QString& listed) { return listed.left(listed.lastIndexOf(" (")); };
    const QString chosen = name(programs->currentText());
    int program = std::max(0, programs->currentIndex());
    QStringList names;
    for (const auto& one : qdq_pm_catalog(app())) names << name(QString::fromStdString(one));
    // If row 1 was B and the calculator now has A, X, B, the name leads to row 2. If the row still
    // has the chosen name it stays, which keeps programs of the same name apart.
    if (names.value(program) != chosen && names.contains(chosen))
        program = int(names.indexOf(chosen));
    viewProgram(std::clamp(program, 0, std::max(0, int(names.size()) - 1)));
}

void ProgramMemoryWindow::viewProgram(int program) {
    const auto kind = qdq_pm_kind(app());
    const bool several = kind == qdq_program_kind::hp41 || kind == qdq_program_kind::hp95c;
    programLabel->setVisible(several);
    programs->setVisible(several);
    newButton->setVisible(hp41());
    allButton->setVisible(hp41());
    qdq_pm_open(*editor, app(), program);
    // The editor now holds what the calculator has, so applying it no longer takes the place of a
    // different program.
    replaces = false;
    fillChoices();
    fillRows();
    setStatus(beforeText = QString::fromStdString(qdq_pm_message(*editor)));
    // A typed text stays. One without changes is replaced by that of the program just opened, and
    // leaving the page first means that the steps show if there is no text to be had.
    if (!textMode() || typed()) return;
    leaveText();
    showText();
}

void ProgramMemoryWindow::fillChoices() {
    choices = qdq_pm_choices(*editor);
    instructions->clear();
    // This entry moves the others by one: choices[n] is entry n + 1, which pickedChoice() takes
    // back.
    instructions->addItem(tr("Choose an instruction…"));
    for (const auto& choice : choices) instructions->addItem(instructionText(choice));
    instructions->setCurrentIndex(0);
}

void ProgramMemoryWindow::fillRows() {
    // Without this, clearing the list would reach the handlers of the selection while the rows are
    // being replaced.
    const QSignalBlocker blocker(steps);
    steps->clear();
    const bool lettered = qdq_pm_kind(app()) == qdq_program_kind::hp95c;
    int number = 0;
    for (const auto& row : qdq_pm_rows(*editor)) {
        ++number;
        // With lettered programs, step 7 of the program at index 1 is B-007; elsewhere it is
        // plainly 7.
        const QString step = lettered ? QString("%1-%2")
                                            .arg(QChar('A' + qdq_pm_index(*editor)))
                                            .arg(number, 3, 10, QChar('0'))
                                      : QString::number(number);
        auto* item = new QTreeWidgetItem(
            steps, {step, QString::fromStdString(row.codes), QString::fromStdString(row.label)});
        // editItem() needs this flag. Since the edit triggers are off, a cell opens only through
        // editCodes().
        item->setFlags(item->flags() | Qt::ItemIsEditable);
    }
    // An HP-41's texts have up to 16 codes.
    const int codes = static_cast<QAbstractItemView*>(steps)->sizeHintForColumn(1);
    steps->setColumnWidth(1, std::max(codes, steps->columnWidth(1)));
    steps->viewport()->update();  // with the keyboard's focus, Qt left the old steps there
    updateButtons();
}

void ProgramMemoryWindow::updateButtons() {
    for (const auto& [button, rule] : rules) button->setEnabled(rule());
    instructions->setEnabled(!textMode() && open());
    const auto tip = [](const QString& what, const std::string& label) {
        return label.empty() ? what : what + ' ' + QString::fromStdString(label);
    };
    undoButton->setToolTip(tip(tr("Undo"), qdq_pm_history_label(*editor, false)));
    redoButton->setToolTip(tip(tr("Redo"), qdq_pm_history_label(*editor, true)));
    showPrograms();
}

// Those of the calculator, and the one that is shown here if it has not got that yet.
void ProgramMemoryWindow::showPrograms() {
    QStringList names;
    for (const auto& name : qdq_pm_catalog(app())) names << QString::fromStdString(name);
    int shown = qdq_pm_index(*editor);
    // A program that is not yet in the calculator is listed behind the others: with 3 in the
    // catalog it gets row 3.
    if (const auto name = qdq_pm_new_name(*editor); !name.empty()) {
        shown = int(names.size());
        names << QString::fromStdString(name);
    }
    QStringList listed;
    for (int n = 0; n < programs->count(); ++n) listed << programs->itemText(n);
    // This runs at each refresh, so the box is left alone as long as the names are the same.
    if (listed != names) {
        programs->clear();
        programs->addItems(names);
    }
    programs->setCurrentIndex(shown);
    // Another choice would open a program in the editor that holds the draft, so the box is locked
    // while there are edits.
    programs->setEnabled(!textMode() && !edited() && programs->count());
}

// A row of -1 selects nothing. A row past the end becomes the last one: after the removal of row 4
// of 5, row 3 is selected. The message is shown whether or not something changed, as it also tells
// why an edit failed.
void ProgramMemoryWindow::updated(bool changed, int row) {
    if (changed) {
        fillRows();
        row = std::min(row, steps->topLevelItemCount() - 1);
        if (row >= 0) {
            steps->setCurrentItem(steps->topLevelItem(row));
            steps->scrollToItem(steps->currentItem());
        }
    }
    setStatus(QString::fromStdString(qdq_pm_message(*editor)));
}

bool ProgramMemoryWindow::edit(const char* command, int row, const std::string& codes) {
    const bool changed = qdq_pm_edit(*editor, command, row, codes);
    // The editor is asked for the place after the edit, since that decides which row is to be
    // selected.
    updated(changed, qdq_pm_place(*editor));
    return changed;
}

int ProgramMemoryWindow::selectedRow() const {
    const auto items = steps->selectedItems();
    return items.isEmpty() ? -1 : steps->indexOfTopLevelItem(items.first());
}

// Returns an index into choices, or -1 for the first entry and for text that is not found. The
// current entry is tried first, so that of two entries with the same text the picked one counts.
// Otherwise the whole text must match, but not its case: "sin" finds "SIN".
int ProgramMemoryWindow::pickedChoice() const {
    const QString typed = instructions->currentText();
    const int current = instructions->currentIndex();
    if (current >= 0 && instructions->itemText(current) == typed) return current - 1;
    return std::max(0, instructions->findText(typed, Qt::MatchFixedString)) - 1;
}

void ProgramMemoryWindow::insertStep() {
    const int choice = pickedChoice(), row = selectedRow();
    if (choice < 0) return setStatus(tr("Choose an instruction."));
    // Within a run the row behind the selected one is passed on, so that steps follow each other.
    // continued must be set after edit(), because the selection made in updated() clears it. A
    // failed insertion ends the run.
    continued = edit("insert", continued ? row + 1 : row, choices[size_t(choice)].codes);
}

void ProgramMemoryWindow::changeStep() {
    const int choice = pickedChoice();
    if (choice < 0) return setStatus(tr("Choose an instruction."));
    edit("replace", selectedRow(), choices[size_t(choice)].codes);
}

void ProgramMemoryWindow::removeStep() { edit("delete", selectedRow(), {}); }

// The selected row is read before the list is filled again, so the selection stays at its place or
// moves to the new last row.
void ProgramMemoryWindow::undoStep() { updated(qdq_pm_history(*editor, false), selectedRow()); }
void ProgramMemoryWindow::redoStep() { updated(qdq_pm_history(*editor, true), selectedRow()); }

void ProgramMemoryWindow::applySteps() {
    if (!open()) return;
    const auto apply = [this] {
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);  // all its keys are pressed now
        const bool done = qdq_pm_apply(*editor);
        QGuiApplication::restoreOverrideCursor();
        return done;
    };
    // The program that gives way may be in no file, and Undo ends with this window.
    const bool applied = replaces ? host.replaceCalculator(apply) : apply();
    if (!applied) return updated(false, -1);
    replaces = false;
    const QString outcome = QString::fromStdString(qdq_pm_message(*editor));
    // Applying is not to end a run of insertions, but the selection in updated() would, so the
    // value is put back afterwards.
    const bool continues = continued;
    updated(true, selectedRow());
    continued = continues;
    setStatus(outcome);
    steps->setFocus();
    host.calculatorChanged();
}

void ProgramMemoryWindow::editCodes(int row) {
    // F2 without a selection arrives here with row -1.
    if (!textMode() && open() && row >= 0) steps->editItem(steps->topLevelItem(row), 1);
}

void ProgramMemoryWindow::codesEdited(QTreeWidgetItem* item, int column) {
    if (calculator != host.serial()) return;  // it went while the cell was open
    const int row = steps->indexOfTopLevelItem(item);
    const auto rows = qdq_pm_rows(*editor);
    if (column != 1 || row < 0 || size_t(row) >= rows.size()) return;
    const std::string codes = item->text(1).toStdString();
    // Leaving a cell unchanged must not become a step in the history.
    if (codes == rows[size_t(row)].codes) return;
    // Stays set until the timer fires, so that a button whose press closed the cell can see it.
    // The rows are filled again even after a refusal, which puts the old codes back into the cell.
    codesRefused = !qdq_pm_edit(*editor, "replace", row, codes);
    // The list is filled anew, which must wait for the cell that is still open.
    QTimer::singleShot(0, this, [this, row] {
        codesRefused = false;
        updated(true, row);
    });
}

void ProgramMemoryWindow::chooseInstruction(int row) {
    const auto rows = qdq_pm_rows(*editor);
    if (!open() || row < 0 || size_t(row) >= rows.size()) return;
    const std::string before = rows[size_t(row)].codes;
    auto* dialog = new InstructionDialog(choices, before, this);
    connect(dialog, &QDialog::accepted, this, [=, this] {
        const std::string codes = dialog->codes();
        // Choosing the instruction that is already there makes no edit, and so no entry for Undo.
        if (codes == before) return;
        if (!codes.empty())
            edit("replace", row, codes);
        else if (hp41() && !dialog->typed().isEmpty())
            edit("replace", row, '=' + dialog->typed().toStdString());
        else
            setStatus(tr("Choose an instruction from the filtered list."));
    });
    dialog->open();
}

void ProgramMemoryWindow::newProgram() {
    auto* dialog = new QDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle(tr("New Program"));
    auto* name = new QLineEdit;
    auto* message = new QLabel;
    message->setWordWrap(true);
    message->setTextFormat(Qt::PlainText);
    message->setMinimumHeight(40);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    auto* create = buttons->addButton(tr("Create"), QDialogButtonBox::AcceptRole);
    auto* column = new QVBoxLayout(dialog);
    column->addWidget(new QLabel(tr("Program name (optional)")));
    column->addWidget(name);
    column->addWidget(message);
    column->addWidget(buttons);
    create->setDefault(true);  // of the dialog that it is in only now
    connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    connect(buttons, &QDialogButtonBox::accepted, this, [=, this] {
        // If the editor refuses, the dialog stays open with the reason in it, and the name can be
        // corrected.
        if (!qdq_pm_new_program(*editor, name->text().toStdString()))
            return message->setText(QString::fromStdString(qdq_pm_message(*editor)));
        // Selects the second row, or the first if there is just one.
        updated(true, 1);
        instructions->setCurrentIndex(0);
        dialog->accept();
    });
    dialog->open();
}

}  // namespace qdq
