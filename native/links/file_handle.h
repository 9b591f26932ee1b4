// A socket or device of the system, closed when nobody has it any more.
#pragma once

#include <poll.h>
#include <unistd.h>

#include <utility>

// Owns one descriptor, with -1 for none. Construction by moving empties the source, but assignment
// swaps, so the former descriptor is closed when the source goes.
class FileHandle {
public:
    explicit FileHandle(int opened = -1) : number_(opened) {}
    FileHandle(FileHandle&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    FileHandle& operator=(FileHandle&& other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    ~FileHandle() {
        if (number_ >= 0) ::close(number_);
    }
    explicit operator bool() const { return number_ >= 0; }
    operator int() const = delete;
    int number() const { return number_; }

    bool ready(short events, int milliseconds) const {
        pollfd one{number_, events, 0};
        // A hang-up or an error also counts as ready; a failed or interrupted poll does not.
        return number_ >= 0 && ::poll(&one, 1, milliseconds) > 0;
    }

private:
    int number_;
};
