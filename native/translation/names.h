// Names of commands. Every rule of the translator compares commands by name, so a function has one
// name on all models, and what differs in meaning differs in name: upper case, no blanks, symbols
// in ASCII, such as "X<>Y", "STO+4", "SIN^-1" or "RCL(I)".
//
//   LBLA GTO.3 GSBe   labels; the letters a to e are labels of their own on the HP-67 and HP-97
//   GTO@12 GSB@5      branches to a step's number; 0 is the top
//   GTO:B GSB:B       start the HP-95C's slot B; JUMPB3 goes to label 3 in it
//   STO(I) STO+(I)    the register that I selects, or R0 on the HP-19C and HP-29C
//   STOI STO+I        the register I itself
//   DSZI DSZ(I)       count in I, and in the register that it selects
//   DSZ ISZ           count in R0, on the HP-19C and HP-29C
//   X=Y?:SKIP2        skips two steps, on the HP-65; its DSZ:SKIP2 counts in R8
//   STO[A]            an element of the HP-15C's matrix A
//   FIX4 SCI6         also FLOAT 4 and FLOAT . of the HP-16C, and SCI of the HP-12C and HP-38
//   FIX DSP4          the format or the digits alone, on the HP-67 and HP-97
#pragma once

#include <optional>
#include <string>
#include <string_view>

// A step's text from the catalog of any model, in this spelling.
std::optional<std::string> canonical(std::string_view mnemonic);

// The name of the command that a model's keys call so.
std::optional<std::string> make_name(std::string_view model, std::string_view mnemonic);

// Labels have numbers: A to E are 0 to 4, the digits 5 to 14, .0 to .9 15 to 24, a to e 25 to 29.
// The HP-41's others have names such as ":42".
constexpr int label_count = 30;
int label_index(std::string_view label);  // -1: no label
std::string label_name(int index);

// A command on a numbered or lettered register: STO, RCL or X<>, with or without an operator.
struct register_command {
    std::string operation;  // "STO+"
    int index = -1;         // see register_index; -1: the command has no such operand
};
register_command numbered_operand(std::string_view name);

// The register of "ISG4" or "DSE.3"; -1 for all that counts elsewhere.
int counted_register(std::string_view name);

std::string register_name(int index);  // "4", ".4", "A", "I"; "S4" for the secondary ones
// As the model's keys call it: the HP-16C counts its registers to the base 16.
std::string register_label(std::string_view model, int index);
std::string direct_command(std::string_view operation, int index);

// "X<=Y?" for "X>Y?", and nothing for what has no opposite.
std::string opposite_test(std::string_view name);
// "X>=Y?" for "X<=Y?": the same question with X and Y exchanged.
std::string swapped_test(std::string_view name);

bool skips_instruction(std::string_view name);  // a test, a counter or SOLVE
// SOLVE or an integral. They run a routine again and again, and have the stack for themselves.
bool repeats_routine(std::string_view name);
bool number_entry_step(std::string_view name);  // a digit, ".", "EEX" or "CHS"
bool printer_spacing(std::string_view name);
bool statistics_command(std::string_view name);
