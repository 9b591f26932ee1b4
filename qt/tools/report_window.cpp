/*
 * Shows a text report on an HP-41's modules or ROM pages, which refresh() fetches anew each time
 * in the form chosen at construction; an empty report is replaced by a notice.
 */
#include "tools/report_window.h"

#include <QBoxLayout>

#include "bridge/memory.h"
#include "tools/text_pane.h"

namespace qdq {

ReportWindow::ReportWindow(ToolHost& owner, RomReport report)
    : ToolWindow(
          owner,
          report == RomReport::modules ? tr("HP-41 Module Information") : tr("HP-41 ROM Page View"),
          {820, 560}),
      which(report),
      text(new TextPane) {
    auto* column = new QVBoxLayout(this);
    column->addWidget(text);
}

void ReportWindow::refresh() {
    // Carriage returns are dropped first, so a report made of nothing else counts as empty too.
    const QString report =
        QString::fromStdString(qdq_module_text(app(), which == RomReport::modules)).remove('\r');
    text->show(report.isEmpty() ? tr("The report is not available.") : report);
}

}  // namespace qdq
