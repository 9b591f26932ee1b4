#include "programs/edited_listing.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/text.h"
#include "base/words.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "listing/rows/row_text.h"
#include "listing/text.h"
#include "listing/writer.h"
#include "programs/draft_text.h"

namespace {
using Rows = std::set<std::string_view>;
using Steps = std::vector<qd_program_step>;

size_t digits_of(std::string_view row) { return row.find_first_not_of("0123456789"); }

// Without its comment; empty where there is nothing else, or a rule.
std::string_view row_of(std::string_view line) {
    if (qd_listing_hash_comment(line) || stands_between_rows(line)) return {};
    return trim(line.substr(0, inline_comment(line)));
}

Rows rows_of(std::string_view text) {
    Rows rows;
    for (ListingLines lines(text); lines.next();)
        if (const auto row = row_of(lines.line()); !row.empty()) rows.insert(row);
    return rows;
}

std::string codes_of(const Steps& steps) {
    std::string codes;
    for (const auto& step : steps) codes += codes_of(step) + ", ";
    return codes;
}

// Writes the rows anew, with the steps numbered from 1 on. Those that are still ours are the steps
// that they were. Those that were typed are read alone, to tell the number of a step from one that
// is keyed in.
class Rewriting {
public:
    Rewriting(const qdq_app& app, const Rows& ours, char slot)
        : app_(app), model_(qd_firmware_listing_model(app)), ours_(ours), slot_(slot) {}

    // Nothing, with the reason, when a number can be meant in two ways.
    std::optional<std::string> rewrite(std::string_view text, std::string& message) {
        std::string result;
        lines_ = std::ranges::count(text, '\n') + 1;
        for (ListingLines lines(text); lines.next(true);) {
            const auto row = row_of(lines.line());
            if (!row.empty()) {
                const auto number = take_step_number(model_, row);
                if (number.slot) slot_ = number.slot;
                look_below(lines.rest());
                const auto read =
                    ours_.contains(row) ? Row{std::string(number.rest)} : typed(row, number);
                if (!read) {
                    message = format_text(
                        "Line %d: is %d the number of the step, or keyed in? Write 0%d for the "
                        "number, or each step in a line of its own.",
                        lines.number(), number.number, number.number);
                    return std::nullopt;
                }
                int& count = counts_[slot_];
                above_ = read->numbered ? number.number : -1;
                if (above_ >= 0) width_ = digits_of(row);
                if (above_ >= 0 && above_ != count + 1 && misnumbered.empty())
                    misnumbered = format_text("Line %d: expected step %d, found %d.",
                                              lines.number(), count + 1, above_);
                if (slot_) result += std::string{slot_, '-'};
                result += format_text("%03d ", count + 1) + read->step;
                count += read->steps;
            }
            result += std::string(lines.line().substr(row.size())) + "\n";
        }
        return result;
    }
    std::string misnumbered;  // the first row that had another number than its step has now

private:
    struct Row {
        std::string step;  // without its number
        bool numbered = true;
        int steps = 1;
    };
    std::optional<Row> typed(std::string_view row, const step_number& number) {
        const auto name = changed_name(row);
        // On an HP-55 or HP-65 it can be that of a shifted key, whose shift is the step before.
        const Steps meant = read(name);
        if (!name.empty() && (meant.size() < 2 || !has_word("f f-1 g", meant[0].text)))
            return row_with(name, meant, true);
        const bool may_be = number.number >= 0 && !number.rest.empty();
        const Steps whole = read(row), behind = may_be ? read(number.rest) : Steps();
        // What is no step is left to the reader, which says why; but not below a second number.
        const auto numbered =
            behind.empty() ? may_be && whole.empty() : is_numbered(row, number, whole, behind);
        if (!numbered) return std::nullopt;
        return *numbered ? row_with(number.rest, behind, true) : row_with(row, whole, false);
    }
    Row row_with(std::string_view text, const Steps& steps, bool numbered) const {
        Row row{std::string(text), numbered, std::max(1, static_cast<int>(steps.size()))};
        // With its keycodes, as the others, no name can be taken for something else.
        if (steps.size() == 1 && !is_hp41_)
            if (const auto ours = qd_listing_step(model_, steps[0], 1, 1))
                row.step = take_step_number(model_, *ours).rest;
        return row;
    }

    // Who changes the name in a row of ours, but not the keycodes before it, means the name.
    std::string_view changed_name(std::string_view row) const {
        const size_t name = std::min(row.find_first_not_of(' ', gap_after(row, 0)), row.size());
        const auto same = ours_.lower_bound(row.substr(0, name));
        const bool ours = same != ours_.end() && same->starts_with(row.substr(0, name));
        return ours && !is_hp41_ ? row.substr(name) : std::string_view();
    }

    void look_below(std::string_view text) {
        std::string_view row;
        for (ListingLines lines(text); row.empty() && lines.next();) row = row_of(lines.line());
        const auto number = take_step_number(model_, row);
        below_ = number.rest.empty() ? -1 : number.number;
        new_below_ = !ours_.contains(row);
    }

    // None: it is no step, or may be none.
    Steps read(std::string_view row) {
        qd_editor_draft one;
        std::string message;
        one.slot = slot_;
        const std::string number = slot_ ? std::string{slot_, '-'} + "01 " : "01 ";
        const std::string listing = qd_listing_field("model", model_) + number + std::string(row);
        const auto& store = store_of(qd_progmem_catalog_for(app_));
        if (row.empty() || counts_[slot_] > store.most_rows ||
            !store.take_listing(app_, listing, one, message, nullptr) || !message.empty())
            return {};
        std::erase_if(one.rows, [](const auto& step) { return step.line == 0; });  // its END
        return one.rows;
    }

    // Whether the row begins with the number of its step. Nothing: "8 4" is two steps, or step 8.
    std::optional<bool> is_numbered(std::string_view row, const step_number& number, Steps whole,
                                    const Steps& behind) {
        if (number.marked || row[0] == '0' || codes_of(whole) == codes_of(behind)) return true;
        const bool wide = digits_of(row) >= width_, goes_on = number.number == above_ + 1;
        const bool before_next = below_ == number.number + 1;
        // Rows of another program count on, too.
        if (wide && (goes_on ? below_ < 0 || before_next : before_next && new_below_)) return true;
        const bool here = goes_on || number.number == counts_[slot_] + 1;
        // Nobody writes 12 so, though an HP-41 reads it.
        if (is_hp41_ && is_digit(number.rest[0])) whole.clear();
        // Keycodes such as "13 7", GTO 7, where no step can have that number; "2 E3" is a number.
        const bool exponent = is_hp41_ && begins(number.rest, "E");
        const bool in_reach =
            exponent ? wide && here : is_hp41_ || here || before_next || number.number <= lines_;
        if (!whole.empty())
            return whole.size() == 1 && !in_reach ? std::optional(false) : std::nullopt;
        const auto fields = words(number.rest, " ,");
        const auto& codes = behind[0].codes;
        const bool coded = fields[0] == codes[0] && fields.size() > codes.size();
        return (wide && here) || coded ? std::optional(true) : std::nullopt;
    }

    const qdq_app& app_;
    const std::string model_;
    const bool is_hp41_ = model_.starts_with("41");
    const Rows& ours_;
    char slot_;
    int64_t lines_ = 0;           // of the text
    size_t width_ = 1;            // of the last number
    std::map<char, int> counts_;  // of the steps, by their slots
    int above_ = 0, below_ = 0;   // the numbers of the rows before and behind; -1: none
    bool new_below_ = false;      // the row behind is none of ours
};

// Whether steps go to others by their numbers; step 0 is always the first.
bool branches_to_numbers(const qdq_app& app, const Steps& steps) {
    Steps moved = steps;
    std::string ignored;
    return !qd_progmem_shift_branches(qd_active_model(app), moved, 1, 1, ignored) ||
           codes_of(moved) != codes_of(steps);
}
}  // namespace

bool take_edited(const qdq_app& app, std::string_view text, std::string_view shown,
                 qd_editor_draft& next, std::string& message, std::string& errors) {
    const Rows ours = rows_of(shown);
    const auto header = shown.substr(0, shown.find('\n'));
    const bool of_another = qd_listing_has_model_header(text) && text.find(header) == text.npos;
    const auto is_ours = [&](auto row) { return ours.contains(row); };
    if (of_another || std::ranges::none_of(rows_of(text), is_ours))
        return take_listing(app, text, next, message, errors);
    Rewriting rows(app, ours, next.slot);
    const auto rewritten = rows.rewrite(text, message);
    if (!rewritten || !take_listing(app, *rewritten, next, message, errors)) return false;
    if (rows.misnumbered.empty() || !branches_to_numbers(app, next.rows)) return true;
    message = rows.misnumbered + " Steps branch to others by these numbers.";
    return false;
}
