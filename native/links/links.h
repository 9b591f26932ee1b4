// The open calculator's links to other machines: its HP-IL loop, and what its printers send.
#pragma once

#include <memory>
#include <string>

#include "engine/chip.h"
#include "links/hpil_interface.h"
#include "links/transport.h"

struct qdq_app;

// Rooms whose chips have an HP-IL interface say where it is.
void links_know_interface(chip_type, hpil_interface& (*of)(chip&));
hpil_interface* qd_hpil_interface(const qdq_app&);  // none: the calculator has no loop

enum class link_kind { hpil_tcp, pil_box, infrared_udp, printer_udp, printer_serial };

bool qd_link_ready(const qdq_app&, link_kind);  // the calculator has what it connects
// Takes the place of the link that was open there. The address is a number or a device, the port
// may be a speed; `incoming` is for TCP. Returns why it failed, in words for the user, or nothing.
std::string qd_link_connect(qdq_app&, link_kind, const std::string& address, unsigned port,
                            unsigned incoming);
// The same with a loop that is open already.
void qd_link_join(qdq_app&, link_kind, std::unique_ptr<LoopTransport>);
void qd_link_disconnect(qdq_app&, link_kind);
std::string qd_link_status(const qdq_app&, link_kind);

// An HP-41's interface asks its loop ten times a second whether a device wants something.
bool qd_auto_idy_available(const qdq_app&);
bool qd_auto_idy(const qdq_app&);
void qd_set_auto_idy(qdq_app&, bool on);

void links_plug_in();
