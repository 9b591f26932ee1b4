/*
 * Builds the list of HP-41 instructions, each a shared command name with the hexadecimal bytes
 * that encode it. Fixed tables supply the one-byte functions and the register operations; loops
 * derive the forms that take a digit, a register or a label. Those loops turn the shared index
 * into an HP-41 number through hp41_register() and hp41_label(). Where an operand is the selecting
 * register, a marker word stands in place of its byte, and whoever assembles the bytes must
 * replace it.
 */
#include "translation/hp41/catalog.h"

#include "base/text.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

struct function {
    const char* name;
    int byte;
};
// CHS is here the function 54. The sign inside a number has another byte, 1c, which the assembler
// writes.
constexpr function FUNCTIONS[] = {
    {"+", 0x40},       {"-", 0x41},       {"*", 0x42},      {"/", 0x43},       {"X<Y?", 0x44},
    {"X>Y?", 0x45},    {"X<=Y?", 0x46},   {"SIGMA+", 0x47}, {"SIGMA-", 0x48},  {"H.MS+", 0x49},
    {"H.MS-", 0x4a},   {"%", 0x4c},       {"DELTA%", 0x4d}, {"R<-P", 0x4e},    {"R->P", 0x4f},
    {"LN", 0x50},      {"X^2", 0x51},     {"SQRT", 0x52},   {"Y^X", 0x53},     {"CHS", 0x54},
    {"E^X", 0x55},     {"LOG", 0x56},     {"10^X", 0x57},   {"SIN", 0x59},     {"COS", 0x5a},
    {"TAN", 0x5b},     {"SIN^-1", 0x5c},  {"COS^-1", 0x5d}, {"TAN^-1", 0x5e},  {"INV", 0x60},
    {"ABS", 0x61},     {"FACT", 0x62},    {"X!=0?", 0x63},  {"X>0?", 0x64},    {"X<0?", 0x66},
    {"X=0?", 0x67},    {"INT", 0x68},     {"FRAC", 0x69},   {"D->R", 0x6a},    {"D<-R", 0x6b},
    {"H->H.MS", 0x6c}, {"H<-H.MS", 0x6d}, {"RND", 0x6e},    {"CLSIGMA", 0x70}, {"X<>Y", 0x71},
    {"PI", 0x72},      {"CLSTK", 0x73},   {"RUP", 0x74},    {"RDOWN", 0x75},   {"LASTX", 0x76},
    {"CLX", 0x77},     {"X=Y?", 0x78},    {"X!=Y?", 0x79},  {"X<=0?", 0x7b},   {"MEAN", 0x7c},
    {"STDDEV", 0x7d},  {"DEG", 0x80},     {"RAD", 0x81},    {"GRD", 0x82},     {"ENTER", 0x83},
    {"R/S", 0x84},     {"RTN", 0x85},     {"PSE", 0x89},    {"CLREG", 0x8a},   {".", 0x1a},
    {"EEX", 0x1b},     {"NULL", 0x00},
};

struct register_operation {
    const char* name;
    int byte;
};
constexpr register_operation REGISTER_OPERATIONS[] = {
    {"RCL", 0x90},  {"STO", 0x91},  {"STO+", 0x92}, {"STO-", 0x93},
    {"STO*", 0x94}, {"STO/", 0x95}, {"X<>", 0xce},
};

std::string hex(int byte) { return format_text("%02x", byte); }

class builder {
public:
    // The whole instruction becomes one step with its bytes as codes, however many bytes it has.
    void add(std::string name, std::vector<std::string> bytes) {
        qd_program_step step;
        step.codes = std::move(bytes);
        commands.push_back({std::move(name), {std::move(step)}});
    }
    std::vector<catalog_command> commands;
};

void add_registers(builder& made) {
    for (const auto& [name, byte] : REGISTER_OPERATIONS) {
        for (int index = 0; index < register_index::count; index++) {
            const int number = hp41_register(index);
            const bool recall = byte == 0x90;
            // RCL and STO have one-byte forms for R00 to R15: register 3 gives 23 to recall and 33
            // to store. Register 20 takes two bytes, 90 14, and so does STO+ with any register,
            // its byte 92 being above 91.
            if (number < 16 && byte <= 0x91)
                made.add(direct_command(name, index), {hex((recall ? 0x20 : 0x30) + number)});
            else
                made.add(direct_command(name, index), {hex(byte), hex(number)});
        }
        made.add(std::string(name) + "(I)", {hex(byte), std::string(through_selector)});
    }
    for (int index = 0; index < register_index::letters; index++) {
        made.add(direct_command("ISG", index), {"96", hex(hp41_register(index))});
        made.add(direct_command("DSE", index), {"97", hex(hp41_register(index))});
    }
    for (const char* operand : {"I", ""}) {  // R0 counts without a name
        made.add(std::string("ISG") + operand, {"96", std::string(selector_byte)});
        made.add(std::string("DSE") + operand, {"97", std::string(selector_byte)});
    }
}

void add_labels(builder& made) {
    // Goes on to 99, as indices from label_count up are labels of the same number.
    for (int index = 0; index < 100; index++) {
        const std::string name = label_name(index);
        const int label = hp41_label(index);
        // Labels 00 to 14 have short forms: label 10 gives 0b for LBL and bb 00 for GTO, while
        // label 20 takes cf 14 and d0 00 14. The 00 is room for the jump distance, which the HP-41
        // fills in itself.
        if (label <= 14) {
            made.add("LBL" + name, {hex(label + 1)});
            made.add("GTO" + name, {hex(0xb1 + label), "00"});
        } else {
            made.add("LBL" + name, {"cf", hex(label)});
            made.add("GTO" + name, {"d0", "00", hex(label)});
        }
        made.add("GSB" + name, {"e0", "00", hex(label)});
    }
    // Both begin with ae. The high bit of the second byte tells the call from the jump, so the
    // marker for indirect access makes a GSB here.
    made.add("GTOI", {"ae", std::string(selector_byte)});
    made.add("GSBI", {"ae", std::string(through_selector)});
}

}  // namespace

int hp41_register(int index) {
    if (index < register_index::dotted) return index;
    if (index < register_index::secondary) return index + 10;
    return index < register_index::further ? index - register_index::secondary + 10 : index;
}

// Index 0 gives label 10, 5 gives 0, 15 gives 20 and 25 gives 15. The ranges do not overlap, so no
// two labels meet.
int hp41_label(int index) {
    if (index >= label_count) return index;
    if (index < 5) return index + 10;
    if (index < 15) return index - 5;
    return index < 25 ? index + 5 : index - 10;
}

std::vector<catalog_command> hp41_commands(bool printer) {
    builder made;
    for (const auto& [name, byte] : FUNCTIONS) made.add(name, {hex(byte)});
    for (int digit = 0; digit < 10; digit++) {
        const std::string name = std::to_string(digit);
        made.add(name, {hex(0x10 + digit)});
        made.add("FIX" + name, {"9c", hex(digit)});
        made.add("SCI" + name, {"9d", hex(digit)});
        made.add("ENG" + name, {"9e", hex(digit)});
        made.add("SF" + name, {"a8", hex(digit)});
        made.add("CF" + name, {"a9", hex(digit)});
        made.add("F" + name + "?", {"ac", hex(digit)});
        made.add("F" + name + "?:CLEARS", {"aa", hex(digit)});
    }
    made.add("SIGMAREG14", {"99", "0e"});
    made.add("CF:22", {"a9", "16"});  // set by who keys a number
    made.add("SF:22", {"a8", "16"});
    made.add("F:22?", {"ac", "16"});
    made.add("F:22?:CLEARS", {"aa", "16"});
    add_registers(made);
    add_labels(made);
    if (printer) {
        // XROM 29,20 packed into two bytes: a0 + 29 / 4 is a7, and the remainder 1 times 64 plus
        // 20 is 54.
        made.add("PRTX", {"a7", "54"});
        made.add("PRTSTK", {"a7", "53"});
    }
    // A plain return would copy the list, since it is a member of a local and not the local
    // itself.
    return std::move(made.commands);
}
