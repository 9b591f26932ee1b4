/*
 * Works out a key layout from the key codes in units of columns and rows. The keys are first
 * grouped into rows, then placed by the rules of the calculator's shape, and only then given their
 * shifted legends, because brackets copy the final positions. The size of the board comes from the
 * outermost key edges.
 */
#include "board.h"

#include <algorithm>
#include <cmath>

#include "base/words.h"
#include "legends.h"

namespace {

// The keys as they lie: the code's last digit is the column, with 0 the tenth.
std::vector<std::vector<Key>> rows_of(const Keyboard& keyboard) {
    std::vector<std::vector<Key>> rows;
    int last = 0;
    for (const KeyboardKey& known : keys_of(keyboard)) {
        Key key;
        key.code = known.code;
        key.name = known.name;
        if (known.letter) key.letter = known.letter;
        // Code 11 gives column 0, 15 gives 4 and 10 gives 9. Only the wide shape keeps this
        // column; the others are spread anew.
        key.x = (std::abs(key.code) + 9) % 10;
        // A change in the tens starts a row, so the keys of a row have to follow each other in the
        // keyboard.
        if (rows.empty() || key.code / 10 != last) rows.emplace_back();
        last = key.code / 10;
        rows.back().push_back(key);
    }
    return rows;
}

// Hands out the words of a legend row to the keys from left to right. An underscore stands for a
// blank and a lone "·" leaves a key without a legend. In "[A_B|x y z]" the bracket "A B" reaches
// from the key with x to the key with z. Words beyond the last key are dropped.
void add_legends(std::vector<Key>& keys, const ShiftedRow& row, std::vector<Bracket>& brackets) {
    const auto fill = [&](const char* text, std::string Key::*field) {
        size_t n = 0;
        for (const std::string_view written : words(text)) {
            std::string word(written);
            if (n >= keys.size()) break;
            Key& key = keys[n++];
            if (word[0] == '[') {
                const size_t bar = word.find('|');
                // The bracket ends at its first key until a closing ] moves the end.
                brackets.push_back({word.substr(1, bar - 1), key.x, key.x + key.w, key.y});
                std::replace(brackets.back().word.begin(), brackets.back().word.end(), '_', ' ');
                word.erase(0, bar + 1);
            }
            if (word.back() == ']') {
                brackets.back().end = key.x + key.w;
                word.pop_back();
            }
            std::replace(word.begin(), word.end(), '_', ' ');
            if (word != "·") key.*field = word;
        }
    };
    fill(row.above, &Key::above);
    fill(row.beside, &Key::beside);
    fill(row.front, &Key::front);
}

// A row of fewer keys than there are columns has a wide ENTER, or wider keys.
void spread(std::vector<Key>& keys, double first, double columns) {
    const double missing = columns - static_cast<double>(keys.size());
    // Four keys in five columns: behind a wide ENTER↑ the widths are 2, 1, 1, 1; otherwise each is
    // 1.25.
    const size_t wider = keys[0].name == "ENTER↑" || keys[0].name == "0" ? 1 : 4;
    double x = first;
    for (size_t n = 0; n < keys.size(); ++n) {
        if (missing > 0 && n < wider) keys[n].w = 1 + missing / static_cast<double>(wider);
        keys[n].x = x;
        x += keys[n].w;
    }
}

// The desktop models have their functions on the left and the figures on the right, where a tall +
// ends the last two rows. Gives the column where those begin.
double arrange_desktop(std::vector<std::vector<Key>>& rows) {
    const bool signs = rows.back()[0].code < 0;  // tell the sides apart
    const double left = signs ? 6 : 5, right = signs ? 5 : 4, gap = 0.4;
    double y = signs ? 1 : 0;
    for (auto& keys : rows) {
        // The functions start one row down, but the first row of figures goes back to the top, so
        // the two sides lie next to each other.
        if (signs && keys[0].code == -11) y = 0;
        const bool last = &keys == &rows.back();
        // With signed codes a row belongs wholly to one side. Otherwise the first five keys are
        // functions, a row of fewer than five holds figures alone, and the last row has four
        // functions.
        size_t split = signs ? (keys[0].code > 0 ? keys.size() : 0) : keys.size() < 5 ? 0 : 5;
        if (last && !signs) split = 4;
        std::vector<Key> functions(keys.begin(), keys.begin() + static_cast<ptrdiff_t>(split)),
            figures(keys.begin() + static_cast<ptrdiff_t>(split), keys.end());
        if (!functions.empty()) spread(functions, 0, left);
        // The last row is one column narrower, which leaves room for the lower half of the tall +
        // from the row above.
        if (!figures.empty()) spread(figures, left + gap, last ? right - 1 : right);
        keys = functions;
        keys.insert(keys.end(), figures.begin(), figures.end());
        for (Key& key : keys) {
            key.y = y;
            if (key.name == "+") key.h = 2;
        }
        ++y;
    }
    return left + gap;
}

}  // namespace

Board board_of(Shape shape, const std::string& model, const Keyboard& keyboard) {
    Board board;
    auto rows = rows_of(keyboard);
    size_t columns = 0;
    for (const auto& keys : rows) columns = std::max(columns, keys.size());
    if (shape == Shape::desktop) {
        board.figures = arrange_desktop(rows);
    } else {
        double y = 0;
        for (auto& keys : rows) {
            if (shape == Shape::pocket) spread(keys, 0, static_cast<double>(columns));
            for (Key& key : keys) {
                key.y = y;
                if (shape == Shape::wide && key.name == "ENTER↑") key.h = 2;
            }
            // A row of small switches is lower, so the rows below it move up.
            y += is_small(keys[0]) ? 0.72 : 1;
        }
    }
    const auto* legends = shifted_legends(model);
    for (size_t n = 0; n < rows.size(); ++n) {
        // Legend rows are matched to key rows by their index; key rows beyond the legends get
        // none.
        if (legends && n < legends->size()) add_legends(rows[n], (*legends)[n], board.brackets);
        for (const Key& key : rows[n]) {
            board.columns = std::max(board.columns, key.x + key.w);
            board.rows = std::max(board.rows, key.y + key.h);
            board.keys.push_back(key);
        }
    }
    return board;
}
