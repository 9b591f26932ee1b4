#include "tools/module_browser.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSplitter>
#include <QTreeWidget>

#include "tools/tool_host.h"

namespace qdq {

ModuleBrowser::ModuleBrowser(ToolHost& owner, QWidget* parent) : QDialog(parent), host(owner) {
    setWindowTitle(tr("HP-41 Modules Browser"));
    resize(900, 560);
    filter = new QComboBox;
    filter->addItems({tr("All modules"), tr("HP's modules"), tr("Third-party modules")});
    search = new QLineEdit;
    search->setPlaceholderText(tr("Search name, author, description, functions"));
    search->setClearButtonEnabled(true);
    table = new QTreeWidget;
    table->setHeaderLabels({tr("Module"), tr("Kind"), tr("Author"), tr("Description")});
    table->setRootIsDecorated(false);
    table->setUniformRowHeights(true);
    table->header()->setStretchLastSection(true);
    details = new QPlainTextEdit;
    details->setReadOnly(true);
    select = new QPushButton(tr("Select"));
    auto* close = new QPushButton(tr("Close"));
    select->setDefault(true);
    close->setAutoDefault(false);

    auto* column = new QVBoxLayout(this);
    auto* top = new QHBoxLayout;
    top->addWidget(filter);
    top->addWidget(search, 1);
    column->addLayout(top);
    auto* parts = new QSplitter(Qt::Vertical);
    parts->addWidget(table);
    parts->addWidget(details);
    parts->setSizes({320, 200});
    column->addWidget(parts, 1);
    auto* bottom = new QHBoxLayout;
    bottom->addStretch();
    bottom->addWidget(select);
    bottom->addWidget(close);
    column->addLayout(bottom);

    connect(filter, &QComboBox::currentIndexChanged, this, &ModuleBrowser::refresh);
    connect(search, &QLineEdit::textChanged, this, &ModuleBrowser::refresh);
    connect(table, &QTreeWidget::currentItemChanged, this, &ModuleBrowser::showDetails);
    connect(table, &QTreeWidget::itemDoubleClicked, this, &ModuleBrowser::pick);
    connect(select, &QPushButton::clicked, this, &ModuleBrowser::pick);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
}

void ModuleBrowser::refresh() {
    table->clear();
    rows = qdq_module_catalog(host.app(), filter->currentIndex(), search->text().toStdString());
    for (const qdq_module_row& row : rows) {
        auto* item = new QTreeWidgetItem(
            {QString::fromStdString(row.title), row.hp ? tr("HP") : tr("Third party"),
             QString::fromStdString(row.author), QString::fromStdString(row.description)});
        if (!row.available)
            item->setForeground(0, palette().brush(QPalette::Disabled, QPalette::Text));
        table->addTopLevelItem(item);
    }
    for (int n = 0; n < 3; ++n) table->resizeColumnToContents(n);
    details->setPlaceholderText(rows.empty() ? tr("No modules match your search.")
                                             : tr("Choose a module to read about it."));
    showDetails();
}

const qdq_module_row* ModuleBrowser::current() const {
    const int row = table->indexOfTopLevelItem(table->currentItem());
    return row >= 0 ? &rows[size_t(row)] : nullptr;
}

void ModuleBrowser::showDetails() {
    const qdq_module_row* row = current();
    details->setPlainText(row ? QString::fromStdString(row->details) : QString());
    select->setEnabled(row && row->available);
}

void ModuleBrowser::pick() {
    const qdq_module_row* row = current();
    if (!row || !row->available) return;
    const QString file = QString::fromStdString(row->file);
    accept();
    emit picked(file);
}

}  // namespace qdq
