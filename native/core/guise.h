// The faceplate of a low-power board while it plays another model: it takes on that model's keys.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "face/guise.h"

struct qdq_app;

struct Guise {
    int model = 0;     // the number of the model that it shows plus one; 0: its own keys
    int labelled = 0;  // the same for the host keys written on the keys
    qd_face_guise look;
    std::shared_ptr<const qd_face> landscape;  // in place of look.face, if there is one
    std::string missing;                       // the model whose face there is not

    // For a face of this orientation; nothing while the face shows its own keys.
    std::optional<qd_face_guise> on(char orientation) const;
};

// Follows the model that is played. True when the face was painted anew.
bool qd_lp_guise_update(qdq_app&);
// Looks again for a face that was missing, at the next update.
void qd_lp_guise_retry(qdq_app&);

// For all calculators: whether they take on other models' keys at all.
void qd_lp_set_guise(bool on);
bool qd_lp_guise();
