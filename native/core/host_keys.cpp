/*
 * Keeps two tables by key code, one with the caps printed on named keys and one with the
 * calculator functions that a key stands for. The list of all host keys is put together from the
 * first table and from ranges of codes, so a named key added there joins the list by itself. The
 * tables are built once, at first use, and stay unchanged, which lets callers keep the references
 * they get.
 */
#include "core/host_keys.h"

#include <algorithm>
#include <map>

#include "base/text.h"

namespace {
const std::map<int, const char*>& caps() {
    using namespace host_key;
    // Caps must keep to the 15 characters that the header promises; "Ctrl+Backspace" already has
    // 14. F-keys and printable characters are left out because qd_keymap_host_cap works them out
    // from their codes.
    static const std::map<int, const char*> table{
        {enter, "Enter"},
        {backspace, "Backspace"},
        {del, "Delete"},
        {escape, "Esc"},
        {tab, "Tab"},
        {space, "Space"},
        {page_down, "Page Down"},
        {shift_tab, "Shift+Tab"},
        {left, "Left"},
        {right, "Right"},
        {up, "Up"},
        {down, "Down"},
        {home, "Home"},
        {end, "End"},
        {page_up, "Page Up"},
        {insert, "Insert"},
        {ctrl_backspace, "Ctrl+Backspace"},
        {ctrl_delete, "Ctrl+Delete"},
        {shift, "Shift"},
        {control, "Ctrl"},
        {caps_lock, "Caps Lock"},
    };
    return table;
}

// Digits and operators are what they are; a letter is the initial of a function, or a sound in it
// where several begin alike. A key that lies on no calculator together with another one of its row
// shares the place.
const std::map<int, std::vector<std::string_view>>& meanings() {
    using namespace host_key;
    // The order within a row is the preference: Enter stands for "ENTER↑" before "=", while the
    // '=' key has it the other way round. Names are spelled with the calculator's signs, so '-'
    // leads to "−" and '*' to "×", not to the ASCII characters. Letters have their lower-case
    // codes, and digits have no row.
    static const std::map<int, std::vector<std::string_view>> table{
        {enter, {"ENTER↑", "SAVE↑", "="}},
        {'=', {"=", "ENTER↑", "SAVE↑"}},
        {backspace, {"←", "BSP", "CLx", "CL", "C"}},
        {del, {"CLx", "CL", "CLR", "←", "C"}},
        {escape, {"CLx", "CL", "←", "C"}},
        {'+', {"+"}},
        {'-', {"−"}},
        {'*', {"×"}},
        {'/', {"÷"}},
        {'.', {"."}},
        {',', {"."}},
        {space, {"R/S"}},
        {tab, {"f", "shift"}},
        {'`', {"g", "f⁻¹"}},
        {shift_tab, {"h"}},
        {page_down, {"SST"}},
        {f1, {"ON", "A"}},
        {f1 + 1, {"USER", "B"}},
        {f1 + 2, {"PRGM", "P/R", "C"}},
        {f1 + 3, {"ALPHA", "D"}},
        {f1 + 4, {"E"}},
        // What letters may not reach when they press the keys labelled with them.
        {f1 + 5, {"EEX", "BIN"}},
        {f1 + 6, {"R/S"}},
        {f1 + 7, {"FIX"}},
        {f1 + 8, {"SCI"}},
        {f1 + 9, {"DSP"}},
        {f1 + 10, {"BST", "CLR"}},
        {'a', {"A", "ALPHA", "ARC"}},
        {'b', {"BST", "BIN", "B"}},
        {'c', {"CHS", "C"}},
        {'d', {"R↓", "DSP", "D"}},
        {'e', {"EEX", "E"}},
        {'f', {"f", "shift", "FIX"}},
        {'g', {"g", "GTO"}},
        {'h', {"h", "HEX"}},
        {'i', {"SIN", "i", "(i)"}},
        {'j', {"GTO", "I"}},  // jump
        {'k', {"SST", "CLR"}},
        {'l', {"LOG", "LSTx", "LBL"}},
        {'m', {"PMT", "DEC", "ENG"}},
        {'n', {"LN", "n", "RTN"}},
        {'o', {"COS", "OCT", "ON"}},
        {'p', {"PV", "P/R", "PRGM", "PRINTx", "PRx", "π"}},
        {'q', {"√x"}},
        {'r', {"RCL"}},
        {'s', {"STO"}},
        {'t', {"TAN", "%T", "RTN"}},
        {'u', {"GSB", "USER"}},
        {'v', {"FV", "1/x", "SCI"}},
        {'w', {"yˣ", "xʸ"}},
        {'x', {"x≷y"}},
        {'y', {"ŷ", "eˣ"}},
        {'z', {"Σ+", "XEQ"}},
        {'!', {"n!", "I"}},
        {'#', {"Σ+", "DSP"}},
        {'%', {"%", "Δ%"}},
        {'&', {"Δ%", "10ˣ"}},
        {'\'', {"f⁻¹"}},
        {'(', {"(i)"}},
        {':', {"LBL", "XEQ"}},
        {';', {"RTN", "FIX"}},
        {'<', {"SIN"}},
        {'?', {"XEQ", "GSB"}},
        {'@', {"x²"}},
        {'[', {"→P"}},
        {']', {"→R"}},
        {'\\', {"1/x"}},
        {'^', {"yˣ", "xʸ"}},
        {'_', {"CHS"}},
        {'|', {"R↓"}},
        {'}', {"R↑"}},
        {'~', {"x≷y"}},
    };
    return table;
}
}  // namespace

const std::vector<int>& host_keys() {
    static const std::vector<int> all = [] {
        std::vector<int> keys;
        for (int digit = '0'; digit <= '9'; ++digit) keys.push_back(digit);
        // These five are left out of the signs further down, so that no key is listed twice.
        for (const int operation : {'+', '-', '*', '/', '.'}) keys.push_back(operation);
        // These four also have a row in caps(). They are put ahead of the letters here, and the
        // loop over caps() passes them over.
        const std::vector<int> first{host_key::enter, host_key::backspace, host_key::del,
                                     host_key::space};
        keys.insert(keys.end(), first.begin(), first.end());
        for (int letter = 'a'; letter <= 'z'; ++letter) keys.push_back(letter);
        for (int n = host_key::f1; n <= host_key::f11; ++n) keys.push_back(n);
        for (int n = host_key::shift_f1; n <= host_key::shift_f11; ++n) keys.push_back(n);
        // The map is sorted by code, so the remaining named keys follow in that order: Tab, Esc,
        // Page Down and so on.
        for (const auto& [key, cap] : caps())
            if (std::find(first.begin(), first.end(), key) == first.end()) keys.push_back(key);
        for (const char sign : std::string_view("!\"#$%&'(),:;<=>?@[\\]^_`{|}~"))
            keys.push_back(sign);
        return keys;
    }();
    return all;
}

std::string qd_keymap_host_cap(int key) {
    if (const auto named = caps().find(key); named != caps().end()) return named->second;
    // Codes run without a gap from F1: 0x1006 - 0x1001 + 1 gives "F6".
    if (key >= host_key::f1 && key <= host_key::f11)
        return format_text("F%d", key - host_key::f1 + 1);
    if (key >= host_key::shift_f1 && key <= host_key::shift_f11)
        return format_text("Shift+F%d", key - host_key::shift_f1 + 1);
    // Space and Delete have been found in caps() by now. What passes lies between '!' and '~', so
    // the cast to char loses nothing.
    if (key <= ' ' || key > '~') return {};
    return {upper_case(static_cast<char>(key))};
}

const std::vector<std::string_view>& meanings_of(int key) {
    // Static because a reference to it is returned, for keys such as digits or Shift+F1 that have
    // no row.
    static const std::vector<std::string_view> none;
    const auto found = meanings().find(key);
    return found == meanings().end() ? none : found->second;
}
