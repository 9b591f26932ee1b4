// Links to other machines, with the other machine played by a thread.
#include <gtest/gtest.h>

#include "links/network.h"
#include "links/serial.h"
#include "peer.h"

namespace {

// The peer listens from its construction on, so the link can call it before its thread accepts.
TEST(Links, CarryFramesOverTcp) {
    TcpPeer peer;
    auto loop = open_tcp_loop("127.0.0.1", peer.port, 0);
    ASSERT_TRUE(loop);
    // Port 0 let the link choose its own port, and the peer must learn it to call back.
    peer.begin(loop->incoming_port);
    // The peer raises only the second byte of a frame, so none of these may need a carry into the
    // first.
    for (const uint16_t frame : {0x581, 0x041, 0x7FE}) {
        EXPECT_TRUE(loop->transport->send(frame));
        EXPECT_EQ(loop->transport->receive(1000), frame + 1);
    }
    EXPECT_EQ(loop->transport->receive(0), std::nullopt);
    // Hanging up ends the peer's reading loop, for which its destructor waits.
    loop.reset();
}

TEST(Links, NoticeThatThePeerHasLeft) {
    unsigned port = 0;
    const FileHandle listener = bound(SOCK_STREAM, port);
    ASSERT_EQ(::listen(listener.number(), 1), 0);
    const auto loop = open_tcp_loop("127.0.0.1", port, 0);
    ASSERT_TRUE(loop);
    { const FileHandle call(::accept(listener.number(), nullptr, nullptr)); }
    // The call was accepted and closed at once in the block above, so sending must fail and not
    // pass for a frame on its way.
    EXPECT_FALSE(loop->transport->send(0x600));
    EXPECT_EQ(loop->transport->status(), "The peer has closed the connection.");
}

TEST(Links, WaitForThePeerAlsoAgain) {
    const unsigned here = free_port(), there = free_port();
    const auto loop = open_tcp_loop("127.0.0.1", there, here);
    ASSERT_TRUE(loop);
    EXPECT_FALSE(open_tcp_loop("127.0.0.1", there, here)) << "its port is taken";
    EXPECT_FALSE(loop->transport->send(0x600));
    // The peer lives for one round only. At the start of the second, the status must already have
    // noticed that it left, and the same link must take the next one.
    for (const uint16_t frame : {0x581, 0x582}) {
        EXPECT_NE(loop->transport->status(), "Connected.");
        const auto peer = open_tcp_loop("127.0.0.1", here, there);
        ASSERT_TRUE(peer);
        EXPECT_EQ(loop->transport->status(), "Connected.");
        EXPECT_EQ(peer->transport->status(), "Connected.");
        EXPECT_TRUE(loop->transport->send(frame));
        EXPECT_EQ(peer->transport->receive(1000), frame);
        EXPECT_TRUE(peer->transport->send(frame));
        EXPECT_EQ(loop->transport->receive(1000), frame);
    }
}

TEST(Links, GiveNoCallerTheFramesOfTheOneBefore) {
    const unsigned here = free_port(), there = free_port();
    const auto loop = open_tcp_loop("127.0.0.1", there, here);
    auto peer = open_tcp_loop("127.0.0.1", here, there);
    ASSERT_TRUE(loop && peer);
    EXPECT_EQ(loop->transport->status(), "Connected.");
    // Sent just before the caller leaves: the frame is still delivered below, although another
    // caller has taken its place by then.
    EXPECT_TRUE(peer->transport->send(0x581));
    peer.reset();
    peer = open_tcp_loop("127.0.0.1", here, there);
    EXPECT_EQ(loop->transport->receive(1000), 0x581);
    // This frame was meant for the caller that left, so it is refused and not handed to the new
    // one; only then does the link turn to that one.
    EXPECT_FALSE(loop->transport->send(0x581));
    EXPECT_EQ(loop->transport->status(), "Connected.");
}

TEST(Links, AreNotOpenedToNowhere) {
    // Addresses must be numeric IPv4: names such as localhost are not looked up.
    EXPECT_FALSE(open_tcp_loop("localhost", free_port(), 0));
    const unsigned own = free_port();
    EXPECT_FALSE(open_tcp_loop("127.0.0.1", own, own)) << "nobody but itself";
    EXPECT_FALSE(open_udp("printer", 5025));
    // It can be opened, but it is no terminal; the directory below is no serial device either.
    EXPECT_FALSE(open_serial_printer("/dev/null", 9600));
    EXPECT_FALSE(open_pil_box("/tmp", 115200));
}

TEST(Links, SendPrintersBytesOverUdp) {
    unsigned port = 0;
    FileHandle printer = bound(SOCK_DGRAM, port);
    const auto link = open_udp("127.0.0.1", port);
    ASSERT_TRUE(link);
    link->send(0xE0);
    uint8_t byte = 0;
    EXPECT_EQ(::recv(printer.number(), &byte, 1, 0), 1);
    EXPECT_EQ(byte, 0xE0);

    // Closes the socket, so that the next byte finds nobody at the port.
    printer = FileHandle();
    link->send(0x41);
    printer = FileHandle(::socket(AF_INET, SOCK_DGRAM, 0));
    const sockaddr_in own = loopback(port);
    ::bind(printer.number(), reinterpret_cast<const sockaddr*>(&own), sizeof own);
    // The loss of 0x41 must not cost this byte too. Of the three bytes sent, 0xE0 and 0x42 count
    // as sent and 0x41 as failed.
    link->send(0x42);
    EXPECT_EQ(::recv(printer.number(), &byte, 1, MSG_DONTWAIT), 1);
    EXPECT_EQ(byte, 0x42) << "all that is printed once the printer is there";
    EXPECT_TRUE(link->status().ends_with(": 2 bytes, 1 failed."));
}

TEST(Links, CarryFramesToAPilBox) {
    SerialPeer box;
    auto link = open_pil_box(box.device, 115200);
    ASSERT_TRUE(link);
    // Travels as 0x36 0x41. The box returns 0x42 for 0x41, which makes 0x582.
    EXPECT_TRUE(link->send(0x581));
    EXPECT_EQ(link->receive(1000), 0x582);
    EXPECT_TRUE(link->send(0x5BF));
    EXPECT_EQ(link->receive(1000), 0x5BF);
    EXPECT_EQ(link->status(), "The PIL-Box is connected.");
    link.reset();
    // The first two bytes come from opening the link and the last two from closing it. Between
    // them 0x5BF is 0x7F alone, because its upper bits are those of 0x581 and 0x36 is not
    // repeated.
    EXPECT_EQ(box.end(), "\x32\x56\x36\x41\x7F\x32\x54");
}

// Its loop is open where a device is off.
TEST(Links, NoticeThatAPilBoxIsSilent) {
    SerialPeer box;
    const auto link = open_pil_box(box.device, 115200);
    ASSERT_TRUE(link);
    // Stops the answers but keeps the line open, so both sends succeed and only the missing echo
    // can tell that the box is silent.
    box.end();
    for (const uint16_t frame : {0x490, 0x49A}) EXPECT_TRUE(link->send(frame));
    EXPECT_EQ(link->status(), "The PIL-Box does not answer any more.");
}

}  // namespace
