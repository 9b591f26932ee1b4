// HP-IL over TCP, and printers over UDP. Addresses are numbers: 127.0.0.1.
#pragma once

#include <memory>
#include <string>

#include "links/transport.h"

// Frames leave by a connection to the peer, and come back by one that the peer makes. Each may be
// there first. None when the port for its calls is taken; 0: any port.
struct TcpLoop {
    std::unique_ptr<LoopTransport> transport;
    unsigned incoming_port = 0;
};
std::optional<TcpLoop> open_tcp_loop(const std::string& address, unsigned outgoing_port,
                                     unsigned incoming_port);

std::unique_ptr<ByteTransport> open_udp(const std::string& address, unsigned port);
