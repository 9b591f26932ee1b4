/*
 * Passes the bridge's sound calls straight on to the core's audio.
 */
#include "bridge/sound.h"

#include "core/audio.h"

bool qdq_audio_start() { return qd_audio_start(); }
void qdq_audio_stop() { qd_audio_stop(); }
void qdq_audio_pump() { qd_audio_pump(); }
