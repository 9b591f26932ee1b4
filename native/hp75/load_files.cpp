/*
 * Recognises what a file from the host holds and turns it into entries that can be loaded.
 * hp75_read_files() tries a LIF image first, then a single file with the HP-75's own header, then
 * a BASIC listing, whose lines are kept as text. Files that cannot be loaded are still listed from
 * an image, with a remark that says why. hp75_write_loader() goes the other way and packs files
 * with data into a LIF image for the copy into the machine.
 */
#include "hp75/load_files.h"

#include <algorithm>
#include <chrono>
#include <filesystem>

#include "base/atomic_file.h"
#include "base/files.h"
#include "base/text.h"
#include "base/unicode.h"
#include "base/words.h"
#include "hp75/clock.h"
#include "listing/text.h"

namespace {

// The header in front of a file's data: length at byte 2, kind at 5, date at 6 and name at 10.
constexpr size_t header_size = 18, name_length = 8;
constexpr size_t largest_disc = lif_most_records * lif_record;

struct kind {
    char letter;
    uint16_t lif_type;
    const char* name;
};
// Files of this kind have no header of their own, so from_lif() takes their length from the
// records they fill.
constexpr char lif_text = 'I';
constexpr kind kinds[] = {
    {'B', 0xE088, "BASIC"},          {'L', 0xE089, "LEX"},      {'T', 0xE052, "text"},
    {'W', 0xE08A, "worksheet"},      {'R', 0xE08B, "ROM file"}, {'A', 0xE053, "appointments"},
    {lif_text, 0x0001, "LIF1 text"},
};

// Null for types that are not the HP-75's; such files are listed but cannot be loaded.
const kind* kind_of_lif(uint16_t type) {
    const auto found = std::ranges::find(kinds, type, &kind::lif_type);
    return found == std::end(kinds) ? nullptr : found;
}
// The letter of LIF text is turned down, as such a file would not begin with the header that was
// read here.
const kind* kind_of_letter(uint8_t letter) {
    const auto found = std::ranges::find(kinds, static_cast<char>(letter), &kind::letter);
    return found == std::end(kinds) || letter == lif_text ? nullptr : found;
}

// As the HP-75 takes it; none when it would not.
struct hp75_name {
    std::optional<std::string> name;
    bool shortened = false;
};
hp75_name name_from(std::string_view text) {
    text = text.substr(0, text.find_last_not_of(' ') + 1);
    hp75_name result{std::nullopt, text.size() > name_length};
    std::string name;
    for (const char c : text.substr(0, name_length)) {
        if (c <= ' ' || c > '~' || c == '"' || c == '\'' || c == ':') return result;
        name += c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
    }
    // The first character has to be a letter or a point. An empty text gives no name either.
    if (!name.empty() && (name[0] == '.' || (name[0] >= 'A' && name[0] <= 'Z'))) result.name = name;
    return result;
}

// Takes what stands before the first point: game.v2.bas gives GAME.
hp75_name name_from_path(const std::string& path) {
    const std::string file = file_name_of(path);
    return name_from(std::string_view(file).substr(0, file.find('.')));
}

// The low byte comes first, unlike in the LIF directory: 34 12 is 0x1234. The 18 bytes of the
// header are not counted in it.
size_t length_in(std::span<const uint8_t> header) {
    return static_cast<size_t>(header[2] | header[3] << 8);
}

// Seconds since a day before 1900 became a date.
lif_date date_of(std::span<const uint8_t> stamp) {
    // The top byte is widened before the shift, since shifted as an int it could run into the
    // sign.
    const auto seconds = static_cast<uint32_t>(stamp[0] | stamp[1] << 8 | stamp[2] << 16) |
                         static_cast<uint32_t>(stamp[3]) << 24;
    using namespace std::chrono;
    const sys_days first = 1900y / January / 1;
    // Day 1 is 1 January 1900, hence the 1 taken off: 86400 seconds give that day, and 0 gives 31
    // December 1899.
    const year_month_day day = first + days(static_cast<int>(seconds / 86400) - 1);
    // Months and days convert to unsigned only when asked explicitly, so they take this detour to
    // int.
    const auto number = [](auto field) { return static_cast<int>(static_cast<unsigned>(field)); };
    const int left = number(seconds % 86400);
    // Splits the rest of the day: 3661 seconds are 1 hour, 1 minute and 1 second.
    return lif_date_of({static_cast<int>(day.year()), number(day.month()), number(day.day()),
                        left / 3600, left / 60 % 60, left % 60});
}

using result = std::optional<hp75_file_set>;

// Gives an entry for whatever file the directory names. It stays without data, and is not marked
// as loadable, unless type, length and name all fit.
hp75_file from_lif(const lif_volume& volume, const lif_file& lif) {
    const hp75_name name = name_from(lif.name);
    // A name that the HP-75 would not take is still shown, cut to 8 characters.
    hp75_file file{.name = name.name.value_or(lif.name.substr(0, name_length)),
                   .lif_type = lif.type,
                   .date = lif.date,
                   .volume = lif.volume};
    const kind* known = kind_of_lif(lif.type);
    if (!known) {
        file.remark = "not an HP-75 file (LIF type " + lif_type_name(lif.type) + ")";
        return file;
    }
    file.kind = known->letter;
    const auto content = volume.content(lif);
    // Text counts with all its records. For the other kinds the header tells the length, and the
    // header itself is added to get what has to be copied.
    const size_t length = file.kind == lif_text ? content.size() : length_in(content);
    const size_t all = file.kind == lif_text ? length : length + header_size;
    file.size = length;
    // The length comes from the file itself and may claim more than its records hold, so it is
    // tested before the copy.
    if (all > content.size()) {
        file.remark = "damaged: its length is beyond its LIF blocks";
    } else if (!name.name) {
        file.remark = "its name is not one the HP-75 takes";
    } else {
        // Leaves out what fills the last record behind the file's end.
        file.data.assign(content.begin(), content.begin() + static_cast<ptrdiff_t>(all));
        file.loadable = true;
        // A shortened name does not keep the file from loading; the remark only tells of the
        // change.
        if (name.shortened)
            file.remark = "its LIF name " + lif.name + " is longer than 8 characters";
    }
    return file;
}

result read_lif(std::vector<uint8_t> bytes, std::string& error) {
    const auto volume = lif_volume::read(std::move(bytes), error);
    if (!volume) {
        // A blank image comes back without a reason, and the caller needs one.
        if (error.empty()) error = "The LIF image is blank: it holds no files.";
        return std::nullopt;
    }
    hp75_file_set set{volume->label().empty() ? "LIF image" : "LIF image " + volume->label(), {}};
    for (const lif_file& file : volume->files()) set.files.push_back(from_lif(*volume, file));
    if (!set.files.empty()) return set;
    error = "The LIF image holds no files.";
    return std::nullopt;
}

result read_own_file(std::span<const uint8_t> bytes, const std::string& path) {
    // Up to 255 bytes behind the file are accepted and dropped, less than one record. More than
    // that speaks against an HP-75 file.
    constexpr size_t most_behind = 255;
    if (bytes.size() < header_size) return std::nullopt;
    const size_t all = length_in(bytes) + header_size;
    const kind* known = kind_of_letter(bytes[5]);
    // Without a signature to go by, the kind and a length that fits the file decide. Returning no
    // error lets the caller try it as a listing next.
    if (!known || all > bytes.size() || bytes.size() - all > most_behind) return std::nullopt;
    const std::string inside(bytes.begin() + 10, bytes.begin() + header_size);
    auto name = name_from(inside).name;
    // The name in the header comes first; the host's file name serves when that one cannot be
    // used.
    if (!name) name = name_from_path(path).name;
    if (!name) return std::nullopt;
    hp75_file file{.name = *name,
                   .kind = known->letter,
                   .size = length_in(bytes),
                   .lif_type = known->lif_type,
                   .date = date_of(bytes.subspan(6, 4)),
                   .volume = {0x80, 0x01, ' ', ' ', ' ', ' '},
                   .data = {bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(all)},
                   .loadable = true};
    return hp75_file_set{"HP-75 file", {std::move(file)}};
}

// The line must not be empty, as its first character is read without a test.
bool begins_with_digit(std::string_view line) { return is_digit(line[0]); }

// A listing as this program writes them: what it says of itself stands in comments.
class commented_listing {
public:
    // False with the number of the line that does not fit.
    bool read(std::string_view text, int& wrong) {
        ListingLines lines(text);
        while (lines.next()) {
            // Set before the line is judged, so that after a failure it names the line that did
            // not fit.
            wrong = lines.number();
            if (!take(lines.line())) return false;
        }
        // A listing that never named its model is refused, even if each line was accepted.
        return model_;
    }
    std::vector<std::string> program;
    std::optional<hp75_name> name;

private:
    bool take(std::string_view line) {
        if (line[0] != '#') {
            program.emplace_back(line);
            // A program line has to begin with its number and to come after the model.
            return model_ && begins_with_digit(line);
        }
        if (const auto model = qd_listing_field_value(line, "model")) {
            // Worked out before model_ is set. A second model line, or one behind program lines,
            // fails.
            const bool first = !model_ && program.empty();
            model_ = true;
            return first && *model == "75c";
        }
        if (const auto given = qd_listing_field_value(line, "name")) {
            const bool first = !name && program.empty();
            name = name_from(*given);
            // A name that the HP-75 would not take makes the whole listing invalid here, unlike in
            // a plain one.
            return first && name->name;
        }
        return true;
    }
    bool model_ = false;
};

// A plain one may begin with a few lines such as "name: GAME".
class plain_listing {
public:
    bool read(std::string_view text) {
        ListingLines lines(text);
        while (lines.next())
            if (!take(lines.line())) return false;
        return true;
    }
    std::vector<std::string> program;
    std::optional<hp75_name> name;

private:
    static std::optional<std::string_view> field(std::string_view line, std::string_view field) {
        // A line with nothing behind the colon is not a field, so "name:" alone leaves the name
        // unset.
        if (line.size() <= field.size() ||
            !equal_ignoring_case(line.substr(0, field.size()), field))
            return std::nullopt;
        return trim(line.substr(field.size()));
    }
    bool take(std::string_view line) {
        if (begins_with_digit(line)) {
            program.emplace_back(line);
            return true;
        }
        // Once the program has begun, a line without a number means that this is not a listing.
        if (!program.empty()) return false;
        // An unusable name is let through; read_listing() then turns to the file's name.
        if (const auto given = field(line, "name:")) name = name_from(*given);
        if (const auto model = field(line, "model:")) return equal_ignoring_case(*model, "75c");
        // Other lines at the beginning pass if they have a colon, whatever they say.
        return line.find(':') != std::string_view::npos;
    }
};

// Bytes from 0x80 on pass, so text beyond ASCII counts too. Control characters other than tab and
// line ends do not.
bool is_text(std::string_view text) {
    return std::ranges::all_of(text, [](char c) {
        const auto byte = static_cast<uint8_t>(c);
        return (byte >= ' ' && byte != 0x7F) || c == '\t' || c == '\r' || c == '\n';
    });
}

// Leaves error empty when the bytes are merely no listing, and sets it when a listing with a model
// header has a bad line. The caller adds its general message in the first case only.
result read_listing(std::string_view bytes, const std::string& path, std::string& error) {
    const auto text = qd_listing_decode(bytes, error);
    if (!text || !is_text(*text)) return std::nullopt;
    std::vector<std::string> program;
    std::optional<hp75_name> name;
    if (qd_listing_has_model_header(*text)) {
        commented_listing listing;
        int line = 0;
        if (!listing.read(*text, line)) {
            error = format_text("Line %d: invalid HP-75 BASIC listing.", line);
            return std::nullopt;
        }
        program = std::move(listing.program);
        name = listing.name;
    } else {
        plain_listing listing;
        if (!listing.read(*text)) return std::nullopt;
        program = std::move(listing.program);
        name = listing.name;
    }
    if (program.empty()) return std::nullopt;
    // The name in the listing comes first, then the host's file name, and PROGRAM when neither can
    // be used.
    if (!name || !name->name) name = name_from_path(path);
    hp75_file file{.name = name->name.value_or("PROGRAM"),
                   .size = program.size(),
                   .lines = std::move(program),
                   .loadable = true};
    if (name->name && name->shortened) file.remark = "its name is shortened to 8 characters";
    return hp75_file_set{"BASIC listing", {std::move(file)}};
}

}  // namespace

// Listings are told by their lines, as they have no letter of a kind. Unknown kinds show a dash.
std::string hp75_kind_name(const hp75_file& file) {
    if (!file.lines.empty()) return "BASIC listing";
    const auto known = std::ranges::find(kinds, file.kind, &kind::letter);
    return known == std::end(kinds) ? "-" : known->name;
}

std::optional<hp75_file_set> hp75_read_files(const std::string& path, std::string& error) {
    error.clear();
    if (!file_exists(path)) {
        error = "The file cannot be opened.";
        return std::nullopt;
    }
    const auto bytes = read_whole(path, largest_disc);
    if (!bytes) {
        std::error_code unknown;
        // Asks for the size again, to tell a file that is too large from one that cannot be read.
        error = std::filesystem::file_size(path, unknown) > largest_disc
                    ? "The file is larger than 16 MB, the largest HP-IL disc."
                    : "The file cannot be opened.";
        return std::nullopt;
    }
    if (bytes->empty()) {
        error = "The file is empty.";
        return std::nullopt;
    }
    constexpr size_t smallest_volume = 512;
    const std::vector<uint8_t> all(bytes->begin(), bytes->end());
    // With the LIF signature there is no second try: if the image is damaged, the reason from
    // read_lif() is the one to show.
    if (all.size() >= smallest_volume && all[0] == 0x80 && all[1] == 0) return read_lif(all, error);
    // The first line of a listing can read like the header of a file, which is never all text.
    if (auto own = read_own_file(all, path); own && !is_text(plain_text(*bytes))) return own;
    if (auto listing = read_listing(*bytes, path, error)) return listing;
    // A reason that the listing's reader gave is more exact and is kept.
    if (error.empty())
        error =
            "This is not an HP-75 file: not a LIF image, an HP-75 file (BASIC, LEX, text ...) or "
            "a BASIC listing with numbered lines.";
    return std::nullopt;
}

std::string hp75_write_loader(const std::string& path, const std::vector<hp75_file>& files) {
    // 18 records are the two of the header and the 16 of the small directory.
    constexpr size_t most = 64000, small = 512, header_records = 18;
    size_t records = header_records;
    // Each file takes whole records, so its size is rounded up: 257 bytes count as two.
    for (const hp75_file& file : files) records += (file.data.size() + lif_record - 1) / lif_record;
    if (records > most) return "The files chosen are larger than 16 MB.";
    // The small volume has room for 128 files in its directory, the large one for 2000. If the
    // entries run out, add() refuses the next file.
    auto volume = records <= small ? lif_volume::create(small, 16, "LOADER", {})
                                   : lif_volume::create(most, 250, "LOADER", {});
    for (const hp75_file& file : files) {
        // Listings and files that cannot be loaded have no data, and there is nothing to copy for
        // them.
        if (file.data.empty()) continue;
        const std::string wrong =
            volume.add({file.name, file.lif_type, 0, 0, file.date, file.volume}, file.data);
        // Two names can be one when they are shortened.
        if (!wrong.empty())
            return file.name + " cannot be loaded together with the others: " + wrong +
                   ". Load it alone.";
    }
    // The image reaches only as far as its directory and files, so even a loader of the large kind
    // stays a short file.
    const std::string_view bytes(reinterpret_cast<const char*>(volume.image().data()),
                                 volume.image().size());
    if (qd_write_file_atomic(path, bytes)) return {};
    return "The loader's image could not be written to " + path + ".";
}
