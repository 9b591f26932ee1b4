// Edits an HP-41's programs at random: steps, listings, new programs, Undo, Reload and Apply, while
// keys are assigned on the calculator. A list of listings and a table of keys say what it must hold
// after each Apply.
//
// In every other session programs are edited on the calculator, too, run, and moved by SIZE. Then
// no program may go but the one that was edited and those that the user was told of.
//
//   fuzz_hp41_editor SECONDS [FIRST]   tries the sessions from number FIRST on
//
// The sanitizers end the program at a fault; the number of its session was printed last.
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "../engine/minimal_definition.h"
#include "../engine/registers.h"
#include "../engine/temporary_file.h"
#include "../programs/made_up_hp41.h"
#include "base/words.h"
#include "core/app.h"
#include "engine/memory.h"
#include "listing/text.h"
#include "programs/editor.h"
#include "programs/hp41/memory.h"

namespace {

using Listing = std::vector<std::string>;

using Keys = std::map<int, std::string>;
// The state that the test compares: the programs in the order of the calculator's chain, and the
// name for each assigned key. Equality asks for the same order of programs, too.
struct World {
    std::vector<Listing> programs;
    Keys keys;
    bool operator==(const World&) const = default;
};

// What a version of the draft belongs to.
struct Version {
    // after_apply() starts from this world and not from what the calculator holds at the time,
    // because Apply on a version reached by Undo goes back to it.
    World world;  // when its program was read
    size_t program = 0;
    // Applies from this number on are the ones that this version takes back; see expect_keys().
    size_t applies = 0;  // so many were made before
};

// A key without an entry and a key with an empty name count as the same here, though not when two
// maps are compared.
std::string owner(const Keys& keys, int key) { return keys.contains(key) ? keys.at(key) : ""; }

// Functions have several names, so that only their codes tell whether they are the same.
Listing listing_of(const qd_editor_draft& draft) {
    // Turns a draft into rows that can be compared. Labels with quoted names keep their text, an
    // end such as .END. becomes END, and other rows become their codes.
    Listing rows;
    for (const auto& row : draft.rows)
        rows.push_back(row.text.starts_with("LBL \"") ? row.text
                       : row.text.ends_with("END.")   ? "END"
                       : row.text == "END"            ? row.text
                                                      : codes_of(row));
    return rows;
}

// Gives the whole row of the first such label, with LBL and the quotes, or nothing for a program
// without one.
std::string name_of(const Listing& program) {
    for (const auto& row : program)
        if (row.starts_with("LBL \"")) return row;
    return "";
}

// Each END closes a program and opens the next, so the last list is empty after a final END and is
// dropped. Rows behind the last END would go with it.
std::vector<Listing> programs_in(const Listing& rows) {
    std::vector<Listing> programs(1);
    for (const auto& row : rows) {
        programs.back().push_back(row);
        if (row == "END") programs.emplace_back();
    }
    programs.pop_back();
    return programs;
}

// What is in the first list and not in the second, each as often as it is missing.
std::vector<Listing> without(std::vector<Listing> programs, const std::vector<Listing>& others) {
    // Takes out one program for each match: X, X, Y without X leaves X, Y.
    for (const auto& one : others)
        if (const auto found = std::ranges::find(programs, one); found != programs.end())
            programs.erase(found);
    return programs;
}

// One random session: a calculator, its editor, and a model of both. step() does something to the
// editor or to the calculator and follows it in the model, and apply() compares the two.
struct Session {
    explicit Session(unsigned number)
        : random{std::mt19937(number)}, edited_there(number % 2 == 1) {
        const temporary_file file(minimal_definition(minimal_platform_named("coconut"), "41cx"));
        std::string error;
        expect(machine_open(app.machine, file.path, error), error);
        sim_stop(*app.machine.sim);
        set_registers(*app.machine.sim->chips.front(), "awake=0");
        hp41_ram_image ram = fresh_hp41(random.below(280));
        // Up to three programs. The outcome is not looked at, because world() later reads what the
        // memory really holds.
        for (int count = random.below(4); count > 0; --count)
            append_programs(ram, random.program(12, true), error);
        // The addresses have gaps, so each is asked for before it is copied.
        for (int address = 0; address < 0x200; ++address)
            if (ram.has(address)) sim_write_ram(*app.machine.sim, address, ram[address]);
        // Comes last, since it reads the memory and makes the first version.
        look_at(0);
    }

    // Prints the steps of the session so far, as the number alone does not tell what they were,
    // and ends the program.
    void expect(bool holds, const std::string& what) {
        if (holds) return;
        std::printf("\n%s%s: %s\n", story.c_str(), what.c_str(), editor.message.c_str());
        std::fflush(stdout);
        std::abort();
    }

    // Reads programs and keys anew from the calculator's memory, not from the editor's draft, so
    // that the draft can be checked against it. Memory that cannot be read is a fault in itself.
    World world() {
        World now;
        const auto ram = hp41_memory(app);
        expect(ram.has_value(), "no memory");
        const auto keys = keys_of(*ram);
        expect(keys.has_value(), "two have one key, or the calculator does not know of it");
        now.keys = *keys;
        for (size_t index = 0; index < hp41_chain(*ram).programs.size(); ++index) {
            qd_editor_draft program;
            std::string message;
            expect(hp41_store.read(app, static_cast<int>(index), program, message), message);
            now.programs.push_back(listing_of(program));
        }
        return now;
    }

    // Whether the calculator looks for what the key is assigned to.
    static void mark_key(hp41_ram_image& ram, int key, bool assigned) {
        // Each register holds one bit for a key, from digit 5 up, and bit 3 of the index chooses
        // between registers 10 and 15. Key 14 has index 13: digit 5 + 0 + 1 = 6, bit 4 * 6 + 1 =
        // 25, in register 15.
        const int index = key - 1, digit = 5 + 2 * (index / 16) + index / 4 % 2;
        const uint64_t bit = uint64_t{1} << (4 * digit + index % 4);
        uint64_t& bits = ram[index & 8 ? 15 : 10];
        bits = assigned ? bits | bit : bits & ~bit;
    }

    // As ASN does it: to the last label of this name, to a function, or to nothing.
    void assign(int key, const std::string& name) {
        // Works on a copy of the memory and of the code. The old assignment of the key is removed
        // first, in labels and in registers, then the new one is entered, and at the end
        // everything is written back.
        hp41_ram_image ram = *hp41_memory(app);
        hp41_bytes code = ram.programs();
        const auto mark = [&](int marked, bool assigned) { mark_key(ram, marked, assigned); };
        // A label keeps its key in its fourth byte, and 0 stands for none.
        for (const auto& label : hp41_labels(code))
            if (label.key == key) code[label.at + 3] = 0;
        // Assignments of functions lie from 0xC0 up, marked by 0xF0 in their top byte. A register
        // that is emptied keeps the mark, or the search would end there and miss those above.
        // Afterwards the address is that of the first register without a mark.
        int address = 0xC0;
        for (; ram.byte(address, 6) == 0xF0; ++address)
            if (ram.byte(address, 0) == key) ram[address] = uint64_t{0xF0} << 48;
        mark(key, false);
        // The mark on top, the function's code in the middle and the key in the lowest byte: key 3
        // gives 0xF0000000045903. Without room nothing is stored, and the key stays without an
        // assignment.
        if (name == "SIN" && address + 1 < ram.end()) {
            ram[address] = uint64_t{0xF0} << 48 | 0x045900 | static_cast<unsigned>(key);
            mark(key, true);
        }
        // Read again, because the loop above may have taken a key from one of the labels.
        auto labels = hp41_labels(code);
        // Searched from the back, so that the last of several labels with this name gets the key.
        const auto label = std::find_if(labels.rbegin(), labels.rend(),
                                        [&](const auto& one) { return one.name == name; });
        if (label != labels.rend()) {
            // A label has room for one key. If it had key 2 and gets key 5, the bit of key 2 must
            // go, or the calculator would look for an assignment that no longer exists.
            if (label->key) mark(label->key, false);
            code[label->at + 3] = static_cast<uint8_t>(key);
            mark(key, true);
        }
        ram.set_programs(code);
        for (address = 0; address < 0x200; ++address)
            if (ram.has(address)) sim_write_ram(*app.machine.sim, address, ram[address]);
    }

    // Keys stay with their names, but for what the applies did to them that are taken back, as far
    // as nobody has assigned them since.
    void expect_keys(const World& before, const World& now) {
        // Begins with the keys before this Apply and goes back from the newest one to the first
        // that the version does not contain. If such an Apply moved key 5 from P1 to P2 and P2
        // still has it, P1 is to get it back; if SIN has it by now, it stays. This must run before
        // apply() adds its own entry to the list.
        Keys expected = before.keys;
        for (size_t n = applies.size(); n-- > versions[current].applies;)
            for (int key = 1; key <= 80; ++key)
                if (owner(expected, key) == owner(applies[n].second.keys, key))
                    expected[key] = owner(applies[n].first.keys, key);
        // Restoring can leave empty names. They are removed so that an entry means an assigned
        // key.
        std::erase_if(expected, [](const auto& key) { return key.second.empty(); });
        const auto of_name = [](const Keys& keys, const std::string& name) {
            return std::ranges::count(keys, name, &Keys::value_type::second);
        };
        // No key may appear that was not expected, or under another name.
        for (const auto& [key, name] : now.keys)
            expect(owner(expected, key) == name, name + " has a key that was not its own");
        for (const auto& [key, name] : expected) {
            if (now.keys.contains(key)) continue;
            std::ptrdiff_t labels = 0;
            // Counts the labels of this name in all programs. A key may be missing if each of them
            // already has one: with two labels and three expected keys, one has to go. It may also
            // be missing if no such label is left.
            for (const auto& program : now.programs)
                labels += std::ranges::count(program, "LBL \"" + name + "\"");
            // A label has one key.
            expect(of_name(now.keys, name) == labels, name + " lost key " + std::to_string(key));
            // When there are too few labels, a key that the name had just before the Apply goes
            // before one that is only brought back. So the lost key must not have been the current
            // one while a restored one was kept.
            for (const auto& [other, owner_of_other] : now.keys)
                expect(owner_of_other != name || owner(before.keys, other) == name ||
                           owner(before.keys, key) != name,
                       name + " has an older key than " + std::to_string(key));
        }
    }

    // The calculator's own editor: a deleted step leaves nulls, and an inserted one brings a
    // register of them. GTO and XEQ that have run know their distances.
    void edit_there() {
        hp41_ram_image ram = *hp41_memory(app);
        hp41_bytes code = ram.programs();
        std::vector<size_t> steps;
        // Collects where the steps begin and passes over nulls. The bound keeps the four bytes
        // that are read below inside the code, and leaves out a step in the last three bytes.
        for (size_t at = 0; at + 3 < code.size(); at += instruction_bytes(code, at))
            if (code[at]) steps.push_back(at);
        if (steps.empty()) return;
        const size_t at = steps[static_cast<size_t>(random.below(static_cast<int>(steps.size())))];
        const auto place = code.begin() + static_cast<long>(at);
        const int what = random.below(4);
        if (what == 0) {
            // A global with more than 0xF0 in its third byte is a label, and its fourth byte is
            // the key. The key's bit has to be cleared before the label is overwritten.
            const bool assigned = is_hp41_global(code[at]) && code[at + 2] > 0xF0 && code[at + 3];
            if (assigned) mark_key(ram, code[at + 3], false);
            // The length of the code does not change; the step becomes as many nulls as it had
            // bytes.
            std::fill_n(place, instruction_bytes(code, at), uint8_t{0});
        } else if (what == 1 && free_address(ram) < ram.end() - 1) {
            // The condition above leaves at least two free registers, the most that a step takes
            // here.
            hp41_bytes step = random.below(3) ? random.instruction() : random.label();
            // Fills the step up with nulls to one register or two: three bytes become 7, nine
            // become 14. The code so remains a whole number of registers.
            step.resize(hp41_register_bytes * (step.size() > 7 ? 2 : 1));
            code.insert(place, step.begin(), step.end());
        } else if (what == 2) {
            // Gives the jumps with codes 0xB1 to 0xBF a second byte other than 0, as if they had
            // run.
            for (const size_t one : steps)
                if (code[one] >= 0xB1 && code[one] <= 0xBF) code[one + 1] = 0x23;
        } else if (const int free = ram.end() - free_address(ram); free > 2) {  // SIZE
            // Moves the programs down by one register. The old place is cleared, since the code is
            // held in a copy, and both addresses in register 13 go down by one, so the programs
            // keep their size. set_programs() then writes them to the new place.
            const int curtain = ram.curtain() - 1;
            for (int address = ram.end(); address < ram.curtain(); ++address) ram[address] = 0;
            ram[13] = (ram[13] & ~uint64_t{0xFFFFFF}) | static_cast<uint64_t>(curtain << 12) |
                      static_cast<uint64_t>(ram.end() - 1);
        }
        // Labels and ENDs form a chain in which each holds its distance from the one before, and
        // the first holds 0. Globals at 0, 20 and 35 get 0, 20 and 15. An inserted step changes
        // these distances, so they are set anew.
        std::optional<size_t> before;
        for (size_t one = 0; one < code.size(); one += instruction_bytes(code, one))
            if (is_hp41_global(code[one])) {
                hp41_set_link(code, one, before ? one - *before : 0);
                before = one;
            }
        ram.set_programs(code);
        for (int address = 0; address < 0x200; ++address)
            if (ram.has(address)) sim_write_ram(*app.machine.sim, address, ram[address]);
    }

    // Used where the calculator's own edits make the exact outcome unknown to the model. A program
    // that is gone must have been named in the last message, or the editor must have shown or
    // written it in just this form, and this second excuse holds once.
    void expect_nothing_lost(const World& before, const World& now) {
        int untold = 0;
        for (const auto& lost : without(before.programs, now.programs)) {
            const std::string label = name_of(lost);
            // Takes the name out of its row: LBL and the first quote are five characters, and the
            // last quote is one more, so from LBL "P1" the two characters P1 remain.
            const std::string name =
                label.empty() ? "(unnamed)" : label.substr(5, label.size() - 6);
            if (told.find(" " + name) != told.npos) continue;
            expect(std::ranges::find(seen, lost) != seen.end(), "lost " + join(lost, ", "));
            ++untold;
        }
        expect(untold <= 1, "several programs went without a word");
    }

    // Opening drops the changes since the last Apply but keeps the history up to it. The version
    // that was held then is replaced by the program as it is read now.
    void look_at(size_t program) {
        expect(editor.open(app, static_cast<int>(program)), "cannot be opened");
        seen.push_back(listing_of(editor.draft()));
        if (kept.empty()) kept.emplace_back();
        kept[held] = {world(), program, applies.size()};
        versions = kept;
        current = held;
    }

    // An edit after Undo removes the versions that Redo could have reached. With four versions and
    // the second one current, two remain, and the new one becomes the third. It belongs to the
    // same world and program as the one it came from.
    void changed(bool done) {
        if (!done || !editor.message.starts_with("Pending")) return;
        versions.resize(current + 1);
        versions.push_back(versions.back());
        ++current;
    }

    // One or two programs under six possible names, so that names often meet those in the
    // calculator or each other. choice() can add an END among the rows, and what follows it is a
    // program without a label.
    std::string listing() {
        std::string text;
        for (int count = 1 + random.below(2); count > 0; --count) {
            text += "LBL \"P" + std::to_string(random.below(6)) + "\"\n";
            for (int rows = random.below(6); rows > 0; --rows) text += choice().text + "\n";
            text += "END\n";
        }
        return text;
    }
    // Draws again until a row fits. A plain END is taken once in twenty times that it is drawn, so
    // that programs are split now and then; rows that end in END. are not taken.
    const qd_program_step& choice() {
        const auto& all = editor.choices();
        for (;;) {
            const auto& one = all[static_cast<size_t>(random.below(static_cast<int>(all.size())))];
            if (!one.text.ends_with("END.") && (one.text != "END" || random.below(20) == 0))
                return one;
        }
    }

    // What the calculator holds then, and which program is shown.
    std::pair<std::vector<Listing>, size_t> after_apply() {
        // Works out the result without the editor's help. An imported program replaces the first
        // of its name that this import has not stored itself, or else goes to the end; a new
        // program goes to the end in any case. With P1 and P2 in the calculator, importing P2 and
        // P3 gives P1, P2, P3, and P2 is shown.
        auto programs = versions[current].world.programs;
        size_t program = versions[current].program;
        const auto written = programs_in(listing_of(editor.draft()));
        if (editor.draft().imported || editor.draft().new_program) {
            std::vector<size_t> stored;  // these do not replace each other
            for (const auto& one : written) {
                size_t place = 0;
                while (place < programs.size() &&
                       (name_of(one).empty() || name_of(programs[place]) != name_of(one) ||
                        std::ranges::find(stored, place) != stored.end()))
                    ++place;
                // If nothing matched, the place is the present number of programs, which is the
                // index that the program gets when it is added.
                if (&one == &written[0]) program = place;
                if (editor.draft().imported && place < programs.size()) {
                    programs[place] = one;
                } else {
                    place = programs.size();
                    programs.push_back(one);
                }
                stored.push_back(place);
            }
        } else {
            // An edited program is taken out and what it has become is put in its place, which may
            // be several programs or none.
            const auto at = programs.begin() + static_cast<long>(program);
            const auto rest = programs.empty() ? at : programs.erase(at);
            programs.insert(rest, written.begin(), written.end());
        }
        // If the last program is gone, the one before it is shown: index 2 of two programs becomes
        // 1. Without any program the index is 0.
        return {programs, std::min(program, std::max<size_t>(programs.size(), 1) - 1)};
    }

    void apply() {
        const World before = world();
        std::pair<std::vector<Listing>, size_t> expected;
        // Worked out before the editor applies, while the draft and the version are still those to
        // be applied. Sessions with edits on the calculator leave it empty.
        if (!edited_there) expected = after_apply();
        const auto& [programs, program] = expected;
        if (!editor.apply()) {
            // A refusal may not leave half of its work behind, neither in programs nor in keys.
            expect(world() == before, "refused, and something has changed");
            // Counted by the beginning of the message, so that refusals that differ later on share
            // one count.
            ++refused[editor.message.substr(0, 60)];
            return;
        }
        ++applied;
        const World now = world();
        if (edited_there) {
            expect_nothing_lost(before, now);
        } else {
            // Only for the report: both lists go into the story if the next check is going to
            // fail.
            if (now.programs != programs)
                for (const std::vector<Listing>* all :
                     std::initializer_list<const std::vector<Listing>*>{&programs, &now.programs}) {
                    story += all == &programs ? "expected:\n" : "there is:\n";
                    for (const auto& one : *all) story += "  " + join(one, ", ") + "\n";
                }
            expect(now.programs == programs, "the programs are others");
            expect_keys(before, now);
            expect(editor.index() == static_cast<int>(program), "another program is shown");
        }
        // What this Apply brought into the calculator may be replaced by a later one without being
        // named.
        for (const auto& one : without(now.programs, before.programs)) seen.push_back(one);
        seen.push_back(listing_of(editor.draft()));
        // The checks above needed the list without this entry. From here the version counts it as
        // made, and the history as it stands is what look_at() returns to.
        applies.emplace_back(before, now);
        versions[current] = {now, program, applies.size()};
        kept = versions;
        held = current;
    }

    void step() {
        const int count = static_cast<int>(editor.draft().rows.size());
        // The row goes from -1, before the first, to the last one. The numbers from 22 up, drawn
        // only in sessions with edits on the calculator, stand for edit_there().
        const int row = random.below(count + 1) - 1, what = random.below(edited_there ? 26 : 22);
        // Called before the step is carried out, so that the story ends with the step that failed.
        const auto note = [&](const std::string& text) { story += text + "\n"; };
        if (what < 6) {
            const std::string codes = codes_of(choice());
            note("insert " + std::to_string(row) + " " + codes);
            changed(editor.edit("insert", row, codes));
        } else if (what < 9) {
            note("delete " + std::to_string(row));
            changed(editor.edit("delete", row, ""));
        } else if (what < 10 && random.below(2)) {
            std::vector<std::string> lines;  // of the text, one of which goes or moves
            const std::string shown = editor.text();
            for (ListingLines text(shown); text.next();) lines.emplace_back(text.line());
            const auto any = [&] {
                return lines.begin() + random.below(static_cast<int>(lines.size()));
            };
            // Both may be the same line, and then nothing moves.
            if (!lines.empty()) std::iter_swap(any(), any());
            if (!lines.empty() && random.below(2)) lines.erase(any());
            note("edit text " + join(lines, "\n"));
            changed(editor.import(join(lines, "\n"), true));
        } else if (what < 10) {
            const std::string text = listing();
            note("import " + text);
            changed(editor.import(text));
        } else if (what < 11) {
            const std::string name = "P" + std::to_string(random.below(9));
            note("new " + name);
            changed(editor.new_program(name));
        } else if (what < 14) {
            const bool redo = random.below(3) == 0;
            note(redo ? "redo" : "undo");
            // The index follows only if the editor really went back or forward, which keeps it
            // within the versions.
            if (editor.history(redo)) current += redo ? 1 : -1;
        } else if (what < 15) {
            const auto programs = static_cast<int>(qd_progmem_catalog(app).size());
            // An empty catalog still gives program 0 to open.
            const int program = random.below(std::max(programs, 1));
            note("open " + std::to_string(program));
            look_at(static_cast<size_t>(program));
        } else if (what < 20) {
            note("apply");
            apply();
        } else if (what >= 22) {
            note("edit there");
            edit_there();
        } else {
            const auto labels = hp41_labels(hp41_chain(*hp41_memory(app)).code);
            // Eight keys are few enough for assignments to meet. Of the numbers for the name, 0
            // takes the assignment away, 1 is the function SIN, and from 2 on they count through
            // the labels.
            const int key = 1 + random.below(8),
                      n = random.below(static_cast<int>(labels.size()) + 2);
            const std::string name = n == 0   ? ""
                                     : n == 1 ? "SIN"
                                              : labels[static_cast<size_t>(n) - 2].name;
            note("assign " + std::to_string(key) + " " + name);
            assign(key, name);
        }
        // Kept apart from the editor's message, which other steps replace. When apply() looks at
        // it, it still holds what the user was told before.
        for (const char* begin : {"Pending", "Undid", "Redid", "Error: The calculator has"})
            if (editor.message.starts_with(begin)) told = editor.message;
    }

    RandomCode random;
    qdq_app app;
    qd_editor editor;
    // The first follows the editor's history, with current as its index; the second is that
    // history as of the last Apply or opening, with held as its index.
    std::vector<Version> versions, kept;
    std::vector<std::pair<World, World>> applies;  // before and after
    size_t current = 0, held = 0;
    const bool edited_there;    // on the calculator
    std::vector<Listing> seen;  // what the editor has shown or written
    std::string told;           // of the programs that Apply replaces or deletes
    std::string story;
    // Shared by the sessions, so that main can print the totals at the end.
    static inline int applied = 0;
    static inline std::map<std::string, int> refused;
};

}  // namespace

int main(int count, char** arguments) {
    if (count < 2) return 1;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(atoi(arguments[1]));
    unsigned number = count > 2 ? static_cast<unsigned>(atoi(arguments[2])) : 0;
    for (; std::chrono::steady_clock::now() < end; ++number) {
        // The number is flushed before the session begins, and it is also the seed. An odd one
        // chooses a session with edits on the calculator, so a repeated session is of the same
        // kind.
        std::printf("\r%u", number);
        std::fflush(stdout);
        Session session(number);
        // The time is looked at between sessions, so one that has begun makes its 80 steps.
        for (int step = 0; step < 80; ++step) session.step();
    }
    // Shows how much was really tried: a run in which nearly everything is refused tests little.
    std::printf("\n%d applied\n", Session::applied);
    for (const auto& [message, times] : Session::refused)
        std::printf("%d refused: %s\n", times, message.c_str());
}
