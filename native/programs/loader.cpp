/*
 * Keys a listing into a copy of the calculator, and takes over the copy's contents only after the
 * whole load has succeeded. Before that, the listing is checked against model, size and room, and
 * planned as keys. The load then goes to step 0, clears if memory is replaced, enters each step
 * while watching the display, walks through the program a second time to compare it, and returns
 * to the start. Translated programs also have their registers checked and flags set in the copy.
 * The HP-65 goes through its own loader instead.
 */
#include "programs/loader.h"

#include <algorithm>
#include <limits>

#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "core/voyager_memory.h"
#include "engine/lowpower/lowpower.h"
#include "engine/memory.h"
#include "listing/profiles.h"
#include "programs/hp65_memory.h"
#include "programs/key_driver.h"
#include "programs/load_plan.h"
#include "programs/machine_copy.h"
#include "programs/program_memory.h"
#include "programs/registers/needs.h"
#include "translation/translate.h"

namespace {
constexpr const char* user_keys = "42 45";
constexpr uint64_t slot_clearing = 160000;  // cycles that the HP-95C takes for a slot

int refuse(translation_report& report, int code, std::string message, int step = -1) {
    report.code = code;
    report.message = std::move(message);
    report.step = step;
    return code;
}

// Program bytes that an HP-15C has left, where its memory tells.
std::optional<int> free_bytes_15c(sim_handle& sim) {
    const voyager_places* places = voyager_places_of(sim);
    if (!places) return std::nullopt;
    const voyager_memory memory = voyager_memory_of(sim, *places);
    if (!memory.sound) return std::nullopt;
    // Each place between `free` and `program_end` counts as 7 bytes: with 5 and 20, (20 - 5) * 7 =
    // 105 are left.
    return (memory.program_end - memory.free) * 7;
}

// Steps that can be keyed in before the program that is there. Where they push its steps down, the
// last ones fall out of a full memory.
std::optional<int> free_steps(const qdq_app& app, const qd_key_profile& profile) {
    std::string ignored;
    const std::string model = qd_active_model(app);
    // No value means that the room is not known, and acceptable then leaves out that check. The
    // same holds when the program in memory cannot be read, which is why the reader's error is
    // ignored.
    if (profile.filler.empty() || qd_program_step_targets(model)) return std::nullopt;
    const auto there = qd_progmem_read(app, ignored);
    return there ? std::optional(qd_progmem_unused(model, there->steps)) : std::nullopt;
}

// One load, in the copy.
class Load {
public:
    // Machine, program, plan and report are held by reference and must outlive this object.
    Load(Machine& machine, const std::string& model, const keymap& keys, const qd_program& program,
         const std::vector<planned_step>& plan, translation_report& report)
        : machine_(machine),
          driver_(machine, model, keys),
          program_(program),
          plan_(plan),
          report_(report) {
        profile_ = driver_.profile();
        // An empty plan leaves the slot at 0, and choose_slots then picks one on a model that has
        // slots.
        if (!plan.empty()) slot_ = plan[0].slot;
    }

    bool run(const qd_load_options& options) {
        const uint64_t began = machine_.sim->cycle_count;
        // Read before the first key, because keying changes these flags. They are put back only
        // after success, as a failed copy is discarded.
        const auto status = status_67();
        const bool done = key_in(options);
        // Set on failure too: qd_program_load uses the count to decide whether to say that the
        // previous program was restored.
        report_.keys = driver_.keys;
        report_.cycles = machine_.sim->cycle_count - began;
        if (done && status) restore_status_67(*status);
        return done;
    }

private:
    bool key_in(const qd_load_options& options) {
        if (profile_->slots && !choose_slots(options)) return false;
        // The order matters: clearing needs the mode that reach_start sets, and at_start checks
        // for step 0 after it. Without `replace` nothing is cleared, and the new steps go in
        // before those already there.
        if (!reach_start() || (options.replace && !clear()) || !at_start()) return no_start();
        const bool entered = enter();
        // A stop also makes entry or verification fail, so it is looked for after both, and its
        // message replaces the one about a wrong step.
        if (driver_.stopped) return stopped();
        if (!entered || !verify()) return driver_.stopped ? stopped() : false;
        if (!return_to_start()) {
            refuse(report_, 6,
                   "The listing was verified, but the calculator could not return to its start.");
            return false;
        }
        return true;
    }

    bool stopped() {
        refuse(report_, 3,
               format_text("The calculator stopped (paused or at a breakpoint) after %d steps.",
                           report_.entered));
        return false;
    }
    bool no_start() {
        refuse(report_, 6,
               format_text("Could not reach program step 0 in PRGM mode (display \"%s\").",
                           std::string(trim(driver_.display())).c_str()));
        return false;
    }

    // Settles where the program starts and which slots clear will empty. With no slot chosen, all
    // four are emptied. With one chosen, those of the listing are, and the chosen one must be
    // among them unless `add_slot` is set or the plan is empty: a listing for A and B with C
    // chosen is refused, or with `add_slot` empties A, B and C.
    bool choose_slots(const qd_load_options& options) {
        for (const auto& planned : plan_)
            if (cleared_.find(planned.slot) == cleared_.npos) cleared_ += planned.slot;
        if (!options.slot) {
            cleared_ = "ABCD";
            if (!slot_) slot_ = 'A';
            return true;
        }
        if (options.slot < 'A' || options.slot > 'D') {
            refuse(report_, 5, "Select a program slot A through D.");
            return false;
        }
        // Only an empty plan starts in the chosen slot; otherwise the start stays at the plan's
        // first step.
        if (plan_.empty()) slot_ = options.slot;
        const bool there = cleared_.find(options.slot) != cleared_.npos;
        if (!there && !options.add_slot && !plan_.empty()) {
            refuse(report_, 5, "Select a slot named in the listing.");
            return false;
        }
        if (!there) cleared_ += options.slot;
        return true;
    }

    bool to_run_mode() {
        if (driver_.set_mode(false) || driver_.set_mode(false)) return true;
        driver_.ready();
        return false;
    }

    bool reach_start() {
        driver_.ready();
        if (!to_run_mode()) return false;
        driver_.ready();
        // Some models choose the position in run mode, before the switch to PRGM mode. The others
        // choose it in PRGM mode, in at_start, after clearing.
        return (!profile_->start_in_run || driver_.select_program_position(slot_)) &&
               driver_.set_mode(true);
    }

    bool clear() {
        if (!profile_->slots) {
            // Without clearing keys there is nothing to press; on fixed memory, plan_load has
            // added filler that overwrites the rest.
            if (profile_->clear_keys.empty()) return true;
            // It shows step 0 then; a key that it missed would have become a step.
            const auto shown =
                driver_.sequence(profile_->clear_keys) ? driver_.settle_shown() : std::nullopt;
            return shown && shown->number == 0;
        }
        constexpr int clear_key = 62, first_slot_key = 31;
        for (const char slot : cleared_) {
            // The slot keys follow one another from 31, so slot C is 31 + 2 = 33.
            if (!driver_.press(clear_key) || !driver_.press(first_slot_key + slot - 'A'))
                return false;
            // Waits only for what the driver's gap does not cover: a gap of 100000 cycles gets
            // 60000 more. The comparison also keeps the unsigned difference from wrapping.
            if (driver_.gap < slot_clearing && !driver_.advance(slot_clearing - driver_.gap))
                return false;
        }
        return true;
    }

    bool at_start() {
        if (!profile_->start_in_run && !driver_.select_program_position(slot_)) return false;
        const auto shown = driver_.settle_shown();
        // On models without slots `slot_` is 0, so the display must name no slot either.
        return shown && shown->number == 0 && shown->slot == slot_;
    }

    // The shift binds tighter than the mask, so this tests bit 17 of the third display word.
    bool user_mode() const { return machine_.display[2] >> 17 & 1; }
    // The keys toggle the mode, so they are pressed only when the state differs from the one
    // wanted.
    bool set_user_mode(bool on) { return user_mode() == on || driver_.sequence(user_keys); }

    // The listing's steps, without those that only fill the memory.
    size_t listed() const { return program_.steps.size(); }

    bool not_loaded(size_t place, const qd_shown_step& shown) {
        // Places past the listing are filler. They have no listing line to name, and the report's
        // step stays -1. For listed steps the message counts from 1, but the report's step from 0.
        if (place >= listed())
            refuse(report_, 7,
                   format_text("Could not verify GTO 00 at unused program step %zu.", place + 1));
        else
            refuse(report_, 7,
                   format_text("Step %zu (listing line %d) did not load correctly: the calculator "
                               "shows \"%s\".",
                               place + 1, plan_[place].step.line, shown_text(shown).c_str()),
                   static_cast<int>(place));
        return false;
    }

    bool enter() {
        // Put back after the last step, so that loading does not change the user's mode.
        const bool user_before = user_mode();
        // The HP-11C is included although plan_load refuses USER steps there: its steps are all
        // entered with USER off.
        const bool has_user_mode = profile_->models.starts_with("15c") || profile_->models == "11c";
        char slot = slot_;
        qd_shown_step last;
        for (size_t place = 0; place < plan_.size(); ++place) {
            const auto& planned = plan_[place];
            if (planned.slot != slot) {
                slot = planned.slot;
                // Keys must not go into the old slot, so the new one has to show its step 0 before
                // the first of them is pressed.
                const auto shown =
                    driver_.select_program_position(slot) ? driver_.settle_shown() : std::nullopt;
                if (!shown || shown->number != 0 || shown->slot != slot)
                    return not_loaded(place, shown.value_or(last));
            }
            if (has_user_mode && !set_user_mode(planned.step.user)) return false;
            if (!driver_.press(planned.keys)) return false;
            // Counted as soon as the keys are in and before the check, so that the message about a
            // stop tells how far keying came. Filler does not raise it.
            if (place < listed()) report_.entered = static_cast<int>(place) + 1;
            if (!driver_.verify_step(planned.step, planned.slot, planned.number, last))
                return not_loaded(place, last);
        }
        return !has_user_mode || set_user_mode(user_before);
    }

    // Walks through the program from its start.
    bool verify() {
        bool there;
        // Models that start in run mode must leave PRGM mode to choose the position and then come
        // back to it; the others choose it where they are.
        if (profile_->start_in_run)
            there = driver_.set_mode(false) && driver_.select_program_position(slot_) &&
                    driver_.set_mode(true);
        else
            there = driver_.select_program_position(slot_);
        if (!there) {
            refuse(report_, 6, "Could not return to the start to verify program memory.");
            return false;
        }
        char slot = slot_;
        for (size_t place = 0; place < plan_.size(); ++place) {
            const auto& planned = plan_[place];
            qd_shown_step last;
            // The assignment inside the call also updates `slot`, so a slot is selected once, at
            // its first step.
            if (planned.slot != slot && !driver_.select_program_position(slot = planned.slot))
                return not_loaded(place, last);
            // The position is step 0 at first, so the first single step shows the plan's first
            // entry.
            if (!driver_.sequence(profile_->sst_keys) ||
                !driver_.verify_step(planned.step, planned.slot, planned.number, last))
                return not_loaded(place, last);
            // Filler is compared like the rest but left out of the readback and of the verified
            // count.
            if (place >= listed()) continue;
            report_.readback_text += shown_text(last) + "\n";
            report_.verified = static_cast<int>(place) + 1;
        }
        return true;
    }

    bool return_to_start() {
        constexpr int run_slot_key = 63;
        if (profile_->slots)
            return driver_.set_mode(false) && driver_.press(run_slot_key) &&
                   driver_.press(slot_ - 'A' + 31);
        if (profile_->start_in_run)
            return driver_.set_mode(false) && driver_.select_program_position(slot_);
        // The step number is read before PRGM mode is left. The switch to run mode is tried even
        // if the display could not be read, because it stands first in the condition.
        if (!driver_.select_program_position(slot_)) return false;
        const auto shown = driver_.settle_shown();
        return driver_.set_mode(false) && shown && shown->number == 0;
    }

    // Two flags of the HP-67 and HP-97 say what the user keyed last.
    static constexpr uint64_t keyed_flags = 0x4001;
    std::optional<uint64_t> status_67() const {
        if (profile_->models != "67" && profile_->models != "97") return std::nullopt;
        return sim_register(*machine_.sim->chips.front(), "s");
    }
    void restore_status_67(uint64_t before) {
        chip& cpu = *machine_.sim->chips.front();
        // Only the two flags come from the earlier state; the other bits stay as the load left
        // them. With 0x4000 before and 0x0013 now, 0x4012 is written.
        const auto now = sim_register(cpu, "s").value_or(before);
        sim_write_register(cpu, sim_find_register(cpu, "s"), 0,
                           (now & ~keyed_flags) | (before & keyed_flags));
    }

    Machine& machine_;
    qd_key_driver driver_;
    const qd_key_profile* profile_;
    const qd_program& program_;
    // Can be longer than the program's own steps, by the filler at its end.
    const std::vector<planned_step>& plan_;
    translation_report& report_;
    char slot_ = 0;  // where the program starts
    // Each slot to be emptied, once; used only when memory is replaced.
    std::string cleared_;
};

// What can be said before any key is pressed.
bool acceptable(const qdq_app& app, const qd_program& program, const qd_load_options& options,
                const qd_key_profile* profile, translation_report& report) {
    const std::string model = qd_active_model(app);
    sim_handle& sim = *app.machine.sim;
    const int steps = static_cast<int>(program.steps.size());
    // 0 stands for no limit, and the size check is then skipped.
    const int most = profile ? profile->max_steps : 0;
    // Counted in bytes only for an HP-15C whose memory is replaced. In other cases, or when its
    // memory does not tell, the room is the largest int and the check passes.
    const int room = (model == "15c" && options.replace ? free_bytes_15c(sim) : std::nullopt)
                         .value_or(std::numeric_limits<int>::max());
    const int needed = qd_program_15c_bytes(program);
    if (!profile)
        refuse(report, 1, "Program listings are not supported on this model (" + model + ").");
    else if (!qd_program_model_accepts(model, program.model) &&
             !qd_program_model_accepts(qd_firmware_listing_model(app), program.model))
        refuse(report, 2,
               format_text("The listing is for model %s, but the calculator is %s.",
                           program.model.c_str(), model.c_str()));
    else if (most && steps > most)
        refuse(report, 4,
               format_text("The listing has %d steps; this model holds %d.", steps, most));
    else if (!sim.running)
        refuse(report, 3, "Resume the calculator before loading a program.");
    else if (needed > room)
        refuse(report, 4,
               format_text("The listing needs %d program bytes. The target has %d available.",
                           needed, room));
    else if (const auto left = options.replace ? std::nullopt : free_steps(app, *profile);
             left && steps > *left)
        refuse(report, 4,
               format_text("The program in the calculator leaves room for %d %s.", *left,
                           *left == 1 ? "step" : "steps"));
    // Works because the caller cleared the report and each refusal above sets a code other than 0.
    return report.code == 0;
}
}  // namespace

int qd_program_load(qdq_app& app, const qd_program& program, const qd_load_options& options,
                    translation_report& report) {
    report = {};
    if (qd_lp_hp55_without_ram(*app.machine.sim))
        return refuse(report, 1, "This HP-55E firmware has no program memory.");
    const std::string model = qd_active_model(app);
    if (model == "65" && !options.replace)
        return refuse(report, 1, "An HP-65 listing replaces program memory.");
    const auto with_warning = [&] {
        if (!program.warning.empty()) report.message += " Warning: " + program.warning;
    };
    if (model == "65") {
        if (qd_hp65_load_program(app, program, report) == 0) with_warning();
        return report.code;
    }
    const qd_key_profile* profile = profile_for(model);
    const keymap* keys = qd_keymap_find(model);
    // A model without a keymap is passed on as one without a profile and refused with code 1, so
    // both pointers can be followed below.
    if (!acceptable(app, program, options, keys ? profile : nullptr, report)) return report.code;
    const auto plan = plan_load(program, model, *profile, options.replace, report);
    if (!plan) return report.code;

    qd_release(app);
    qdq_app copy;
    copy.skin = app.skin;
    std::string error;
    if (!copy_machine(copy.machine, app.machine, error))
        return refuse(report, 8, "Could not save calculator memory before loading the program.");
    const bool translated = program.translation.translated;
    // The conditions run in this order, and the first failure ends them: registers and flags are
    // handled only once the program is in the copy, and only for a translated program.
    if (!Load(copy.machine, model, *keys, program, *plan, report).run(options) ||
        (translated && qd_program_has_shared_registers(program.model) &&
         !qd_program_check_registers(copy, program, report)) ||
        (translated && !set_initial_flags(copy, program, report))) {
        // Keys went only to the copy, so the calculator still has its program. If none was
        // pressed, there is nothing to reassure the user about.
        if (report.keys) report.message += " The previous program was restored.";
        return report.code;
    }
    // Up to here the new program exists only in the copy; this step brings it into the calculator.
    if (!take_contents(app.machine, copy.machine, error))
        return refuse(report, 8, error + " The previous program was restored.");
    ++app.input.touched;
    app.clock.still_seconds = 0;
    report.message =
        format_text("Loaded and verified %zu steps (%u keys).", program.steps.size(), report.keys);
    with_warning();
    return 0;
}
