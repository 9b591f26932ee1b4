/*
 * Draws a debugger's rows as a flat tree and reports which one the user makes current. show and
 * select block signals, so positionChosen comes only from a choice in the list, and the owner can
 * call both in answer to it without a loop.
 */
#include "tools/code_list.h"

#include <QHeaderView>
#include <QSignalBlocker>

#include "tools/mono_font.h"

namespace qdq {
namespace {

QString marker(bool here, char mark) {
    return QString(here ? "▶" : "") + (mark == '*' ? "●" : mark == '-' ? "○" : "");
}

}  // namespace

CodeList::CodeList(QWidget* parent) : QTreeWidget(parent) {
    setHeaderLabels({"", tr("Location"), tr("Operation"), tr("Codes")});
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setFont(mono());
    header()->setStretchLastSection(false);
    header()->setSectionResizeMode(0, QHeaderView::Fixed);
    header()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
    header()->setSectionResizeMode(2, QHeaderView::Stretch);
    header()->setSectionResizeMode(3, QHeaderView::ResizeToContents);
    setColumnWidth(0, fontMetrics().horizontalAdvance(marker(true, '*')) + 24);
    connect(this, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
        if (!item) return;
        // Items and shown are built together, so an index into one is good for the other.
        const Row& row = shown[indexOfTopLevelItem(item)];
        emit positionChosen(row.stops ? std::optional(row.at) : std::nullopt);
    });
}

// A viewport of 540 with rows of 18 gives 30, and a low one still gives 20. An empty list has no
// row to measure, so it gives 20 too.
int CodeList::rowsInView() const {
    constexpr int fewest = 20;
    const int height = topLevelItemCount() ? visualItemRect(topLevelItem(0)).height() : 0;
    return height > 0 ? std::max(fewest, viewport()->height() / height) : fewest;
}

void CodeList::show(const QList<Row>& rows, std::optional<Position> current) {
    const QSignalBlocker blocker(this);
    if (rows != shown) {
        clear();
        shown = rows;
        for (const Row& row : rows)
            addTopLevelItem(new QTreeWidgetItem({"", row.place, row.text, row.codes}));
        // Rows that were laid out while painting would keep their old picture.
        viewport()->update();
    }
    for (int n = 0; n < shown.size(); ++n) {
        const bool here = current == shown[n].at;
        topLevelItem(n)->setText(0, marker(here, shown[n].mark));
        // Scrolls only when the machine has moved, so that repeated calls with the same position
        // leave the user's scrolling alone.
        if (here && current != standing) scrollToItem(topLevelItem(n));
    }
    standing = current;
}

void CodeList::select(std::optional<Position> position) {
    const QSignalBlocker blocker(this);
    // No position leaves the selection as it is, while one that is in no row clears it.
    if (!position) return;
    for (int n = 0; n < shown.size(); ++n)
        if (shown[n].at == position) return setCurrentItem(topLevelItem(n));
    setCurrentItem(nullptr);
}

}  // namespace qdq
