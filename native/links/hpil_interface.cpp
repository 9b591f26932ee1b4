/*
 * Models the registers of the interface and the way of a frame round the loop. A write to register
 * 2 calls send(), which passes the frame through the devices here and then perhaps to a loop
 * outside; hear() settles what has come back, and relays() takes it in by setting il_flags, or has
 * it sent on. When the loop outside is slow, awaited stays set and come_back() finishes the same
 * steps later. When others' data keeps going round, held keeps the frame until go_on().
 */
#include "links/hpil_interface.h"

#include <utility>

#include "base/clock.h"

namespace {
enum flag : uint8_t {
    output_free = 0x01,
    not_as_sent = 0x02,
    frame_available = 0x04,
    service_request = 0x08,
    ifc_received = 0x10,
    frame_class = 0xE0,
};
constexpr uint8_t talker = 0x20, listener = 0x10;
constexpr uint8_t master_clear = 0x01, clear_ifc = 0x02;
constexpr uint16_t ifc = 0x490, end_with_error = 0x541;
constexpr uint16_t asks_for_service = 0x100;  // in frames of data, from any device

constexpr bool is_data(uint16_t frame) { return frame < 0x400; }
constexpr bool is_command(uint16_t frame) { return frame >> 8 == 4; }
constexpr bool is_ready(uint16_t frame) { return frame >> 8 == 5; }
// A device answers these only when it has nothing to send, so the controller must see them.
constexpr bool is_answer(uint16_t frame) { return frame >= 0x540 && frame < 0x580; }
}  // namespace

void hpil_interface::reset() {
    status = 0x81;
    il_flags = output_free;
    data_in = control = data_out = 0;
    scratch = {};
    awaited.reset();
    held.reset();
    relayed = 0;
}

void hpil_interface::write(int number, uint8_t byte) {
    switch (number % 8) {
        case 0:
            // Clears what has happened and the interrupt enables but keeps both class fields. This
            // bit stays in the status register, unlike clear_ifc, which acts once and is not
            // stored.
            if (byte & master_clear) {
                control &= frame_class;
                il_flags = (il_flags & frame_class) | output_free;
            }
            if (byte & clear_ifc) il_flags &= ~ifc_received;
            status = byte & ~clear_ifc;
            return;
        case 1:
            control = byte;
            return;
        case 2:
            data_out = byte;
            // Control 0x80 and byte 0x90 give 0x400 | 0x90, the frame 0x490.
            return send(static_cast<uint16_t>((control & frame_class) << 3 | byte));
        default:
            scratch[static_cast<size_t>(number % 8 - 3)] = byte;
    }
}

// Reading the byte of a frame prepares to send one of the same class.
uint8_t hpil_interface::read(int number) {
    switch (number % 8) {
        case 0:
            return status;
        case 1:
            return il_flags;
        case 2:
            if (il_flags & (frame_available | not_as_sent))
                control = (control & ~frame_class) | (il_flags & frame_class);
            il_flags &= ~(frame_available | not_as_sent);
            return data_in;
        default:
            return scratch[static_cast<size_t>(number % 8 - 3)];
    }
}

uint16_t hpil_interface::pass(uint16_t frame) const {
    for (const auto& device : devices) frame = device(frame);
    return frame;
}

void hpil_interface::send(uint16_t frame) {
    constexpr uint64_t at_once_us = 8000;  // for data that others exchange over a loop outside
    const uint64_t start = outside ? get_elapsed_time_us() : 0;
    while (true) {
        if (report) report(false, frame);
        went_out = pass(frame);
        // While a frame is out none of the three is set; restored() tells by this that one was on
        // its way.
        il_flags &= ~(frame_available | not_as_sent | output_free);
        hpil_outside answer;
        if (outside) {
            awaited = frame;
            answer = outside(went_out);
            // awaited stays set, so that come_back() can take up the work from here.
            if (answer.taken && !answer.back) return;
            awaited.reset();
        }
        const uint16_t back = hear(frame, answer.back);
        if (!relays(frame, back)) return;
        frame = back;
        if (outside && get_elapsed_time_us() - start > at_once_us) {
            // awaited keeps idle() false, and held makes come_back() ignore what arrives until
            // go_on() has sent the frame.
            awaited = held = frame;
            return;
        }
    }
}

// A frame that nobody outside sends back is as it was here. Data would be taken for more of it,
// again and again, when its talker has gone.
uint16_t hpil_interface::hear(uint16_t sent, std::optional<uint16_t> back) {
    talker_outside = talker_outside && is_data(sent);
    if (!back) return std::exchange(talker_outside, false) ? end_with_error : went_out;
    *back &= 0x7FF;
    // Bit 8 may be set on the way, so 0x041 that returns as 0x141 is still the frame from here,
    // while 0x042 shows a talker outside.
    talker_outside = talker_outside || (*back ^ went_out) & ~asks_for_service;
    return *back;
}

void hpil_interface::come_back(std::optional<uint16_t> frame) {
    if (!awaited || held) return;
    const uint16_t sent = *awaited;
    // Cleared before send(), which may set it again for the next round.
    awaited.reset();
    relayed = 0;  // what waits for another machine does not hold this one up
    const uint16_t back = hear(sent, frame);
    if (relays(sent, back)) send(back);
}

void hpil_interface::go_on() {
    if (!held) return;
    awaited.reset();
    relayed = 0;
    // The exchange empties held before send() runs, as that may fill it again.
    send(*std::exchange(held, std::nullopt));
}

void hpil_interface::restored() {
    awaited.reset();
    held.reset();
    const auto last = static_cast<uint16_t>((control & frame_class) << 3 | data_out);
    // A listener that waited for data is given an end with error, other senders their own frame
    // back. Data that was merely being relayed is dropped.
    const bool out = !(il_flags & (output_free | not_as_sent | frame_available));
    const bool listens = status & listener;
    if (out && (!is_data(last) || listens || (status & talker)))
        relays(last, is_data(last) && listens ? end_with_error : last);
}

// A talker that went silent would keep the data circling for ever.
bool hpil_interface::passes_on() {
    constexpr int most = 1999;
    if ((key_waiting && key_waiting()) || ++relayed > most) {
        relayed = 0;
        return false;
    }
    return true;
}

bool hpil_interface::relays(uint16_t sent, uint16_t back) {
    if (report) report(true, back);
    // In both roles at once the processor gets to see whatever comes back, even its own frame
    // unchanged.
    const bool both = (status & talker) && (status & listener);
    const auto arrived =
        static_cast<uint8_t>(back == sent ? output_free : output_free | not_as_sent);
    const auto request = [&] {
        il_flags = static_cast<uint8_t>((il_flags & ~service_request) |
                                        (back & asks_for_service ? service_request : 0));
    };
    if (is_data(back)) {
        // The listener's side is tested first, so it gets the byte even when it talks too. A
        // talker compares the low byte alone: a change in the bits above it is no error.
        if (status & listener)
            il_flags |= frame_available | output_free;
        else if (status & talker)
            il_flags |= (back ^ sent) & 0xFF ? output_free | not_as_sent : output_free;
        else if (passes_on())
            return true;
        request();
    } else if (is_command(back)) {
        il_flags |= both ? frame_available | output_free : arrived;
        if (back == ifc) il_flags |= ifc_received;
    } else if (is_ready(back)) {
        il_flags |= both || is_answer(back) ? frame_available | output_free : arrived;
    } else {
        il_flags |= both ? frame_available | output_free : output_free;
        request();
    }
    relayed = 0;
    // A frame that came back as expected leaves data_in and the class alone. One to be looked at
    // replaces both: 0x541 gives 0x41 in data_in and class 0xA0 in il_flags.
    if (il_flags & (frame_available | not_as_sent)) {
        data_in = static_cast<uint8_t>(back);
        il_flags = static_cast<uint8_t>((il_flags & ~frame_class) | (back >> 3 & frame_class));
    }
    return false;
}
