// Where a calculator's memory lies while the program does not run. Each model has a saved state,
// written when its window leaves it, and a recovery file, written every minute; a second window of
// the model has a pair of its own, "41cx-2". What another calculator left in them is not lost: it
// is put aside under its date before the first write, and stays until such states fill a lot of
// room. What the calculator had printed lies beside each state.
#pragma once

#include <QDateTime>
#include <QList>
#include <functional>
#include <memory>
#include <optional>

namespace qdq {

class StateFiles {
public:
    enum Kind { Recovery, Saved };
    struct State {
        QString path;
        Kind kind;
        QDateTime savedAt;
    };

    static QString folder(Kind kind);
    static bool copy(const QString& source, const QString& target);  // whole or not at all
    static QString paperOf(const QString& state);
    // Whether the file lies where the program keeps its own, and replaces them.
    static bool isOwn(const QString& path);

    // All the model's files that no other window has, the latest first.
    QList<State> found(const QString& model) const;
    std::optional<State> latest(const QString& model) const;

    // From now on the files are for a calculator of this model. It starts anew; or, when it could
    // be restored, it goes on from this state, whose files are its own then.
    void startAnew(const QString& model);
    void goOnFrom(const QString& model, const State& state);
    // What the files hold is not what the calculator was before.
    void forget() { written[Recovery] = written[Saved] = {}; }
    // For a state that will be needed after the next writes: where it stays till then.
    QString keep(const QString& path);

    const QString& model() const { return modelName; }
    QString path(Kind kind) const;
    // Has `save` write the file. False when it could not, or the old one could not be put aside.
    bool write(Kind kind, const std::function<bool(const QString&)>& save);

private:
    struct Stamp {
        qint64 size = -1;
        QDateTime time;
        bool operator==(const Stamp&) const = default;
    };
    static Stamp stampOf(const QString& path);
    // Puts aside what another calculator has left there. False when that cannot be done.
    bool takeOver(Kind kind);
    QString putAside(const QString& path);  // its new place; empty when it cannot be done
    void forgetOldest() const;
    void makeLatest(const QString& path) const;

    QString modelName;
    QString pair;                // the file name of both files
    std::shared_ptr<void> lock;  // keeps other windows from them
    Stamp written[2];            // the calculator's own files, by kind
    QStringList spared;          // was put aside by this window, which does not forget it again
};

}  // namespace qdq
