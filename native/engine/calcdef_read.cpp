// Reads a definition file. It comes from outside: its size, depth and counts are limited, and
// nothing but its own text is read.
#include <libxml/parser.h>
#include <libxml/tree.h>
#include <unistd.h>

#include "base/files.h"
#include "base/unicode.h"
#include "engine/calcdef_elements.h"

namespace {
// The closing message of calcdef_load names this limit as 8 MiB, so the two change together. It
// also keeps the file's size within the int that xmlReadMemory takes.
constexpr size_t largest_file = 8u << 20;
// The root has depth 0 and the test is depth <= deepest, so 17 nested levels pass and the 18th
// fails.
constexpr int deepest = 16;
constexpr size_t most_elements = 262144;
constexpr size_t most_attributes = 32;

using xml_document = std::unique_ptr<xmlDoc, void (*)(xmlDoc*)>;

// The view borrows libxml2's memory, so it must not outlive the node or string behind it. Null
// gives an empty view.
std::string_view text_of(const xmlChar* text) {
    return text ? std::string_view(reinterpret_cast<const char*>(text)) : std::string_view();
}

// Takes over a string that libxml2 allocated: it is copied, then released with xmlFree. Null stays
// distinguishable from an empty string, which collect needs.
std::optional<std::string> owned(xmlChar* text) {
    if (!text) return std::nullopt;
    std::string copy(text_of(text));
    xmlFree(text);
    return copy;
}

bool collect(definition_reader& reader, xmlNode* node, definition_element& at) {
    for (xmlAttr* one = node->properties; one; one = one->next) {
        // Tested before the push, so 32 attributes pass and the 33rd fails.
        if (at.attributes.size() == most_attributes)
            return reader.fail("too many element attributes");
        auto value = owned(xmlNodeListGetString(node->doc, one->children, 1));
        // An empty value has no node.
        if (!value && one->children) return reader.fail("invalid attribute value");
        at.attributes.push_back({std::string(text_of(one->name)), value.value_or("")});
    }
    return true;
}

// Siblings are taken by the loop and children by recursion, so only nesting uses stack, and the
// depth limit bounds that. An element is known by its name together with its parent's rule.
bool walk(definition_reader& reader, xmlNode* node, std::string_view parent, int depth) {
    for (; node; node = node->next) {
        // Blanks and comments are skipped before the count. Other nodes that are not elements,
        // such as CDATA or processing instructions, find no rule and end the reading.
        if (node->type == XML_TEXT_NODE || node->type == XML_COMMENT_NODE) continue;
        const element_rule* rule = nullptr;
        if (node->type == XML_ELEMENT_NODE && depth <= deepest &&
            ++reader.elements <= most_elements)
            rule = find_element_rule(text_of(node->name), parent);
        if (!rule)
            return reader.fail("unsupported or misplaced QCF element near line %ld",
                               xmlGetLineNo(node));
        definition_element at;
        if (!collect(reader, node, at) || !check_attribute_values(reader, rule->name, at))
            return false;
        // Of an element with others in it, the text would be the blanks between thousands of words.
        if (node->children && !xmlFirstElementChild(node)) at.text = owned(xmlNodeGetContent(node));
        // A parent is read before its children, and its attributes are checked before read_element
        // sees them.
        if (!read_element(reader, *rule, at)) return false;
        if (!walk(reader, node->children, rule->name, depth + 1)) return false;
    }
    return true;
}

// A bare doctype has an internal subset without children and passes; one entity or element
// declaration in it is enough to refuse the file.
bool declares_anything(const xmlDoc& document) {
    return document.extSubset || (document.intSubset && document.intSubset->children);
}

// Chips that cannot show anything without their characters.
bool check_char_gens(definition_reader& reader) {
    const calcdef& def = reader.def;
    const auto require = [&](const char* message, const char* id) {
        return calcdef_get_char_gen(def, id) || reader.fail(message, id);
    };
    const char* display = get_platform_info(def.platform).display_chars;
    if (display && !require("required display character generator '%s' is missing", display))
        return false;
    for (const auto& chip : def.chips) {
        // Only the LCD chip with index 0 needs its characters here; a second one, with index 1,
        // gives null and is passed over.
        const char* id = chip.type == chip_type::coconut_lcd && chip.index == 0 ? "coconut_lcd_0"
                         : chip.type == chip_type::woodstock_pick               ? "pick"
                                                                                : nullptr;
        if (id && !require("required peripheral character generator '%s' is missing", id))
            return false;
    }
    return true;
}

// Some failures give their own message; those that return a plain false leave it to calcdef_load.
bool read_definition(definition_reader& reader, const std::string& path) {
    if (path.empty()) return reader.fail("missing QCF filename");
    if (!file_exists(path) || access(path.c_str(), R_OK) != 0)
        return reader.fail("cannot open QCF file: %s", path.c_str());
    const auto bytes = read_text(path, largest_file);
    if (!bytes || bytes->empty() || bytes->find('\0') != std::string::npos) return false;
    // Network access is off and libxml2 prints nothing itself. Text that is not well formed gives
    // a null document.
    const auto parsed = [](const std::string& text) {
        return xml_document(
            xmlReadMemory(text.data(), static_cast<int>(text.size()), nullptr, nullptr,
                          XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING),
            xmlFreeDoc);
    };
    xml_document document = parsed(*bytes);
    if (!document) document = parsed(as_utf8(*bytes));  // a comment may be from Windows
    if (!document) return false;
    // This must come before the walk, so that no declared entity can reach the element readers.
    if (declares_anything(*document))
        return reader.fail("QCF entity/DTD declarations are not supported");
    if (!walk(reader, xmlDocGetRootElement(document.get()), "", 0)) return false;
    // Written as a negated comparison so that a NaN frequency is refused too.
    if (reader.def.chips.empty() || !(reader.def.clock_frequency > 0))
        return reader.fail("QCF requires a chip and a positive instruction clock");
    return check_char_gens(reader);
}
}  // namespace

std::unique_ptr<calcdef> calcdef_load(sim_handle& sim, const std::string& path,
                                      std::string& error) {
    auto def = std::make_unique<calcdef>();
    def->sim = &sim;
    definition_reader reader{*def, {}};
    if (read_definition(reader, path)) return def;
    // This runs after every failure, also one that has its own message; that message reaches the
    // caller only as long as fail keeps the first it got.
    reader.fail("invalid XML or unreadable/oversized QCF (8 MiB limit): %s", path.c_str());
    error = reader.error;
    return nullptr;
}
