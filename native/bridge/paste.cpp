/*
 * Brings text into the calculator and its display out as a number. qdq_paste_begin makes a job,
 * which qdq_paste_tick carries on for as long as it answers goes_on.
 */
#include "bridge/paste.h"

#include "core/app.h"
#include "core/paste.h"

struct qdq_paste {
    std::unique_ptr<Paste> job;
};
// The header only declares qdq_paste, so it has to be deleted here, where its members are known.
void qdq_paste_free(qdq_paste* paste) { delete paste; }

void qdq_finish_input(qdq_app* app) {
    if (app) qd_finish_input(*app);
}

std::string qdq_display_value(const qdq_app* app) {
    return app ? qd_display_value(*app) : std::string();
}

size_t qdq_paste_max_text() { return paste_most_bytes; }
qdq_paste_ref qdq_paste_begin(qdq_app* app, const std::string& text, std::string& message) {
    auto job = app ? qd_paste_begin(*app, text, message) : nullptr;
    // A qdq_paste is made only around a job, so the calls below test the paste and not the job.
    return qdq_paste_ref(job ? new qdq_paste{std::move(job)} : nullptr);
}
qdq_paste_state qdq_paste_tick(qdq_paste* paste, qdq_app* app, double milliseconds) {
    // A null paste or app counts as over, which ends a caller's loop.
    switch (paste && app ? qd_paste_tick(*paste->job, *app, milliseconds) : PasteState::over) {
        case PasteState::over:
            break;
        case PasteState::goes_on:
            return qdq_paste_state::goes_on;
        case PasteState::done:
            return qdq_paste_state::done;
        case PasteState::stopped:
            return qdq_paste_state::stopped;
    }
    return qdq_paste_state::over;
}
void qdq_paste_cancel(qdq_paste* paste, qdq_app*, const std::string& reason) {
    if (paste) qd_paste_cancel(*paste->job, reason);
}
std::string qdq_paste_reason(const qdq_paste* paste) {
    return paste ? paste->job->reason : std::string();
}
