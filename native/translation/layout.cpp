/*
 * Turns a sequence with places and branches into the final steps for one calculator. Depending on
 * the model, branches name either a label or a step number. Labels are chosen first, since they
 * take up steps themselves; then the positions are measured, the size is checked, and the steps
 * are written. Any failure leaves its reason in the report and gives no result.
 */
#include "translation/layout.h"

#include "base/text.h"
#include "listing/profiles.h"
#include "translation/labels.h"
#include "translation/models.h"

namespace {

using item_kind = sequence_item::kind;

class layout {
public:
    layout(const command_sequence& written, std::string_view target_model)
        : program(written), catalog(written.catalog()), model(target_model) {}

    std::optional<laid_out> run(const std::map<int, std::string>& entries,
                                translation_report& report) {
        const bool numbers = qd_program_step_targets(model);
        if (!numbers) {
            place_labels labels = label_places(program, model, entries);
            if (!labels.enough) {
                report.reason = refusal::no_free_label;
                report.message = "There are more branches than this calculator has labels.";
                return {};
            }
            made.places = std::move(labels.places);
            // Both measuring and writing need these, so that the counted steps match the written
            // ones.
            defined = std::move(labels.defined);
            made.new_labels = !defined.empty();
        }
        measure(numbers);
        const int capacity = program_capacity(model);
        if (size > capacity && !model.starts_with("15c")) {  // whose steps differ in size
            report.reason = refusal::too_long;
            report.message = format_text(
                "The translated listing needs %d steps. The target holds %d.", size, capacity);
            return {};
        }
        // Step 0 is what runs behind the last step: a stop, and then the top.
        if (numbers)
            for (const auto& [place, position] : made.positions)
                made.places[place] = std::to_string(position > size ? 0 : position);
        for (const sequence_item& item : program.items())
            if (!write(item, numbers, report)) return {};
        // The result is moved out, so a layout can run only once.
        return std::move(made);
    }

private:
    void measure(bool numbers) {
        int position = 1;
        for (size_t i = 0; i < program.items().size(); i++) {
            const sequence_item& item = program.items()[i];
            // Taken before a new label's width is added, so the first place of a spot points at
            // the label itself.
            if (item.what == item_kind::place) made.positions[item.place] = position;
            if (const auto label = defined.find(i); label != defined.end())
                position += label->second->width();
            if (item.what == item_kind::command) position += item.command->width();
            if (item.what == item_kind::jump || item.what == item_kind::call) {
                // The real numbers are not known yet, so step 1 stands for all of them; a jump's
                // width must not depend on its target. Calls are counted like jumps. A name that
                // is not found counts as one step here, and write looks up the branch itself.
                const std::string name = numbers ? "GTO@1" : "GTO" + made.places[item.place];
                const catalog_command* jump = catalog.find(name);
                position += jump ? jump->width() : 1;
            }
        }
        // Positions start at 1 and this one is already behind the last step.
        size = position - 1;
    }

    bool write(const sequence_item& item, bool numbers, translation_report& report) {
        const catalog_command* command = item.command;
        if (item.what == item_kind::place) {
            // The index comes from the address, so the item must be the element in the sequence
            // and not a copy. A place without a new label writes nothing, which is the case for
            // each place when branches use numbers.
            const size_t index = &item - program.items().data();
            const auto label = defined.find(index);
            if (label == defined.end()) return true;
            command = label->second;
        } else if (item.what != item_kind::command) {
            // A jump to step 57 is looked up as GTO@57, one to a label as GTO and the label.
            const std::string name =
                std::string(item.branch) + (numbers ? "@" : "") + made.places[item.place];
            command = catalog.find(name);
            if (!command) {
                report.reason = refusal::missing_command;
                report.message =
                    format_text("Target calculator does not provide %s.", name.c_str());
                return false;
            }
        }
        // Each step is a copy, because the catalog's own must not take on this item's line or
        // bank.
        for (qd_program_step step : command->steps) {
            step.line = item.line;
            if (model == "95c" && !step.bank) step.bank = 'A';
            made.steps.push_back(std::move(step));
        }
        return true;
    }

    const command_sequence& program;
    const command_catalog& catalog;
    std::string_view model;
    std::map<size_t, const catalog_command*> defined;  // by the index of the first place there
    laid_out made;
    int size = 0;  // steps in all
};

}  // namespace

std::optional<laid_out> lay_out(const command_sequence& program, std::string_view model,
                                translation_report& report,
                                const std::map<int, std::string>& entries) {
    return layout(program, model).run(entries, report);
}
