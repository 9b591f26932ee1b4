/*
 * Lets the user pick a ready program from the books of a library file and have it keyed into the
 * calculator. refresh() gets the books into shown, and the box and the tree mirror it row by row,
 * so that selected() can use their rows as indexes. A change of book runs fillRows(), which ends
 * in describe(). Loading starts in loadSelected(), which gets a plan and puts its question to the
 * user, and ends in load().
 */
#include "tools/program_library_window.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QGuiApplication>
#include <QHeaderView>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSignalBlocker>
#include <QTreeWidget>

#include "command_line.h"
#include "message.h"

namespace qdq {
namespace {

// Gives an empty reference if there is no such file. The window can still be opened then, and
// refresh() tells the user where the library belongs.
qdq_programs_ref findLibrary(const QString& calculators) {
    const QString file = findBeside(calculators, "programs/library.xml");
    return file.isEmpty() ? qdq_programs_ref() : qdq_programs_open(file.toStdString());
}

}  // namespace

ProgramLibraryWindow::ProgramLibraryWindow(ToolHost& owner)
    : ToolWindow(owner, tr("Program Library"), {740, 560}),
      library(findLibrary(owner.calculators())) {
    books = new QComboBox;
    allModels = new QCheckBox(tr("Show programs for all models"));
    programs = new QTreeWidget;
    programs->setHeaderLabels({tr("Program"), tr("Size"), tr("Page")});
    programs->setRootIsDecorated(false);
    programs->header()->setStretchLastSection(false);
    programs->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    description = new QPlainTextEdit;
    description->setReadOnly(true);
    loadButton = new QPushButton(tr("Load"));
    status = new QLabel;
    status->setWordWrap(true);

    auto* column = new QVBoxLayout(this);
    auto* choosing = new QHBoxLayout;
    choosing->addWidget(new QLabel(tr("Book:")));
    choosing->addWidget(books, 1);
    column->addLayout(choosing);
    column->addWidget(allModels);
    column->addWidget(programs, 3);
    column->addWidget(description, 2);
    auto* loading = new QHBoxLayout;
    loading->addWidget(loadButton);
    loading->addWidget(status, 1);
    column->addLayout(loading);

    // currentIndexChanged comes from changes in code, too, which is why refresh() blocks it while
    // it fills the box.
    connect(books, &QComboBox::currentIndexChanged, this, &ProgramLibraryWindow::fillRows);
    connect(allModels, &QCheckBox::toggled, this, &ProgramLibraryWindow::refresh);
    connect(programs, &QTreeWidget::itemSelectionChanged, this, &ProgramLibraryWindow::describe);
    connect(loadButton, &QPushButton::clicked, this, &ProgramLibraryWindow::loadSelected);
}

void ProgramLibraryWindow::refresh() {
    const QVariant before = books->currentData();
    const auto* chosen = selected();
    // The index is copied now because chosen points into shown, which is replaced below. The book
    // is remembered by its id and the program by its index, as their rows move when the filter
    // changes.
    const int program = chosen ? chosen->index : -1;
    const bool all = allModels->isChecked();
    shown = qdq_programs_books(library.get(), app(), all);
    size_t total = 0;
    {
        // Unblocked, clear() and the first addItem() would run fillRows() with the box only partly
        // filled.
        const QSignalBlocker blocker(books);
        books->clear();
        for (const auto& book : shown) {
            total += book.programs.size();
            books->addItem(QString("%1 (%2)")
                               .arg(QString::fromStdString(book.title))
                               .arg(book.programs.size()),
                           QString::fromStdString(book.id));
        }
        // A book that is no longer listed gives -1, which max() turns into the first book.
        if (!shown.empty()) books->setCurrentIndex(std::max(0, books->findData(before)));
    }
    if (!library)
        status->setText(
            tr("No program library found. Put programs/library.xml beside the program "
               "and restart."));
    else if (!app())
        status->clear();
    else if (!shown.empty())
        status->setText(tr("%1 book(s), %2 programs for %3.")
                            .arg(shown.size())
                            .arg(total)
                            .arg(all ? tr("all models") : tr("this calculator")));
    else
        status->setText(all ? tr("The library has no listings.")
                            : tr("The library has no listings for this calculator. Choose Show "
                                 "programs for all models to browse every listing."));
    fillRows();
    // fillRows() has selected the first program. If the one selected before is in this book, it is
    // selected again, and as signals are not blocked here, describe() follows.
    const auto* rows = shown.empty() ? nullptr : &shown[size_t(books->currentIndex())].programs;
    for (size_t n = 0; rows && n < rows->size(); ++n)
        if ((*rows)[n].index == program) programs->setCurrentItem(programs->topLevelItem(int(n)));
}

// The tree is blocked while it is filled, so describe() has to be called by hand. It runs for an
// empty list as well, where it clears the text and disables the button.
void ProgramLibraryWindow::fillRows() {
    {
        const QSignalBlocker blocker(programs);
        programs->clear();
        if (const int book = books->currentIndex(); book >= 0)
            for (const auto& program : shown[size_t(book)].programs)
                programs->addTopLevelItem(new QTreeWidgetItem(
                    {QString::fromStdString(program.title), QString::fromStdString(program.size),
                     QString::fromStdString(program.page)}));
        if (programs->topLevelItemCount()) programs->setCurrentItem(programs->topLevelItem(0));
    }
    describe();
}

// Rows serve as indexes here, so the tree must keep the order of shown and must not be sorted. The
// pointer is good only until refresh() fills shown again.
const qdq_library_program* ProgramLibraryWindow::selected() const {
    const auto items = programs->selectedItems();
    if (books->currentIndex() < 0 || items.isEmpty()) return nullptr;
    return &shown[size_t(books->currentIndex())]
                .programs[size_t(programs->indexOfTopLevelItem(items.first()))];
}

// Empty fields leave no line behind: a program with the page 12 gets "Example on page 12.", and
// one without a page goes straight on to its remark.
void ProgramLibraryWindow::describe() {
    const auto* program = selected();
    loadButton->setEnabled(program);
    if (!program) return description->clear();
    const auto& book = shown[size_t(books->currentIndex())];
    std::string text = program->title;
    if (!program->page.empty())
        text +=
            tr("\nExample on page %1.").arg(QString::fromStdString(program->page)).toStdString();
    if (!program->remark.empty()) text += '\n' + program->remark;
    text += "\n\n" + book.title;
    for (const auto* line : {&book.part, &book.edition, &book.credit, &book.source})
        if (!line->empty()) text += '\n' + *line;
    if (!program->capacity.empty()) text += "\n\n" + program->capacity;
    if (!program->note.empty()) text += "\n\nNote: " + program->note;
    description->setPlainText(QString::fromStdString(text));
}

void ProgramLibraryWindow::loadSelected() {
    const auto* program = selected();
    // The bridge is asked for a plan even with nothing selected, and gets -1 as the index then.
    const int index = program ? program->index : -1;
    const auto plan = qdq_programs_plan(library.get(), app(), index);
    const QString text = QString::fromStdString(plan.text);
    if (plan.kind == qdq_plan::refused) {
        status->setText(tr("The program was not loaded; see the message."));
        showMessage(this, QMessageBox::Warning, windowTitle(), text);
        return;
    }
    // The answers hold the index and not the pointer, since shown may have been filled again by
    // the time the user answers.
    const std::function<void()> replace = [=, this] { load(index, true); };
    const std::function<void()> add = [=, this] { load(index, false); };
    // With may_clear the user decides: Yes replaces, No adds. Otherwise there is only Ok, which
    // adds for a plan of the kind adds and replaces for the rest.
    const bool choice = plan.kind == qdq_plan::may_clear, adds = plan.kind == qdq_plan::adds;
    host.ask(
        this, QMessageBox::Question, windowTitle(), text,
        choice ? Answers{{QMessageBox::Yes, replace}, {QMessageBox::No, add}, {QMessageBox::Cancel}}
               : Answers{{QMessageBox::Ok, adds ? add : replace}, {QMessageBox::Cancel}});
}

void ProgramLibraryWindow::load(int program, bool replace) {
    std::string message;
    // Kept as a function so that host.replaceCalculator() can decide whether it runs. It writes
    // message, which therefore stays empty if it was not called.
    const auto run = [&] {
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);  // all its keys are pressed now
        const bool done = qdq_programs_load(library.get(), app(), program, replace, message);
        QGuiApplication::restoreOverrideCursor();
        return done;
    };
    // What it replaces may have been typed just now, and be in no file.
    const bool loaded = replace ? host.replaceCalculator(run) : run();
    if (message.empty()) return;  // the user keeps what could not be saved
    const QString text = QString::fromStdString(message);
    // The host is told after a failure as well. The status is set afterwards, because a refresh()
    // that comes of this call would write its own line over it.
    host.calculatorChanged();
    status->setText(loaded ? text : tr("The listing was not keyed in; see the message."));
    showMessage(this, loaded ? QMessageBox::Information : QMessageBox::Warning, windowTitle(),
                text);
}

}  // namespace qdq
