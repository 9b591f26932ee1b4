/*
 * Turns the bytes of a module file into a header and a list of pages, and refuses files whose
 * sizes or fields do not fit. Reading and checking are separate steps: the readers cut fixed-width
 * fields from a view in file order, and the validators then judge the values. read_module_file
 * runs both for the header before it trusts the page count, and for each page before it goes on to
 * the next. The two layouts share one page reader and differ only in the function that unpacks the
 * words.
 */
#include "engine/module_file.h"

#include <algorithm>
#include <cstdio>

#include "base/files.h"
#include "base/sha256.h"

namespace {

// Takes the fields of a record one after another.
class fields {
public:
    explicit fields(std::string_view bytes) : rest(bytes) {}
    std::string_view bytes(size_t width) {
        const std::string_view field = rest.substr(0, width);
        // substr stops at the end of the view but remove_prefix does not check, so whoever makes a
        // `fields` must first make sure that enough bytes are there.
        rest.remove_prefix(width);
        return field;
    }
    std::string text(size_t width) {
        std::string_view field = bytes(width);
        field = field.substr(0, field.find('\0'));
        // Spaces are cut after the text has ended at its first NUL. For a field of nothing but
        // spaces find_last_not_of gives npos, and npos + 1 is 0, which leaves an empty string.
        return std::string(field.substr(0, field.find_last_not_of(' ') + 1));
    }
    uint8_t number() { return static_cast<uint8_t>(bytes(1)[0]); }
    std::array<uint8_t, 32> custom() {
        std::array<uint8_t, 32> field;
        std::ranges::copy(bytes(field.size()), field.begin());
        return field;
    }

private:
    std::string_view rest;
};

using page_words = std::array<uint16_t, 4096>;

// MOD1 packs four words of ten bits into five bytes, the low bits first.
bool read_packed(std::string_view image, page_words& words) {
    uint64_t bits = 0;
    int count = 0;
    auto word = words.begin();
    for (const char byte : image) {
        bits |= uint64_t{static_cast<uint8_t>(byte)} << count;
        for (count += 8; count >= 10; count -= 10, bits >>= 10) *word++ = bits & 0x3FF;
    }
    return true;
}

// MOD2 spends two bytes on a word, the high one first.
bool read_wide(std::string_view image, page_words& words) {
    for (size_t n = 0; n < words.size(); ++n)
        words[n] = static_cast<uint16_t>(static_cast<uint8_t>(image[2 * n]) << 8 |
                                         static_cast<uint8_t>(image[2 * n + 1]));
    // Two bytes can hold more than ten bits, so unlike the packed layout this one can carry words
    // that are not valid, and a single one refuses the page.
    return std::ranges::all_of(words, [](uint16_t word) { return word <= 0x3FF; });
}

std::optional<mod1_page> read_page(std::string_view bytes, size_t page_bytes, size_t image_bytes,
                                   bool (*read_image)(std::string_view, page_words&)) {
    // Only a lower limit: read_module_file hands over all that is left of the file. The fields
    // around the image take 68 bytes, which with 5120 or 8192 for the image make the two page
    // sizes.
    if (bytes.size() < page_bytes) return std::nullopt;
    fields field(bytes);
    mod1_page page;
    page.name = field.text(20);
    page.id = field.text(9);
    page.page = field.number();
    page.page_group = field.number();
    page.bank = field.number();
    page.bank_group = field.number();
    page.ram = field.number();
    page.write_protect = field.number();
    page.fat = field.number();
    if (!read_image(field.bytes(image_bytes), page.words)) return std::nullopt;
    page.custom = field.custom();
    return page;
}

struct bounded_field {
    const char* name;
    int value, highest;
    int lowest = 0;
    bool in_range() const { return value >= lowest && value <= highest; }
};

void report(const char* of, const bounded_field& field) {
    std::fprintf(stderr, "Bad mod %s field %s value %d (0x%02x)\n", of, field.name, field.value,
                 static_cast<unsigned>(field.value));
}

// Goes on after a bad field, so that one call reports them all.
bool check(const char* of, std::initializer_list<bounded_field> fields) {
    bool good = true;
    for (const bounded_field& field : fields) {
        if (field.in_range()) continue;
        report(of, field);
        good = false;
    }
    return good;
}

}  // namespace

std::optional<mod1_header> mod1_read_file_header(std::string_view file) {
    if (file.size() < mod1_header_bytes) return std::nullopt;
    fields field(file);
    mod1_header header;
    header.file_format = field.bytes(5);
    // The format is compared whole later, so only one closing NUL is taken off: "MOD1" and a NUL
    // pass, while any other fifth byte stays and makes the comparison fail.
    if (header.file_format.back() == '\0') header.file_format.pop_back();
    header.title = field.text(50);
    header.version = field.text(10);
    header.part_number = field.text(20);
    header.author = field.text(50);
    header.copyright = field.text(100);
    header.license = field.text(200);
    header.comments = field.text(255);
    header.category = field.number();
    header.hardware = field.number();
    header.mem_modules = field.number();
    header.xmem_modules = field.number();
    header.original = field.number();
    header.app_auto_update = field.number();
    header.num_pages = field.number();
    header.custom = field.custom();
    return header;
}

bool mod1_validate_file_header(const mod1_header& header, size_t file_length) {
    const bool wide = header.file_format == "MOD2";
    if (!wide && header.file_format != "MOD1") return false;
    const size_t page_bytes = wide ? mod2_page_bytes : mod1_page_bytes;
    // The length must match exactly, with nothing after the last page: two MOD1 pages need 729 + 2
    // * 5188 = 11105 bytes. A length of 0 skips the test.
    if (file_length && file_length != mod1_header_bytes + header.num_pages * page_bytes)
        return false;
    return check("header", {{"MemModules", header.mem_modules, 4},
                            {"XMemModules", header.xmem_modules, 3},
                            {"Original", header.original, 1},
                            {"AppAutoUpdate", header.app_auto_update, 1},
                            {"Category", header.category, 7},
                            {"Hardware", header.hardware, 10}});
}

std::optional<mod1_page> mod1_read_page(std::string_view page) {
    return read_page(page, mod1_page_bytes, 5120, read_packed);
}
std::optional<mod1_page> mod2_read_page(std::string_view page) {
    return read_page(page, mod2_page_bytes, 8192, read_wide);
}

bool mod1_validate_page(const mod1_page& page) {
    // The lower limit depends on the value itself, which shuts out 16 to 30: they are neither a
    // page number nor one of the special places.
    const bounded_field place{"Page", page.page, page_in_sequence, page.page < 16 ? 0 : 31};
    const bounded_field group{"PageGroup", page.page_group, 8};
    if (!check("page", {place,
                        {"Bank", page.bank, 4, 1},
                        group,
                        {"BankGroup", page.bank_group, 8},
                        {"RAM", page.ram, 1},
                        {"WriteProtect", page.write_protect, 1},
                        {"FAT", page.fat, 1}}))
        return false;
    // Groups are for pages that are placed together.
    if (page.page_group ? page.page > page_anywhere : page.page <= page_anywhere) return true;
    // Each field was in its own range, and only the pair is wrong, such as group 0 with
    // page_lower. Both are therefore reported.
    report("page", group);
    report("page", place);
    return false;
}

std::optional<module_file> read_module_file(const std::string& path, std::string& error) {
    const auto bytes = read_whole(path, module_file_limit);
    if (!bytes) {
        error = file_exists(path) ? "This is not a module file, or it cannot be read."
                                  : "The module file was not found.";
        return std::nullopt;
    }
    auto header = mod1_read_file_header(*bytes);
    // Passing the real size matters here: it proves that the file holds as many pages as the
    // header says before the loop relies on that number.
    if (!header || !mod1_validate_file_header(*header, bytes->size())) {
        error = "This is not a module file, or it is damaged.";
        return std::nullopt;
    }
    // The header is moved from here, so the code below reads file.header instead.
    module_file file{std::move(*header), {}, sha_256_text(calc_sha_256(*bytes))};
    const bool wide = file.header.file_format == "MOD2";
    std::string_view rest = std::string_view(*bytes).substr(mod1_header_bytes);
    for (int n = 0; n < file.header.num_pages; ++n) {
        auto page = wide ? mod2_read_page(rest) : mod1_read_page(rest);
        if (!page || !mod1_validate_page(*page)) {
            error = "The module file is damaged.";
            return std::nullopt;
        }
        file.pages.push_back(std::move(*page));
        // The page reader has already found at least this many bytes, so the view cannot be cut
        // beyond its end.
        rest.remove_prefix(wide ? mod2_page_bytes : mod1_page_bytes);
    }
    return file;
}
