/*
 * Hands out a single Settings object, built at the first call.
 */
#include "core/settings.h"

Settings& settings() {
    static Settings one;
    return one;
}
