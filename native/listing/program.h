// A keystroke program as text has it: its facts and its steps. Every reader makes one, and the
// editor, the key driver and the translator work on it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// What readers take at most.
constexpr int program_step_limit = 512;
constexpr int step_code_limit = 6;  // keycodes of a step

struct qd_program_step {
    int line = 0;                    // of the listing, from 1
    int number = -1;                 // as written before the step; -1: none
    char bank = 0;                   // the HP-95C's slot, 'A' to 'D', as written; 0: none
    std::vector<std::string> codes;  // keycodes of up to three characters: "24", "E", ".1", "-12"
    std::string text;                // the mnemonic as written, in single blanks
    bool user = false;               // keyed in USER mode

    bool operator==(const qd_program_step&) const = default;
};

// Where a program that moved to another model is started now.
struct moved_entry {
    int step = 0;              // of the source, from 1
    std::string new_label;     // what GTO takes: a label, or a step's number
    std::string source_label;  // the key that started it in the source, or its step

    bool operator==(const moved_entry&) const = default;
};

// What a translation leaves in the listing that it made. Registers count in this order: R0 to R9,
// R.0 to R.9, RA to RE, I, and the secondary ones of the HP-67 and HP-97.
struct translation_marks {
    bool translated = false;
    std::array<std::string, 36> register_redirects;  // the register that stands in; empty: the same
    std::array<std::string, 3>
        flag_registers;  // hold flags 0 to 2 that the load must set; empty: none
    std::vector<moved_entry> entries;
    bool index_was_r0 = false;  // I counts what R0 counted

    bool operator==(const translation_marks&) const = default;
};

struct qd_program {
    std::string model;  // in lower case, such as "15c"; empty: none given
    std::string title;
    std::vector<std::string> sources;
    std::string warning;  // a note on the reading or the translation
    std::vector<qd_program_step> steps;

    // Facts that comments tell the translator.
    bool keyboard_statistics = false;
    int indirect_index_max = 0;  // the highest value of I for (I), 1 to 9; 0: not given
    uint32_t initial_flag_mask = 0;
    uint32_t initial_flag_values = 0;
    uint32_t data_card_registers = 0;  // a bit a register

    // Of an HP-65 card: bits 0 to 4 are its lettered keys A to E; see card_setting.
    uint32_t card_settings = 0;

    translation_marks translation;

    bool operator==(const qd_program&) const = default;
};

namespace card_setting {
constexpr uint32_t letter_keys = 0x1f;
constexpr uint32_t radians = 0x20;       // runs in RAD
constexpr uint32_t resume_start = 0x40;  // starts with R/S instead of a lettered key
}  // namespace card_setting

// Why a program was not loaded or translated, for those who then try another way.
enum class refusal {
    none,
    // of the translator
    unnamed_step,
    missing_command,  // the target has no such command
    no_free_label,
    no_free_register,
    too_long,              // the translated program exceeds the target's memory
    shared_bank_code,      // several bank states reach the same code
    indirect_register,     // what (I) or a bank can reach is not known
    computed_branch,       // a computed branch can still select a label that moved
    number_entry,          // a call would cut or join a number
    register_unavailable,  // the calculator lacks a register of the program
    paths,                 // the program's paths cannot be followed
    other,
};

// The outcome of a load or of a translation.
struct translation_report {
    int code = 0;         // 0: done; else the kind of failure
    std::string message;  // sentences for the user
    std::string warning;
    refusal reason = refusal::none;
    int step = -1;  // of the source, from 0, that the message is about; -1: none

    bool converted = false;  // restructured on the way: the target's memory must be clear

    // Of a load.
    int entered = 0;            // steps whose keys were pressed
    int verified = 0;           // steps that the calculator showed afterwards
    unsigned keys = 0;          // pressed in all
    uint64_t cycles = 0;        // simulated
    std::string readback_text;  // the steps as the calculator showed them, a line each
};
