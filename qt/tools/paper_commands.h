// What the user does with a printer and its paper: from the Tools menu, and from the paper's own.
#pragma once

class QMenu;

namespace qdq {

class ToolHost;

void tearPaper(ToolHost&);  // asks first
void exportPaper(ToolHost&);
void copyPaperText(ToolHost&);
void savePaperText(ToolHost&);
void fillPrinterModes(ToolHost&, QMenu&);

}  // namespace qdq
