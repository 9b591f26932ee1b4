// What the assembler has to know of a processor. Its one-word instructions are the words that the
// disassembler gives a text, read backwards; what takes an expression in place of a plain number
// in the word is an operation. A processor joins with a file like nut.cpp and a row in
// instruction_sets.cpp.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/octal_disassembler.h"

// None when the operand does not fit.
using encoded_words = std::optional<std::vector<int>>;

struct operation {
    int size;  // in words
    encoded_words (*encode)(int operand, int address, int base);
    int base;
    bool needs_clear_carry = false;  // else it is a conditional one, and has to be written so
    bool second_word = false;        // belongs to the instruction before it
};

// The value of an expression; 0 while the names in it are not known yet.
using expression = std::function<int(const std::string& text)>;

struct instruction_set {
    int highest_address;
    int highest_word;
    std::map<std::string, int> words;  // by text, each run of blanks a single one
    std::map<std::string, operation> operations;
    bool (*can_set_carry)(int word);
    delayed_select (*selects)(int word) = nullptr;  // none: the processor has no such words
    bool branches_from_next_word = true;  // a branch stays in the ROM of the word behind it
    // In place of the two maps, where an instruction has several operands: all of its words. How
    // many there are does not depend on the values.
    std::vector<int> (*encode)(const std::string& text, int address, const expression&,
                               std::string& error) = nullptr;
};

std::string single_blanks(const std::string& text);
std::string without_target(const std::string& mnemonic);

// The branches of the processors with octal words, which stay within a ROM of 256 words.
void enter_branches(instruction_set&, const branch_mnemonics&);

const instruction_set* find_instruction_set(int arch);  // none when nobody has written it yet
instruction_set capricorn_instruction_set();
instruction_set classic_instruction_set();
instruction_set cricket_instruction_set();
instruction_set nut_instruction_set();
instruction_set woodstock_instruction_set();
