// The low-power board, which plays several models.
#pragma once

#include <string>

struct qdq_app;

bool qdq_lp_present(const qdq_app*);
// For all boards: they do not go to sleep.
bool qdq_lp_keep_awake();
void qdq_lp_set_keep_awake(bool on);
// For all boards: the face takes on the keys of the model that is played.
bool qdq_lp_guise();
void qdq_lp_set_guise(bool on);
// To be called now and then. True when the face was painted anew.
bool qdq_lp_guise_update(qdq_app*);
// The model whose face is missing for that, or empty; and looking for it again.
std::string qdq_lp_guise_missing(const qdq_app*);
void qdq_lp_guise_retry(qdq_app*);
