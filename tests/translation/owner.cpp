/*
 * Acts as a user who follows the notes of a translation. The constructor reads the sentences of
 * the notes with regular expressions into maps of registers, flags and starting points. The other
 * methods then use these maps to find an original register or flag on the target machine, to set
 * the machine up and to start it where the original would start. What no note mentions keeps its
 * own name, if the target has it.
 */
#include "owner.h"

#include <regex>

#include "base/words.h"

namespace {

constexpr int dotted = machine_register::dotted, letters = machine_register::letters,
              secondary = machine_register::secondary;

// The range is half open, so the 65 with 1 and 10 has R1 to R9. In `others` an S stands for all
// ten secondary registers.
struct named_registers {
    std::string_view models;
    int first, end;  // R0 to R9 and R.0 to R.9
    std::string_view others;
};
constexpr named_registers REGISTERS[] = {
    {"25 25c 33e 33c", 0, 8, ""},    {"10c", 0, 10, ""},          {"65", 1, 10, ""},
    {"12c 38c 38e 55", 0, 20, ""},   {"19c 29c", 0, 16, ""},      {"95c", 0, 16, "I"},
    {"34c 11c 15c 16c", 0, 20, "I"}, {"67 97", 0, 10, "ABCDEIS"},
};

// Calls `take` with what a sentence says in its gaps.
template <typename Take>
void each(const std::string& text, const char* sentence, Take take) {
    // A sentence with a single gap passes an empty second text, because a group that the pattern
    // lacks counts as unmatched.
    const std::regex pattern(sentence);
    for (std::sregex_iterator found(text.begin(), text.end(), pattern), end; found != end; ++found)
        take((*found)[1].str(), (*found)[2].str());
}

}  // namespace

// Empty text means that the model has no such register or is not in the table, as with the 41cx.
// Index 13 is ".3" on the 34c but "D" on the 16c, which counts in sixteens and reaches ".0" at 16.
std::string register_text(std::string_view model, int index) {
    for (const auto& [models, first, end, others] : REGISTERS) {
        if (!has_word(models, model)) continue;
        if (index < letters) {
            if (index < first || index >= end) return {};
            if (model == "16c")
                return (index < 16 ? "" : ".") + std::string(1, "0123456789ABCDEF"[index % 16]);
            return (index < dotted ? "" : ".") + std::to_string(index % 10);
        }
        const char name = index >= secondary ? 'S' : "ABCDEI"[index - letters];
        // Every index from 26 up is named S above, so the upper bound is needed here: 35 is S9,
        // and 36 is nothing.
        if (others.find(name) == others.npos || index >= secondary + 10) return {};
        return name == 'S' ? "S" + std::to_string(index - secondary) : std::string(1, name);
    }
    return {};
}

owner::owner(std::string_view source_model, std::string_view target_model, std::string text)
    : source(source_model), target(target_model), notes(std::move(text)) {
    read_registers();
    read_starts();
}

void owner::read_registers() {
    // The 41cx gets only 00 to 09 here, since register_text knows no names for it; a higher
    // register counts only when a note gives it.
    for (int i = 0; i < machine_register::further; i++)
        names.insert(target == "41cx" && i < dotted ? "0" + std::to_string(i)
                                                    : register_text(target, i));
    names.erase("");
    if (target == "65") names.erase("9");  // comparisons and angles change it
    // Marking the new place as taken keeps the original register of that name from claiming it
    // too. After "Use R5 for the original R3." register 3 is found in 5, and 5 has no place unless
    // it is moved as well.
    const auto move = [&](const std::string& now, const std::string& before) {
        moved[before] = now;
        taken.insert(now);
    };
    // The full stop must end the sentence, so that the dot in R.3 stays part of the name.
    each(notes, R"(Use R(\S+) for the original R(\S+)\.(?=\s|$))",
         [&](const std::string& now, const std::string& before) {
             const auto names_of = [](const std::string& text, auto name) {
                 const size_t dash = text.find("–R");
                 const std::string first = text.substr(0, dash);
                 // The dash takes three bytes in UTF-8 and the R one, hence 4.
                 const std::string last = dash == text.npos ? first : text.substr(dash + 4);
                 std::vector<std::string> all;
                 // Walks by index, so a range may cross from R9 to R.0: R8–R.1 gives 8, 9, .0 and
                 // .1.
                 for (int i = 0; i < 100 && (all.empty() || all.back() != last); i++)
                     if (const std::string next = name(i); !all.empty() || next == first)
                         all.push_back(next);
                 return all;
             };
             const auto places = names_of(now, [&](int i) {
                 return target == "41cx" ? (i < 10 ? "0" : "") + std::to_string(i)
                                         : register_text(target, i);
             });
             const auto originals =
                 names_of(before, [&](int i) { return register_text(source, i); });
             // Ranges pair up by position: R10–R12 for the original R0–R2 moves 0 to 10, 1 to 11
             // and 2 to 12.
             for (size_t i = 0; i < std::min(places.size(), originals.size()); i++)
                 move(places[i], originals[i]);
         });
    each(notes, R"(Use register (I) for the original program's R(0) index)", move);
    each(notes, R"(Flag (\d) uses R(\.?\w+) \(0 or 1)",
         [&](const std::string& flag, const std::string& place) {
             flag_registers[std::stoi(flag)] = place;
             taken.insert(place);
         });
    each(notes, R"(Use flag (\d+) for the original flag (\d))",
         [&](const std::string& now, const std::string& before) {
             flags[std::stoi(before)] = std::stoi(now);
         });
    each(notes, R"(The translation needs (.*?) for itself)",
         [&](const std::string& list, const std::string&) {
             for (const std::string_view name : words(list, ", "))
                 taken.insert(std::string(name.substr(1)));
         });
}

void owner::read_starts() {
    each(notes, R"((\S+): GTO (\S+), R/S)",
         [&](const std::string& before, const std::string& now) { starts[before] = now; });
    each(notes, R"((?:What began at step|Start) (\S+) (?:starts )?with XEQ (\d+))",
         [&](const std::string& before, const std::string& label) { starts[before] = label; });
    if (target != "41cx") return;
    const auto become = [&](const char* note, std::string_view labels, int first) {
        // A start that a note above gave explicitly stays, because emplace does not replace it.
        // With A at 10, C becomes 12.
        for (size_t i = 0; told(note) && i < labels.size(); i++)
            starts.emplace(labels.substr(i, 1), std::to_string(first + static_cast<int>(i)));
    };
    become("Local letter labels A–E become numeric labels 10–14.", "ABCDE", 10);
    become("Local letter labels a–e become numeric labels 15–19.", "abcde", 15);
    become("HP-95C slots A–D start at HP-41 labels 10–13.", "ABCD", 10);
    for (int i = 0; i < 10 && told("Labels .0–.9 become numeric labels 20–29."); i++)
        starts.emplace("." + std::to_string(i), std::to_string(20 + i));
}

std::string owner::place_of(int index) const {
    const std::string name = register_text(source, index);
    if (name.empty()) return {};
    // Asked before `taken`, which also contains the places that registers have moved to.
    if (const auto found = moved.find(name); found != moved.end()) return found->second;
    const std::string place = target == "41cx" && index < dotted ? "0" + name : name;
    return names.contains(place) && !taken.contains(place) ? place : "";
}

// A register that stands in for the flag comes before a renumbered flag; any value but zero counts
// as set.
bool owner::flag(machine& m, int flag) const {
    const auto place = flag_registers.find(flag);
    if (place != flag_registers.end()) return !m.memory(place->second).zero();
    const auto other = flags.find(flag);
    return m.flags[other == flags.end() ? flag : other->second];
}

void owner::set_flag(machine& m, int flag, bool set) const {
    const auto place = flag_registers.find(flag);
    const auto other = flags.find(flag);
    if (place != flag_registers.end())
        m.memory(place->second) = set ? 1 : 0;
    else
        m.flags[other == flags.end() ? flag : other->second] = set;
}

void owner::prepare(machine& m) const {
    each(notes, R"(Show (\d) decimal places first)",
         [&](const std::string& digits, const std::string&) {
             m.display_digits = std::stoi(digits);
         });
    if (told("Set RAD before")) m.angle = 1;
    // Puts Σx in register 14, the other sums behind it and n in 19.
    if (told("Set ΣREG 14")) m.place_sums(14);
}

bool owner::clears_x_first(bool runs_on) const {
    return told("press CLX before you key another") &&
           !(runs_on && told("unless you go on with R/S"));
}

// Returns false when neither the notes nor the label itself tell where to start; the machine is
// then left as it was.
bool owner::start(machine& m, const std::string& label) const {
    if (label.empty()) return m.start(0), true;
    // The comparison yields 1 for a leading @ and so strips it, as the keys are step numbers
    // without it.
    const auto found = starts.find(label.substr(label[0] == '@'));
    const bool told_how = found != starts.end();
    const std::string now = told_how ? found->second : label;
    if (target == "41cx") {
        // Only a single digit is the same label on the 41cx without a note.
        if (!told_how && (now.size() != 1 || now[0] > '9')) return false;
        return m.start_at_label(std::stoi(now));
    }
    const bool numbers = m.model().end == 's';
    // A step number of the original says nothing about the target's steps, so it needs a note.
    if (!told_how && (numbers || label[0] == '@')) return false;
    return m.start(numbers ? "@" + now : now);
}
