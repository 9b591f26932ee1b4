// Opening and closing a simulator, and what it tells chips and the application.
#include "engine/sim.h"

#include "engine/calcdef.h"
#include "engine/calcdef_record.h"
#include "engine/modules.h"
#include "engine/realtime.h"
#include "engine/record.h"

// Defined here because the header only declares calcdef and sim_record, and unique_ptr needs the
// whole types to delete them.
sim_handle::sim_handle() = default;

sim_handle::~sim_handle() {
    // Nobody listens any more, but chips still end their tones and let go of one another.
    on_display = nullptr;
    on_trace = nullptr;
    instruction_hook = nullptr;
    for (const auto& one : chips) one->message_callback = nullptr;
    // With the record gone, the stop event below finds nothing to write to.
    record.reset();
    sim_event(*this, event_stop);
    if (ops && ops->free_processor) ops->free_processor(*this);
    // These are plain pointers into `chips`, so they go first. The chips are then destroyed from
    // the last installed to the first, which leaves the processor until the end.
    cycle_chips.clear();
    while (!chips.empty()) chips.pop_back();
}

// Each step relies on the one before: the definition names the architecture, that gives the
// operations, and the chips are set up after the processor. On failure the half-built simulator is
// destroyed on return, which is why the destructor checks `ops`.
std::unique_ptr<sim_handle> sim_init(const std::string& path, display_receiver on_display,
                                     std::string& error) {
    auto sim = std::make_unique<sim_handle>();
    sim->qcf_path = path;
    sim->on_display = std::move(on_display);
    sim->definition = calcdef_load(*sim, path, error);
    if (!sim->definition) return nullptr;
    const calcdef& definition = *sim->definition;
    const processor_ops* ops = sim_processor_dispatch(definition.arch);
    if (!ops) {
        error = std::string("The \"") + get_arch_info(definition.arch).name +
                "\" processor is not supported.";
        return nullptr;
    }
    sim->platform = definition.platform;
    sim->arch = definition.arch;
    sim->arch_variant = definition.arch_variant;
    sim->realtime = realtime_rules_for(definition.model);
    // Word cycles per microsecond: a 350,000 Hz clock with 56-bit words would give 0.00625.
    sim->cycles_per_us =
        definition.clock_frequency / (get_arch_info(definition.arch).word_bits * 1e6);
    sim->ops = ops;
    ops->new_processor(*sim);
    sim->cycle_count = 0;
    if (!calcdef_init_chips(*sim->definition, error)) return nullptr;
    if (ops->ready && !ops->ready(*sim, error)) return nullptr;
    return sim;
}

namespace {
// Runs before any chip hears of the event, so the mark carries the cycle count from before the
// reset.
void before_event(sim_handle& sim, chip_event_code code) {
    if (code != event_reset && code != event_clear_memory) return;
    sim_record_mark(sim, "Reset");
    if (code != event_reset) return;
    // The processor counts its cycles from 0 again.
    sim.realtime.pse_hit_cycle = realtime_rules{}.pse_hit_cycle;
    // An old mark would lie ahead of the new count: 9000 left here would hold sim_in_realtime true
    // up to cycle 9000.
    sim.realtime.realtime_until_cycle = 0;
}

void tell(sim_handle& sim, chip& to, chip_event_code code, uint32_t arg1, uint32_t arg2) {
    if (to.detail->event_fn) to.detail->event_fn(sim, to, code, arg1, arg2);
}
}  // namespace

void sim_event(sim_handle& sim, chip& to, chip_event_code code, uint32_t arg1, uint32_t arg2) {
    before_event(sim, code);
    tell(sim, to, code, arg1, arg2);
}

void sim_event(sim_handle& sim, chip_event_code code, uint32_t arg1, uint32_t arg2) {
    before_event(sim, code);
    // By index: a chip may bring another one along.
    for (size_t n = 0; n < sim.chips.size(); ++n) tell(sim, *sim.chips[n], code, arg1, arg2);
}

void sim_reset(sim_handle& sim) {
    sim.debug.run_to_active = false;
    sim.debug.stepping_off = false;
    sim_event(sim, event_reset);
}

void sim_clear_memory(sim_handle& sim) { sim_event(sim, event_clear_memory); }

void sim_send_display_update_to_gui(sim_handle& sim) {
    if (!sim.on_display) return;
    segment_words other;
    // `other` starts without values and is used only if the board answers true.
    const bool replaced = sim.board.display && sim.board.display(other);
    sim.on_display(sim.display_digits, replaced ? other : sim.display_segments);
}
