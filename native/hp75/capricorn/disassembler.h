// The Capricorn's instructions as text, a row at a time. How many bytes a literal has depends on
// the DRP instruction before it, so the decoder's state goes from row to row.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

struct capricorn_decoder {
    std::optional<int> arp, drp;
    int data_words = 0;  // that follow a call as its arguments
};

enum class capricorn_flow { plain, jump, conditional_jump, call, return_, data };

struct capricorn_row {
    uint16_t address = 0;
    std::vector<uint8_t> bytes;
    std::string text;
    capricorn_flow flow = capricorn_flow::plain;
    std::optional<uint16_t> target;
    uint16_t continues = 0;    // behind the instruction and its data words
    bool open_length = false;  // the literal's length is not known, as DRP is not
};

struct capricorn_source {
    std::function<uint8_t(uint16_t address)> read;
    std::function<std::optional<std::string>(uint16_t address)> name;  // may be none
};

capricorn_row cap_disassemble(const capricorn_source&, uint16_t address, capricorn_decoder&);

std::string cap_register_name(std::optional<int> number);
int cap_dr_length(std::optional<int> number);     // of an operand there; 0: not known
std::string cap_hex(unsigned value, int digits);  // with its "H"
