// The Help menu: the calculator's documents, its keys on the computer's keyboard, and the program.
#include <QBoxLayout>
#include <QDesktopServices>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QFontDatabase>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QUrl>
#include <algorithm>

#include "catalog.h"
#include "face_widget.h"
#include "main_window.h"
#include "menu_text.h"

namespace qdq {

// Builds the Help menu and answers its entries. The documents depend on the open calculator, so
// fillDocumentation() makes their menu anew each time it is about to show, and openDocumentation()
// hands the chosen target to the desktop. The keyboard help and the About box are windows that
// delete themselves on closing.
void MainWindow::buildHelpMenu() {
    QMenu* menu = menuBar()->addMenu(tr("&Help"));
    documentationMenu = menu->addMenu(tr("HP &Documentation"));
    connect(documentationMenu, &QMenu::aboutToShow, this, &MainWindow::fillDocumentation);
    menu->addSeparator();
    calculatorEntries += add(menu, tr("&Keyboard..."), [this] { showKeyboardHelp(); });
    keymapEntry = menu->addAction(tr("Show Keyboard &Mappings"));
    keymapEntry->setCheckable(true);
    // The signal triggered comes from the user's choice and not from setChecked(), so code that
    // sets the check mark does not call setKeymapLabels() through it.
    connect(keymapEntry, &QAction::triggered, this, &MainWindow::setKeymapLabels);
    add(menu, tr("&About"), [this] { showAbout(); });
}

void MainWindow::fillDocumentation() {
    documentationMenu->clear();
    // clear() removes the actions, but submenus are child widgets and would stay, some more with
    // each showing.
    qDeleteAll(documentationMenu->findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
    // Slot 0 is the menu itself; slots 1 and 2 hold the submenu of that kind opened last. A
    // document of kind 1 opens a submenu, and later ones with parent 1 go into it. With parent 2
    // and no such submenu yet, a document lands in the top menu, so a submenu must come before its
    // contents.
    QMenu* menus[] = {documentationMenu, nullptr, nullptr};
    const int count = int(std::size(menus));
    for (const qdq_doc& doc : qdq_docs(face->app())) {
        const bool known = doc.parent >= 0 && doc.parent < count && menus[doc.parent];
        QMenu* parent = known ? menus[doc.parent] : documentationMenu;
        if (doc.separator_before) parent->addSeparator();
        const QString title = literally(doc.title);
        if (doc.kind <= 0)
            add(parent, title,
                [this, target = QString::fromStdString(doc.target)] { openDocumentation(target); });
        else if (doc.kind < count)
            menus[doc.kind] = parent->addMenu(title);
    }
}

void MainWindow::openDocumentation(const QString& target) {
    if (target.isEmpty()) return;
    const bool page = target.startsWith("http");
    if (!page && !QFileInfo::exists(target))
        error(tr("HP Documentation"), tr("There is no file %1.").arg(target));
    else if (!QDesktopServices::openUrl(page ? QUrl(target) : QUrl::fromLocalFile(target)))
        error(tr("HP Documentation"), tr("No program was found that opens %1.").arg(target));
}

void MainWindow::showKeyboardHelp() {
    if (!face->app()) return;
    auto* dialog = new QDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle(tr("Keyboard"));
    auto* layout = new QVBoxLayout(dialog);
    auto* text = new QPlainTextEdit(QString::fromStdString(qdq_keyboard_help(face->app())));
    text->setReadOnly(true);
    text->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    // The layout gives the text and the buttons to the dialog, which deletes them with itself.
    layout->addWidget(text);
    layout->addWidget(buttons);
    // On a screen with 500 pixels available the height is 460; from 560 on it stays at 520.
    dialog->resize(560, std::min(520, screen()->availableSize().height() - 40));  // with its frame
    dialog->open();
}

void MainWindow::showAbout() {
    std::string text = qdq_about_text();
    if (debugPacs) text += qdq_debug_pacs(calculatorsFolder.toStdString(), ownPacks());
    auto* box = new QMessageBox(QMessageBox::NoIcon, tr("About Quenderil+"),
                                QString::fromStdString(text), QMessageBox::Ok, this);
    // Left to itself, the box guesses whether a text is markup, and might then swallow parts of
    // it.
    box->setTextFormat(Qt::PlainText);
    box->setIconPixmap(windowIcon().pixmap(64));
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

}  // namespace qdq
