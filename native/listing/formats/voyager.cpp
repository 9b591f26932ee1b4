// NutEm/PC listings and RLM memory files.
#include "base/text.h"
#include "base/words.h"
#include "listing/formats/file_format.h"
#include "listing/names.h"

namespace {
std::string capital_model(const qd_program& program) {  // "15C"
    return upper_case(program.model.substr(0, 3));
}
std::string nothing(const qd_program&) { return ""; }

// GTO 05 of the HP-12C.
bool is_hp12c_jump(const qd_program& program, const qd_program_step& step) {
    // The size is tested before the middle code is read. Both row writers use this to lay out the
    // last code in their own way.
    return program.model == "12c" && step.codes.size() == 3 && step.codes[1] == "33";
}

std::string begin_nutem(const qd_program& program) {
    const std::string title = program.title.empty() ? "" : "* " + program.title + "\r\n";
    return "#! " + capital_model(program) + " under NutEm/PC\r\n" + title;
}

// Both refusals come before the text is touched, so a refused step leaves it as it was.
bool nutem_row(const qd_program& program, size_t place, std::string& text, const char*& reason) {
    const auto& step = program.steps[place];
    if (step.user) {
        reason = "its listing has no way to mark a USER mode step";
        return false;
    }
    const auto name = qd_listing_name(program.model, step.text);
    if (!name) {
        reason = "it has no plain name";
        return false;
    }
    const bool hp10c = program.model == "10c", hp12c = program.model == "12c";
    // A comma parts the codes of a three-key step, except on the 10c and 12c, where a space does.
    std::string codes =
        aligned_codes(step, 2, step.codes.size() == 3 && !hp10c && !hp12c ? "," : " ");
    // The jump has a mixed form of its own: the codes 43, 33 and 5 become "43,33 05".
    if (is_hp12c_jump(program, step))
        codes = step.codes[0] + ",33 " + (step.codes[2].size() < 2 ? "0" : "") + step.codes[2];
    text += format_text("%0*zu-%8s  %s\r\n", hp10c || hp12c ? 2 : 3, place + 1, codes.c_str(),
                        name->c_str());
    return true;
}

std::string begin_rlm(const qd_program& program) {
    return "{\n  \"ID\": \"" + capital_model(program) +
           "\",\n  \"TYPE\": \"MEMORY\",\n  \"LOGIC\": \"RPN\",\n  \"PRG\": {";
}

bool rlm_row(const qd_program& program, size_t place, std::string& text, const char*& reason) {
    const auto& step = program.steps[place];
    if (step.user) {
        reason = "its file has no way to mark a USER mode step";
        return false;
    }
    auto codes = step.codes;
    // This format wants three digits for the target, so 5 becomes "005". The codes are a copy, and
    // the program keeps its own.
    if (is_hp12c_jump(program, step)) codes[2].insert(0, 3 - codes[2].size(), '0');
    // The comma goes before a row and not after it, so that the last one leaves none in front of
    // the brace that end_rlm writes; JSON does not allow it there.
    text += format_text("%s\n    \"%03zu\": \"%s\"", place ? "," : "", place + 1,
                        join(codes, "|").c_str());
    return true;
}
std::string end_rlm(const qd_program&) { return "\n  }\n}\n"; }
}  // namespace

const file_format nutem_format{begin_nutem, nutem_row, nothing};
const file_format rlm_format{begin_rlm, rlm_row, end_rlm};
