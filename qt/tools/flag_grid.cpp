/*
 * Lays out one check box for each flag row and keeps the boxes in the order of the rows. The
 * constructor builds them once, then calls show(), which sets their states; later calls must pass
 * rows in that same order. A click leaves its box as it was and goes out as chosen(), so a new
 * state appears with the next show().
 */
#include "tools/flag_grid.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>

namespace qdq {

FlagGrid::FlagGrid(const std::vector<qdq_reg_row>& flags, const qdq_app* app)
    : QGroupBox(tr("Flags")) {
    // The list must hold at least one flag, since front() is read below.
    auto* grid = new QGridLayout(this);
    grid->setSpacing(2);
    // Many flags have their numbers around them, a few beside them.
    const bool many = flags.front().label.size() > 1;
    const auto heading = [&](const QString& text, int row, int column) {
        grid->addWidget(new QLabel(text), row, column, Qt::AlignCenter);
    };
    for (int column = 0; many && column < 10; ++column)
        heading(QString::number(column), 0, column + 1);
    for (const qdq_reg_row& flag : flags) {
        const QString name = QString::fromStdString(flag.label);
        auto* box = new QCheckBox(many ? QString() : name);
        box->setAccessibleName(many ? tr("Flag %1").arg(name) : name);
        const QString tip = QString::fromStdString(qdq_flag_tip(app, flag.label));
        if (!tip.isEmpty()) box->setToolTip("<p>" + tip.toHtmlEscaped());  // in several lines
        const int number = name.toInt();
        if (many && number % 10 == 0) heading(name, number / 10 + 1, 0);
        // With many flags, 12 goes to row 2, column 3, because row 0 and column 0 hold the
        // headings.
        grid->addWidget(box, many ? number / 10 + 1 : 0,
                        many ? number % 10 + 1 : static_cast<int>(boxes.size()));
        connect(box, &QCheckBox::clicked, this, [this, box, name](bool set) {
            // Qt has flipped the box before clicked() arrives, so it is put back here;
            // setChecked() emits no clicked(), so this does not repeat.
            box->setChecked(!set);
            emit chosen(name, set);
        });
        boxes.append(box);
    }
    grid->setColumnStretch(grid->columnCount(), 1);
    show(flags);
}

void FlagGrid::show(const std::vector<qdq_reg_row>& flags) {
    for (qsizetype n = 0; n < boxes.size(); ++n) {
        const qdq_reg_row& flag = flags[static_cast<size_t>(n)];
        boxes[n]->setChecked(flag.value == "1");
        boxes[n]->setEnabled(flag.writable);
    }
}

}  // namespace qdq
