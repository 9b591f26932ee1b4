// DOSLINK: what the HP-75 sends becomes a file of the computer, and what it asks for comes from
// another one.
#include <sys/stat.h>

#include <cerrno>
#include <cstring>

#include "base/files.h"
#include "base/text.h"
#include "hp75/storage.h"

namespace {
bool leads_to(const std::string& path, std::FILE* file) {
    struct stat there {};
    struct stat open {};
    return stat(path.c_str(), &there) == 0 && fstat(fileno(file), &open) == 0 &&
           there.st_dev == open.st_dev && there.st_ino == open.st_ino;
}
}  // namespace

void hp75_doslink::set_files(const std::string& input, const std::string& output) {
    if (input != input_path_) input_.reset();
    input_path_ = input;
    if (output == output_path_) return;
    if (output.empty() || is_cut_) end_output();
    write();
    output_.reset();
    is_begun_ = false;
    output_path_ = output;
    write();  // what found no room before: this file may have been chosen for that
}

void hp75_doslink::clear() {
    input_.reset();
    end_output();
}

void hp75_doslink::end_output() {
    write();
    output_.reset();
    unwritten_.clear();
    is_begun_ = is_cut_ = false;
    status = fine;
}

// Each byte is written at once: the user looks at the file while the HP-75 goes on. On a full disk
// they wait for room, so that the file has no gap. Where too many wait, it ends there.
void hp75_doslink::receive(uint8_t byte, bool) {
    constexpr size_t most = 1 << 20;
    if (output_path_.empty() || is_cut_) return;
    const bool others_wait = !unwritten_.empty();
    is_cut_ = unwritten_.size() == most;
    if (!is_cut_) unwritten_ += static_cast<char>(byte);
    if (!others_wait) write();
}

void hp75_doslink::write() {
    if (unwritten_.empty()) return;
    // Whoever takes the file away looks for what follows in a new one, or behind what lies there.
    if (output_ && !leads_to(output_path_, output_.get())) output_.reset();
    errno = 0;
    if (!output_ && may_write_file(output_path_)) {
        // Emptied once, and then written at its end: an editor may have changed it meanwhile.
        if (!is_begun_) is_begun_ = File(std::fopen(output_path_.c_str(), "wb")) != nullptr;
        if (is_begun_) output_.reset(std::fopen(output_path_.c_str(), "ab"));
        if (output_) std::setvbuf(output_.get(), nullptr, _IONBF, 0);
    }
    if (output_)
        unwritten_.erase(0, std::fwrite(unwritten_.data(), 1, unwritten_.size(), output_.get()));
    fault_ = errno;
    status = unwritten_.empty() && !is_cut_ ? fine : not_written;
}

std::string hp75_doslink::trouble() const {
    if (is_cut_)
        return "DOSLINK could not write all that the HP-75 has sent: the end is missing in " +
               output_path_ + ".";
    if (unwritten_.empty()) return {};
    return format_text(
        "DOSLINK cannot write to %s: %s. What the HP-75 sends waits until it can, and "
        "is lost if the program ends before.",
        output_path_.c_str(), fault_ ? std::strerror(fault_) : "it is no file");
}

std::optional<uint8_t> hp75_doslink::next_byte() {
    if (!input_ && file_exists(input_path_)) input_.reset(std::fopen(input_path_.c_str(), "rb"));
    if (input_) std::clearerr(input_.get());  // it may have grown since its end was read
    const int byte = input_ ? std::fgetc(input_.get()) : EOF;
    if (byte == EOF) return std::nullopt;
    return static_cast<uint8_t>(byte);
}
