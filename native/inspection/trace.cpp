/*
 * Writes a text line for an executed instruction, with the registers that are wanted, while a hook
 * hangs in the simulator. start() checks the settings, opens the file and sets the hook; the hook
 * calls instruction(), which filters by address and bank, has line() and registers() make the text
 * and hands it to write(). HP-IL frames come in through qd_trace_frame(), which finds the trace by
 * the same hook. A write can end the trace, at the size limit or on an error, and that clears sim,
 * so code that uses sim after a write has to ask writing() first.
 */
#include "inspection/trace.h"

#include <fstream>

#include "base/files.h"
#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "hp41/modules.h"
#include "hp41/v41.h"
#include "inspection/capricorn.h"
#include "inspection/code.h"
#include "inspection/live_state.h"
#include "inspection/registers.h"

namespace {

class Trace {
public:
    ~Trace() { end("Trace stopped"); }

    bool start(sim_handle& traced, const std::string& model, const std::string& path,
               const qd_trace_settings& wanted);
    void end(const char* reason);
    std::string status();
    bool writing() const { return sim != nullptr; }

    void instruction();
    // Frames pass by the filter for addresses and banks and do not count as instructions, but
    // their bytes count towards the limit.
    void frame(bool received, unsigned bits) {
        if (settings.options & trace_option::hpil_frames)
            write(
                format_text("%lu HPIL %s %03X\n", sim->cycle_count, received ? "RX" : "TX", bits));
    }

private:
    std::string line(int bank, int address);
    std::string registers() const;
    void write(const std::string& piece);
    bool wants(unsigned option) const { return settings.options & option; }
    std::string figures() const {
        return format_text(" (%lu instructions, %zu bytes)", instructions, bytes);
    }

    sim_handle* sim = nullptr;  // while the file is being written
    std::optional<LiveState> state;
    qd_trace_settings settings;
    std::ofstream file;
    int row_start = 0, row_end = 0;  // of the last line of an HP-75
    // Of this trace alone: when a file is appended to, what it held before does not count towards
    // the limit.
    size_t bytes = 0;
    uint64_t instructions = 0;
    std::string outcome = "Trace inactive";
};

// The simulator calls it; it also tells whose trace hangs there.
struct Hook {
    // A plain pointer, so the Trace has to stay in its place while the hook is set; end(), which
    // the destructor calls too, takes the hook away.
    Trace* trace;
    void operator()(sim_handle&) const { trace->instruction(); }
};

bool Trace::start(sim_handle& traced, const std::string& model, const std::string& path,
                  const qd_trace_settings& wanted) {
    constexpr size_t highest_limit = size_t{1} << 30;
    if (writing() || wanted.last < wanted.first || wanted.first < 0 || wanted.bank < -1 ||
        wanted.bank > 3 || wanted.options > trace_option::all || wanted.limit < 1 ||
        wanted.limit > highest_limit)
        return false;
    // Has to come before the opening, which without append already empties the file.
    if (!may_write_file(path)) return false;
    // Opened in a local stream first, so that a failure leaves the members, and with them the
    // outcome of the last trace, as they were.
    std::ofstream opened(path,
                         std::ios::binary | (wanted.append ? std::ios::app : std::ios::trunc));
    if (!opened) return false;
    file = std::move(opened);
    sim = &traced;
    state.emplace(traced);
    settings = wanted;
    bytes = instructions = 0;
    row_start = row_end = 0;
    traced.instruction_hook = Hook{this};
    write(
        format_text("# Quenderil instruction trace; model=%s; options=%u; addresses use bank "
                    "1..4\n",
                    model.c_str(), wanted.options));
    if (writing() && (wanted.bank >= 0 || wanted.first > 0 || wanted.last < 0xFFFF))
        write(format_text("# Instruction filter %04X-%04X, bank %s\n",
                          static_cast<unsigned>(wanted.first), static_cast<unsigned>(wanted.last),
                          wanted.bank < 0 ? "any" : std::to_string(wanted.bank + 1).c_str()));
    // The heading lines count towards the limit too, so with a small one the trace can be over
    // already; status() then tells why.
    return writing();
}

void Trace::end(const char* reason) {
    if (!writing()) return;
    sim->instruction_hook = nullptr;
    sim = nullptr;
    // Closing writes out what is still buffered, so the stream is tested after it: a failure that
    // shows this late still replaces the reason.
    file.close();
    outcome = (file ? reason : "Trace write failed") + figures();
}

std::string Trace::status() {
    if (writing() && !file.flush()) end("Trace write failed");
    return writing() ? "Tracing" + figures() : outcome;
}

void Trace::write(const std::string& piece) {
    if (!writing()) return;
    // A piece goes in whole or not at all. With a limit of 100 and 90 bytes written, a piece of 10
    // still fits and one of 11 ends the trace.
    if (bytes + piece.size() > settings.limit) return end("Trace size limit reached");
    if (!file.write(piece.data(), static_cast<std::streamsize>(piece.size())))
        return end("Trace write failed");
    bytes += piece.size();
}

std::string Trace::line(int bank, int address) {
    const bool octal = wants(trace_option::octal);
    if (sim->platform == platform_coconut)
        if (auto text = qd_v41_trace_line(*sim, bank, address,
                                          octal ? v41_radix::octal : v41_radix::hexadecimal,
                                          wants(trace_option::words))) {
            if (wants(trace_option::symbols))
                if (const auto symbol = qd_module_symbol(*sim, {bank, address}))
                    *text += "\t;" + *symbol;
            // Banks count from 0 inside and from 1 in the text; the first one gets no remark here.
            return *text + (bank ? format_text("\t;bank %d\n", bank + 1) : "\n");
        }
    if (qd_capricorn(*sim)) {
        const auto rows = qd_debug_code(*sim, address, 1);
        if (rows.empty()) return {};
        const bool named = wants(trace_option::symbols) && !rows[0].symbol.empty();
        // Remembered for instruction(). After a row at 0x1000 whose next is 0x1003, a program
        // counter of 0x1001 or 0x1002 gets no line of its own, while 0x1000, as in a loop, gets
        // one again.
        row_start = address;
        row_end = rows[0].next;
        return format_text("%lu %s %-23s ", sim->cycle_count, rows[0].place.c_str(),
                           rows[0].words.c_str()) +
               rows[0].text + (named ? "\t;" + rows[0].symbol : "") + '\n';
    }
    const std::string place =
        octal ? format_text("%d#%06oo", bank + 1, static_cast<unsigned>(address))
              : qd_debug_place(*sim, bank, address);
    return format_text("%lu %s %03X ", sim->cycle_count, place.c_str(),
                       static_cast<unsigned>(sim_read_rom(*sim, bank, address).value_or(0))) +
           sim_disassemble_runtime(*sim, 0, state->at(bank, address)).value_or("(unmapped)") + '\n';
}

std::string Trace::registers() const {
    std::string text;
    for (const auto& one : sim->chips) {
        const chip_type type = one->detail->type;
        // The processor is taken to be the first chip in the list; the other two are found by
        // their type.
        const bool wanted =
            (wants(trace_option::cpu_registers) && one == sim->chips.front()) ||
            (wants(trace_option::clock_registers) && type == chip_type::nut_phineas) ||
            (wants(trace_option::infrared_registers) && type == chip_type::nut_blinky);
        if (!wanted) continue;
        text += format_text("  [%s]", one->detail->name);
        qd_debug_each_element(*one, [&](int, const reg_detail& reg, int element, uint64_t value) {
            text += format_text(" %s[%d]=%lX", reg.name, element, value);
        });
    }
    return text.empty() ? text : text + '\n';
}

void Trace::instruction() {
    const int address = sim_current_pc(*sim).value_or(0);
    // On an HP-75 a line can be of two instructions: one that sets a pointer, and what it is for.
    if (address > row_start && address < row_end) return;
    if (address < settings.first || address > settings.last) return;
    const int bank = sim_effective_rom_bank(*sim, address);
    if (settings.bank >= 0 && settings.bank != bank) return;
    write(line(bank, address));
    // write() may have ended the trace and cleared sim, which registers() would use. A line that
    // did not fit is not counted.
    if (!writing()) return;
    ++instructions;
    write(registers());
}

}  // namespace

bool qd_trace_start(qdq_app& app, const std::string& path, const qd_trace_settings& settings) {
    return app.attached.get<Trace>().start(*app.machine.sim, qd_active_model(app), path, settings);
}

void qd_trace_stop(qdq_app& app) { app.attached.get<Trace>().end("Trace stopped"); }

std::string qd_trace_status(qdq_app& app) { return app.attached.get<Trace>().status(); }

// end() still reaches into the traced simulator to take its hook away, so that simulator has to
// exist until this has run.
void qd_trace_machine_bound(qdq_app& app, sim_handle*) { qd_trace_stop(app); }

void qd_trace_frame(sim_handle& sim, bool received, unsigned frame) {
    // target() gives null when the hook is empty or of another type, so frames of a simulator that
    // is not traced are dropped.
    if (const auto* hook = sim.instruction_hook.target<Hook>()) hook->trace->frame(received, frame);
}
