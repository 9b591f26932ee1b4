#include "assemble.h"

#include <set>
#include <sstream>

#include "expression.h"

namespace {

struct statement {
    int line;
    int address;
    std::string text;
};

// Where an operand starts: behind the longest start of the text that `known` accepts.
template <class Known>
size_t operand_position(const std::string& text, Known known) {
    for (size_t blank = text.rfind(' '); blank != std::string::npos && blank > 0;
         blank = text.rfind(' ', blank - 1))
        if (known(text.substr(0, blank))) return blank + 1;
    return std::string::npos;
}

class assembler {
public:
    explicit assembler(const instruction_set& with) : set(with) {}

    std::vector<rom_line> run(const std::string& source, std::string& error) {
        std::istringstream lines(source);
        for (std::string text; why.empty() && std::getline(lines, text);) {
            ++line;
            read(text.substr(0, text.find(';')));
        }
        for (const statement& s : statements) {
            if (!why.empty()) break;
            line = s.line;
            place(s);
        }
        if (!why.empty()) {
            error = "line " + std::to_string(line) + ": " + why;
            words.clear();
        }
        return std::move(words);
    }

private:
    const instruction_set& set;
    symbol_table symbols;
    std::vector<statement> statements;
    std::vector<rom_line> words;
    std::set<int> taken;
    std::string why;
    int line = 0;
    int address = 0;
    int behind = -1;        // the address behind the last word
    delayed_select select;  // what the words before it selected for the next branch

    void define(const std::string& name, int value) {
        if (!is_name(name))
            why = "\"" + name + "\" is no name";
        else if (!symbols.emplace(name, value).second)
            why = "\"" + name + "\" is defined twice";
    }

    // The first pass: names and addresses.
    void read(std::string text) {
        text = single_blanks(text);
        if (const size_t colon = text.find(':'); colon != std::string::npos) {
            define(text.substr(0, colon), address);
            text = single_blanks(text.substr(colon + 1));
        }
        if (text.empty() || !why.empty()) return;
        // "if p = 4" is an instruction: a name has no blanks.
        const size_t equals = text.find(" = ");
        if (equals != std::string::npos && equals == text.find(' ')) {
            const int value = evaluate(text.substr(equals + 3), symbols, why);
            if (why.empty()) define(text.substr(0, equals), value);
        } else if (text.rfind("org ", 0) == 0) {
            address = evaluate(text.substr(4), symbols, why);
            if (why.empty() && (address < 0 || address > set.highest_address))
                why = "there is no such address";
        } else {
            statements.push_back({line, address, text});
            address += length_of(text);
        }
    }

    int length_of(const std::string& text) const {
        if (set.encode) {
            std::string unknown;  // names that are still to come
            const auto later = [](const std::string&) { return 0; };
            return static_cast<int>(set.encode(text, address, later, unknown).size());
        }
        const operation* o = find_operation(text).first;
        return o ? o->size : 1;
    }

    std::pair<const operation*, std::string> find_operation(const std::string& text) const {
        if (set.words.count(text)) return {nullptr, ""};  // "goto keys" is no branch
        const size_t at = operand_position(
            text, [&](const std::string& name) { return set.operations.count(name) != 0; });
        if (at == std::string::npos) return {nullptr, ""};
        return {&set.operations.at(text.substr(0, at - 1)), text.substr(at)};
    }

    // The second pass: the words themselves.
    void place(const statement& s) {
        if (set.encode) {
            const auto value = [&](const std::string& text) {
                return evaluate(text, symbols, why);
            };
            int at = s.address;
            for (const int word : set.encode(s.text, s.address, value, why)) put(at++, word);
            return;
        }
        const auto [o, operand] = find_operation(s.text);
        if (!o) return put(s.address, one_word(s.text));
        const int value = evaluate(operand, symbols, why);
        if (!why.empty()) return;
        if (o->needs_clear_carry && s.address == behind && set.can_set_carry(words.back().word)) {
            why = "carry can be set here: write the condition";
            return;
        }
        const auto encoded = o->encode(value, branches_from(s.address), o->base);
        if (!encoded) {
            why = "\"" + operand + "\" is out of reach";
            return;
        }
        int at = s.address;
        for (const int word : *encoded) put(at++, word);
        if (o->size > 1 || o->second_word) behind = -1;  // a second word is no instruction
    }

    // The address of a word, as its branch sees it behind delayed selects.
    int branches_from(int at) const {
        if (at != behind || !select.mask) return at;
        const int ahead = set.branches_from_next_word ? 1 : 0;
        return (((at + ahead) & ~select.mask) | select.value) - ahead;
    }

    int one_word(const std::string& text) {
        if (const auto found = set.words.find(text); found != set.words.end()) return found->second;
        // A number may be written as an expression.
        const size_t at = operand_position(text, [&](const std::string& name) {
            const auto next = set.words.lower_bound(name + " ");
            return next != set.words.end() && next->first.rfind(name + " ", 0) == 0;
        });
        if (at != std::string::npos) {
            const int value = evaluate(text.substr(at), symbols, why);
            const auto found = set.words.find(text.substr(0, at) + std::to_string(value));
            if (why.empty() && found != set.words.end()) return found->second;
        }
        if (why.empty()) why = "\"" + text + "\" is no instruction";
        return 0;
    }

    void put(int at, int word) {
        if (!why.empty()) return;
        if (at > set.highest_address) why = "the program is too long";
        if (!taken.insert(at).second) why = "there is a word at this address already";
        words.push_back({1, at, word});
        note_select(at, word);
        behind = at + 1;
    }

    void note_select(int at, int word) {
        const delayed_select next = set.selects ? set.selects(word) : delayed_select{};
        if (at != behind || !next.mask) select = {};
        select.mask |= next.mask;
        select.value = (select.value & ~next.mask) | next.value;
    }
};

}  // namespace

std::vector<rom_line> assemble(const std::string& source, const instruction_set& set,
                               std::string& error) {
    return assembler(set).run(source, error);
}
