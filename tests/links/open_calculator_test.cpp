// The links of an open HP-41, as its user makes them.
#include <gtest/gtest.h>

#include "../core/mini_calculator.h"
#include "../models.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/sockets.h"
#include "links/links.h"
#include "peer.h"

namespace {

struct OpenLinks : testing::Test {
    MiniCalculator mini;
    TcpPeer peer;
    std::unique_ptr<qdq_app> app;

    void SetUp() override {
        sockets() = {};
        links_plug_in();
        open(R"(<chip id="hpil" type="nut_grapenuts"/>)");
    }
    void TearDown() override {
        app.reset();
        sockets() = {};
    }
    void open(const std::string& chips) {
        mini.write("mini/mini.kml", MiniCalculator::skin("41cx"));
        mini.write("mini/mini.qcf", model_definition("41cx", chips, {0x060}));
        std::string error;
        app = qd_open(mini.path(), error);
        ASSERT_TRUE(app) << error;
    }
    hpil_interface& chip() { return *qd_hpil_interface(*app); }
    void connect() {
        ASSERT_EQ(qd_link_connect(*app, link_kind::hpil_tcp, "127.0.0.1", peer.port, 0), "");
        const std::string status = qd_link_status(*app, link_kind::hpil_tcp);
        unsigned port = 0;
        ASSERT_EQ(std::sscanf(status.c_str(), "Incoming port %u.", &port), 1) << status;
        peer.begin(port);
    }
    bool is_out() { return chip().awaited.has_value(); }
};

TEST_F(OpenLinks, BringFramesBackAtOnceLateOrUnchanged) {
    connect();
    for (int n = 0; n < 200 && chip().data_in != 0x82; ++n) {  // until the peer has called back
        chip().send(0x581);
        qd_tick(*app, 0.01);
    }
    ASSERT_EQ(chip().read(2), 0x82);
    chip().send(0x583);
    EXPECT_EQ(chip().read(2), 0x84) << "within the call";

    peer.delay_ms = 30;
    chip().send(0x585);
    EXPECT_TRUE(is_out());
    std::this_thread::sleep_for(std::chrono::milliseconds(60));
    qd_tick(*app, 0.01);
    EXPECT_EQ(chip().read(2), 0x86);

    peer.silent = true;
    chip().send(0x587);
    for (int n = 0; n < 19; ++n) qd_tick(*app, 0.1);
    EXPECT_TRUE(is_out());
    for (int n = 0; n < 3; ++n) qd_tick(*app, 0.1);
    EXPECT_FALSE(is_out());
    EXPECT_TRUE(chip().idle()) << "as if nobody had seen it";

    chip().send(0x589);
    EXPECT_TRUE(is_out());
    qd_link_disconnect(*app, link_kind::hpil_tcp);
    EXPECT_FALSE(is_out());
    EXPECT_EQ(qd_link_status(*app, link_kind::hpil_tcp), "Incoming port 0. Not connected.");
}

// Asking the loop for requests must not cost the byte that the processor has yet to read.
TEST_F(OpenLinks, AskForServiceOnlyBetweenFrames) {
    connect();
    int idys = 0;
    chip().devices.push_back([&](uint16_t frame) {
        idys += frame == 0x600;
        return frame == 0x560 ? uint16_t{0x041} : frame;
    });
    qd_set_auto_idy(*app, true);
    chip().write(0, 0x90);  // a listener
    chip().send(0x560);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    for (int n = 0; n < 5; ++n) qd_tick(*app, 0.11);
    EXPECT_EQ(idys, 0);
    EXPECT_EQ(chip().read(2), 0x42);
    for (int n = 0; n < 5; ++n) qd_tick(*app, 0.11);
    EXPECT_GT(idys, 0);
}

TEST_F(OpenLinks, SayWhatIsMissing) {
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
    open("");
    EXPECT_EQ(qd_link_connect(*app, link_kind::hpil_tcp, "", 0, 0),
              "Load an HP-41 and its HP-IL module first.");
}

}  // namespace
