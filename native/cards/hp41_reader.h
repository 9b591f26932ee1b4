// The HP-41's card reader, driven as a person would: a card goes in, the calculator reads it, and
// its display tells what it wants next. Programs are tried on copies of the calculator first.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/events.h"
#include "listing/hp41/code.h"
#include "listing/program.h"

struct qdq_app;

// Card tracks, by the top digit of their first word.
enum class track_kind : unsigned { data_1 = 1, data_2, program_1, program_2, hp41_data };
inline track_kind kind_of(const crc_card& card) {
    return static_cast<track_kind>(card.words[0] >> 24);
}

// Reports say 0: done, 1: a reader or calculator is missing, 5: it failed, 6: not in its state.

// Wakes it up, gives it the SIZE that cards of the HP-67 need and, if asked for, turns on USER.
bool qd_hp41_card_prepare(qdq_app&, bool user_keys, translation_report&);

enum class track_read { failed, complete, wants_more };
track_read qd_hp41_card_read_track(qdq_app&, const crc_card&, translation_report&);

// What a program does that the reader's translation has trouble with.
struct hp67_features {
    bool prints = false, writes_data = false, merges = false, indirect_branch = false;
};
// The HP-41 program that the reader makes of a card's tracks, on a copy of the calculator.
hp41_bytes qd_hp41_card_program(const qdq_app&, std::span<const crc_card>, translation_report&,
                                hp67_features* = nullptr);
// The same on a calculator that nobody needs any more.
hp41_bytes qd_hp41_card_program_scratch(qdq_app&, std::span<const crc_card>, translation_report&,
                                        hp67_features* = nullptr);

// A calculator of this model from the catalog, for its keyboard and its card reader alone.
std::unique_ptr<qdq_app> qd_hp41_card_open_model(const std::string& model);
// The sides that an HP-67 or HP-97 records the program on; none when it cannot.
std::vector<crc_card> qd_magcard_stamp_program(qdq_app&, const qd_program&, translation_report&);
std::vector<crc_card> qd_hp41_card_record_listing(const qd_program&, translation_report&);

// A data card of the HP-67: what it would change, or the change itself.
bool qd_hp41_card_data(qdq_app&, const crc_card&, bool apply, translation_report&);

// A data track from a file, or into a file while the program waits for a blank card.
bool qd_hp41_data_track(qdq_app&, const std::string& path, bool record, std::string& message);
bool qd_hp41_wants_blank_track(const qdq_app&);
