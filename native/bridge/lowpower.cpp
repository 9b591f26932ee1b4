/*
 * Passes settings and state of the low-power board through to the engine. Keeping awake and the
 * guise are switched for all boards and need no calculator; the other calls accept a null app.
 */
#include "bridge/lowpower.h"

#include "core/app.h"
#include "engine/lowpower/lowpower.h"

bool qdq_lp_present(const qdq_app* app) { return app && qd_lp_present(*app->machine.sim); }
bool qdq_lp_keep_awake() { return qd_lp_keep_awake(); }
void qdq_lp_set_keep_awake(bool on) { qd_lp_set_keep_awake(on); }
bool qdq_lp_guise() { return qd_lp_guise(); }
void qdq_lp_set_guise(bool on) { qd_lp_set_guise(on); }
bool qdq_lp_guise_update(qdq_app* app) { return app && qd_lp_guise_update(*app); }
std::string qdq_lp_guise_missing(const qdq_app* app) {
    return app ? app->view.guise.missing : std::string();
}
void qdq_lp_guise_retry(qdq_app* app) {
    if (app) qd_lp_guise_retry(*app);
}
