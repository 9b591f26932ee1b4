/*
 * Writes plugged-in modules as files that a configuration can name. publish_module reads the
 * module's file again and compares its pages with where they lie in the simulator. If nothing
 * differs, the file's own bytes are published; otherwise rebuilt makes a new image from the file's
 * descriptions and the simulator's words. Extended memory without a module gets an image with a
 * header and no pages. PublishedFiles does the writing, and names with a hash of the contents keep
 * different images apart.
 */
#include "programs/hp41/lod_modules.h"

#include <algorithm>

#include "base/files.h"
#include "base/text.h"
#include "engine/nut/hepax.h"
#include "engine/nut/module_pages.h"

namespace {

// The 64-bit FNV-1a hash: each byte is mixed in before the multiplication, which may wrap. The
// cast to uint8_t matters where char is signed, because a byte above 0x7F would otherwise change
// the upper bits as well.
uint64_t fnv_1a(std::string_view bytes) {
    uint64_t hash = 0xCBF29CE484222325;
    for (const char c : bytes) hash = (hash ^ static_cast<uint8_t>(c)) * 0x100000001B3;
    return hash;
}

// A name that was made so before does not grow.
std::string hashed(std::string_view stem, std::string_view bytes) {
    // A dash and sixteen hexadecimal digits. "abc-0123456789ABCDEF" is cut back to "abc" before
    // the new hash is added; a stem of just these 17 characters stays, so that it never becomes
    // empty.
    constexpr size_t tail = 17;
    if (stem.size() > tail && stem[stem.size() - tail] == '-' &&
        stem.substr(stem.size() - tail + 1).find_first_not_of("0123456789ABCDEF") == stem.npos)
        stem.remove_suffix(tail);
    return std::string(stem) + format_text("-%016lX", fnv_1a(bytes));
}

// Builds the file image field by field. Fields have fixed widths and no separators, so the order
// of the calls is the file format.
class Writer {
public:
    std::string bytes;

    // Longer values are cut and shorter ones filled with zero bytes. With terminated set, the last
    // byte stays zero: a width of 20 holds at most 19 characters.
    void text(std::string_view value, size_t width, bool terminated = false) {
        bytes += value.substr(0, terminated ? width - 1 : width);
        bytes.resize(bytes.size() + width - std::min(value.size(), terminated ? width - 1 : width));
    }
    // Keeps the low eight bits only, which rebuilt relies on when it writes the lower part of a
    // word.
    void byte(int value) { bytes += static_cast<char>(value); }
    void custom(const std::array<uint8_t, 32>& values) {
        bytes.append(values.begin(), values.end());
    }

    // The text fields take 690 bytes, the seven single bytes and the 32 custom bytes bring the
    // header to 729.
    void header(const mod1_header& header, int pages) {
        text("MOD2", 5);
        text(header.title, 50);
        text(header.version, 10);
        text(header.part_number, 20);
        text(header.author, 50);
        text(header.copyright, 100);
        text(header.license, 200);
        text(header.comments, 255);
        for (const int value : {int{header.category}, int{header.hardware}, int{header.mem_modules},
                                int{header.xmem_modules}, 0, 0, pages})
            byte(value);
        custom(header.custom);
    }
};

// The module's pages as they lie now; none when one of them is missing.
std::optional<std::vector<module_page>> pages_now(sim_handle& sim, const plugin_module& module) {
    std::vector<module_page> pages;
    for (int slot = 0; slot < module.header.num_pages; ++slot) {
        const auto page = sim_module_page_info(sim, module, slot);
        if (!page) return std::nullopt;
        pages.push_back(*page);
    }
    return pages;
}

// Whoever reads the file finds the same pages at the same places.
bool says_the_same(const module_file& file, const std::vector<module_page>& now) {
    return std::ranges::equal(file.pages, now, [](const mod1_page& page, const module_page& there) {
        return page.page == there.page && page.bank == there.bank + 1 && page.page_group == 0 &&
               !page.ram;
    });
}

// Needs as many pages in the file as in now, since both are read with the same index. Names, ids
// and custom bytes come from the file; place, RAM state and words come from the simulator.
std::string rebuilt(sim_handle& sim, const plugin_module& module, const module_file& file,
                    const std::vector<module_page>& now) {
    constexpr int page_words = 4096, aside = 4;
    const bool hepax = module.header.hardware == hardware_hepax;
    mod1_header header = file.header;
    // The bank selected at this moment goes into the header copy, not the one that the file was
    // loaded with.
    if (header.hardware == hardware_rambox)
        header.custom[0] = static_cast<uint8_t>(plugin_module_get_rambox_bank(module));
    Writer to;
    to.header(header, static_cast<int>(now.size()));
    for (size_t n = 0; n < now.size(); ++n) {
        const mod1_page& page = file.pages[n];
        const module_page& there = now[n];
        to.text(page.name, 20, true);
        to.text(page.id, 9, true);
        to.byte(hepax && !there.ram ? hepax_home_page(sim) : there.page);
        to.byte(0);
        to.byte(there.bank == aside ? 1 : there.bank + 1);
        to.byte(page.bank_group);
        to.byte(there.ram);
        to.byte(there.ram && !there.write_enable);
        to.byte(page.fat);
        // Each ten-bit word takes two bytes, high part first: 0x3A5 becomes 0x03, 0xA5. A word
        // that cannot be read is written as 0.
        for (int at = 0; at < page_words; ++at) {
            const int word =
                sim_module_page_read(sim, module, static_cast<int>(n), at).value_or(0) & 0x3FF;
            to.byte(word >> 8);
            to.byte(word);
        }
        to.custom(page.custom);
    }
    return std::move(to.bytes);
}

// A name that a line of the configuration can hold, and that reading it takes for a module beside
// it: with a colon it leads elsewhere, and NUT- begins the operating systems.
std::string plain_name(const std::string& path, bool blanks) {
    std::string name = file_name_of(path);
    name = name.substr(0, name.rfind('.'));
    for (char& c : name) {
        // Without the cast, bytes above 0x7F could be negative and count as control characters,
        // which would spoil names in UTF-8.
        const bool control = static_cast<unsigned char>(c) < ' ' || c == '\x7F';
        if (control || c == '%' || c == ';' || c == ':' || (!blanks && (c == ' ' || c == '\\')))
            c = '_';
    }
    // Leaves room for the hash, ".mod" and a temporary ending within the 255 bytes that common
    // file systems allow.
    constexpr size_t longest = 180;
    // A path ending in "/NUT-X.mod" gives "moduleNUT-X", and a file called just ".mod" gives
    // "module".
    if (name.empty() || name[0] == '.' || upper_case(name).starts_with("NUT-"))
        name.insert(0, "module");
    return std::string(cut_at_character(name, longest));
}

}  // namespace

std::optional<std::string> publish_module(sim_handle& sim, const plugin_module& module,
                                          PublishedFiles& files, std::string& error) {
    const auto bytes = read_whole(module.path, module_file_limit);
    const auto file = bytes ? read_module_file(module.path, error) : std::nullopt;
    const auto now = pages_now(sim, module);
    // Equal page counts are what rebuilt needs to pair the pages. The message here replaces any
    // reason that read_module_file gave.
    if (!file || !now || file->pages.size() != now->size()) {
        error = "The module file " + module.path + " cannot be read, or is another one now.";
        return std::nullopt;
    }
    const auto put = [&](const std::string& name, std::string_view contents) {
        return files.publish(name + ".mod", contents) ? std::optional(name) : std::nullopt;
    };
    std::optional<std::string> name;
    // A HEPAX module is rebuilt even when its pages match, because its ROM pages are written with
    // their home page.
    if (module.header.hardware != hardware_hepax && says_the_same(*file, *now)) {
        const std::string plain = plain_name(module.path, true);
        name = put(plain, *bytes);
        // The plain name may belong to a file with other contents. The hash depends on the bytes
        // alone, so publishing the same module again finds the file made before.
        if (!name) name = put(hashed(plain, *bytes), *bytes);
    } else {
        const std::string contents = rebuilt(sim, module, *file, *now);
        name = put(hashed(plain_name(module.path, false), contents), contents);
    }
    if (!name) error = "The modules cannot be written beside the configuration.";
    return name;
}

std::optional<std::string> publish_extended_memory(int modules, PublishedFiles& files) {
    mod1_header header;
    header.title = "Quenderil extended memory";
    header.xmem_modules = static_cast<uint8_t>(modules);
    Writer to;
    to.header(header, 0);
    const std::string name = hashed(format_text("quenderil-xmem-%d", modules), to.bytes);
    return files.publish(name + ".mod", to.bytes) ? std::optional(name) : std::nullopt;
}
