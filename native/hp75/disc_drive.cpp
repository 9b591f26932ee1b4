// The disc drive's commands and its medium.
#include <algorithm>
#include <fstream>

#include "base/files.h"
#include "hp75/storage.h"

namespace {

constexpr size_t record_size = 256;
constexpr uint8_t blank = 0xFF;
constexpr uint16_t last_of_old_media = 2559;  // where an image does not tell
constexpr uint32_t last_of_all = 0xFFFF;

uint32_t word(std::span<const uint8_t> bytes, size_t at) {
    return static_cast<uint32_t>(bytes[at]) << 24 | static_cast<uint32_t>(bytes[at + 1]) << 16 |
           static_cast<uint32_t>(bytes[at + 2]) << 8 | bytes[at + 3];
}

void put_word(std::span<uint8_t> bytes, size_t at, uint32_t value) {
    for (size_t n = 0; n < 4; ++n) bytes[at + n] = static_cast<uint8_t>(value >> (24 - 8 * n));
}

// A LIF volume begins with the bytes 80 00. Callers hand in a whole record, so the indices up to
// 35 used by these helpers stay inside it.
bool is_lif(std::span<const uint8_t> header) { return header[0] == 0x80 && header[1] == 0; }
// Bytes 20 and 21 must read 00 01 before the three words from byte 24 on mean tracks, surfaces and
// sectors.
bool tells_geometry(std::span<const uint8_t> header) { return header[20] == 0 && header[21] == 1; }

hp75_drive::Geometry geometry_in(std::span<const uint8_t> header) {
    return {word(header, 24), word(header, 28), word(header, 32)};
}

// What is not a regular file never is a medium: reading a pipe would not end.
std::fstream open_image(const std::string& path, std::ios::openmode mode) {
    return file_exists(path) ? std::fstream(path, mode | std::ios::binary) : std::fstream();
}

// Beyond the file's end the medium is blank. False when there is no image, or none that can be
// read.
bool read_from(const std::string& path, uint32_t record, std::span<uint8_t, record_size> to) {
    // The buffer is filled before the read, so a file that ends inside the record leaves 0xFF in
    // the rest of it.
    std::ranges::fill(to, blank);
    std::fstream file = open_image(path, std::ios::in);
    if (!file.is_open()) return false;
    file.seekg(static_cast<std::streamoff>(record * record_size));
    file.read(reinterpret_cast<char*>(to.data()), record_size);
    // Reading at or past the file's end sets eofbit and failbit but not badbit, so it counts as a
    // success with blank data. Testing the stream itself would turn every unwritten record into an
    // error.
    return !file.bad();
}

}  // namespace

// The HP-75 may be writing. It goes on in its place when only the protection changes, and hears
// that it cannot when the medium does: what follows would begin at the new one's header.
void hp75_drive::set_image(const std::string& path, bool write_protected) {
    if (path != path_) {
        // Only a change away from an image sets this, since with an empty drive nobody can have
        // been in the middle of a transfer. receive() then refuses data until the next listen
        // command clears it.
        is_for_another_ |= !path_.empty();
        path_ = path;
        clear();
        status = fine;
        geometry_ = {};
    } else if (write_protected != protected_) {
        tell(fine);
    }
    protected_ = write_protected;
    // Another file may have taken this one's place. A medium that is just formatted keeps its size.
    Buffer header;
    // A header that begins with 0xFF, as format() leaves it, ends here with the geometry
    // untouched. When the path has changed, the geometry was already reset above.
    if (!read_from(path_, 0, header) || header[0] == blank) return;
    geometry_ = {};
    if (!is_lif(header) || !tells_geometry(header)) return;
    const Geometry found = geometry_in(header);
    // The upper limit keeps the count and the number of the last record within 16 bits, as the
    // reply in next_byte() and the halves in complete_header() need it.
    if (found.records() >= 4 && found.records() <= 65535) geometry_ = found;
}

// The status and the geometry are not touched here; set_image() resets them itself when the path
// changes.
void hp75_drive::clear() {
    half_target_ = false;
    record_ = 0;
    pointer_ = 0;
    unheard_failure_ = false;
    for (Buffer& buffer : buffers_) buffer.fill(blank);
}

void hp75_drive::read_record() {
    // Without a path read_from() is not called, so the buffer is blanked here too and no data of
    // an earlier record stays in it.
    buffers_[0].fill(blank);
    const bool is_read = !path_.empty() && read_from(path_, record_, buffers_[0]);
    tell(is_read ? fine : path_.empty() ? no_medium : no_image);
}

// Who sends many records asks only at their end whether they are there. Until then, what else the
// drive does must not hide that one of them is not.
void hp75_drive::tell(uint16_t outcome) {
    // A failed write followed by a good one leaves the failure in place, because the flag is set
    // and the status is not fine. Without the flag the latest outcome replaces the earlier one.
    if (status == fine || !unheard_failure_) status = outcome;
}

// A fresh volume gets the drive's geometry, for programs that ask the medium.
void hp75_drive::complete_header() {
    Buffer& header = buffers_[0];
    if (record_ != 0 || !is_lif(header) || header[20] != 0) return;
    const auto records = static_cast<uint32_t>(geometry_.records());
    // The number of the last record, in both halves of the word. With 512 records that is 511, so
    // the word is 0x01FF01FF.
    const uint32_t unknown = (records - 1) << 16 | (records - 1);
    const bool empty = std::all_of(header.begin() + 24, header.begin() + 36,
                                   [](uint8_t byte) { return byte == 0; });
    // Two kinds of header are completed: one whose three words all hold that placeholder, which
    // also loses bit 6 of byte 18, and one where byte 21 and all twelve geometry bytes are zero. A
    // header with other values keeps them.
    if (header[21] == 1 && geometry_in(header) == Geometry{unknown, unknown, unknown})
        header[18] &= 0xBF;
    else if (header[21] != 0 || !empty)
        return;
    header[21] = 1;
    put_word(header, 24, geometry_.tracks);
    put_word(header, 28, geometry_.surfaces);
    put_word(header, 32, geometry_.sectors);
}

uint16_t hp75_drive::put_record() {
    if (path_.empty() || protected_) return refused;
    // advance() stops at 65536, one past the last record, and a write that arrives there ends
    // here.
    if (record_ > last_of_all) return no_such_record;
    // Opening for reading as well as writing keeps the contents; with out alone the stream would
    // empty the image.
    std::fstream file = open_image(path_, std::ios::in | std::ios::out);
    if (!file.is_open()) return refused;
    file.seekp(static_cast<std::streamoff>(record_ * record_size));
    file.write(reinterpret_cast<const char*>(buffers_[0].data()), record_size);
    // Closing flushes what the stream still buffers, so a full disk may show only now. The result
    // is therefore taken after it.
    file.close();
    return file ? fine : not_written;
}

void hp75_drive::write_record() {
    complete_header();
    tell(put_record());
    // This follows the status and not the outcome of this one write, so an earlier failure that
    // tell() has kept stays flagged when later records succeed.
    unheard_failure_ = status != fine;
}

// Data that never ends must not come round to the volume's header.
void hp75_drive::advance() {
    if (record_ <= last_of_all) ++record_;
}

// What changes a part of a record stays at it.
void hp75_drive::write_part() {
    write_record();
    if (!rereads_) advance();
}

// Only 128 records, 32768 bytes of 0xFF, are written whatever the geometry is, since read_from()
// gives blank records beyond the file's end. The status is set directly, so an earlier failure
// does not outlast a new format.
void hp75_drive::format() {
    constexpr size_t records = 128;
    status = path_.empty() ? no_medium : protected_ ? refused : fine;
    if (status != fine) return;
    std::ofstream file;
    // The permission is asked first because opening with trunc already destroys the old contents.
    if (may_write_file(path_)) file.open(path_, std::ios::binary | std::ios::trunc);
    if (!file.is_open()) {
        status = refused;
        return;
    }
    file << std::string(records * record_size, static_cast<char>(blank));
    file.close();
    if (!file) status = not_written;
}

// The limit comes from the medium's header, read afresh into a local buffer so that the data in
// buffers_[0] survives a seek. A target beyond the limit leaves record_ where it was, and a good
// seek does not reset the status.
void hp75_drive::seek(uint16_t target) {
    Buffer header;
    if (path_.empty() || !read_from(path_, 0, header)) {
        status = path_.empty() ? no_medium : no_image;
        return;
    }
    uint64_t last = geometry_.records() - 1;
    const bool other_system = header[0] == 0xEB && header[2] == 0x90;
    if (other_system) {
        // Such a medium has no LIF geometry to go by, so the whole range of a 16-bit target is
        // open.
        last = last_of_all;
    } else if (is_lif(header)) {
        const uint64_t records = tells_geometry(header) ? geometry_in(header).records() : 0;
        // With no geometry in the header records is 0 and this wraps to a huge number; the next
        // test catches that and puts 2559 in its place.
        last = records - 1;
        if (!records || records > 65536) {
            last = last_of_old_media;
            if (tells_geometry(header)) status = no_such_record;
        }
    }
    if (target > last)
        status = no_such_record;
    else
        record_ = target;
}

// The number stays in listen_ and decides what receive() does with the bytes that follow. Numbers
// without a case here, such as 0 and 3, have no effect but that.
void hp75_drive::listen_command(int number) {
    listen_ = static_cast<uint8_t>(number);
    is_for_another_ = false;
    switch (number) {
        case 1:
            rereads_ = false;
            return;
        case 2:
            rereads_ = false;
            pointer_ = 0;
            return;
        case 4:
            // The next byte must count as the high half of a target, even if an earlier transfer
            // broke off after one byte.
            half_target_ = rereads_ = false;
            return;
        case 5:
            return format();
        case 6:
            rereads_ = true;
            // The record is fetched first, so that the bytes which follow replace only a part of
            // it and the rest is written back unchanged.
            return read_record();
        case 7:
            record_ = 0;
            pointer_ = 0;
            half_target_ = false;
            return;
        case 8:
            return write_part();
        case 9:
            buffers_[1] = buffers_[0];
            pointer_ = 0;
            return;
        case 10:
            std::swap(buffers_[0], buffers_[1]);
            pointer_ = 0;
            return;
        default:
            return;
    }
}

void hp75_drive::talk_command(int number) {
    talk_ = static_cast<uint8_t>(number);
    if (number == 0) {
        rereads_ = false;
    } else if (number == 2) {
        read_record();
        pointer_ = 0;
        rereads_ = false;
        // record_ names the next record while this one is being sent. After reading record 5 it is
        // 6, and when the buffer runs out next_byte() reads 6 and moves on to 7.
        advance();
    } else if (number == 4) {
        std::swap(buffers_[0], buffers_[1]);
        pointer_ = 0;
    }
}

void hp75_drive::receive(uint8_t byte, bool last) {
    if (is_for_another_) {
        tell(refused);
        unheard_failure_ = true;
        return;
    }
    switch (listen_) {
        case 0:
        case 2:
        case 6:
            // pointer_ is a single byte, so after the 256th position it wraps to 0, which is the
            // sign of a full buffer here and in next_byte().
            buffers_[0][pointer_++] = byte;
            if (pointer_ == 0) {  // the buffer is full
                write_record();
                advance();
                // In this mode the next record must be in the buffer before its first byte
                // arrives, or a partial change would overwrite the rest with data of the previous
                // record.
                if (rereads_) read_record();
            } else if (last) {
                // A last byte that also fills the buffer has taken the branch above and is not
                // written a second time.
                write_part();
            }
            return;
        case 1:
            buffers_[1][pointer_++] = byte;
            return;
        case 3:
            pointer_ = byte;
            return;
        case 4:
            // The high byte comes first and the second byte starts the seek: 0x01 and then 0x2C go
            // to record 0x012C, which is 300. The toggle below makes a third byte begin a new
            // target.
            if (half_target_) {
                seek(static_cast<uint16_t>(target_ | byte));
            } else {
                target_ = static_cast<uint16_t>(byte << 8);
            }
            half_target_ = !half_target_;
            return;
        default:
            return;
    }
}

// The callers build their reply anew for each byte and only reply_ lasts between calls, so a value
// that changes during a reply can show in its later bytes.
std::optional<uint8_t> hp75_drive::next_of(std::span<const uint8_t> reply) {
    if (reply_ >= reply.size()) return std::nullopt;
    return reply[reply_++];
}

std::optional<uint8_t> hp75_drive::next_byte() {
    constexpr uint8_t nothing_more = 15;
    const auto high = [](unsigned value) { return static_cast<uint8_t>(value >> 8); };
    const auto low = [](unsigned value) { return static_cast<uint8_t>(value); };
    switch (talk_) {
        case 0:
        case 2: {
            // The byte is taken out before the refill below overwrites the buffer.
            const uint8_t byte = buffers_[0][pointer_++];
            if (pointer_ == 0) {
                read_record();
                advance();
            }
            return byte;
        }
        case 1: {
            const uint8_t byte = buffers_[1][pointer_++];
            // This number has no case in the switch, so the next call ends the transfer instead of
            // sending the second buffer again.
            if (pointer_ == 0) talk_ = nothing_more;
            return byte;
        }
        case 3: {
            const uint8_t reply[] = {high(record_), low(record_), pointer_};
            return next_of(reply);
        }
        case 6: {
            std::array<uint8_t, 12> reply;
            put_word(reply, 0, geometry_.tracks);
            put_word(reply, 4, geometry_.surfaces);
            put_word(reply, 8, geometry_.sectors);
            return next_of(reply);
        }
        case 7: {
            const auto last = static_cast<unsigned>(geometry_.records() - 1);
            const uint8_t reply[] = {high(last), low(last)};
            return next_of(reply);
        }
        default:
            return std::nullopt;
    }
}

void hp75_drive::save_more(std::span<uint8_t, block_size> block) const {
    // The position past the end, 65536, would be cut to 0 in the two bytes below; it is saved as
    // 65535.
    const uint32_t record = std::min(record_, last_of_all);  // never the volume's header
    const uint8_t own[] = {listen_,
                           talk_,
                           pointer_,
                           static_cast<uint8_t>(record >> 8),
                           static_cast<uint8_t>(record),
                           static_cast<uint8_t>(target_ >> 8),
                           static_cast<uint8_t>(target_),
                           half_target_,
                           static_cast<uint8_t>(rereads_ ? 0x80 : 0),
                           reply_};
    // These ten bytes fill 13 to 22 of the block, and the two buffers begin at 28 and 284. fits()
    // and load_more() use the same offsets, so the three must change together.
    std::ranges::copy(own, block.begin() + 13);
    std::ranges::copy(buffers_[0], block.begin() + 28);
    std::ranges::copy(buffers_[1], block.begin() + 284);
}

bool hp75_drive::fits(std::span<const uint8_t, block_size> block) const {
    constexpr uint8_t longest_reply = 12;
    // Command numbers have five bits. reply_ may equal 12, its value once the longest reply has
    // been sent in full.
    return block[13] < 32 && block[14] < 32 && block[22] <= longest_reply;
}

void hp75_drive::load_more(std::span<const uint8_t, block_size> block) {
    listen_ = block[13];
    talk_ = block[14];
    pointer_ = block[15];
    record_ = static_cast<uint16_t>(block[16] << 8 | block[17]);
    target_ = static_cast<uint16_t>(block[18] << 8 | block[19]);
    half_target_ = block[20] != 0;
    rereads_ = block[21] != 0;
    reply_ = block[22];
    std::ranges::copy(block.subspan<28, record_size>(), buffers_[0].begin());
    std::ranges::copy(block.subspan<284, record_size>(), buffers_[1].begin());
}
