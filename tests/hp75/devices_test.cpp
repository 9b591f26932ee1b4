// The devices on the HP-75's loop, by the frames that they take and answer.
#include "hp75/devices.h"

#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>

#include "base/files.h"
#include "hp75/loop.h"
#include "hp75_machine.h"

namespace {

namespace fs = std::filesystem;

// Plays the loop by hand: the tests give frames to a drive, a DOSLINK and a printer, and compare
// the frames that come back and the files behind them. Each test of this fixture gets a folder of
// its own with an image of four records, and a drive that has taken address 1 from frame 0x581.
// listen and send bring commands and data to the drive, while talk and status fetch its answers.
// The drive keeps its position, buffer and error from one call to the next, so the order of the
// calls matters. The last tests use a whole machine and its loop instead.
struct Hp75Devices : testing::Test {
    fs::path folder = fs::path(testing::TempDir()) / "hp75_devices";
    std::string image = folder / "DISC.DAT";
    hp75_drive drive{"HDRIVE1"};

    void SetUp() override {
        fs::create_directories(folder);
        make_image(4);
        drive.set_image(image, false);
        drive.frame(0x581);
    }
    void TearDown() override { fs::remove_all(folder); }

    void make_image(int records) {
        std::ofstream file(image, std::ios::binary);
        // Each record is filled with a letter of its own, a to d for 0 to 3, so that the bytes
        // read tell which record they came from.
        for (int n = 0; n < records; ++n) file << std::string(256, static_cast<char>('a' + n));
    }
    std::string content() {
        std::ifstream file(image, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // Address 1 is told to listen before the command, which then decides what the bytes of the
    // following send mean.
    void listen(int command) {
        drive.frame(0x421);
        drive.frame(static_cast<uint16_t>(0x4A0 + command));
    }
    // With ends set, the last byte carries the bit 0x200. The drive then writes a record that is
    // only partly filled, which would otherwise stay in its buffer.
    void send(std::string_view bytes, bool ends = false) {
        for (size_t n = 0; n < bytes.size(); ++n)
            drive.frame(static_cast<uint16_t>(static_cast<uint8_t>(bytes[n]) |
                                              (ends && n + 1 == bytes.size() ? 0x200 : 0)));
    }
    // What the device says, until it has nothing more or that is enough.
    std::string ask(uint16_t question, size_t most = 100'000) {
        std::string answer;
        uint16_t frame = drive.frame(question);
        // Each byte has to go back to the drive unchanged before it gives the next one. A frame
        // from 0x400 on is no data and ends the answer. When the answer is cut at most, one more
        // byte has already been fetched: for 10 bytes the drive has given 11.
        for (; frame < 0x400 && answer.size() < most; frame = drive.frame(frame))
            answer += static_cast<char>(frame);
        return answer;
    }
    std::string talk(int command, size_t most = 100'000) {
        drive.frame(0x441);
        drive.frame(static_cast<uint16_t>(0x4C0 + command));
        return ask(0x560, most);
    }
    // Asking takes the error away, so a second call tells only of what happened in between.
    int status() {
        drive.frame(0x441);
        return ask(0x561)[0];
    }
};

TEST_F(Hp75Devices, DriveSaysWhatItIs) {
    drive.frame(0x441);
    EXPECT_EQ(ask(0x562), "HDRIVE1");
    EXPECT_EQ(ask(0x563), "\x10");
    EXPECT_EQ(drive.frame(0x562), 'H');
    EXPECT_EQ(drive.frame('X'), 0x541) << "the byte was damaged on its way";
    const std::string last = talk(7);
    // The bytes come with the high one first: 0xF9 * 256 + 0xFF = 63999. The image has no header
    // that would give a smaller size.
    EXPECT_EQ(last, "\xF9\xFF") << "63999";
}

TEST_F(Hp75Devices, DriveReadsRecords) {
    listen(4);
    // The record number has two bytes, the high one first, so this goes to record 2, the one with
    // the c.
    send(std::string("\0\x02", 2));
    const std::string read = talk(2, 512);
    EXPECT_EQ(read, std::string(256, 'c') + std::string(256, 'd'));
    // Both records of the image's end have been read, and what follows is filled up with FF
    // without an error.
    EXPECT_EQ(talk(2, 10), std::string(10, '\xFF')) << "beyond the end of the file";
    EXPECT_EQ(status(), 0);
}

TEST_F(Hp75Devices, DriveWritesRecords) {
    listen(4);
    send(std::string("\0\x01", 2));
    listen(2);
    // These are 300 bytes. The first 256 fill record 1, and the 44 that remain go to record 2
    // because the last one carries the end bit. The buffer is not emptied in between, so the other
    // 212 bytes of record 2 are still X.
    send(std::string(256, 'X') + std::string(44, 'Y'), true);
    EXPECT_EQ(content(), std::string(256, 'a') + std::string(256, 'X') + std::string(44, 'Y') +
                             std::string(212, 'X') + std::string(256, 'd'));
    listen(2);
    // The end bit comes with byte 256, which fills the record anyway, so nothing is left over to
    // be written for it.
    send(std::string(256, 'Z'), true);
    EXPECT_EQ(content().size(), 1024u) << "nothing is written behind a full record";
    drive.set_image(image, true);
    listen(8);
    EXPECT_EQ(status(), 29);
    listen(5);
    EXPECT_EQ(content().size(), 1024u) << "a protected medium is not formatted";
}

// The disk may be full for a while.
TEST_F(Hp75Devices, DriveTellsOfEveryRecordThatIsNotWritten) {
    const std::string away = folder / "AWAY.DAT";
    // Both ways of writing are tried, whole records with 2 and parts of records with 6.
    for (const int command : {2, 6}) {
        listen(command);
        // The file is missing just while the first record becomes full, so that record is lost and
        // the second one is written.
        fs::rename(image, away);
        send(std::string(256, 'X'));
        fs::rename(away, image);
        send(std::string(256, 'Y'));
        // A new position and a successful read come between the failure and the question, and
        // neither may wipe out the error.
        listen(4);
        send(std::string("\0\x01", 2));
        EXPECT_EQ(talk(2, 1).size(), 1u);
        EXPECT_EQ(status(), 29) << "also when something else went well";
        listen(command);
        send(std::string(256, 'Z'));
        EXPECT_EQ(status(), 0) << "it was told before";
    }
}

// Its user cannot see that the drive is busy.
TEST_F(Hp75Devices, DriveSparesWhatItsUserTouchesWhileItWrites) {
    const std::string other = folder / "OTHER.DAT";
    fs::copy_file(image, other);
    listen(4);
    send(std::string("\0\x01", 2));
    listen(2);
    send(std::string(100, 'X'));
    // Record 1 has 100 of its 256 bytes at this point. Choosing the same image again must keep
    // them, and the protection is off again before the other 156 bytes complete the record.
    for (const bool is_protected : {true, false}) drive.set_image(image, is_protected);
    send(std::string(156, 'X'));
    EXPECT_EQ(content().substr(0, 512), std::string(256, 'a') + std::string(256, 'X'));
    EXPECT_EQ(status(), 0);
    listen(2);
    send(std::string(100, 'Y'));
    // Here the disc is really taken out, so the 100 bytes in the buffer belong to no medium any
    // more. Together with the next 300 they would fill a record, which must not land on the other
    // disc.
    drive.set_image("", false);
    drive.set_image(other, false);
    send(std::string(300, 'Y'));
    EXPECT_EQ(read_whole(other, 9999)->substr(0, 256), std::string(256, 'a'));
    EXPECT_EQ(status(), 29);
    // A new write command ends this state, and the drive writes again.
    listen(2);
    send(std::string(256, 'Z'));
    EXPECT_EQ(status(), 0);
}

// A data file changes in its middle, and over the end of a record.
TEST_F(Hp75Devices, DriveChangesPartsOfRecords) {
    listen(4);
    send(std::string("\0\x01", 2));
    listen(3);
    // The position within the record becomes byte 254, so X and Y take the last two bytes of
    // record 1 and Z the first byte of record 2.
    send("\xFE");
    listen(6);
    send("XYZ", true);
    EXPECT_EQ(content(), std::string(256, 'a') + std::string(254, 'b') + "XYZ" +
                             std::string(255, 'c') + std::string(256, 'd'));
    // The answer is the record in two bytes and then the byte within it: record 2, byte 1.
    EXPECT_EQ(talk(3), std::string("\0\x02\x01", 3));
    listen(10);
    EXPECT_EQ(talk(3), std::string("\0\x02\0", 3)) << "another buffer begins at its first byte";
}

TEST_F(Hp75Devices, DriveRefusesWhatItCannotDo) {
    listen(4);
    // 0xFA00 is 64000, one more than the last record that the drive names for an image without a
    // header.
    send(std::string("\xFA\0", 2));
    EXPECT_EQ(status(), 28);
    drive.set_image(folder / "NONE.DAT", false);
    // The answer does not matter here, since it is the reading that finds the missing file and
    // sets the error.
    talk(2, 1);
    EXPECT_EQ(status(), 24);
    drive.set_image("", false);
    talk(2, 1);
    EXPECT_EQ(status(), 20);
    // What cannot be a medium, and a file whose first record cannot be read.
    for (const char* file : {"/dev/zero", "/proc/self/mem"}) {
        drive.set_image(file, false);
        talk(2, 1);
        EXPECT_EQ(status(), 24) << file;
    }
}

TEST_F(Hp75Devices, DriveEndsAtTheLastRecordOfAll) {
    std::ofstream(image, std::ios::binary) << "\xEB \x90 of another system";
    // This makes 65536 records, as many as a number of two bytes can tell apart. After 65535 such
    // a number would go back to 0, and the first record would be overwritten.
    fs::resize_file(image, 65536 * 256);
    const auto go_to_last = [&] {
        listen(4);
        send("\xFF\xFF");
    };
    go_to_last();
    // The last record gives 256 of these bytes. The other 44 lie behind the end and are answered
    // all the same.
    EXPECT_EQ(talk(2, 300).size(), 300u);
    listen(2);
    send(std::string(256, 'X'));
    EXPECT_EQ(status(), 28) << "reading has passed the end";
    go_to_last();
    listen(2);
    // Y fills the last record, and Z has no place left.
    send(std::string(256, 'Y') + std::string(256, 'Z'));
    EXPECT_EQ(status(), 28);
    const std::string all = read_whole(image, 17 << 20).value();
    EXPECT_EQ(all.size(), 65536u * 256);
    EXPECT_EQ(all[0], '\xEB') << "it does not begin again";
    EXPECT_EQ(all.back(), 'Y');
}

TEST_F(Hp75Devices, DriveGoesOnFromASavedState) {
    listen(4);
    send(std::string("\0\x01", 2));
    EXPECT_EQ(talk(2, 100), std::string(100, 'b'));
    const auto block = drive.save();
    hp75_drive other("HDRIVE1");
    // The state is taken both before an image is chosen and after it, and must load each time.
    ASSERT_TRUE(other.load(block));
    other.set_image(image, false);
    ASSERT_TRUE(other.load(block));
    drive = other;
    // The answer was cut within record 1, so both bytes fetched here still come from that record.
    EXPECT_EQ(drive.frame(drive.frame(0x560)), 'b');
    auto damaged = block;
    // A block with a value out of range is refused, and so is the block of another kind of device.
    damaged[22] = 200;
    EXPECT_FALSE(other.load(damaged));
    EXPECT_FALSE(hp75_doslink().load(block));
}

TEST_F(Hp75Devices, DoslinkReadsAndWritesFiles) {
    const std::string out = folder / "OUT.DAT";
    hp75_doslink link;
    link.set_files(image, out);
    // No address is given out after this frame, so the DOSLINK answers at 29: 0x420 + 29 = 0x43D
    // to listen and 0x440 + 29 = 0x45D to talk.
    link.frame(0x49A);
    link.frame(0x43D);
    for (const char c : std::string("Hello")) link.frame(static_cast<uint16_t>(c));
    // The link is still open here, so every byte must have reached the file without waiting for an
    // end.
    std::ifstream written(out);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(written), {}), "Hello");
    link.frame(0x45D);
    uint16_t frame = link.frame(0x560);
    size_t count = 0;
    for (; frame < 0x400; frame = link.frame(frame)) ++count;
    EXPECT_EQ(count, 1024u);
    EXPECT_EQ(link.frame(0x560), 0x540) << "the file has been read";
    // The end of the file is not final: bytes that are added later are sent from where reading had
    // stopped. Only clear goes back to the first byte.
    std::ofstream(image, std::ios::app) << "more";
    EXPECT_EQ(link.frame(0x560), 'm');
    link.clear();
    EXPECT_EQ(link.frame(0x560), 'a');
}

TEST_F(Hp75Devices, DoslinkWritesANewFileWhenItsOwnWasTakenAway) {
    const std::string out = folder / "OUT.DAT", kept = folder / "KEPT.DAT";
    hp75_doslink link;
    link.set_files("", out);
    link.frame(0x49A);
    link.frame(0x43D);
    const auto send = [&](std::string_view bytes) {
        for (const char c : bytes) link.frame(static_cast<uint16_t>(c));
    };
    send("one");
    // Opening it this way empties the file, so the next byte must go behind what is there now and
    // not to the place where the link had stopped.
    std::ofstream(out) << "notes, ";  // an editor that writes into the same file
    send("1");
    // The link goes by the name and not by the file it once opened, so "two" starts a new file and
    // the renamed one stays as it is.
    fs::rename(out, kept);
    send("two");
    EXPECT_EQ(read_whole(kept, 9), "notes, 1");
    EXPECT_EQ(read_whole(out, 9), "two");
    fs::remove(out);
    std::ofstream(out) << "own, ";
    send("more");
    EXPECT_EQ(read_whole(out, 9), "own, more");
}

TEST_F(Hp75Devices, DoslinkWaitsForRoomOnTheDisk) {
    const std::string out = folder / "OUT.DAT";
    const auto let_files_have = [](rlim_t bytes) {
        // Only the soft limit changes. The hard one stays open so that the limit can be raised
        // again, which matters because it holds for the whole process.
        const rlimit limit{bytes, RLIM_INFINITY};
        setrlimit(RLIMIT_FSIZE, &limit);
    };
    // This signal would end the process at the first write beyond the limit. When it is ignored,
    // the write just fails with an error.
    signal(SIGXFSZ, SIG_IGN);
    hp75_doslink link;
    const auto send = [&](std::string_view bytes) {
        link.frame(0x43D);
        for (const char c : bytes) link.frame(static_cast<uint16_t>(c));
    };
    const auto status = [&] {
        link.frame(0x45D);
        return link.frame(0x561);
    };
    const auto written = [&] { return read_whole(out, 2 << 20).value_or(""); };
    link.set_files("", out);
    link.frame(0x49A);
    // Only "one, " fits. The DOSLINK keeps the other ten bytes and writes them when write is
    // called with room on the disk.
    let_files_have(5);
    send("one, two, three");
    EXPECT_TRUE(link.trouble().starts_with("DOSLINK cannot write to " + out + ": File too large."));
    EXPECT_EQ(status(), 25);
    let_files_have(RLIM_INFINITY);
    link.write();
    EXPECT_EQ(written(), "one, two, three");
    EXPECT_EQ(link.trouble(), "");
    EXPECT_EQ(status(), 0);

    // The file has just these 15 bytes, so nothing more fits and all that follows has to wait.
    let_files_have(15);
    // The DOSLINK keeps 1 MiB at most, and the one byte more is lost. From then on it takes
    // nothing, even with room on the disk, since "a gap" would otherwise follow where a byte is
    // missing.
    send(std::string((1 << 20) + 1, 'x'));
    let_files_have(RLIM_INFINITY);
    send("a gap");
    link.write();
    EXPECT_EQ(written(), "one, two, three" + std::string(1 << 20, 'x'));
    EXPECT_EQ(
        link.trouble(),
        "DOSLINK could not write all that the HP-75 has sent: the end is missing in " + out + ".");
    // This drops the trouble and begins the file anew, which is why only "again" is in it.
    link.clear();
    send("again");
    EXPECT_EQ(written(), "again");
    EXPECT_EQ(link.trouble(), "");

    // "again" already fills the five bytes, so the whole of the next text waits and moves to the
    // file chosen after it.
    let_files_have(5);
    send(" and more");
    const std::string other = folder / "OTHER.DAT";
    link.set_files("", other);
    let_files_have(RLIM_INFINITY);
    link.write();
    EXPECT_EQ(written(), "again");
    EXPECT_EQ(read_whole(other, 99), " and more") << "chosen instead of the one that was full";
}

TEST_F(Hp75Devices, PrinterPrintsLines) {
    std::vector<std::string> lines;
    hp75_printer printer;
    printer.print = [&](const std::string& line) { lines.push_back(line); };
    printer.frame(0x581);
    printer.frame(0x421);
    // The 27 digits break after 24, the width of the paper. The form feed ends the line with 567
    // and adds an empty one.
    for (const char c : std::string("ab\r\n\n123456789012345678901234567\fx\n"))
        printer.frame(static_cast<uint16_t>(c));
    EXPECT_EQ(lines,
              (std::vector<std::string>{"ab", "", "123456789012345678901234", "567", "", "x"}));
}

// The drive had its address from a time when the printer had another one.
TEST_F(Hp75Machine, PrintsOnNoDiscThatComesBack) {
    const fs::path image = fs::path(testing::TempDir()) / "hp75_comes_back.dat";
    std::ofstream(image) << "header";
    const auto use = [&](bool drive) {
        hp75_device_settings settings;
        settings.drives[0] = {drive, image, false};
        settings.printer = true;
        hp75_apply_devices(machine(), settings);
    };
    const auto send = [&](uint16_t frame) {
        // Each device gets the frame that the one before it passes on, as on a real loop.
        for (const auto& device : machine().hpil.devices) frame = device(frame);
    };
    const auto assign = [&] {
        // The first frame makes the devices forget their addresses, and the second counts from 1.
        // With the drive the printer gets 2, without it 1.
        for (const uint16_t frame : {0x49A, 0x581}) send(frame);
    };
    const auto take_away = [&] {
        use(false);
        assign();
    };
    for (const bool off_when_saved : {true, false}) {
        use(true);
        assign();
        if (off_when_saved) take_away();
        auto state = machine().devices.save();
        uint8_t& drives_address = state[22];
        EXPECT_EQ(drives_address, off_when_saved ? 0 : 0x81);
        drives_address = 0x81;  // as in older states
        sim = fresh();
        machine().devices.load(state);
        if (!off_when_saved) take_away();
        use(true);
        // Address 1 now belongs to the printer alone. A drive that still had its old 0x81 would
        // listen too, and 300 bytes are enough to fill a record and overwrite the image.
        send(0x421);
        for (int n = 0; n < 300; ++n) send('x');
        EXPECT_EQ(read_whole(image, 999), "header") << off_when_saved;
    }
    fs::remove(image);
}

// Another program may have made a new image under the same name.
TEST_F(Hp75Machine, KnowsTheSizeOfADiscThatIsChosenAgain) {
    const fs::path image = fs::path(testing::TempDir()) / "hp75_chosen_again.dat";
    hp75_device_settings settings;
    settings.drives[0] = {true, image, false};
    hp75_drive& drive = machine().devices.drives[0].device;
    // The second round is the real test: a drive that kept the size from the first image would
    // answer 9 where 19 is right.
    for (const char tracks : {10, 20}) {
        std::string header(256, '\0');
        header[0] = '\x80';
        header[21] = header[31] = header[35] = 1;
        header[27] = tracks;
        std::ofstream(image) << header;
        hp75_apply_devices(machine(), settings);
        for (const uint16_t frame : {0x581, 0x441, 0x4C7, 0x560}) drive.frame(frame);
        // The number has two bytes, and the high one is 0. Giving it back fetches the low one.
        EXPECT_EQ(drive.frame(0), tracks - 1) << "the last record";
    }
    fs::remove(image);
}

// From the keys to the paper: the small system finds the printer on the loop by itself.
TEST_F(Hp75Machine, PrintsItsLineAndNamesTheFirstDevice) {
    std::vector<std::vector<uint8_t>> paper;
    sim->chips.front()->message_callback = [&](chip&, chip_message message) {
        // std::get throws if the chip sends any other kind of message.
        paper.push_back(std::get<printed_line>(message).columns);
    };
    hp75_device_settings settings;
    // Only the second drive is on, and it needs no image to have its place as first on the loop.
    settings.drives[1].on = settings.printer = settings.doslink = true;
    hp75_apply_devices(machine(), settings);
    EXPECT_EQ(hp75_loop_names(machine()), ":D2,:PR,:DL");
    type("HI 75\r");
    run(0.5);
    EXPECT_EQ(shown(), "HDRIVE2");
    ASSERT_EQ(paper.size(), 1u);
    EXPECT_EQ(paper[0], hp75_line_dots("HI 75"));
}

}  // namespace
