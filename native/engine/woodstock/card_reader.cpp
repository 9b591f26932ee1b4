/*
 * Carries a card's words to and from register C for firmware that works the reader through flags
 * and two data registers. crc_install hooks the handlers into the processor's instruction table
 * and ports, and they share one crc_state through r.crc_chip. The firmware sets the motor and the
 * direction by flags; then reading one port or writing the other moves a word and advances the
 * position. update_flags follows such changes, works out whether the card moves, and ejects it
 * after its last word.
 */
#include "engine/woodstock/card_reader.h"

#include <cstdio>

#include "engine/woodstock/woodstock.h"

namespace {

constexpr int card_words = 34;
constexpr uint64_t word_mask = 0xFFF'FFFF;
constexpr size_t to_card = 0x99, from_card = 0x9B;  // data registers

// Flags of the controller. The firmware knows the others alone.
constexpr uint16_t flag_card_moves = 1 << 0;  // as the motor, while a card is inside
constexpr uint16_t flag_motor = 1 << 9;
constexpr uint16_t flag_card = 1 << 10;
constexpr uint16_t flag_writes = 1 << 11;

// The firmware sets and clears flags; event_set_flag fills ext_flags. Only op_test_and_clear_flag
// looks at both.
struct crc_state {
    uint16_t flags = 0;
    uint16_t ext_flags = 0;  // the same flags, held by switches
    std::unique_ptr<crc_card> card;
    int32_t position = 0;  // of the next word
    // The card in a saved state.
    bool inserted = false;
    // The registers below describe this copy and not the owned card: event_save_start fills it,
    // and event_restore_done makes a card from it.
    crc_card image;
};

template <bool crc_card::*Member>
constexpr reg_detail image_flag(const char* name) {
    return {name,
            1,
            1,
            2,
            [](const void* data, int) -> uint64_t {
                return static_cast<const crc_state*>(data)->image.*Member;
            },
            [](void* data, int, uint64_t value) {
                static_cast<crc_state*>(data)->image.*Member = value != 0;
            },
            1};
}

constexpr reg_detail crc_registers[] = {
    reg<&crc_state::flags>("flags", 12, 2),
    reg<&crc_state::position>("position", 6, 10, card_words),
    reg<&crc_state::inserted>("inserted", 1, 2),
    image_flag<&crc_card::write_protect>("write_protect"),
    image_flag<&crc_card::write_blocked>("write_blocked"),
    image_flag<&crc_card::dirty>("dirty"),
    {"word", 28, card_words, 16,
     [](const void* data, int n) -> uint64_t {
         return static_cast<const crc_state*>(data)->image.words[n];
     },
     [](void* data, int n, uint64_t value) {
         static_cast<crc_state*>(data)->image.words[n] = static_cast<uint32_t>(value);
     },
     word_mask},
};

crc_state& crc_of(const woodstock_state& r) { return chip_data<crc_state>(*r.crc_chip); }

// The reader is ready for the next card before the application hears of this one.
void eject(chip& c) {
    crc_state& crc = chip_data<crc_state>(c);
    crc.position = 0;
    if (crc.card) sim_send_chip_msg_to_gui(c, std::move(crc.card));
}

// flag_card_moves is worked out anew on each call, so a change of card, motor or position has to
// be followed by one. At position 34 the card has passed: its flag goes and it is ejected.
void update_flags(chip& c) {
    crc_state& crc = chip_data<crc_state>(c);
    crc.flags &= static_cast<uint16_t>(~flag_card_moves);
    if (!crc.card) return;
    if (crc.flags & flag_motor) crc.flags |= flag_card_moves;
    if (crc.position < card_words) return;
    crc.flags &= static_cast<uint16_t>(~flag_card);
    eject(c);
}

// Bits 7 and up give n, and bit 4, set in the words ending in 060 and 160, adds 8. Word 0260 is
// 176: 176 >> 7 is 1, plus 8 gives flag 9, the motor.
constexpr int flag_number(int word) { return (word >> 7) + (word >> 1 & 8); }

void op_set_flag(sim_handle&, woodstock_state& r, int word) {
    crc_of(r).flags |= static_cast<uint16_t>(1 << flag_number(word));
    update_flags(*r.crc_chip);
}

// A flag held by a switch answers yes too, but only the firmware's own is cleared. Clearing
// flag_card_moves has no lasting effect while a card is inside and the motor runs, since
// update_flags sets it again.
void op_test_and_clear_flag(sim_handle&, woodstock_state& r, int word) {
    crc_state& crc = crc_of(r);
    const auto flag = static_cast<uint16_t>(1 << flag_number(word));
    if ((crc.flags | crc.ext_flags) & flag) r.answer_yes();
    crc.flags &= static_cast<uint16_t>(~flag);
    update_flags(*r.crc_chip);
}

bool passes(const crc_state& crc, bool writing) {
    return crc.card && crc.flags & flag_motor && writing == ((crc.flags & flag_writes) != 0) &&
           crc.position < card_words;
}

// A word fills both halves of C.
void crc_read(sim_handle&, woodstock_state& r) {
    crc_state& crc = crc_of(r);
    // C is cleared first, so a read that finds no word to pass gives zero.
    r.c = 0;
    if (!passes(crc, false)) return;
    const uint64_t word = crc.card->words[crc.position++];
    // The 28 bits fill C's 56: word 0x0000001 gives 0x00000010000001.
    r.c = word << 28 | word;
    update_flags(*r.crc_chip);
}

// The upper half of C, bits 28 to 55, goes to the card. On a protected card the word is dropped
// and write_blocked noted, yet the position advances, so the card still runs through and comes
// out.
void crc_write(sim_handle&, woodstock_state& r) {
    crc_state& crc = crc_of(r);
    if (!passes(crc, true)) return;
    if (crc.card->write_protect) {
        crc.card->write_blocked = true;
    } else {
        crc.card->words[crc.position] = static_cast<uint32_t>(r.c >> 28 & word_mask);
        crc.card->dirty = true;
    }
    ++crc.position;
    update_flags(*r.crc_chip);
}

void crc_event_fn(sim_handle& sim, chip& c, chip_event_code code, uint32_t arg1, uint32_t arg2) {
    crc_state& crc = chip_data<crc_state>(c);
    switch (code) {
        case event_reset:
        case event_wake:
            crc.flags = 0;
            return eject(c);
        case event_save_start:
            crc.inserted = crc.card != nullptr;
            crc.image = crc.card ? *crc.card : crc_card{};
            return;
        case event_restore_start:  // another card comes with the state
            // Without this, event_restore_done would overwrite the pointer and destroy the card
            // that is inside now.
            return eject(c);
        case event_restore_done:
            crc.card = crc.inserted ? std::make_unique<crc_card>(crc.image) : nullptr;
            return;
        case event_set_flag:
            // The firmware's words reach flags 0 to 11 alone.
            if (arg1 >= 12) return;
            crc.ext_flags =
                static_cast<uint16_t>((crc.ext_flags & ~(1u << arg1)) | (arg2 != 0) << arg1);
            return;
        case event_remove:
            // The card goes back first, while the chip that holds it still exists.
            eject(c);
            woodstock_unplug(woodstock(sim), {op_set_flag, op_test_and_clear_flag},
                             {to_card, from_card});
            woodstock(sim).crc_chip = nullptr;
            return;
        default:
            return;
    }
}

const chip_detail crc_chip_detail{"CRC", chip_type::woodstock_crc, crc_registers, crc_event_fn};

}  // namespace

chip* crc_install(sim_handle& sim, plugin_module* module, chip_type, int, int) {
    if (sim.arch != arch_woodstock) {
        std::fputs("CRC only supports Woodstock architecture\n", stderr);
        return nullptr;
    }
    woodstock_state& r = woodstock(sim);
    if (r.crc_chip) return nullptr;
    r.crc_chip = &install_chip<crc_state>(sim, module, crc_chip_detail);

    // Words n x 200 + 0 and + 60 set flags, those 100 above test them. 0000 stays the nop.
    for (size_t n = 0; n < 8; ++n) {
        if (n > 0) r.op_table[n * 0200] = op_set_flag;
        r.op_table[n * 0200 + 0100] = op_test_and_clear_flag;
        // The second group stops at n = 3, flag 8 + 3 = 11.
        if (n >= 4) continue;
        r.op_table[n * 0200 + 0060] = op_set_flag;
        r.op_table[n * 0200 + 0160] = op_test_and_clear_flag;
    }
    r.ram_present[to_card] = r.ram_present[from_card] = true;
    // Each register works one way: reading to_card gives zero, and a write to from_card is
    // ignored.
    r.port[to_card] = {[](sim_handle&, woodstock_state& s) { s.c = 0; }, crc_write};
    r.port[from_card] = {crc_read, [](sim_handle&, woodstock_state&) {}};
    return r.crc_chip;
}

bool crc_can_insert(const chip& c) {
    const auto& crc = *static_cast<const crc_state*>(c.data.get());
    return !crc.card && !(crc.flags & flag_motor);
}

bool crc_insert(chip& c, std::unique_ptr<crc_card>& card) {
    if (!card || !crc_can_insert(c)) return false;
    crc_state& crc = chip_data<crc_state>(c);
    crc.card = std::move(card);
    // From here on the mark tells of this pass alone.
    crc.card->write_blocked = false;
    // crc_read joins two copies of a word by shift and OR; bits above the 28th would spill into
    // the upper copy.
    for (uint32_t& word : crc.card->words) word &= word_mask;
    crc.position = 0;
    crc.flags |= flag_card;
    update_flags(c);
    return true;
}

bool crc_is_moving_card(sim_handle& sim) {
    const chip* c = sim_find_chip(sim, crc_chip_detail.name);
    return c && static_cast<const crc_state*>(c->data.get())->flags & flag_card_moves;
}

std::unique_ptr<crc_card> crc_take_out(sim_handle& sim) {
    chip* c = sim_find_chip(sim, crc_chip_detail.name);
    if (!c) return nullptr;
    crc_state& crc = chip_data<crc_state>(*c);
    // The card is taken before update_flags runs, which then finds none and ejects nothing; the
    // caller gets it instead of the application.
    auto card = std::move(crc.card);
    crc.flags &= static_cast<uint16_t>(~flag_card);
    crc.position = 0;
    update_flags(*c);
    return card;
}

const crc_card* crc_claim_restored_card(sim_handle& sim) {
    const chip* c = sim_find_chip(sim, crc_chip_detail.name);
    return c ? static_cast<const crc_state*>(c->data.get())->card.get() : nullptr;
}
