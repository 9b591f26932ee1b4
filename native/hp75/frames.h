// The HP-IL messages that devices act on, by their frames.
#pragma once

#include <cstdint>

namespace hpil {

enum frame : uint16_t {
    sdc = 0x404,
    dcl = 0x414,
    lad = 0x420,
    unl = 0x43F,
    tad = 0x440,
    unt = 0x45F,
    sad = 0x460,
    ifc = 0x490,
    aau = 0x49A,
    ddl = 0x4A0,
    ddt = 0x4C0,
    eto = 0x540,
    ete = 0x541,
    nrd = 0x542,
    sda = 0x560,
    sst = 0x561,
    sdi = 0x562,
    sai = 0x563,
    aad = 0x580,
    aep = 0x5A0,
    aes = 0x5C0,
};

constexpr uint16_t service_request = 0x100;  // in data and identify frames
constexpr uint16_t end_of_data = 0x200;      // a data byte is the last one
constexpr uint16_t group = 0x7E0;            // of frames with a number in the five bits below

constexpr bool is_data(uint16_t in) { return in < 0x400; }
constexpr bool is_command(uint16_t in) { return in >> 8 == 4; }
constexpr bool is_ready(uint16_t in) { return in >> 8 == 5; }

}  // namespace hpil
