#include "translation/hp41/translate.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "listing/words.h"
#include "translation/flow.h"
#include "translation/hp41/catalog.h"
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

    void add(const qd_program_step& step) {
        const std::string& first = step.codes.front();
        const int code = std::strtol(first.c_str(), nullptr, 16);
        if (code >= 0x10 && code <= 0x1b) return key(code);
        if (code == 0x54 && !number.empty()) return change_sign();
        end_number();
        if (code == 0) return;  // it only keeps two numbers apart
        separate = false;
        for (const std::string& text : step.codes) {
            if (text == selector_byte)
                bytes.push_back(selector);
            else if (text == through_selector)
                bytes.push_back(0x80 + selector);
            else
                bytes.push_back(std::strtol(text.c_str(), nullptr, 16));
        }
        note_register(code, step);
    }

    void end_number() {
        if (number.empty()) return;
        if (separate) bytes.push_back(0);
        for (const char c : number)
            bytes.push_back(c == '-' ? 0x1c : c == 'E' ? 0x1b : c == '.' ? 0x1a : c - '0' + 0x10);
        number.clear();
        separate = true;
    }

    std::vector<uint8_t> bytes;
    int registers = 0;

private:
    // The HP-41 keeps a number with its signs in front.
    void key(int code) {
        const size_t exponent = number.find('E');
        if (code == 0x1b && exponent == number.npos)
            number += 'E';
        else if (code == 0x1a && exponent == number.npos && number.find('.') == number.npos)
            number += '.';
        else if (code < 0x1a)
            number += static_cast<char>('0' + code - 0x10);
    }
    void change_sign() {
        const size_t exponent = number.find('E');
        const size_t sign = exponent == number.npos ? 0 : exponent + 1;
        if (sign < number.size() && number[sign] == '-')
            number.erase(sign, 1);
        else
            number.insert(sign, "-");
    }

    void note_register(int code, const qd_program_step& step) {
        int highest = -1;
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
    bool separate = false;  // a number is the last instruction
};

std::string explain(const qd_program& source, const hp41_program& made,
                    const qd_program& translated) {
    std::string notes = translated.warning;
    const auto add = [&](const std::string& note) { notes += (notes.empty() ? "" : "\n") + note; };
    const program_flow flow = describe_flow(source);
    const register_usage usage = inspect_registers(flow);
    const auto uses = [&](int from, int to) {
        return usage.used() >> from & ((register_set{1} << (to - from)) - 1);
    };
    const auto labelled = [&](std::string_view letters) {
        return std::any_of(flow.commands.begin(), flow.commands.end(),
                           [&](const source_command& c) {
                               return c.kind == command_kind::label && c.name.size() == 4 &&
                                      letters.find(c.name[3]) != letters.npos;
                           });
    };
    const auto lies = [&](int index, int number) { return made.places[index] == number; };
    if (labelled("ABCDE")) add("Local letter labels A–E become numeric labels 10–14.");
    if (labelled("abcde")) add("Local letter labels a–e become numeric labels 15–19.");
    if (source.model == "95c" && flow[0].slot != flow[flow.size() - 1].slot)
        add("HP-95C slots A–D start at HP-41 labels 10–13. Use XEQ with USER off. Their "
            "numeric labels become 20–29, 30–39, 40–49 and 50–59, respectively.");
    if (uses(register_index::dotted, register_index::letters) && lies(register_index::dotted, 20))
        add("Dotted registers .0–.9 become R20–R29.");
    if (uses(register_index::letters, register_index::i) && lies(register_index::letters, 30))
        add("HP-67/97 storage registers A–E become R30–R34.");
    if (uses(register_index::i, register_index::secondary) && lies(register_index::i, 35))
        add("Use R35 for the source I register.");
    if (usage.statistics) add("Use the default HP-41 statistics block beginning at R11.");
    return notes;
}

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
    for (int i = 0; i < register_index::further; i++)
        made.places[i] = listing->homes[i] < 0 ? -1 : hp41_register(listing->homes[i]);
    const bool through_r0 = selects_through_r0(source.model);
    assembler code(through_r0 ? 0 : hp41_register(register_index::i));
    const auto name = static_cast<uint8_t>(label.size());
    code.bytes = {0xc0, 0x00, static_cast<uint8_t>(0xf1 + name), 0x00};
    code.bytes.insert(code.bytes.end(), label.begin(), label.end());
    for (const qd_program_step& step : listing->program.steps) code.add(step);
    code.end_number();
    for (const uint8_t byte : {0xc0, 0x00, 0x0d}) code.bytes.push_back(byte);
    if (code.bytes.size() > program_limit)
        return refuse(report, refusal::too_long, -1,
                      "The assembled program exceeds HP-41 program memory.");
    made.bytes = std::move(code.bytes);
    made.registers = usage.indirect ? std::max(code.registers, 36) : code.registers;
    made.notes = explain(source, made, listing->program);
    report.warning = made.notes;
    return made;
}
