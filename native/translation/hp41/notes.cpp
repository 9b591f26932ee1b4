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
#include "translation/registers.h"

namespace {

class explainer {
public:
    explainer(const qd_program& source, const hp41_program& translation)
        : program(source),
          made(translation),
          flow(describe_flow(source)),
          usage(inspect_registers(flow)) {}

    void add(const std::string& note) {
        if (notes.find(note) == notes.npos) notes += (notes.empty() ? "" : "\n") + note;
    }

    // What GTO and a step's number started.
    void explain_entries(const written_listing& listing) {
        for (const moved_entry& entry : listing.program.translation.entries)
            add(format_text("What began at step %02d starts with XEQ %02d.", entry.step,
                            hp41_label(label_index(entry.new_label))));
    }

    std::string explain(const hp41_functions& functions) {
        explain_labels();
        explain_registers();
        if (uses("PRTX -X-") && functions.prx)
            add("PRTX uses the installed HP-41 PRX function. Number entry may print differently.");
        else if (uses("PRTX -X-"))
            add("The program briefly displays X in place of printing.");
        if (uses("FACT") && (program.model == "11c" || program.model.starts_with("15c")))
            add("the factorial of a fraction: the 11C and 15C compute it, the HP-41's takes whole "
                "numbers only");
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
    bool labels(std::string_view letters) const {
        return any([&](const source_command& c) {
            return c.kind == command_kind::label && c.name.size() == 4 &&
                   letters.find(c.name[3]) != letters.npos;
        });
    }

    void explain_labels() {
        if (labels("ABCDE")) add("Local letter labels A–E become numeric labels 10–14.");
        if (labels("abcde")) add("Local letter labels a–e become numeric labels 15–19.");
        if (any([](const source_command& c) { return c.name.starts_with("LBL."); }))
            add("Labels .0–.9 become numeric labels 20–29.");
        const bool jumps = any(
            [](const source_command& c) { return c.kind == command_kind::jump && !c.implied(); });
        if (jumps && qd_program_step_targets(program.model))
            add("branches by step number given local labels");
        if (program.model == "95c" && flow[0].slot != flow[flow.size() - 1].slot)
            add("HP-95C slots A–D start at HP-41 labels 10–13. Use XEQ with USER off. Their "
                "numeric "
                "labels become 20–29, 30–39, 40–49 and 50–59, respectively.");
    }

    void explain_registers() {
        const auto moved = [&](int from, int to, int number) {
            const register_set all = (register_set{1} << (to - from)) - 1;
            return usage.used() >> from & all && made.places[from] == number;
        };
        for (int i = 0; i < register_index::dotted; i++)
            if (usage.access[i] && made.places[i] >= 0 && made.places[i] != i)
                add(format_text("Use R%02d for the original R%d.", made.places[i], i));
        if (moved(register_index::dotted, register_index::letters, 20))
            add(program.model.starts_with("16c") ? "Registers A–F and .0–.3 become R20–R29."
                                                 : "Dotted registers .0–.9 become R20–R29.");
        if (moved(register_index::letters, register_index::i, 30))
            add("HP-67/97 storage registers A–E become R30–R34.");
        if (moved(register_index::i, register_index::secondary, 35))
            add("Use R35 for the source I register.");
        if (!usage.statistics) return;
        const register_layout* sums = statistics_for(program.model);
        const bool own = sums && made.places[sums->sums[1]] == 14;
        add(own ? "Use R14–R19 for this listing's statistics."
                : "Use the default HP-41 statistics block beginning at R11.");
    }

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
    if (qd_program_step_targets(source.model)) notes.explain_entries(listing);
    return notes.explain(functions);
}
