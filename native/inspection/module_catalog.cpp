/*
 * Builds the list of HP-41 modules to choose from, and the texts and choices drawn from it. Module
 * files in the known folders are read through a cache, and qd_module_catalog matches them against
 * the table of standard modules: those come first, in the table's order, then what remains, by
 * title. The browser's filter and the details work on a single row, while the recents and a port's
 * choices build the catalog anew and look rows up by file name. Pointers from others_named lead
 * into that catalog, which has to outlive them unchanged.
 */
#include "inspection/module_catalog.h"

#include <strings.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <sstream>

#include "base/file_cache.h"
#include "base/files.h"
#include "base/search.h"
#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/module_files.h"
#include "core/settings.h"
#include "engine/module_file.h"
#include "engine/modules.h"
#include "hp41/function_table.h"
#include "hp41/modules.h"
#include "hp41/ports.h"
#include "hp41/standard_modules.h"
#include "inspection/module_changes.h"
#include "inspection/module_descriptions.h"

namespace {

constexpr size_t most_recents = 10;
constexpr int port_count = 4;

// A page is 4K. For ROM just the pages of bank 1 are added up, as further banks lie behind the
// same addresses: two ROM pages in bank 1 and one in bank 2 give "8K ROM, 2 banks". RAM pages
// count whatever their bank.
std::string size_of(const module_file& file) {
    int rom = 0, ram = 0, banks = 1;
    for (const mod1_page& page : file.pages) {
        if (page.ram)
            ++ram;
        else if (page.bank == 1)
            ++rom;
        if (!page.ram) banks = std::max(banks, int{page.bank});
    }
    std::vector<std::string> parts;
    if (rom) parts.push_back(format_text("%dK ROM", 4 * rom));
    if (banks > 1) parts.push_back(format_text("%d banks", banks));
    if (ram) parts.push_back(format_text("%dK RAM", 4 * ram));
    if (file.header.mem_modules)
        parts.push_back(format_text("%d registers of main memory", 64 * file.header.mem_modules));
    if (file.header.xmem_modules)
        parts.push_back(
            format_text("%d registers of extended memory", 238 * file.header.xmem_modules));
    // Four blocks of main memory and no pages give "256 registers of main memory, no ROM". With
    // nothing to tell, the text stays empty and the details leave its line out.
    if (!rom && !ram && !parts.empty()) parts.push_back("no ROM");
    return join(parts, ", ");
}

std::string functions_of(const module_file& file) {
    std::string text;
    for (const mod1_page& page : file.pages) {
        const function_table table = read_function_table(page.words);
        std::vector<std::string> names;
        for (const function_entry& entry : table.entries) {
            // An entry may lead outside its own page, and page.words holds no name for it then.
            if (!entry.in_page()) continue;
            std::string name = entry.user_code ? label_name(page.words, entry.address)
                                               : function_name(page.words, entry.address);
            if (!name.empty()) names.push_back(std::move(name));
        }
        // A page without names gets no line, not even its XROM number.
        if (names.empty()) continue;
        text +=
            (text.empty() ? "" : "\n") + format_text("XROM %d: ", table.xrom) + join(names, ", ");
    }
    return text;
}

struct ReadFile {
    qd_port_module summary;
    qd_module_info info;
};

std::optional<ReadFile> read_info(const std::string& path) {
    std::string ignored;
    const auto file = read_module_file(path, ignored);
    const auto summary = qd_port_module_read(path);
    // Both readers must accept the file. Without a value files_at_hand passes over it.
    if (!file || !summary) return std::nullopt;
    const auto shown = [](const std::string& text) { return qd_state_module_title(text); };
    qd_module_info info;
    info.file = file_name_of(path);
    info.path = path;
    info.part = shown(file->header.part_number);
    info.mod_title = shown(file->header.title);
    info.version = shown(file->header.version);
    info.author = shown(file->header.author);
    info.description = shown(file->header.comments);
    info.size = size_of(*file);
    info.functions = functions_of(*file);
    info.title = qd_port_module_label(*summary);
    return ReadFile{*summary, std::move(info)};
}

// The files in the overlay library that are made for a module: those that are called like it.
std::vector<std::string> overlays_for(const std::string& module_file) {
    if (equal_ignoring_case(module_file, "TIME.MOD"))
        return {"41/alarm-catalog.qvl", "41/stopwatch.qvl"};
    // A name without a dot is kept whole, since rfind then gives npos. Letters are lowered from A
    // to Z alone, so the bytes of other characters stay as they are: AUTO.MOD gives 41/auto.qvl.
    std::string name = module_file.substr(0, module_file.rfind('.'));
    for (char& c : name)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 32);
    return {"41/" + name + ".qvl"};
}

std::string overlay_names(const std::string& module_file) {
    const auto files = overlays_for(module_file);
    std::string names;
    for (const auto& entry : settings().overlays.entries)
        if (std::ranges::find(files, entry.file) != files.end())
            names += (names.empty() ? "" : "; ") + entry.name;
    // The word keeps the line in the details, which drop a line whose value is empty.
    return names.empty() ? "none" : names;
}

// Every module file that the user has; of those with one name the first is found in saved states.
std::vector<ReadFile> files_at_hand(const qdq_app& app) {
    // Static, so that what was read is still there at the next call; the catalog is built anew
    // each time.
    static FileCache<ReadFile> known(read_info);
    std::map<std::string, ReadFile> files;
    for (const std::string& folder : module_folders(app))
        for (const std::string& name : names_in(folder)) {
            const std::filesystem::path path = std::filesystem::path(folder) / name;
            if (!equal_ignoring_case(path.extension().native(), ".mod")) continue;
            // try_emplace keeps the entry that is there already, so the order of module_folders
            // decides between files of one name. Names that differ in case count as two.
            if (auto file = known.get(path)) files.try_emplace(file->info.file, *file);
        }
    std::vector<ReadFile> all;
    for (auto& [name, file] : files) all.push_back(std::move(file));
    return all;
}

std::string folder_for_modules(const qdq_app& app) {
    const std::string& own = settings().user_modules;
    // The folder's name is appended directly, so folder_of has to end in a separator.
    return own.empty() ? folder_of(app.machine.definition_path) + "modules" : own;
}

// Modules of others by the names of their files, each once.
std::vector<const qd_module_info*> others_named(const std::vector<qd_module_info>& catalog,
                                                const std::vector<std::string_view>& names) {
    std::vector<const qd_module_info*> found;
    for (const std::string_view name : names) {
        const auto row = std::ranges::find_if(catalog, [&](const qd_module_info& info) {
            return !info.hp && equal_ignoring_case(info.file, name);
        });
        // Rows are compared by address, so two spellings of a name that lead to one row count
        // once. Names without a row, and those of standard modules, drop out without using up a
        // place.
        if (row != catalog.end() && found.size() < most_recents &&
            std::ranges::find(found, &*row) == found.end())
            found.push_back(&*row);
    }
    return found;
}

}  // namespace

std::vector<qd_module_info> qd_module_catalog(const qdq_app& app) {
    auto files = files_at_hand(app);
    // Configurations bring copies of modules that fit only in the port that these were in.
    std::ranges::stable_partition(files, [](const auto& one) { return !one.summary.fixed_port; });
    std::vector<qd_module_info> catalog;
    size_t description = 0;
    for (const qd_standard_module& standard : qd_standard_modules()) {
        qd_module_info row;
        // The first match wins. As the copies bound to a port were moved to the end, one of them
        // is taken only when there is no other.
        const auto file = std::ranges::find_if(files, [&](const ReadFile& one) {
            return qd_standard_module_of(one.summary) == &standard;
        });
        if (file != files.end())
            row = file->info;
        else
            row.belongs_in = folder_for_modules(app);
        // A row without a file takes the standard name, from which its overlays are found. Its
        // empty path is what marks it as missing.
        if (row.file.empty()) row.file = standard.file_name;
        row.hp = true;
        row.title = standard.label;
        row.part = standard.part;
        row.author = "Hewlett-Packard";
        // The index runs along with the loop, so a module added to or moved in the standard table
        // needs the same step in the descriptions.
        row.description = hp_module_descriptions[description++];
        catalog.push_back(std::move(row));
    }
    // This also takes out second copies of standard modules that the loop did not use; they would
    // otherwise turn up among the modules of others.
    std::erase_if(files, [](const ReadFile& one) { return qd_standard_module_of(one.summary); });
    std::ranges::sort(files, [](const ReadFile& a, const ReadFile& b) {
        return strcasecmp(a.info.title.c_str(), b.info.title.c_str()) < 0;
    });
    for (ReadFile& one : files) catalog.push_back(std::move(one.info));
    return catalog;
}

bool qd_module_browser_shows(const qd_module_info& info, qd_module_filter filter,
                             std::string_view query) {
    // For "others" the comparison on the right is false, so rows with hp set are turned away; for
    // "hp" it is true, and the rest are.
    if (filter != qd_module_filter::all && info.hp != (filter == qd_module_filter::hp))
        return false;
    return std::ranges::any_of(
        std::initializer_list<const std::string*>{&info.title, &info.author, &info.description,
                                                  &info.mod_title, &info.functions, &info.file},
        [&](const auto* text) { return contains_text(*text, query); });
}

std::string qd_module_details(const qd_module_info& info) {
    std::string text = info.title + (info.hp ? " (HP)\n" : " (third party)\n");
    // An empty value drops the label too. A label that begins with a line break sets a blank line
    // before its text.
    const auto line = [&](const char* label, const std::string& value) {
        if (!value.empty()) text += label + value + '\n';
    };
    line("Not available yet: put its file into ", info.belongs_in);
    line("Author: ", info.author);
    line("Part number: ", info.part);
    line("MOD title: ", info.mod_title.empty() || info.version.empty()
                            ? info.mod_title
                            : info.mod_title + ", version " + info.version);
    line("Size: ", info.size);
    line("\n", info.description);
    line("\nOverlay: ", overlay_names(info.file));
    text += "Manual: none known\n";
    line("\nFunctions: ", info.functions);
    line("\nFile: ", info.path.empty() ? info.file : info.path);
    return text;
}

std::string qd_module_description_short(std::string_view text, size_t characters) {
    // The byte at which a character begins, counted from 0, or the text's size when there are
    // fewer. Bytes of the form 10xxxxxx continue a UTF-8 character and are not counted, so a cut
    // does not fall inside one.
    const auto start_of = [&](size_t character) {
        size_t at = 0;
        for (; at < text.size(); ++at)
            if ((static_cast<unsigned char>(text[at]) & 0xC0) != 0x80 && character-- == 0) break;
        return at;
    };
    if (start_of(characters) == text.size()) return std::string(text);
    // One character is held back for the ellipsis.
    size_t end = start_of(characters ? characters - 1 : 0);
    const size_t blank = text.rfind(' ', end);
    // Cuts between words unless that costs a third or more of the text. With 20 characters of
    // plain ASCII end is 19 and the bound 12: a blank at 13 is used, one at 12 is not, and the
    // word is cut instead.
    if (blank != std::string_view::npos && blank > 2 * end / 3) end = blank;
    while (end && std::string_view(" ,:;").find(text[end - 1]) != std::string_view::npos) --end;
    return std::string(text.substr(0, end)) + "…";
}

std::string qd_module_recents_add(const qdq_app& app, std::string_view file,
                                  std::string_view recents) {
    const auto catalog = qd_module_catalog(app);
    auto names = words(recents, "\r\n");
    // With the new name in front, others_named drops its older mention, so a file used again moves
    // to the top. Beyond ten the oldest falls off.
    names.insert(names.begin(), file);
    std::string text;
    for (const qd_module_info* info : others_named(catalog, names)) text += info->file + '\n';
    return text;
}

std::vector<qd_module_choice> qd_module_choices(const qdq_app& app, int port,
                                                std::string_view recents,
                                                std::string_view picked_file) {
    const auto ports = qd_ports_current(*app.machine.sim);
    if (!ports || port < 1 || port > port_count) return {};
    const qd_port_module& here = (*ports)[static_cast<size_t>(port - 1)];
    const hp41_model model = qd_hp41_model_of(qd_active_model(app));
    const auto catalog = qd_module_catalog(app);

    std::vector<qd_module_choice> choices;
    // Adds a module once, by its path, so of several calls for one file the first that succeeds
    // decides its place. A module whose file cannot be read is not offered.
    const auto offer = [&](const qd_module_info& info, bool picked) {
        const auto module = qd_port_module_read(info.path);
        if (!module ||
            std::ranges::find(choices, info.path, &qd_module_choice::path) != choices.end())
            return;
        const bool same = qd_same_module(*module, here);
        std::string reason;
        // A standard module that is in the port already is no choice to make.
        if (same && info.hp) return;
        // What is in the port or was just picked is offered without asking whether it fits. A
        // module refused for a conflict between peripherals is offered too; plan_change still has
        // the last word on an installation.
        if (same || picked || qd_port_accepts(model, *ports, port, *module, reason) ||
            qd_ports_peripheral_conflict(*ports, *module, port, reason))
            choices.push_back({info.title, info.path,
                               same && qd_module_is_in_port(*app.machine.sim, port, info.path)});
    };
    for (const qd_module_info& info : catalog)
        if (info.hp) offer(info, equal_ignoring_case(info.file, picked_file));
    // A module of others in the port is listed even if it is not among the recents. When the
    // catalog has no row of its name, it is shown from the port's own data, with an empty path.
    if (here.present && !qd_standard_module_of(here)) {
        const auto row = std::ranges::find_if(catalog, [&](const qd_module_info& info) {
            return !info.hp && equal_ignoring_case(info.file, here.file_name);
        });
        if (row != catalog.end())
            offer(*row, false);
        else
            choices.push_back({qd_port_module_label(here), {}, true});
    }
    for (const qd_module_info* info : others_named(catalog, words(recents, "\r\n")))
        offer(*info, false);
    // Last, so that a picked file gets in even when it was turned down as one of the recents.
    for (const qd_module_info* info : others_named(catalog, {picked_file})) offer(*info, true);
    return choices;
}

std::vector<std::string> qd_module_overlays(const qdq_app& app) {
    std::vector<std::string> overlays;
    const auto ports = qd_ports_current(*app.machine.sim);
    if (!ports) return overlays;
    for (const qd_port_module& module : *ports) {
        if (!module.present) continue;
        const auto* standard = qd_standard_module_of(module);
        // A standard module goes by its standard name here, so a renamed file still finds its
        // overlays.
        const auto files = overlays_for(standard ? standard->file_name : module.file_name);
        overlays.insert(overlays.end(), files.begin(), files.end());
    }
    return overlays;
}
