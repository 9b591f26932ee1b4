/*
 * Shows and changes the devices on the HP-75's HP-IL loop: two drives, a printer and DOSLINK with
 * its two files. The bridge holds the state; a handler takes a copy of it, changes a part and
 * passes it to apply(), which sets it, saves it and redraws the window through refresh(). Choosing
 * an image or an output file first compares it with other files in use and returns the reason for
 * a refusal, or an empty text when it was done. startHpilDevices() works without the window: it
 * hands the saved devices to the bridge and watches DOSLINK for trouble.
 */
#include "tools/hp75_loop_window.h"

#include <QCheckBox>
#include <QDir>
#include <QFileDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QStandardPaths>

#include "bridge/qdq.h"
#include "new_file.h"
#include "settings.h"
#include "tools/path_label.h"

namespace qdq {
namespace {

QString asText(const std::string& text) { return QString::fromStdString(text); }

// An empty path is the same as nothing, not even another empty one, so two drives without a medium
// do not clash and an output file can be set to none.
bool isSame(const QString& path, const std::string& other) {
    return !path.isEmpty() && !other.empty() && qdq_same_path(path.toStdString(), other);
}

// As the settings number them.
constexpr unsigned firstDrive = 1, printerBit = 2, doslinkBit = 4, secondDrive = 8;

// A first run has a disc and two files in the folder of the program's data.
qdq_hpil_devices savedDevices() {
    // The devices as last saved, or those of a first run. The switches share one number: 11 is 8 +
    // 2 + 1, so both drives and the printer are on and DOSLINK is off.
    qdq_hpil_devices devices;
    auto& [first, second] = devices.drives;
    const QString folder =
        QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) + "/HP-75";
    // The key's presence is tested, not its value, since 0 is a valid choice: everything off the
    // loop.
    if (settings().contains(setting::hpilDevices.key)) {
        const unsigned on = setting::hpilDevices.get();
        first = {bool(on & firstDrive), setting::hpilDisc1.get().toStdString(),
                 setting::hpilDisc1ReadOnly.get()};
        second = {bool(on & secondDrive), setting::hpilDisc2.get().toStdString(),
                  setting::hpilDisc2ReadOnly.get()};
        devices.printer = on & printerBit;
        devices.doslink = on & doslinkBit;
        devices.doslink_input = setting::hpilDosIn.get().toStdString();
        devices.doslink_output = setting::hpilDosOut.get().toStdString();
        return devices;
    }
    devices.printer = true;
    // mkpath() also succeeds when the folder is there already. If it fails, the first run has the
    // printer alone, as the disc and the DOSLINK files would have no place.
    if (!QDir().mkpath(folder)) return devices;
    const std::string place = folder.toStdString();
    first = {true, place + "/HDRIVE1.DAT", false};
    devices.doslink = true;
    devices.doslink_input = place + "/DOSLINK_IN.DAT";
    devices.doslink_output = place + "/DOSLINK_OUT.DAT";
    return devices;
}

// The counterpart of savedDevices(): bits and keys must agree in both. Once this has run, the
// devices of a first run are no longer used.
void save(const qdq_hpil_devices& devices) {
    const auto& [first, second] = devices.drives;
    setting::hpilDevices.set((first.on ? firstDrive : 0) | (second.on ? secondDrive : 0) |
                             (devices.printer ? printerBit : 0) |
                             (devices.doslink ? doslinkBit : 0));
    setting::hpilDisc1.set(asText(first.image));
    setting::hpilDisc1ReadOnly.set(first.write_protected);
    setting::hpilDisc2.set(asText(second.image));
    setting::hpilDisc2ReadOnly.set(second.write_protected);
    setting::hpilDosIn.set(asText(devices.doslink_input));
    setting::hpilDosOut.set(asText(devices.doslink_output));
    // Written out at once instead of when Qt next gets round to it.
    settings().sync();
}

}  // namespace

// The host must outlive its widget, because the timer belongs to the widget and its handler keeps
// a reference to the host.
void startHpilDevices(ToolHost& host) {
    qdq_hpil_devices_defaults(savedDevices());
    // An HP-75 that prints to a file goes on when the disk is full, and nobody looks here then.
    constexpr int often = 1000;  // ms
    auto* timer = new QTimer(host.widget());
    QObject::connect(timer, &QTimer::timeout, [&host, told = QString()]() mutable {
        const QString trouble = asText(qdq_hpil_doslink_trouble(host.app()));
        // The handler remembers what it told last, so trouble that lasts gives one notice and not
        // one each second.
        if (trouble == told) return;
        told = trouble;  // none, when there is room again: the next one is news
        if (!trouble.isEmpty()) host.notice("DOSLINK", breakable(trouble));
    });
    timer->start(often);
}

Hp75LoopWindow::Hp75LoopWindow(ToolHost& owner) : ToolWindow(owner, tr("HP-75 HP-IL Devices")) {
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(new QLabel(
        tr("The HP-IL loop in order, after any Large Screen. ASSIGN IO names the devices, for "
           "example D1, D2, PR and DL.")));
    // Drives are numbered from 0 in the code and from 1 in what the user reads: drive 0 is
    // HDRIVE1.
    for (int drive = 0; drive < 2; ++drive) layout->addWidget(driveBox(drive));
    layout->addWidget(printerBox());
    layout->addWidget(doslinkBox());
    auto* row = new QHBoxLayout;
    status = outcomeLine(tr("A change applies at once, to this HP-75 and every one opened after."));
    row->addWidget(status, 1);
    auto* close = new QPushButton(tr("Close"));
    connect(close, &QPushButton::clicked, this, &QWidget::close);
    row->addWidget(close);
    layout->addLayout(row);
    // Enter on a box would press the first one, which chooses a disc.
    for (auto* button : findChildren<QPushButton*>()) button->setAutoDefault(false);
    // Another window may give a disc back, and the HP-75 writes on its own.
    refreshEvery(1000);
}

// Builds the box of one drive and stores its widgets in the Drive that at() gives, where refresh()
// finds them. The handlers capture the number, not the local reference.
QWidget* Hp75LoopWindow::driveBox(int number) {
    auto* box = new QGroupBox(tr("HDRIVE%1: a drive").arg(number + 1));
    auto* grid = new QGridLayout(box);
    Drive& drive = at(number);
    grid->addWidget(drive.path = new PathLabel, 0, 0, 1, 4);
    grid->addWidget(drive.on = new QCheckBox(tr("On the loop")), 0, 4);
    drive.on->setObjectName(QString("drive%1").arg(number + 1));
    grid->addWidget(drive.holds = new QLabel, 1, 0, 1, 5);
    grid->addWidget(drive.choose = new QPushButton(tr("Choose...")), 2, 0);
    grid->addWidget(drive.make = new QPushButton(tr("New...")), 2, 1);
    grid->addWidget(drive.eject = new QPushButton(tr("Eject")), 2, 2);
    grid->addWidget(drive.isProtected = new QCheckBox(tr("Write protected")), 2, 3);

    // clicked() comes from the user alone, while refresh() uses setChecked(), which does not emit
    // it; with toggled() a redraw would apply the devices again.
    connect(drive.on, &QCheckBox::clicked, this, [=, this](bool on) {
        // The state is fetched at the time of the click, so changes made since the window was
        // built are not undone.
        auto devices = qdq_hpil_devices_get(app());
        devices.drives[size_t(number)].on = on;
        const QString said = on ? number ? tr("HDRIVE2 is on the loop, after HDRIVE1.")
                                         : tr("HDRIVE1 is on the loop, first.")
                                : tr("HDRIVE%1 is off the loop.").arg(number + 1);
        apply(devices, said + tr(" ASSIGN IO names the devices again."));
    });
    connect(drive.isProtected, &QCheckBox::clicked, this, [=, this](bool on) {
        auto devices = qdq_hpil_devices_get(app());
        devices.drives[size_t(number)].write_protected = on;
        apply(devices,
              on ? tr("HDRIVE%1 is write protected: the HP-75 reads it, and cannot change it.")
                       .arg(number + 1)
                 : tr("HDRIVE%1 can be written.").arg(number + 1));
    });
    connect(drive.eject, &QPushButton::clicked, this, [=, this] {
        auto devices = qdq_hpil_devices_get(app());
        auto& ejected = devices.drives[size_t(number)];
        // The drive stays on the loop as it was, but loses its write protection with its medium,
        // so the next image starts writable.
        ejected = {ejected.on, {}, false};
        apply(devices, tr("HDRIVE%1 has no medium.").arg(number + 1));
    });
    connect(drive.choose, &QPushButton::clicked, this, [=, this] { browseImage(number); });
    connect(drive.make, &QPushButton::clicked, this, [=, this] { browseNewImage(number); });
    return box;
}

QWidget* Hp75LoopWindow::printerBox() {
    auto* box = new QGroupBox(tr("LPRTER1: the printer"));
    auto* layout = new QVBoxLayout(box);
    layout->addWidget(printer = new QCheckBox(tr("On the loop: it prints on the printer paper")));
    printer->setObjectName("printerOn");
    connect(printer, &QCheckBox::clicked, this, [this](bool on) {
        auto devices = qdq_hpil_devices_get(app());
        devices.printer = on;
        apply(devices,
              (on ? tr("The printer is on the loop.") : tr("The printer is off the loop.")) +
                  tr(" ASSIGN IO names the devices again."));
    });
    return box;
}

QWidget* Hp75LoopWindow::doslinkBox() {
    auto* box = new QGroupBox(tr("DOSLINK: files on this computer"));
    auto* grid = new QGridLayout(box);
    grid->setColumnStretch(1, 1);
    grid->addWidget(new QLabel(tr("PRINTER IS sends to the output file; the I/O ROM's ENTER reads "
                                  "the input file.")),
                    0, 0, 1, 3);
    grid->addWidget(doslink = new QCheckBox(tr("On the loop")), 0, 3);
    doslink->setObjectName("dosOn");
    // Makes a row for one file. The label and the None button are passed as references to
    // pointers, so the new widgets land in the window's members for refresh(); the Choose button
    // needs no later access and is not kept.
    const auto addRow = [&](int row, const QString& name, PathLabel*& shown, QPushButton*& none,
                            void (Hp75LoopWindow::*browse)()) {
        grid->addWidget(new QLabel(name), row, 0);
        grid->addWidget(shown = new PathLabel, row, 1);
        auto* choose = new QPushButton(tr("Choose..."));
        connect(choose, &QPushButton::clicked, this, browse);
        grid->addWidget(choose, row, 2);
        grid->addWidget(none = new QPushButton(tr("None")), row, 3);
    };
    addRow(1, tr("In:"), input, noInput, &Hp75LoopWindow::browseInput);
    addRow(2, tr("Out:"), output, noOutput, &Hp75LoopWindow::browseOutput);
    grid->addWidget(clearPointer = new QPushButton(tr("Clear pointer")), 3, 1, Qt::AlignLeft);

    connect(doslink, &QCheckBox::clicked, this, [this](bool on) {
        auto devices = qdq_hpil_devices_get(app());
        devices.doslink = on;
        apply(devices, (on ? tr("DOSLINK is on the loop.") : tr("DOSLINK is off the loop.")) +
                           tr(" ASSIGN IO names the devices again."));
    });
    connect(noInput, &QPushButton::clicked, this, [this] { setInput({}); });
    // The result can be ignored: an empty path matches no other file, so it is not refused.
    connect(noOutput, &QPushButton::clicked, this, [this] { chooseOutput({}); });
    connect(clearPointer, &QPushButton::clicked, this, [this] {
        // This goes straight to the bridge and not through apply(), as no setting changes and
        // there is nothing to save.
        qdq_hpil_doslink_clear(app());
        status->setText(
            tr("Clear pointer: the next read starts the input file again, and the next "
               "write starts the output file over (CLEAR LOOP does the same)."));
    });
    return box;
}

QString Hp75LoopWindow::noDrive(int number) {
    return tr("In use by another window: this HP-75 has no HDRIVE%1.").arg(number + 1);
}

// Brings all widgets in line with the bridge. It runs on the timer and after each change made
// here, so it must not start a change of its own beyond the retry below.
void Hp75LoopWindow::refresh() {
    if (!app()) return;
    const auto devices = qdq_hpil_devices_get(app());
    // A refusal may have ended without any sign to this window, so the same devices are set again
    // as a new try. This is done before the texts are chosen, and they show its result.
    if (qdq_hpil_drive_refused(app(), 0) || qdq_hpil_drive_refused(app(), 1) ||
        qdq_hpil_doslink_refused(app()))
        qdq_hpil_devices_set(app(), devices);  // the other window may have closed since
    for (int number = 0; number < 2; ++number) {
        Drive& drive = at(number);
        const auto& is = devices.drives[size_t(number)];
        const bool loaded = !is.image.empty();
        drive.path->setPath(loaded ? asText(is.image) : tr("No medium"));
        const auto medium = qdq_hpil_check_image(is.image);
        // The first case that holds is shown: a refused drive says so even if its image is good,
        // an empty drive shows nothing, and a usable image is described.
        drive.holds->setText(qdq_hpil_drive_refused(app(), number) ? noDrive(number)
                             : !loaded                             ? QString()
                             : medium.usable                       ? asText(medium.text)
                                                                   : tr("Not a LIF disc image"));
        drive.on->setChecked(is.on);
        drive.isProtected->setChecked(is.write_protected);
        // A drive off the loop can just be switched on. Eject and write protection also need a
        // medium; they look at the path, so an image that is not usable can still be ejected.
        drive.choose->setEnabled(is.on);
        drive.make->setEnabled(is.on);
        drive.eject->setEnabled(is.on && loaded);
        drive.isProtected->setEnabled(is.on && loaded);
    }
    printer->setChecked(devices.printer);
    doslink->setChecked(devices.doslink);
    input->setPath(devices.doslink_input.empty() ? tr("None: the HP-75 reads nothing")
                                                 : asText(devices.doslink_input));
    // A refusal hides the note about missing output, since there is then no DOSLINK here that
    // could send.
    output->setPath(
        (devices.doslink_output.empty() ? tr("None: what the HP-75 sends is dropped")
                                        : asText(devices.doslink_output)) +
        (qdq_hpil_doslink_refused(app()) ? tr(" (in use by another window: no DOSLINK here)")
         : qdq_hpil_doslink_trouble(app()).empty() ? QString()
                                                   : tr(" (not all that was sent is there)")));
    noInput->setEnabled(!devices.doslink_input.empty());
    noOutput->setEnabled(!devices.doslink_output.empty());
    clearPointer->setEnabled(devices.doslink);
}

// Sets the devices, saves them and reports. They are saved even if a drive or the output file was
// refused, so the choice stands and refresh() can try it again.
void Hp75LoopWindow::apply(const qdq_hpil_devices& devices, const QString& done) {
    if (!app()) return;
    // Taken before the new devices are set, to tell below what this call has changed.
    const auto before = qdq_hpil_devices_get(app());
    qdq_hpil_devices_set(app(), devices);
    save(devices);
    refresh();
    QString outcome = done;
    // A refusal replaces the message only if that drive was changed just now. If HDRIVE2 is
    // refused already and the user switches the printer, the message about the printer stays.
    for (int number = 0; number < 2; ++number)
        if (qdq_hpil_drive_refused(app(), number) &&
            devices.drives[size_t(number)] != before.drives[size_t(number)])
            outcome = noDrive(number);
    // Checked last, so this outcome wins over one about a drive. A change of the input file alone
    // does not bring it up.
    if (qdq_hpil_doslink_refused(app()) &&
        (devices.doslink != before.doslink || devices.doslink_output != before.doslink_output))
        outcome = tr("The output file is in use by another window: this HP-75 has no DOSLINK.");
    status->setText(breakable(outcome));
    host.calculatorChanged();
}

void Hp75LoopWindow::refused(const QString& why) {
    // An empty reason means that it was done, and apply() has already written the status line,
    // which must stay.
    if (why.isEmpty()) return;
    status->setText(breakable(why));
    warn(why);
}

// --- Discs ---

QString Hp75LoopWindow::chooseImage(int number, const QString& path) {
    auto devices = qdq_hpil_devices_get(app());
    // The text has two uses: it is the reason if the image is not usable, and the description of
    // the medium if it is.
    const auto found = qdq_hpil_check_image(path.toStdString());
    if (!found.usable) return asText(found.text);
    // 1 - number is the other drive: 1 for 0 and 0 for 1. The drive's own image is not compared,
    // so it can be chosen again.
    if (isSame(path, devices.drives[size_t(1 - number)].image))
        return tr("That image is in a drive already: eject it first.");
    if (isSame(path, devices.doslink_output)) return tr("DOSLINK writes that file.");
    devices.drives[size_t(number)].image = path.toStdString();
    // All three values go into one arg() call, so a path that itself contains %3 is not filled in
    // by a later one. That form takes strings, hence QString::number().
    apply(devices,
          tr("HDRIVE%1 holds %2 (%3).").arg(QString::number(number + 1), path, asText(found.text)));
    return {};
}

void Hp75LoopWindow::browseImage(int number) {
    const QString path =
        QFileDialog::getOpenFileName(this, tr("HDRIVE%1").arg(number + 1), {},
                                     inAnyCase(tr("LIF disc images (*.dat *.lif);;All files (*)")));
    if (!path.isEmpty()) refused(chooseImage(number, path));
}

// Makes an empty image and puts it in the drive; medium is an index into qdq_hpil_media(). The
// result is the reason for a refusal, or empty.
QString Hp75LoopWindow::newImage(int number, size_t medium, const QString& path) {
    auto devices = qdq_hpil_devices_get(app());
    auto& drive = devices.drives[size_t(number)];
    // The drive's own image may be made anew, which replaces its contents, but not while it is
    // write protected.
    if (isSame(path, devices.drives[size_t(1 - number)].image) ||
        (drive.write_protected && isSame(path, drive.image)))
        return tr("That image is in a drive already: eject it first.");
    if (isSame(path, devices.doslink_output)) return tr("DOSLINK writes that file.");
    // The file is made before the devices are touched, so a failure leaves the drive with the
    // medium it had.
    if (const auto why = qdq_hpil_new_image(path.toStdString(), medium); !why.empty())
        return asText(why);
    // Empties the drive for the step below; a new medium is not write protected.
    drive = {drive.on, {}, false};
    qdq_hpil_devices_set(app(), devices);  // the drive has to look at a medium of the same name
    drive.image = path.toStdString();
    apply(devices, tr("HDRIVE%1 holds a new, empty %2: %3.")
                       .arg(number + 1)
                       .arg(asText(qdq_hpil_media()[medium]), path));
    return {};
}

void Hp75LoopWindow::browseNewImage(int number) {
    QMenu menu;
    // Each entry carries its place in the list, from 0, which newImage() takes as the medium.
    for (size_t medium = 0; const auto& name : qdq_hpil_media())
        menu.addAction(asText(name))->setData(qulonglong(medium++));
    const QPushButton* button = at(number).make;
    const QAction* chosen = menu.exec(button->mapToGlobal(button->rect().bottomLeft()));
    // The menu was closed without a choice. The chosen action belongs to the menu, so it is valid
    // until the end of this function.
    if (!chosen) return;
    const QString path = chooseNewFile(this, tr("HDRIVE%1").arg(number + 1),
                                       tr("LIF disc images (*.dat);;All files (*)"), "disc.dat");
    if (!path.isEmpty()) refused(newImage(number, chosen->data().toULongLong(), path));
}

// --- Files of the computer ---

void Hp75LoopWindow::setInput(const QString& path) {
    // An empty path takes the input file away; the None button comes this way.
    auto devices = qdq_hpil_devices_get(app());
    devices.doslink_input = path.toStdString();
    apply(devices, path.isEmpty() ? tr("DOSLINK has no input file.")
                                  : tr("DOSLINK reads this file from its start."));
}

void Hp75LoopWindow::browseInput() {
    const QString path =
        QFileDialog::getOpenFileName(this, tr("DOSLINK input"), {}, tr("All files (*)"));
    if (!path.isEmpty()) setInput(path);
}

QString Hp75LoopWindow::chooseOutput(const QString& path) {
    // The output file gets written, so it must not be the input file or an image in either drive,
    // even one that is off the loop. The checks come before any change, so a refusal leaves the
    // old output file in place.
    auto devices = qdq_hpil_devices_get(app());
    if (isSame(path, devices.doslink_input) || isSame(path, devices.drives[0].image) ||
        isSame(path, devices.drives[1].image))
        return tr("DOSLINK cannot write a file it reads or a drive's image.");
    devices.doslink_output = path.toStdString();
    apply(devices,
          path.isEmpty()
              ? tr("DOSLINK has no output file.")
              : tr("DOSLINK writes this file, from its start, when the HP-75 next sends."));
    return {};
}

void Hp75LoopWindow::browseOutput() {
    const QString path = chooseNewFile(this, tr("DOSLINK output"),
                                       tr("Data files (*.dat *.txt);;All files (*)"), "output.dat");
    // Shows the reason if the file was refused; a cancelled dialog changes nothing.
    if (!path.isEmpty()) refused(chooseOutput(path));
}

}  // namespace qdq
