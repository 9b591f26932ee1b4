// The card reader. Writing to its registers gives it commands; a data transfer moves one word from
// or to the card; its answers are a flag of the processor.
#include "engine/nut/hyster.h"

#include <algorithm>
#include <utility>

#include "engine/nut/nut.h"

namespace {

constexpr int hyster_pf = 0xFC;
constexpr int answer_flag = 1;
constexpr uint32_t highest_word = 0xFFF'FFFF;
constexpr int words_before_motor = 3;  // that a card takes while it stands still

// Card and reader share one state. Inserting a card replaces it whole, and the words stay after
// the card has left, which is how a written track can still be fetched.
struct hyster_state {
    hyster_track word{};
    uint8_t position = 0;  // words read or written
    bool inserted = false;
    bool motor = false;
    bool reading = false;
    bool writable = false;  // a blank card
    bool writing = false;
    bool write_pulse = false;  // a word was written and not yet acknowledged
    bool flag = false;         // the last answer

    // The 34th word pushes the card out by itself. The position then stays at 34, and the motor
    // and mode flags are left as they were.
    void pass_word() {
        if (++position == hyster_track_words) inserted = false;
    }
};

hyster_state& reader_of(const nut_reg& r) { return chip_data<hyster_state>(*r.hyster_chip); }

// The copy in the state lets event_restore_done set the processor's flag again after a restore.
void answer(nut_reg& r, hyster_state& h, bool value) {
    h.flag = value;
    r.set_ext_flag(answer_flag, value);
}

// While writing, the answer is true once for each pulse and false until another word is written.
// Otherwise true means that no word can be read now: the card is gone, the motor stands still or
// reading was not chosen.
bool motor_answer(hyster_state& h) {
    if (h.writing) return std::exchange(h.write_pulse, false);
    return !h.inserted || !h.motor || !h.reading;
}

// An empty result means that the number is no command; the flag then keeps its last answer and
// command() returns false.
std::optional<bool> carry_out(hyster_state& h, int n) {
    switch (n) {
        case 0:
        case 2:
            h.reading = h.writing = false;
            return false;
        case 1:
            h.reading = false;
            h.writing = true;
            // With the card already moving, a first pulse is given at once, so the program is
            // asked for a word before it has written one.
            h.write_pulse = h.inserted && h.motor;
            return false;
        case 3:
            h.reading = true;
            h.writing = false;
            return false;
        case 5:
            return h.inserted && !h.writable;
        case 7:
            // An assignment, not a comparison: the motor starts only with a card, and the answer
            // tells whether it did.
            return h.motor = h.inserted;
        case 9:
            return h.inserted;
        case 11:
            return motor_answer(h);
        case 12:
            h.inserted = h.motor = false;
            return false;
        case 13:
            return false;
        default:
            return std::nullopt;
    }
}

bool command(sim_handle&, nut_reg& r, int n) {
    hyster_state& h = reader_of(r);
    const auto result = carry_out(h, n);
    if (result) answer(r, h, *result);
    return result.has_value();
}

// A word of the card comes in both halves of C.
bool read_word(sim_handle&, nut_reg& r, int n) {
    hyster_state& h = reader_of(r);
    // With nothing to read, C and the position stay unchanged, yet the access still counts as
    // handled.
    if (n || !h.inserted || !h.motor || !h.reading || h.position >= hyster_track_words) return true;
    const uint64_t word = h.word[h.position];
    // The word 0x1234567 makes C 12345671234567, so a program finds it in the upper and in the
    // lower seven digits.
    r.c = word << 28 | word;
    h.pass_word();
    return true;
}

bool write_word(sim_handle&, nut_reg& r) {
    hyster_state& h = reader_of(r);
    // With the motor on, write mode is needed. At a standstill the mode doesn't matter, but only
    // positions 0, 1 and 2 can be filled.
    const bool ready = h.motor ? h.writing : h.position < words_before_motor;
    if (!ready || !h.inserted || !h.writable || h.position >= hyster_track_words) return true;
    // Takes the upper seven digits: C 89ABCDE1234567 stores 0x89ABCDE.
    h.word[h.position] = static_cast<uint32_t>(r.c >> 28);
    h.write_pulse = true;
    h.pass_word();
    return true;
}

void hyster_event(sim_handle& sim, chip& c, chip_event_code code, uint32_t, uint32_t) {
    hyster_state& h = chip_data<hyster_state>(c);
    nut_reg& r = nut(sim);
    switch (code) {
        case event_reset:
            // A reset also takes out the card and forgets its words.
            h = {};
            return answer(r, h, false);
        case event_restore_done:
            return answer(r, h, h.flag);
        case event_remove:
            // The peripheral entry goes together with the chip, because its handlers reach the
            // state through hyster_chip and would dereference null.
            r.peripheral[hyster_pf] = {};
            r.hyster_chip = nullptr;
            return answer(r, h, false);
        default:
            return;
    }
}

constexpr reg_detail hyster_reg_detail[] = {
    reg<&hyster_state::word>("word", 28, 16),
    reg<&hyster_state::position>("position", 6, 10, hyster_track_words),
    reg<&hyster_state::inserted>("inserted", 1, 2),
    reg<&hyster_state::motor>("motor", 1, 2),
    reg<&hyster_state::reading>("reading", 1, 2),
    reg<&hyster_state::writable>("writable", 1, 2),
    reg<&hyster_state::writing>("writing", 1, 2),
    reg<&hyster_state::write_pulse>("write_pulse", 1, 2),
    reg<&hyster_state::flag>("flag", 1, 2),
};

const chip_detail hyster_chip_detail{"Hyster card reader", chip_type::nut_hyster, hyster_reg_detail,
                                     hyster_event};

hyster_state* find_reader(const sim_handle& sim) {
    if (sim.arch != arch_nut) return nullptr;
    const nut_reg& r = *static_cast<const nut_reg*>(sim.processor);
    return r.hyster_chip ? &reader_of(r) : nullptr;
}

// Overwriting the state starts the card at position 0 with the motor and both modes off. The flag
// is raised after that, since the assignment clears the saved answer too, and a sleeping processor
// is woken to notice the card.
bool insert(sim_handle& sim, const hyster_state& card) {
    hyster_state* h = find_reader(sim);
    if (!h || h->inserted) return false;
    nut_reg& r = nut(sim);
    *h = card;
    h->inserted = true;
    answer(r, *h, true);
    if (!r.awake) nut_wake(sim, r);
    return true;
}

}  // namespace

chip* hyster_install(sim_handle& sim, plugin_module* module, chip_type, int, int) {
    if (sim.arch != arch_nut || nut(sim).hyster_chip) return nullptr;
    nut_reg& r = nut(sim);
    r.peripheral[hyster_pf] = {read_word, command, write_word};
    r.hyster_chip = &install_chip<hyster_state>(sim, module, hyster_chip_detail);
    return r.hyster_chip;
}

// Exactly 34 words of at most 28 bits are accepted. A larger word would spill into the upper copy
// when read_word joins the two halves.
bool hyster_insert(sim_handle& sim, std::span<const uint32_t> words) {
    const auto valid = [](uint32_t word) { return word <= highest_word; };
    if (words.size() != hyster_track_words || !std::ranges::all_of(words, valid)) return false;
    hyster_state card;
    std::ranges::copy(words, card.word.begin());
    return insert(sim, card);
}

// Being writable, the card makes command 5 answer false, unlike a card with given words.
bool hyster_insert_blank(sim_handle& sim) {
    hyster_state card;
    card.writable = true;
    return insert(sim, card);
}

bool hyster_inserted(const sim_handle& sim) {
    const hyster_state* h = find_reader(sim);
    return h && h->inserted;
}

// The count outlives the card: it stays until the next insertion or a reset.
int hyster_words_read(const sim_handle& sim) {
    const hyster_state* h = find_reader(sim);
    return h ? h->position : 0;
}

// Only a complete track is handed out. A card ejected after 33 words gives nothing, and neither
// does one that was not blank.
std::optional<hyster_track> hyster_written_track(const sim_handle& sim) {
    const hyster_state* h = find_reader(sim);
    if (!h || h->inserted || !h->writable || h->position != hyster_track_words) return std::nullopt;
    return h->word;
}
