// Whoever logs out, shuts the computer down or kills the program loses nothing: it ends as if its
// window were closed.
#pragma once

#include <functional>

namespace qdq {

// `first` is called before the windows are closed. Needs the application object.
void endOnSignals(std::function<void()> first);

}  // namespace qdq
