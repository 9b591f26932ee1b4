// The firmwares that a calculator can run, and what only the low-power board has.
#include <QMenu>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "main_window.h"
#include "menu_text.h"

namespace qdq {

// Lists the firmwares of the open calculator, switches between them after a question, and adds two
// switches where qdq_lp_present() holds. The menu is emptied and filled again on each call, so its
// check marks come from the present state. A choice goes from chooseFirmware() through the
// question to replaceCalculator(). The switch for the keys ends in updateGuise(), which keeps the
// name of the last missing face in missingGuise.
void MainWindow::fillFirmwareMenu(QMenu* menu) {
    menu->clear();
    qdq_app* app = face->app();
    const int count = qdq_firmware_count(app);
    if (count <= 1) menu->addAction(tr("This calculator has one firmware"))->setEnabled(false);
    for (int i = 0; count > 1 && i < count; ++i) {
        // The handler runs long after this loop, so it gets its own copy of the name.
        const std::string name = *qdq_firmware_name(app, i);
        QAction* entry = add(menu, literally(*qdq_firmware_label(app, i)),
                             [this, name] { chooseFirmware(name); });
        entry->setCheckable(true);
        entry->setChecked(name == qdq_firmware_current(app));
    }
    if (!qdq_lp_present(app)) return;

    menu->addSeparator();
    const auto addSwitch = [&](const QString& text, bool on, std::function<void()> turn) {
        QAction* entry = add(menu, text, std::move(turn));
        entry->setCheckable(true);
        entry->setChecked(on);
    };
    addSwitch(tr("Disable Sleep Mode"), qdq_lp_keep_awake(), [] {
        qdq_lp_set_keep_awake(!qdq_lp_keep_awake());
        // Saves what is read back after the change, so the setting follows the state that really
        // holds.
        setting::keepAwake.set(qdq_lp_keep_awake());
    });
    addSwitch(tr("Show Rezirorev Calculator's Keys"), qdq_lp_guise(), [this] {
        qdq_lp_set_guise(!qdq_lp_guise());
        setting::guise.set(qdq_lp_guise());
        qdq_lp_guise_retry(face->app());
        // With the last name forgotten, updateGuise() tells of a missing face again, even if it is
        // the same one.
        missingGuise.clear();
        updateGuise();
    });
}

// The face takes on the keys of the model that the board plays.
void MainWindow::updateGuise() {
    if (qdq_lp_guise_update(face->app())) face->refresh();
    const QString missing = QString::fromStdString(qdq_lp_guise_missing(face->app()));
    // The exchange stores the new name in either case and gives back the old one. A missing face
    // is thus told once, stays quiet while the name is the same, and is told again after an empty
    // name came between.
    if (missing == std::exchange(missingGuise, missing) || missing.isEmpty()) return;
    notice(
        tr("Firmware"),
        tr("The face with the keys of this model, \"%1\", is not beside the calculator's own. Its "
           "keys stay as they are.")
            .arg(missing));
}

void MainWindow::chooseFirmware(const std::string& name) {
    if (name == qdq_firmware_current(face->app())) return;
    // Holds its own copy of the name, as the answer comes through a callback. Its result tells
    // replaceCalculator() whether the firmware changed.
    const auto select = [this, name] {
        std::string why;
        const bool changed = qdq_firmware_select(face->app(), name, why);
        if (!changed)
            error(tr("Firmware"), tr("The firmware could not be loaded. Nothing changed.") +
                                      "\n\n" + QString::fromStdString(why));
        return changed;
    };
    ask(this, QMessageBox::Question, tr("Firmware"),
        tr("Switch to %1?\n\nThis clears the calculator's memory (as a battery change) and starts "
           "it afresh.")
            .arg(QString::fromStdString(qdq_firmware_label_of(name))),
        {{QMessageBox::No}, {QMessageBox::Yes, [=, this] { replaceCalculator(select); }}});
}

}  // namespace qdq
