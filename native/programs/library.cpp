/*
 * Reads a manifest of program books and decides which of its programs a calculator can take and
 * what to ask before one is loaded. Opening is strict: a single element that breaks a rule refuses
 * the whole manifest, so the other functions can rely on entries being well formed. For a chosen
 * entry, qd_program_library_plan asks first for an obstacle, then, by kind of calculator, for file
 * contents or capacity, and returns either a question or the reason for refusing. Programs lie in
 * one list across all books and name their book by index.
 */
#include "programs/library.h"

#include <algorithm>
#include <cctype>

#include "base/files.h"
#include "base/text.h"
#include "base/words.h"
#include "base/xml.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "core/peripherals.h"
#include "listing/profiles.h"
#include "programs/hp41/library.h"
#include "programs/library_hp75.h"

namespace {
constexpr size_t manifest_limit = 8 << 20, most_books = 256, most_programs = 8192;
constexpr size_t note_limit = 4095;
constexpr std::string_view printed_suffix = " (as printed by HP)";
// In the order of program_format, since read_program casts the index to it.
constexpr std::string_view formats[] = {"listing", "hp41", "raw", "hp75", "hp75raw"};

// The attributes that an element may have.
struct Attribute {
    std::string_view name;
    // In bytes, the limit itself included.
    size_t longest;
    bool required;
    std::string_view formats;  // that have it; empty: all
};
constexpr Attribute book_attributes[] = {
    {"id", 63, true, ""},        {"title", 159, true, ""},   {"part", 127, false, ""},
    {"edition", 255, false, ""}, {"credit", 159, false, ""}, {"source", 255, false, ""},
};
constexpr Attribute program_attributes[] = {
    {"model", 15, true, ""},
    {"title", 159, true, ""},
    {"file", 255, true, ""},
    {"sha256", 64, true, ""},
    {"page", 15, false, ""},
    {"rev", 3, false, ""},
    {"format", 7, false, ""},
    {"size", 7, false, "hp41 raw"},
    {"modules", 127, false, "hp41 raw"},
    {"bytes", 7, false, "hp41 raw hp75raw"},
    {"steps", 7, false, "listing hp75"},
    {"name", 15, false, "hp75 hp75raw"},
};

// A missing attribute and an empty one look the same here; where the difference matters, call
// find.
std::string value_of(const xml_element& element, std::string_view name) {
    const std::string* value = element.find(name);
    return value ? *value : "";
}

// Checks both ways: each given attribute must be known, short enough and meant for this format,
// and each required one must be there and not empty. A listing with "size" is refused, for
// instance, as only hp41 and raw have it.
bool has_only(const xml_element& element, std::span<const Attribute> allowed,
              std::string_view format) {
    const auto known = [&](const auto& given) {
        const auto row = std::ranges::find_if(
            allowed, [&](const auto& attribute) { return attribute.name == given.first; });
        return row != allowed.end() && given.second.size() <= row->longest &&
               (row->formats.empty() || has_word(row->formats, format));
    };
    return std::all_of(element.attributes.begin(), element.attributes.end(), known) &&
           std::all_of(allowed.begin(), allowed.end(), [&](const auto& attribute) {
               return !attribute.required || !value_of(element, attribute.name).empty();
           });
}

// Within the manifest's folder, whatever it says.
bool is_safe_path(std::string_view path) {
    // Refuses absolute paths and empty parts, as in "a//b". An empty path would pass, but "file"
    // is a required attribute.
    if (path.starts_with('/') || path.ends_with('/') || path.find("//") != path.npos) return false;
    const bool plain = std::all_of(path.begin(), path.end(), [](char c) {
        // Without the cast, bytes of UTF-8 letters could be negative and count as control
        // characters.
        return static_cast<unsigned char>(c) >= 0x20 && c != '\\' && c != ':';
    });
    const auto parts = words(path, "/");
    // Whole parts are compared, so "../x" is refused but "a..b" is allowed.
    return plain && std::all_of(parts.begin(), parts.end(),
                                [](auto part) { return part != "." && part != ".."; });
}

// Empty is accepted because the attributes checked with it are optional.
bool is_number(const std::string& text) { return text.empty() || all_digits(text); }
// Zero stands for a missing number. The table allows 7 characters at most, which an int can hold.
int number_in(const std::string& text) {
    return static_cast<int>(parse_integer(text, 10).value_or(0));
}

std::optional<qd_program_entry> read_program(const xml_element& element) {
    std::string format = value_of(element, "format");
    // Only a missing format means a listing; one that is given but empty is not found in the list
    // and refuses the program.
    if (!element.find("format")) format = "listing";
    const auto known = std::find(std::begin(formats), std::end(formats), format);
    if (element.name != "program" || known == std::end(formats) ||
        !has_only(element, program_attributes, format) || !trim(element.text).empty())
        return std::nullopt;
    qd_program_entry entry;
    const auto take = [&](const char* name) { return value_of(element, name); };
    entry.format = static_cast<program_format>(known - std::begin(formats));
    entry.model = take("model");
    entry.title = take("title");
    entry.file = take("file");
    entry.sha256 = take("sha256");
    entry.page = take("page");
    entry.rev = take("rev");
    entry.size = take("size");
    entry.modules = take("modules");
    entry.name = take("name");
    entry.bytes = number_in(take("bytes"));
    entry.steps = number_in(take("steps"));
    entry.as_printed = entry.title.ends_with(printed_suffix);
    // "Moon (as printed by HP)" becomes "Moon" with the flag set. A title that is nothing but the
    // suffix ends up empty and is refused below.
    if (entry.as_printed) entry.title.resize(entry.title.size() - printed_suffix.size());
    const bool hp75 = format.starts_with("hp75");
    // The two comparisons with hp75 tie things together both ways: model 75c goes with the hp75
    // formats and no others, and a name must be given for those and must be missing elsewhere. The
    // hash has to be 64 hexadecimal digits in lower case.
    const bool good = !entry.title.empty() && is_safe_path(entry.file) &&
                      entry.sha256.size() == 64 &&
                      entry.sha256.find_first_not_of("0123456789abcdef") == std::string::npos &&
                      std::all_of(entry.rev.begin(), entry.rev.end(),
                                  [](unsigned char c) { return std::isalnum(c); }) &&
                      is_number(entry.size) && is_number(take("bytes")) &&
                      is_number(take("steps")) && (entry.model == "75c") == hp75 &&
                      entry.name.empty() != hp75 && element.children.size() <= 1;
    if (!good) return std::nullopt;
    // There is one child at most by now, so no note can replace another.
    for (const auto& note : element.children) {
        if (note.name != "note" || !note.attributes.empty() || !note.children.empty() ||
            note.text.empty() || note.text.size() > note_limit)
            return std::nullopt;
        entry.note = note.text;
    }
    return entry;
}
}  // namespace

std::optional<qd_program_library> qd_program_library_open(const std::string& manifest) {
    const auto bytes = read_whole(manifest, manifest_limit);
    if (!bytes || bytes->empty()) return std::nullopt;
    std::string error;
    const auto root = read_xml(*bytes, error, {.bytes = manifest_limit});
    // The version must be exactly "1" and the only attribute of the root.
    if (!root || root->name != "program-library" || root->attributes.size() != 1 ||
        value_of(*root, "version") != "1" || root->children.size() > most_books ||
        !trim(root->text).empty())
        return std::nullopt;
    qd_program_library library;
    library.folder = folder_of(manifest);
    for (const auto& book : root->children) {
        if (book.name != "book" || !has_only(book, book_attributes, "") || !trim(book.text).empty())
            return std::nullopt;
        for (const auto& child : book.children) {
            auto entry = read_program(child);
            if (!entry || library.programs.size() == most_programs) return std::nullopt;
            // The book is added after its programs, so the present size is the index it will get.
            entry->book = library.books.size();
            library.programs.push_back(std::move(*entry));
        }
        const auto take = [&](const char* name) { return value_of(book, name); };
        library.books.push_back({take("id"), take("title"), take("part"), take("edition"),
                                 take("credit"), take("source")});
    }
    return library;
}

bool qd_program_library_model_supported(std::string_view model) {
    return qd_program_model_supported(model) || has_word("41c 41cv 41cx 65 75c", model);
}

// The title "Moon" with rev "B" gives "Moon (Rev. B)".
std::string qd_program_entry_name(const qd_program_entry& entry) {
    return entry.title + (entry.rev.empty() ? "" : " (Rev. " + entry.rev + ")");
}

bool qd_program_library_offers(const qd_program_entry& entry, std::string_view model) {
    switch (entry.format) {
        case program_format::listing:
            return qd_program_model_accepts(model, entry.model);
        case program_format::hp41:
        case program_format::raw:
            return has_word("41c 41cv 41cx", model);
        default:
            return model == "75c";
    }
}

// An empty answer means that nothing stands in the way. By the last test only the hp41 and raw
// formats are left, which need a calculator with HP-41 programs.
std::string qd_program_library_obstacle(const qd_program_entry& entry, const qdq_app& app) {
    const bool hp75 = qd_is_hp75(app);
    if (entry.format == program_format::listing)
        return hp75 ? "This program is for keystroke calculators." : "";
    if (entry.format == program_format::hp75) return hp75 ? "" : "This program is for the HP-75.";
    if (entry.format == program_format::hp75raw) return hp75 ? "" : "This file is for the HP-75.";
    if (has_hp41_programs(app)) return "";
    return "Cannot translate HP-41 RAW code to HP-" + upper_case(qd_firmware_listing_model(app)) +
           ".";
}

qd_program_plan qd_program_library_plan(const qdq_app& app, const qd_program_library& library,
                                        size_t index) {
    if (index >= library.programs.size()) return {{}, "No program is selected."};
    const auto& entry = library.programs[index];
    const auto obstacle = qd_program_library_obstacle(entry, app);
    if (!obstacle.empty()) return {{}, obstacle};
    if (has_hp41_programs(app)) {
        // The plan for an HP-41 depends on the contents of the file, so it is read before the user
        // is asked; if that fails, the error becomes the reason for refusal.
        std::string error;
        const auto bytes = qd_program_library_file(library, entry, error);
        return bytes ? plan_for_hp41(app, entry, *bytes) : qd_program_plan{{}, error};
    }
    if (qd_is_hp75(app)) return plan_for_hp75(entry);
    // Reached only by keystroke models, with a listing: the obstacle check has turned away the
    // other formats.
    const auto capacity = qd_program_library_capacity(entry, app);
    if (capacity.lacking > 0) return {{}, capacity.message};
    const std::string name = qd_program_entry_name(entry);
    // Comes before the general question about replacing, as this one also asks for the switch to
    // be set to RUN.
    if (qd_firmware_listing_model(app) == "65")
        return {qd_program_plan::must_replace,
                "Load \"" + name +
                    "\" on the HP-65?\n\nSet the calculator to RUN. Loading replaces its entire "
                    "program memory."};
    // These write each step over the one that was there.
    if (qd_program_step_targets(qd_firmware_listing_model(app)))
        return {qd_program_plan::must_replace,
                "Key in \"" + name + "\"?\n\nThe program in the calculator is replaced."};
    // What is left can keep its old program, so the user chooses whether to clear first.
    return {qd_program_plan::may_clear,
            "Key in \"" + name +
                "\"?\n\nClear program memory before keying in the listing?\n\nYes: clear first.  "
                "No: key it in at the top of program memory."};
}

bool qd_program_library_offers_active(const qd_program_entry& entry, const qdq_app& app) {
    // Listings for the 67 and 97 are offered as well if there is a card reader module. The single
    // & binds tighter than &&, so it tests the capability alone.
    return qd_program_library_offers(entry, qd_firmware_listing_model(app)) ||
           (entry.format == program_format::listing && has_word("67 97", entry.model) &&
            qd_capabilities(app) & capability::card_reader_module);
}

qd_program_capacity qd_program_library_capacity(const qd_program_entry& entry, const qdq_app& app) {
    if (has_hp41_programs(app)) return hp41_capacity(entry, app);
    qd_program_capacity capacity;
    const std::string model = qd_firmware_listing_model(app);
    const int most = qd_program_max_steps(model);
    // These two trade steps for registers.
    const bool shared = model == "11c" || model == "34c";
    // Without a step count or a known limit there is nothing to compare, and the capacity goes
    // back unfilled.
    if (entry.format != program_format::listing || !qd_program_library_offers(entry, model) ||
        most == 0 || entry.steps == 0 || shared)
        return capacity;
    capacity.needed = entry.steps;
    capacity.available = most;
    // Never negative: 120 steps on a model that holds 100 lack 20, and 80 steps lack 0. Only a
    // lack gets the texts below.
    capacity.lacking = std::max(entry.steps - most, 0);
    if (capacity.lacking) {
        capacity.row = format_text("needs %d more steps", capacity.lacking);
        capacity.message =
            format_text("Too large: %d steps; this model holds %d. Needs %d more steps.",
                        entry.steps, most, capacity.lacking);
    }
    return capacity;
}
