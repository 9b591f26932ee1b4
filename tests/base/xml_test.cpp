/*
 * Checks the XML reader and writer against each other and against fixed documents. Trees are
 * compared through shape(), which flattens an element into one line. Reading reports through an
 * error string that stays empty on success and otherwise has to contain the expected reason.
 */
#include "base/xml.h"

#include <gtest/gtest.h>

namespace {

// As text: name[attribute=value]{text}(children)
std::string shape(const xml_element& element) {
    // The text of an element is printed before its children, so the position of a child within the
    // text is not shown: 1, 3, <4> and & around <b> read as "13<4>&".
    std::string text = element.name;
    for (const auto& [name, value] : element.attributes) text += "[" + name + "=" + value + "]";
    if (!element.text.empty()) text += "{" + element.text + "}";
    for (const auto& child : element.children) text += "(" + shape(child) + ")";
    return text;
}

TEST(Xml, ReadsDocuments) {
    // The last document is not valid UTF-8. Its bytes are then taken as Windows-1252, where \xE4
    // is ä and \x80 is the euro sign, and the closing \x1A is ignored.
    const std::pair<const char*, const char*> cases[] = {
        {"<a/>", "a"},
        {"<?xml version='1.0'?><!-- x --><a b='1' c=\"&lt;&amp;&quot;&#10;2\"/>",
         "a[b=1][c=<&\"\n2]"},
        {"<a>1<b>2</b>3<![CDATA[<4>]]>&amp;</a>", "a{13<4>&}(b{2})"},
        {"<a><b><c/></b><b d=''/></a>", "a(b(c))(b[d=])"},
        {"<x:a xmlns:x='u'/>", "x:a[xmlns:x=u]"},
        {"<a>\xC3\xA4</a>", "a{\xC3\xA4}"},
        {"<?xml version='1.0'?>\r\n<a>\xE4 \x80</a>\r\n\x1A", "a{\u00E4 \u20AC}"},
    };
    for (const auto& [document, expected] : cases) {
        std::string error;
        const auto root = read_xml(document, error);
        ASSERT_TRUE(root) << document << ": " << error;
        EXPECT_EQ(shape(*root), expected);
        EXPECT_EQ(error, "");
    }
}

TEST(Xml, RefusesWhatCouldHarm) {
    // Any DOCTYPE is refused, even an empty one, so entities are never expanded. The explicit
    // length 8 keeps the zero byte in its document.
    const std::pair<std::string, const char*> cases[] = {
        {"", "empty"},
        {"text", "Line 1: It is damaged"},
        {"<a>\n<b></a>", "Line 2: It is damaged"},
        {"<a><b/>", "cut short"},
        {"<a/><a/>", "damaged"},
        {"<a>&b;</a>", "damaged"},
        {"<a b='1' b='2'/>", "damaged"},
        {std::string("<a>\0</a>", 8), "damaged"},
        {"<!DOCTYPE a><a/>", "Declarations"},
        {"<!DOCTYPE a [<!ENTITY b 'bb'><!ENTITY c '&b;&b;'>]><a>&c;</a>", "Declarations"},
        {"<!DOCTYPE a SYSTEM 'file:///etc/passwd'><a/>", "Declarations"},
        {"<a><a><a><a/></a></a></a>", "nested too deeply"},
        {"<a><b/><b/><b/><b/><b/></a>", "too many elements"},
        {"<a b='' c='' d=''/>", "too many attributes"},
        {"<a>" + std::string(200, ' ') + "</a>", "too large"},
    };
    for (const auto& [document, reason] : cases) {
        std::string error;
        // The limits are small enough for short documents to break them: 4 levels, 6 elements, 3
        // attributes and 207 bytes are each too much.
        EXPECT_FALSE(read_xml(document, error, {200, 5, 3, 2})) << document;
        EXPECT_NE(error.find(reason), std::string::npos) << document << ": " << error;
    }
}

TEST(Xml, WritesWhatItReads) {
    // XML readers may normalise raw line breaks and tabs, so they survive only if the writer
    // escapes them.
    const xml_element root{
        "a", {{"b", "<\"&'>\n\t"}}, "", {{"c", {}, "<&>\r\n \xC3\xA4", {}}, {"d", {}, "", {}}}};
    std::string error;
    const auto again = read_xml(write_xml(root), error);
    ASSERT_TRUE(again) << error;
    ASSERT_EQ(again->children.size(), 2u);
    EXPECT_EQ(again->attributes, root.attributes);
    EXPECT_EQ(again->children[0].text, root.children[0].text);
    // In turn a control character, a lone lead byte, another one, an overlong zero, a surrogate, a
    // noncharacter, a valid emoji and a stray byte. The writer puts one "?" for each bad byte, so
    // \xED\xA0\x80 becomes three, and only the emoji is kept.
    const std::string strange =
        "\x01 \xE4 \xC3 \xC0\x80 \xED\xA0\x80 \xEF\xBF\xBF \xF0\x9F\x98\x80 \xFF";
    const auto cleaned = read_xml(write_xml({"a", {{"b", strange}}, strange, {}}), error);
    ASSERT_TRUE(cleaned) << error;
    EXPECT_EQ(cleaned->text, "? ? ? ?? ??? ??? \xF0\x9F\x98\x80 ?");
    EXPECT_EQ(*cleaned->find("b"), cleaned->text);
}

}  // namespace
