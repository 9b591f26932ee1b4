/*
 * Loads files for the HP-75 out of one file of the computer. loadHp75Program() reads the
 * container, lets the user mark entries in the dialog unless there is a single loadable one, asks
 * about each marked entry that is already in memory, and then loads what is still marked. The
 * marks are matched to the list by position alone, from the dialog's rows through to the bridge,
 * so their order and number must stay the same.
 */
#include "tools/hp75_load_window.h"

#include <QBoxLayout>
#include <QFileDialog>
#include <QFileInfo>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>
#include <algorithm>

#include "message.h"
#include "new_file.h"
#include "tools/tool_host.h"

namespace qdq {
namespace {

QString asText(const std::string& text) { return QString::fromStdString(text); }

}  // namespace

Hp75LoadWindow::Hp75LoadWindow(const QString& path, const qdq_hp75_files& files,
                               const std::vector<qdq_hp75_file>& list, QWidget* parent)
    : QDialog(parent), rows(new QTreeWidget) {
    setWindowTitle(tr("Load Program"));
    auto* layout = new QVBoxLayout(this);
    auto* heading =
        new QLabel(tr("%1, %2: check the files to load into the HP-75's memory.")
                       .arg(QFileInfo(path).fileName(), asText(qdq_hp75_files_source(files))));
    heading->setTextFormat(Qt::PlainText);
    layout->addWidget(heading);
    rows->setRootIsDecorated(false);
    rows->setHeaderLabels({tr("Name"), tr("Type"), tr("Bytes"), tr("Date"), tr("Note")});
    for (const qdq_hp75_file& file : list) {
        const QString size = file.type == "-" ? QString() : QString::number(file.size);
        auto* row = new QTreeWidgetItem(rows, {asText(file.name), asText(file.type), size,
                                               asText(file.date), asText(file.note)});
        // Without this flag the user cannot change the box, so an entry that cannot be loaded
        // stays unchecked and marked() gives false for it.
        row->setFlags(file.loadable ? row->flags() | Qt::ItemIsUserCheckable
                                    : row->flags() & ~Qt::ItemIsUserCheckable);
        row->setCheckState(0, file.loadable ? Qt::Checked : Qt::Unchecked);
    }
    layout->addWidget(rows, 1);
    layout->addWidget(
        new QLabel(tr("Only the HP-75's files can be loaded; the others are listed unchecked.")));
    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    auto* load = new QPushButton(tr("Load"));
    auto* cancel = new QPushButton(tr("Cancel"));
    buttons->addWidget(load);
    buttons->addWidget(cancel);
    layout->addLayout(buttons);
    connect(load, &QPushButton::clicked, this, &QDialog::accept);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    for (int column = 0; column < rows->columnCount(); ++column)
        rows->resizeColumnToContents(column);
    const int wide = rows->header()->length() + 40;  // with the frame
    // Contents 500 wide give 540 and so open at 640; contents 1000 wide open at 900 and scroll.
    resize(std::clamp(wide, 640, 900), 380);
}

// One value for each row, from top to bottom. The rows were added in the order of the list and are
// not sorted, so value n belongs to list entry n.
std::vector<bool> Hp75LoadWindow::marked() const {
    std::vector<bool> all;
    for (int n = 0; n < rows->topLevelItemCount(); ++n)
        all.push_back(rows->topLevelItem(n)->checkState(0) == Qt::Checked);
    return all;
}

void chooseHp75Program(ToolHost& host) {
    const QString path = QFileDialog::getOpenFileName(
        host.widget(), Hp75LoadWindow::tr("Load Program"), {},
        inAnyCase(Hp75LoadWindow::tr(
            "HP-75 files (*.lif *.dat *.hpi *.lex *.75 *.bas *.txt);;All files (*)")));
    if (!path.isEmpty()) loadHp75Program(host, path);
}

// A single file that can be loaded needs no choice.
void loadHp75Program(ToolHost& host, const QString& path) {
    const QString title = Hp75LoadWindow::tr("Load Program");
    std::string why;
    const auto files = qdq_hp75_files_read(path.toStdString(), why);
    if (!files) return host.error(title, asText(why));
    const auto list = qdq_hp75_files_list(host.app(), *files);
    std::vector<bool> marked(list.size(), true);
    // An empty list or a single entry that cannot be loaded also opens the dialog, so the user
    // sees why nothing is loaded.
    if (list.size() != 1 || !list[0].loadable) {
        Hp75LoadWindow window(path, *files, list, host.widget());
        if (window.exec() != QDialog::Accepted) return;
        marked = window.marked();
    }
    bool replaces = false;
    for (size_t n = 0; n < list.size(); ++n) {
        if (!marked[n] || !list[n].in_memory) continue;
        // The mark is taken off before the question, so an entry is loaded over an old one only
        // after Yes. That answer also sets replaces, which decides how the load is run below.
        marked[n] = false;
        askNow(host.widget(), QMessageBox::Question, title,
               Hp75LoadWindow::tr("%1 is already in the HP-75's memory. Replace it?")
                   .arg(asText(list[n].name)),
               {{QMessageBox::No}, {QMessageBox::Yes, [&] { marked[n] = replaces = true; }}});
    }
    // Nothing was marked, or each marked file was refused in the questions.
    if (std::ranges::none_of(marked, [](bool one) { return one; })) return;
    qdq_load_report report;
    // The report is kept outside, as the load may run inside replaceCalculator(), which gets just
    // the success. If the load is not run, the report's text stays empty.
    const auto load = [&] {
        report = qdq_hp75_files_load(host.app(), *files, marked);
        return report.loaded > 0;
    };
    // What it replaces may have been typed just now, and be in no file of the computer.
    replaces ? host.replaceCalculator(load) : load();
    if (report.text.empty()) return;  // the user keeps what could not be saved
    // Reached when nothing was loaded too, as long as the report has something to say.
    host.calculatorChanged();
    report.loaded > 0 ? host.notice(title, asText(report.text))
                      : host.error(title, asText(report.text));
}

}  // namespace qdq
