/*
 * Puts the machine's devices on its HP-IL loop, applies the settings to them and packs their
 * states into blocks for a saved state. The devices live in hp75_machine; the loop holds only
 * functions that refer to them, so switching devices ends in hp75_rebuild_loop. hp75_devices::load
 * marks what it has restored, and the next hp75_apply_devices uses up that mark for the devices it
 * switches on.
 */
#include "hp75/loop.h"

#include <algorithm>

namespace {

constexpr size_t printer_block = hp75_printer::block_size, storage_block = hp75_storage::block_size;

// A device begins anew when it is switched on, but for one that a saved state has left as it was.
template <class Device>
void switch_device(const hp75_devices& all, hp75_devices::Place<Device>& place, bool on,
                   Device fresh) {
    if (on && !all.goes_on(place)) place.device = std::move(fresh);
    // The mark of a restored device is good for one switching on; while the device stays off, the
    // mark is kept.
    if (on) place.restored = false;
    place.on = on;
}

// The head of a drive that was restored stays where it is.
void set_image(hp75_devices::Place<hp75_drive>& place, const hp75_device_settings::Drive& wanted) {
    hp75_drive& drive = place.device;
    // Taken before the image goes in, so that a restored drive can get back what set_image may
    // change.
    const auto state = drive.save();
    drive.set_image(wanted.image, wanted.write_protected);
    if (place.restored) drive.load(state);
}

}  // namespace

void hp75_rebuild_loop(hp75_machine& m) {
    auto& loop = m.hpil.devices;
    loop.clear();
    const auto add = [&](auto& device) {
        // The function keeps a reference: a loader or screen that is destroyed or made anew needs
        // a rebuild before the next frame.
        loop.push_back([&device](uint16_t frame) { return device.frame(frame); });
    };
    hp75_devices& devices = m.devices;
    if (m.video) add(*m.video);
    for (auto& drive : devices.drives)
        if (drive.on) add(drive.device);
    if (devices.printer.on) add(devices.printer.device);
    if (devices.doslink.on) add(devices.doslink.device);
    if (devices.loader) add(*devices.loader);
}

void hp75_apply_devices(hp75_machine& m, const hp75_device_settings& settings) {
    hp75_devices& devices = m.devices;
    // A fresh printer has no print function, so the present one is set aside and put back after
    // the switching.
    const auto print = std::move(devices.printer.device.print);
    switch_device(devices, devices.printer, settings.printer, hp75_printer());
    devices.printer.device.print = print;
    switch_device(devices, devices.doslink, settings.doslink, hp75_doslink());
    if (!settings.doslink) devices.doslink.device.clear();  // the new files may be others'
    devices.doslink.device.set_files(settings.doslink_input, settings.doslink_output);
    // Last: older states also have addresses of devices that were off, and a disc has more to lose.
    for (size_t n = 0; n < devices.drives.size(); ++n) {
        const auto& wanted = settings.drives[n];
        auto& place = devices.drives[n];
        if (wanted.on) {
            if (!devices.goes_on(place)) {
                place.device = hp75_drive(n ? "HDRIVE2" : "HDRIVE1");
                // Otherwise set_image would load the state from before the image into the new
                // drive.
                place.restored = false;
            }
            set_image(place, wanted);
            place.restored = false;
        }
        place.on = wanted.on;
    }
    hp75_rebuild_loop(m);
}

bool hp75_set_loader(hp75_machine& m, const std::optional<std::string>& image) {
    if (image && m.hpil.outside) return false;
    m.devices.loader.reset();
    if (image) m.devices.loader.emplace("LOADER").set_image(*image, true);
    // Needed also when the loader only goes, for the old list still refers to it.
    hp75_rebuild_loop(m);
    return true;
}

std::string hp75_loop_names(const hp75_machine& m) {
    const hp75_devices& devices = m.devices;
    // In the same order as hp75_rebuild_loop; the loader gets no name here.
    const std::pair<bool, const char*> all[] = {
        {m.video.has_value(), ":TV"}, {devices.drives[0].on, ":D1"}, {devices.drives[1].on, ":D2"},
        {devices.printer.on, ":PR"},  {devices.doslink.on, ":DL"},
    };
    std::string names;
    for (const auto& [on, name] : all)
        if (on) names += (names.empty() ? "" : ",") + std::string(name);
    return names;
}

// Without the assigned bit an address belongs to nobody: 4, which the printer has after AAU, gives
// false even while the printer is on.
bool hp75_devices::is_taken(uint8_t address) const {
    constexpr uint8_t assigned = 0x80;
    const auto has = [=](const auto& place) {
        return place.on && place.device.loop_address() == address;
    };
    return (address & assigned) &&
           (has(drives[0]) || has(drives[1]) || has(printer) || has(doslink));
}

std::vector<uint8_t> hp75_devices::save() const {
    std::vector<uint8_t> blocks;
    const auto add = [&]<class Device>(const Place<Device>& place, const Device& fresh) {
        // A device that does not go on is saved as a new one, so the blocks keep their places:
        // printer, two drives, doslink.
        const auto block = goes_on(place) ? place.device.save() : fresh.save();
        blocks.insert(blocks.end(), block.begin(), block.end());
    };
    add(printer, hp75_printer());
    for (const auto& drive : drives) add(drive, hp75_drive(""));
    add(doslink, hp75_doslink());
    return blocks;
}

// A block that a device refuses leaves it as it was.
void hp75_devices::load(std::span<const uint8_t> blocks) {
    // Too few bytes change nothing; those beyond the last block are ignored.
    if (blocks.size() < printer_block + 3 * storage_block) return;
    printer.restored = printer.device.load(blocks.first(printer_block));
    const auto block = [&](size_t n) {
        return blocks.subspan(printer_block + n * storage_block, storage_block);
    };
    drives[0].restored = drives[0].device.load(block(0));
    drives[1].restored = drives[1].device.load(block(1));
    doslink.restored = doslink.device.load(block(2));
}
