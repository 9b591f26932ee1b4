#include <algorithm>

#include "base/files.h"
#include "base/sha256.h"
#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "listing/profiles.h"
#include "listing/reader.h"
#include "listing/text.h"
#include "listing/words.h"
#include "programs/library.h"
#include "programs/loader.h"
#include "programs/program_notes.h"
#include "programs/translate_listing.h"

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

// R0 to R9, R.0 to R.9, RA to RE and I, as a translation counts them.
std::string register_name(size_t index) {
    if (index < 10) return std::to_string(index);
    if (index < 20) return "." + std::to_string(index - 10);
    return index < 25 ? std::string(1, static_cast<char>('A' + index - 20)) : "I";
}

// What the user must know of a program that was written for another calculator.
void tell_translation(const qd_program& program, translation_report& report) {
    const auto& marks = program.translation;
    qd_program_entry_notice(program, report);
    for (size_t slot = 0; slot < marks.slot_labels.size(); ++slot)
        if (!marks.slot_labels[slot].empty())
            report.message += format_text(" Slot %c: GSB %s.", static_cast<char>('A' + slot),
                                          marks.slot_labels[slot].c_str());
    if (marks.index_was_r0)
        report.message += " Use register I for the original program's R0 index.";
    for (size_t i = 0; i < marks.register_redirects.size(); ++i)
        if (const auto& now = marks.register_redirects[i]; !now.empty())
            report.message += format_text(" Use R%s for the original R%s.", now.c_str(),
                                          register_name(i).c_str());
    if (program.title.find("Random Number") != std::string::npos)
        report.message += " The random number sequence can differ for the same seed.";
}

int load_listing(qdq_app& app, const std::string& bytes, bool replace_memory,
                 translation_report& report) {
    std::string error;
    const std::string target = qd_firmware_listing_model(app);
    const auto text = qd_listing_decode(bytes, error);
    auto program = text ? qd_program_parse(*text, error) : std::nullopt;
    if (!program) return refuse(report, 5, error);
    const std::string source = program->model;
    const size_t steps = program->steps.size();
    const bool translated = !qd_program_model_accepts(target, source);
    if (translated && !translate_listing(*program, target, report)) return report.code;
    if (target == "65" && !replace_memory)
        return refuse(report, 6, "Confirm replacement of the HP-65 program memory.");
    const std::string warning = program->warning;
    program->warning.clear();
    if (qd_program_load(app, *program, {.replace = replace_memory || translated}, report) != 0)
        return report.code;
    remember_listing_notes(app, *text, *program);
    if (translated) {
        const size_t more = program->steps.size() - std::min(steps, program->steps.size());
        report.message = format_text(
            "Translated HP-%s to HP-%s. Loaded and verified %d stored steps (%u keys).",
            upper_case(source).c_str(), upper_case(target).c_str(), report.verified, report.keys);
        if (more && are_siblings(source, target))
            report.message = format_text(
                "Translated HP-%s to HP-%s. Verified %zu source steps and %zu exit and padding "
                "steps "
                "(%u keys).",
                upper_case(source).c_str(), upper_case(target).c_str(), steps, more, report.keys);
        tell_translation(*program, report);
    }
    warn(report, warning);
    return 0;
}
}  // namespace

int qd_program_library_load(qdq_app& app, const qd_program_library& library, size_t index,
                            bool replace_memory, translation_report& report) {
    report = {};
    const auto* entry = index < library.programs.size() ? &library.programs[index] : nullptr;
    const auto bytes = entry ? read_whole(library.folder + entry->file, file_limit) : std::nullopt;
    if (!bytes) return refuse(report, 5, "The program library's listing could not be read.");
    if (sha_256_text(calc_sha_256(*bytes)) != entry->sha256)
        return refuse(report, 5, "The program library's listing does not match its manifest.");
    const std::string model = qd_firmware_listing_model(app);
    switch (entry->format) {
        case program_format::listing:
            return load_listing(app, *bytes, replace_memory, report);
        case program_format::hp41:
        case program_format::raw:
            return refuse(report, 2,
                          "Cannot translate HP-41 RAW code to HP-" + upper_case(model) + ".");
        default:
            return refuse(report, 5, "This program is for the HP-75.");
    }
}
