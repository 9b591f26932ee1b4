/*
 * Lists the cards of the host's library, filtered by a search text, and shows or loads the current
 * one. calculatorReplaced fetches the rows, fillRows filters them and makes one current, and that
 * leads to select, which draws the preview at once and starts a timer. When the timer ends,
 * describe asks for the card's state, and only then can a button be enabled. The window gets
 * pointers into the table's rows, and these are good only until the next fetch.
 */
#include "tools/card_library_window.h"

#include <QAbstractTableModel>
#include <QBoxLayout>
#include <QCheckBox>
#include <QGuiApplication>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeView>
#include <algorithm>

#include "bridge/capabilities.h"
#include "bridge/cards.h"
#include "card_catalog.h"
#include "message.h"
#include "tools/card_commands.h"

namespace qdq {

// The rows that match what is searched for. Thousands of cards change with every letter typed, so
// nothing is made for a row before it is seen.
class CardTable : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    // Leaves the table without rows until find is called, as shown holds indices into the old rows
    // and must not outlive them. texts gets one lower-case entry for each entry of all, at the
    // same index.
    void take(const std::vector<qdq_card_row>& rows) {
        beginResetModel();
        shown.clear();
        all = rows;
        texts.clear();
        for (const auto& row : all) texts.append(QString::fromStdString(row.search).toLower());
        endResetModel();
    }
    // A row matches when its text contains each word, in whatever order and also inside longer
    // words: "Stat 41" looks for "stat" and "41". An empty search gives no words, so all_of holds
    // for each row and the whole list is shown.
    void find(const QString& wanted) {
        const QStringList words = wanted.toLower().simplified().split(' ', Qt::SkipEmptyParts);
        beginResetModel();
        shown.clear();
        for (size_t i = 0; i < all.size(); ++i)
            if (std::ranges::all_of(
                    words, [&](const QString& word) { return texts[qsizetype(i)].contains(word); }))
                shown.push_back(i);
        endResetModel();
    }
    const qdq_card_row* at(const QModelIndex& index) const {
        return index.isValid() ? &all[shown[size_t(index.row())]] : nullptr;
    }
    // Looks only through the rows that the filter lets through and gives the first match, or an
    // invalid index when there is none.
    template <class Value>
    QModelIndex indexOf(Value qdq_card_row::*field, const Value& value) const {
        for (size_t i = 0; i < shown.size(); ++i)
            if (all[shown[i]].*field == value) return index(int(i), 0);
        return {};
    }

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : int(shown.size());
    }
    int columnCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : 4;
    }
    QVariant data(const QModelIndex& index, int role) const override {
        const qdq_card_row* row = role == Qt::DisplayRole ? at(index) : nullptr;
        if (!row) return {};
        // The order here, the titles in headerData and the 4 in columnCount belong together; a new
        // column needs all three.
        const std::string* const columns[] = {&row->pac, &row->name, &row->title, &row->calculator};
        return QString::fromStdString(*columns[index.column()]);
    }
    QVariant headerData(int section, Qt::Orientation way, int role) const override {
        if (way != Qt::Horizontal || role != Qt::DisplayRole) return {};
        const QString titles[] = {CardLibraryWindow::tr("Pac"), CardLibraryWindow::tr("Card"),
                                  CardLibraryWindow::tr("Title"),
                                  CardLibraryWindow::tr("Calculator")};
        return titles[section];
    }

private:
    std::vector<qdq_card_row> all;
    QStringList texts;  // to search in
    // Indices into all, one for each table row: row n displays all[shown[n]].
    std::vector<size_t> shown;
};

namespace {
constexpr int tallest = 140, lowest = 60;
constexpr int settlingTime = 150;  // ms
}  // namespace

CardLibraryWindow::CardLibraryWindow(ToolHost& owner)
    : ToolWindow(owner, tr("Card Library"), {780, 540}), table(new CardTable(this)) {
    search = new QLineEdit;
    search->setPlaceholderText(tr("Search"));
    search->setMaxLength(255);
    search->setClearButtonEnabled(true);
    allModels = new QCheckBox(tr("All models"));
    cards = new QTreeView;
    cards->setModel(table);
    cards->setRootIsDecorated(false);
    cards->setUniformRowHeights(true);
    cards->setAllColumnsShowFocus(true);
    cards->header()->setStretchLastSection(false);
    cards->header()->setSectionResizeMode(2, QHeaderView::Stretch);
    // Limits how many rows are measured for a column's width, since fillRows does that after every
    // change of the search text.
    cards->header()->setResizeContentsPrecision(100);
    preview = new QLabel;
    preview->setAlignment(Qt::AlignCenter);
    // The picture is made to fit the label's width, so the label must not ask for the picture's
    // width, or the window could not be made narrower again.
    preview->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    preview->setMinimumHeight(lowest);
    status = new QLabel;
    status->setWordWrap(true);
    status->setTextFormat(Qt::PlainText);
    status->setMinimumHeight(48);
    showButton = new QPushButton(tr("Show card"));
    loadButton = new QPushButton(tr("Load card"));
    for (auto* button : {showButton, loadButton}) button->setAutoDefault(false);

    auto* column = new QVBoxLayout(this);
    auto* searching = new QHBoxLayout;
    auto* label = new QLabel(tr("Search"));
    label->setBuddy(search);
    searching->addWidget(label);
    searching->addWidget(search, 1);
    searching->addWidget(allModels);
    column->addLayout(searching);
    column->addWidget(cards, 1);
    column->addWidget(preview);
    column->addWidget(status);
    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(showButton);
    buttons->addWidget(loadButton);
    column->addLayout(buttons);

    settled.setSingleShot(true);
    settled.setInterval(settlingTime);
    connect(&settled, &QTimer::timeout, this, &CardLibraryWindow::describe);
    connect(search, &QLineEdit::textChanged, this, &CardLibraryWindow::fillRows);
    // The choice is an argument of qdq_cards_rows, so the rows must be fetched again, not just
    // filtered.
    connect(allModels, &QCheckBox::toggled, this, &CardLibraryWindow::calculatorReplaced);
    connect(cards->selectionModel(), &QItemSelectionModel::currentChanged, this,
            &CardLibraryWindow::select);
    connect(showButton, &QPushButton::clicked, this, &CardLibraryWindow::showSelected);
    connect(loadButton, &QPushButton::clicked, this, &CardLibraryWindow::loadSelected);
}

// The rows stay while the calculator does, with the selected card and what the status says of it.
void CardLibraryWindow::refresh() {
    if (about != host.serial() || !table->rowCount()) calculatorReplaced();
}

void CardLibraryWindow::calculatorReplaced() {
    about = host.serial();
    table->take(qdq_cards_rows(host.cards().get(), app(), allModels->isChecked()));
    fillRows();
}

void CardLibraryWindow::fillRows() {
    table->find(search->text());
    for (const int narrow : {0, 1, 3}) cards->resizeColumnToContents(narrow);
    if (table->rowCount()) {
        // The reset of the model drops the current row without a signal, so setting one here is
        // what calls select. If the last card is filtered out, the first row takes its place and
        // becomes the remembered one. A search without matches leaves selected alone, so clearing
        // the search finds the card again.
        const QModelIndex again =
            selected ? table->indexOf(&qdq_card_row::id, *selected) : QModelIndex();
        cards->setCurrentIndex(again.isValid() ? again : table->index(0, 0));
        return;
    }
    // Without rows no signal comes, so this call empties the preview and disables the buttons. It
    // also clears the status, hence the texts come after it.
    select();
    const QString problems = host.cards().message();
    if (!qdq_cards_total(host.cards().get()))
        status->setText(problems.isEmpty()
                            ? tr("No cards found. Put card collections in the cards folder beside "
                                 "the program and restart.")
                            : problems);
    else if (!app())
        status->clear();
    else if (!search->text().trimmed().isEmpty())
        status->setText(tr("No cards match your search."));
    else
        status->setText(tr("No cards for this calculator. Choose All models to see every card.") +
                        (problems.isEmpty() ? "" : "\n" + problems));
}

// Runs at each change of the current row, so the state is not asked for here. The buttons stay
// disabled until describe knows it, and each new selection starts the wait of settlingTime again.
void CardLibraryWindow::select() {
    updatePreview();
    showButton->setEnabled(false);
    loadButton->setEnabled(false);
    status->clear();
    settled.stop();
    const auto* row = table->at(cards->currentIndex());
    if (!row) return;
    selected = row->id;
    settled.start();
}

void CardLibraryWindow::describe() {
    // load calls this directly, and a timer still waiting would ask for the state a second time.
    settled.stop();
    const auto* row = table->at(cards->currentIndex());
    if (!row || !app()) return;
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);  // an HP-41 may read the card for it
    const qdq_card_state state = qdq_cards_state(host.cards().get(), app(), row->id);
    QGuiApplication::restoreOverrideCursor();
    loadButton->setText(QString::fromStdString(state.load_label));
    loadButton->setEnabled(state.can_load);
    showButton->setEnabled(state.can_show);
    // What had to be left out is told once, beside the first card.
    const QString problems = std::exchange(toldProblems, true) ? "" : host.cards().message();
    status->setText(QString::fromStdString(state.message) +
                    (problems.isEmpty() ? "" : "\n" + problems));
}

void CardLibraryWindow::resizeEvent(QResizeEvent* event) {
    ToolWindow::resizeEvent(event);
    updatePreview();
}

// When the user comes back to it, a manifest may be mended, and whatever was in the way of the card
// may be gone.
void CardLibraryWindow::changeEvent(QEvent* event) {
    ToolWindow::changeEvent(event);
    // The event comes both when the window becomes active and when it stops being so.
    if (event->type() != QEvent::ActivationChange || !isActiveWindow()) return;
    const auto* row = table->at(cards->currentIndex());
    // A copy, since calculatorReplaced throws away the rows that row points into. The search text,
    // not the id, tells whether the same card is current after the reload.
    const std::string before = row ? row->search : "";
    if (host.cards().follow()) {
        toldProblems = false;
        calculatorReplaced();
        // Other cards may have come or gone above it.
        row = table->at(cards->currentIndex());
        const QModelIndex again = table->indexOf(&qdq_card_row::search, before);
        if (row && row->search != before && again.isValid()) cards->setCurrentIndex(again);
    } else if (!loadButton->isEnabled() && table->at(cards->currentIndex())) {
        // Nothing has changed in the library, but a card that could not be loaded before is asked
        // about again.
        settled.start();
    }
}

// Fits the card into the label's width less 8, and into the height limit tallest. If a card were 4
// times as long as high, a label 808 wide would give 800 by 200, which is too high, so it becomes
// 560 by 140.
void CardLibraryWindow::updatePreview() {
    preview->clear();
    const auto* row = table->at(cards->currentIndex());
    const double lengthToHeight = qdq_card_proportion();
    int width = std::max(8, preview->width() - 8);
    int height = int(width / lengthToHeight + 0.5);
    if (height > tallest) {
        width = int(lengthToHeight * tallest);
        height = tallest;
    }
    preview->setFixedHeight(std::max(height, lowest));  // also without a card: nothing jumps
    if (!row) return;
    const double ratio = devicePixelRatioF();
    // The image is made in device pixels: at a ratio of 2, 560 by 140 becomes 1120 by 280.
    // setDevicePixelRatio below brings it back to its size in the layout.
    QImage image(int(width * ratio), int(height * ratio), QImage::Format_ARGB32_Premultiplied);
    if (!qdq_card_preview(host.cards().get(), row->id, image.width(), image.height(),
                          palette().color(QPalette::Window).rgb() & 0xFFFFFF,
                          reinterpret_cast<uint32_t*>(image.bits())))
        return;
    image.setDevicePixelRatio(ratio);
    preview->setPixmap(QPixmap::fromImage(image));
}

void CardLibraryWindow::showSelected() {
    const auto* row = table->at(cards->currentIndex());
    if (!row) return status->setText(tr("No card is selected."));
    std::string text;
    qdq_cards_show(host.cards().get(), app(), row->id, text);
    host.calculatorChanged();
    // Set last, since a refresh that calculatorChanged brings about could select a card anew and
    // clear the status.
    status->setText(QString::fromStdString(text));
}

// qdq_cards_offer has three outcomes: false refuses the card, with a reason or without; true with
// a text puts that text to the user as a question; true without a text loads at once.
void CardLibraryWindow::loadSelected() {
    const auto* row = table->at(cards->currentIndex());
    if (!row) return status->setText(tr("No card is selected."));
    std::string text;
    if (!qdq_cards_offer(host.cards().get(), app(), row->id, text))
        return status->setText(text.empty() ? tr("This card cannot be loaded.")
                                            : QString::fromStdString(text));
    if (text.empty()) return load(row->id);
    // The id is copied, as the rows may be fetched anew before the answer comes, and row would
    // then point to nothing.
    host.ask(this, QMessageBox::Question, loadButton->text(), QString::fromStdString(text),
             {{QMessageBox::Ok, [this, card = row->id] { load(card); }}, {QMessageBox::Cancel}});
}

void CardLibraryWindow::load(qdq_card_id card) {
    // At W/PRGM it is refused, and the card in the reader stays.
    if (!qdq_card_can_record(app()) && !cardMayGo(host, this)) return;
    std::string message;
    const auto run = [&] {
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
        const bool done = qdq_cards_load(host.cards().get(), app(), card, message);
        QGuiApplication::restoreOverrideCursor();
        return done;
    };
    // The program that it replaces may have been typed just now, and be in no file. An HP-41 keeps
    // those that it has.
    const bool adds = qdq_has_capability(app(), qdq_capability::hp41);
    // For an HP-41 run is called directly. Otherwise replaceCalculator gets it, and if it does not
    // call it, message is still empty below.
    const bool loaded = adds ? run() : host.replaceCalculator(run);
    if (message.empty()) return;  // the user keeps what could not be saved
    host.calculatorChanged();
    // Loading can change what the buttons may do. describe also writes the status, so the result
    // of the load is set after it.
    describe();
    const QString text = QString::fromStdString(message);
    if (!loaded) showMessage(this, QMessageBox::Warning, tr("Load card"), text);
    status->setText(text);
}

}  // namespace qdq
