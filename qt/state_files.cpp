#include "state_files.h"

#include <sys/file.h>
#include <unistd.h>

#include <QDir>
#include <QRegularExpression>
#include <QStandardPaths>

namespace qdq {
namespace {

constexpr qsizetype mostPutAside = 10;  // of a model
constexpr int mostWindows = 999;

QString pathOf(const QString& pair, StateFiles::Kind kind) {
    return StateFiles::folder(kind) + '/' + pair + ".qsv";
}

QString pairOf(const QString& model, int window) {
    return window == 1 ? model : QString("%1-%2").arg(model).arg(window);
}

// None while another window has the pair. The lock lies beside the files: where they can be
// written, it can be taken, whatever else the system lacks.
std::unique_ptr<QFile> claim(const QString& pair) {
    const QString folder = StateFiles::folder(StateFiles::Saved);
    QDir().mkpath(folder);
    auto lock = std::make_unique<QFile>(folder + "/." + pair + ".lock");
    if (lock->open(QFile::ReadWrite) && flock(lock->handle(), LOCK_EX | LOCK_NB) != 0 &&
        errno == EWOULDBLOCK)
        return nullptr;
    return lock;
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

}  // namespace

QString StateFiles::folder(Kind kind) {
    return QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) +
           (kind == Saved ? "/state" : "/autosave");
}

QString StateFiles::path(Kind kind) const { return pathOf(pair, kind); }

StateFiles::Stamp StateFiles::stampOf(const QString& path) {
    const QFileInfo file(path);
    return {file.size(), file.lastModified()};
}

std::optional<StateFiles::State> StateFiles::latest(const QString& model) const {
    QStringList pairs;
    for (const Kind kind : {Recovery, Saved})
        for (const QFileInfo& file : filesLike(folder(kind), model + R"((-\d{1,3})?\.qsv)"))
            if (!pairs.contains(file.completeBaseName())) pairs += file.completeBaseName();

    std::optional<State> best;
    for (const QString& one : pairs) {
        if (one != pair && !claim(one)) continue;
        for (const Kind kind : {Recovery, Saved}) {
            const QFileInfo file(pathOf(one, kind));
            if (file.size() > 0 && (!best || file.lastModified() > best->savedAt))
                best = {file.filePath(), kind, file.lastModified()};
        }
    }
    return best;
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
    if (sameContents(path(other), state.path)) written[other] = stampOf(path(other));
}

bool StateFiles::write(Kind kind, const std::function<bool(const QString&)>& save) {
    const QString file = path(kind);
    QDir().mkpath(folder(kind));
    if (QFileInfo(file).size() > 0 && stampOf(file) != written[kind] && !putAside(file))
        return false;
    if (!save(file)) return false;
    written[kind] = stampOf(file);
    return true;
}

// The file keeps its name, too, until the new one replaces it.
bool StateFiles::putAside(const QString& path) const {
    const QString old = QFileInfo(path).canonicalFilePath();
    const QString place = folder(Saved);
    QDir().mkpath(place);
    QFileInfoList aside = filesLike(place, modelName + R"(-\d{8}-\d{4}(-\d+)?\.qsv)");
    for (const QFileInfo& file : aside)
        if (sameContents(file.filePath(), old)) return true;

    const QString name =
        place + '/' + modelName + QFileInfo(old).lastModified().toString("-yyyyMMdd-HHmm");
    QString target = name + ".qsv";
    for (int i = 2; QFileInfo::exists(target); ++i) target = QString("%1-%2.qsv").arg(name).arg(i);
    // A link costs nothing and cannot be half written. Not every file system has them.
    if (link(QFile::encodeName(old), QFile::encodeName(target)) != 0 && !QFile::copy(old, target))
        return false;

    // The first to go is the one that was put aside first, however old the states are.
    std::sort(aside.begin(), aside.end(), [](const QFileInfo& a, const QFileInfo& b) {
        return a.metadataChangeTime() < b.metadataChangeTime();
    });
    for (qsizetype i = 0; i <= aside.size() - mostPutAside; ++i) QFile::remove(aside[i].filePath());
    return true;
}

}  // namespace qdq
