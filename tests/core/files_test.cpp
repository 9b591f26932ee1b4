/*
 * Checks that a claim on a file keeps other processes out but is shared within one. A forked child
 * plays the other window: it reads a path from one pipe, tries to claim it, and answers with one
 * byte on a second pipe. The tests also steer the folder for the locks through environment
 * variables, which they unset at the end because later tests run in the same process.
 */
#include "core/files.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "mini_calculator.h"

namespace {

// Another process of the program, which claims what it is told and lets go at once.
class OtherWindow {
public:
    OtherWindow() {
        EXPECT_EQ(pipe(questions) | pipe(answers), 0);
        process = fork();
        if (process) return;
        char path[4096];
        // One read gets one path, because the parent waits for the answer before it sends the
        // next. The claim is a temporary and is gone at the end of its statement, so the file is
        // free again before the answer is written.
        for (ssize_t length; (length = read(questions[0], path, sizeof path)) > 0;) {
            const char got = qd_claim_file({path, static_cast<size_t>(length)}) != nullptr;
            if (write(answers[1], &got, 1) != 1) break;
        }
        // Leaves at once, without the exit handlers and buffered output inherited from the test
        // program.
        _exit(0);
    }
    ~OtherWindow() {
        // The child holds a writing end of its own pipe and would never see the end of input, so
        // it is killed, then waited for to leave no zombie.
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
    bool can_claim(const std::string& path) const {
        char got = 0;
        EXPECT_EQ(write(questions[1], path.data(), path.size()), ssize_t(path.size()));
        EXPECT_EQ(read(answers[0], &got, 1), 1);
        return got;
    }

private:
    int questions[2], answers[2];
    pid_t process;
};

TEST(Claims, GiveAFileToOneWindow) {
    const MiniCalculator mini;
    setenv("XDG_RUNTIME_DIR", mini.root.c_str(), 1);
    // Forked after the variable is set, so that both look in the same folder, and before the first
    // claim, so that the child inherits none.
    const OtherWindow other;
    const std::string disc = mini.root + "disc";
    mini.write("disc", "");
    std::filesystem::create_symlink("disc", mini.root + "link");
    {
        const auto claim = qd_claim_file(disc);
        ASSERT_TRUE(claim);
        EXPECT_FALSE(other.can_claim(disc));
        EXPECT_FALSE(other.can_claim(mini.root + "mini/../link")) << "by another name";
        EXPECT_TRUE(other.can_claim(mini.root + "other"));
        const auto again = qd_claim_file(mini.root + "link");
        EXPECT_EQ(again, claim) << "windows of one process share it";
    }
    EXPECT_TRUE(other.can_claim(disc));
    EXPECT_FALSE(qd_claim_file(""));
    EXPECT_FALSE(qd_claim_file(std::string(5000, 'x')));
    EXPECT_TRUE(std::filesystem::is_empty(mini.root + "quenderil-plus")) << "nothing is left";

    std::filesystem::permissions(mini.root + "quenderil-plus", std::filesystem::perms::all);
    EXPECT_NE(qd_private_folder(), mini.root + "quenderil-plus") << "others could take the locks";
    EXPECT_TRUE(qd_claim_file(disc));
    unsetenv("XDG_RUNTIME_DIR");
}

TEST(Claims, NeedNoFolderOfTheSystem) {
    const MiniCalculator mini;
    const std::string own = "/quenderil-plus-" + std::to_string(getuid());
    setenv("XDG_RUNTIME_DIR", (mini.root + "gone").c_str(), 1);
    setenv("TMPDIR", mini.root.c_str(), 1);
    // The root already ends in a slash, so both sides have two in a row here; the texts are
    // compared, not the folders.
    EXPECT_EQ(qd_private_folder(), mini.root + own);
    EXPECT_TRUE(qd_claim_file(mini.root + "disc"));
    setenv("TMPDIR", (mini.root + "gone").c_str(), 1);
    EXPECT_EQ(qd_private_folder(), "/tmp" + own);
    unsetenv("XDG_RUNTIME_DIR");
    unsetenv("TMPDIR");
}

}  // namespace
