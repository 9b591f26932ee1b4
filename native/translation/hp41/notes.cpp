/*
 * Collects the remarks that a user needs to run a translated program on the HP-41. The notes that
 * came with the listing go in first, then explain() derives more from the source's flow, its use
 * of registers and the places in the translation. Each remark passes through explainer::add(),
 * which drops repeated text. The register places must be filled in before hp41_notes() is called.
 */
#include "translation/hp41/notes.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/profiles.h"
#include "translation/flags.h"
#include "translation/flow.h"
#include "translation/hp41/catalog.h"
#include "translation/models.h"
#include "translation/names.h"
#include "translation/notes.h"
#include "translation/registers.h"

namespace {

class explainer {
public:
    explainer(const qd_program& source, const hp41_program& translation)
        : program(source),
          made(translation),
          flow(describe_flow(source)),
          usage(inspect_registers(flow)) {}

    // Searches the whole text, so a note that already stands inside another line is dropped too,
    // and an empty one adds nothing. Callers can add the same remark repeatedly.
    void add(const std::string& note) {
        if (notes.find(note) == notes.npos) notes += (notes.empty() ? "" : "\n") + note;
    }

    std::string explain(const written_listing& listing, const hp41_functions& functions) {
        explain_labels();
        explain_entries(listing);
        explain_registers(listing);
        if (uses("PRTX -X-") && functions.prx)
            add("PRTX uses the installed HP-41 PRX function. Number entry may print differently.");
        else if (uses("PRTX -X-"))
            add("The program briefly displays X in place of printing.");
        // Up to three flags add the same sentence, of which add() keeps one.
        for (int flag = 0; flag < 3 && is_hp6797(program.model); flag++)
            if (!topcat_sets_flag(flow, flag, false))
                add("Match the source starting flags before running the listing.");
        return notes;
    }

private:
    template <typename Rule>
    bool any(Rule rule) const {
        return std::any_of(flow.commands.begin(), flow.commands.end(), rule);
    }
    bool uses(std::string_view names) const {
        return any([&](const source_command& c) { return has_word(names, c.name); });
    }
    // A name of four characters such as LBLA has its letter at index 3. LBL.5 has five and is left
    // to the test for LBL. in explain_labels().
    bool labels(std::string_view letters) const {
        return any([&](const source_command& c) {
            return c.kind == command_kind::label && c.name.size() == 4 &&
                   letters.find(c.name[3]) != letters.npos;
        });
    }

    // What other keys started.
    void explain_entries(const written_listing& listing) {
        const bool numbers = qd_program_step_targets(program.model);
        // An entry now at label A is told as XEQ 10. Unless the model branches to step numbers, an
        // entry whose name did not change is passed over, except on an HP-95C with a single slot,
        // where the note on slots is not given.
        for (const auto& [step, now, before] : listing.program.translation.entries) {
            const int label = hp41_label(label_index(now));
            if (numbers)
                add(format_text("What began at step %02d starts with XEQ %02d.", step, label));
            else if (now != before || (program.model == "95c" && !several_slots()))
                add(format_text("Start %s with XEQ %02d.", before.c_str(), label));
        }
    }

    // Compares the two ends of the program, which is enough while the commands stand in the order
    // of their slots. The flow must have a command.
    bool several_slots() const { return flow[0].slot != flow[flow.size() - 1].slot; }

    void explain_labels() {
        if (labels("ABCDE")) add("Local letter labels A–E become numeric labels 10–14.");
        if (labels("abcde")) add("Local letter labels a–e become numeric labels 15–19.");
        if (any([](const source_command& c) { return c.name.starts_with("LBL."); }))
            add("Labels .0–.9 become numeric labels 20–29.");
        if (several_slots())
            add("HP-95C slots A–D start at HP-41 labels 10–13. Use XEQ with USER off. Their "
                "numeric "
                "labels become 20–29, 30–39, 40–49 and 50–59, respectively.");
    }

    void explain_registers(const written_listing& listing) {
        const std::string moved =
            register_notes(program.model, listing.program.translation.register_redirects);
        // The first character is cut off, as add() puts in the line break itself.
        if (!moved.empty()) add(moved.substr(1));
        if (!usage.statistics && !program.keyboard_statistics) return;
        const register_layout* sums = statistics_for(program.model);
        // R14 matches the block that SIGMAREG14 sets in the catalog. A model without a layout of
        // its own gives null here and gets the note on the default block.
        const bool own = sums && made.places[sums->sums[1]] == 14;
        add(own ? "Use R14–R19 for this listing's statistics. Set ΣREG 14 first."
                : "Use the default HP-41 statistics block beginning at R11.");
    }

    // Members are initialized in the order of declaration: flow is built from the source and usage
    // from flow, so flow must stay ahead of usage.
    const qd_program& program;
    const hp41_program& made;
    program_flow flow;
    register_usage usage;
    std::string notes;
};

}  // namespace

std::string hp41_notes(const qd_program& source, const hp41_program& made,
                       const written_listing& listing, const hp41_functions& functions) {
    explainer notes(source, made);
    for (const std::string& note : listing.notes) notes.add(note);
    return notes.explain(listing, functions);
}
