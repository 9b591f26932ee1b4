/*
 * Runs a serial device in raw mode, held for one user at a time, as a way to an HP-IL loop or to a
 * printer. A line saves the settings it finds and puts them back when destroyed. The box packs
 * frames into one or two bytes and counts those that do not come back. It is handed out only after
 * its opening frame has returned, and it sends a closing frame while its line is still open.
 */
#include "links/serial.h"

#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <termios.h>

#include <algorithm>

#include "base/clock.h"
#include "base/text.h"
#include "links/file_handle.h"

namespace {

struct speed {
    unsigned baud;
    speed_t code;
};
// A speed that is not in this table cannot be opened, whatever the device could do.
constexpr speed speeds[] = {
    {1200, B1200},   {2400, B2400},   {4800, B4800},     {9600, B9600},     {19200, B19200},
    {38400, B38400}, {57600, B57600}, {115200, B115200}, {230400, B230400},
};

class SerialLine {
public:
    static std::unique_ptr<SerialLine> open(const std::string& device, unsigned baud) {
        const auto known = std::ranges::find(speeds, baud, &speed::baud);
        // O_NOCTTY keeps the device from becoming the program's controlling terminal, and
        // O_NONBLOCK keeps open from waiting for a carrier.
        FileHandle line(::open(device.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
        struct stat info {};
        termios before{};
        if (known == std::end(speeds) || !line || fstat(line.number(), &info) != 0 ||
            !S_ISCHR(info.st_mode) || tcgetattr(line.number(), &before) != 0 ||
            ioctl(line.number(), TIOCEXCL) != 0)
            return nullptr;
        termios raw = before;
        cfmakeraw(&raw);
        // CLOCAL ignores the modem lines, so a cable without them works; CREAD switches the
        // receiver on.
        raw.c_cflag |= CLOCAL | CREAD;
        raw.c_cflag &= ~(CSTOPB | CRTSCTS);  // who does not listen must not hold us up
        cfsetspeed(&raw, known->code);
        // The object exists before the settings change, so that its destructor restores them and
        // ends the exclusive use if tcsetattr fails.
        auto opened = std::unique_ptr<SerialLine>(new SerialLine(std::move(line), before));
        if (tcsetattr(opened->line_.number(), TCSANOW, &raw) != 0) return nullptr;
        return opened;
    }
    ~SerialLine() {
        // TCSADRAIN lets the last bytes leave at the old speed before the settings change, among
        // them the closing frame of a box.
        tcsetattr(line_.number(), TCSADRAIN, &before_);
        ioctl(line_.number(), TIOCNXCL);
    }

    bool write(const uint8_t* bytes, size_t count) {
        // Once a write has failed, the next ones do not wait until one succeeds again. Sending
        // 1000 single bytes to a stuck printer thus costs 20 ms and not 20 s. The flag is set
        // first so that the early return leaves it set.
        const int patience_ms = stuck_ ? 0 : 20;
        stuck_ = true;
        while (count && line_.ready(POLLOUT, patience_ms)) {
            const ssize_t done = ::write(line_.number(), bytes, count);
            if (done <= 0) return false;
            bytes += done;
            count -= static_cast<size_t>(done);
        }
        stuck_ = count;
        return !stuck_;
    }
    std::optional<uint8_t> read(int milliseconds) {
        uint8_t byte;
        if (!line_.ready(POLLIN, milliseconds) || ::read(line_.number(), &byte, 1) != 1)
            return std::nullopt;
        return byte;
    }

    // No event is asked for, so what can be reported is an error or a hang-up, which poll tells
    // unasked.
    bool is_unplugged() const { return line_.ready(0, 0); }

private:
    SerialLine(FileHandle line, const termios& before) : line_(std::move(line)), before_(before) {}
    FileHandle line_;
    termios before_;
    bool stuck_ = false;
};

// A frame is a byte with its upper bits and one with the lower ones; the first is left out while it
// stays the same.
class PilBox : public LoopTransport {
public:
    static constexpr uint16_t opens = 0x496, closes = 0x494;

    explicit PilBox(std::unique_ptr<SerialLine> line) : line_(std::move(line)) {}
    // Runs before `line_` is destroyed, so the frame can still be written.
    ~PilBox() override { PilBox::send(closes); }

    bool send(uint16_t frame) override {
        // 0x496 becomes 0x32 and 0x56. If 0x494 follows, its upper byte is 0x32 again and 0x54
        // goes alone. `sent_upper_` starts at 0, which no upper byte equals because 0x20 is set in
        // each, so the first frame is sent whole.
        const auto upper = static_cast<uint8_t>(0x20 | (frame >> 6 & 0x1F));
        const uint8_t bytes[] = {upper, static_cast<uint8_t>(0x40 | (frame & 0x3F))};
        const bool again = upper == sent_upper_;
        sent_upper_ = upper;
        ++unanswered_;
        works_ = line_->write(bytes + again, sizeof bytes - again);
        return works_;
    }

    std::optional<uint16_t> receive(int milliseconds) override {
        constexpr int most_bytes = 16;  // of which none ends a frame
        // Each byte may take the full waiting time. The bound keeps a line full of noise from
        // holding the caller for ever.
        for (int n = 0; n < most_bytes; ++n) {
            const auto byte = line_->read(milliseconds);
            if (!byte) break;
            if (*byte & 0xC0) unanswered_ = 0;
            // Here the byte brings seven bits and replaces the lowest of the upper ones. With
            // `upper_` at 0x12, both 0x96 and 0x56 give 0x496. `upper_` outlives the call, as
            // later frames may come without it.
            if (*byte & 0x80) return static_cast<uint16_t>((upper_ & 0x1E) << 6 | (*byte & 0x7F));
            if (*byte & 0x40) return static_cast<uint16_t>(upper_ << 6 | (*byte & 0x3F));
            if (*byte & 0x20) upper_ = *byte & 0x1F;
        }
        return std::nullopt;
    }

    std::string status() override {
        // One frame may still be on its way round; two without an answer count as silence.
        const bool answers = works_ && unanswered_ < 2 && !line_->is_unplugged();
        return answers ? "The PIL-Box is connected." : "The PIL-Box does not answer any more.";
    }

private:
    std::unique_ptr<SerialLine> line_;
    uint8_t sent_upper_ = 0, upper_ = 0;
    bool works_ = true;
    int unanswered_ = 0;  // frames since the last one that came back
};

class SerialPrinter : public ByteTransport {
public:
    SerialPrinter(std::unique_ptr<SerialLine> line, std::string device)
        : line_(std::move(line)), device_(std::move(device)) {}
    // A byte that fails is counted and dropped, not tried again.
    void send(uint8_t byte) override { ++(line_->write(&byte, 1) ? sent_ : failed_); }
    std::string status() const override {
        std::string text = format_text("Sending to %s: %u bytes", device_.c_str(), sent_);
        return failed_ ? text + format_text(", %u failed.", failed_) : text + ".";
    }

private:
    std::unique_ptr<SerialLine> line_;
    std::string device_;
    unsigned sent_ = 0, failed_ = 0;
};

}  // namespace

bool is_pil_box_speed(unsigned baud) { return baud == 115200 || baud == 230400; }
bool is_printer_speed(unsigned baud) {
    return baud <= 115200 && std::ranges::find(speeds, baud, &speed::baud) != std::end(speeds);
}

std::unique_ptr<LoopTransport> open_pil_box(const std::string& device, unsigned baud) {
    constexpr uint64_t patience_us = 1'000'000;
    constexpr uint16_t answer_bits = 0x3F;
    auto line = SerialLine::open(device, baud);
    if (!line) return nullptr;
    auto box = std::make_unique<PilBox>(std::move(line));
    if (!box->send(PilBox::opens)) return nullptr;
    const uint64_t end = get_elapsed_time_us() + patience_us;
    while (get_elapsed_time_us() < end)
        if (const auto answer = box->receive(50);
            answer && !((*answer ^ PilBox::opens) & answer_bits))
            return box;
    return nullptr;
}

std::unique_ptr<ByteTransport> open_serial_printer(const std::string& device, unsigned baud) {
    auto line = SerialLine::open(device, baud);
    return line ? std::make_unique<SerialPrinter>(std::move(line), device) : nullptr;
}
