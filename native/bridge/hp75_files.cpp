/*
 * Reads a file of the computer once into a set that the window holds, lists its contents, and
 * loads the marked ones into an HP-75. The list has a row for each file of the set in the same
 * order, and the marks of a load refer to those positions.
 */
#include "bridge/hp75_files.h"

#include "base/text.h"
#include "hp75/load.h"

struct qdq_hp75_files {
    hp75_file_set set;
};

// Defined here because the header knows the type by name alone, and deleting needs its full
// definition.
void qdq_hp75_files_closer::operator()(qdq_hp75_files* files) const { delete files; }

qdq_hp75_files_ref qdq_hp75_files_read(const std::string& path, std::string& error) {
    auto set = hp75_read_files(path, error);
    return set ? qdq_hp75_files_ref(new qdq_hp75_files{std::move(*set)}) : nullptr;
}

std::string qdq_hp75_files_source(const qdq_hp75_files& files) { return files.set.source; }

std::vector<qdq_hp75_file> qdq_hp75_files_list(const qdq_app* app, const qdq_hp75_files& files) {
    std::vector<qdq_hp75_file> list;
    for (const hp75_file& file : files.set.files) {
        // The bytes are year, month, day, hour and minute in BCD, so printing them in hexadecimal
        // shows the decimal digits: 84 03 15 09 30 becomes "03/15/84 09:30". With month and day
        // both zero there is no date.
        const lif_date& date = file.date;
        const std::string type = hp75_kind_name(file);
        list.push_back({file.name, type, type == "-" ? 0 : file.size,
                        date[1] || date[2] ? format_text("%02x/%02x/%02x %02x:%02x", date[1],
                                                         date[2], date[0], date[3], date[4])
                                           : std::string(),
                        file.remark, file.loadable,
                        file.loadable && app && hp75_has_file(*app, file.name)});
    }
    return list;
}

qdq_load_report qdq_hp75_files_load(qdq_app* app, const qdq_hp75_files& files,
                                    const std::vector<bool>& marked) {
    if (!app) return {0, "No calculator is open."};
    std::vector<hp75_file> chosen;
    // Marks beyond the files are ignored, and files beyond the marks count as unmarked. A marked
    // file that is not loadable is left out without a message from here.
    for (size_t n = 0; n < files.set.files.size() && n < marked.size(); ++n)
        if (marked[n] && files.set.files[n].loadable) chosen.push_back(files.set.files[n]);
    const hp75_load_report report = hp75_load(*app, chosen);
    return {report.loaded, report.text};
}
