// The bus that RAM registers and peripherals share. A peripheral answers while its address is
// selected; a RAM register at the same time is a conflict, which RAM wins.
#include <cstdio>

#include "base/log.h"
#include "base/text.h"
#include "engine/nut/nut.h"

namespace {

// A program that meets a fault meets it again and again.
template <class... T>
void report(nut_reg& r, const char* format, T... values) {
    if (r.reported[r.prev_pc]) return;
    r.reported[r.prev_pc] = true;
    report_once(stdout, format_text(format, values...));
}

void read_ram(nut_reg& r) {
    const auto read = r.ram_read_fn[r.ram_addr];
    r.c = read ? read(r, r.ram_addr) : r.ram[r.ram_addr];
}

void write_ram(nut_reg& r) {
    if (const auto write = r.ram_write_fn[r.ram_addr])
        write(r, r.ram_addr, r.c);
    else
        r.ram[r.ram_addr] = r.c;
}

void select_register(nut_reg& r, int n) {
    r.ram_addr = static_cast<uint16_t>((r.ram_addr & ~0xF) | n);
}

}  // namespace

void op_read_reg_n(sim_handle& sim, nut_reg& r, int word) {
    const int n = word >> 6;
    if (n) select_register(r, n);  // READ 0 reads where DADD points
    r.c = 0;
    const auto read = r.peripheral[r.pf_addr].rd_n;
    const bool handled = read && read(sim, r, n);
    const bool present = r.ram_present[r.ram_addr];
    if (present && handled)
        report(r, "warning: conflicting read RAM %03x PF %02x reg %01x\n", r.ram_addr, r.pf_addr,
               n);
    if (present)
        read_ram(r);
    else if (!handled)
        report(r, "warning: stray read RAM %03x PF %02x reg %01x\n", r.ram_addr, r.pf_addr, n);
}

void op_write_reg_n(sim_handle& sim, nut_reg& r, int word) {
    const int n = word >> 6;
    select_register(r, n);
    const auto write = r.peripheral[r.pf_addr].wr_n;
    const bool handled = write && write(sim, r, n);
    if (!r.ram_present[r.ram_addr]) return;
    if (handled)
        report(r, "warning: conflicting write RAM %03x PF %02x reg %01x\n", r.ram_addr, r.pf_addr,
               n);
    write_ram(r);
}

void op_c_to_data(sim_handle& sim, nut_reg& r, int) {
    const auto write = r.peripheral[r.pf_addr].wr;
    const bool handled = write && write(sim, r);
    if (!r.ram_present[r.ram_addr]) return;
    if (handled) report(r, "warning: conflicting write RAM %03x PF %02x\n", r.ram_addr, r.pf_addr);
    write_ram(r);
}

uint64_t nut_ram_read_zero(const nut_reg&, int) { return 0; }
void nut_ram_write_ignore(nut_reg&, int, uint64_t) {}
