#include "tools/nut_ram_window.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QInputDialog>
#include <QScrollBar>
#include <QTreeWidget>
#include <QTreeWidgetItemIterator>

#include "bridge/memory.h"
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
}

void NutRamWindow::refresh() {
    QHash<QString, bool> expanded;
    for (QTreeWidgetItemIterator at(tree); *at; ++at)
        expanded[(*at)->data(0, keyRole).toString()] = (*at)->isExpanded();
    const int scrolled = tree->verticalScrollBar()->value();

    tree->setUpdatesEnabled(false);
    tree->clear();
    QList<QTreeWidgetItem*> above;  // the last row of each depth
    QList<QTreeWidgetItem*> parents;
    for (const qdq_nut_ram_row& row : qdq_nut_ram_map(app())) {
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
    bool accepted = false;
    const QString bytes = QInputDialog::getText(this, tr("Edit register"),
                                                tr("Bytes of register %1:").arg(item->text(0)),
                                                QLineEdit::Normal, item->text(1), &accepted);
    if (!accepted) return;
    std::string error;
    if (qdq_nut_ram_set(app(), address.toInt(), bytes.toStdString(), error))
        host.calculatorChanged();
    else
        host.error(windowTitle(), QString::fromStdString(error));
}

}  // namespace qdq
