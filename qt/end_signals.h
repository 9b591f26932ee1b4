// Whoever logs out, shuts the computer down or kills the program loses nothing: it ends as if its
// window were closed.
#pragma once

namespace qdq {

void endOnSignals();  // needs the application object

}  // namespace qdq
