#include "definition.h"

#include <libxml/parser.h>
#include <libxml/tree.h>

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

void definition::put(const std::vector<rom_line>& words, std::string& error) {
    std::vector<rom_memory> memories;
    find_memories(xmlDocGetRootElement(doc->xml), memories);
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
            xmlNewProp(loc, xml("addr"), xml(format_text("0x%04x", address).c_str()));
            xmlNewProp(loc, xml("data"), xml(format_text("0x%03x", word).c_str()));
        }
        xmlNodeAddContent(m.node, xml("\n    "));
    }
}

bool definition::write(const std::string& path) const {
    return xmlSaveFileEnc(path.c_str(), doc->xml, "UTF-8") >= 0;
}
