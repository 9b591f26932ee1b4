/*
 * Joins the calculator's HP-IL and printer chips to sockets and serial devices. The transports
 * live in Links, which stays with the app, while the chips change with the machine, so
 * attach_loop() and attach_printers() connect the two again whenever either side changes. A frame
 * goes out through exchange(); if it is not back within a few milliseconds, tick() fetches it
 * later or gives it up. links_plug_in() makes the chip types and these steps known to the rest of
 * the program.
 */
#include "links/links.h"

#include <algorithm>
#include <map>

#include "base/clock.h"
#include "core/app.h"
#include "core/sockets.h"
#include "engine/lowpower/lowpower.h"
#include "engine/nut/helios.h"
#include "links/blinky.h"
#include "links/grapenuts.h"
#include "links/network.h"
#include "links/serial.h"

namespace {

using interface_of = hpil_interface& (*)(chip&);
// A static inside the function, so that the map exists at the first call, whatever the order in
// which files are initialised.
std::map<chip_type, interface_of>& interfaces() {
    static std::map<chip_type, interface_of> known;
    return known;
}

// An open connection outlives a change of machine if the new one has the module for it.
struct Links {
    std::unique_ptr<LoopTransport> loop;
    link_kind loop_kind = link_kind::hpil_tcp;
    unsigned incoming_port = 0;
    int away = 0;          // frames of this machine that others have
    double frame_out = 0;  // for how long the last one has been away

    std::unique_ptr<ByteTransport> infrared, printer;
    link_kind printer_kind = link_kind::printer_udp;

    bool auto_idy = false;
    double since_idy = 0;
};

Links& links_of(const qdq_app& app) { return const_cast<qdq_app&>(app).attached.get<Links>(); }

bool is_loop(link_kind kind) { return kind == link_kind::hpil_tcp || kind == link_kind::pil_box; }

// --- Attaching to the calculator's chips, which a new machine has anew

// A frame of this machine that has come back. Those of other machines go on round the loop, one
// right after the other. A PIL-Box brings none.
std::optional<uint16_t> take_back(Links& links, const hpil_interface& chip, int patience_ms) {
    constexpr uint64_t at_once_us = 8000;
    constexpr int next_ms = 2;
    const uint64_t start = get_elapsed_time_us();
    auto frame = links.loop->receive(patience_ms);
    // With none of ours away, what arrives belongs to others: it passes through the devices here
    // and goes on. With one away, the next frame is taken for ours.
    while (frame && !links.away && links.loop_kind == link_kind::hpil_tcp) {
        links.since_idy = 0;  // ours would get between them
        links.loop->send(chip.pass(*frame));
        // Others' traffic can go on without end, so the rest waits for the next call.
        if (get_elapsed_time_us() - start > at_once_us) return std::nullopt;
        frame = links.loop->receive(next_ms);
    }
    if (frame && links.away) --links.away;
    return frame;
}

hpil_outside exchange(Links& links, const hpil_interface& chip, uint16_t frame) {
    constexpr int patience_ms = 5, most_late = 1000;
    // Taking these frames brings the count in away down, so that they are not mistaken for the
    // answer to the new one. The bound ends this when frames keep coming.
    for (int n = 0; n < most_late && take_back(links, chip, 0); ++n) {
        // Too late for the frame that it belongs to.
    }
    links.frame_out = 0;
    if (!links.loop->send(frame)) {
        links.away = 0;  // who has hung up brings none back
        return {};
    }
    // Counted before the wait below, or take_back() would send our own frame on as another
    // machine's.
    ++links.away;
    return {true, take_back(links, chip, patience_ms)};
}

void attach_loop(qdq_app& app) {
    hpil_interface* chip = qd_hpil_interface(app);
    if (!chip) return;
    Links& links = links_of(app);
    if (links.loop)
        chip->outside = [&links, chip](uint16_t frame) { return exchange(links, *chip, frame); };
    else
        chip->outside = nullptr;
    // What went out over the former connection counts as lost. go_on() comes first, since
    // come_back() does nothing while a frame is held.
    chip->go_on();
    chip->come_back(std::nullopt);
}

// With on false the chips lose their receivers. These hold plain pointers, so that has to happen
// before a transport in use is destroyed.
void attach_printers(qdq_app& app, bool on) {
    Links& links = links_of(app);
    const auto sender = [](ByteTransport* to) -> std::function<void(uint8_t)> {
        if (!to) return nullptr;
        return [to](uint8_t byte) { to->send(byte); };
    };
    // A low-power board adds two bits of the frame that a byte came in.
    const auto decoded = [](ByteTransport* to) -> lp_infrared_receiver {
        if (!to) return nullptr;
        return [to](uint8_t byte, bool, bool) { to->send(byte); };
    };
    const Peripherals& chips = app.peripherals;
    if (chips.printer && chips.printer->detail->type == chip_type::nut_helios) {
        helios_transport(*chips.printer, &links, nullptr);
        if (on) helios_transport(*chips.printer, &links, sender(links.printer.get()));
    }
    if (chips.infrared && chips.infrared->detail->type == chip_type::nut_blinky)
        blinky_transport(*chips.infrared, on ? sender(links.infrared.get()) : nullptr);
    else if (chips.infrared)
        qd_lp_transport(*chips.infrared, on ? decoded(links.infrared.get()) : nullptr);
}

// What belongs to a module that was unplugged goes with it: nothing could close it any more.
void machine_bound(qdq_app& app, sim_handle*) {
    Links& links = links_of(app);
    // The test is the same for both kinds of loop, and below for both kinds of printer, so asking
    // for one kind covers the other.
    if (!qd_link_ready(app, link_kind::hpil_tcp)) links.loop.reset();
    if (!qd_link_ready(app, link_kind::infrared_udp)) links.infrared.reset();
    if (!qd_link_ready(app, link_kind::printer_udp)) links.printer.reset();
    attach_loop(app);
    attach_printers(app, true);
}

// --- Frames that come back late, and those that are lost

void tick(qdq_app& app, double seconds) {
    constexpr double longest_way = 2, between_idys = 0.1;
    hpil_interface* chip = qd_hpil_interface(app);
    Links& links = links_of(app);
    if (!chip || !links.loop) return;
    chip->go_on();
    // Asked even when nothing is awaited, because frames of other machines are sent on in here.
    const auto back = take_back(links, *chip, 0);
    if (chip->awaited) {
        links.frame_out += seconds;
        // After more than 2 seconds an empty back tells the chip that its frame is lost, which
        // ends the waiting.
        if (back || links.frame_out > longest_way) chip->come_back(back);
    }
    links.since_idy += seconds;
    // Sent into a quiet loop alone: the chip is idle, and take_back() has set since_idy to 0 if
    // others' frames came through.
    if (links.auto_idy && chip->idle() && links.since_idy > between_idys) {
        constexpr uint16_t idy = 0x600;
        links.since_idy = 0;
        chip->send(idy);
    }
    grapenuts_show_flags(app.machine.sim.get());
}

bool has_open_loop(const qdq_app& app) { return links_of(app).loop != nullptr; }

// --- Opening

std::string open_loop(qdq_app& app, link_kind kind, const std::string& address, unsigned port,
                      unsigned incoming) {
    Links& links = links_of(app);
    const bool tcp = kind == link_kind::hpil_tcp;
    if (tcp && (port < 1 || port > 65535 || incoming > 65535))
        return "Enter valid TCP ports from 1 to 65535 (incoming 0 chooses a free port).";
    // For a PIL-Box, port carries the baud rate.
    if (!tcp && (address.empty() || !is_pil_box_speed(port)))
        return "Enter a serial device and a supported baud rate.";
    // Closed before the new one is opened, as both may want the same incoming port or device.
    links.loop.reset();
    if (!tcp) {
        qd_link_join(app, kind, open_pil_box(address, port));
    } else {
        auto opened = open_tcp_loop(address, port, incoming).value_or(TcpLoop());
        links.incoming_port = opened.incoming_port;
        qd_link_join(app, kind, std::move(opened.transport));
    }
    // After a failure the empty transport has been joined all the same, which took outside away
    // from the chip.
    if (links.loop) return {};
    return tcp ? "Cannot connect. Check the IPv4 address, peer, and incoming port availability."
               : "Cannot open serial device. Check its name, baud rate and availability.";
}

std::string open_printer(qdq_app& app, link_kind kind, const std::string& address, unsigned port) {
    Links& links = links_of(app);
    const bool serial = kind == link_kind::printer_serial;
    if (serial && (address.empty() || !is_printer_speed(port)))
        return "Enter a serial device and a supported baud rate.";
    if (!serial && (port < 1 || port > 65535)) return "Enter a valid UDP port (1-65535).";
    // The chip's receiver points to the transport that is reset below, so it is taken away first.
    attach_printers(app, false);
    auto& place = kind == link_kind::infrared_udp ? links.infrared : links.printer;
    // UDP and serial share the one place for a printer; the kind tells which of them it holds.
    if (kind != link_kind::infrared_udp) links.printer_kind = kind;
    place.reset();
    place = serial ? open_serial_printer(address, port) : open_udp(address, port);
    attach_printers(app, true);
    if (place) return {};
    return serial ? "Cannot open serial device. Check its name, baud rate and availability."
                  : "Cannot connect. Check the IPv4 address and port.";
}

}  // namespace

void links_know_interface(chip_type type, hpil_interface& (*of)(chip&)) { interfaces()[type] = of; }

hpil_interface* qd_hpil_interface(const qdq_app& app) {
    chip* const loop = app.peripherals.hpil;
    // The result is null too when there is a chip whose type nobody has made known.
    const auto known = loop ? interfaces().find(loop->detail->type) : interfaces().end();
    return known == interfaces().end() ? nullptr : &known->second(*loop);
}

bool qd_link_ready(const qdq_app& app, link_kind kind) {
    if (is_loop(kind)) return qd_hpil_interface(app);
    if (kind == link_kind::infrared_udp) return app.peripherals.infrared;
    const chip* printer = app.peripherals.printer;
    return printer && printer->detail->type == chip_type::nut_helios;
}

std::string qd_link_connect(qdq_app& app, link_kind kind, const std::string& address, unsigned port,
                            unsigned incoming) {
    if (!qd_link_ready(app, kind))
        return is_loop(kind)                     ? "Load an HP-41 and its HP-IL module first."
               : kind == link_kind::infrared_udp ? "Load the infrared printer module first."
                                                 : "Load the 82143A printer module first.";
    return is_loop(kind) ? open_loop(app, kind, address, port, incoming)
                         : open_printer(app, kind, address, port);
}

void qd_link_join(qdq_app& app, link_kind kind, std::unique_ptr<LoopTransport> loop) {
    Links& links = links_of(app);
    links.loop = std::move(loop);
    links.loop_kind = kind;
    // Frames that went out over the former loop will not come back over this one.
    links.away = 0;
    attach_loop(app);
}

void qd_link_disconnect(qdq_app& app, link_kind kind) {
    Links& links = links_of(app);
    if (is_loop(kind)) {
        // Closing a kind that is not the open one leaves the other connected.
        if (links.loop_kind == kind) links.loop.reset();
        return attach_loop(app);
    }
    attach_printers(app, false);
    if (kind == link_kind::infrared_udp)
        links.infrared.reset();
    else if (links.printer_kind == kind)
        links.printer.reset();
    attach_printers(app, true);
}

std::string qd_link_status(const qdq_app& app, link_kind kind) {
    constexpr const char* closed = "Not connected.";
    const Links& links = links_of(app);
    if (is_loop(kind)) {
        // Both kinds of loop share one place, so while a PIL-Box is open the TCP loop reads as
        // closed, with port 0.
        const bool open = links.loop && links.loop_kind == kind;
        const std::string state = open ? links.loop->status() : closed;
        if (kind == link_kind::pil_box) return state;
        return "Incoming port " + std::to_string(open ? links.incoming_port : 0) + ". " + state;
    }
    const auto& place = kind == link_kind::infrared_udp ? links.infrared : links.printer;
    const bool open = place && (kind == link_kind::infrared_udp || links.printer_kind == kind);
    return open ? place->status() : closed;
}

bool qd_auto_idy_available(const qdq_app& app) {
    const chip* loop = app.peripherals.hpil;
    return loop && loop->detail->type == chip_type::nut_grapenuts;
}
bool qd_auto_idy(const qdq_app& app) {
    // The setting is kept while a machine without the module is in use, but reads as off.
    return qd_auto_idy_available(app) && links_of(app).auto_idy;
}
void qd_set_auto_idy(qdq_app& app, bool on) {
    if (qd_auto_idy_available(app)) links_of(app).auto_idy = on;
}

void links_plug_in() {
    sim_register_chip_type(chip_type::nut_grapenuts, grapenuts_install);
    sim_register_chip_type(chip_type::nut_blinky, blinky_install);
    links_know_interface(chip_type::nut_grapenuts, grapenuts_interface);
    Sockets& all = sockets();
    // Meant to run once: a second call would add the same functions again, and tick() would count
    // its seconds twice.
    all.machine_bound.push_back(machine_bound);
    all.tick_steps.push_back(tick);
    all.restless.push_back(has_open_loop);
}
