// What is plugged into an HP-75. Included by qdq.h. Changes return why they are refused, in words
// for the user, or nothing.
#pragma once

#include <string>
#include <vector>

struct qdq_app;

struct qdq_hp75_module {
    std::string file, name;
};
// Those that the calculator's folder of ROMs has.
std::vector<qdq_hp75_module> qdq_hp75_modules(const qdq_app*);

std::string qdq_hp75_port_label(const qdq_app*, int port);  // 1 to 3; "Empty", or what is in it
bool qdq_hp75_port_has_diagnostic(const qdq_app*, int port);
bool qdq_hp75_is_diagnostic(const std::string& file);
// A path, or the name of a file among the ROMs; empty takes the module out.
std::string qdq_hp75_port_change(qdq_app*, int port, const std::string& file);

bool qdq_hp75_ram_module(const qdq_app*);
std::string qdq_hp75_ram_change(qdq_app*, bool present);

bool qdq_hp75_pod_available(const qdq_app*);
int qdq_hp75_pod(const qdq_app*);  // its memory in KB; 0: there is none
std::string qdq_hp75_pod_change(qdq_app*, int kb);
