// DOSLINK: what the HP-75 sends becomes a file of the computer, and what it asks for comes from
// another one.
#include "base/files.h"
#include "hp75/storage.h"

void hp75_doslink::set_files(const std::string& input, const std::string& output) {
    if (input != input_path_) input_.reset();
    if (output != output_path_) {
        output_.reset();
        unwritten_.clear();
    }
    input_path_ = input;
    output_path_ = output;
}

void hp75_doslink::clear() {
    input_.reset();
    output_.reset();
    unwritten_.clear();
}

// Each byte is written at once: the user looks at the file while the HP-75 goes on. On a full disk
// they wait for room, so that the file has no gap.
void hp75_doslink::receive(uint8_t byte, bool) {
    if (!output_ && may_write_file(output_path_)) {
        output_.reset(std::fopen(output_path_.c_str(), "wb"));
        if (output_) std::setvbuf(output_.get(), nullptr, _IONBF, 0);
    }
    if (!output_) return;
    unwritten_ += static_cast<char>(byte);
    unwritten_.erase(0, std::fwrite(unwritten_.data(), 1, unwritten_.size(), output_.get()));
}

std::optional<uint8_t> hp75_doslink::next_byte() {
    if (!input_ && file_exists(input_path_)) input_.reset(std::fopen(input_path_.c_str(), "rb"));
    const int byte = input_ ? std::fgetc(input_.get()) : EOF;
    if (byte == EOF) return std::nullopt;
    return static_cast<uint8_t>(byte);
}
