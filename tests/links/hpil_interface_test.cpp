// The HP-IL chip by what its processor reads: registers after frames have been round the loop.
#include "links/hpil_interface.h"

#include <gtest/gtest.h>

namespace {

// A frame has 11 bits. The top three go into bits 5 to 7 of register 1 and the low eight into
// register 2, so 581 becomes A0 and 81. Register 1 must come first, because writing register 2
// sends the frame.
void send(hpil_interface& chip, unsigned frame) {
    chip.write(1, static_cast<uint8_t>(frame >> 3 & 0xE0));
    chip.write(2, static_cast<uint8_t>(frame));
}

TEST(HpilInterface, FramesComeBackAsTheProcessorSeesThem) {
    struct {
        const char* what;
        uint8_t status;
        // What goes out, and what the single device on the loop gives back.
        unsigned sent, back;
        // What registers 1 and 2 read afterwards. For 582 the top three bits read as A0, 02 says
        // that the frame is not as sent and 01 that the chip is free again: A3.
        uint8_t flags, data;
    } cases[] = {
        {"a command that nobody answers", 0x80, 0x420, 0x420, 0x01, 0x00},
        {"IFC", 0x80, 0x490, 0x490, 0x11, 0x00},
        {"a command as talker and listener", 0xB0, 0x420, 0x420, 0x85, 0x20},
        {"an address that a device took", 0x80, 0x581, 0x582, 0xA3, 0x82},
        {"the answer to a request for data", 0x90, 0x560, 0x041, 0x05, 0x41},
        {"the end of transmission", 0x80, 0x560, 0x540, 0xA5, 0x40},
        {"a byte that the talker sent", 0xA0, 0x041, 0x041, 0x01, 0x00},
        {"a byte that was damaged", 0xA0, 0x041, 0x042, 0x03, 0x42},
        {"a service request", 0x80, 0x600, 0x700, 0x09, 0x00},
    };
    for (const auto& c : cases) {
        // A new chip for each case, so no flags or frames are left from the one before.
        hpil_interface chip;
        chip.write(0, c.status);
        chip.devices.push_back([&](uint16_t) { return static_cast<uint16_t>(c.back); });
        send(chip, c.sent);
        EXPECT_EQ(chip.read(1), c.flags) << c.what;
        EXPECT_EQ(chip.read(2), c.data) << c.what;
    }
}

TEST(HpilInterface, ReadingAByteGetsTheChipReadyToPassItOn) {
    hpil_interface chip;
    chip.write(0, 0x90);
    chip.devices.push_back([](uint16_t) { return uint16_t{0x241}; });  // an END
    send(chip, 0x560);
    chip.read(2);
    // The control bits now hold the top bits of the END frame, 241 >> 3 & E0 = 40, so writing the
    // byte back sends the same kind of frame.
    EXPECT_EQ(chip.control & 0xE0, 0x40);
    // Reading the byte also clears the flags that announced it.
    EXPECT_EQ(chip.il_flags & 0x06, 0);
}

// Two devices talk to each other: the controller has every byte sent on until the talker ends.
TEST(HpilInterface, RelaysWhatIsNotForIt) {
    hpil_interface chip;
    chip.write(0, 0x80);
    int bytes = 0;
    // The first 499 calls give a data byte and the 500th gives the end of transmission. One send()
    // is enough, since the chip passes the bytes on by itself.
    chip.devices.push_back(
        [&](uint16_t) { return ++bytes < 500 ? uint16_t{0x41} : uint16_t{0x540}; });
    send(chip, 0x560);
    EXPECT_EQ(bytes, 500);
    EXPECT_EQ(chip.read(1), 0xA5);

    chip.devices = {[&](uint16_t) { return ++bytes, uint16_t{0x41}; }};
    bytes = 0;
    send(chip, 0x560);
    // The relay gives up after 2000 frames in one go, and the chip then still counts as busy.
    EXPECT_EQ(bytes, 2000) << "a talker that never ends must not hold the machine up";
    EXPECT_EQ(chip.read(1) & 0x07, 0);

    bytes = 0;
    // A waiting key breaks the relay off after the first frame, so the user is not shut out.
    chip.key_waiting = [] { return true; };
    send(chip, 0x560);
    EXPECT_EQ(bytes, 1);
}

TEST(HpilInterface, WaitsForALoopOutside) {
    hpil_interface chip;
    chip.write(0, 0x80);
    uint16_t went = 0;
    chip.outside = [&](uint16_t frame) -> hpil_outside {
        // The frame is accepted, but there is no answer yet; come_back() brings it later.
        return went = frame, hpil_outside{true, {}};
    };
    send(chip, 0x581);
    EXPECT_EQ(went, 0x581);
    EXPECT_EQ(chip.read(1) & 0x07, 0) << "the chip is busy until the frame is back";
    chip.come_back(0x583);
    EXPECT_EQ(chip.read(1), 0xA3);
    EXPECT_EQ(chip.read(2), 0x83);
    // Nothing is under way any more, so this late frame must not raise the flags for received
    // data.
    chip.come_back(0x541);
    EXPECT_EQ(chip.read(1) & 0x07, 1) << "nobody waits for this one";
}

// What the talker said last must not be read again and again.
TEST(HpilInterface, TellsWhenTheTalkerOutsideIsGone) {
    constexpr uint8_t ended = 0xA5, error = 0x41;
    enum { hangs_up, falls_silent, is_unplugged };
    for (const int way : {hangs_up, falls_silent, is_unplugged}) {
        hpil_interface chip;
        chip.write(0, 0x90);
        chip.outside = [](uint16_t) { return hpil_outside{true, 0x031}; };
        send(chip, 0x560);
        // Passing the byte on asks the talker for its next one.
        send(chip, 0x031);
        EXPECT_EQ(chip.read(1), 0x05) << "the same byte once more";
        // Hanging up refuses the frame; falling silent accepts it and never answers.
        chip.outside = [&](uint16_t) { return hpil_outside{way == falls_silent, {}}; };
        if (way == is_unplugged) chip.outside = nullptr;
        send(chip, 0x031);
        // No frame is the sign that waiting is over. In all three ways the processor must then
        // read an end with an error, 541, and not the old byte.
        chip.come_back(std::nullopt);
        EXPECT_EQ(chip.read(1), ended) << way;
        EXPECT_EQ(chip.read(2), error) << way;

        // Now the talker is a device on this side, so losing the loop outside must not end its
        // transmission.
        chip.devices.push_back([](uint16_t) { return uint16_t{0x032}; });
        const auto gone = chip.outside;
        chip.outside = [](uint16_t in) { return hpil_outside{true, in | 0x100}; };
        send(chip, 0x560);  // another device outside asks for service, and goes
        chip.outside = gone;
        // Twice, to show that the loss has no later effect either.
        for (int n = 0; n < 2; ++n) {
            send(chip, 0x032);
            chip.come_back(std::nullopt);
            EXPECT_EQ(chip.read(1), 0x05) << "a talker here goes on";
        }
    }
}

}  // namespace
