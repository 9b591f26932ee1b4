/*
 * Turns the core's register report into rows for a window, and takes typed text back into the
 * calculator. A row is named by its kind and label, which is what qdq_reg_set expects in return.
 */
#include "bridge/registers.h"

#include "core/calculator.h"
#include "programs/registers/edit.h"
#include "programs/registers/flags.h"
#include "programs/registers/report.h"
#include "programs/registers/status_16c.h"

namespace {
// An HP-75 is treated like no calculator for rows, learning, setting and the clipboard. The flag
// texts below ask only for a calculator.
bool has_registers(const qdq_app* app) { return app && !qd_is_hp75(*app); }
}  // namespace

std::vector<qdq_reg_row> qdq_reg_rows(const qdq_app* app) {
    std::vector<qdq_reg_row> rows;
    if (!has_registers(app)) return rows;
    auto report = qd_register_report(*app);
    rows.reserve(report.rows.size());
    for (auto& row : report.rows)
        rows.push_back({static_cast<char>(row.kind), std::move(row.label), std::move(row.value),
                        row.columns, qd_register_writable(*app, row)});
    return rows;
}

bool qdq_reg_learn(const qdq_app* app) { return has_registers(app) && ask_integer_modes(*app); }

// The kind makes a round trip: a row's 'R' was cast from row_kind and is cast back here, so pass
// only kinds that qdq_reg_rows gave.
bool qdq_reg_set(qdq_app* app, char kind, const std::string& label, const std::string& text,
                 std::string& error) {
    if (has_registers(app))
        return qd_register_set(*app, static_cast<row_kind>(kind), label, text, error);
    error = "Open a calculator first.";
    return false;
}

std::string qdq_reg_clipboard(const qdq_app* app) {
    return has_registers(app) ? qd_register_clipboard(*app) : "";
}

std::string qdq_flag_tip(const qdq_app* app, const std::string& flag) {
    return app ? qd_flag_describe(*app, flag) : "";
}
std::string qdq_flag_question(const qdq_app* app, const std::string& flag, bool set) {
    return app ? qd_flag_question(*app, flag, set) : "";
}
