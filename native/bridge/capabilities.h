// What the open calculator has, which decides the menus that it gets.
#pragma once

struct qdq_app;

enum class qdq_capability {
    hp41,
    card_reader,  // the HP-65 always has one
    printer,
    hpil,
    infrared,
    printer_mode,  // a printer whose mode can be read
    program_library,
    program_view,
    nut_ram,
    hp75,
    hp75_screen,
};
bool qdq_has_capability(const qdq_app*, qdq_capability);
bool qdq_is_hp65(const qdq_app*);
