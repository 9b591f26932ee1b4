// Which modules fit into which port of an HP-41, and why others do not. Nothing here changes the
// calculator.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sim.h"

// What a module file says of itself; texts are plain ASCII.
struct qd_port_module {
    bool present = false;  // false: an empty port
    std::string part;      // its part number, if any
    std::string title;
    int hardware = 0;      // as in engine/modules.h
    int mem_modules = 0;   // memory modules that are in it
    int xmem_modules = 0;  // extended memory modules that are in it
    int page_count = 0;
    int fixed_port = 0;  // the only port that it fits into; 0: any
    int last_port = 0;   // of its fixed pages: above a RAMBOX it fits there, too
    std::string file_name;
};
using qd_port_table = std::array<qd_port_module, 4>;  // port 1 first

enum hp41_model { hp41_unknown, hp41_c, hp41_cv, hp41_cx };
hp41_model qd_hp41_model_of(std::string_view model_name);  // "41c", "41cv", "41cx"

// None when this is no module file. A file is read again only when it has changed.
std::optional<qd_port_module> qd_port_module_read(const std::string& path);
// What is plugged in; none for other calculators.
std::optional<qd_port_table> qd_ports_current(sim_handle&);

std::string qd_port_module_label(const qd_port_module&);  // for people; "Empty" for an empty port
bool qd_same_module(const qd_port_module&, const qd_port_module&);

// Printer, HP-IL and infrared printer exclude each other. The port of the first module that does
// not go with the candidate, with the reason; 0 when there is none. The target port is not looked
// at: the candidate takes its place.
int qd_ports_peripheral_conflict(const qd_port_table&, const qd_port_module& candidate,
                                 int target_port, std::string& error);
// Whether these modules can be plugged in together, and whether the candidate can take the place of
// what is in the port. False with the reason.
bool qd_ports_valid(hp41_model, const qd_port_table&, std::string& error);
bool qd_port_accepts(hp41_model, const qd_port_table&, int port, const qd_port_module& candidate,
                     std::string& error);
// The reason when a module needs a page inside the calculator that is taken.
std::optional<std::string> qd_port_module_fixed_page_in_use(sim_handle&, const std::string& path);

// Ports in which modules get the memory that they would get one after another, wherever they are
// plugged in; `taken` are blocks as in engine/hp41_ram.h. As many as possible keep the port that
// they prefer. None when there is no such layout.
struct qd_port_layout {
    int moved = 0;           // modules away from the port that they prefer
    std::vector<int> ports;  // for each module
};
std::optional<qd_port_layout> qd_ports_for_count_layout(std::span<const qd_port_module>,
                                                        std::span<const int> preferred,
                                                        unsigned taken);
