#include "tools/table.h"

#include "bridge/capabilities.h"
#include "tools/paper_commands.h"
#include "tools/paper_window.h"

namespace qdq {
namespace {

// Calculators with one of these.
template <qdq_capability... wanted>
bool has(const qdq_app* app) {
    return (qdq_has_capability(app, wanted) || ...);
}

using enum qdq_capability;

const Tool table[] = {
    {Tool::Printer, "82143A Printer Mode", has<printer_mode>, fillPrinterModes},
    {Tool::Printer, "Printer Paper", has<printer>, toolWindow<PaperWindow>},
    {Tool::Printer, "Export Printer Paper...", has<printer>, exportPaper},
    {Tool::Printer, "Copy Printer Paper as Text", has<printer>, copyPaperText},
    {Tool::Printer, "Save Printer Paper as Text...", has<printer>, savePaperText},
    {Tool::Printer, "Clear Printer Paper", has<printer>, tearPaper},
};

}  // namespace

std::span<const Tool> tools() { return table; }

}  // namespace qdq
