/*
 * Holds the key layouts as compact rows of text and expands them on demand. A model name leads to
 * its keyboard, and keys_of then turns the rows of that keyboard into single keys with code, name
 * and letter. Nothing is copied on the way: the results point into the table and its string
 * literals, which last as long as the program.
 */
#include "base/keyboards.h"

#include <algorithm>

#include "base/words.h"

// clang-format off
const std::vector<Keyboard>& keyboards() {
    // A row ends where the codes stop counting evenly. On the 10c the first nine keys are 11 to 19
    // but the tenth is 10, so "÷" has a row of its own; the bottom row goes from 45 to 47 and
    // needs another. The pairs after the digits are key codes from the same rows: {25, 32} on the
    // 38e is g and CHS, {42, 49} on the 16c is f and CHS.
    static const std::vector<Keyboard> table{
        {"25 25c",
         {{11, "SST BST GTO f g"},
          {21, "x≷y R↓ STO RCL Σ+"},
          {31, "ENTER↑ CHS EEX CLx"},
          {41, "− 7 8 9"},
          {51, "+ 4 5 6"},
          {61, "× 1 2 3"},
          {71, "÷ 0 . R/S"}}},
        {"29c",
         {{11, "SST GSB GTO f g"},
          {21, "x≷y R↓ STO RCL Σ+"},
          {31, "ENTER↑ CHS EEX CLx"},
          {41, "− 7 8 9"},
          {51, "+ 4 5 6"},
          {61, "× 1 2 3"},
          {71, "÷ 0 . R/S"}}},
        {"19c",
         {{11, "x≷y R↓ GSB GTO SST f"},
          {21, "ENTER↑ CHS EEX CLx g"},
          {31, "− 7 8 9 Σ+"},
          {41, "+ 4 5 6 STO"},
          {51, "× 1 2 3 RCL"},
          {61, "÷ 0 . R/S PRx"}}},
        {"33e 33c",
         {{11, "SST GSB GTO f g"},
          {21, "x≷y R↓ STO RCL Σ+"},
          {31, "ENTER↑ CHS EEX CLx"},
          {41, "− 7 8 9"},
          {51, "+ 4 5 6"},
          {61, "× 1 2 3"},
          {71, "÷ 0 . R/S"}}},
        {"34c",
         {{11, "A B GSB f g", "AB"},
          {21, "x≷y GTO STO RCL h"},
          {31, "ENTER↑ CHS EEX CLx"},
          {41, "− 7 8 9"},
          {51, "+ 4 5 6"},
          {61, "× 1 2 3"},
          {71, "÷ 0 . R/S"}}},
        {"38e 38c",
         {{11, "n i PV PMT FV"},
          {21, "STO RCL % f g"},
          {31, "ENTER↑ CHS x≷y CLx"},
          {41, "− 7 8 9"},
          {51, "+ 4 5 6"},
          {61, "× 1 2 3"},
          {71, "÷ 0 . R/S"}},
         "0123456789", {25, 32}},
        {"35",
         {{11, "xʸ LOG LN eˣ CLR"},
          {21, "√x ARC SIN COS TAN"},
          {31, "1/x x≷y R↓ STO RCL"},
          {41, "ENTER↑ CHS EEX CLx"},
          {51, "− 7 8 9"},
          {61, "+ 4 5 6"},
          {71, "× 1 2 3"},
          {81, "÷ 0 . π"}}},
        {"45",
         {{11, "1/x LN eˣ FIX f"},
          {21, "x² →P SIN COS TAN"},
          {31, "x≷y R↓ STO RCL %"},
          {41, "ENTER↑ CHS EEX CLx"},
          {51, "− 7 8 9"},
          {61, "+ 4 5 6"},
          {71, "× 1 2 3"},
          {81, "÷ 0 . Σ+"}}},
        {"55",
         {{11, "Σ+ yˣ 1/x % BST"},
          {21, "ŷ x≷y R↓ FIX SST"},
          {31, "f g STO RCL GTO"},
          {41, "ENTER↑ CHS EEX CLx"},
          {51, "− 7 8 9"},
          {61, "+ 4 5 6"},
          {71, "× 1 2 3"},
          {81, "÷ 0 . R/S"}}},
        {"65",
         {{11, "A B C D E"},
          {21, "DSP GTO LBL RTN SST"},
          {31, "f f⁻¹ STO RCL g"},
          {41, "ENTER↑ CHS EEX CLx"},
          {51, "− 7 8 9"},
          {61, "+ 4 5 6"},
          {71, "× 1 2 3"},
          {81, "÷ 0 . R/S"}}},
        {"67",
         {{11, "A B C D E"},
          {21, "Σ+ GTO DSP (i) SST"},
          {31, "f g STO RCL h"},
          {41, "ENTER↑ CHS EEX CLx"},
          {51, "− 7 8 9"},
          {61, "+ 4 5 6"},
          {71, "× 1 2 3"},
          {81, "÷ 0 . R/S"}}},
        {"97",
         {{11, "A B C D E f"},
          {21, "LBL GTO GSB RTN BST SST"},
          {31, "yˣ LN eˣ →P STO RCL"},
          {41, "SIN COS TAN →R (i) I"},
          {51, "R/S 1/x x² √x % Σ+"},
          {-11, "FIX SCI ENG PRINTx"},
          {-21, "ENTER↑ CHS EEX ÷"},
          {-31, "R↓ 7 8 9 ×"},
          {-41, "x≷y 4 5 6 −"},
          {-51, "CLx 1 2 3 +"},
          {-61, "0 . DSP"}}},
        {"95c",
         {{11, "x≷y R↓ R↑ PRINTx"},
          {21, "ENTER↑ CHS EEX ÷"},
          {31, "A B C D STO 7 8 9 ×"},
          {41, "√x x² yˣ 1/x RCL 4 5 6 −"},
          {51, "% I GSB SST CLx 1 2 3 +"},
          {61, "f g GTO R/S 0 . Σ+"}}},
        {"41c 41cv 41cx",
         {{1, "ON USER PRGM ALPHA"},
          {11, "Σ+ 1/x √x LOG LN", "ABCDE"},
          {21, "x≷y R↓ SIN COS TAN", "FGHIJ"},
          {31, "shift XEQ STO RCL SST", "_KLM_"},
          {41, "ENTER↑ CHS EEX ←", "NOP_"},
          {51, "− 7 8 9", "QRST"},
          {61, "+ 4 5 6", "UVWX"},
          {71, "× 1 2 3", "YZ=?"},
          {81, "÷ 0 . R/S", ": ,_"}}},
        {"10c",
         {{11, "√x eˣ 10ˣ yˣ 1/x CHS 7 8 9"}, {10, "÷"},
          {21, "% GTO SIN COS TAN EEX 4 5 6"}, {20, "×"},
          {31, "R/S SST R↓ x≷y CLx ENTER↑ 1 2 3"}, {30, "−"},
          {41, "ON f P/R STO RCL"}, {47, "0 . Σ+"}, {40, "+"}}},
        {"11c 15c 15c-ce 15c-192",
         {{11, "√x eˣ 10ˣ yˣ 1/x CHS 7 8 9", "ABCDE____"}, {10, "÷"},
          {21, "SST GTO SIN COS TAN EEX 4 5 6"}, {20, "×"},
          {31, "R/S GSB R↓ x≷y ← ENTER↑ 1 2 3"}, {30, "−"},
          {41, "ON f g STO RCL"}, {47, "0 . Σ+"}, {40, "+"}}},
        {"12c 12c-improved",
         {{11, "n i PV PMT FV CHS 7 8 9"}, {10, "÷"},
          {21, "yˣ 1/x %T Δ% % EEX 4 5 6"}, {20, "×"},
          {31, "R/S SST R↓ x≷y CLx ENTER↑ 1 2 3"}, {30, "−"},
          {41, "ON f g STO RCL"}, {47, "0 . Σ+"}, {40, "+"}}},
        {"16c 16c-ce 16c-plus 16c-extended",
         {{11, "A B C D E F 7 8 9"}, {10, "÷"},
          {21, "GSB GTO HEX DEC OCT BIN 4 5 6"}, {20, "×"},
          {31, "R/S SST R↓ x≷y ← ENTER↑ 1 2 3"}, {30, "−"},
          {41, "ON f g STO RCL"}, {47, "0 . CHS"}, {40, "+"}},
         "0123456789ABCDEF", {42, 49}},
    };
    return table;
}
// clang-format on

std::vector<KeyboardKey> keys_of(const Keyboard& keyboard) {
    // Names are parted by exactly one blank, as a second one would make a key without a name and
    // shift the codes after it. Letters are read byte by byte and so have to be ASCII.
    std::vector<KeyboardKey> keys;
    for (const auto& row : keyboard.rows) {
        int code = row.first_code;
        const char* letter = row.letters;
        std::string_view names = row.names;
        while (!names.empty()) {
            // Without another blank, find gives npos, and the minimum makes the last name end with
            // the text.
            const size_t end = std::min(names.find(' '), names.size());
            // The row "ENTER↑ CHS EEX ←" with "NOP_" gives 41 N, 42 O, 43 P and 44 without a
            // letter.
            keys.push_back({code, names.substr(0, end), *letter == '_' ? '\0' : *letter});
            // After the last name, end + 1 would lie beyond the text, which remove_prefix does not
            // allow.
            names.remove_prefix(std::min(end + 1, names.size()));
            // On the 97, the row from -11 gives FIX -11, SCI -12, ENG -13 and PRINTx -14.
            code += code < 0 ? -1 : 1;
            // The pointer stays on the terminating zero, so keys beyond the last letter get 0,
            // which means none.
            if (*letter) ++letter;
        }
    }
    return keys;
}

// The full name goes first, so that a variant listed in the table is found as itself. Otherwise
// the part from the last dash is dropped and the search starts again: "12c-old" fails, "12c" fits.
// Each round shortens the name, so this ends, with null once no dash is left.
const Keyboard* keyboard_of(std::string_view model) {
    for (const auto& keyboard : keyboards())
        if (has_word(keyboard.models, model)) return &keyboard;
    const size_t dash = model.rfind('-');
    return dash == std::string_view::npos ? nullptr : keyboard_of(model.substr(0, dash));
}
