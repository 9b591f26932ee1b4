/*
 * Checks that a file is replaced either wholly or not at all. Each test works in a fresh temporary
 * folder and, besides reading the content back, mostly counts the entries there, so that a
 * temporary file left behind shows up. The last test does without the count: it kills a forked
 * writer at varying moments and looks only at the content.
 */
#include "base/atomic_file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "base/files.h"

namespace fs = std::filesystem;

namespace {

class AtomicFile : public testing::Test {
protected:
    void SetUp() override {
        std::string path = fs::temp_directory_path() / "qdq-base-XXXXXX";
        ASSERT_TRUE(mkdtemp(path.data()));
        folder = path + "/";
    }
    void TearDown() override { fs::remove_all(folder); }
    std::string read(const std::string& name) const {
        // A file that cannot be read shows as "none", which no test writes as content.
        return read_whole(folder + name, 1 << 28).value_or("none");
    }
    // Counts links and hidden files too, so stray temporary files are included.
    size_t files() const {
        return static_cast<size_t>(
            std::distance(fs::directory_iterator(folder), fs::directory_iterator()));
    }
    std::string folder;
};

TEST_F(AtomicFile, ReplacesWholeFiles) {
    EXPECT_TRUE(qd_write_file_atomic(folder + "a", "old"));
    ASSERT_EQ(chmod((folder + "a").c_str(), 0640), 0);
    // The target is relative to the folder of the link. Writing through the link must replace "a"
    // and not the link itself.
    fs::create_symlink("a", folder + "link");
    EXPECT_TRUE(qd_write_file_atomic(folder + "link", "new"));
    EXPECT_EQ(read("a"), "new");
    EXPECT_TRUE(fs::is_symlink(folder + "link"));
    struct stat info {};
    ASSERT_EQ(stat((folder + "a").c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 07777, 0640u) << "the new file keeps the old one's mode";
    EXPECT_EQ(files(), 2u);
}

TEST_F(AtomicFile, ClearsAwayWhatKilledWritesLeft) {
    for (const char* name : {".qdq-1-0.tmp", ".qdq-2-0.tmp", "mine.tmp"})
        ASSERT_TRUE(qd_write_file_atomic(folder + name, "half"));
    // Two files are made two hours old, one with the program's own name pattern and one without.
    // Only old and matching together lead to removal; ageing has to come last, since writing would
    // renew the time.
    for (const char* old : {".qdq-1-0.tmp", "mine.tmp"})
        fs::last_write_time(folder + old, fs::file_time_type::clock::now() - std::chrono::hours(2));
    EXPECT_TRUE(qd_write_file_atomic(folder + "a", "whole"));
    EXPECT_EQ(read(".qdq-1-0.tmp"), "none");
    EXPECT_EQ(read(".qdq-2-0.tmp"), "half") << "somebody still writes it";
    EXPECT_EQ(read("mine.tmp"), "half");
}

TEST_F(AtomicFile, LeavesTheOldFileWhenItCannotWrite) {
    ASSERT_TRUE(qd_write_file_atomic(folder + "a", "old"));
    {
        qd_atomic_file given_up;
        ASSERT_TRUE(qd_atomic_begin(given_up, folder + "a"));
        given_up.write("new");
        // Finishing with false gives the write up and reports failure, though nothing went wrong.
        EXPECT_FALSE(qd_atomic_finish(given_up, false));
        // The same object is begun again and then goes out of scope unfinished; its destructor has
        // to clear the temporary file away, or the count below would be 2.
        ASSERT_TRUE(qd_atomic_begin(given_up, folder + "a"));
        given_up.write("left behind");
    }
    EXPECT_EQ(read("a"), "old");
    EXPECT_EQ(files(), 1u);
    // No name at all, a folder, a folder that does not exist, and a device, which must not be
    // replaced by a regular file.
    for (const std::string& path :
         {std::string(), folder, folder + "no/where", std::string("/dev/null")})
        EXPECT_FALSE(qd_write_file_atomic(path, "x")) << path;
}

TEST_F(AtomicFile, RespectsProtectionExceptForTheProgramsOwn) {
    ASSERT_TRUE(qd_write_file_atomic(folder + "a", "old"));
    ASSERT_EQ(chmod((folder + "a").c_str(), 0444), 0);
    EXPECT_FALSE(qd_write_file_atomic(folder + "a", "new"));
    EXPECT_EQ(read("a"), "old");
    // The last argument overrides the protection, and the file is writable afterwards, so the
    // plain write that follows succeeds.
    EXPECT_TRUE(qd_write_file_atomic(folder + "a", "new", true));
    EXPECT_TRUE(qd_write_file_atomic(folder + "a", "newer")) << "it is not protected any more";
    EXPECT_EQ(files(), 1u);
}

// The writer is killed again and again while it replaces one content by another.
TEST_F(AtomicFile, SurvivesTheDeathOfItsWriter) {
    // The lengths differ as well as the letters, so a shortened or mixed file equals neither.
    const std::string contents[] = {std::string(300'000, 'a'), std::string(500'000, 'b')};
    ASSERT_TRUE(qd_write_file_atomic(folder + "a", contents[0]));
    for (int round = 0; round < 40; ++round) {
        const pid_t writer = fork();
        // The child never leaves this loop, so it cannot go on to run the remaining tests.
        if (writer == 0)
            for (size_t n = 0;; ++n) qd_write_file_atomic(folder + "a", contents[n % 2]);
        // The delay grows from 500 to 8729 microseconds, so the kill hits different stages of a
        // write.
        usleep(static_cast<useconds_t>(500 + round * 211));
        kill(writer, SIGKILL);
        // Reading starts only after the writer is really gone.
        waitpid(writer, nullptr, 0);
        const std::string found = read("a");
        ASSERT_TRUE(found == contents[0] || found == contents[1]) << found.size();
    }
}

}  // namespace
