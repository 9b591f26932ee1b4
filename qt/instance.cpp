#include "instance.h"

#include <sys/stat.h>
#include <unistd.h>

#include <QApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QTimer>

#include "main_window.h"

namespace qdq {
namespace {

constexpr int connectTime = 500;          // ms
constexpr int answerTime = 3000;          // ms
constexpr int startTime = 10000;          // ms; a start that takes longer hangs
constexpr qint64 longestRequest = 65536;  // bytes

// Chosen by the user, or the system's for the user; else one in a folder that everybody may write.
struct Folder {
    QString path;
    bool shared = false;
};
Folder instanceFolder() {
    const QString chosen = qEnvironmentVariable("QDQ_INSTANCE_DIR");
    if (!chosen.isEmpty()) return {chosen};
    const QString runtime = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    if (!runtime.isEmpty()) return {runtime + "/quenderil-plus"};
    return {QDir::tempPath() + "/quenderil-plus-" + qEnvironmentVariable("USER", "user"), true};
}

bool isMine(const struct stat& info) { return info.st_uid == getuid(); }

bool isPrivateFolder(const QString& path) {
    struct stat info {};
    return lstat(QFile::encodeName(path), &info) == 0 && S_ISDIR(info.st_mode) && isMine(info) &&
           (info.st_mode & 077) == 0;
}

bool makeFolder(const QString& path) {
    QDir().mkpath(QFileInfo(path).path());
    return mkdir(QFile::encodeName(path), 0700) == 0;
}

bool isOwnSocket(const QString& path) {
    struct stat info {};
    return lstat(QFile::encodeName(path), &info) == 0 && S_ISSOCK(info.st_mode) && isMine(info);
}

// The sockets of the other windows, the newest first.
QStringList others() {
    const QDir folder(instanceFolder().path);
    if (!isPrivateFolder(folder.path())) return {};
    const QString own = QString::number(QCoreApplication::applicationPid());
    QStringList sockets;
    for (const QString& name : folder.entryList(QDir::Files | QDir::System, QDir::Time)) {
        const bool number =
            std::all_of(name.begin(), name.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
        if (number && name != own && isOwnSocket(folder.filePath(name)))
            sockets += folder.filePath(name);
    }
    return sockets;
}

bool reach(QLocalSocket& connection, const QString& socket, const QDeadlineTimer& patience) {
    connection.connectToServer(socket);
    if (connection.waitForConnected(int(patience.remainingTime()))) return true;
    // Its window ended without a farewell.
    if (connection.error() == QLocalSocket::ConnectionRefusedError) QFile::remove(socket);
    return false;
}

// Asks all windows at once, so that those that hang cost their time together. Returns the
// socket of the newest one that says `wanted`, or nothing.
QString ask(const QStringList& sockets, const QString& request, const QByteArray& wanted) {
    const QDeadlineTimer patience(answerTime);
    std::vector<std::unique_ptr<QLocalSocket>> connections;
    for (const QString& socket : sockets) {
        auto connection = std::make_unique<QLocalSocket>();
        if (!reach(*connection, socket, patience)) continue;
        connection->write(request.toUtf8() + '\n');
        connection->flush();
        connections.push_back(std::move(connection));
    }
    for (const auto& connection : connections) {
        connection->waitForReadyRead(int(patience.remainingTime()));
        if (connection->readLine(64).trimmed() == wanted) return connection->fullServerName();
    }
    return {};
}

// It arrives as it was sent.
bool canBeSent(const QString& path) {
    return path == path.trimmed() && !path.contains('\t') && !path.contains('\n') &&
           !path.contains('\r') && path.toUtf8().size() < longestRequest - 8;
}

}  // namespace

void InstanceServer::listen() {
    const auto [folder, shared] = instanceFolder();
    // One that somebody else may have made is taken as it is, or not at all.
    if (!makeFolder(folder) && !shared) chmod(QFile::encodeName(folder), 0700);
    if (!isPrivateFolder(folder)) return;

    const QString name = folder + '/' + QString::number(QCoreApplication::applicationPid());
    QLocalServer::removeServer(name);  // of an earlier process with this number
    server.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&server, &QLocalServer::newConnection, this, [this] {
        while (QLocalSocket* connection = server.nextPendingConnection()) {
            connection->setReadBufferSize(longestRequest);
            connect(connection, &QLocalSocket::readyRead, this, [=, this] { serve(*connection); });
            connect(connection, &QLocalSocket::disconnected, connection, &QObject::deleteLater);
        }
    });
    server.listen(name);
}

void InstanceServer::serve(QLocalSocket& connection) {
    while (connection.canReadLine()) {
        connection.write(answer(QString::fromUtf8(connection.readLine()).trimmed()) + '\n');
        connection.flush();
    }
    if (connection.bytesAvailable() >= longestRequest) connection.abort();
}

// What the window is asked to do waits for the event loop: the other side has its answer first.
QByteArray InstanceServer::answer(const QString& request) {
    const QStringList fields = request.split('\t');
    const QString& command = fields[0];
    const QString argument = fields.value(1), token = fields.value(2);
    const bool shown = command == "MODEL" && !argument.isEmpty() &&
                       argument.compare(served.modelId(), Qt::CaseInsensitive) == 0;
    if (command == "MODEL" && !shown) return "NO";
    if (command == "PING") return "OK";
    if (!shown && command != "OPEN" && command != "RAISE") return "NO";

    const QString path = command == "OPEN" ? argument : QString();
    QTimer::singleShot(0, this, [this, path, token] {
        served.bringForward(token);
        if (path.isEmpty()) return;
        wanted = path;
        openWhenFree();
    });
    return shown ? "YES" : "OK";
}

// An open question or file dialog is about the calculator that is there: it is answered first.
void InstanceServer::openWhenFree() {
    constexpr int patience = 100;  // ms
    if (QApplication::activeModalWidget() || QApplication::activePopupWidget())
        QTimer::singleShot(patience, this, &InstanceServer::openWhenFree);
    else if (!wanted.isEmpty())
        served.openDocument(std::exchange(wanted, {}));
}

std::unique_ptr<QLockFile> waitForOtherStarts() {
    const QString folder = instanceFolder().path;
    makeFolder(folder);
    if (!isPrivateFolder(folder)) return nullptr;
    auto turn = std::make_unique<QLockFile>(folder + "/start");
    turn->tryLock(startTime);
    return turn;
}

bool otherWindowsAreOpen() {
    const QDeadlineTimer patience(connectTime);
    const QStringList sockets = others();
    return std::any_of(sockets.begin(), sockets.end(), [&](const QString& socket) {
        QLocalSocket connection;
        return reach(connection, socket, patience);
    });
}

bool handOverLaunch(bool single, bool perModel, const QString& path, const QString& model) {
    // Older versions of GNOME give it by this name alone.
    const QString given = qEnvironmentVariable("DESKTOP_STARTUP_ID");
    const QString token = '\t' + qEnvironmentVariable("XDG_ACTIVATION_TOKEN", given);
    if (single) {
        if (!canBeSent(path)) return false;
        const QString socket = ask(others(), "PING", "OK");
        const QString request = (path.isEmpty() ? "RAISE\t" : "OPEN\t" + path) + token;
        return !socket.isEmpty() && !ask({socket}, request, "OK").isEmpty();
    }
    return perModel && !model.isEmpty() &&
           !ask(others(), "MODEL\t" + model + token, "YES").isEmpty();
}

}  // namespace qdq
