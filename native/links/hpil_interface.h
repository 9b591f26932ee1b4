// The HP-IL interface chip, which the HP-75 and the HP-41's HP-IL module have in common, and the
// loop behind it. A frame has 11 bits: its class in bits 10 to 8 and its byte below. Each one that
// the chip sends passes through the devices in turn and comes back to it.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

// Takes the frame that enters a device and returns the one that leaves it.
using hpil_device = std::function<uint16_t(uint16_t frame)>;

// What became of a frame on the loop outside the program: not taken, or taken and perhaps back
// already. What comes back later goes to hpil_interface::come_back.
struct hpil_outside {
    bool taken = false;
    std::optional<uint16_t> back;
};

struct hpil_interface {
    // The registers 0 to 7 as they are read, and those that have another side when written.
    uint8_t status = 0x81;    // 0: bit 5 talker, bit 4 listener
    uint8_t il_flags = 0x01;  // 1: class of the last frame, then what has happened
    uint8_t data_in = 0;      // 2: byte of the last frame
    std::array<uint8_t, 5> scratch{};
    uint8_t control = 0;   // 1, written: class of the next frame, then which flags interrupt
    uint8_t data_out = 0;  // 2, written: sends

    std::vector<hpil_device> devices;                     // in the order of the loop
    std::function<hpil_outside(uint16_t frame)> outside;  // none: the loop ends in this program
    std::function<bool()> key_waiting;                    // ends the relaying of others' data
    std::function<void(bool received, uint16_t frame)> report;  // for the trace; may be none
    std::optional<uint16_t> awaited;                            // sent outside and not back yet

    void reset();  // the registers; what is plugged in stays
    void write(int number, uint8_t byte);
    uint8_t read(int number);
    bool interrupts() const { return il_flags & control & 0x1F; }
    // Nothing is on its way, and the processor has read what came.
    bool idle() const { return !awaited && (il_flags & 0x07) == 0x01; }
    void send(uint16_t frame);
    uint16_t pass(uint16_t frame) const;  // through the devices, as any frame on the loop goes
    // From outside; none when it was lost. Ignored unless one is awaited.
    void come_back(std::optional<uint16_t> frame);
    // Whoever has a loop outside calls this now and then, for data that others exchange would hold
    // the program up if it went round and round at once.
    void go_on();
    // A frame that was out when the machine was saved is lost: it counts as back.
    void restored();

private:
    bool relays(uint16_t sent, uint16_t back);  // takes the frame in, or has it sent on
    bool passes_on();
    uint16_t hear(uint16_t sent, std::optional<uint16_t> back);
    int relayed = 0;
    std::optional<uint16_t> held;  // came back, and is sent on later
    uint16_t went_out = 0;         // the last frame, when the devices here had seen it
    bool talker_outside = false;   // it sends the data that comes back
};
