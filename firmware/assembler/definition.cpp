#include "definition.h"

#include <libxml/parser.h>
#include <libxml/tree.h>

#include <functional>
#include <map>

#include "base/text.h"
#include "engine/tables.h"

struct definition::document {
    xmlDocPtr xml;
    explicit document(xmlDocPtr read) : xml(read) {}
    document(const document&) = delete;
    ~document() { xmlFreeDoc(xml); }
};

namespace {

const xmlChar* xml(const char* text) { return reinterpret_cast<const xmlChar*>(text); }

std::string attribute(xmlNodePtr node, const char* name) {
    xmlChar* value = xmlGetProp(node, xml(name));
    const std::string text = value ? reinterpret_cast<const char*>(value) : "";
    xmlFree(value);
    return text;
}

struct rom_memory {
    xmlNodePtr node;
    int64_t base, size;
    unsigned banks = 0;
    std::map<int, int> words;
};

void find_memories(xmlNodePtr node, std::vector<rom_memory>& found) {
    for (; node; node = node->next) {
        if (node->type != XML_ELEMENT_NODE) continue;
        if (xmlStrEqual(node->name, xml("memory")) && attribute(node, "addr_space") == "inst") {
            rom_memory m{node,
                         parse_integer(attribute(node, "base_addr")).value_or(0),
                         parse_integer(attribute(node, "size")).value_or(0),
                         0,
                         {}};
            for (const char digit : attribute(node, "banks"))
                if (const auto bank = parse_integer(std::string(1, digit), 16))
                    m.banks |= 1u << *bank;
            if (!m.banks) m.banks = 1;
            found.push_back(std::move(m));
        }
        find_memories(node->children, found);
    }
}

void set(xmlNodePtr node, const char* name, const std::string& value) {
    xmlSetProp(node, xml(name), xml(value.c_str()));
}

// The first element of that name that fits.
xmlNodePtr find(xmlNodePtr node, const char* name, const std::function<bool(xmlNodePtr)>& fits) {
    for (; node; node = node->next) {
        if (node->type != XML_ELEMENT_NODE) continue;
        if (xmlStrEqual(node->name, xml(name)) && fits(node)) return node;
        if (const xmlNodePtr inner = find(node->children, name, fits)) return inner;
    }
    return nullptr;
}
xmlNodePtr find_numbered(xmlNodePtr node, const char* name, const char* number, int value) {
    return find(node, name, [&](xmlNodePtr one) {
        return parse_integer(trim(attribute(one, number))) == value;
    });
}
xmlNodePtr find_chip(xmlNodePtr node, const char* type) {
    return find(node, "chip", [&](xmlNodePtr one) {
        return attribute(one, "type").find(type) != std::string::npos;
    });
}

void set_flag_name(xmlNodePtr flag, const std::string& name) {
    set(flag, "number", name);
    if (name.starts_with("cf"))
        set(flag, "chip_id", "crc");
    else
        xmlUnsetProp(flag, xml("chip_id"));
}

// Of a slide switch.
xmlNodePtr find_position(xmlNodePtr root, int number, int position) {
    const xmlNodePtr found = find_numbered(root, "switch", "number", number);
    return found ? find_numbered(found->children, "switch_pos", "position", position) : nullptr;
}

// Memories for all the words, by whole pages. Banks that hold the same share one.
void lay_out(xmlNodePtr chip, const std::vector<rom_line>& words, int page_size) {
    std::map<int, std::map<int, std::map<int, int>>> pages;  // page, bank, address
    for (const rom_line& word : words)
        for (int bank = 0; word.banks >> bank; ++bank)
            if (word.banks >> bank & 1)
                pages[word.address / page_size][bank][word.address] = word.word;
    for (const auto& [page, banks] : pages) {
        std::map<std::map<int, int>, std::string> numbers;
        for (const auto& [bank, content] : banks) numbers[content] += format_text("%x", bank);
        for (const auto& [content, digits] : numbers) {
            xmlNodeAddContent(chip, xml("\n    "));
            const xmlNodePtr memory = xmlNewChild(chip, nullptr, xml("memory"), nullptr);
            set(memory, "addr_space", "inst");
            set(memory, "banks", digits);
            set(memory, "base_addr", format_text("0x%04x", page * page_size));
            set(memory, "size", format_text("0x%04x", page_size));
        }
    }
    xmlNodeAddContent(chip, xml("\n  "));
}

}  // namespace

definition::definition(std::unique_ptr<document> d) : doc(std::move(d)) {}
definition::definition(definition&&) noexcept = default;
definition::~definition() = default;

definition definition::read(const std::string& path, std::string& error) {
    const xmlDocPtr read = xmlReadFile(path.c_str(), nullptr, XML_PARSE_NONET);
    if (!read || !xmlDocGetRootElement(read)) error = path + " is no XML document";
    return definition(std::make_unique<document>(read));
}

int definition::arch() const {
    return find_arch_by_name(attribute(xmlDocGetRootElement(doc->xml), "arch"));
}

std::string definition::model() const { return attribute(xmlDocGetRootElement(doc->xml), "model"); }

std::optional<int> definition::key_code(int user_keycode) const {
    const xmlNodePtr key =
        find_numbered(xmlDocGetRootElement(doc->xml), "key", "user_keycode", user_keycode);
    const auto code = key ? parse_integer(attribute(key, "hw_keycode")) : std::nullopt;
    return code ? std::optional(static_cast<int>(*code)) : std::nullopt;
}

void definition::set_key_code(int user_keycode, int code, const std::string& name) {
    const xmlNodePtr root = xmlDocGetRootElement(doc->xml);
    xmlNodePtr key = find_numbered(root, "key", "user_keycode", user_keycode);
    if (!key) {
        const xmlNodePtr keyboard = find(root, "keyboard", [](xmlNodePtr) { return true; });
        xmlNodeAddContent(keyboard, xml("  "));
        key = xmlNewChild(keyboard, nullptr, xml("key"), nullptr);
        set(key, "user_keycode", format_text("%d", user_keycode));
        if (find_chip(root, "pick"))
            set(key, "ret_line", "pka");  // the printer's chip has the keys
        xmlNodeAddContent(keyboard, xml("\n  "));
    }
    set(key, "hw_keycode", format_text("0x%02x", static_cast<unsigned>(code)));
    const xmlNodePtr beside = key->next ? key->next->next : nullptr;
    if (beside && beside->type == XML_COMMENT_NODE) return;
    xmlAddNextSibling(key, xmlNewComment(xml((' ' + name + ' ').c_str())));
    xmlAddNextSibling(key, xmlNewText(xml(" ")));
}

int definition::arch_variant() const {
    const auto variant = parse_integer(attribute(xmlDocGetRootElement(doc->xml), "arch_variant"));
    return static_cast<int>(variant.value_or(0));
}

void definition::set_arch_variant(int variant) {
    set(xmlDocGetRootElement(doc->xml), "arch_variant",
        format_text("0x%02x", static_cast<unsigned>(variant)));
}

std::vector<std::string> definition::positions(int number) const {
    std::vector<std::string> names;
    while (const xmlNodePtr node = find_position(xmlDocGetRootElement(doc->xml), number,
                                                 static_cast<int>(names.size())))
        names.push_back(attribute(node, "name"));
    return names;
}

std::string definition::flag_of(int number, int position) const {
    const xmlNodePtr node = find_position(xmlDocGetRootElement(doc->xml), number, position);
    if (!node) return {};
    xmlNodePtr sets =
        find(node->children, "flag", [](xmlNodePtr one) { return attribute(one, "value") == "1"; });
    if (!sets) sets = find(node->children, "flag", [](xmlNodePtr) { return true; });
    return sets ? attribute(sets, "number") : std::string();
}

void definition::exchange_flags(const std::string& one, const std::string& other) {
    find(xmlDocGetRootElement(doc->xml), "flag", [&](xmlNodePtr flag) {
        const std::string name = attribute(flag, "number");
        if (name == one || name == other) set_flag_name(flag, name == one ? other : one);
        return false;  // go on to the last one
    });
}

void definition::set_switch(int number, int position, const std::string& flag, bool value) {
    const xmlNodePtr node = find_position(xmlDocGetRootElement(doc->xml), number, position);
    if (!node) return;
    xmlNodePtr sets = nullptr;
    for (xmlNodePtr one = node->children; one; one = one->next) {
        if (one->type != XML_ELEMENT_NODE) continue;
        set(one, "value", "0");
        if (attribute(one, "number") == flag) sets = one;
    }
    if (!sets) sets = xmlNewChild(node, nullptr, xml("flag"), nullptr);
    set_flag_name(sets, flag);
    set(sets, "value", value ? "1" : "0");
}

void definition::set_segment(int digit, char segment, int reg, int bit) {
    const xmlNodePtr place = find_numbered(xmlDocGetRootElement(doc->xml), "digit", "digit", digit);
    if (!place) return;
    xmlNodePtr node = place->children;
    while (node && !(node->type == XML_ELEMENT_NODE &&
                     attribute(node, "segment") == std::string(1, segment)))
        node = node->next;
    if (!node && reg < 0) return;
    if (!node) {
        node = xmlNewChild(place, nullptr, xml("segment"), nullptr);
        set(node, "segment", std::string(1, segment));
    }
    set(node, "reg", format_text("%d", reg));
    set(node, "bit", format_text("%d", bit));
}

void definition::put(const std::vector<rom_line>& words, std::string& error) {
    const xmlNodePtr root = xmlDocGetRootElement(doc->xml);
    std::vector<rom_memory> memories;
    find_memories(root, memories);
    if (memories.empty()) {
        const xmlNodePtr chip = find_chip(root, "rom");
        if (!chip) {
            error = "the definition has no chip for ROM";
            return;
        }
        constexpr int nut_page = 4096, other_page = 1024;
        lay_out(chip, words, arch() == arch_nut ? nut_page : other_page);
        find_memories(root, memories);
    }
    for (const rom_line& word : words) {
        bool placed = false;
        for (rom_memory& m : memories) {
            if (!(m.banks & word.banks) || word.address < m.base || word.address >= m.base + m.size)
                continue;
            m.words[word.address] = word.word;
            placed = true;
        }
        if (!placed) {
            error = format_text("the definition has no ROM at $%04x",
                                static_cast<unsigned>(word.address));
            return;
        }
    }
    for (const rom_memory& m : memories) {
        for (const auto& [address, word] : m.words) {
            xmlNodeAddContent(m.node, xml("\n      "));
            const xmlNodePtr loc = xmlNewChild(m.node, nullptr, xml("loc"), nullptr);
            set(loc, "addr", format_text("0x%04x", address));
            set(loc, "data", format_text("0x%03x", word));
        }
        xmlNodeAddContent(m.node, xml("\n    "));
    }
}

bool definition::write(const std::string& path) const {
    return xmlSaveFileEnc(path.c_str(), doc->xml, "UTF-8") >= 0;
}
