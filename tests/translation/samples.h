// Programs as people wrote them, for proofs and for measuring.
#pragma once

#include <ostream>
#include <string_view>
#include <vector>

#include "listing/program.h"

struct sample {
    const char* name;
    const char* model;
    const char* commands;  // see written(); "SLOTB" begins a slot of the HP-95C
    const char* targets;   // where it must arrive

    qd_program program() const;

    friend std::ostream& operator<<(std::ostream& out, const sample& s) {
        return out << s.name << " (" << s.model << ")";
    }
};

const std::vector<sample>& samples();
