// The stack, the flags and the registers of the open calculator, as it shows them itself.
#pragma once

#include <string>
#include <vector>

struct qdq_app;

struct qdq_reg_row {
    // S: the stack and what there is once, R: a register, F: a flag, M: a matrix, E: an element of
    // the matrix before it, N: a note.
    char kind = 'S';
    std::string label, value;  // of a flag its number, and "1" or "0"
    int columns = 0;           // of a matrix
    bool writable = false;
    bool operator==(const qdq_reg_row&) const = default;
};
// May be asked often: the calculator goes on sleeping.
std::vector<qdq_reg_row> qdq_reg_rows(const qdq_app*);
// Some calculators tell only by their keys how they show numbers: this tries them on a silent copy,
// and is true when the rows say more now.
bool qdq_reg_learn(const qdq_app*);

// Takes what the user typed for the row of this kind and label. False with the reason.
bool qdq_reg_set(qdq_app*, char kind, const std::string& label, const std::string& text,
                 std::string& error);
std::string qdq_reg_clipboard(const qdq_app*);

// What a flag is for, and what to ask before it is changed. Either may be empty.
std::string qdq_flag_tip(const qdq_app*, const std::string& flag);
std::string qdq_flag_question(const qdq_app*, const std::string& flag, bool set);
