// Serial lines: a PIL-Box, which has an HP-IL loop at its other end, and printers.
#pragma once

#include <memory>
#include <string>

#include "links/transport.h"

// The device is a character device that nobody else has; its settings come back when it is closed.
// None when it cannot be opened, or does not answer as a PIL-Box.
std::unique_ptr<LoopTransport> open_pil_box(const std::string& device, unsigned baud);
std::unique_ptr<ByteTransport> open_serial_printer(const std::string& device, unsigned baud);

bool is_pil_box_speed(unsigned baud);
bool is_printer_speed(unsigned baud);
