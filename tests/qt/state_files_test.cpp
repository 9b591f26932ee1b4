// What lies on the disk when calculators come and go.
#include "state_files.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QSysInfo>
#include <random>
#include <set>

using qdq::StateFiles;

namespace {

struct States : testing::Test {
    // Empties both folders. Tests with many cases call it again themselves, so that each case
    // starts with a clean disk.
    void SetUp() override {
        for (const auto kind : {StateFiles::Recovery, StateFiles::Saved}) {
            QDir(StateFiles::folder(kind)).removeRecursively();
            QDir().mkpath(StateFiles::folder(kind));
        }
    }

    // True only if every byte was taken. The file is closed on return, so others can read it at
    // once.
    static bool put(const QString& path, const QByteArray& text) {
        QFile file(path);
        return file.open(QFile::WriteOnly) && file.write(text) == text.size();
    }
    // As a calculator's state is written: a new file takes the old one's place.
    static auto save(const QByteArray& text) {
        // Returns a writer for StateFiles::write(), with its own copy of the text as it runs
        // later. The rename puts a new file under the path, so a second name of the old file keeps
        // the old contents.
        return [text](const QString& path) {
            return put(path + ".new", text) &&
                   rename(qPrintable(path + ".new"), qPrintable(path)) == 0;
        };
    }
    // The time is set after the text, as writing would set it to now again; ReadWrite keeps the
    // contents. A negative age puts the file into the future.
    static void lay(StateFiles::Kind kind, const QString& name, const QByteArray& text,
                    int secondsAgo) {
        const QString path = StateFiles::folder(kind) + '/' + name;
        ASSERT_TRUE(put(path, text));
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        file.setFileTime(QDateTime::currentDateTime().addSecs(-secondsAgo),
                         QFileDevice::FileModificationTime);
    }
    // A file that cannot be opened gives "nothing", to be told from an empty one. As a number it
    // reads 0, which the last test takes for no program.
    static QByteArray read(const QString& path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray("nothing");
    }
    // The contents of the files that were put aside.
    static QByteArray aside() {
        // Two dashes mark the files put aside; "41cx-2.qsv" has one and is a second window's own.
        // Sorting by contents makes the result independent of the names, as in "today yesterday".
        const QDir folder(StateFiles::folder(StateFiles::Saved));
        QByteArrayList texts;
        for (const QString& name : folder.entryList({"41cx-*-*.qsv"}, QDir::Files))
            texts += read(folder.filePath(name));
        std::sort(texts.begin(), texts.end());
        return texts.join(' ');
    }
};

TEST_F(States, OnlyWhatACalculatorWentOnFromIsReplaced) {
    const struct {
        const char *what, *saved, *recovery;
        // Against the 100 of the saved state, 10 makes the recovery file the newer one and 1000
        // the older. An empty text means that the file is not there at all.
        int recoveryAge;  // seconds; the saved state is 100 old
        bool goesOn;
        const char* aside;
    } cases[] = {
        {"the first start", "", "", 0, false, ""},
        {"ordinary life", "program", "program", 100, true, ""},
        {"starting anew", "program", "program", 100, false, "program"},
        {"after a crash", "yesterday", "today", 10, true, ""},
        {"starting anew after a crash", "yesterday", "today", 10, false, "today yesterday"},
        {"recovery was off for a while", "today", "long ago", 1000, true, "long ago"},
    };
    for (const auto& c : cases) {
        SetUp();
        if (*c.saved) lay(StateFiles::Saved, "41cx.qsv", c.saved, 100);
        if (*c.recovery) lay(StateFiles::Recovery, "41cx.qsv", c.recovery, c.recoveryAge);
        StateFiles files;
        const auto latest = files.latest("41cx");
        EXPECT_EQ(latest.has_value(), *c.saved != 0) << c.what;
        // Going on needs a latest state, so a case with goesOn must lay at least one file.
        c.goesOn ? files.goOnFrom("41cx", *latest) : files.startAnew("41cx");
        // Writes each kind twice. The first write meets what was there before, the second only the
        // calculator's own file, which must not be put aside.
        for (const char* now : {"new", "newer"})
            for (const auto kind : {StateFiles::Recovery, StateFiles::Saved}) {
                EXPECT_TRUE(files.write(kind, save(now)));
                EXPECT_EQ(read(files.path(kind)), now);
            }
        // Starting anew after a crash replaces two files that nobody went on from, so both are put
        // aside. Going on from "today" makes "yesterday" its own past, and nothing is. The "long
        // ago" in the last case is not what was gone on from and is kept.
        EXPECT_EQ(aside(), c.aside) << c.what;
    }
}

// A calculator's own past would soon push out those that were put aside.
TEST_F(States, CrashesPutNothingAside) {
    lay(StateFiles::Saved, "41cx.qsv", "another one", 100);
    for (int day = 0; day < 12; ++day) {
        StateFiles files;
        // Day 0 starts anew beside a foreign saved state; every later day goes on from the latest.
        // Even days write only recovery files, as if they crashed, so the foreign state is not
        // replaced before day 1. Nothing else may have joined it after twelve days.
        day ? files.goOnFrom("41cx", *files.latest("41cx")) : files.startAnew("41cx");
        const auto ends = day % 2 ? StateFiles::Saved : StateFiles::Recovery;  // or crashes
        for (const auto kind : {StateFiles::Recovery, ends})
            EXPECT_TRUE(files.write(kind, save(QByteArray::number(day))));
    }
    EXPECT_EQ(aside(), "another one");
}

TEST_F(States, AStateWhosePaperFoundNoRoomIsNotPutAside) {
    StateFiles files;
    files.startAnew("41cx");
    for (const char* text : {"new", "newer", "newest"})
        EXPECT_FALSE(files.write(StateFiles::Recovery, [&](const QString& path) {
            EXPECT_TRUE(save(text)(path));
            return false;
        }));
    // Each write found the file of the one before, whose failure was reported. It is still the
    // calculator's own and not a stranger's to be kept.
    EXPECT_EQ(aside(), "");
}

TEST_F(States, TheLatestIsTheNewestThatHoldsSomething) {
    StateFiles files;
    // Gives the contents with r or s for the kind, or an empty text when there is no state.
    const auto latest = [&] {
        const auto state = files.latest("41cx");
        return state ? read(state->path) + (state->kind == StateFiles::Recovery ? " r" : " s") : "";
    };
    EXPECT_EQ(latest(), "");
    // Neither another model's file nor one put aside is ever a candidate, however new.
    lay(StateFiles::Saved, "41c.qsv", "another model", 1);
    lay(StateFiles::Saved, "41cx-20261231-1200.qsv", "put aside", 1);
    EXPECT_EQ(latest(), "");
    // The files get younger from here on, 50, 40 and 30 seconds, and each becomes the latest,
    // whichever folder or window number it has.
    lay(StateFiles::Saved, "41cx.qsv", "a", 50);
    EXPECT_EQ(latest(), "a s");
    lay(StateFiles::Recovery, "41cx.qsv", "b", 40);
    EXPECT_EQ(latest(), "b r");
    lay(StateFiles::Saved, "41cx-2.qsv", "c", 30);
    EXPECT_EQ(latest(), "c s");
    // Empty, so it is passed over although it is the newest.
    lay(StateFiles::Recovery, "41cx-2.qsv", "", 20);
    EXPECT_EQ(latest(), "c s");
    lay(StateFiles::Saved, "41cx-192.qsv", "a model of that name", 1);
    EXPECT_EQ(latest(), "c s");
}

TEST_F(States, TheLatestIsFoundAfterTheClockWasSetBack) {
    // Dated an hour ahead, as if the clock had since been set back. What is written from now on
    // gets an earlier time and must count as the latest nevertheless.
    lay(StateFiles::Saved, "41cx.qsv", "today", -3600);
    lay(StateFiles::Saved, "41cx-2.qsv", "yesterday", 86400);
    StateFiles files;
    files.goOnFrom("41cx", *files.latest("41cx"));
    for (const char* text : {"new", "newer"}) {
        EXPECT_TRUE(files.write(StateFiles::Recovery, save(text)));
        EXPECT_EQ(read(files.latest("41cx")->path), text);
    }
    EXPECT_TRUE(files.write(StateFiles::Saved, save("newest")));
    EXPECT_EQ(read(files.latest("41cx")->path), "newest");
    // Writes the state but reports failure. The state is on the disk, so it has to be found as the
    // latest.
    const auto withoutPaper = [](const QString& path) { return save("and later")(path) && false; };
    EXPECT_FALSE(files.write(StateFiles::Saved, withoutPaper));
    EXPECT_EQ(read(files.latest("41cx")->path), "and later");
    EXPECT_EQ(aside(), "") << "the files are still its own";
}

TEST_F(States, WindowsHaveFilesOfTheirOwn) {
    StateFiles first, second;
    first.startAnew("41cx");
    second.startAnew("41cx");
    EXPECT_TRUE(first.write(StateFiles::Saved, save("first")));
    EXPECT_TRUE(second.write(StateFiles::Saved, save("second")));
    EXPECT_TRUE(second.path(StateFiles::Saved).endsWith("/41cx-2.qsv"));
    // A window that has its files looks only at those: the first one gets "first", although
    // "second" is newer.
    EXPECT_EQ(read(first.latest("41cx")->path), "first");
    EXPECT_EQ(read(second.latest("41cx")->path), "second");

    StateFiles third;
    // Both files belong to open windows, so a third one finds nothing to go on from.
    EXPECT_FALSE(third.latest("41cx"));
    // Changing the model gives the old name free. The third window then finds "second" and goes on
    // under the same name, so nothing has to be put aside.
    second.startAnew("15c");
    EXPECT_EQ(read(third.latest("41cx")->path), "second");
    third.goOnFrom("41cx", *third.latest("41cx"));
    EXPECT_TRUE(third.write(StateFiles::Saved, save("third")));
    EXPECT_TRUE(third.path(StateFiles::Saved).endsWith("/41cx-2.qsv"));
    EXPECT_EQ(aside(), "");
}

// A folder in the lock's place cannot be locked, like any file on some disks.
TEST_F(States, WindowsHaveFilesOfTheirOwnWithoutLocks) {
    for (const char* name : {"/.41cx.lock", "/.41cx-2.lock"})
        QDir().mkpath(StateFiles::folder(StateFiles::Saved) + name);
    // Declared outside the block, so that the first window goes while this one stays.
    StateFiles second;
    {
        StateFiles first;
        first.startAnew("41cx");
        second.startAnew("41cx");
        EXPECT_TRUE(first.path(StateFiles::Saved).endsWith("/41cx.qsv"));
        EXPECT_TRUE(second.path(StateFiles::Saved).endsWith("/41cx-2.qsv"));
    }
    // The first window's name became free when it was destroyed, and starting anew takes the
    // lowest free one. This also leaves the name with 2 for the third window.
    second.startAnew("41cx");
    EXPECT_TRUE(second.path(StateFiles::Saved).endsWith("/41cx.qsv"));
    // Another window crashed.
    const QString lock = StateFiles::folder(StateFiles::Saved) + "/.41cx-2.process";
    const QByteArray host = QSysInfo::machineHostName().toUtf8();
    // Claims the name for a process on this machine that does not run. Such a claim must not keep
    // the third window from it.
    ASSERT_TRUE(put(lock, "999999999\nquenderil-plus\n" + host + "\n"));
    StateFiles third;
    third.startAnew("41cx");
    EXPECT_TRUE(third.path(StateFiles::Saved).endsWith("/41cx-2.qsv"));
}

TEST_F(States, AFailedWriteLeavesWhatWasThere) {
    lay(StateFiles::Saved, "41cx.qsv", "program", 9);
    StateFiles files;
    files.startAnew("41cx");
    for (int i = 0; i < 3; ++i)
        EXPECT_FALSE(files.write(StateFiles::Saved, [](const QString&) { return false; }));
    EXPECT_EQ(read(files.path(StateFiles::Saved)), "program");
    // The old program was put aside ahead of the first attempt and is still in its place as well.
    // The further attempts add no more copies.
    EXPECT_EQ(aside(), "program");
}

// Their number does not count, but the room that they take with their papers.
TEST_F(States, ForgetsTheOneThatWasPutAsideFirstWhenTheRoomIsFull) {
    // Lays one state with a paper of the given size and has a new window put both aside.
    const auto leave = [](char state, int paper) {
        // The oldest state is the last that is put aside.
        lay(StateFiles::Saved, "41cx.qsv", QByteArray(1, state), 100000 * state);
        QFile printed(StateFiles::folder(StateFiles::Saved) + "/41cx.paper");
        // Writing into the old file would also change the paper already put aside, if both names
        // lead to the same file.
        printed.remove();  // the one before may have two names
        ASSERT_TRUE(printed.open(QFile::WriteOnly) && printed.resize(paper));
        StateFiles files;
        files.startAnew("41cx");
        EXPECT_TRUE(files.write(StateFiles::Saved, save("new")));
        // Keeps the moments of putting aside apart, as their order decides what is forgotten.
        usleep(5000);
    };
    // 26 states without paper take hardly any room, and all of them stay.
    for (char c = 'a'; c <= 'z'; ++c) leave(c, 0);
    const QByteArray small = "a b c d e f g h i j k l m n o p q r s t u v w x y z";
    EXPECT_EQ(aside(), small);
    // Six papers of 15 MiB: the four that fit and the newest remain, so only A is forgotten. The
    // small ones were put aside earlier but stay.
    for (char c = 'A'; c <= 'F'; ++c) leave(c, 15 << 20);  // there is room for four of these
    EXPECT_EQ(aside(), "B C D E F " + small) << "and for the one that was put aside just now";
    // 100 MiB is more than the room there is, yet the newest is kept whatever its size. B goes,
    // and C to F still fit.
    leave('G', 100 << 20);
    EXPECT_EQ(aside(), "C D E F G " + small);
    // G is no longer the newest, so its size counts now and it goes, while C to F stay.
    leave('H', 0);
    EXPECT_EQ(aside(), "C D E F H " + small);
    // 26 small ones and C, D, E, F and H make 31: a forgotten state takes its paper with it.
    EXPECT_EQ(QDir(StateFiles::folder(StateFiles::Saved)).entryList({"41cx-*.paper"}).size(), 31);
}

// Somebody opens one that the next writes would replace.
TEST_F(States, KeepWhatIsAboutToBeOpened) {
    lay(StateFiles::Saved, "41cx.qsv", "first", 100);
    StateFiles files;
    files.startAnew("41cx");
    EXPECT_TRUE(files.write(StateFiles::Saved, save("second")));
    ASSERT_EQ(aside(), "first");
    const QDir folder(StateFiles::folder(StateFiles::Saved));
    const QString first = folder.filePath(folder.entryList({"41cx-*.qsv"})[0]);
    // One is the window's present file, which the next write replaces; the other was put aside
    // before.
    for (const auto& [path, text] :
         {std::pair(files.path(StateFiles::Saved), "second"), std::pair(first, "first")}) {
        // Must come before the writes. The contents are read from the path it returns, not from
        // the one it was given.
        const QString kept = files.keep(path);
        files.forget();
        for (const char* now : {"newer", "newest"})
            EXPECT_TRUE(files.write(StateFiles::Saved, save(now)));
        EXPECT_EQ(read(kept), text);
    }
    // A path outside the folder or of another model is given back unchanged. filePath() returns an
    // absolute path as it is.
    for (const char* other : {"/elsewhere/41cx.qsv", "15c.qsv"})
        EXPECT_EQ(files.keep(folder.filePath(other)), folder.filePath(other));
}

// Windows of one model come, go and crash in any order. Whatever was saved is still there, or what
// became of it, and the next start finds what was saved last.
TEST_F(States, NothingIsLostInAnyOrder) {
    // A number stands for the state of a calculator, so that a file's text tells which program it
    // holds.
    struct Window {
        StateFiles files;
        int program = 0;  // 0: nobody used the calculator
    };
    // The seed alone decides all steps, so a failure can be repeated from the seed and the story
    // in its message.
    for (unsigned seed = 0; seed < 100; ++seed) {
        SetUp();
        std::mt19937 random(seed);
        // Entry 0 is the empty calculator and ends every walk through the ancestors.
        std::vector<int> before{0};  // the program that each one was made from
        std::set<int> saved;
        int last = 0;
        std::vector<std::unique_ptr<Window>> windows;
        std::string story;

        const auto write = [&](Window& window, StateFiles::Kind kind) {
            // A calculator that nobody used leaves no file, so 0 is never among the saved ones.
            if (!window.program) return;
            EXPECT_TRUE(window.files.write(kind, save(QByteArray::number(window.program))));
            saved.insert(last = window.program);
        };
        // The order of an ordinary close: recovery first, then the saved state.
        const auto leave = [&](Window& window) {
            write(window, StateFiles::Recovery);
            write(window, StateFiles::Saved);
        };
        const auto open = [&](Window& window, bool resume) {
            const auto latest = window.files.latest("41cx");
            const int found = latest ? read(latest->path).toInt() : 0;
            // Only with no other window open must the latest be what was saved last, since open
            // windows keep their files to themselves.
            EXPECT_TRUE(!windows.empty() || found == last) << seed << story;
            window.program = resume ? found : 0;
            latest&& resume ? window.files.goOnFrom("41cx", *latest)
                            : window.files.startAnew("41cx");
        };
        // Every edit makes a new program and notes its origin. Two edits of an empty calculator
        // give 1 and 2, with before[1] = 0 and before[2] = 1.
        const auto edit = [&](Window& window) {
            before.push_back(window.program);
            window.program = int(before.size()) - 1;
        };
        const auto openFile = [&](Window& window) {
            const QDir folder(
                StateFiles::folder(random() % 2 ? StateFiles::Saved : StateFiles::Recovery));
            const QStringList names = folder.entryList({"*.qsv"}, QDir::Files);
            if (names.isEmpty()) return;
            const QString path = folder.filePath(names[qsizetype(random() % names.size())]);
            const int program = read(path).toInt();
            // Kept before the window writes its own state, because that may replace the very file
            // that was picked.
            const QString kept = window.files.keep(path);
            leave(window);
            EXPECT_EQ(read(kept).toInt(), program) << story;
            window.program = program;
            window.files.forget();
        };
        // A program counts as still there if a file holds it or one made from it. With before[2] =
        // 1, a file with 2 is enough for 1.
        const auto survives = [&](int program) {
            for (const auto kind : {StateFiles::Saved, StateFiles::Recovery}) {
                const QDir folder(StateFiles::folder(kind));
                for (const QString& name : folder.entryList({"*.qsv"}, QDir::Files))
                    for (int one = read(folder.filePath(name)).toInt(); one; one = before[one])
                        if (one == program) return true;
            }
            return false;
        };

        for (int step = 0; step < 14; ++step) {
            const unsigned what = random() % 9;
            const bool resume = random() % 4;
            story += " " + std::to_string(what) + (resume ? "r" : "");
            // The first step always opens a window, and there are never more than three. With
            // three open, a 0 falls through and becomes an edit.
            if (windows.empty() || (what == 0 && windows.size() < 3)) {
                auto window = std::make_unique<Window>();
                open(*window, resume);
                windows.push_back(std::move(window));
                continue;
            }
            const auto at = windows.begin() + long(random() % windows.size());
            Window& window = **at;
            if (what <= 3) edit(window);
            if (what == 4) write(window, resume ? StateFiles::Recovery : StateFiles::Saved);
            if (what == 5) openFile(window);
            if (what == 6 || what == 7) leave(window);
            if (what == 7) open(window, resume);
            // Erased last, as window refers to the element. 6 has written its state by now, 8 has
            // not and so stands for a crash.
            if (what == 6 || what == 8) windows.erase(at);  // closed, or crashed
            // Checked after each step, so the story ends with the one that lost a program.
            for (const int program : saved) ASSERT_TRUE(survives(program)) << seed << story;
        }
    }
}

}  // namespace
