#include "translation/computed.h"

#include <algorithm>
#include <set>

#include "base/text.h"
#include "translation/catalog.h"
#include "translation/counting.h"
#include "translation/hp41/catalog.h"
#include "translation/names.h"

namespace {

constexpr int first_letter = 10;  // all models agree on the labels 0 to 9

// The number that selects a label; -1: none does.
int number_of(std::string_view model, std::string_view label) {
    // Drops the three letters of "LBL" to leave the label itself.
    const int index = label_index(label.substr(3));
    if (index < 0) return -1;
    const int number = hp41_label(index);
    if (!model.starts_with("15c") || number < first_letter) return number;
    // Swaps the two groups above 9: 10 becomes 20, and 20 becomes 10.
    return number < 20 ? number + 10 : number - 10;  // .0 to .9 come before A to E
}

}  // namespace

std::vector<int> selectable_labels(const program_flow& flow, const source_command& branch) {
    std::vector<int> found;
    if (branch.destination != selected_by_i) return found;
    for (int i = 0; i < flow.size(); i++) {
        if (flow[i].kind != command_kind::label) continue;
        const int number = number_of(flow.model, flow[i].name);
        // Both bounds are included. A label without a number cannot be ruled out, so it is listed
        // too.
        if (number < 0 || (number >= branch.lowest && number <= branch.highest)) found.push_back(i);
    }
    return found;
}

// False means refused, with the report filled in. Branches before the refused one may already have
// been changed in the flow by then.
bool settle_computed_branches(program_flow& flow, std::string_view target_model,
                              translation_report& report) {
    const auto computed = [](const source_command& c) { return c.destination == selected_by_i; };
    if (std::none_of(flow.commands.begin(), flow.commands.end(), computed)) return true;
    const auto refuse = [&](const source_command& command, const char* reason) {
        report.code = 2;
        report.reason = refusal::paths;
        report.step = command.step;
        // The step is counted from 0 in the report and from 1 in the text.
        report.message =
            format_text("%s at step %d %s.", command.text.c_str(), command.step + 1, reason);
        return false;
    };
    const command_catalog& catalog = catalog_of(target_model);
    const std::vector<counter_value> values = counter_values(flow);
    for (int i = 0; i < flow.size(); i++) {
        source_command& command = flow.commands[i];
        if (!computed(command)) continue;
        const bool known = values[i].known();
        if (known && values[i].low < 0)
            return refuse(command, "goes back by a number of steps, which differs here");
        // Narrows the range before the labels are collected, since selectable_labels reads it from
        // the command. An unknown value leaves the range as it was.
        if (known) {
            command.lowest = values[i].low;
            command.highest = values[i].high;
        }
        const std::vector<int> labels = selectable_labels(flow, command);
        if (known && command.lowest == command.highest && labels.size() == 1) {
            command.destination = labels[0];
            continue;
        }
        std::set<std::string> names;
        for (const int label : labels) {
            const std::string& name = flow[label].name;
            // Each place finds the next one, and only one of them is written.
            if (!names.insert(name).second)
                return refuse(command, "selects a label that stands at several steps");
            if (catalog.has(name) && number_of(flow.model, name) == number_of(target_model, name))
                continue;
            if (known)
                return refuse(command, "selects a label by a number that is another label's here");
            flow.only_digits_selected = true;
            command.highest = first_letter - 1;
        }
    }
    return true;
}
