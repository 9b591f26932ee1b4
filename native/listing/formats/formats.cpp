/*
 * Lists the file formats a model's programs can be saved in and writes a program in one of them.
 * qd_program_formats decides by model what is offered, and qd_format_listing accepts only an
 * offered format that also has an entry in `writers`. It works on a copy with a cleaned title and
 * fresh step names, then calls the format's begin, row and end in that order. One step that cannot
 * be written fails the whole file.
 */
#include "listing/formats/formats.h"

#include <algorithm>
#include <cctype>

#include "base/text.h"
#include "base/unicode.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/formats/file_format.h"
#include "listing/limits.h"

namespace {
constexpr struct {
    std::string_view id;
    const file_format* format;
} writers[] = {{"nutem", &nutem_format},
               {"orvane", &orvane_format},
               {"rlm", &rlm_format},
               {"rezirorev", &rezirorev_format},
               {"hp41uc", &hp41uc_format}};

// One line, with single blanks.
std::string clean_title(std::string_view title) {
    std::string clean;
    bool gap = false;
    while (!title.empty()) {
        // Bytes that form no valid character are dropped one at a time and leave no blank. Control
        // characters and line breaks count as blanks, so "Sum \r\n of" becomes "Sum of" and a
        // title cannot spill into a second line of the file.
        const auto character = take_valid_character(title);
        if (!character) {
            title.remove_prefix(1);
            continue;
        }
        const bool blank = *character <= 0x20 || (*character >= 0x7F && *character < 0xA0) ||
                           *character == 0x2028 || *character == 0x2029;
        // The blank is written only before the next visible character, so none is left at either
        // end.
        if (!blank && gap && !clean.empty()) clean += ' ';
        if (!blank) append_character(clean, *character);
        gap = blank;
    }
    // The cut can fall just after a blank, which the trim removes.
    return std::string(trim(cut_at_character(clean, title_limit)));
}
}  // namespace

// Works on a copy, so the step is unchanged. With width 2, "42" and "7" give "42  7"; longer codes
// are left as they are.
std::string aligned_codes(const qd_program_step& step, size_t width, std::string_view between) {
    std::vector<std::string> codes = step.codes;
    for (auto& code : codes)
        if (code.size() < width) code.insert(0, width - code.size(), ' ');
    return join(codes, between);
}

std::vector<qd_program_format> qd_program_formats(std::string_view model) {
    // The first three characters stand for the 15C and 16C with any suffix. The other Voyagers
    // must match in full.
    const std::string family(model.substr(0, 3));
    const bool hp15c = family == "15c", hp16c = family == "16c";
    std::vector<qd_program_format> formats{{"quenderil", "Program listing", "txt"}};
    // The extension is built from the digits: "15c" gives "15Clst".
    if (model == "10c" || model == "11c" || model == "12c" || hp15c || hp16c)
        formats.push_back({"nutem", "NutEm/PC listing", family.substr(0, 2) + "Clst"});
    // The model found is also the extension. Only the HP-15C file is marked for UTF-16.
    if (const auto known = orvane_model(model); !known.empty()) {
        const char* label = hp15c   ? "Orvane format (HP-15C Simulator, JRPN, VoyagerCalc)"
                            : hp16c ? "Orvane format (JRPN, VoyagerCalc)"
                                    : "Orvane format";
        formats.push_back({"orvane", label, std::string(known), hp15c});
    }
    if (model == "11c" || model == "12c" || hp15c)
        formats.push_back({"rlm", "RLM-" + upper_case(family), family});
    if (has_word("25 25c 29c 19c 33e 33c 34c 38e 38c 65 67 97", model))
        formats.push_back({"rezirorev", "Rezirorev emulator program", "txt"});
    if (model.starts_with("41")) formats.push_back({"hp41uc", "HP41UC text", "txt"});
    return formats;
}

std::optional<std::string> qd_format_listing(std::string_view format, const qd_program& written,
                                             std::string& error) {
    const auto offered = qd_program_formats(written.model);
    const auto entry = std::find_if(offered.begin(), offered.end(),
                                    [&](const auto& known) { return known.id == format; });
    const auto writer = std::find_if(std::begin(writers), std::end(writers),
                                     [&](const auto& known) { return known.id == format; });
    // Being offered is not enough: "quenderil" is in the list but has no writer here, so it ends
    // in this error.
    if (entry == offered.end() || writer == std::end(writers)) {
        error = "That file format does not have HP-" + upper_case(written.model) + " programs.";
        return std::nullopt;
    }
    qd_program program = written;
    program.title = clean_title(program.title);
    // The names are worked out from `written`, not from the copy whose texts this loop is
    // changing.
    for (size_t place = 0; place < program.steps.size(); ++place)
        program.steps[place].text = step_name(written, place);
    std::string text = writer->format->begin(program);
    for (size_t place = 0; place < program.steps.size(); ++place) {
        const auto& step = program.steps[place];
        // HP41UC files are written from names; the others need one to four keycodes. This is
        // tested before `row` is called, so those writers can rely on a first code.
        const bool keyed = writer->format != &hp41uc_format;
        // Stands when the keycode test fails; `row` replaces it with its own reason.
        const char* reason = "it has no key code";
        if ((keyed && (step.codes.empty() || step.codes.size() > 4)) ||
            !writer->format->row(program, place, text, reason)) {
            error = format_text("%s cannot hold step %zu (%s): %s.", entry->label.c_str(),
                                place + 1, step.text.c_str(), reason);
            return std::nullopt;
        }
    }
    return text + writer->format->end(program);
}
