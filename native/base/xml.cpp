/*
 * Turns XML text into a tree of xml_element values and writes such a tree back as text. read_xml
 * runs libxml2 with callbacks that build the tree directly in a reader, which also counts against
 * the limits and holds the first refusal. A pass that fails is repeated on the text that as_utf8
 * makes of the bytes, if that differs. write_xml walks the tree recursively and escapes values on
 * the way.
 */
#include "base/xml.h"

#include <libxml/parser.h>
#include <libxml/parserInternals.h>

#include <algorithm>
#include <climits>
#include <memory>

#include "base/text.h"
#include "base/unicode.h"

// Gives the first attribute of that name. The pointer leads into this element, so it lasts only
// until its attributes change.
const std::string* xml_element::find(std::string_view attribute) const {
    for (const auto& [name, value] : attributes)
        if (name == attribute) return &value;
    return nullptr;
}

namespace {

struct reader {
    const xml_limits& limits;
    xmlParserCtxt* parser = nullptr;
    std::optional<xml_element> root;
    // The path from the root to the element being filled. The pointers stay good because only the
    // last one's children grow: a reallocation there moves siblings that are already closed.
    std::vector<xml_element*> open;
    size_t elements = 0;
    std::string error;

    // Keeps the first reason, since later ones may only follow from it, and takes the line while
    // the parser still stands there.
    void refuse(const char* reason) {
        if (error.empty()) error = format_text("Line %d: %s", xmlSAX2GetLineNumber(parser), reason);
        xmlStopParser(parser);
    }
};

reader& of(void* context) { return *static_cast<reader*>(context); }

std::string text_of(const xmlChar* text) { return reinterpret_cast<const char*>(text); }

void begin_element(void* context, const xmlChar* name, const xmlChar** attributes) {
    reader& r = of(context);
    if (!r.error.empty()) return;
    // Checked before the element is added: with a depth of 16, the seventeenth level is refused.
    if (r.open.size() >= r.limits.depth) return r.refuse("Its elements are nested too deeply.");
    if (++r.elements > r.limits.elements) return r.refuse("It has too many elements.");
    xml_element& added = r.open.empty() ? r.root.emplace() : r.open.back()->children.emplace_back();
    added.name = text_of(name);
    // libxml2 gives names and values in turn, ended by a null name; without attributes the whole
    // array may be null.
    for (; attributes && *attributes; attributes += 2) {
        if (added.attributes.size() == r.limits.attributes)
            return r.refuse("An element has too many attributes.");
        added.attributes.emplace_back(text_of(attributes[0]),
                                      attributes[1] ? text_of(attributes[1]) : std::string());
    }
    r.open.push_back(&added);
}

void end_element(void* context, const xmlChar*) {
    if (reader& r = of(context); !r.open.empty()) r.open.pop_back();
}

// One text can arrive in several calls, as "a&amp;b" may, so it is appended. The piece has no
// terminating null. Text around children is joined: "a", a child and "c" leave "ac" in the parent.
void characters(void* context, const xmlChar* text, int length) {
    if (reader& r = of(context); !r.open.empty())
        r.open.back()->text.append(reinterpret_cast<const char*>(text),
                                   static_cast<size_t>(length));
}

// Called for a DOCTYPE, so a document is refused before it can declare entities of its own.
void declaration(void* context, const xmlChar*, const xmlChar*, const xmlChar*) {
    of(context).refuse("Declarations are not allowed.");
}

// The zeroed handler lacks the SAX2 mark, so libxml2 calls the older startElement, which passes
// names with their prefixes as written. Events without a callback, such as comments, are dropped.
xmlSAXHandler handler() {
    xmlSAXHandler sax{};
    sax.internalSubset = declaration;
    sax.startElement = begin_element;
    sax.endElement = end_element;
    sax.characters = sax.cdataBlock = sax.ignorableWhitespace = characters;
    return sax;
}

// How many bytes the character at the start of the text has; 0: it is none that XML can hold.
size_t length_of_character(std::string_view text) {
    std::string_view rest = text;
    const auto character = take_valid_character(rest);
    if (!character || *character == 0xFFFE || *character == 0xFFFF) return 0;
    // The character was taken off the front of rest, so the difference is its length: 3 for a euro
    // sign.
    return text.size() - rest.size();
}

// A carriage return, and in attributes also a line feed or tab, is written as a number such as
// "&#13;", because a parser would otherwise turn it into a line feed or a space. Each byte that
// belongs to no valid character becomes its own "?".
void append_escaped(std::string& out, std::string_view text, bool attribute) {
    for (; !text.empty(); text.remove_prefix(1)) {
        const char c = text.front();
        const auto byte = static_cast<unsigned char>(c);
        if (const size_t length = byte >= 0x80 ? length_of_character(text) : 0) {
            out += text.substr(0, length);
            // The loop itself takes the last byte.
            text.remove_prefix(length - 1);
        } else if (c == '&')
            out += "&amp;";
        else if (c == '<')
            out += "&lt;";
        else if (c == '>')
            out += "&gt;";
        else if (c == '"' && attribute)
            out += "&quot;";
        else if (c == '\r' || (attribute && (c == '\n' || c == '\t')))
            out += format_text("&#%d;", c);
        else
            out += byte >= 0x80 || (byte < 0x20 && c != '\n' && c != '\t') ? '?' : c;
    }
}

// Children win over text: when an element has both, its text is not written. Names go out
// unescaped, so they must already be valid XML names.
void append_element(std::string& out, const xml_element& element, size_t depth) {
    out.append(depth, ' ');
    out += '<' + element.name;
    for (const auto& [name, value] : element.attributes) {
        out += ' ' + name + "=\"";
        append_escaped(out, value, true);
        out += '"';
    }
    if (element.text.empty() && element.children.empty()) {
        out += "/>\n";
        return;
    }
    out += '>';
    // Text stays on the line of its tags, since a break or indent here would be read back as part
    // of it.
    if (element.children.empty()) {
        append_escaped(out, element.text, false);
    } else {
        out += '\n';
        for (const auto& child : element.children) append_element(out, child, depth + 1);
        out.append(depth, ' ');
    }
    out += "</" + element.name + ">\n";
}

}  // namespace

std::optional<xml_element> read_xml(std::string_view bytes, std::string& error,
                                    const xml_limits& limits) {
    // If nothing but Ctrl-Z is found, npos + 1 wraps to 0 and the text counts as empty.
    bytes = bytes.substr(0, bytes.find_last_not_of('\x1A') + 1);  // DOS ended texts with Ctrl-Z
    if (bytes.empty() || bytes.size() > limits.bytes || bytes.size() > INT_MAX) {
        error = bytes.empty() ? "The file is empty." : "The file is too large.";
        return std::nullopt;
    }
    const std::unique_ptr<xmlParserCtxt, void (*)(xmlParserCtxt*)> parser(
        xmlCreateMemoryParserCtxt(bytes.data(), static_cast<int>(bytes.size())), xmlFreeParserCtxt);
    if (!parser) throw std::bad_alloc();
    reader r{limits, parser.get(), {}, {}, 0, {}};
    // The five entities that need no declaration are replaced; others cannot be declared.
    xmlCtxtUseOptions(parser.get(), XML_PARSE_NONET | XML_PARSE_NOENT | XML_PARSE_HUGE);
    xmlSAXHandler sax = handler();
    // The handler is a local variable, while xmlFreeParserCtxt frees whatever handler the parser
    // holds. The parser's own is therefore put back before the parser goes.
    xmlSAXHandler* const own = std::exchange(parser->sax, &sax);
    parser->userData = &r;
    xmlParseDocument(parser.get());
    parser->sax = own;
    // Success here leaves the error string as it was, so callers must go by the result.
    if (r.error.empty() && parser->wellFormed && r.root) return std::move(r.root);
    const xmlError* fault = xmlCtxtGetLastError(parser.get());
    error = !r.error.empty()
                ? r.error
                : format_text("Line %d: It is damaged or cut short.", fault ? fault->line : 1);
    // An editor on Windows may have written its own characters without saying so.
    const std::string utf8 = as_utf8(bytes);
    std::string ignored;
    // The second pass reports into a string of its own, so if it fails too, the user reads the
    // reason and line of the first. Text that the conversion leaves unchanged ends the recursion.
    auto root = utf8 == bytes ? std::nullopt : read_xml(utf8, ignored, limits);
    if (root) error.clear();
    return root;
}

std::string write_xml(const xml_element& root) {
    std::string out = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    append_element(out, root, 0);
    return out;
}
