// Functions of the room whose own files are still to come. They refuse; the linker prefers the real
// ones as soon as they are there.
#include "translation/hp65/convert.h"

[[gnu::weak]] hp65_options hp65_options_of(const qd_program&) { return {}; }

[[gnu::weak]] std::optional<qd_program> hp65_to_hp6797(const qd_program&, std::string_view,
                                                       const hp65_options&,
                                                       translation_report& report,
                                                       std::vector<hp65_step_note>*) {
    report.code = 2;
    report.message = "HP-65 programs cannot be translated yet.";
    return {};
}
