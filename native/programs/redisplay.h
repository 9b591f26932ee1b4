#pragma once

struct qdq_app;

// After registers were changed from outside, an HP-41 or Voyager that waits for a key shows them as
// they are now.
void qd_register_redisplay(qdq_app&);
