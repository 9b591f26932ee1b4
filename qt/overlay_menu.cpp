/*
 * Lists the overlays anew each time the menu is about to show, so that it follows the calculator
 * open at that moment. A click, a file and a remembered choice all end in the bridge, which takes
 * either an index into its list or the text of a file. Clicks and files then pass through one
 * report, which remembers the choice for the model or emits the reason for a refusal. What is
 * remembered is "-" for the default, an overlay's name or an absolute path, and restoring tells
 * these three apart.
 */
#include "overlay_menu.h"

#include <QFile>
#include <QFileDialog>
#include <QFileInfo>
#include <map>

#include "bridge/qdq.h"
#include "command_line.h"
#include "face_widget.h"
#include "menu_text.h"
#include "new_file.h"
#include "settings.h"

namespace qdq {
namespace {
constexpr qint64 longestFile = 8 << 20;
}

OverlayMenu::OverlayMenu(FaceWidget& shown, QWidget* parent)
    : QMenu(tr("&Overlay"), parent), face(shown) {
    connect(this, &QMenu::aboutToShow, this, &OverlayMenu::fill);
}

void OverlayMenu::openLibrary(const QString& calculators) {
    const QString path = findBeside(calculators, "overlays/overlays.xml");
    if (path.isEmpty()) return;
    std::string why;
    libraryError = qdq_overlay_open_library(path.toStdString(), why) ? QString() : literally(why);
}

void OverlayMenu::fill() {
    clear();
    // Clearing removes the entries, but the submenus of groups stay children of this menu and
    // would pile up with each opening.
    qDeleteAll(findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
    const qdq_app* app = face.app();
    if (!qdq_overlay_available(app)) return;

    addOverlay(this, tr("&Default"), -1);
    // Groups come after the overlays without one.
    std::map<std::string, QMenu*> groups;
    const bool grouped = qdq_overlay_grouped(app);
    // A submenu is made when the first overlay that fits turns up, so a group with none leaves no
    // empty one. Without grouping the name is ignored, and the single call with an empty group
    // puts everything into this menu.
    const auto addAll = [&](const std::string& group) {
        for (int i = 0; i < qdq_overlay_count(); ++i) {
            if (!qdq_overlay_fits(app, i) || (grouped && qdq_overlay_group(i) != group)) continue;
            QMenu*& menu = groups[group];
            if (!menu) menu = group.empty() ? this : addMenu(literally(group));
            addOverlay(menu, literally(qdq_overlay_name(i)), i);
        }
    };
    addAll({});
    for (int i = 0; grouped && i < qdq_overlay_group_count(); ++i)
        addAll(qdq_overlay_group_name(i));

    const auto ofModules = qdq_overlay_module_entries(app);
    if (!ofModules.empty()) addSeparator();
    for (const int index : ofModules) addOverlay(this, literally(qdq_overlay_name(index)), index);

    if (!libraryError.isEmpty()) addAction(libraryError)->setEnabled(false);
    addSeparator();
    connect(addAction(tr("&Browse...")), &QAction::triggered, this, &OverlayMenu::browse);
}

void OverlayMenu::addOverlay(QMenu* menu, const QString& name, int index) {
    QAction* overlay = menu->addAction(name);
    overlay->setCheckable(true);
    overlay->setChecked(index == qdq_overlay_choice(face.app()));
    connect(overlay, &QAction::triggered, this, [this, index] {
        std::string why;
        const bool shown = qdq_overlay_choose(face.app(), index, why);
        report(shown, why, index < 0 ? "-" : QString::fromStdString(qdq_overlay_name(index)));
    });
}

void OverlayMenu::browse() {
    const QString path =
        QFileDialog::getOpenFileName(face.window(), tr("Keyboard overlay"), {},
                                     inAnyCase(tr("Keyboard overlay (*.qvl);;All files (*)")));
    if (!path.isEmpty()) openFile(path);
}

void OverlayMenu::openFile(const QString& path) {
    if (!face.app()) return;
    QFile file(path);
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return emit refused(tr("Overlay"), tr("The file cannot be read."));
    // One byte more than the limit, so that a longer file does not pass for a whole one of just
    // that length.
    const std::string text = file.read(longestFile + 1).toStdString();
    std::string why;
    const bool shown = qdq_overlay_choose_text(face.app(), text, why);
    report(shown, why, QFileInfo(path).absoluteFilePath());
}

QString OverlayMenu::model() const { return QString::fromStdString(qdq_model(face.app())); }

void OverlayMenu::restore() {
    const QString chosen = setting::overlay.of(model()).get();
    if (!qdq_overlay_available(face.app()) || chosen.isEmpty()) return;
    std::string why;
    // The first two kinds go straight to the bridge: they are saved already, and a failure stays
    // silent. A file goes through openFile, which does report one.
    if (chosen == "-") qdq_overlay_choose(face.app(), -1, why);
    for (int i = 0; i < qdq_overlay_count(); ++i)
        if (qdq_overlay_fits(face.app(), i) && qdq_overlay_name(i) == chosen.toStdString())
            qdq_overlay_choose(face.app(), i, why);
    if (QFileInfo(chosen).isAbsolute() && QFileInfo::exists(chosen)) openFile(chosen);
}

void OverlayMenu::report(bool shown, const std::string& why, const QString& chosen) {
    if (shown) {
        // Only a success is saved, so a refused overlay leaves the earlier choice in place for the
        // next start.
        setting::overlay.of(model()).set(chosen);
        return face.refresh();
    }
    emit refused(tr("Overlay"),
                 why.empty() ? tr("This overlay cannot be shown.") : QString::fromStdString(why));
}

}  // namespace qdq
