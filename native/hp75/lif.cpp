/*
 * Reads, builds and extends LIF disc images in memory, and makes or describes the files that hold
 * them. Both ways to a volume, read() and create(), end in check(), which takes label, sizes and
 * directory place from the header and marks the occupied records in used_. The other members rest
 * on those fields: files() walks the directory, content() cuts out a file's records, and add()
 * finds a gap in used_, then writes data and entry. An image may be shorter than its medium, and
 * grows as files are added.
 */
#include "hp75/lif.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>

#include "base/atomic_file.h"
#include "base/files.h"
#include "base/text.h"
#include "core/files.h"
#include "hp75/clock.h"

namespace {

// Erased bytes double as end marks: an entry full of 0xFF has the type 0xFFFF. create() and add()
// rely on this.
constexpr uint8_t signature = 0x80, erased = 0xFF;
constexpr size_t entry_size = 32, entries_a_record = lif_record / entry_size;
constexpr size_t name_length = 10, label_length = 6;
constexpr uint16_t purged = 0, end_of_directory = 0xFFFF;
constexpr uint32_t first_directory = 2;

// The high byte comes first: 01 02 gives 0x0102. Four bytes are the most that fit, and at + count
// must stay within the span.
uint32_t get(std::span<const uint8_t> bytes, size_t at, size_t count) {
    uint32_t value = 0;
    for (size_t n = 0; n < count; ++n) value = value << 8 | bytes[at + n];
    return value;
}

// Works from the last byte backwards, so that the low byte lands at the end. Bits of the value
// that do not fit into count bytes are dropped.
void put(std::span<uint8_t> bytes, size_t at, size_t count, uint32_t value) {
    for (size_t n = count; n--; value >>= 8) bytes[at + n] = static_cast<uint8_t>(value);
}

std::string readable(std::span<const uint8_t> bytes) {
    std::string text;
    for (const uint8_t byte : bytes)
        text += byte >= ' ' && byte < 0x7F ? static_cast<char>(byte) : '?';
    // When there is nothing but blanks the search gives npos, and npos + 1 is 0, so the whole text
    // goes.
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

// Text longer than its place is cut without notice, which is why add() compares the length of a
// name itself.
void put_text(std::span<uint8_t> place, std::string_view text) {
    std::ranges::fill(place, uint8_t{' '});
    std::ranges::copy(text.substr(0, place.size()), place.begin());
}

// Blanks may follow the first character, since put_text() pads with them, but a name cannot begin
// with one.
bool is_name(std::span<const uint8_t> name) {
    return name[0] > ' ' &&
           std::ranges::all_of(name, [](uint8_t c) { return c >= ' ' && c < 0x7F; });
}

uint16_t type_of(std::span<const uint8_t> entry) {
    return static_cast<uint16_t>(get(entry, 10, 2));
}

// Both ends belong to the range: 0xE204 to 0xE207 are all BIN71.
struct type_name {
    uint16_t first, last;
    const char* name;
};
constexpr type_name type_names[] = {
    {0x0000, 0x0000, "PURGED"},  {0xFFFF, 0xFFFF, "END"},   {0x0001, 0x0001, "TEXT"},
    {0x00FF, 0x00FF, "D-LEX71"}, {0xE0D0, 0xE0D0, "SDATA"}, {0xE0D1, 0xE0D1, "TEXT"},
    {0xE0F0, 0xE0F1, "DAT71"},   {0xE204, 0xE207, "BIN71"}, {0xE208, 0xE20B, "LEX71"},
    {0xE20C, 0xE20D, "KEY71"},   {0xE214, 0xE217, "BAS71"}, {0xE218, 0xE21B, "FTH71"},
    {0xE21C, 0xE21C, "ROM71"},   {0xE222, 0xE222, "GRA71"}, {0xE224, 0xE224, "ADR71"},
    {0xE22E, 0xE22E, "SYM71"},   {0xE080, 0xE080, "PGM41"},
};

// The result counts records of eight entries: 16 have room for 128 files, 80 for 640. Above 2560
// it is a thirty-second of the medium, 8000 / 32 = 250, and it stays at 250 for larger ones.
uint32_t directory_for(uint32_t records) {
    if (records <= 512) return 16;
    if (records <= 2560) return 80;
    return records > 8031 ? 250 : records / 32;
}

constexpr const char* bad_header = "invalid LIF volume header (directory or geometry out of range)";

}  // namespace

lif_geometry lif_geometry_of(uint32_t records) {
    for (const lif_medium& medium : lif_media)
        if (medium.records == records) return medium.geometry;
    // Zero would pass through both loops and come out as no tracks with 8 surfaces and 64 sectors,
    // a mix that check() refuses.
    if (!records) return {};
    // Each number is halved until it divides without a rest, at the latest at 1, so the product of
    // the three is exactly the records asked for. 1000 records give 8 sectors, then 125 tracks on
    // 1 surface.
    uint32_t sectors = 64, surfaces = 8;
    while (records % sectors) sectors /= 2;
    while (records / sectors % surfaces) surfaces /= 2;
    return {records / sectors / surfaces, surfaces, sectors};
}

// A type outside the table is shown by its number, 0x1234 as ?1234.
std::string lif_type_name(uint16_t type) {
    for (const type_name& known : type_names)
        if (type >= known.first && type <= known.last) return known.name;
    return format_text("?%04X", type);
}

// Puts one decimal digit in each half of a byte: 37 becomes 0x37, and the year 2015 becomes 0x15.
// The century is lost.
lif_date lif_date_of(const hp75_date& from) {
    lif_date date;
    const int fields[] = {from.year % 100, from.month,  from.day,
                          from.hour,       from.minute, from.second};
    std::ranges::transform(fields, date.begin(), [](int value) {
        return static_cast<uint8_t>(value / 10 << 4 | value % 10);
    });
    return date;
}

// The index counts through all records of the directory, eight to a record. The result is a view
// into image_ and must not be kept when that is resized.
std::span<const uint8_t> lif_volume::entry(uint32_t index) const {
    return std::span(image_).subspan(directory_ * lif_record + index * entry_size, entry_size);
}

// Reads the header, and goes through the directory for files that cannot be.
std::string lif_volume::check() {
    const std::span<const uint8_t> header = image_;
    const auto size = static_cast<uint32_t>(image_.size() / lif_record);
    label_ = readable(header.subspan(2, label_length));
    directory_ = get(header, 8, 4);
    directory_records_ = get(header, 16, 4);
    const lif_geometry found{get(header, 24, 4), get(header, 28, 4), get(header, 32, 4)};
    // Without a geometry in the header, the medium counts as large as the image.
    records_ = size;
    if (found.tracks) {
        // The products are made in 64 bits, and the first is limited before it is multiplied
        // again, so that absurd header values cannot wrap round to a plausible size.
        const uint64_t all = uint64_t{found.tracks} * found.surfaces;
        if (!all || all > lif_most_records || !found.sectors ||
            all * found.sectors > lif_most_records)
            return bad_header;
        records_ = static_cast<uint32_t>(all * found.sectors);
    } else if (found.surfaces || found.sectors) {
        return bad_header;
    }
    // The directory has to begin within the image, behind record 0, but it only has to end within
    // the medium: the image may stop before that.
    if (!directory_ || directory_ >= size || !directory_records_ ||
        uint64_t{directory_} + directory_records_ > records_)
        return bad_header;

    const uint32_t files_from = directory_ + directory_records_;
    // used_ has a place for the largest medium, whatever this one is. Header and directory are
    // marked first, so add() never finds its gap there.
    used_.assign(lif_most_records, false);
    std::fill_n(used_.begin(), files_from, true);
    // Limits the walk to entries that the image holds, as entry() cannot look beyond its end.
    const uint32_t readable_records = std::min(files_from, size) - directory_;
    bool ended = false, zeroed = false;
    for (uint32_t n = 0; n < readable_records * entries_a_record && !ended; ++n) {
        const auto at = entry(n);
        const uint16_t type = type_of(at);
        ended = type == end_of_directory;
        // A zero type marks a purged file, but with a zero first byte in the name as well the
        // entry was never filled in. This matters at the end, if no end mark turns up.
        if (type == purged && at[0] == 0) zeroed = true;
        if (ended || type == purged) continue;
        const uint32_t first = get(at, 12, 4), count = get(at, 16, 4);
        if (!is_name(at.first(name_length)))
            return "corrupt LIF directory (invalid filename bytes)";
        if (!count) return "corrupt LIF directory (active file has zero length)";
        if (first < files_from)
            return "corrupt LIF directory (file overlaps volume header or directory)";
        // Added in 64 bits, so that a start near the top of the range cannot wrap. It also keeps
        // the search in used_ below within its bounds.
        if (uint64_t{first} + count > std::min(size, records_))
            return "corrupt LIF directory (file extends past end of image or medium)";
        const auto place = used_.begin() + first;
        // The records of the files before this one are marked already, so one marked record in its
        // stretch means that two files overlap.
        if (std::find(place, place + count, true) != place + count)
            return "corrupt LIF directory (two files share the same sectors)";
        std::fill_n(place, count, true);
    }
    // A directory may do without an end mark when it is full. That is believed only if the image
    // holds all of it and no entry was zeroed.
    if (!ended && (zeroed || size < files_from))
        return "corrupt LIF directory (zeroed entries with no end marker)";
    return {};
}

// There are three outcomes: a volume, none with a reason in error, or none with error empty, which
// means a blank medium. Callers have to tell the last two apart.
std::optional<lif_volume> lif_volume::read(std::vector<uint8_t> image, std::string& error) {
    error.clear();
    if (image.empty() || image.size() > lif_most_records * lif_record) {
        error = "invalid image size (empty or larger than 16 MB)";
        return std::nullopt;
    }
    // Rounds up to whole records, 300 bytes to 512, because everything after this counts in
    // records.
    image.resize((image.size() + lif_record - 1) / lif_record * lif_record, erased);
    // Comparing the first byte first avoids going through the whole image when it cannot be blank.
    if ((image[0] == 0 || image[0] == erased) &&
        std::ranges::all_of(image, [&](uint8_t byte) { return byte == image[0]; }))
        return std::nullopt;
    if (image[0] != signature || image[1] != 0) {
        error = "not a LIF volume (missing 8000h header signature)";
        return std::nullopt;
    }
    lif_volume volume;
    volume.image_ = std::move(image);
    error = volume.check();
    if (!error.empty()) return std::nullopt;
    return volume;
}

// The directory ends at its first entry: all of it is erased.
lif_volume lif_volume::create(uint32_t records, uint32_t directory_records, std::string_view label,
                              const lif_date& date) {
    lif_volume volume;
    // The image holds just header and directory, 18 records for a 512-record medium with a
    // directory of 16. add() lengthens it when files need more.
    volume.image_.assign((first_directory + directory_records) * lif_record, erased);
    const std::span<uint8_t> header = volume.image_;
    // Only the two header records are zeroed; the directory stays erased and so consists of end
    // marks.
    std::fill_n(header.begin(), 2 * lif_record, uint8_t{0});
    header[0] = signature;
    put_text(header.subspan(2, label_length), label);
    put(header, 8, 4, first_directory);
    header[12] = 0x10;
    put(header, 16, 4, directory_records);
    header[21] = 1;
    // The geometry is what tells the size of the medium, as the image is shorter. check()
    // multiplies it out again.
    const lif_geometry geometry = lif_geometry_of(records);
    put(header, 24, 4, geometry.tracks);
    put(header, 28, 4, geometry.surfaces);
    put(header, 32, 4, geometry.sectors);
    std::ranges::copy(date, header.begin() + 36);
    // Sets label, sizes and used_ from the header just written. Without it add() would see a
    // medium of no records.
    volume.check();
    return volume;
}

std::vector<lif_file> lif_volume::files() const {
    std::vector<lif_file> found;
    const auto size = static_cast<uint32_t>(image_.size() / lif_record);
    // The image may end inside the directory, and entries beyond its end cannot be read.
    const uint32_t last = std::min(directory_ + directory_records_, size);
    for (uint32_t n = 0; n < (last - directory_) * entries_a_record; ++n) {
        const auto at = entry(n);
        const uint16_t type = type_of(at);
        if (type == end_of_directory) break;
        if (type == purged) continue;
        lif_file file{
            readable(at.first(name_length)), type, get(at, 12, 4), get(at, 16, 4), {}, {}};
        std::ranges::copy(at.subspan(20, 6), file.date.begin());
        std::ranges::copy(at.subspan(26, 6), file.volume.begin());
        found.push_back(std::move(file));
    }
    return found;
}

// Takes a file from files(), whose place check() or add() has settled. The view ends its life when
// add() lengthens the image.
std::span<const uint8_t> lif_volume::content(const lif_file& file) const {
    return std::span(image_).subspan(file.first * lif_record, file.records * lif_record);
}

// Whatever can be refused is refused before a record is marked or an entry written, so a refusal
// leaves the files as they were.
std::string lif_volume::add(lif_file file, std::span<const uint8_t> content) {
    std::array<uint8_t, name_length> name;
    put_text(name, file.name);
    if (file.name.size() > name_length || !is_name(name) || file.type == purged ||
        file.type == end_of_directory)
        return "corrupt LIF directory (invalid filename bytes)";
    for (const lif_file& other : files())
        if (other.name == file.name) return "a file with that name already exists";

    const size_t directory_end = (directory_ + directory_records_) * lif_record;
    // The search below reads entries up to the last, so the whole directory has to be in the
    // image. The added ones are erased and read as end marks.
    if (image_.size() < directory_end) image_.resize(directory_end, erased);
    const uint32_t entries = directory_records_ * entries_a_record;
    uint32_t index = 0;
    // The first purged entry is used again; otherwise the file takes the place of the end mark.
    while (index < entries && type_of(entry(index)) != purged &&
           type_of(entry(index)) != end_of_directory)
        ++index;
    if (index == entries) return "LIF directory is full";

    // An empty file gets one record all the same, because check() refuses files of zero length.
    // 257 bytes take two.
    file.records = std::max<uint32_t>(
        1, static_cast<uint32_t>((content.size() + lif_record - 1) / lif_record));
    // Takes the first gap that is long enough. Files are not moved to join smaller gaps, so this
    // can fail although enough records are free in all.
    const auto free = std::search_n(used_.begin(), used_.begin() + records_, file.records, false);
    if (free == used_.begin() + records_)
        return "LIF volume has insufficient contiguous free space";
    file.first = static_cast<uint32_t>(free - used_.begin());
    std::fill_n(used_.begin() + file.first, file.records, true);

    const size_t end = (file.first + file.records) * lif_record;
    if (image_.size() < end) image_.resize(end, erased);
    const auto place = image_.begin() + static_cast<ptrdiff_t>(file.first * lif_record);
    // Zeroes all records of the file first, so that nothing old remains behind the content in the
    // last one.
    std::fill(place, image_.begin() + static_cast<ptrdiff_t>(end), uint8_t{0});
    std::ranges::copy(content, place);

    // This view is made after the last resize, which may have moved the bytes.
    const std::span<uint8_t> directory = std::span(image_).subspan(directory_ * lif_record);
    // When the end mark is overwritten, the next entry has to become one, or old bytes behind it
    // would be read as files. Behind a purged entry the others still count and stay untouched. The
    // test must come before the new type is written.
    if (type_of(entry(index)) == end_of_directory && index + 1 < entries)
        std::ranges::fill(directory.subspan((index + 1) * entry_size, entry_size), erased);
    const std::span<uint8_t> at = directory.subspan(index * entry_size, entry_size);
    std::ranges::copy(name, at.begin());
    put(at, 10, 2, file.type);
    put(at, 12, 4, file.first);
    put(at, 16, 4, file.records);
    std::ranges::copy(file.date, at.begin() + 20);
    std::ranges::copy(file.volume, at.begin() + 26);
    return {};
}

std::string lif_new_image(const std::string& path, size_t medium) {
    if (path.empty() || medium >= lif_media.size()) return "No file was chosen for the new image.";
    // Claimed before anything is made, and kept in scope until the write is over.
    const auto claim = qd_claim_file(path);
    if (!claim) return "The image is in use by another window: " + path + ".";
    const uint32_t records = lif_media[medium].records;
    const auto volume =
        lif_volume::create(records, directory_for(records), "", lif_date_of(hp75_local_time()));
    const auto& image = volume.image();
    const std::string_view bytes(reinterpret_cast<const char*>(image.data()), image.size());
    if (may_write_file(path) && qd_write_file_atomic(path, bytes)) return {};
    return "The new image could not be written to " + path + ".";
}

// A path with no file, an empty file and an erased image are all usable as blank media. Unusable
// are files that cannot be read, are too large or hold something else.
lif_description lif_describe(const std::string& path) {
    constexpr const char* blank = "blank medium";
    constexpr size_t largest = lif_most_records * lif_record;
    std::error_code error;
    if (path.empty() || !std::filesystem::exists(path, error)) return {true, blank};
    if (!file_exists(path)) return {false, "The image could not be read."};
    if (std::filesystem::file_size(path, error) > largest)
        return {false, "The file is larger than 16 MB, the largest HP-IL disc."};
    const auto bytes = read_whole(path, largest);
    if (!bytes)
        return {false, std::string("The image could not be opened: ") + std::strerror(errno) + "."};
    if (bytes->empty()) return {true, blank};
    std::string why;
    const auto volume = lif_volume::read({bytes->begin(), bytes->end()}, why);
    // No reason means that the image was blank, not that it was bad.
    if (!volume)
        return why.empty() ? lif_description{true, blank}
                           : lif_description{false, "This is not a LIF disc image: " + why};
    const size_t count = volume->files().size();
    const uint32_t records = volume->records();
    const std::string label = volume->label().empty() ? "" : volume->label() + ", ";
    // Four records make a KB, so 2464 are shown as 616 KB. From 4096 on 4000 records count as a
    // MB, which turns 8000 into 2 MB, as the names of the media have it.
    return {true, label + format_text("%zu file%s, %u %s", count, count == 1 ? "" : "s",
                                      records < 4096 ? records / 4 : records / 4000,
                                      records < 4096 ? "KB" : "MB")};
}
