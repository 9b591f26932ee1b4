/*
 * Feeds card tracks to a simulated HP-41 reader and judges the result by the display, the reader's
 * state and whether the calculator has gone to sleep. Programs and HP-67 data cards are read on a
 * copy; for data, only the registers that differ are then carried over to the real calculator. In
 * the other direction, a listing is loaded into an HP-67 or HP-97, which records it on blank sides
 * that the HP-41 can read. A report travels through these steps and keeps the code and message of
 * the last one that set it.
 */
#include "cards/hp41_reader.h"

#include <algorithm>
#include <cstdio>

#include "base/text.h"
#include "cards/card_file.h"
#include "cards/reader.h"
#include "cards/slot.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/clock.h"
#include "core/copies.h"
#include "core/display_text.h"
#include "core/peripherals.h"
#include "core/settings.h"
#include "engine/chip.h"
#include "engine/memory.h"
#include "engine/nut/hyster.h"
#include "engine/woodstock/card_reader.h"
#include "listing/profiles.h"
#include "programs/hp41/memory.h"
#include "programs/key_script.h"
#include "programs/loader.h"

namespace {

// Together these bound the wait for one card side: 2800 passes of 512 instructions are 1,433,600
// instructions.
constexpr int most_passes = 2800, instructions_a_pass = 512;
constexpr int smallest_size = 26, largest_size = 319;
// From 0xC0 to 0x200 there are 320 registers, so the largest SIZE accepted, 319, leaves one of
// them over.
constexpr int first_register = 0xC0, memory_end = 0x200;

// Returns false so that callers can fill the report and leave in one statement. Code 0 is passed
// too, for messages that are no failure.
bool fail(translation_report& report, int code, std::string message) {
    report.code = code;
    report.message = std::move(message);
    return false;
}

bool shows(const std::string& display, std::string_view text) {
    return display.find(text) != std::string::npos;
}

bool is_asleep(const qdq_app& app) {
    return sim_register(*app.machine.sim->chips.front(), "awake") == 0u;
}

// Of the data registers.
int first_data_register(const qdq_app& app) {
    // The address of R00 is in bits 12 to 23 of register 13: low digits of 19C169 give 19C. An
    // unreadable register gives 0, which the range check in qd_hp41_card_data refuses.
    return static_cast<int>(sim_read_ram(*app.machine.sim, 13).value_or(0) >> 12 & 0xFFF);
}

// "RDY 02 OF 03" on the display.
std::string wanted_side(const std::string& display) {
    // "RDY 02 OF 03" yields side 2 of 3. The result is empty when there is no such prompt or the
    // numbers cannot be right, as with side 3 of 2, and callers take empty to mean that no side is
    // wanted.
    const size_t at = display.find("RDY ");
    unsigned side = 0, of = 0;
    if (at == std::string::npos ||
        std::sscanf(display.c_str() + at, "RDY %u OF %u", &side, &of) != 2 || of < side)
        return "";
    return format_text("Insert card side %u of %u.", side, of);
}

// Trailing R/S, with which the HP-67 and HP-97 fill their memory.
size_t used_steps(const qd_program& program) {
    // The same key has another code on each model. Counting goes back from the end and stops at
    // the first other step, so R/S within the program still counts; 224 steps that end in 120
    // fillers leave 104.
    const std::vector<std::string> filler{program.model == "67" ? "84" : "51"};
    size_t used = program.steps.size();
    while (used && program.steps[used - 1].codes == filler) --used;
    return used;
}

hp67_features features_of(hp41_code code) {
    constexpr int paper_advance = 0x8F;
    hp67_features found;
    // Steps from instruction to instruction, because a byte that looks like an XROM may be the
    // operand or text of another. A size of 0 ends the walk, which could not advance otherwise.
    for (size_t at = 0; at + 1 < code.size();) {
        const size_t size = instruction_bytes(code, at);
        if (size == 0) break;
        // XROM: five bits of the module's number, six of the function's.
        const bool xrom = code[at] >= 0xA0 && code[at] <= 0xA7;
        // Bytes A7 8D, for example, give module 7 * 4 + 2 = 30 and function 0D = 13.
        const auto name =
            xrom ? hp41_xrom_fn((code[at] & 7) << 2 | code[at + 1] >> 6, code[at + 1] & 0x3F)
                 : std::string_view();
        found.prints |= name == "7PRTX" || code[at] == paper_advance;
        found.writes_data |= name == "WDTA";
        found.merges |= name == "MRG";
        found.indirect_branch |= name == "7GTOI" || name == "7GSBI";
        at += size;
    }
    return found;
}

}  // namespace

bool qd_hp41_card_prepare(qdq_app& app, bool user_keys, translation_report& report) {
    if (!(qd_capabilities(app) & capability::card_reader_module))
        return fail(report, 1, "Install the 82104A Card Reader in HP-41 port 4.");
    // The calculator has to run before its display and memory layout are looked at.
    sim_advance(*app.machine.sim, 100000);
    const auto run = [&](const char* script) {
        const auto result = qd_script_run(app, script);
        return result.code == 0 || fail(report, 6, result.message);
    };
    if (shows(qd_display_text(app), "MEMORY LOST") && !run("keys: #44\n")) return false;
    const auto room = qd_hp41_room_for(app, 0);
    if (!room) return fail(report, 5, "The HP-41 memory layout could not be read.");
    // SIZE is only raised, never lowered: 26 registers or more stay as they are. The USER keys are
    // pressed only once the size is right.
    return (room->size >= smallest_size || run("xeq: SIZE\nkeys: 0 2 6\n")) &&
           (!user_keys || run("keys: USER #31 #34 . .\n"));
}

// Inserts one side and runs the calculator until it asks for another, falls asleep, complains or
// uses up its passes. Both good results leave code 0, with the prompt or the completion in the
// message, so callers must look at the returned value and not at the code alone.
track_read qd_hp41_card_read_track(qdq_app& app, const crc_card& card, translation_report& report) {
    constexpr const char* complaints[] = {"CHKSUM ERR",  "CARD ERR",    "DATA ERROR",
                                          "MALFUNCTION", "TRY AGAIN",   "NO ROOM",
                                          "NONEXISTENT", "MEMORY LOST", "PROTECTED"};
    sim_handle& sim = *app.machine.sim;
    // Taken before the card goes in, to tell a new prompt from the one that was already showing.
    const std::string before = qd_display_text(app);
    if (!hyster_insert(sim, card.words)) {
        fail(report, 6, "The HP-41 card reader is unavailable or busy.");
        return track_read::failed;
    }
    app.clock.still_seconds = 0;
    ++app.input.touched;
    for (int pass = 1; pass <= most_passes; ++pass) {
        sim_advance(sim, instructions_a_pass);
        const std::string display = qd_display_text(app);
        // Checked on every pass, even while the card is still moving, since the calculator may
        // complain before the whole track is in.
        for (const char* complaint : complaints)
            if (shows(display, complaint)) {
                fail(report, 5, complaint);
                return track_read::failed;
            }
        // The display counts only when the card has left and all words of the track were read.
        if (hyster_inserted(sim) || hyster_words_read(sim) != int{hyster_track_words}) continue;
        const bool asleep = is_asleep(app);
        // An unchanged display may still be the prompt for the side just read, so it is not
        // believed while the calculator is awake. The last pass takes it as it stands.
        if (display == before && !asleep && pass < most_passes) continue;
        // The prompt is looked for before sleep is, because a calculator that sleeps with "RDY"
        // showing still wants a side.
        if (std::string wanted = wanted_side(display); !wanted.empty()) {
            fail(report, 0, std::move(wanted));
            return track_read::wants_more;
        }
        if (asleep) {
            fail(report, 0, "Card read complete.");
            return track_read::complete;
        }
    }
    fail(report, 5, "The HP-41 did not finish reading this card side.");
    return track_read::failed;
}

// Changes the calculator it is given. Tracks are read in the order given until one completes or
// fails, and any left after that are ignored. The result is empty unless exactly one program is in
// memory at the end.
hp41_bytes qd_hp41_card_program_scratch(qdq_app& app, std::span<const crc_card> tracks,
                                        translation_report& report, hp67_features* features) {
    if (!qd_hp41_card_prepare(app, true, report)) return {};
    auto read = track_read::wants_more;
    for (const crc_card& track : tracks)
        if (read == track_read::wants_more) read = qd_hp41_card_read_track(app, track, report);
    if (read != track_read::complete) {
        // The tracks ran out while the calculator still asked for one. Its prompt stays as the
        // message, but the code must say that this failed.
        if (report.code == 0) report.code = 5;
        return {};
    }
    const auto programs = qd_hp41_programs(app);
    hp41_bytes code = programs.size() == 1 ? qd_hp41_program_bytes(app, 0) : hp41_bytes{};
    if (code.empty()) fail(report, 5, "The 82104A did not produce a program.");
    if (features) *features = features_of(code);
    return code;
}

hp41_bytes qd_hp41_card_program(const qdq_app& app, std::span<const crc_card> tracks,
                                translation_report& report, hp67_features* features) {
    std::string error;
    const auto copy = qd_open_hp41_preflight(app, error);
    if (!copy) {
        fail(report, 6, "Could not start the HP-41 card reader preview.");
        return {};
    }
    return qd_hp41_card_program_scratch(*copy, tracks, report, features);
}

std::unique_ptr<qdq_app> qd_hp41_card_open_model(const std::string& model) {
    for (const auto& entry : settings().catalog) {
        // A catalog entry that does not open is passed over, and a later one of the same name gets
        // its turn.
        if (entry.name != model) continue;
        std::string ignored;
        if (auto opened = qd_open_for_keyboard(entry.skin, ignored)) {
            qd_peripherals_bind(*opened);  // or its cards would not come back
            return opened;
        }
    }
    return nullptr;
}

// Loads the program, turns to PRGM so that a card is written instead of read, and sends one blank
// side after another through the reader. It gives back all sides or none.
std::vector<crc_card> qd_magcard_stamp_program(qdq_app& app, const qd_program& program,
                                               translation_report& report) {
    const std::string model = qd_active_model(app);
    if (!app.peripherals.card_reader || (model != "67" && model != "97")) {
        fail(report, 1, "A source HP-67 or HP-97 is needed to record the program.");
        return {};
    }
    if (qd_program_load(app, program, {}, report)) return {};
    sim_handle& sim = *app.machine.sim;
    const qd_key_profile& profile = *profile_for(model);
    sim_set_switch(sim, profile.mode_switch, profile.prgm_position);
    sim_advance(sim, 10000);
    constexpr size_t steps_a_side = 112;
    // Trailing fillers do not count: 112 used steps fit on one side, and 113 need two.
    std::vector<crc_card> sides(used_steps(program) > steps_a_side ? 2 : 1);
    const CardSlot& slot = qd_card_slot(app);
    for (size_t i = 0; i < sides.size(); ++i) {
        const auto advance_while = [&](auto busy) {
            // Gives up after 400 rounds, 4,000,000 instructions, without saying so; the checks
            // after the insertion find out whether the card came back.
            for (int pass = 0; busy() && pass < 400; ++pass) sim_advance(sim, 10000);
        };
        advance_while([&] { return !crc_can_insert(*app.peripherals.card_reader); });
        // Noted before the insertion, so that a count exactly one higher proves that this card
        // came back and not an earlier one. It must also have been written to and carry the kind
        // of its side.
        const unsigned returned = slot.returned;
        const bool inserted = qd_card_insert_blank(app);
        advance_while([&] { return qd_card_in_reader(app); });
        const auto kind = i ? track_kind::program_2 : track_kind::program_1;
        if (!inserted || slot.returned != returned + 1 || !slot.side || !slot.side->dirty ||
            kind_of(*slot.side) != kind) {
            fail(report, 5, "The source ROM could not record the program card.");
            return {};
        }
        sides[i] = *slot.side;
    }
    return sides;
}

std::vector<crc_card> qd_hp41_card_record_listing(const qd_program& program,
                                                  translation_report& report) {
    if (program.model != "67" && program.model != "97") return {};
    const auto source = qd_hp41_card_open_model(program.model);
    if (source) return qd_magcard_stamp_program(*source, program, report);
    fail(report, 1, "An HP-67 or HP-97 is needed among the calculators to record the program.");
    return {};
}

// The card is read on a copy whether or not the change is to be applied, so a failed read writes
// no register of the real calculator.
bool qd_hp41_card_data(qdq_app& app, const crc_card& card, bool apply, translation_report& report) {
    sim_handle& sim = *app.machine.sim;
    const auto room = qd_hp41_room_for(app, 0);
    const int size = room ? room->size : 0, first = first_data_register(app);
    if (first < first_register || first > memory_end || size < smallest_size || size > largest_size)
        return fail(report, 6, "Set SIZE 026 or higher before reading a 67/97 data card.");
    std::string error;
    const auto copy = qd_open_hp41_preflight(app, error);
    if (!copy) return fail(report, 6, "Could not start the HP-41 card reader preview.");
    if (!qd_hp41_card_prepare(*copy, false, report)) return false;
    // The script takes SIZE as three digits: 63 becomes 0 6 3.
    const auto digits =
        format_text("xeq: SIZE\nkeys: %d %d %d\n", size / 100, size / 10 % 10, size % 10);
    // Keeps a failure that is already reported. Code 0 is no failure, as when the calculator wants
    // another side, and is replaced by 5.
    const auto incomplete = [&] {
        if (report.code && !report.message.empty()) return false;
        return fail(report, 5, "The HP-41 data-card preview did not complete.");
    };
    sim_handle& there = *copy->machine.sim;
    // Registers are copied and compared by address, so R00 must be at the same place in both
    // calculators.
    if (qd_script_run(*copy, digits).code || first_data_register(*copy) != first)
        return incomplete();
    // With the present values in the copy, whatever differs after the read comes from the card.
    for (int i = 0; i < size; ++i)
        sim_write_ram(there, first + i, sim_read_ram(sim, first + i).value_or(0));
    if (qd_hp41_card_read_track(*copy, card, report) != track_read::complete) return incomplete();

    std::vector<int> changed;
    for (int i = 0; i < size; ++i)
        if (sim_read_ram(there, first + i) != sim_read_ram(sim, first + i)) changed.push_back(i);
    report = {};
    if (apply) {
        for (const int i : changed)
            sim_write_ram(sim, first + i, sim_read_ram(there, first + i).value_or(0));
        ++app.input.touched;
        report.message = "The 82104A restored the data registers from this card.";
    } else if (changed.empty()) {
        report.message =
            "Read a data track through the 82104A. The card values match the current data "
            "registers.";
    } else {
        // The range runs from the first to the last changed register, and others between them may
        // stay the same: changes to R03 and R07 read as 2 data registers in R03–R07.
        report.message = format_text(
            "Read a data track through the 82104A. This changes %zu data register%s in "
            "R%02d–R%02d.",
            changed.size(), changed.size() == 1 ? "" : "s", changed.front(), changed.back());
    }
    return true;
}

bool qd_hp41_wants_blank_track(const qdq_app& app) {
    return qd_capabilities(app) & capability::card_reader_module &&
           shows(qd_display_text(app), "RDY ");
}

bool qd_hp41_data_track(qdq_app& app, const std::string& path, bool record, std::string& message) {
    const auto refuse = [&](const char* why) {
        message = why;
        return false;
    };
    if (!(qd_capabilities(app) & capability::card_reader_module))
        return refuse("Install the 82104A Card Reader in port 4.");
    if (!record) {
        const auto card = qd_magcard_read(path);
        // A file that is no card is given a program kind, so that the test below refuses it as
        // well.
        const auto kind = card ? kind_of(card->side) : track_kind::program_1;
        if (kind != track_kind::data_1 && kind != track_kind::data_2 &&
            kind != track_kind::hp41_data)
            return refuse("Choose an HP-41 or HP-67/97 data track XML file.");
        const CalculatorRuns running(app);
        translation_report report;
        const auto read = qd_hp41_card_read_track(app, card->side, report);
        message = report.message;
        // A calculator that asks for another side counts as a success; the message names the side.
        return read != track_read::failed;
    }
    if (!qd_hp41_wants_blank_track(app))
        return refuse("Run the program to its WDTA prompt before recording a blank track.");
    const CalculatorRuns running(app);
    sim_handle& sim = *app.machine.sim;
    if (!hyster_insert_blank(sim)) return refuse("The HP-41 card reader is unavailable or busy.");
    // Runs until the blank track has left the reader or the passes are used up. What was written
    // is then judged by its kind, so a track of another sort never reaches the file.
    for (int pass = 0; hyster_inserted(sim) && pass < most_passes; ++pass)
        sim_advance(sim, instructions_a_pass);
    ++app.input.touched;
    crc_card side;
    const auto track = hyster_written_track(sim);
    if (track) std::ranges::copy(*track, side.words);
    if (!track || kind_of(side) != track_kind::hp41_data)
        return refuse("WDTA did not record a data track. Check the calculator display.");
    if (!qd_magcard_write(path, side))
        return refuse("The track was recorded but the file could not be saved.");
    // Lets the calculator run on after the card, so that the message quotes a later display.
    sim_advance(sim, 10000);
    message = "Data track recorded. " + std::string(trim(qd_display_text(app)));
    return true;
}
