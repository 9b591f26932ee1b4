// The devices on an HP-75's HP-IL loop. Included by qdq.h.
#pragma once

#include <array>
#include <string>
#include <vector>

struct qdq_app;

struct qdq_hpil_devices {
    struct Drive {
        bool on = false;  // the loop
        std::string image;
        bool write_protected = false;
        bool operator==(const Drive&) const = default;
    };
    std::array<Drive, 2> drives;
    bool printer = false, doslink = false;
    std::string doslink_input, doslink_output;
    bool operator==(const qdq_hpil_devices&) const = default;
};

// Of HP-75s that are opened from now on.
void qdq_hpil_devices_defaults(const qdq_hpil_devices&);
qdq_hpil_devices qdq_hpil_devices_get(const qdq_app*);         // without a calculator, the defaults
void qdq_hpil_devices_set(qdq_app*, const qdq_hpil_devices&);  // which become the defaults, too

// The calculator goes without, for another window has the file.
bool qdq_hpil_drive_refused(const qdq_app*, int drive);
bool qdq_hpil_doslink_refused(const qdq_app*);
void qdq_hpil_doslink_clear(qdq_app*);  // its files begin again
// Why its output has not all that the HP-75 has sent, in words for the user, or nothing.
std::string qdq_hpil_doslink_trouble(const qdq_app*);

struct qdq_disc_check {
    bool usable = false;
    std::string text;  // what the image holds, or why no drive can use it
};
qdq_disc_check qdq_hpil_check_image(const std::string& path);
std::vector<std::string> qdq_hpil_media();  // for new images
// Why there is no new image, in words for the user, or nothing.
std::string qdq_hpil_new_image(const std::string& path, size_t medium);
