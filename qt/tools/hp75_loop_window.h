// The devices on the HP-75's HP-IL loop: two disc drives, the printer, and files of the computer.
#pragma once

#include <array>

#include "bridge/hp75_loop.h"
#include "tools/tool_window.h"

class QCheckBox;
class QGridLayout;
class QLabel;
class QPushButton;

namespace qdq {
class PathLabel;

// The devices as they were when the program last ran, for the calculators that it opens. The host
// tells its user when DOSLINK cannot write.
void startHpilDevices(ToolHost&);

class Hp75LoopWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit Hp75LoopWindow(ToolHost& host);
    void refresh() override;

    // Each returns why nothing has changed, or nothing.
    QString chooseImage(int drive, const QString& path);
    QString newImage(int drive, size_t medium, const QString& path);
    QString chooseOutput(const QString& path);

private:
    struct Drive {
        PathLabel* path;
        QLabel* holds;
        QCheckBox *on, *isProtected;
        QPushButton *choose, *make, *eject;
    };
    QWidget* driveBox(int drive);
    QWidget* printerBox();
    QWidget* doslinkBox();
    Drive& at(int drive) { return drives[size_t(drive)]; }

    void browseImage(int drive);
    void browseNewImage(int drive);
    void browseInput();
    void browseOutput();
    void setInput(const QString& path);
    void apply(const qdq_hpil_devices& devices, const QString& done);
    void refused(const QString& why);
    static QString noDrive(int drive);  // another window has its medium

    std::array<Drive, 2> drives{};
    QCheckBox *printer, *doslink;
    PathLabel *input, *output;
    QLabel* status;
    QPushButton *noInput, *noOutput, *clearPointer;
};

}  // namespace qdq
