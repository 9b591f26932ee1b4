#include "new_file.h"

#include <QFileDialog>

namespace qdq {

QString chooseNewFile(QWidget* parent, const QString& title, const QString& filter,
                      const QString& name) {
    QFileDialog dialog(parent, title, {}, filter);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.selectFile(name);
    return dialog.exec() ? dialog.selectedFiles().value(0) : QString();
}

}  // namespace qdq
