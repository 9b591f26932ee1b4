// Windows of the program that know of each other: each listens on a socket in a folder that only
// its user may enter, and a new start asks there whether one of them takes what it was to open.
#pragma once

#include <QLocalServer>
#include <QLockFile>
#include <memory>

namespace qdq {

class MainWindow;

// One request a line, its fields separated by tabs, and one line as the answer:
// PING, RAISE and OPEN <path> are answered OK, MODEL <model> is answered YES or NO. A third field
// is the token with which a Wayland compositor lets the window come forward.
class InstanceServer : public QObject {
public:
    explicit InstanceServer(MainWindow& window) : served(window) {}
    // Without a safe folder the window is not found by others, and that is all.
    void listen();

private:
    void serve(QLocalSocket& connection);
    QByteArray answer(const QString& request);
    void openWhenFree();

    MainWindow& served;
    QLocalServer server;
    QString wanted;  // by the last one that asked, while the window is busy
};

// To be held until this window listens: of several starts at once, the later ones find the first.
std::unique_ptr<QLockFile> waitForOtherStarts();

bool otherWindowsAreOpen();

// Whether another window has taken over: with `single` the newest one, with `perModel` the one that
// shows this model.
bool handOverLaunch(bool single, bool perModel, const QString& path, const QString& model);

}  // namespace qdq
