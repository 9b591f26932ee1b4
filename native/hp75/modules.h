// What the user changes in the HP-75's ports. As a real one must be, the machine is turned off for
// it and on again.
#pragma once

#include <array>
#include <string>

struct qdq_app;

struct hp75_known_module {
    const char* file;
    const char* name;
};
constexpr std::array<hp75_known_module, 7> hp75_known_modules{{
    {"MATH.BIN", "Math ROM"},
    {"IOROM.BIN", "I/O ROM"},
    {"VISICALC.BIN", "VisiCalc"},
    {"FORMAT75.BIN", "Text Formatter"},
    {"SURVEY.BIN", "Surveying"},
    {"PLOTTER.BIN", "Plotter"},
    {"DIAG75.BIN", "Diagnostic ROM"},
}};

bool qd_hp75_module_available(const qdq_app&, size_t known);  // its file is among the ROMs
bool qd_hp75_pod_available(const qdq_app&);
bool qd_hp75_ram_module(const qdq_app&);
int qd_hp75_pod(const qdq_app&);                           // its memory in KB; 0: there is none
std::string qd_hp75_port_label(const qdq_app&, int port);  // "Empty", or what is in it
bool qd_hp75_has_diagnostic(const qdq_app&, int port);     // it runs the Diagnostic ROM from there

// Each returns why it is refused, in words for the user, or nothing.
std::string qd_hp75_port_change(qdq_app&, int port, const std::string& file);  // "": take it out
std::string qd_hp75_ram_change(qdq_app&, bool present);
std::string qd_hp75_pod_change(qdq_app&, int kb);
