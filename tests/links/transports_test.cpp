// Links to other machines, with the other machine played by a thread.
#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <termios.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <thread>

#include "links/file_handle.h"
#include "links/network.h"
#include "links/serial.h"

namespace {

sockaddr_in loopback(unsigned port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

FileHandle bound(int type, unsigned& port) {
    FileHandle socket(::socket(AF_INET, type, 0));
    sockaddr_in own = loopback(0);
    socklen_t size = sizeof own;
    ::bind(socket.number(), reinterpret_cast<sockaddr*>(&own), size);
    getsockname(socket.number(), reinterpret_cast<sockaddr*>(&own), &size);
    port = ntohs(own.sin_port);
    return socket;
}

// Takes a call, calls back, and returns every frame plus one.
TEST(Links, CarryFramesOverTcp) {
    unsigned port = 0;
    const FileHandle listener = bound(SOCK_STREAM, port);
    ASSERT_EQ(::listen(listener.number(), 1), 0);
    auto loop = open_tcp_loop("127.0.0.1", port, 0);
    ASSERT_TRUE(loop);
    std::thread peer([&, back = loop->incoming_port] {
        const FileHandle in(::accept(listener.number(), nullptr, nullptr));
        const FileHandle out(::socket(AF_INET, SOCK_STREAM, 0));
        const sockaddr_in to = loopback(back);
        ::connect(out.number(), reinterpret_cast<const sockaddr*>(&to), sizeof to);
        uint8_t bytes[2];
        while (::recv(in.number(), bytes, 2, MSG_WAITALL) == 2) {
            ++bytes[1];
            ::send(out.number(), bytes, 2, 0);
        }
    });
    for (const uint16_t frame : {0x581, 0x041, 0x7FE}) {
        EXPECT_TRUE(loop->transport->send(frame));
        EXPECT_EQ(loop->transport->receive(1000), frame + 1);
    }
    EXPECT_EQ(loop->transport->receive(0), std::nullopt);
    loop.reset();
    peer.join();
}

TEST(Links, AreNotOpenedWithoutAPeer) {
    unsigned port = 0;
    { const FileHandle closed = bound(SOCK_STREAM, port); }
    EXPECT_FALSE(open_tcp_loop("127.0.0.1", port, 0));
    EXPECT_FALSE(open_tcp_loop("localhost", port, 0));
    EXPECT_FALSE(open_udp("printer", 5025));
    EXPECT_FALSE(open_serial_printer("/dev/null", 9600));
    EXPECT_FALSE(open_pil_box("/tmp", 115200));
}

TEST(Links, SendPrintersBytesOverUdp) {
    unsigned port = 0;
    const FileHandle printer = bound(SOCK_DGRAM, port);
    const auto link = open_udp("127.0.0.1", port);
    ASSERT_TRUE(link);
    link->send(0xE0);
    uint8_t byte = 0;
    EXPECT_EQ(::recv(printer.number(), &byte, 1, 0), 1);
    EXPECT_EQ(byte, 0xE0);
}

// A box at the other end of a serial line: frames come back as they went, but for addresses.
TEST(Links, CarryFramesToAPilBox) {
    const FileHandle box(posix_openpt(O_RDWR | O_NOCTTY));
    ASSERT_EQ(grantpt(box.number()) | unlockpt(box.number()), 0);
    const std::string device = ptsname(box.number());
    const FileHandle kept(::open(device.c_str(), O_RDWR | O_NOCTTY));  // the line stays up
    termios raw{};
    tcgetattr(kept.number(), &raw);
    cfmakeraw(&raw);  // what it returns to at the end: without an echo
    tcsetattr(kept.number(), TCSANOW, &raw);
    std::atomic<bool> over = false;
    std::string heard;
    std::thread peer([&] {
        while (!over) {
            uint8_t byte;
            if (!box.ready(POLLIN, 10) || ::read(box.number(), &byte, 1) != 1) continue;
            heard += static_cast<char>(byte);
            if (byte == 0x41) byte = 0x42;
            if (::write(box.number(), &byte, 1) != 1) return;
        }
    });
    auto link = open_pil_box(device, 115200);
    ASSERT_TRUE(link);
    EXPECT_TRUE(link->send(0x581));
    EXPECT_EQ(link->receive(1000), 0x582);
    EXPECT_TRUE(link->send(0x5BF));
    EXPECT_EQ(link->receive(1000), 0x5BF);
    link.reset();
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    over = true;
    peer.join();
    EXPECT_EQ(heard, "\x32\x56\x36\x41\x7F\x32\x54");
}

}  // namespace
