#include "state_files.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QLockFile>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QSysInfo>

#include "bridge/files.h"

namespace qdq {
namespace {

constexpr qint64 roomAside = 64 << 20;  // bytes for a model: for hundreds of states at least
constexpr int mostWindows = 99;         // a model can be called "15c-192"

// After the model's name.
constexpr const char* ofWindow = R"((-\d{1,2})?\.qsv)";
constexpr const char* ofDate = R"(-\d{8}-\d{4}(-\d+)?\.qsv)";

QString pathOf(const QString& pair, StateFiles::Kind kind) {
    return StateFiles::folder(kind) + '/' + pair + ".qsv";
}

QString pairOf(const QString& model, int window) {
    return window == 1 ? model : QString("%1-%2").arg(model).arg(window);
}

// For disks without file locks: a file with the number of the process, which may have crashed.
std::shared_ptr<void> claimByProcess(const QString& path) {
    auto lock = std::make_shared<QLockFile>(path);
    lock->setStaleLockTime(0);
    // Where nothing can be written, there is nothing to keep apart either.
    if (lock->tryLock(0) || lock->error() != QLockFile::LockFailedError) return lock;
    qint64 process = 0;
    QString host, program;
    const bool gone = lock->getLockInfo(&process, &host, &program) &&
                      host == QSysInfo::machineHostName() && kill(pid_t(process), 0) != 0 &&
                      errno == ESRCH;
    return gone && QFile::remove(path) && lock->tryLock(0) ? lock : nullptr;
}

// None while another window has the pair. The lock lies beside the files: where they can be
// written, it can be taken, whatever else the system lacks.
std::shared_ptr<void> claim(const QString& pair) {
    const QString folder = StateFiles::folder(StateFiles::Saved);
    QDir().mkpath(folder);
    auto lock = std::make_shared<QFile>(folder + "/." + pair + ".lock");
    // If the administrator has tried the program, it may be his, and can only be read.
    const bool open = lock->open(QFile::ReadWrite) || lock->open(QFile::ReadOnly);
    if (open && flock(lock->handle(), LOCK_EX | LOCK_NB) == 0) return lock;
    if (open && errno == EWOULDBLOCK) return nullptr;
    return claimByProcess(folder + "/." + pair + ".process");
}

QFileInfoList filesLike(const QString& folder, const QString& pattern) {
    const QRegularExpression whole(QRegularExpression::anchoredPattern(pattern));
    QFileInfoList files = QDir(folder).entryInfoList(QDir::Files, QDir::Name);
    files.removeIf([&](const QFileInfo& file) { return !whole.match(file.fileName()).hasMatch(); });
    return files;
}

bool sameContents(const QString& a, const QString& b) {
    QFile first(a), second(b);
    return first.open(QFile::ReadOnly) && second.open(QFile::ReadOnly) &&
           first.size() == second.size() && first.readAll() == second.readAll();
}

// A link costs nothing and cannot be half written. Not every file system has them.
bool linkOrCopy(const QString& from, const QString& to) {
    if (link(QFile::encodeName(from), QFile::encodeName(to)) != 0 && !StateFiles::copy(from, to))
        return false;
    // It must be there before the file that it saves is replaced, even if the power fails.
    const int folder = open(QFile::encodeName(QFileInfo(to).path()), O_RDONLY | O_DIRECTORY);
    if (folder >= 0) {
        fsync(folder);
        close(folder);
    }
    return true;
}

}  // namespace

bool StateFiles::copy(const QString& source, const QString& target) {
    QFile from(source);
    if (!from.open(QFile::ReadOnly)) return false;
    const QByteArray bytes = from.readAll();
    return bytes.size() == from.size() &&
           qdq_write_file(target.toStdString(), bytes.toStdString(), true);
}

QString StateFiles::paperOf(const QString& state) {
    const QFileInfo file(state);
    return file.path() + '/' + file.completeBaseName() + ".paper";
}

QString StateFiles::folder(Kind kind) {
    return QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) +
           (kind == Saved ? "/state" : "/autosave");
}

bool StateFiles::isOwn(const QString& path) {
    const QFileInfo place(QFileInfo(path).path());
    return place == QFileInfo(folder(Saved)) || place == QFileInfo(folder(Recovery));
}

QString StateFiles::path(Kind kind) const { return pathOf(pair, kind); }

StateFiles::Stamp StateFiles::stampOf(const QString& path) {
    const QFileInfo file(path);
    return {file.size(), file.lastModified()};
}

QList<StateFiles::State> StateFiles::found(const QString& model) const {
    QStringList pairs;
    for (const Kind kind : {Recovery, Saved})
        for (const QFileInfo& file : filesLike(folder(kind), model + ofWindow))
            if (!pairs.contains(file.completeBaseName())) pairs += file.completeBaseName();

    QList<State> states;
    for (const QString& one : pairs) {
        if (one != pair && !claim(one)) continue;
        for (const Kind kind : {Recovery, Saved}) {
            const QFileInfo file(pathOf(one, kind));
            if (file.size() > 0) states += {file.filePath(), kind, file.lastModified()};
        }
    }
    std::stable_sort(states.begin(), states.end(),
                     [](const State& a, const State& b) { return a.savedAt > b.savedAt; });
    return states;
}

std::optional<StateFiles::State> StateFiles::latest(const QString& model) const {
    const auto states = found(model);
    return states.isEmpty() ? std::nullopt : std::optional(states.first());
}

void StateFiles::startAnew(const QString& model) {
    lock.reset();
    forget();
    modelName = model;
    for (int window = 1; !lock && window <= mostWindows; ++window) {
        pair = pairOf(model, window);
        lock = claim(pair);
    }
}

void StateFiles::goOnFrom(const QString& model, const State& state) {
    startAnew(model);
    const QString from = QFileInfo(state.path).completeBaseName();
    if (from != pair) {
        auto taken = claim(from);
        if (!taken) return;  // another window was faster: the state stays its own
        lock = std::move(taken);
        pair = from;
    }
    written[state.kind] = stampOf(state.path);
    const Kind other = state.kind == Saved ? Recovery : Saved;
    // After a crash, the saved state is what this calculator was before.
    const bool past = state.kind == Recovery && stampOf(path(Saved)).time < state.savedAt;
    if (past || sameContents(path(other), state.path)) written[other] = stampOf(path(other));
}

QString StateFiles::keep(const QString& path) {
    const QRegularExpression mine(
        QRegularExpression::anchoredPattern(modelName + '(' + ofWindow + '|' + ofDate + ')'));
    if (modelName.isEmpty() || !isOwn(path) || !mine.match(QFileInfo(path).fileName()).hasMatch())
        return path;
    const QString kept = putAside(path);
    return kept.isEmpty() ? path : kept;
}

bool StateFiles::write(Kind kind, const std::function<bool(const QString&)>& save) {
    const QString file = path(kind);
    QDir().mkpath(folder(kind));
    // Both at once: who goes on from one of them after a crash takes the other one for its past.
    for (const Kind one : {Recovery, Saved})
        if (!takeOver(one) && one == kind) return false;
    const bool saved = save(file);
    // Also where only its paper found no room: the new state is there.
    if (stampOf(file) != written[kind]) makeLatest(file);
    written[kind] = stampOf(file);
    return saved;
}

bool StateFiles::takeOver(Kind kind) {
    const QString file = path(kind);
    const Stamp now = stampOf(file);
    if (now.size > 0 && now != written[kind] && putAside(file).isEmpty()) return false;
    written[kind] = now;
    return true;
}

// The file keeps its name, too, until the new one replaces it.
QString StateFiles::putAside(const QString& path) {
    const QString old = QFileInfo(path).canonicalFilePath();
    const QString place = folder(Saved);
    QDir().mkpath(place);
    for (const QFileInfo& file : filesLike(place, modelName + ofDate))
        if (sameContents(file.filePath(), old)) {
            // It counts as put aside now: this changes nothing but the time of its last change.
            QFile::setPermissions(file.filePath(), file.permissions());
            spared += file.filePath();
            return file.filePath();
        }

    const QString name =
        place + '/' + modelName + QFileInfo(old).lastModified().toString("-yyyyMMdd-HHmm");
    QString target = name + ".qsv";
    for (int i = 2; QFileInfo::exists(target); ++i)
        target = name + '-' + QString::number(i) + ".qsv";
    if (QFileInfo::exists(paperOf(old))) linkOrCopy(paperOf(old), paperOf(target));
    if (!linkOrCopy(old, target)) return {};
    spared += target;
    forgetOldest();
    return target;
}

// The first to go is the one that was put aside first, however old the states are. Their number
// does not matter: no row of crashes or new beginnings may cost a calculator that was left for
// later.
void StateFiles::forgetOldest() const {
    QFileInfoList aside = filesLike(folder(Saved), modelName + ofDate);
    std::stable_sort(aside.begin(), aside.end(), [](const QFileInfo& a, const QFileInfo& b) {
        return a.metadataChangeTime() > b.metadataChangeTime();
    });
    qint64 room = roomAside;
    for (const QFileInfo& file : aside) {
        if (spared.contains(file.filePath())) continue;
        const QString paper = paperOf(file.filePath());
        const qint64 size = file.size() + QFileInfo(paper).size();
        if (size <= room) {
            room -= size;
            continue;
        }
        QFile::remove(file.filePath());
        QFile::remove(paper);
    }
}

// The latest state is found by its time, even if the clock was set back since the one before.
void StateFiles::makeLatest(const QString& path) const {
    const QFileInfo written(path);
    QDateTime latest;
    for (const Kind kind : {Recovery, Saved})
        for (const QFileInfo& file : filesLike(folder(kind), modelName + ofWindow))
            if (file != written && (!latest.isValid() || file.lastModified() > latest))
                latest = file.lastModified();
    QFile file(path);
    if (latest.isValid() && latest >= written.lastModified() && file.open(QFile::ReadWrite))
        file.setFileTime(latest.addMSecs(1), QFile::FileModificationTime);
}

}  // namespace qdq
