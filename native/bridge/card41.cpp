/*
 * Passes HP-41 card files between the window and the core, with a null check on the calculator
 * before each call.
 */
#include "bridge/card41.h"

#include "cards/hp41_dump.h"
#include "cards/hp41_reader.h"
#include "core/app.h"
#include "programs/hp41/files.h"
#include "programs/hp41/memory.h"

bool qdq_card41_read(qdq_app* app, const std::string& path, std::string& message) {
    // Set beforehand, so that a null app also leaves a reason behind.
    message = "This is not an HP-41.";
    return app && qd_card41_read(*app, path, message);
}
int qdq_card41_programs(const qdq_app* app) {
    return app ? static_cast<int>(qd_hp41_programs(*app).size()) : 0;
}
bool qdq_card41_write(qdq_app* app, const std::string& path) {
    if (!app) return false;
    qd_release(*app);
    // Index 0 picks the first program, whatever number qdq_card41_programs counts.
    return qd_hp41_export_program(*app, path, 0);
}

bool qdq_card41_wants_track(const qdq_app* app) { return app && qd_hp41_wants_blank_track(*app); }
// With a null app the message stays untouched.
bool qdq_card41_write_track(qdq_app* app, const std::string& path, std::string& message) {
    return app && qd_hp41_data_track(*app, path, true, message);
}
