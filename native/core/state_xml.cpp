// The elements of a saved state, and the values that they hold.
#include <algorithm>
#include <charconv>

#include "base/files.h"
#include "base/text.h"
#include "core/sockets.h"
#include "core/state_file.h"
#include "engine/hp41_ram.h"

namespace {

// --- Writing ---

std::string number(int value) { return std::to_string(value); }

// Each word becomes lower-case hexadecimal without leading zeros, with one blank between words:
// 0x1A and 0 give "1a 0". Sixteen digits hold any 64-bit value, so to_chars always has room. No
// words give an empty text, which words_of refuses when it is read back.
std::string hex_words(const std::vector<uint64_t>& words) {
    std::string text;
    for (const uint64_t word : words) {
        char digits[16];
        const auto end = std::to_chars(digits, digits + sizeof digits, word, 16).ptr;
        if (!text.empty()) text += ' ';
        text.append(digits, end);
    }
    return text;
}

xml_element chip_element(const MachineSnapshot::Chip& chip) {
    xml_element out{"chip",
                    {{"type", chip.type}, {"port", number(chip.port)}, {"nth", number(chip.nth)}},
                    "",
                    {}};
    for (const auto& reg : chip.registers) {
        xml_element one{"register", {{"name", reg.name}}, hex_words(reg.values), {}};
        // A register that starts at 0 is written without "first", and read_chip takes a missing
        // one as 0. The two defaults have to stay equal.
        if (reg.first) one.attributes.emplace_back("first", number(reg.first));
        out.children.push_back(std::move(one));
    }
    return out;
}

// --- Reading ---

struct fault {
    std::string text;
};

// Leaves the reading at once with a fault, which read_state turns into its error text. The name
// comes out of the file, so it is cut to 40 and made printable before it goes into the message.
[[noreturn]] void refuse(const xml_element& at) {
    throw fault{format_text("The saved state is damaged: its \"%s\" is not what it should be.",
                            printable(cut_at_character(at.name, 40)).c_str())};
}

// An attribute that is missing is damage, but an empty one passes. The reference points into the
// element and lives no longer than that does.
const std::string& text_of(const xml_element& at, std::string_view attribute) {
    const std::string* value = at.find(attribute);
    if (!value) refuse(at);
    return *value;
}

// Takes whole numbers from 0 up to and including `highest`. The range is checked on the parsed
// value, before the cast, so that a number too large for an int is refused and not cut short.
int number_of(const xml_element& at, std::string_view attribute, int highest) {
    const auto value = parse_integer(text_of(at, attribute), 10);
    if (!value || *value < 0 || *value > highest) refuse(at);
    return static_cast<int>(*value);
}

// The reverse of hex_words, but any run of blanks, tabs and line ends may stand between words: "1a
// 0" gives 26 and 0.
std::vector<uint64_t> words_of(const xml_element& at) {
    std::vector<uint64_t> words;
    const char* next = at.text.data();
    const char* const end = next + at.text.size();
    const auto blank = [](char c) { return c == ' ' || c == '\n' || c == '\t' || c == '\r'; };
    while (true) {
        next = std::find_if_not(next, end, blank);
        if (next == end) break;
        uint64_t word = 0;
        const auto [after, status] = std::from_chars(next, end, word, 16);
        // from_chars stops at the first character that is no hexadecimal digit, so a word must
        // also end at a blank or at the end of the text. "12x4" is refused, and so is "0x10",
        // which stops after its 0. A word of more than 64 bits fails by its status.
        if (status != std::errc() || (after != end && !blank(*after))) refuse(at);
        words.push_back(word);
        next = after;
    }
    // An element of this kind must hold at least one word and nothing nested.
    if (words.empty() || !at.children.empty()) refuse(at);
    return words;
}

constexpr xml_limits limits{64u << 20, 131072, 16, 20};

// 16,777,216, itself allowed, since number_of includes its upper bound.
constexpr int most = 1 << 24;  // addresses, elements and the like; the simulator knows better

// The number is held below the count of switches before it serves as an index. If a switch appears
// twice, the later position stands.
void read_switch(const xml_element& at, SavedState& state) {
    const int n = number_of(at, "number", static_cast<int>(state.machine.switches.size()) - 1);
    state.machine.switches[static_cast<size_t>(n)] = number_of(at, "position", 2);
}

void read_module(const xml_element& at, SavedState& state) {
    const std::string& file = text_of(at, "file");
    // A name in the folders of modules, and no way out of them.
    if (file.empty() || file == "." || file == ".." || file.find('/') != std::string::npos)
        refuse(at);
    // write_state saves only the file name of a module, so what is stored here has no folder yet.
    state.machine.modules.push_back(
        {number_of(at, "port", 4), file, text_of(at, "digest"), number_of(at, "rambox", 3)});
}

void read_ram(const xml_element& at, SavedState& state) {
    const int first = number_of(at, "first", most), count = number_of(at, "count", most);
    // Both the base and the size must match a row of the table; a block that merely overlaps one
    // is refused.
    const auto block = std::ranges::find_if(hp41_ram_block_table, [&](const auto& one) {
        return one.base == first && one.size == count;
    });
    if (block == hp41_ram_block_table.end()) refuse(at);
    // The bit is the number of the row in the table: the third row sets 1 << 2, that is 4. The
    // same block given twice changes nothing. write_state tests the bits by the same numbering.
    state.machine.ram_blocks |= 1u << (block - hp41_ram_block_table.begin());
}

void read_chip(const xml_element& at, SavedState& state) {
    MachineSnapshot::Chip chip{
        text_of(at, "type"), number_of(at, "port", 4), number_of(at, "nth", 255), {}};
    // Nothing but registers may lie in a chip, while a chip without registers is accepted. Their
    // order is kept.
    for (const auto& child : at.children) {
        if (child.name != "register") refuse(child);
        const int first = child.find("first") ? number_of(child, "first", most) : 0;
        chip.registers.push_back({text_of(child, "name"), first, words_of(child)});
    }
    state.machine.chips.push_back(std::move(chip));
}

// Runs are added in the order of the file. An element without runs is valid and adds nothing,
// which write_state relies on when there is no memory to save.
void read_memory(const xml_element& at, SavedState& state) {
    for (const auto& child : at.children) {
        if (child.name != "run") refuse(child);
        state.machine.memory.push_back({number_of(child, "first", most), words_of(child)});
    }
}

void read_page(const xml_element& at, SavedState& state) {
    state.machine.pages.push_back({number_of(at, "port", 4), number_of(at, "slot", 254),
                                   number_of(at, "writable", 1) != 0, words_of(at)});
}

// Maps the name of a child of the root to its reader. A new kind of element needs a row here as
// well as a part in write_state, or read_root will refuse what was saved.
constexpr struct {
    std::string_view name;
    void (*read)(const xml_element&, SavedState&);
} elements[] = {{"switch", read_switch}, {"module", read_module}, {"ram", read_ram},
                {"chip", read_chip},     {"memory", read_memory}, {"page", read_page}};

// Sections come from the sockets. Here they are only recognised by name, and read_root keeps them
// as whole elements without looking inside.
bool is_section(const xml_element& at) {
    return std::ranges::any_of(sockets().state_sections,
                               [&](const auto& one) { return at.name == one.element; });
}

SavedState read_root(const xml_element& root) {
    // The name and version are checked before anything else, so that another kind of file or
    // another version gets its own message and is not called damaged.
    if (root.name != "state") throw fault{"This file is not a saved state."};
    if (text_of(root, "version") != "1.0")
        throw fault{"The saved state was written by another version of the program."};
    SavedState state{text_of(root, "model"), text_of(root, "firmware"), {}, {}, {}};
    if (const auto* skin = root.find("skin")) state.skin = *skin;
    if (const auto* rom = root.find("rom")) state.rom = *rom;
    // Parsed directly and not by number_of, whose results are limited to an int. Without the
    // attribute the clock keeps its initial value.
    if (const auto* clock = root.find("clock")) {
        const auto time = parse_integer(*clock, 10);
        if (!time) refuse(root);
        state.clock = *time;
    }
    // The children may come in any order, and none of them is required.
    for (const auto& child : root.children) {
        const auto row =
            std::ranges::find_if(elements, [&](const auto& one) { return one.name == child.name; });
        // The table goes first: a section with the name of one of its elements would never be
        // reached.
        if (row != std::end(elements))
            row->read(child, state);
        else if (is_section(child))
            state.sections.push_back(child);
        else  // it would be lost with the next save
            throw fault{
                format_text("The saved state has a part that this version of the program "
                            "does not know: \"%s\".",
                            printable(cut_at_character(child.name, 40)).c_str())};
    }
    return state;
}

}  // namespace

// The counterpart of read_root: every name and attribute written here must be one that the readers
// above accept. Skin, ROM and clock are left out when they are empty or 0.
xml_element write_state(const SavedState& state) {
    const MachineSnapshot& machine = state.machine;
    xml_element root{"state",
                     {{"version", "1.0"}, {"model", state.model}, {"firmware", state.firmware}},
                     "",
                     {}};
    if (!state.skin.empty()) root.attributes.emplace_back("skin", state.skin);
    if (!state.rom.empty()) root.attributes.emplace_back("rom", state.rom);
    if (state.clock) root.attributes.emplace_back("clock", std::to_string(state.clock));
    auto& out = root.children;
    for (size_t n = 0; n < machine.switches.size(); ++n)
        out.push_back(
            {"switch",
             {{"number", number(static_cast<int>(n))}, {"position", number(machine.switches[n])}},
             "",
             {}});
    for (const auto& module : machine.modules)
        out.push_back({"module",
                       {{"port", number(module.port)},
                        {"file", file_name_of(module.path)},
                        {"digest", module.digest},
                        {"rambox", number(module.rambox)}},
                       "",
                       {}});
    // The shift binds before the `&`, so each row tests its own bit: with ram_blocks at 5, the
    // rows 0 and 2 are written.
    for (size_t n = 0; n < hp41_ram_block_table.size(); ++n)
        if (const auto& block = hp41_ram_block_table[n]; machine.ram_blocks >> n & 1)
            out.push_back(
                {"ram", {{"first", number(block.base)}, {"count", number(block.size)}}, "", {}});
    for (const auto& chip : machine.chips) out.push_back(chip_element(chip));
    xml_element memory{"memory", {}, "", {}};
    for (const auto& run : machine.memory)
        memory.children.push_back(
            {"run", {{"first", number(run.first)}}, hex_words(run.words), {}});
    out.push_back(std::move(memory));
    for (const auto& page : machine.pages)
        out.push_back({"page",
                       {{"port", number(page.port)},
                        {"slot", number(page.slot)},
                        {"writable", number(page.writable)}},
                       hex_words(page.words),
                       {}});
    // Sections go back as whole elements, after those of the machine.
    out.insert(out.end(), state.sections.begin(), state.sections.end());
    return root;
}

// Gives either a state or a text in `error`. Faults thrown by the readers end here; other
// exceptions pass through.
std::optional<SavedState> read_state(std::string_view bytes, std::string& error) {
    try {
        if (const auto root = read_xml(bytes, error, limits)) return read_root(*root);
        // read_xml has put its own reason into `error`, which is kept behind the general sentence.
        error = "The saved state is damaged. " + error;
    } catch (const fault& reason) {
        error = reason.text;
    }
    return std::nullopt;
}
