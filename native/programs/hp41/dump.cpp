// Lines such as "0c0  00000000000000  ...", four registers each, and "A: 00000000000000".
#include <algorithm>
#include <map>

#include "base/atomic_file.h"
#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "engine/hp41_ram.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "programs/hp41/files.h"
#include "programs/hp41/ram.h"

namespace {

constexpr int group = 4;  // registers on a line
// A register has 56 bits, which are 14 hexadecimal digits.
constexpr int register_digits = 14;
constexpr const char* no_hp41 = "This is not an HP-41.";

struct cpu_register {
    const char* name;
    int digits;
    int radix;
};
// One table for reading, checking and writing, so the three agree on names and widths. s is in
// binary, 14 digits for 14 bits.
constexpr cpu_register cpu_registers[]{{"a", 14, 16}, {"b", 14, 16}, {"c", 14, 16}, {"m", 14, 16},
                                       {"n", 14, 16}, {"g", 2, 16},  {"s", 14, 2}};

std::string digits_of(uint64_t value, int count, int radix) {
    std::string text;
    // Gives the lowest digit first, so the text is turned round at the end. The width is fixed: 10
    // in three hexadecimal digits is 00a, and digits beyond the count are lost.
    for (; count > 0; --count, value /= static_cast<uint64_t>(radix))
        text += "0123456789abcdef"[value % static_cast<uint64_t>(radix)];
    return {text.rbegin(), text.rend()};
}

std::optional<uint64_t> value_of(std::string_view text, int digits, int radix) {
    // The width is compared first, because the text is empty when the dump ends too early, and
    // text[0] would not exist.
    if (text.size() != static_cast<size_t>(digits) || text[0] == '-' || text[0] == '+')
        return std::nullopt;
    const auto value = parse_integer(text, radix);
    // A prefix such as that of 0x1F would fit the width as well, so it is refused by its letter.
    if (!value || text.find_first_of("xX") != text.npos) return std::nullopt;
    return static_cast<uint64_t>(*value);
}

// The blocks of extended memory, as its modules are added.
std::array<hp41_ram_block, 3> extended_blocks() {
    return {hp41_ram_block_table[4], hp41_ram_block_table[5], hp41_ram_block_table[6]};
}

bool holds(const hp41_ram_block& block, int address) {
    return address >= block.base && address < block.base + block.size;
}

struct Dump {
    std::map<int, uint64_t> ram;
    std::map<std::string, uint64_t> cpu;
};

class Reader {
public:
    // The tokens are views into the text, which has to outlive the Reader. Line breaks are spaces
    // like any other; only the order of the words matters.
    explicit Reader(std::string_view text) : tokens(words(text, " \t\r\n")) {}

    std::optional<Dump> read(std::string& error) {
        if (next() != "DM41") {
            error = "The file is no DM41 dump.";
            return std::nullopt;
        }
        while (at < tokens.size()) {
            const std::string_view token = next();
            // A word such as "A:" begins a processor register, and any other must be the address
            // of four registers. Both methods take their values from the tokens as well, so the
            // next turn begins with a new entry.
            if (token.size() == 2 && token[1] == ':' ? cpu(token) : ram(token)) continue;
            // The word shown is the one that began the entry, even when one of its values is at
            // fault.
            error = "The dump is damaged at \"" +
                    printable(cut_at_character(token, longest_shown)) + "\".";
            return std::nullopt;
        }
        // The result is moved out, so a Reader can be read only once.
        return std::move(dump);
    }

private:
    static constexpr size_t longest_shown = 40;

    // Behind the last token it gives an empty word, which value_of refuses; a dump that stops in
    // the middle of an entry fails that way.
    std::string_view next() { return at < tokens.size() ? tokens[at++] : std::string_view{}; }

    bool cpu(std::string_view token) {
        const std::string name = lower_case(token.substr(0, 1));
        const auto reg =
            std::ranges::find_if(cpu_registers, [&](const auto& one) { return name == one.name; });
        if (reg == std::end(cpu_registers)) return false;
        const auto value = value_of(next(), reg->digits, reg->radix);
        // emplace does not replace anything, so a register that is given twice counts as damage.
        return value && dump.cpu.emplace(name, *value).second;
    }

    bool ram(std::string_view token) {
        if (token.size() > 3) return false;
        const auto address = value_of(token, static_cast<int>(token.size()), 16);
        // The highest address allowed still leaves room for the whole group. It need not be a
        // multiple of four.
        if (!address || *address > hp41_registers - group) return false;
        for (int n = 0; n < group; ++n) {
            const auto value = value_of(next(), register_digits, 16);
            // Entries that overlap fail here: after a line for 0c0, one for 0c2 would give 0c2 a
            // second time.
            if (!value || !dump.ram.emplace(static_cast<int>(*address) + n, *value).second)
                return false;
        }
        return true;
    }

    std::vector<std::string_view> tokens;
    size_t at = 0;
    Dump dump;
};

// How many extended memory modules the dump needs where this calculator has no memory; none, with
// the reason, when no module would have it.
std::optional<int> needed_xmem(sim_handle& sim, const Dump& dump, std::string& error) {
    int needed = 0;
    const auto blocks = extended_blocks();
    for (const auto& [address, value] : dump.ram) {
        if (sim_read_ram(sim, address)) continue;
        const auto block = std::ranges::find_if(
            blocks, [at = address](const auto& one) { return holds(one, at); });
        if (block != blocks.end()) {
            // Modules are added in order, so an address in the second block needs two of them. The
            // highest block that is met decides.
            needed = std::max(needed, static_cast<int>(block - blocks.begin()) + 1);
        } else if (value != 0) {
            // Only a value other than 0 is an error: a dump gives four registers to a line, and
            // hp41_dump_text writes 0 for those that do not exist.
            error = format_text("The dump has memory at %03X, which this calculator lacks.",
                                static_cast<unsigned>(address));
            return std::nullopt;
        }
    }
    return needed;
}

bool check_programs(sim_handle& sim, const Dump& dump, std::string& error) {
    auto ram = read_ram(sim).value_or(hp41_ram_image{});
    // The image keeps its other members from the calculator, but its registers come from the dump
    // alone. Those that the dump leaves out count as 0, as the import will write them.
    ram.registers = {};
    for (const auto& [address, value] : dump.ram) ram[address] = value;
    if (is_whole_memory(ram)) return true;
    error = "The program memory of the dump is damaged, or not all there.";
    return false;
}

bool check_cpu(const chip& processor, const Dump& dump, std::string& error) {
    for (const auto& reg : cpu_registers) {
        const auto value = dump.cpu.find(reg.name);
        if (value != dump.cpu.end() &&
            sim_register_accepts(processor, sim_find_register(processor, reg.name), 0,
                                 value->second))
            continue;
        // Reached also when the value is there but the register cannot take it.
        error = "The dump lacks the processor's register " + upper_case(reg.name) + ".";
        return false;
    }
    return true;
}

void write_cpu(chip& processor, const char* name, uint64_t value) {
    sim_write_register(processor, sim_find_register(processor, name), 0, value);
}

}  // namespace

std::optional<int> qd_hp41_xmem_count(sim_handle& sim) {
    if (sim.platform != platform_coconut || sim_get_max_ram_addr(sim) < hp41_registers)
        return std::nullopt;
    int count = 0;
    bool ended = false;
    for (const auto& block : extended_blocks()) {
        int present = 0;
        for (int n = 0; n < block.size; ++n)
            present += sim_read_ram(sim, block.base + n).has_value();
        // A block is there as a whole or not at all, and none may follow a missing one. The first
        // and third without the second give no count.
        if (present != 0 && (present != block.size || ended)) return std::nullopt;
        ended = present == 0;
        count += !ended;
    }
    return count;
}

bool qd_hp41_ensure_xmem(sim_handle& sim, int count) {
    const auto present = qd_hp41_xmem_count(sim);
    const auto blocks = extended_blocks();
    if (!present || count > static_cast<int>(blocks.size())) return false;
    // Goes on from the first missing block; if there are enough, nothing is done. Blocks added
    // before a failure stay.
    for (int n = *present; n < count; ++n) {
        const auto& block = blocks[static_cast<size_t>(n)];
        if (!sim_create_ram(sim, block.base, block.size)) return false;
    }
    return true;
}

std::optional<std::string> hp41_dump_text(sim_handle& sim) {
    if (sim.platform != platform_coconut || sim.chips.empty()) return std::nullopt;
    std::string text = "DM41\n";
    for (int address = 0; address < hp41_registers; address += group) {
        std::string line = format_text("%03x", static_cast<unsigned>(address));
        bool empty = true;
        for (int n = 0; n < group; ++n) {
            const uint64_t value = sim_read_ram(sim, address + n).value_or(0);
            empty &= value == 0;
            line += "  " + digits_of(value, register_digits, 16);
        }
        // A line of zeros can be left out, since the import sets to 0 what a dump does not
        // mention.
        if (!empty) text += line + "\n";
    }
    for (const auto& reg : cpu_registers) {
        const auto value = sim_register(*sim.chips.front(), reg.name);
        if (!value) return std::nullopt;
        text += upper_case(reg.name) + ": " + digits_of(*value, reg.digits, reg.radix) + "\n";
    }
    return text;
}

bool qd_hp41_export_dump(qdq_app& app, const std::string& path) {
    const auto text = hp41_dump_text(*app.machine.sim);
    return text && qd_write_file_atomic(path, *text);
}

bool qd_hp41_import_dump(qdq_app& app, std::string_view text, std::string& error) {
    sim_handle& sim = *app.machine.sim;
    const auto refuse = [&](const char* reason) {
        error = reason;
        return false;
    };
    if (sim.platform != platform_coconut || sim.chips.empty()) return refuse(no_hp41);
    if (text.empty() || text.size() > longest_dump || text.find('\0') != text.npos)
        return refuse("The file is no DM41 dump.");
    const auto dump = Reader(text).read(error);
    if (!dump) return false;
    chip& processor = *sim.chips.front();
    // These checks only read the calculator. The first thing that changes it is the memory added
    // below, so a damaged dump is refused with everything still as it was.
    const auto needed = needed_xmem(sim, *dump, error);
    if (!needed || !check_cpu(processor, *dump, error) || !check_programs(sim, *dump, error))
        return false;
    if (*needed && !qd_hp41_ensure_xmem(sim, *needed))
        return refuse("The extended memory that the dump needs could not be added.");

    qd_release(app);
    const bool ran = sim.running;
    // Stopped and reset before the writing, so that neither a running processor nor the reset
    // itself can alter the new values.
    sim_stop(sim);
    sim_reset(sim);
    // Goes through the addresses, not through the dump, because registers that the dump lacks must
    // lose their old contents. Addresses without memory are passed over.
    for (int address = 0; address < hp41_registers; ++address) {
        if (!sim_read_ram(sim, address)) continue;
        const auto value = dump->ram.find(address);
        sim_write_ram(sim, address, value == dump->ram.end() ? 0 : value->second);
    }
    for (const auto& [name, value] : dump->cpu) write_cpu(processor, name.c_str(), value);
    // A dump cannot bring these two, as Reader takes only the names in its table. They are set
    // after the reset and the other registers.
    write_cpu(processor, "pc", 0);
    write_cpu(processor, "awake", 0);
    if (ran) sim_start(sim);
    app.machine.display_changed = true;
    ++app.machine.restarts;
    return true;
}
