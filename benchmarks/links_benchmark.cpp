// How long a frame is on its way round a loop that leads to another machine on this computer. Every
// calculator's interface waits for it within the instruction that sends it.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "../tests/links/peer.h"
#include "links/hpil_interface.h"
#include "links/network.h"
#include "links/serial.h"

namespace {

void measure(const char* name, LoopTransport& loop) {
    constexpr int frames = 2000;
    hpil_interface chip;
    chip.outside = [&](uint16_t frame) -> hpil_outside {
        if (!loop.send(frame)) return {};
        return {true, loop.receive(1000)};
    };
    std::vector<double> times;
    for (int n = 0; n < frames; ++n) {
        const auto start = std::chrono::steady_clock::now();
        chip.send(0x581);
        times.push_back(
            std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start)
                .count());
        if (chip.read(2) != 0x82) std::puts("A frame was lost.");
    }
    std::ranges::sort(times);
    std::printf("%-8s %4.0f us a frame, %4.0f us for the slowest in a hundred\n", name,
                times[frames / 2], times[frames * 99 / 100]);
}

}  // namespace

int main() {
    TcpPeer machine;
    if (auto opened = open_tcp_loop("127.0.0.1", machine.port, 0)) {
        machine.begin(opened->incoming_port);
        measure("TCP", *opened->transport);
    }
    SerialPeer box;
    if (const auto loop = open_pil_box(box.device, 230400)) measure("PIL-Box", *loop);
}
