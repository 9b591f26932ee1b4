/*
 * Puts a null check before the core's functions for saving, restoring and resetting a calculator:
 * without one, the questions and actions answer false and the plain reset does nothing. The
 * notice, the test for another ROM and the model of a file need no calculator and go straight
 * through.
 */
#include "bridge/states.h"

#include "core/rebuild.h"
#include "core/settings.h"
#include "core/state_file.h"

bool qdq_save_ready(const qdq_app* app) { return app && qd_save_ready(*app); }
bool qdq_unused(const qdq_app* app) { return app && qd_unused(*app); }
bool qdq_state_save(qdq_app* app, const std::string& path, bool own) {
    return app && qd_state_save(*app, path, own);
}
bool qdq_state_restore(qdq_app* app, const std::string& path) {
    return app && qd_state_restore(*app, path);
}
const std::string& qdq_state_notice() { return qd_state_notice(); }
bool qdq_state_of_another_rom() { return qd_state_of_another_rom(); }
std::optional<std::string> qdq_state_model(const std::string& path) { return qd_state_model(path); }

void qdq_reset(qdq_app* app) {
    if (app) qd_reset(*app);
}
// With no calculator the error stays as the caller passed it.
bool qdq_factory_reset(qdq_app* app, const std::string& path, std::string& error) {
    return app && qd_factory_reset(*app, path, error);
}
bool qdq_hp41_new(qdq_app* app, bool remove_modules, std::string& error) {
    return app && qd_hp41_new(*app, remove_modules, error);
}

void qdq_set_user_modules(const std::string& folder) { settings().user_modules = folder; }
