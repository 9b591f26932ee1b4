// ROM banks, and the data registers with the chips that answer among them.
#include <algorithm>

#include "engine/debug.h"
#include "engine/woodstock/woodstock.h"

namespace {

// The banks lie one after another in a single array. Nothing is checked here, so callers must ask
// valid_rom first.
size_t rom_index(int bank, int address) {
    return static_cast<size_t>(bank * woodstock_rom_size + address);
}

bool valid_rom(int bank, int address) {
    return bank >= 0 && bank < woodstock_rom_banks && address >= 0 && address < woodstock_rom_size;
}

// Each page has a set of bits, one for each bank, which woodstock_write_rom fills in.
bool bank_loaded(const woodstock_state& r, int bank, int page) {
    return r.page_banks[static_cast<size_t>(page)] >> bank & 1;
}

// The word replaces only the low digit of the address: with 0x25 selected, operand 7 selects 0x27.
// The new address stays selected for a following "c -> data" or "data -> c".
void select_register(woodstock_state& r, int word) {
    r.ram_addr = static_cast<uint8_t>((r.ram_addr & 0xF0) | word >> 6);
}

bool traces_ram(const sim_handle& sim) { return sim_get_debug_flag(sim, debug_flag_ram_trace); }

// The digits are shown from the right one on.
void trace(sim_handle& sim, const woodstock_state& r, const char* transfer, int n, uint64_t reg) {
    if (!traces_ram(sim)) return;
    // The transfer's name is itself a format. Those without a "%d" make no use of n.
    log_printf(sim, transfer, n);
    log_printf(sim, ", addr 0x%02x  data ", r.ram_addr);
    for (int i = 0; i < 14; ++i) log_printf(sim, "%x", static_cast<unsigned>(digit_of(reg, i)));
    log_printf(sim, "\n");
    log_send(sim);
}

void write_c(sim_handle& sim, woodstock_state& r, const char* name, const char* traced, int n) {
    if (!r.ram_present[r.ram_addr])
        return woodstock_complain(sim, r, "%s: address 0x%02x out of range, pc %05o\n", name,
                                  r.ram_addr, r.prev_pc);
    trace(sim, r, traced, n, r.c);
    // A port with a write function takes the place of the memory cell, which then keeps its old
    // content.
    if (const auto write = r.port[r.ram_addr].write)
        write(sim, r);
    else
        r.ram[r.ram_addr] = r.c;
}

void read_c(sim_handle& sim, woodstock_state& r, const char* name, const char* traced, int n) {
    if (!r.ram_present[r.ram_addr]) {
        // A missing register still gives C a defined value, 0, before the complaint.
        r.c = 0;
        return woodstock_complain(sim, r, "%s: address 0x%02x out of range, loading 0, pc %05o\n",
                                  name, r.ram_addr, r.prev_pc);
    }
    trace(sim, r, traced, n, r.ram[r.ram_addr]);
    if (const auto read = r.port[r.ram_addr].read)
        read(sim, r);
    else
        r.c = r.ram[r.ram_addr];
}

}  // namespace

void op_c_to_data(sim_handle& sim, woodstock_state& r, int) {
    write_c(sim, r, "c -> data", "C -> DATA", 0);
}
void op_data_to_c(sim_handle& sim, woodstock_state& r, int) {
    read_c(sim, r, "data -> c", "DATA -> C", 0);
}
void op_c_to_register(sim_handle& sim, woodstock_state& r, int word) {
    select_register(r, word);
    write_c(sim, r, "c -> register", "C -> REGISTER %d", word >> 6);
}
void op_register_to_c(sim_handle& sim, woodstock_state& r, int word) {
    select_register(r, word);
    read_c(sim, r, "register -> c", "REGISTER -> C %d", word >> 6);
}

// The two lowest digits of C form the whole address. This is how a program reaches another block
// of sixteen, since the register instructions change only the low digit.
void op_c_to_data_address(sim_handle& sim, woodstock_state& r, int) {
    r.ram_addr = r.c & 0xFF;
    if (!traces_ram(sim)) return;
    log_printf(sim, "RAM select 0x%02x\n", r.ram_addr);
    log_send(sim);
}

void op_clear_data_registers(sim_handle& sim, woodstock_state& r, int) {
    if (traces_ram(sim)) {
        log_printf(sim, "clear data regs, addr 0x%02x\n", r.ram_addr);
        log_send(sim);
    }
    // With CMOS memory the instruction leaves the data as they are. It can still be seen in the
    // trace.
    if (r.has(variant::cmos_ram)) return;
    // The whole block of sixteen around the address is cleared: 0x2A clears 0x20 to 0x2F. Ports
    // are not called.
    const auto first = r.ram.begin() + (r.ram_addr & 0xF0);
    std::fill(first, first + 16, 0);
}

// A page exists for a bank as soon as one word of it has been written. Numbers out of range give
// none, just like a page that was never loaded.
std::optional<page_info> woodstock_get_page_info(sim_handle& sim, int bank, int page) {
    if (page < 0 || page >= woodstock_rom_size / woodstock_page_size) return std::nullopt;
    if (bank < 0 || bank >= woodstock_rom_banks) return std::nullopt;
    if (!bank_loaded(woodstock(sim), bank, page)) return std::nullopt;
    return page_info{};
}

std::optional<int> woodstock_read_rom(sim_handle& sim, int bank, int address) {
    const woodstock_state& r = woodstock(sim);
    // The range check must come first, as it keeps the index for rom_present within the array. A
    // word never written gives none and not 0.
    if (!valid_rom(bank, address) || !r.rom_present[rom_index(bank, address)]) return std::nullopt;
    return r.rom_words[rom_index(bank, address)];
}

// Words are cut to their ten bits. An address or bank out of range changes nothing and returns
// false.
bool woodstock_write_rom(sim_handle& sim, int bank, int address, int word) {
    if (!valid_rom(bank, address)) return false;
    woodstock_state& r = woodstock(sim);
    r.page_banks[static_cast<size_t>(address / woodstock_page_size)] |=
        static_cast<uint8_t>(1 << bank);
    r.rom_present[rom_index(bank, address)] = true;
    r.rom_words[rom_index(bank, address)] = static_cast<uint16_t>(word & 0x3FF);
    return true;
}

bool woodstock_create_ram(sim_handle& sim, int first, int count) {
    // The limit is compared with a difference, because first + count could overflow for a large
    // count.
    if (first < 0 || count < 0 || count > woodstock_ram_size - first) return false;
    woodstock_state& r = woodstock(sim);
    // The count is the end of the highest block created so far and never shrinks, so gaps below it
    // are included.
    r.ram_count = std::max(r.ram_count, first + count);
    for (auto address = static_cast<size_t>(first); count > 0; --count, ++address) {
        r.ram_present[address] = true;
        // Creating memory makes these plain registers again, so a chip must set its ports
        // afterwards.
        r.port[address] = {};
    }
    return true;
}

std::optional<uint64_t> woodstock_read_ram(sim_handle& sim, int address) {
    const woodstock_state& r = woodstock(sim);
    // The bound is ram_count and not ram_present, so a register in a gap can be read as well. The
    // cell itself is returned, without asking a port.
    if (address < 0 || address >= r.ram_count) return std::nullopt;
    return r.ram[static_cast<size_t>(address)];
}

bool woodstock_write_ram(sim_handle& sim, int address, uint64_t value) {
    woodstock_state& r = woodstock(sim);
    // A value of more than 14 digits is refused, so that no stray bits above them get into a
    // register.
    if (value > all_digits || address < 0 || address >= r.ram_count) return false;
    r.ram[static_cast<size_t>(address)] = value;
    return true;
}
