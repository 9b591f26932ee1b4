/*
 * Hands requests about links, and the HP-41's automatic asking of its loop, to the code that runs
 * them. Without a calculator the answers are false or a short text.
 */
#include "bridge/links.h"

#include "links/links.h"

namespace {
// Keeps the number, so link_kind must list the links in the order of qdq_link: printer_udp is 3 in
// both.
link_kind kind_of(qdq_link link) { return static_cast<link_kind>(link); }
}  // namespace

bool qdq_link_ready(const qdq_app* app, qdq_link link) {
    return app && qd_link_ready(*app, kind_of(link));
}
std::string qdq_link_connect(qdq_app* app, qdq_link link, const std::string& address, unsigned port,
                             unsigned incoming_port) {
    // An empty text means success, so a null app needs words.
    return app ? qd_link_connect(*app, kind_of(link), address, port, incoming_port)
               : "No calculator is open.";
}
void qdq_link_disconnect(qdq_app* app, qdq_link link) {
    if (app) qd_link_disconnect(*app, kind_of(link));
}
std::string qdq_link_status(const qdq_app* app, qdq_link link) {
    return app ? qd_link_status(*app, kind_of(link)) : "No calculator";
}

bool qdq_hpil_auto_idy_available(const qdq_app* app) { return app && qd_auto_idy_available(*app); }
bool qdq_hpil_auto_idy_get(const qdq_app* app) { return app && qd_auto_idy(*app); }
void qdq_hpil_auto_idy_set(qdq_app* app, bool on) {
    if (app) qd_set_auto_idy(*app, on);
}
