// Links to other machines and to printers. Included by qdq.h.
#pragma once

#include <string>

struct qdq_app;

enum class qdq_link { hpil_tcp, pil_box, infrared_udp, printer_udp, printer_serial };

bool qdq_link_ready(const qdq_app*, qdq_link);  // the calculator has what it connects
// The address is a number or a device; the port may be a speed. Returns why it failed, in words for
// the user, or nothing.
std::string qdq_link_connect(qdq_app*, qdq_link, const std::string& address, unsigned port,
                             unsigned incoming_port);
void qdq_link_disconnect(qdq_app*, qdq_link);
std::string qdq_link_status(const qdq_app*, qdq_link);

// An HP-41's interface asks its loop again and again whether a device wants something.
bool qdq_hpil_auto_idy_available(const qdq_app*);
bool qdq_hpil_auto_idy_get(const qdq_app*);
void qdq_hpil_auto_idy_set(qdq_app*, bool on);
