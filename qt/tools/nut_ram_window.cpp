#include "tools/nut_ram_window.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QInputDialog>
#include <QScrollBar>
#include <QShortcut>
#include <QTreeWidget>
#include <QTreeWidgetItemIterator>
#include <algorithm>
#include <tuple>

#include "tools/mono_font.h"

namespace qdq {
namespace {

enum : int { addressRole = Qt::UserRole, keyRole };  // by the key a row is found again

}  // namespace

NutRamWindow::NutRamWindow(ToolHost& owner)
    : ToolWindow(owner, tr("Nut RAM Editor"), {620, 560}), tree(new QTreeWidget) {
    tree->setHeaderLabels({tr("Address"), tr("Bytes"), tr("Name")});
    tree->setUniformRowHeights(true);
    tree->setFont(mono());
    tree->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    auto* column = new QVBoxLayout(this);
    column->addWidget(tree);
    connect(tree, &QTreeWidget::itemDoubleClicked, this, &NutRamWindow::edit);
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter}) {
        auto* shortcut = new QShortcut(key, tree);
        shortcut->setContext(Qt::WidgetShortcut);
        connect(shortcut, &QShortcut::activated, this, [this] {
            if (const auto* item = tree->currentItem()) edit(item);
        });
    }
    refreshEvery(250);
}

void NutRamWindow::refresh() {
    auto now = qdq_nut_ram_map(app());
    if (now == rows) return;
    const auto shape = [](const qdq_nut_ram_row& row) {
        return std::tie(row.depth, row.kind, row.place, row.text);
    };
    const bool sameShape = std::ranges::equal(now, rows, {}, shape, shape);
    rows = std::move(now);
    if (!sameShape) return build();
    QTreeWidgetItemIterator at(tree);
    for (const qdq_nut_ram_row& row : rows) (*at++)->setText(1, QString::fromStdString(row.data));
}

void NutRamWindow::build() {
    QHash<QString, bool> expanded;
    for (QTreeWidgetItemIterator at(tree); *at; ++at)
        expanded[(*at)->data(0, keyRole).toString()] = (*at)->isExpanded();
    const int scrolled = tree->verticalScrollBar()->value();
    const auto* chosen = tree->currentItem();
    const QString selected = chosen ? chosen->text(0) : QString();

    tree->setUpdatesEnabled(false);
    tree->clear();
    QList<QTreeWidgetItem*> above;  // the last row of each depth
    QList<QTreeWidgetItem*> parents;
    for (const qdq_nut_ram_row& row : rows) {
        const QString text = QString::fromStdString(row.text);
        auto* item = new QTreeWidgetItem(
            {QString::fromStdString(row.place), QString::fromStdString(row.data), text});
        if (row.address >= 0) item->setData(0, addressRole, row.address);
        item->setData(0, keyRole, QString("%1:%2").arg(QChar(row.kind)).arg(text));
        above.resize(std::min(above.size(), qsizetype(row.depth)));
        if (above.isEmpty()) {
            tree->addTopLevelItem(item);
        } else {
            if (!above.last()->childCount()) parents.append(above.last());
            above.last()->addChild(item);
        }
        above.append(item);
        if (!selected.isEmpty() && item->text(0) == selected) tree->setCurrentItem(item);
    }
    for (QTreeWidgetItem* item : parents) {
        const QString key = item->data(0, keyRole).toString();
        item->setExpanded(expanded.value(key, key.startsWith('G')));
    }
    tree->verticalScrollBar()->setValue(scrolled);
    tree->setUpdatesEnabled(true);
}

void NutRamWindow::edit(const QTreeWidgetItem* item) {
    const QVariant address = item->data(0, addressRole);
    if (!address.isValid()) return;
    refresh();  // the row may be of a moment ago, and is perhaps gone now
    const auto row = std::ranges::find(rows, address.toInt(), &qdq_nut_ram_row::address);
    if (row == rows.end()) return;
    const QString question = tr("Bytes of register %1:").arg(QString::fromStdString(row->place));
    const QString before = QString::fromStdString(row->data);
    bool accepted = false;
    const QString bytes = QInputDialog::getText(this, tr("Edit register"), question,
                                                QLineEdit::Normal, before, &accepted);
    if (!accepted || bytes == before) return;
    std::string error;
    if (qdq_nut_ram_set(app(), address.toInt(), bytes.toStdString(), error))
        host.calculatorChanged();
    else
        warn(QString::fromStdString(error));
}

}  // namespace qdq
