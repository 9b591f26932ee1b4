/*
 * Brings one program of the library into the open calculator. The file is read and compared with
 * its digest, the entry is checked against the machine, and then the HP-41, the HP-75 or the
 * common listing path takes over. The listing path decodes and parses the text, translates it
 * where the calculator does not accept its model, and passes it on to qd_program_load. The outcome
 * travels in the report, whose code is also returned; 0 means loaded.
 */
#include <algorithm>

#include "base/files.h"
#include "base/sha256.h"
#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "listing/profiles.h"
#include "listing/reader.h"
#include "listing/text.h"
#include "programs/hp41/library.h"
#include "programs/library_hp75.h"
#include "programs/loader.h"
#include "programs/stored_notes.h"
#include "programs/translate_listing.h"
#include "translation/notes.h"

namespace {
constexpr size_t file_limit = 256 * 1024;

int refuse(translation_report& report, int code, std::string message) {
    report.code = code;
    report.message = std::move(message);
    return code;
}

void warn(translation_report& report, const std::string& warning) {
    if (!warning.empty()) report.message += "\nWarning: " + warning;
}

int load_listing(qdq_app& app, const std::string& bytes, bool replace_memory,
                 translation_report& report) {
    std::string error;
    const std::string target = qd_firmware_listing_model(app);
    const auto text = qd_listing_decode(bytes, error);
    auto program = text ? qd_program_parse(*text, error) : std::nullopt;
    if (!program) return refuse(report, 5, error);
    const std::string source = program->model;
    // Counted before translate_listing changes the program, to tell later how many steps were
    // added.
    const size_t steps = program->steps.size();
    const bool translated = !qd_program_model_accepts(target, source);
    if (translated && !translate_listing(*program, target, report)) return report.code;
    // Its labels and its end count on being alone.
    if (program->translation.translated && !replace_memory)
        return refuse(report, 2,
                      "Clear HP-" + upper_case(target) +
                          " program memory first to use the translated program's labels and "
                          "return.");
    // qd_program_load refuses an HP-65 load that does not replace, so the question comes first. A
    // translated program does not get this far without `replace_memory`; it was refused with code
    // 2 above.
    if (target == "65" && !replace_memory)
        return refuse(report, 6, "Confirm replacement of the HP-65 program memory.");
    // Held back because qd_program_load would append it to a message that the HP-65 and translated
    // cases overwrite. It is added once, after the final message is set.
    const std::string warning = program->warning;
    program->warning.clear();
    if (qd_program_load(app, *program, {.replace = replace_memory}, report) != 0)
        return report.code;
    remember_listing_notes(app, *text, *program, replace_memory);
    if (target == "65" && !translated) {
        report.message =
            format_text("Loaded and verified %d stored steps on the HP-65.", report.verified);
    } else if (translated) {
        // The minimum keeps the unsigned difference from wrapping: 40 steps that became 45 give 5,
        // and 40 that became 38 give 0.
        const size_t more = program->steps.size() - std::min(steps, program->steps.size());
        // An HP-65 takes its steps without keys.
        const std::string keys = report.keys ? format_text(" (%u keys)", report.keys) : "";
        report.message = format_text(
            "Translated HP-%s to HP-%s. Loaded and verified %d stored steps%s.",
            upper_case(source).c_str(), upper_case(target).c_str(), report.verified, keys.c_str());
        // Between siblings, 40 steps that became 45 are told as 40 source steps and 5 exit and
        // padding steps.
        if (more && are_siblings(source, target))
            report.message = format_text(
                "Translated HP-%s to HP-%s. Verified %zu source steps and %zu exit and padding "
                "steps%s.",
                upper_case(source).c_str(), upper_case(target).c_str(), steps, more, keys.c_str());
        report.message += translation_notes(*program, source);
    }
    warn(report, warning);
    return 0;
}
}  // namespace

std::optional<std::string> qd_program_library_file(const qd_program_library& library,
                                                   const qd_program_entry& entry,
                                                   std::string& error) {
    auto bytes = read_whole(library.folder + entry.file, file_limit);
    if (!bytes) {
        error = "The program library's listing could not be read.";
    } else if (sha_256_text(calc_sha_256(*bytes)) != entry.sha256) {
        error = "The program library's listing does not match its manifest.";
        // Dropping the bytes makes a wrong digest end like an unreadable file: nothing is returned
        // and `error` says why.
        bytes.reset();
    }
    return bytes;
}

int qd_program_library_load(qdq_app& app, const qd_program_library& library, size_t index,
                            bool replace_memory, translation_report& report) {
    report = {};
    if (index >= library.programs.size())
        return refuse(report, 5, "The program library's listing could not be read.");
    const qd_program_entry& entry = library.programs[index];
    std::string error;
    const auto bytes = qd_program_library_file(library, entry, error);
    if (!bytes) return refuse(report, 5, error);
    // Asked before the paths divide, so that it holds for the HP-41 and HP-75 loaders as well.
    const std::string obstacle = qd_program_library_obstacle(entry, app);
    if (!obstacle.empty()) return refuse(report, 2, obstacle);
    if (has_hp41_programs(app)) return load_into_hp41(app, entry, *bytes, replace_memory, report);
    if (qd_is_hp75(app)) return load_into_hp75(app, entry, library.folder + entry.file, report);
    return load_listing(app, *bytes, replace_memory, report);
}
