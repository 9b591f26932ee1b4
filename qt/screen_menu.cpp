/*
 * Offers the screen's sizes, key hints and fonts, read from the bridge each time the menu opens. A
 * choice goes to the bridge, then into the settings, and then the face is redrawn. Size and hints
 * belong to a calculator and need applySaved once one is open; the font takes none and is set on
 * construction.
 */
#include "screen_menu.h"

#include <QActionGroup>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "settings.h"

namespace qdq {

ScreenMenu::ScreenMenu(FaceWidget& shown, QWidget* parent)
    : QMenu(tr("HP-75 Large Screen"), parent), face(shown) {
    connect(this, &QMenu::aboutToShow, this, &ScreenMenu::fill);
    // A saved name that is not found gives a negative number, and the font stays as it was.
    const int font = qdq_hp75_font_find(setting::hp75Font.get().toStdString());
    if (font >= 0) qdq_hp75_set_font(font);
}

void ScreenMenu::applySaved() {
    // "80x24" splits into 80 and 24. Text without exactly one x, such as an empty setting, leaves
    // the size alone.
    const QStringList size = setting::hp75Size.get().split('x');
    if (size.size() == 2) qdq_hp75_set_size(face.app(), {size[0].toInt(), size[1].toInt()});
    qdq_hp75_set_key_hints(face.app(), setting::hp75Hints.get());
}

void ScreenMenu::fill() {
    clear();
    // Entries of a group exclude each other; one without a group is a switch of its own.
    const auto addChoice = [&](QActionGroup* group, const QString& text, bool chosen, auto choose) {
        QAction* entry = addAction(text, this, choose);
        entry->setCheckable(true);
        entry->setChecked(chosen);
        if (group) group->addAction(entry);
    };
    qdq_app* app = face.app();
    auto* sizes = new QActionGroup(this);
    for (const qdq_screen_size& size : qdq_hp75_sizes()) {
        const bool standard = size == qdq_hp75_standard_size(app);
        addChoice(sizes,
                  tr("%1 x %2%3")
                      .arg(size.columns)
                      .arg(size.rows)
                      .arg(standard ? tr(" (default)") : QString()),
                  size == qdq_hp75_size(app), [=, this] { setSize(size); });
    }
    addSeparator();
    const bool hints = qdq_hp75_key_hints(app);
    // The click sets the opposite of what held when the menu was filled.
    addChoice(nullptr, tr("Key Hints"), hints, [=, this] { setHints(!hints); });
    addSeparator();
    auto* fonts = new QActionGroup(this);
    for (int n = 0; const char* name = qdq_hp75_font_name(n); ++n)
        addChoice(fonts, name, n == qdq_hp75_font(), [=, this] { setFont(n); });
}

void ScreenMenu::setSize(qdq_screen_size size) {
    // A size that is refused is not saved either.
    if (!qdq_hp75_set_size(face.app(), size)) return;
    setting::hp75Size.set(QString("%1x%2").arg(size.columns).arg(size.rows));
    face.refresh();
}

void ScreenMenu::setHints(bool shown) {
    qdq_hp75_set_key_hints(face.app(), shown);
    setting::hp75Hints.set(shown);
    face.refresh();
}

void ScreenMenu::setFont(int font) {
    qdq_hp75_set_font(font);
    // Saved by name, which the constructor looks up, so the numbers may change between runs.
    setting::hp75Font.set(qdq_hp75_font_name(font));
    face.refresh();
}

}  // namespace qdq
