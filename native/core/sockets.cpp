/*
 * Keeps one shared table of hooks, made at first use.
 */
#include "core/sockets.h"

Sockets& sockets() {
    static Sockets all;
    return all;
}
