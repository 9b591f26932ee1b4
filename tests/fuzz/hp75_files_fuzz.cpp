// Damaged discs and files for the HP-75: they are described, read and served by a drive, whose
// frames come in any order. What is accepted must hold together.
//
//   fuzz_hp75_files SECONDS [FIRST]   tries the inputs from number FIRST on
//
// The sanitizers end the program at a fault; the number of its input was printed last.
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>

#include "hp75/lif.h"
#include "hp75/load_files.h"
#include "hp75/loop.h"

namespace {
using generator = std::mt19937_64;

void check(bool good, const char* what) {
    if (good) return;
    std::puts(what);
    std::abort();
}

// Builds a disc of 20 to 59 records with up to eleven files. Their names come from F0 to F29, so
// two files may ask for the same one.
std::vector<uint8_t> some_disc(generator& random) {
    constexpr uint16_t types[] = {0xE088, 0xE089, 0xE052, 0x0001, 0xE080, 0xE214};
    const uint32_t records = 20 + random() % 40;
    auto volume = lif_volume::create(records, 1 + random() % 4, "FUZZ", {});
    for (size_t count = random() % 12; count; --count) {
        std::vector<uint8_t> content(random() % 700);
        for (uint8_t& byte : content) byte = static_cast<uint8_t>(random() % 90);
        // Bytes 2 and 3 get the length without the first 18 bytes, low byte first. For 318 bytes
        // that is 300, or 0x12C, stored as 0x2C and 0x01. Shorter contents keep their random
        // bytes.
        if (content.size() > 18) {
            content[2] = static_cast<uint8_t>(content.size() - 18);
            content[3] = static_cast<uint8_t>((content.size() - 18) >> 8);
        }
        // What add returns is not looked at: a file that it refuses is no reason to give up the
        // disc.
        volume.add({.name = "F" + std::to_string(random() % 30),
                    .type = types[random() % std::size(types)]},
                   content);
    }
    return volume.image();
}

// Changes up to seven bytes in place and, one time in four, also the length. The vector may end up
// empty, so callers must be ready for that.
void damage(std::vector<uint8_t>& bytes, generator& random) {
    constexpr uint8_t telling[] = {0, 1, 0x7F, 0x80, 0xFF, ' ', 'B', '0'};
    for (size_t changes = random() % 8; changes && !bytes.empty(); --changes) {
        // Two changes in three fall into the first 1200 bytes, where a LIF disc usually has its
        // header and directory; the others may fall anywhere.
        const size_t most = random() % 3 ? std::min<size_t>(bytes.size(), 1200) : bytes.size();
        bytes[random() % most] =
            random() & 1 ? telling[random() % std::size(telling)] : static_cast<uint8_t>(random());
    }
    // The new length lies between 0 and 299 bytes more than the old one. Added bytes are zero, and
    // the 300 also keeps the divisor from being zero for an empty vector.
    if (random() % 4 == 0) bytes.resize(random() % (bytes.size() + 300));
}

// Reads the bytes as a disc and, if that works, adds a file and reads the resulting image afresh.
// A refusal at the first reading or by add ends the test without a fault.
void try_volume(const std::vector<uint8_t>& bytes, generator& random) {
    std::string why;
    auto volume = lif_volume::read(bytes, why);
    if (!volume) return;
    // This copy keeps the list as it was before the add, for the comparison of the counts below.
    const auto files = volume->files();
    for (const lif_file& file : files)
        check(volume->content(file).size() == file.records * lif_record, "content");
    const std::vector<uint8_t> added(random() % 2000, 'x');
    if (!volume->add({.name = "ADDED", .type = 0xE052}, added).empty()) return;
    const auto again = lif_volume::read(volume->image(), why);
    check(again && again->files().size() == files.size() + 1,
          "the disc is damaged by another file");
    // Contents come back in whole records and so may be longer than what was added; only the
    // beginning is compared.
    for (const lif_file& file : again->files())
        if (file.name == "ADDED")
            check(std::equal(added.begin(), added.end(), again->content(file).begin()), "added");
}

// Puts the same image into both drives and sends 300 frames, a quarter of them on average from the
// usual ones, the others from wider ranges up to all 11 bits.
void try_drive(const std::string& image, generator& random) {
    hp75_machine m;
    hp75_device_settings settings;
    settings.drives = {{{true, image, false}, {true, image, true}}};
    settings.printer = settings.doslink = true;
    settings.doslink_input = image;
    hp75_apply_devices(m, settings);
    m.hpil.write(0, 0x80);
    for (int n = 0; n < 300; ++n) {
        constexpr uint16_t usual[] = {0x49A, 0x490, 0x581, 0x421, 0x441, 0x422, 0x442, 0x560,
                                      0x561, 0x562, 0x563, 0x542, 0x43F, 0x45F, 0x414, 0x200};
        const size_t kind = random() % 4;
        const uint16_t frame = kind == 0   ? usual[random() % std::size(usual)]
                               : kind == 1 ? static_cast<uint16_t>(0x4A0 + random() % 0x40)
                               : kind == 2 ? static_cast<uint16_t>(random() % 0x400)
                                           : static_cast<uint16_t>(random() % 0x800);
        m.hpil.write(0, static_cast<uint8_t>(0x80 | (random() & 0x30)));
        // The upper three bits of the frame go to bits 5 to 7 of register 1 and the lower eight to
        // register 2. 0x49A is sent as 0x80 and 0x9A.
        m.hpil.write(1, static_cast<uint8_t>(frame >> 3 & 0xE0));
        m.hpil.write(2, static_cast<uint8_t>(frame));
        m.hpil.read(static_cast<int>(random() % 8));
        // About one frame in fifty is followed by loading a damaged save, and the remaining frames
        // meet whatever the devices made of it.
        if (random() % 50) continue;
        auto saved = m.devices.save();
        damage(saved, random);
        m.devices.load(saved);
    }
}

}  // namespace

int main(int count, char** arguments) {
    const double seconds = count > 1 ? std::atof(arguments[1]) : 10;
    uint64_t number = count > 2 ? std::strtoull(arguments[2], nullptr, 10) : 0;
    const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
    // abort need not write out what is buffered. With line buffering the last number and the
    // message of check get out even into a pipe or file.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    namespace fs = std::filesystem;
    // The process number lets several runs work side by side without sharing a file.
    const fs::path path = fs::temp_directory_path() / ("fuzz-" + std::to_string(getpid()) + ".lif");
    for (; std::chrono::steady_clock::now() < end; ++number) {
        generator random(number);
        // Without FIRST only every thousandth number is shown. If 3000 came last, the fault lies
        // in 3000 to 3999, and a run with FIRST 3000 prints each number up to it.
        if (count > 2 || number % 1000 == 0)
            std::printf("%llu\n", static_cast<unsigned long long>(number));
        auto bytes = some_disc(random);
        if (random() % 4 == 0) bytes.erase(bytes.begin(), bytes.begin() + 512);  // a file alone
        damage(bytes, random);
        try_volume(bytes, random);
        // The stream is a temporary that closes at the end of this statement, so the file is
        // complete before it is read.
        std::ofstream(path, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()),
                   static_cast<std::streamsize>(bytes.size()));
        lif_describe(path);
        std::string why;
        if (const auto set = hp75_read_files(path, why)) {
            check(!set->files.empty(), "an empty set");
            std::vector<hp75_file> chosen;
            for (const hp75_file& file : set->files)
                if (file.loadable) chosen.push_back(file);
            // The list may be empty here, when none of the files is loadable.
            hp75_write_loader(path, chosen);
        } else {
            check(!why.empty(), "refused without a reason");
        }
        if (random() % 4 == 0) try_drive(path, random);
    }
    // A run that aborts does not get here and leaves its file behind.
    fs::remove(path);
    std::printf("%llu inputs\n", static_cast<unsigned long long>(number));
}
