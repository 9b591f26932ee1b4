#include "new_file.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLineEdit>
#include <QRegularExpression>
#include <QStandardPaths>

namespace qdq {

void forNewFile(QFileDialog& dialog) {
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    // Qt goes on in the folder of the last dialog. After Open State or Open Calculator that is one
    // of the program's own, where nobody looks for his files. All that a user has is none of them,
    // even if the program lies beside it.
    const auto within = [](const QString& folder, const QString& path) {
        return (path + '/').startsWith(folder + '/');
    };
    for (const QString& own : {QStandardPaths::writableLocation(QStandardPaths::AppDataLocation),
                               QCoreApplication::applicationDirPath()})
        if (within(own, dialog.directory().absolutePath()) && !within(own, QDir::homePath()))
            dialog.setDirectory(QDir::homePath());
}

void NewFileDialog::accept() {
    const QFileInfo file(selectedFiles().value(0));
    const QString ending = file.suffix().toLower(), kinds = nameFilters().join(' ').toLower();
    const bool offered = kinds.contains("*." + ending + ')') || kinds.contains("*." + ending + ' ');
    // Among several kinds are listings, which can be read with any ending.
    const bool meant = nameFilters().size() > 1 && !ending.isEmpty() && ending[0].isLetter();
    auto* name = findChild<QLineEdit*>("fileNameEdit");
    if (name && !defaultSuffix().isEmpty() && !file.isDir() && !offered && !meant)
        name->setText(name->text() + '.' + defaultSuffix());
    QFileDialog::accept();
}

QString chooseNewFile(QWidget* parent, const QString& title, const QString& filter,
                      const QString& name) {
    NewFileDialog dialog(parent, title, {}, filter);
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

QString inAnyCase(const QString& filter) {
    static const QRegularExpression ending(R"(\*\.\w*[a-z]\w*)");
    QString both = filter;
    for (auto found = ending.match(both); found.hasMatch();) {
        const QString capitals = ' ' + found.captured().toUpper();
        both.insert(found.capturedEnd(), capitals);
        found = ending.match(both, found.capturedEnd() + capitals.size());
    }
    return both;
}

}  // namespace qdq
