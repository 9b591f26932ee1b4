// How host time becomes instructions, and what the debugger sees of them.
#include "engine/run.h"
#include "base/text.h"
#include "engine/record.h"
#include "hp75/capricorn.h"
#include "hp75/capricorn/processor.h"
#include "hp75/clock.h"
#include "hp75/keyboard.h"
#include "hp75/memory.h"
#include "hp75/processor.h"
#include "hp75/sound.h"
#include "hp75/symbols.h"

namespace {

constexpr int cycles_between_events = 500;

bool awake(const hp75_machine& m) { return !m.light_sleep && !m.deep_sleep; }

// Anything that watches forces single steps through observed_instruction; otherwise instructions
// can run in batches of up to 500.
bool is_observed(const sim_handle& sim, const hp75_machine& m) {
    return is_watched(sim) || m.watched_registers || !m.memory.watches.empty();
}

// The operating system keeps the annunciators in a byte; faces find each one in a word of its own.
void show_annunciators(sim_handle& sim, const hp75_machine& m) {
    constexpr uint64_t annunciator_bit = 1 << 17;
    constexpr int annunciators = 8;
    const uint8_t lit = hp75_get_display(m).annunciators;
    segment_words words{};
    // Bit 0 goes to word 1 and bit 7 to word 8, while word 0 stays dark: 0x05 lights words 1 and
    // 3. That is why nine digits are announced below.
    for (size_t n = 1; n <= annunciators; ++n)
        if (lit >> (n - 1) & 1) words[n] = annunciator_bit;
    if (words == sim.display_segments) return;
    sim.display_segments = words;
    sim.display_digits = annunciators + 1;
    sim_send_display_update_to_gui(sim);
}

// Time passes also for a machine that is off.
void look_for_events(sim_handle& sim, hp75_machine& m) {
    show_annunciators(sim, m);
    m.sound.silent = sim.silent;
    hp75_end_siren(m);
    // Cycles become seconds: 500 cycles at 0.1 per microsecond are 0.005 s. This has to happen
    // before the count is cleared. With the host clock, time comes in through the chip's clock
    // instead and would be counted twice here.
    if (!m.follows_host_clock)
        hp75_advance_time(m, m.cycles_since_events / (sim.cycles_per_us * 1e6));
    m.cycles_since_events = 0;
    // Cleared before an event is delivered, so that a wake asked for during delivery would hold
    // for the next cycle.
    m.wake_now = false;
    if (m.deep_sleep || hp75_deliver_event(m)) return;
    if (m.clock.wrong && m.follows_host_clock) hp75_set_right(m);
}

// A frame that is out on another loop is waited for; only now and then the program looks for it.
bool runs(const hp75_machine& m) {
    // With a frame awaited, the count is 0 only straight after look_for_events, which gives the
    // program one chance in each round.
    return awake(m) && (!m.hpil.awaited || m.cycles_since_events == 0);
}

std::string place(const hp75_machine& m, uint16_t address) {
    const auto name = hp75_symbol(m, address);
    return format_text("%04X", address) + (name ? " " + *name : "");
}

void stop(sim_handle& sim, hp75_machine& m, const std::string& what, const std::string& when) {
    // The text is kept in the machine, so the pointer passed on stays good after this function
    // returns.
    m.stop_message = what + when;
    sim_debug_stop(sim, m.stop_message.c_str());
}

std::string written(const hp75_machine& m) {
    // Reads watch_hit without asking whether there is one; callers test it first.
    return format_text("Wrote %02X to ", m.memory.watch_hit->value) +
           place(m, m.memory.watch_hit->address);
}

// What an interrupt wrote on the stack is nobody's instruction.
bool stopped_by_interrupt(sim_handle& sim, hp75_machine& m) {
    // After an observed instruction stop_if_watched clears its hit, so one found before the next
    // instruction begins was made in between. True tells the caller to leave that instruction for
    // later.
    if (!m.memory.watch_hit) return false;
    stop(sim, m, written(m), ", as an interrupt was taken");
    m.memory.watch_hit.reset();
    return true;
}

void stop_if_watched(sim_handle& sim, hp75_machine& m, uint16_t at,
                     const std::array<uint8_t, 72>& before) {
    const auto by = [&] { return ", by the instruction at " + place(m, at); };
    // A hit in memory comes first; a register changed by the same instruction is then not
    // reported.
    if (m.memory.watch_hit) {
        stop(sim, m, written(m), by());
        m.memory.watch_hit.reset();
        return;
    }
    // The mask has a bit for each of R0 to R63. The first changed register in order is the one
    // named, and only a different value counts: writing the same one again stops nothing.
    for (size_t n = 0; n < 64 && m.watched_registers; ++n)
        if (m.watched_registers >> n & 1 && m.cpu.r[n] != before[n])
            return stop(sim, m,
                        format_text("Changed R%o to %02X", static_cast<unsigned>(n), m.cpu.r[n]),
                        by());
}

flow_note note_of(uint8_t opcode) {
    constexpr uint8_t jsb = 0306, either_jsb = 0367, rtn = 0236;
    // The mask drops bit 3, so that 0306 and 0316 both count as calls.
    if ((opcode & either_jsb) == jsb) return note_call;
    return opcode == rtn ? note_return : note_none;
}

void observed_instruction(sim_handle& sim, hp75_machine& m) {
    if (stopped_by_interrupt(sim, m)) return;
    // Address, opcode and registers are taken before execution, which changes them; the reports
    // afterwards need the old ones.
    const uint16_t at = m.cpu.pc();
    const uint8_t opcode = hp75_peek(m, at).value_or(0);
    const auto before = m.cpu.r;
    if (sim.record) sim_record_fetch(sim, true, 0, at, opcode);
    if (sim.instruction_hook) sim.instruction_hook(sim);
    capricorn_execute(m, 1);
    stop_if_watched(sim, m, at, before);
    sim_record_flow(sim, note_of(opcode));
    if (sim.record) sim_record_retire(sim, m.cpu.pc());
}

}  // namespace

bool hp75_execute_cycle(sim_handle& sim) {
    hp75_machine& m = hp75(sim);
    if (!m.memory.rom_loaded) return false;
    // Stands before the question whether the machine runs, so a sleeping one that an event wakes
    // can execute in this same cycle.
    if (m.cycles_since_events >= cycles_between_events || m.wake_now) look_for_events(sim, m);
    // Asked before the count goes up, since runs() has to see the 0 that look_for_events leaves.
    const bool now = runs(m);
    ++m.cycles_since_events;
    if (!now) {
        if (sim.record) sim_record_sleep_cycle(sim);
        return false;
    }
    if (is_observed(sim, m))
        observed_instruction(sim, m);
    else
        capricorn_execute(m, 1);
    ++sim.cycle_count;
    return true;
}

void hp75_run_cycles(sim_handle& sim, uint64_t cycles) {
    hp75_machine& m = hp75(sim);
    if (!m.memory.rom_loaded) return;
    while (cycles && sim.running) {
        if (is_observed(sim, m)) {
            hp75_execute_cycle(sim);
            --cycles;
            continue;
        }
        if (m.cycles_since_events >= cycles_between_events || m.wake_now) look_for_events(sim, m);
        // A batch ends where the next look for events is due: with 480 cycles passed and 1000
        // wanted, it is 20 long. The check above has brought the count below 500, so the part is
        // at least 1 and the loop moves on.
        const int part = static_cast<int>(std::min<uint64_t>(
            cycles, static_cast<uint64_t>(cycles_between_events - m.cycles_since_events)));
        // Only executed instructions enter cycle_count. The event count and the budget shrink by
        // the whole part also in sleep, or a sleeping machine would never reach its next event.
        if (runs(m)) sim.cycle_count += static_cast<uint64_t>(capricorn_execute(m, part));
        m.cycles_since_events += part;
        cycles -= static_cast<uint64_t>(part);
    }
}

// A row of the disassembly is one step: pointer instructions go with what they are for.
bool hp75_execute_instruction(sim_handle& sim) {
    constexpr int longest_sleep = 1000, most_instructions = 3;
    hp75_machine& m = hp75(sim);
    capricorn_decoder decoder = capricorn_debug_state(sim);
    const auto row = capricorn_debug_row(sim, m.cpu.pc(), decoder);
    if (!row) return false;
    for (int done = 0; done < most_instructions; ++done) {
        int cycles = 0;
        while (!hp75_execute_cycle(sim))
            if (++cycles == longest_sleep) return done > 0;
        // The distance wraps at 16 bits. In a row of five bytes, a distance of 1 is still inside
        // and goes on; 5 has left it. A jump back gives a large number and ends the step, and so
        // does 0, a jump to the row itself.
        const auto moved = static_cast<uint16_t>(m.cpu.pc() - row->address);
        if (row->flow == capricorn_flow::data || moved == 0 || moved >= row->bytes.size()) break;
    }
    return true;
}

std::optional<int> hp75_debug_target(sim_handle& sim, int) {
    hp75_machine& m = hp75(sim);
    constexpr uint8_t jsb_indexed = 0306;
    capricorn_decoder decoder = capricorn_debug_state(sim);
    const auto row = capricorn_debug_row(sim, m.cpu.pc(), decoder);
    if (!row) return std::nullopt;
    if (row->flow == capricorn_flow::return_) return capricorn_return_address(sim, 0);
    const size_t length = row->bytes.size();
    // A call whose target the row already knows gets no answer here; only the indexed one needs
    // the registers.
    if (row->flow != capricorn_flow::call || row->target || length < 3 ||
        row->bytes[length - 3] != jsb_indexed)
        return std::nullopt;
    // In a longer row the first byte names the index register, as ARP has not taken it over yet.
    // Number 1 stands for the register that the low six bits of R0 name.
    unsigned index = length > 3 ? row->bytes[0] : m.cpu.arp;  // ARP may still be to come
    if (index == 1) index = m.cpu.r[0] & 077;
    // Low byte first: 0x34 0x12 is 0x1234. With 0xF000 in the index pair the sum wraps around to
    // 0x0234.
    const int address = row->bytes[length - 2] | row->bytes[length - 1] << 8;
    return (address + m.cpu.pair(index)) & 0xFFFF;
}
