/*
 * Turns a program of another model into the bytes of an HP-41 program. translate_program() gives a
 * listing whose steps hold bytes from the catalog; the assembler writes them behind a global
 * label, and an END closes the program. Keys of a number are held back until another instruction
 * follows, because signs move to the front of their part. Meanwhile the assembler records the
 * source line of each byte and the highest register, which gives the SIZE. The register places are
 * set before the notes are made, as those read them.
 */
#include "translation/hp41/translate.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "base/words.h"
#include "translation/flow.h"
#include "translation/hp41/catalog.h"
#include "translation/hp41/notes.h"
#include "translation/models.h"
#include "translation/planner/plan.h"
#include "translation/planner/routes.h"
#include "translation/registers.h"

namespace {

constexpr size_t program_limit = 4096;
constexpr size_t label_limit = 7;

// Writes the instructions of a translated listing, whose steps hold bytes in place of keycodes.
class assembler {
public:
    explicit assembler(int selecting_register) : selector(selecting_register) {}

    // A number key only extends the pending number; any other step writes that number out first,
    // so the order of the listing is kept. A step must have at least one code.
    void add(const qd_program_step& step) {
        const std::string& first = step.codes.front();
        const int code = std::strtol(first.c_str(), nullptr, 16);
        if (number.empty()) number_line = step.line;
        if (code >= 0x10 && code <= 0x1b) return key(code);
        // CHS belongs to the number only while one is pending; otherwise it stays the function 54.
        if (code == 0x54 && !number.empty()) return change_sign();
        end_number();
        // The number before has been written and `separate` is still set, so 12 NULL 3 becomes 11
        // 12 00 13.
        if (code == 0) return;  // it only keeps two numbers apart
        separate = false;
        // With R35 as the selector, "sel" becomes 23 and "ind" a3, the high bit asking for
        // indirect access.
        for (const std::string& text : step.codes) {
            if (text == selector_byte)
                bytes.push_back(selector);
            else if (text == through_selector)
                bytes.push_back(0x80 + selector);
            else
                bytes.push_back(std::strtol(text.c_str(), nullptr, 16));
        }
        lines.resize(bytes.size(), step.line);
        note_register(code, step);
    }

    // Writes 12.5E-3 as 11 12 1a 15 1b 1c 13. Directly behind another number a null byte goes
    // first, or the digits of both would run together. The bytes get the line of the number's
    // first key.
    void end_number() {
        if (number.empty()) return;
        if (separate) bytes.push_back(0);
        for (const char c : number)
            bytes.push_back(c == '-' ? 0x1c : c == 'E' ? 0x1b : c == '.' ? 0x1a : c - '0' + 0x10);
        lines.resize(bytes.size(), number_line);
        number.clear();
        separate = true;
    }

    std::vector<uint8_t> bytes;
    std::vector<int> lines;
    int registers = 0;

private:
    // The HP-41 keeps a number with its signs in front.
    void key(int code) {
        // A second EEX is ignored, and so is a point behind another point or in the exponent.
        const size_t exponent = number.find('E');
        if (code == 0x1b && exponent == number.npos)
            number += 'E';
        else if (code == 0x1a && exponent == number.npos && number.find('.') == number.npos)
            number += '.';
        else if (code < 0x1a)
            number += static_cast<char>('0' + code - 0x10);
    }
    void change_sign() {
        // Toggles the sign of the part being keyed: 12 becomes -12 and then 12 again, while 12E3
        // becomes 12E-3.
        const size_t exponent = number.find('E');
        const size_t sign = exponent == number.npos ? 0 : exponent + 1;
        if (sign < number.size() && number[sign] == '-')
            number.erase(sign, 1);
        else
            number.insert(sign, "-");
    }

    void note_register(int code, const qd_program_step& step) {
        int highest = -1;
        // The short forms hold the register in their low four bits: 23 and 33 both use R03.
        if (code >= 0x20 && code < 0x40) highest = code & 15;
        const bool operand = (code >= 0x90 && code <= 0x97) || code == 0xce || code == 0xae;
        if (operand)
            highest = step.codes[1] == selector_byte || step.codes[1] == through_selector
                          ? selector
                          : static_cast<int>(std::strtol(step.codes[1].c_str(), nullptr, 16));
        if (code == 0x47 || code == 0x48 || code == 0x70 || code == 0x7c || code == 0x7d)
            highest = 16;  // the sums
        registers = std::max(registers, highest + 1);
    }

    int selector;
    std::string number;
    int number_line = 0;
    bool separate = false;  // a number is the last instruction
};

}  // namespace

std::optional<hp41_program> translate(const qd_program& source, std::string_view label,
                                      const hp41_functions& functions, translation_report& report) {
    if (label.empty() || label.size() > label_limit)
        return refuse(report, refusal::other, -1,
                      "The HP-41 takes labels of one to seven characters.");
    const char* model = functions.prx ? "41cx-printer" : "41cx";
    const auto listing = translate_program(source, model, report);
    if (!listing) return {};

    const register_usage usage = inspect_registers(describe_flow(source));
    hp41_program made;
    // -1 marks a register of the source without a home in the translation.
    for (int i = 0; i < register_index::further; i++)
        made.places[i] = listing->homes[i] < 0 ? -1 : hp41_register(listing->homes[i]);
    const bool through_r0 = selects_through_r0(source.model);
    assembler code(through_r0 ? 0 : hp41_register(register_index::i));
    const auto name = static_cast<uint8_t>(label.size());
    // The text byte counts one more than the name, for the key assignment byte in front of it: AB
    // gives c0 00 f3 00 41 42.
    code.bytes = {0xc0, 0x00, static_cast<uint8_t>(0xf1 + name), 0x00};
    for (const char character : label) code.bytes.push_back(static_cast<uint8_t>(character));
    // What is written above the first step stays above the program.
    const auto& steps = listing->program.steps;
    code.lines.resize(code.bytes.size(), steps.empty() ? 0 : steps.front().line);
    for (const qd_program_step& step : steps) code.add(step);
    // A number at the very end is still held back here.
    code.end_number();
    // The END counts toward the limit but gets no lines, so `lines` stays three entries shorter
    // than `bytes`.
    for (const uint8_t byte : {0xc0, 0x00, 0x0d}) code.bytes.push_back(byte);
    if (code.bytes.size() > program_limit)
        return refuse(report, refusal::too_long, -1,
                      "The assembled program exceeds HP-41 program memory.");
    made.bytes = std::move(code.bytes);
    made.lines = std::move(code.lines);
    // Which registers are selected is known only when the program runs, so all of R00 to R35 must
    // exist.
    made.registers = usage.indirect ? std::max(code.registers, 36) : code.registers;
    made.notes = hp41_notes(source, made, *listing, functions);
    report.warning = made.notes;
    return made;
}
