// The links of an open HP-41, as its user makes them.
#include <gtest/gtest.h>

#include <deque>

#include "../core/mini_calculator.h"
#include "../models.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/rebuild.h"
#include "core/sockets.h"
#include "links/links.h"
#include "peer.h"

namespace {

// The other machines of a loop. They add one to each frame, at once or when the test lets them.
struct OtherMachines : LoopTransport {
    // With at_once set, the answer is ready before send() returns; with it cleared, frames stay in
    // seen until the test calls answer(). With are_there cleared, send() refuses and records
    // nothing.
    bool at_once = true, are_there = true;
    // A frame sent out waits in seen, and receive() takes from back, oldest first. Tests also push
    // into back directly, to play a frame that comes from outside.
    std::deque<uint16_t> seen, back;

    void answer() {
        for (; !seen.empty(); seen.pop_front())
            back.push_back(static_cast<uint16_t>(seen.front() + 1));
    }
    bool send(uint16_t frame) override {
        if (!are_there) return false;
        seen.push_back(frame);
        if (at_once) answer();
        return true;
    }
    // The waiting time is ignored: an empty queue gives nullopt at once, so a test passes time
    // only through qd_tick().
    std::optional<uint16_t> receive(int) override {
        if (back.empty()) return std::nullopt;
        const uint16_t frame = back.front();
        back.pop_front();
        return frame;
    }
    // A mark by which EndWithTheirModule knows that this transport is still in place.
    std::string status() override { return "Played."; }
};

struct OpenLinks : testing::Test {
    MiniCalculator mini;
    std::unique_ptr<qdq_app> app;

    // The sockets outlive a test, so they are emptied before the links plug in, and both happen
    // before a calculator is opened.
    void SetUp() override {
        sockets() = {};
        links_plug_in();
        open(R"(<chip id="hpil" type="nut_grapenuts"/>)");
    }
    // The calculator goes first, while the sockets are still filled.
    void TearDown() override {
        app.reset();
        sockets() = {};
    }
    // Writes the model with these chips and opens it. The calculator that was open before is
    // destroyed only after the new one has been opened.
    void open(const std::string& chips) {
        mini.write("mini/mini.kml", MiniCalculator::skin("41cx"));
        mini.write("mini/mini.qcf", model_definition("41cx", chips, {0x060}));
        app = another();
    }
    // Opens one more calculator from the same files, which the caller owns. JoinTwoCalculators
    // uses it for the second end.
    std::unique_ptr<qdq_app> another() const {
        std::string error;
        auto opened = qd_open(mini.path(), error);
        EXPECT_TRUE(opened) << error;
        return opened;
    }
    // The link takes ownership, so the reference holds only as long as the link keeps its
    // transport.
    OtherMachines& join() {
        auto loop = std::make_unique<OtherMachines>();
        OtherMachines& others = *loop;
        qd_link_join(*app, link_kind::hpil_tcp, std::move(loop));
        return others;
    }
    // Needs the HP-IL module: after open("") this must not be called.
    hpil_interface& chip() { return *qd_hpil_interface(*app); }
    // True from the sending of a frame until it has come back or has been given up.
    bool is_out() { return chip().awaited.has_value(); }
};

TEST_F(OpenLinks, BringFramesBackAtOnceLateOrUnchanged) {
    OtherMachines& others = join();
    // The others make 0x584 of it, and register 2 holds the low eight bits, 0x84.
    chip().send(0x583);
    EXPECT_EQ(chip().read(2), 0x84) << "within the call";

    others.at_once = false;
    chip().send(0x585);
    EXPECT_TRUE(is_out());
    // The answer only lies in back now; the next tick fetches it.
    others.answer();
    qd_tick(*app, 0.01);
    EXPECT_EQ(chip().read(2), 0x86);

    chip().send(0x587);
    // The wait ends by elapsed time: 19 ticks make 1.9 seconds and the frame is still out, three
    // more make 2.2 and it is given up.
    for (int n = 0; n < 19; ++n) qd_tick(*app, 0.1);
    EXPECT_TRUE(is_out());
    for (int n = 0; n < 3; ++n) qd_tick(*app, 0.1);
    EXPECT_FALSE(is_out());
    EXPECT_TRUE(chip().idle()) << "as if nobody had seen it";

    // This puts 0x588, the answer to the frame given up, into back. It has to be dropped when
    // 0x589 goes out, or the register would show 0x88.
    others.answer();
    others.at_once = true;
    chip().send(0x589);
    EXPECT_EQ(chip().read(2), 0x8A) << "and not the one that came too late";

    others.at_once = false;
    chip().send(0x58B);
    EXPECT_TRUE(is_out());
    // Hanging up must also end the wait for a frame, or the chip would stay busy with nobody left
    // to answer.
    qd_link_disconnect(*app, link_kind::hpil_tcp);
    EXPECT_FALSE(is_out());
    EXPECT_EQ(qd_link_status(*app, link_kind::hpil_tcp), "Incoming port 0. Not connected.");
}

TEST_F(OpenLinks, EndWithTheirModule) {
    join();
    // A change that leaves the calculator as it is, so that only the files decide what differs
    // afterwards.
    const auto nothing = [](sim_handle&, std::string&) { return true; };
    std::string error;
    ASSERT_TRUE(qd_reconfigure(*app, nothing, error)) << error;
    // With the module still in the definition the same transport survives the reconfiguration.
    EXPECT_TRUE(qd_link_status(*app, link_kind::hpil_tcp).ends_with("Played."));
    mini.write("mini/mini.qcf", model_definition("41cx", "", {0x060}));
    ASSERT_TRUE(qd_reconfigure(*app, nothing, error)) << error;
    EXPECT_TRUE(qd_link_status(*app, link_kind::hpil_tcp).ends_with("Not connected."));
}

// Asking the loop for requests must not cost the byte that the processor has yet to read.
TEST_F(OpenLinks, AskForServiceOnlyBetweenFrames) {
    OtherMachines& others = join();
    int idys = 0;
    // Stands in the loop before the other machines: it turns 0x560 into the data byte 0x041, they
    // make 0x042 of that, and 0x42 is read below. It also counts each 0x600 that passes.
    chip().devices.push_back([&](uint16_t frame) {
        idys += frame == 0x600;
        return frame == 0x560 ? uint16_t{0x041} : frame;
    });
    qd_set_auto_idy(*app, true);
    chip().write(0, 0x90);  // a listener
    chip().send(0x560);
    // More than half a second goes by with the byte unread, and no request may overwrite it. After
    // the read the same time is enough for at least one.
    for (int n = 0; n < 5; ++n) qd_tick(*app, 0.11);
    EXPECT_EQ(idys, 0);
    EXPECT_EQ(chip().read(2), 0x42);
    for (int n = 0; n < 5; ++n) qd_tick(*app, 0.11);
    EXPECT_GT(idys, 0);

    others.at_once = false;
    idys = 0;
    for (int n = 0; n < 5; ++n) {
        // A frame from outside arrives before each tick, which must keep the automatic requests
        // away although 0.3 seconds pass.
        others.back.push_back(0x441);
        qd_tick(*app, 0.06);
    }
    EXPECT_EQ(idys, 0) << "nor between those of others";
}

TEST_F(OpenLinks, ServeAPeerThatHasComeBack) {
    OtherMachines& others = join();
    others.at_once = false;
    chip().send(0x583);
    // Three seconds are beyond the wait, so 0x583 is given up.
    for (int n = 0; n < 3; ++n) qd_tick(*app, 1);
    others.are_there = false;
    // Refused by the transport. It must not be kept and sent once the others are there again.
    chip().send(0x585);
    others.are_there = true;
    // Forgets 0x583, so that seen shows only what goes out from here on.
    others.seen.clear();
    others.back.push_back(0x441);
    qd_tick(*app, 0.01);
    EXPECT_EQ(others.seen, std::deque<uint16_t>{0x441}) << "and not the one that it had";
}

TEST_F(OpenLinks, JoinTwoCalculators) {
    const unsigned here = free_port(), there = free_port();
    const auto other = another();
    // An empty answer means success. Each side's outgoing port is the other's incoming one, so the
    // two calls swap them.
    const auto connect = [](qdq_app& one, unsigned out, unsigned in) {
        return qd_link_connect(one, link_kind::hpil_tcp, "127.0.0.1", out, in);
    };
    // Nobody listens at the other port yet, and still this succeeds: the link waits for its peer.
    EXPECT_EQ(connect(*app, there, here), "");
    EXPECT_EQ(qd_link_status(*app, link_kind::hpil_tcp),
              "Incoming port " + std::to_string(here) +
                  ". Waiting for the peer, which does not answer yet.");
    EXPECT_EQ(connect(*other, here, there), "");
    for (const qdq_app* one : {app.get(), other.get()})
        EXPECT_TRUE(qd_link_status(*one, link_kind::hpil_tcp).ends_with(" Connected."));

    // Only this device makes 0x582 of 0x581, so reading 0x82 proves that the frame went through
    // the other calculator.
    qd_hpil_interface(*other)->devices.push_back(
        [](uint16_t frame) { return frame == 0x581 ? uint16_t{0x582} : frame; });
    chip().send(0x581);
    // Ticks of zero seconds let no time pass, so the frame cannot be given up as late; the count
    // of rounds keeps a lost frame from hanging the test.
    for (int n = 0; n < 1000 && is_out(); ++n)
        for (qdq_app* one : {other.get(), app.get()}) qd_tick(*one, 0);
    EXPECT_EQ(chip().read(2), 0x82) << "a device of the other calculator";
}

TEST_F(OpenLinks, SayWhatIsMissing) {
    // The last row has neither address nor rate, yet the answer names the module: that is checked
    // first.
    const struct {
        link_kind link;
        const char* address;
        unsigned port, incoming;
        const char* answer;
    } cases[] = {
        {link_kind::hpil_tcp, "127.0.0.1", 0, 0,
         "Enter valid TCP ports from 1 to 65535 (incoming 0 chooses a free port)."},
        {link_kind::hpil_tcp, "localhost", 60001, 0,
         "Cannot connect. Check the IPv4 address, peer, and incoming port availability."},
        {link_kind::pil_box, "/dev/null", 115200, 0,
         "Cannot open serial device. Check its name, baud rate and availability."},
        {link_kind::pil_box, "/dev/null", 9600, 0,
         "Enter a serial device and a supported baud rate."},
        {link_kind::infrared_udp, "127.0.0.1", 5025, 0, "Load the infrared printer module first."},
        {link_kind::printer_serial, "", 0, 0, "Load the 82143A printer module first."},
    };
    for (const auto& c : cases)
        EXPECT_EQ(qd_link_connect(*app, c.link, c.address, c.port, c.incoming), c.answer);
    // Port 0 brought a complaint about ports above; without the module the same port brings the
    // one about the module.
    open("");
    EXPECT_EQ(qd_link_connect(*app, link_kind::hpil_tcp, "", 0, 0),
              "Load an HP-41 and its HP-IL module first.");
}

}  // namespace
