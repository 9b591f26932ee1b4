/*
 * Words the question for one HP-75 program and then loads it, typing lines for the format hp75 and
 * taking a file as it is otherwise.
 */
#include "programs/library_hp75.h"

#include "hp75/load.h"

qd_program_plan plan_for_hp75(const qd_program_entry& entry) {
    const bool typed = entry.format == program_format::hp75;
    return {qd_program_plan::must_replace,
            (typed ? "Type \"" : "Load \"") + qd_program_entry_name(entry) +
                "\" into the HP-75 as the file " + entry.name + "?\n\nA file named " + entry.name +
                " in the HP-75 is replaced."};
}

int load_into_hp75(qdq_app& app, const qd_program_entry& entry, const std::string& path,
                   translation_report& report) {
    const bool typed = entry.format == program_format::hp75;
    // The failure is put into the report first, so the early return below already carries its code
    // and message.
    report.code = 5;
    report.message = typed ? "The program library's HP-75 listing is malformed."
                           : "The program library's HP-75 file is malformed.";
    std::string error;
    const auto set = hp75_read_files(path, error);
    // Typed programs must have lines and files must have none: `empty() == typed` turns away both
    // mismatches.
    if (!set || set->files.size() != 1 || set->files[0].name != entry.name ||
        !set->files[0].loadable || set->files[0].lines.empty() == typed)
        return report.code;
    const auto done = hp75_load(app, set->files);
    report.message = done.text;
    return report.code = done.loaded == 1 ? 0 : 5;
}
