// What is on the HP-75's loop beside its screen: two drives, a printer, DOSLINK, and a drive of the
// program's own from which it loads files.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "hp75/loop_printer.h"
#include "hp75/storage.h"

struct hp75_device_settings {
    struct Drive {
        bool on = false;
        std::string image;
        bool write_protected = false;
        bool operator==(const Drive&) const = default;
    };
    std::array<Drive, 2> drives;
    bool printer = false, doslink = false;
    std::string doslink_input, doslink_output;
    bool operator==(const hp75_device_settings&) const = default;
};

struct hp75_devices {
    template <class Device>
    struct Place {
        Device device;
        bool on = false;
        bool restored =
            false;  // from a saved state: it goes on where it was when it is switched on
    };
    // Unless another device has got its address meanwhile: both would take what is sent there, and
    // a disc what is printed.
    template <class Device>
    bool goes_on(const Place<Device>& place) const {
        return place.on || (place.restored && !is_taken(place.device.loop_address()));
    }
    std::array<Place<hp75_drive>, 2> drives{{{hp75_drive("HDRIVE1")}, {hp75_drive("HDRIVE2")}}};
    Place<hp75_printer> printer;
    Place<hp75_doslink> doslink;
    std::optional<hp75_drive> loader;

    std::vector<uint8_t> save() const;
    void load(std::span<const uint8_t> blocks);

private:
    bool is_taken(uint8_t address) const;  // by a device on the loop
};
