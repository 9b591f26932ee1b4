/*
 * Turns each element of a definition file into a part of the calcdef. A table gives every element
 * its permitted parents, its known attributes and a read function; find_element_rule picks the row
 * and read_element runs it. Readers append to lists, and those of nested elements work on the last
 * entry, so elements must arrive in document order, parents first. The current character and digit
 * pass through the definition_reader in the same way. Values must have passed
 * check_attribute_values before, because readers use the numbers without testing their form again.
 */
#include "engine/calcdef_elements.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "base/words.h"
#include "engine/calcdef_flags.h"
#include "engine/calcdef_limits.h"
#include "engine/calcdef_patterns.h"

namespace {
using element = definition_element;

bool require(definition_reader& r, const element& e, const char* name, const char* attribute) {
    return e.find(attribute) || r.fail("%s element doesn't have %s attribute", name, attribute);
}

// For elements that are accepted in their place but add nothing to the definition.
bool nothing(definition_reader&, const element&) { return true; }

// Architecture and platform must be known before any other element is read: flag names, chips and
// memory limits are all judged by them. A missing or different version draws only a warning.
bool read_calcdef(definition_reader& r, const element& e) {
    calcdef& def = r.def;
    if (const std::string* version = e.find("version"); !version)
        warning("calcdef element doesn't have version attribute\n");
    else if (*version != "1.0")
        warning("Unrecognized version '%s' of QCF format\n", printable(*version).c_str());
    for (const char* needed : {"arch", "platform", "model"})
        if (!require(r, e, "calcdef", needed)) return false;
    def.arch = find_arch_by_name(*e.find("arch"));
    if (!def.arch) return r.fail("Unknown architecture %s", e.find("arch")->c_str());
    def.platform = find_platform_by_name(*e.find("platform"));
    if (!def.platform) return r.fail("Unknown platform %s", e.find("platform")->c_str());
    def.model = *e.find("model");
    def.arch_variant = e.number("arch_variant");
    // Comes last because it compares architecture, platform, model and variant with one another.
    return check_machine(r);
}

bool read_inst_clock(definition_reader& r, const element& e) {
    if (!require(r, e, "inst_clock", "freq")) return false;
    // Dereferenced without a test, as check_attribute_values has already refused a frequency that
    // does not parse.
    r.def.clock_frequency = *parse_number(*e.find("freq"));
    return true;
}

bool read_key_scanner(definition_reader& r, const element& e) {
    r.def.as_flags = e.number("as_flags") != 0;
    return true;
}

bool read_keyboard(definition_reader& r, const element&) {
    if (r.def.keyboard) return r.fail("only one keyboard element allowed per qcf file");
    // The empty map must exist before the first key, which read_key inserts without asking whether
    // there is a keyboard.
    r.def.keyboard.emplace();
    return true;
}

// One or two names with a comma between them.
bool read_return_lines(definition_reader& r, const std::string& text, key_definition& key) {
    constexpr size_t longest_name = 20;
    if (std::count(text.begin(), text.end(), ',') > 1)
        return r.fail("key element maximum of two ret_lines are supported");
    // No chip is given, so the architecture's first flag of that name is taken. A name that is too
    // long counts as unknown, like one missing from the table.
    const auto line = [&](std::string_view name) {
        return name.size() > longest_name ? nullptr : find_flag(r.def.arch, {}, name);
    };
    // Without a comma the position is npos and the first substr takes the whole text. For "ka,kb"
    // on a Woodstock the lines become the rows with flags 7 and 8; "ka," fails, since no flag has
    // an empty name.
    const size_t comma = text.find(',');
    key.line1 = line(std::string_view(text).substr(0, comma));
    if (comma != std::string::npos) key.line2 = line(std::string_view(text).substr(comma + 1));
    return (key.line1 && (key.line2 || comma == std::string::npos)) ||
           r.fail("key has invalid ret_line attribute \"%s\"", text.c_str());
}

bool read_key(definition_reader& r, const element& e) {
    key_definition key;
    // A key may do without return lines, but lines that are given must all be known.
    if (const std::string* lines = e.find("ret_line"); lines && !read_return_lines(r, *lines, key))
        return false;
    for (const char* needed : {"user_keycode", "hw_keycode"})
        if (!require(r, e, "key", needed)) return false;
    key.scan_line = e.number("scan_line");
    key.hw_keycode = e.number("hw_keycode");
    // The second member is false when the key code was there already; the later key has then
    // replaced the earlier one.
    if (!r.def.keyboard->insert_or_assign(e.number("user_keycode"), key).second)
        warning("duplicate key element\n");
    return true;
}

bool read_switch(definition_reader& r, const element& e) {
    if (!require(r, e, "switch", "number")) return false;
    // A repeated number makes a second entry instead of extending the first, and lookups then find
    // the later one. The positions that follow go to this entry.
    r.def.switches.push_back({e.number("number"), {}});
    return true;
}

bool read_switch_pos(definition_reader& r, const element& e) {
    if (!require(r, e, "switch_pos", "position")) return false;
    r.def.switches.back().positions.push_back({e.number("position"), {}});
    return true;
}

bool read_flag(definition_reader& r, const element& e) {
    switch_flag_definition flag;
    const flag_row* row = nullptr;
    // Attributes are taken in the file's order, so chip_id narrows the search for a flag name only
    // when it stands in front of number.
    for (const auto& [name, value] : e.attributes) {
        if (name == "chip_id") flag.chip_id = value;
        if (name != "number") continue;
        // A chip that is named only later does not narrow the search.
        row = find_flag(r.def.arch, flag.chip_id, value);
        if (!row) return r.fail("unrecognized flag %s", value.c_str());
    }
    // Also guards the next step: row is set only when a number attribute was met, and an unknown
    // name has returned already.
    for (const char* needed : {"value", "number"})
        if (!require(r, e, "flag", needed)) return false;
    flag.flag = row->number;
    flag.value = e.number("value") != 0;
    // The chip id is kept as written, even when empty; calcdef_get_switch_position_flag then
    // reports the processor, whichever chip the flag's row names.
    r.def.switches.back().positions.back().flags.push_back(std::move(flag));
    return true;
}

bool read_chip(definition_reader& r, const element& e) {
    chip_definition chip;
    if (const std::string* id = e.find("id")) chip.id = *id;
    if (const std::string* type = e.find("type")) {
        // Both of these names, in upper or lower case, stand for the anode driver type and so skip
        // the general search by name.
        const bool with_rom = equal_ignoring_case(*type, "woodstock_rom") ||
                              equal_ignoring_case(*type, "woodstock_rom_anode_driver");
        chip.type = with_rom ? chip_type::woodstock_anode_driver : find_chip_type_by_name(*type);
    }
    chip.index = e.number("index");
    chip.flags = e.number("flags");
    // Must run before the chip is added, or the search for an equal type and index would find the
    // chip itself.
    if (!check_chip(r, chip)) return false;
    r.def.chips.push_back(std::move(chip));
    return true;
}

// Every character is the hexadecimal number of a bank.
bool read_banks(definition_reader& r, const std::string& text, unsigned& banks) {
    if (text.empty()) return r.fail("memory must be in at least one bank");
    // Clears whatever was set before, so that only the banks named here count.
    banks = 0;
    for (const char c : text) {
        const auto bank = parse_integer({&c, 1}, 16);
        if (!bank) return r.fail("invalid bank");
        // One hexadecimal digit is at most 15, which keeps the shift inside the word. "02" gives
        // bits 0 and 2, thus 5; order and repeats make no difference.
        banks |= 1u << *bank;
    }
    return true;
}

bool read_memory(definition_reader& r, const element& e) {
    for (const char* needed : {"addr_space", "base_addr", "size"})
        if (!require(r, e, "memory", needed)) return false;
    memory_definition memory;
    memory.addr_space = *e.find("addr_space");
    memory.base_addr = e.number("base_addr");
    memory.size = e.number("size");
    if (const std::string* banks = e.find("banks"); banks && !read_banks(r, *banks, memory.banks))
        return false;
    // Size and address have to be checked before the words are allocated, as the size comes
    // straight from the file.
    if (!check_memory(r, memory)) return false;
    // Words that no loc element sets stay zero. Other address spaces get no words, so a loc inside
    // them is always out of range.
    if (memory.addr_space == "inst") memory.words.resize(static_cast<size_t>(memory.size));
    r.def.chips.back().memories.push_back(std::move(memory));
    return true;
}

bool read_loc(definition_reader& r, const element& e) {
    for (const char* needed : {"data", "addr"})
        if (!e.find(needed)) return r.fail("missing '%s' attribute in 'loc' element", needed);
    memory_definition& memory = r.def.chips.back().memories.back();
    const int address = e.number("addr");
    // The test against the base comes first, because a negative difference would turn into a huge
    // size_t. With base 1024 and size 1024, address 2047 is word 1023 and 2048 is refused.
    if (address < memory.base_addr ||
        static_cast<size_t>(address - memory.base_addr) >= memory.words.size())
        return r.fail("address %03x out of range", static_cast<unsigned>(address));
    // The range table holds data to 0 through 1023, so the narrowing to 16 bits loses nothing. A
    // repeated address overwrites the earlier word.
    memory.words[static_cast<size_t>(address - memory.base_addr)] =
        static_cast<uint16_t>(e.number("data"));
    return true;
}

bool read_chargen(definition_reader& r, const element& e) {
    chip_definition& chip = r.def.chips.back();
    if (chip.chargen) return r.fail("only one chargen element allowed per chip");
    if (!require(r, e, "chargen", "type")) return false;
    const std::string& type = *e.find("type");
    if (type != "segment" && type != "bitmap") return r.fail("unrecognized chargen type");
    const int count = e.number("count");
    // A pattern is one 64-bit number, so a bitmap can have no more than 64 dots. A missing count
    // reads as 0 and is refused here.
    if (count < 1 || count > 64) return r.fail("chargen count must be between 1 and 64");
    chip.chargen = {type == "bitmap", count, {}};
    return true;
}

// A code, or the character itself between apostrophes.
bool read_char_id(definition_reader& r, const std::string& id) {
    if (id.empty()) return r.fail("empty character id");
    if (id.front() == '\'') {
        if (id.size() != 3 || id.back() != '\'') return r.fail("invalid character literal in id");
        // Through unsigned char, since a plain char above 127 may be negative and would make a bad
        // index.
        r.current_char = static_cast<unsigned char>(id[1]);
        return true;
    }
    const auto code = parse_integer(id);
    if (!code || *code < 0) return r.fail("invalid character in id");
    if (*code > 255) return r.fail("char id exceeds 255");
    r.current_char = static_cast<int>(*code);
    return true;
}

bool read_char(definition_reader& r, const element& e) {
    if (!require(r, e, "char", "id") || !read_char_id(r, *e.find("id"))) return false;
    if (!e.text) return r.fail("missing character pattern");
    return read_char_pattern(r, *r.def.chips.back().chargen, *e.text);
}

// The display belongs to the whole definition, so a second lcd element is refused even under
// another chip. The map is built aside and stored only when both sizes are valid.
bool read_lcd(definition_reader& r, const element& e) {
    constexpr int most = 20;
    if (r.def.lcd) return r.fail("duplicate LCD map");
    lcd_map map;
    for (const auto& [name, value] :
         {std::pair{"digits", &map.digits}, std::pair{"segments", &map.segments}}) {
        if (!require(r, e, "lcd", name)) return false;
        *value = e.number(name);
        if (*value < 1 || *value > most)
            return r.fail("lcd element has invalid %s attribute %d", name, *value);
    }
    // Every entry starts empty, meaning not wired, until a segment element fills it.
    map.entries.resize(static_cast<size_t>(map.digits * map.segments));
    r.def.lcd = std::move(map);
    return true;
}

bool read_digit(definition_reader& r, const element& e) {
    if (!require(r, e, "digit", "digit")) return false;
    // Kept for the segment elements inside this digit. It cannot be negative, as the range table
    // starts digit at 0.
    r.current_digit = e.number("digit");
    return r.current_digit < r.def.lcd->digits ||
           r.fail("digit element has invalid value %d", r.current_digit);
}

bool read_segment(definition_reader& r, const element& e) {
    for (const char* needed : {"segment", "reg", "bit"})
        if (!require(r, e, "segment", needed)) return false;
    lcd_map& map = *r.def.lcd;
    const std::string& letter = *e.find("segment");
    // Segments are lettered from a: "c" gives 2. A longer text gives -1, and a capital letter also
    // comes out negative, so both fail the range test below.
    const int segment = letter.size() == 1 ? letter[0] - 'a' : -1;
    const int reg = e.number("reg"), bit = e.number("bit");
    if (reg != 9 && reg != 10 && reg != -1)
        return r.fail("segment element has invalid reg attribute %d", reg);
    if (bit > 55) return r.fail("segment element has invalid bit attribute %d", bit);
    if (segment < 0 || segment >= map.segments)
        return r.fail("segment element has invalid segment attribute %d", segment);
    // The same digit-by-digit layout that calcdef_get_lcd_segment reads: with 9 segments, digit 2
    // and letter c give entry 20.
    auto& entry = map.entries[static_cast<size_t>(r.current_digit * map.segments + segment)];
    // Emptied first, so that a later element with reg or bit at -1 takes back the wiring of an
    // earlier one.
    entry.reset();
    if (reg >= 0 && bit >= 0) entry = {reg, bit};
    return true;
}

// Names must be unique here, because the search stops at the first row with the name, even when
// its parents do not match. Listing an attribute only silences the warning; the reader must still
// ask for it. An empty attribute list turns the warnings off for that element.
constexpr element_rule rules[] = {
    {"calcdef", "", "version arch arch_variant platform model copyright license", read_calcdef},
    {"inst_clock", "chip", "freq osc_type", read_inst_clock},
    {"key_scanner", "chip", "as_flags", read_key_scanner},
    {"keyboard", "calcdef", "", read_keyboard},
    {"key", "keyboard", "user_keycode scan_line ret_line hw_keycode", read_key},
    {"switch", "keyboard", "number", read_switch},
    {"switch_pos", "switch", "position name", read_switch_pos},
    {"flag", "switch_pos", "chip_id number value", read_flag},
    {"hybrid", "calcdef", "", nothing},
    {"chip", "calcdef hybrid", "id type index flags", read_chip},
    {"part_info", "chip hybrid", "", nothing},
    {"vendor_name", "part_info", "", nothing},
    {"part_number", "part_info", "", nothing},
    {"date_code", "part_info", "", nothing},
    {"memory", "chip", "addr_space banks base_addr size", read_memory},
    {"loc", "memory", "addr data", read_loc},
    {"chargen", "chip", "type count", read_chargen},
    {"char", "chargen", "id text end", read_char},
    {"lcd", "chip", "digits segments", read_lcd},
    {"digit", "lcd", "digit", read_digit},
    {"segment", "digit", "segment reg bit", read_segment},
};

// A memory may carry the notices of several images: license1, copyright2.
bool is_notice(std::string_view element, std::string_view attribute) {
    // The name up to its first digit: "license12" gives "license". What follows must be digits to
    // the end, so "license1a" is no notice.
    const std::string_view name = attribute.substr(0, attribute.find_first_of("0123456789"));
    return element == "memory" && (name == "license" || name == "copyright") &&
           attribute.find_first_not_of("0123456789", name.size()) == std::string_view::npos;
}
}  // namespace

const element_rule* find_element_rule(std::string_view name, std::string_view parent) {
    for (const element_rule& rule : rules)
        if (name == rule.name)
            return parent == rule.parents || has_word(rule.parents, parent) ? &rule : nullptr;
    // The root is matched by equality, as an empty parent is no word in a list; the other parents
    // are looked up word by word.
    return nullptr;
}

bool read_element(definition_reader& reader, const element_rule& rule, const element& at) {
    // Unknown attributes do not stop the reading; only the element's own reader decides whether it
    // fails.
    for (const auto& [name, value] : at.attributes)
        if (*rule.attributes && !has_word(rule.attributes, name) && !is_notice(rule.name, name))
            warning("unknown attribute '%s' in '%s' element\n", printable(name).c_str(), rule.name);
    return rule.read(reader, at);
}
