#include "new_file.h"

#include <QFileDialog>
#include <QFileInfo>

namespace qdq {

void forNewFile(QFileDialog& dialog) {
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
}

QString chooseNewFile(QWidget* parent, const QString& title, const QString& filter,
                      const QString& name) {
    QFileDialog dialog(parent, title, {}, filter);
    forNewFile(dialog);
    dialog.selectFile(name);
    // A name without an ending would not be offered when the file is to be opened.
    const QString ending = QFileInfo(name).suffix();
    dialog.setDefaultSuffix(ending);
    QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog, [&](const QString& kind) {
        dialog.setDefaultSuffix(kind.contains("(*)") ? QString() : ending);
    });
    return dialog.exec() ? dialog.selectedFiles().value(0) : QString();
}

}  // namespace qdq
