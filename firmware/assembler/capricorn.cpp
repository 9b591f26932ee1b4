// The Capricorn's instructions are bytes with several operands. Their forms are what the
// disassembler writes for each opcode, with DR and AR in the places of the registers. ARP and DRP
// come before every instruction that uses them, so no code depends on the way that led to it.
//
//     LDMD  R40,X12,table+2
//     LDM   R46,=table         ; a pair also takes a word
//     DEF   table              ; a word
//     BYT   1,2,3
#include <cctype>
#include <sstream>

#include "base/text.h"
#include "hp75/capricorn/disassembler.h"
#include "instruction_set.h"

namespace {

constexpr int dr = 047, ar = 050;  // stand for the registers of the tables; DR takes one byte

struct form {
    int opcode;
    int operand;  // bytes of it; 0: none
};

bool is_hex(const std::string& word) {
    return word.size() > 1 && std::isdigit(static_cast<unsigned char>(word[0])) &&
           word.back() == 'H';
}

// The text with each run of letters and digits replaced.
template <class Replace>
std::string replace_words(const std::string& text, Replace replace) {
    std::string out, word;
    for (const char c : text + ' ') {
        if (std::isalnum(static_cast<unsigned char>(c))) {
            word += c;
            continue;
        }
        out += (word.empty() ? word : replace(word)) + c;
        word.clear();
    }
    out.pop_back();
    return out;
}

// "LDBD R47,X50,0000H" has the form "LDBD D,XA,n".
std::string form_of(const std::string& text) {
    return replace_words(text, [](const std::string& word) -> std::string {
        if (word == "R47") return "D";
        if (word == "R50") return "A";
        if (word == "X50") return "XA";
        return is_hex(word) ? "n" : word;
    });
}

const std::map<std::string, form>& forms() {
    static const std::map<std::string, form> all = [] {
        std::map<std::string, form> made;
        for (int opcode = 0200; opcode < 0400; ++opcode) {
            capricorn_decoder state{ar, dr, 0};
            const capricorn_source source{
                [=](uint16_t at) { return static_cast<uint8_t>(at ? 0 : opcode); }, nullptr};
            const capricorn_row row = cap_disassemble(source, 0, state);
            made.emplace(form_of(row.text), form{opcode, static_cast<int>(row.bytes.size()) - 1});
        }
        return made;
    }();
    return all;
}

struct reader {
    const expression& evaluate;
    std::string& error;
    int address;
    std::vector<int> bytes;

    void put(int value) {
        if (value < -128 || value > 0xFF) error = "a byte is too large";
        bytes.push_back(value & 0xFF);
    }
    void put_word(int value) {
        if (value < 0 || value > 0xFFFF) error = "an address is too large";
        bytes.push_back(value & 0xFF);
        bytes.push_back(value >> 8 & 0xFF);
    }
    int number(const std::string& text) {
        return evaluate(replace_words(text, [](const std::string& word) {
            return is_hex(word) ? "0x" + word.substr(0, word.size() - 1) : word;
        }));
    }

    static std::vector<std::string> split(const std::string& text) {
        std::vector<std::string> parts;
        std::istringstream all(text);
        for (std::string part; std::getline(all, part, ',');) parts.emplace_back(trim(part));
        return parts;
    }

    // The register that the text names, behind its sign or X; -1: it is something else.
    static int register_number(const std::string& text) {
        if (text == "R*") return 1;
        const size_t name = text.find_first_not_of("+-");
        if (name == std::string::npos || (text[name] != 'R' && text[name] != 'X')) return -1;
        const auto number = parse_integer(text.substr(name + 1), 8);
        return number && *number >= 0 && *number <= 077 ? static_cast<int>(*number) : -1;
    }

    void instruction(const std::string& name, const std::vector<std::string>& operands) {
        std::string shape = name;
        std::vector<std::string> values;
        int first = -1, second = -1;
        for (size_t n = 0; n < operands.size(); ++n) {
            const std::string& text = operands[n];
            const int number = register_number(text);
            if (!values.empty()) {  // the rest of a literal
                values.push_back(text);
                continue;
            }
            shape += n ? "," : " ";
            if (number < 0) {
                const bool marked = text[0] == '=';
                shape += marked ? "=n" : "n";
                values.push_back(text.substr(marked));
            } else if (text[0] == 'R' && n == 0) {
                shape += "D";
                first = number;
            } else {
                shape += (text[0] == 'R' ? "" : text.substr(0, 1)) + "A";
                second = number;
            }
        }
        if (name == "GTO" && values.size() == 1) {
            bytes = {0104, 0251};
            return put_word(number(values[0]) - 1);
        }
        const auto found = forms().find(shape);
        if (found == forms().end()) {
            error = "there is no such instruction";
            return;
        }
        if (first >= 0) bytes.push_back(0100 | first);
        if (second >= 0) bytes.push_back(second);
        bytes.push_back(found->second.opcode);
        operand(found->second, first, values);
    }

    void operand(const form& of, int first, const std::vector<std::string>& values) {
        constexpr int first_jump = 0360;
        const bool literal = (of.opcode & 0376) == 0250 || (of.opcode & 0370) == 0310;
        if (of.opcode >= first_jump) {
            const int distance = number(values[0]) - (address + 2);
            if (distance < -128 || distance > 127) error = "\"" + values[0] + "\" is out of reach";
            return put(distance & 0xFF);
        }
        if (!of.operand) return;
        if (!literal || of.opcode == 0316) return put_word(number(values[0]));
        const size_t length = of.opcode & 1 ? static_cast<size_t>(cap_dr_length(first)) : 1;
        if (length == 2 && values.size() == 1) return put_word(number(values[0]));
        if (values.size() != length) error = format_text("the operand has %zu bytes", length);
        for (const auto& value : values) put(number(value));
    }
};

std::vector<int> encode(const std::string& text, int address, const expression& evaluate,
                        std::string& error) {
    const std::string name = text.substr(0, text.find(' '));
    const auto operands = reader::split(text.substr(name.size()));
    reader r{evaluate, error, address, {}};
    if (name == "BYT")
        for (const auto& value : operands) r.put(r.number(value));
    else if (name == "DEF")
        for (const auto& value : operands) r.put_word(r.number(value));
    else
        r.instruction(name, operands);
    return r.bytes;
}

}  // namespace

instruction_set capricorn_instruction_set() {
    instruction_set set{0xFFFF, 0xFF, {}, {}, nullptr};
    set.encode = encode;
    return set;
}
