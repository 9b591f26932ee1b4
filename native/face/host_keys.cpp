/*
 * Turns a key name from a skin into a number. Fixed patterns are tried first: a single character
 * stands for itself, then F1 to F12, then the keypad digits. Other names are looked up in the
 * table, where several may share a code, such as Return and KP_Enter.
 */
#include "face/host_keys.h"

#include "base/text.h"
#include "base/words.h"

namespace {

struct key_name {
    std::string_view name;
    int code;
};

constexpr key_name key_names[] = {
    {"Tab", 9},           {"Delete", 127},       {"Page_Down", 4352},   {"equal", '='},
    {"question", '?'},    {"comma", ','},        {"asciicircum", '^'},  {"at", '@'},
    {"backslash", '\\'},  {"bracketleft", '['},  {"bracketright", ']'}, {"exclam", '!'},
    {"percent", '%'},     {"quoteleft", '`'},    {"semicolon", ';'},    {"apostrophe", '\''},
    {"quotedbl", '"'},    {"less", '<'},         {"greater", '>'},      {"period", '.'},
    {"plus", '+'},        {"minus", '-'},        {"asterisk", '*'},     {"slash", '/'},
    {"BackSpace", 8},     {"Return", 13},        {"Escape", 27},        {"space", ' '},
    {"KP_Decimal", '.'},  {"KP_Separator", '.'}, {"KP_Add", '+'},       {"KP_Subtract", '-'},
    {"KP_Multiply", '*'}, {"KP_Divide", '/'},    {"KP_Enter", 13},
};

}  // namespace

int get_scancode_from_name(std::string_view name) {
    // The cast keeps a byte above 127 from becoming a negative code.
    if (name.size() == 1) return static_cast<unsigned char>(name[0]);
    if (name.size() > 1 && name[0] == 'F' && is_digit(name[1])) {
        const auto number = parse_integer(name.substr(1), 10);
        // F5 gives 4101; F13 is out of range, matches nothing further down and ends as 0.
        if (number && *number >= 1 && *number <= 12) return 4096 + static_cast<int>(*number);
    }
    if (name.size() == 4 && name.substr(0, 3) == "KP_" && is_digit(name[3])) return name[3];
    for (const key_name& key : key_names) {
        if (key.name == name) return key.code;
    }
    return 0;
}
