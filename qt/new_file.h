// Asks where a new file shall be, and proposes a name in the folder that was used last.
#pragma once

#include <QFileDialog>

namespace qdq {

// The dialog is for a file to be written, and asks before it writes over another one. Those of GTK
// desktops would only look for the name as it was typed, before it gets its ending.
void forNewFile(QFileDialog&);

// For files that the program knows by their endings. Qt takes "rates 1.5" for a name that has one.
class NewFileDialog : public QFileDialog {
public:
    using QFileDialog::QFileDialog;

protected:
    void accept() override;
};

// Empty when the user thought better of it.
QString chooseNewFile(QWidget* parent, const QString& title, const QString& filter,
                      const QString& name);

// What a dialog offers to open. Those of GTK desktops take "*.raw" at its word, and show no
// GAMES.RAW.
QString inAnyCase(const QString& filter);

}  // namespace qdq
