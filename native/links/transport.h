// Ways out of the program for HP-IL frames and for what printers send.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

// A loop that leads to other machines. A frame goes out and comes back when all have seen it.
class LoopTransport {
public:
    virtual ~LoopTransport() = default;
    // False when the link is broken.
    virtual bool send(uint16_t frame) = 0;
    // A frame that has come back, waiting for it a few milliseconds if asked to.
    virtual std::optional<uint16_t> receive(int milliseconds) = 0;
    virtual std::string status() = 0;
};

// A printer's bytes, one after the other. Nobody answers.
class ByteTransport {
public:
    virtual ~ByteTransport() = default;
    virtual void send(uint8_t byte) = 0;
    virtual std::string status() const = 0;
};
