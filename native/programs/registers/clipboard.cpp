// The report as text for people.
#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "programs/registers/report.h"

namespace {

constexpr const char* line_end = "\r\n";

// Kinds without a heading of their own, such as user registers, go under "Registers"; matrices
// never come here, as their row's value is the heading.
const char* heading_of(row_kind kind) {
    if (kind == row_kind::value) return "Stack";
    return kind == row_kind::flag ? "Flags" : "Registers";
}

std::string value_line(const register_row& row) {
    constexpr size_t column = 12;
    const size_t length = character_count(row.label);
    // Counts characters, not bytes, so a label with Σ still lines up. "X" gets 11 blanks; a label
    // of 12 or more gets none, only the single space before the value.
    const std::string gap(length < column ? column - length : 0, ' ');
    return "  " + row.label + gap + " " + row.value + line_end;
}

// Only those that are set.
std::string flag_line(const std::vector<register_row>& rows) {
    std::string set;
    for (const auto& row : rows)
        if (row.kind == row_kind::flag && row.value == "1") set += " " + row.label;
    return "  Set:" + (set.empty() ? " none" : set) + line_end;
}

}  // namespace

std::string qd_register_clipboard(const qdq_app& app) {
    const auto rows = qd_register_report(app).rows;
    if (rows.empty()) return {};
    const std::string& title = app.skin.kml.title;
    std::string text =
        (title.empty() ? qd_active_model(app) : title) + ": Stack and Registers" + line_end;
    // Notes skip the comparison below, so this start value makes the first ordinary row open a
    // section.
    row_kind section = row_kind::note;
    for (const auto& row : rows) {
        if (row.kind == row_kind::note) {
            text += "  " + row.value + line_end;
            continue;
        }
        const bool element = row.kind == row_kind::element;
        // Each matrix opens a section, even right after another. Elements never do: they stay
        // under their matrix.
        if (row.kind == row_kind::matrix || (row.kind != section && !element)) {
            text += line_end;
            text += row.kind == row_kind::matrix ? row.value : heading_of(row.kind);
            text += line_end;
            if (row.kind == row_kind::flag) text += flag_line(rows);
        }
        section = row.kind;
        // Flags were already summed up under their heading.
        if (row.kind != row_kind::matrix && row.kind != row_kind::flag) text += value_line(row);
    }
    return text;
}
