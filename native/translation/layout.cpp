#include "translation/layout.h"

#include <algorithm>
#include <set>

#include "base/text.h"
#include "listing/profiles.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

using item_kind = sequence_item::kind;

// The order in which new labels are taken: those that no key calls come first.
constexpr int LABEL_ORDER[] = {5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15, 16, 17, 18, 19,
                               20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 0,  1,  2,  3,  4};

class layout {
public:
    layout(const command_sequence& written, std::string_view target_model,
           const std::map<int, std::string>& entries)
        : program(written), catalog(written.catalog()), model(target_model), preferred(entries) {
        for (const auto& [place, label] : entries) wanted.insert(place);
    }

    std::optional<laid_out> run(translation_report& report) {
        const bool numbers = qd_program_step_targets(model);
        if (!numbers && !name_labels(report)) return {};
        measure(numbers);
        // Step 0 is what runs behind the last step: a stop, and then the top.
        if (numbers)
            for (const auto& [place, position] : made.positions)
                made.places[place] = std::to_string(position > size ? 0 : position);
        for (const sequence_item& item : program.items())
            if (!write(item, numbers, report)) return {};
        return std::move(made);
    }

private:
    // Places that lie together share a label, and one that stands before a label of its own.
    bool name_labels(translation_report& report) {
        std::set<std::string> used;
        std::map<std::string, int> definitions;
        std::map<int, std::set<std::string_view>> branches;  // that lead to a place
        for (const sequence_item& item : program.items()) {
            if (item.what == item_kind::jump || item.what == item_kind::call) {
                wanted.insert(item.place);
                branches[item.place].insert(item.branch);
            } else if (item.what == item_kind::command && item.command->name.starts_with("LBL")) {
                definitions[item.command->name.substr(3)]++;
            }
        }
        for (const auto& [label, count] : definitions) used.insert(label);

        const auto& items = program.items();
        for (size_t i = 0; i < items.size();) {
            if (items[i].what != item_kind::place) {
                i++;
                continue;
            }
            std::vector<int> here;
            std::set<std::string_view> by = {"GTO"};
            bool reached = false;
            const size_t first = i;
            for (; i < items.size() && items[i].what == item_kind::place; i++) {
                here.push_back(items[i].place);
                reached |= wanted.contains(items[i].place);
                by.merge(branches[items[i].place]);
            }
            if (!reached) continue;
            std::string label;
            if (i < items.size() && items[i].what == item_kind::command &&
                items[i].command->name.starts_with("LBL"))
                label = items[i].command->name.substr(3);
            if (label.empty() || definitions[label] != 1 || !has_branches(by, label)) {
                for (const int place : here)
                    if (const auto like = preferred.find(place); like != preferred.end())
                        label = like->second;
                if (label.empty() || used.contains(label) || !catalog.has("LBL" + label) ||
                    !has_branches(by, label))
                    label = free_label(used, by);
                used.insert(label);
                if (label.empty()) {
                    report.reason = refusal::no_free_label;
                    report.message = "There are more branches than this calculator has labels.";
                    return false;
                }
                defined[first] = catalog.find("LBL" + label);
            }
            for (const int place : here) made.places[place] = label;
        }
        return true;
    }

    bool has_branches(const std::set<std::string_view>& by, const std::string& label) const {
        return std::all_of(by.begin(), by.end(), [&](std::string_view branch) {
            return catalog.has(std::string(branch) + label);
        });
    }

    std::string free_label(std::set<std::string>& used,
                           const std::set<std::string_view>& by) const {
        for (const int index : LABEL_ORDER) {
            const std::string label = label_name(index);
            if (used.contains(label) || !catalog.has("LBL" + label) || !has_branches(by, label))
                continue;
            return label;
        }
        return {};
    }

    void measure(bool numbers) {
        int position = 1;
        for (size_t i = 0; i < program.items().size(); i++) {
            const sequence_item& item = program.items()[i];
            if (item.what == item_kind::place) made.positions[item.place] = position;
            if (const auto label = defined.find(i); label != defined.end())
                position += label->second->width();
            if (item.what == item_kind::command) position += item.command->width();
            if (item.what == item_kind::jump || item.what == item_kind::call) {
                const std::string name = numbers ? "GTO@1" : "GTO" + made.places[item.place];
                const catalog_command* jump = catalog.find(name);
                position += jump ? jump->width() : 1;
            }
        }
        size = position - 1;
    }

    bool write(const sequence_item& item, bool numbers, translation_report& report) {
        const catalog_command* command = item.command;
        if (item.what == item_kind::place) {
            const size_t index = &item - program.items().data();
            const auto label = defined.find(index);
            if (label == defined.end()) return true;
            command = label->second;
        } else if (item.what != item_kind::command) {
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
    std::map<int, std::string> preferred;              // labels for places
    std::set<int> wanted;                              // places that need one
    std::map<size_t, const catalog_command*> defined;  // by the index of the first place there
    laid_out made;
    int size = 0;  // steps in all
};

}  // namespace

std::optional<laid_out> lay_out(const command_sequence& program, std::string_view model,
                                translation_report& report,
                                const std::map<int, std::string>& entries) {
    return layout(program, model, entries).run(report);
}
