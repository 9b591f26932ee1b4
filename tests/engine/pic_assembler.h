// An assembler for the PIC16, so that tests read like programs. One instruction a line, "name:" for
// a label, ";" for a comment; numbers as in C; files by number or name, without their bank.
#pragma once

#include <gtest/gtest.h>

#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "engine/lowpower/pic16.h"

namespace pic_assembler {

// Each letter of the word takes the bits of the operand that the same letter stands for.
struct row {
    // One letter for each operand, in the order in which they are written in the source.
    const char* operands;
    // Fourteen characters, highest bit first; 0 and 1 are fixed bits.
    const char* word;
};
inline const std::map<std::string, row>& instructions() {
    // The forms that step the pointer before or after have the signs in their names, so "MOVIWn++
    // 1" is the name and the operand n = 1. DW places a bare 14-bit word.
    static const std::map<std::string, row> table{
        {"NOP", {"", "00000000000000"}},       {"RESET", {"", "00000000000001"}},
        {"RETURN", {"", "00000000001000"}},    {"RETFIE", {"", "00000000001001"}},
        {"CALLW", {"", "00000000001010"}},     {"BRW", {"", "00000000001011"}},
        {"MOVLB", {"k", "000000001kkkkk"}},    {"OPTION", {"", "00000001100010"}},
        {"SLEEP", {"", "00000001100011"}},     {"CLRWDT", {"", "00000001100100"}},
        {"TRIS", {"k", "00000001100kkk"}},     {"MOVWF", {"f", "0000001fffffff"}},
        {"CLRW", {"", "00000100000000"}},      {"CLRF", {"f", "0000011fffffff"}},
        {"SUBWF", {"fd", "000010dfffffff"}},   {"DECF", {"fd", "000011dfffffff"}},
        {"IORWF", {"fd", "000100dfffffff"}},   {"ANDWF", {"fd", "000101dfffffff"}},
        {"XORWF", {"fd", "000110dfffffff"}},   {"ADDWF", {"fd", "000111dfffffff"}},
        {"MOVF", {"fd", "001000dfffffff"}},    {"COMF", {"fd", "001001dfffffff"}},
        {"INCF", {"fd", "001010dfffffff"}},    {"DECFSZ", {"fd", "001011dfffffff"}},
        {"RRF", {"fd", "001100dfffffff"}},     {"RLF", {"fd", "001101dfffffff"}},
        {"SWAPF", {"fd", "001110dfffffff"}},   {"INCFSZ", {"fd", "001111dfffffff"}},
        {"BCF", {"fb", "0100bbbfffffff"}},     {"BSF", {"fb", "0101bbbfffffff"}},
        {"BTFSC", {"fb", "0110bbbfffffff"}},   {"BTFSS", {"fb", "0111bbbfffffff"}},
        {"CALL", {"k", "100kkkkkkkkkkk"}},     {"GOTO", {"k", "101kkkkkkkkkkk"}},
        {"MOVLW", {"k", "110000kkkkkkkk"}},    {"ADDFSR", {"nk", "1100010nkkkkkk"}},
        {"MOVLP", {"k", "1100011kkkkkkk"}},    {"BRA", {"r", "11001rrrrrrrrr"}},
        {"RETLW", {"k", "110100kkkkkkkk"}},    {"LSLF", {"fd", "110101dfffffff"}},
        {"LSRF", {"fd", "110110dfffffff"}},    {"ASRF", {"fd", "110111dfffffff"}},
        {"IORLW", {"k", "111000kkkkkkkk"}},    {"ANDLW", {"k", "111001kkkkkkkk"}},
        {"XORLW", {"k", "111010kkkkkkkk"}},    {"SUBWFB", {"fd", "111011dfffffff"}},
        {"SUBLW", {"k", "111100kkkkkkkk"}},    {"ADDWFC", {"fd", "111101dfffffff"}},
        {"ADDLW", {"k", "111110kkkkkkkk"}},    {"MOVIW", {"nk", "1111110nkkkkkk"}},
        {"MOVWI", {"nk", "1111111nkkkkkk"}},   {"MOVIW++n", {"n", "00000000010n00"}},
        {"MOVIW--n", {"n", "00000000010n01"}}, {"MOVIWn++", {"n", "00000000010n10"}},
        {"MOVIWn--", {"n", "00000000010n11"}}, {"MOVWI++n", {"n", "00000000011n00"}},
        {"MOVWI--n", {"n", "00000000011n01"}}, {"MOVWIn++", {"n", "00000000011n10"}},
        {"MOVWIn--", {"n", "00000000011n11"}}, {"DW", {"k", "kkkkkkkkkkkkkk"}},
    };
    return table;
}

// Returned by value, so each assembly adds its labels to a copy of its own. The numbers are
// offsets within a bank, which is why PORTA, TRISA and LATA are all 0x0C: the program has to
// select the bank itself. W and F are the values of the destination bit d.
inline std::map<std::string, int> names() {
    return {{"W", 0},          {"F", 1},           {"INDF0", 0},     {"INDF1", 1},
            {"PCL", 2},        {"STATUS", 3},      {"FSR0L", 4},     {"FSR0H", 5},
            {"FSR1L", 6},      {"FSR1H", 7},       {"BSR", 8},       {"WREG", 9},
            {"PCLATH", 10},    {"INTCON", 11},     {"PORTA", 0x0C},  {"PORTB", 0x0D},
            {"PORTC", 0x0E},   {"PIR1", 0x11},     {"TMR0", 0x15},   {"TMR1L", 0x16},
            {"TMR1H", 0x17},   {"T1CON", 0x18},    {"PR2", 0x1B},    {"T2CON", 0x1C},
            {"TRISA", 0x0C},   {"TRISB", 0x0D},    {"TRISC", 0x0E},  {"TRISD", 0x0F},
            {"TRISE", 0x10},   {"PIE1", 0x11},     {"OPTION", 0x15}, {"ADRESL", 0x1B},
            {"ADCON0", 0x1D},  {"LATA", 0x0C},     {"LATB", 0x0D},   {"LATC", 0x0E},
            {"LATD", 0x0F},    {"LATE", 0x10},     {"TXREG", 0x1A},  {"TXSTA", 0x1E},
            {"SSP1BUF", 0x11}, {"SSP1CON1", 0x15}, {"CCPR1L", 0x11}, {"CCP1CON", 0x13},
            {"CCPR2L", 0x18},  {"CCP2CON", 0x1A},  {"IOCBN", 0x15}};
}

inline int encode(const row& form, const std::vector<int>& operands) {
    int word = 0;
    std::map<char, int> left;  // bits of each operand still to place, from the right
    for (size_t n = 0; n < operands.size() && form.operands[n]; ++n)
        left[form.operands[n]] = operands[n];
    // Goes from the lowest bit up and takes the lowest remaining bit of the letter's operand each
    // time. "ADDWF 0x20, F" puts 0x20 in the f places and 1 in d, which gives 0x07A0. Bits that
    // don't fit are dropped, so -1 in an eight-bit field becomes 0xFF, and an operand that was not
    // given counts as 0.
    for (int bit = 0; bit < 14; ++bit) {
        const char letter = form.word[13 - bit];
        if (letter == '1') word |= 1 << bit;
        if (letter == '0' || letter == '1') continue;
        word |= (left[letter] & 1) << bit;
        left[letter] >>= 1;
    }
    return word;
}

}  // namespace pic_assembler

// Translates the source twice: the first pass finds where the labels lie, the second encodes with
// all of them known, so a jump may name a label further down. This works because an instruction
// takes one word in either pass, which keeps the labels in place. Addresses count from 0, and an
// unknown instruction throws.
inline std::vector<uint16_t> assemble(const std::string& source) {
    using namespace pic_assembler;
    std::vector<uint16_t> words;
    auto symbols = names();
    for (int pass = 1; pass <= 2; ++pass) {
        words.clear();
        std::istringstream lines(source);
        for (std::string line; std::getline(lines, line);) {
            // Without a ";" find gives npos, and substr then keeps the whole line.
            line = line.substr(0, line.find(';'));
            for (char& c : line)
                if (c == ',') c = ' ';
            std::istringstream fields(line);
            std::string name;
            fields >> name;
            // The colon must touch the name. An instruction may follow on the same line, so the
            // next field is read as its name.
            if (name.ends_with(':')) {
                symbols[name.substr(0, name.size() - 1)] = static_cast<int>(words.size());
                name.clear();
                fields >> name;
            }
            // Blank lines, comments and labels on their own produce no word and so don't move the
            // address.
            if (name.empty()) continue;
            const auto found = instructions().find(name);
            if (found == instructions().end()) throw std::runtime_error("no instruction " + line);
            std::vector<int> operands;
            for (std::string text; fields >> text;) {
                const bool number =
                    std::isdigit(static_cast<unsigned char>(text[0])) || text[0] == '-';
                if (!number && pass == 2 && !symbols.count(text))
                    throw std::runtime_error("no symbol " + text);
                // Base 0 reads numbers as in C: 0x20 is 32, and 010 is 8.
                operands.push_back(number ? std::stoi(text, nullptr, 0) : symbols[text]);
            }
            // BRA holds the distance from the word after it, and words.size() is still its own
            // address here. From address 5 to a label at 2 the distance is 2 - 6 = -4, encoded as
            // 0x33FC. A plain number is likewise taken as the target address, not as a distance.
            if (found->second.operands == std::string("r"))
                operands.at(0) -= static_cast<int>(words.size()) + 1;
            words.push_back(static_cast<uint16_t>(encode(found->second, operands)));
        }
    }
    return words;
}
