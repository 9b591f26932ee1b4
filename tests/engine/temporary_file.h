// A file that is gone when the test ends.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>
#include <string>

// Puts the bytes into a file whose name is unique by process id and counter, and unlinks it in the
// destructor, so copying is forbidden.
struct temporary_file {
    std::string path;
    explicit temporary_file(const std::string& bytes) {
        static int number = 0;
        path = testing::TempDir() + "quenderil-" + std::to_string(getpid()) + "-" +
               std::to_string(++number) + ".qcf";
        // The stream dies with this statement, so the bytes are written out before path is opened
        // elsewhere.
        std::ofstream(path, std::ios::binary) << bytes;
    }
    ~temporary_file() { unlink(path.c_str()); }
    temporary_file(const temporary_file&) = delete;
    temporary_file& operator=(const temporary_file&) = delete;
};
