// The memory of an HP-41 or a Voyager, and reports on what is in it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct qdq_app;

// Each says in a few words why it could not; nothing when it could.
std::string qdq_mem_read_register(qdq_app*, int address, uint64_t& value);
std::string qdq_mem_write_register(qdq_app*, int address, uint64_t value);
std::string qdq_mem_flag_read(qdq_app*, int flag, bool& set);
std::string qdq_mem_flag_write(qdq_app*, int flag, bool set);
std::string qdq_mem_alpha_read(qdq_app*, std::string& text);
std::string qdq_mem_alpha_write(qdq_app*, const std::string& text);

struct qdq_nut_ram_row {
    int depth = 0;
    char kind = 'G';   // G group, R register, E empty ones, M a module's RAM page, W words of it
    int address = -1;  // of a register
    std::string place, data, text;
    bool operator==(const qdq_nut_ram_row&) const = default;
};
std::vector<qdq_nut_ram_row> qdq_nut_ram_map(qdq_app*);
// Seven bytes in hexadecimal. False with the reason.
bool qdq_nut_ram_set(qdq_app*, int address, const std::string& bytes, std::string& error);

// What is in the pages of an HP-41's ROM: in full, or a line each.
std::string qdq_module_text(qdq_app*, bool full);
