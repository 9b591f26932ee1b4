// The layouts that a face has: orientations, the Compact view, and other skins.
#include <QFileDialog>
#include <QMenu>

#include "bridge/qdq.h"
#include "catalog.h"
#include "face_widget.h"
#include "main_window.h"
#include "menu_text.h"
#include "new_file.h"
#include "screen_menu.h"

namespace qdq {
namespace {

// 'L', 'P' or none.
char orientation(const Setting<QString>& kept) {
    // An empty setting gives 0, which the callers take as no orientation; toggleLock() hands the
    // same 0 on to unlock.
    const QString text = kept.get();
    return text.isEmpty() ? 0 : text[0].toLatin1();
}

// The counterpart of orientation(): 'L' or 'P' is stored as a text of one character, and 0 removes
// the entry instead of storing a null character.
void keep(const Setting<QString>& place, char orientation) {
    orientation ? place.set(QString(QChar(orientation))) : place.forget();
}

// A design 400 units wide that is drawn 600 pixels wide gives 1.5. A width of 0 gives 1, so
// nothing is divided by zero.
double pixelsPerUnit(const FaceWidget& face) {
    return face.design().width() > 0 ? face.faceRect().width() / double(face.design().width()) : 1;
}

// The default skin is remembered by having no entry, so an earlier choice is dropped when the user
// goes back to it. For other skins the folder is kept, not the file; if none is found, the entry
// stays as it was.
void rememberVariant(const QString& path, const QString& name) {
    const auto byDefault = qdq_default_skin(name.toStdString());
    if (byDefault && qdq_same_path(*byDefault, path.toStdString()))
        setting::variant.of(name).forget();
    else if (const auto folder = qdq_skin_folder(path.toStdString()))
        setting::variant.of(name).set(QString::fromStdString(*folder));
}

}  // namespace

void MainWindow::applyOrientation() {
    qdq_app* app = face->app();
    if (!qdq_adaptive(app)) return;
    // The lock goes in first and is then read back, so it wins over the orientation shown last.
    // With neither, the shape of the design decides: 800 by 400 gives 'L', 400 by 800 gives 'P',
    // and a square counts as 'L'.
    qdq_set_orientation_lock(app, orientation(setting::lockedOrientation.of(modelId())));
    char wanted = qdq_orientation_lock(app);
    if (!wanted) wanted = orientation(setting::shownOrientation.of(modelId()));
    // The window before may have turned the face already.
    if (!wanted) wanted = face->design().width() >= face->design().height() ? 'L' : 'P';
    if (qdq_show_orientation(app, wanted)) face->syncDesign();
}

void MainWindow::rememberShownOrientation() {
    // A skin with a single orientation must not overwrite what was remembered for one that has
    // two.
    if (qdq_has_two_orientations(face->app()))
        keep(setting::shownOrientation.of(modelId()), qdq_shown_orientation(face->app()));
}

void MainWindow::rotate() {
    qdq_app* app = face->app();
    if (!app) return;
    const auto design = qdq_alt_design_size(app);
    if (!design) {
        // Without a second layout in this skin, rotating means changing to its paired skin. That
        // is passed as not remembered, so turning the face does not change the preferred variant.
        if (const auto paired = qdq_paired_orientation(app, currentPath.toStdString()))
            return chooseSkin(QString::fromStdString(*paired), false);
        return notice(tr("Rotate Orientation"),
                      tr("No valid paired orientation skin is available for this calculator. The "
                         "current state is unchanged."));
    }
    // Taken before the turn, because syncDesign() changes the design that the scale is measured
    // against. At 1.5, a turn from 400 by 800 to 800 by 400 asks for 1200 by 600 pixels.
    const double scale = pixelsPerUnit(*face);
    const char other = qdq_shown_orientation(app) == 'L' ? 'P' : 'L';
    // A locked calculator stays locked, but to the new side. The setting has to follow, or
    // applyOrientation() would bring the old side back.
    if (qdq_orientation_lock(app)) {
        qdq_set_orientation_lock(app, other);
        keep(setting::lockedOrientation.of(modelId()), other);
    }
    qdq_show_orientation(app, other);
    face->syncDesign();
    // A window that keeps its size would turn the face back.
    rotatedLetterbox = fillsScreen();
    updateBoxing();
    fitWindowToDesign({design->width, design->height}, scale);
    face->refresh();
}

void MainWindow::toggleLock() {
    qdq_app* app = face->app();
    if (qdq_has_two_orientations(app)) {
        // Locking holds whatever is shown now; unlocking gives 0, which makes keep() forget the
        // setting.
        const char lock = qdq_orientation_lock(app) ? 0 : qdq_shown_orientation(app);
        qdq_set_orientation_lock(app, lock);
        keep(setting::lockedOrientation.of(modelId()), lock);
        face->refresh();
    }
    refreshViewMenu();
}

void MainWindow::toggleCompact() {
    qdq_app* app = face->app();
    if (!qdq_has_compact(app)) return;
    // Scale and size are both read before the switch: the scale carries over to the new design,
    // and the size tells whether the window has to change at all.
    const double scale = pixelsPerUnit(*face);
    const QSize before = face->design();
    qdq_set_compact(app, !qdq_compact(app));
    // What is stored is the state read back after the switch, not the one that was asked for.
    setting::compact.of(modelId()).set(qdq_compact(app));
    face->syncDesign();
    if (face->design() != before) fitWindowToDesign(face->design(), scale);
    face->refresh();
    refreshModelMenus();
}

void MainWindow::fillSkinMenu(QMenu* menu, bool all) {
    menu->clear();
    const auto choices = qdq_skin_choices(face->app(), currentPath.toStdString(), all);
    for (const auto& choice : choices) {
        const QString path = QString::fromStdString(choice.path);
        // In the short list each choice is remembered as the variant; in the full list only those
        // marked as own are.
        const bool remembered = !all || choice.own;
        QAction* skin =
            add(menu, literally(choice.label), [=, this] { chooseSkin(path, remembered); });
        skin->setCheckable(true);
        skin->setChecked(choice.current);
    }
    if (!all) return;
    if (!choices.empty()) menu->addSeparator();
    add(menu, tr("Browse..."), [this] { browseSkin(); });
}

void MainWindow::browseSkin() {
    if (!face->app()) return;
    const QString path = QFileDialog::getOpenFileName(this, tr("Select skin"), calculatorsFolder,
                                                      inAnyCase(tr("Calculator skin (*.kml)")));
    if (!path.isEmpty()) chooseSkin(path, false);
}

void MainWindow::chooseSkin(const QString& path, bool remembered) {
    if (!face->app() || qdq_same_path(path.toStdString(), currentPath.toStdString())) return;
    QString why;
    // Nothing is stored until the face has taken the skin, so after a failure the current path and
    // the settings still name the old one.
    if (!face->selectSkin(path, &why)) return error(tr("Select skin"), why);
    currentPath = path;
    setting::last.set(path);
    const QString name = catalogName(path);
    if (remembered) rememberVariant(path, name.isEmpty() ? modelId() : name);
    // Orientation, view and zoom can all affect the size, so the window is fitted after them, and
    // the menus are refreshed last to show the result.
    applyOrientation();
    applySavedView();
    screenMenu->applySaved();  // the skin before may have had no such screen
    applySavedZoom();
    fitWindowToFace();
    refreshModelMenus();
}

}  // namespace qdq
