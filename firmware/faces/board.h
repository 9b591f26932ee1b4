// Where the keys of a model lie, and what is written on them.
#pragma once

#include <string>
#include <vector>

#include "base/keyboards.h"

// A pocket calculator, one for the desk with its figures beside the functions, or one that lies on
// its side.
enum class Shape { pocket, desktop, wide };

struct Key {
    int code = 0;
    std::string name, letter;
    std::string above, beside, front;
    double x = 0, y = 0, w = 1, h = 1;  // in columns and rows
};
// The HP-41's four switches above its keys.
inline bool is_small(const Key& key) { return key.code > 0 && key.code < 10; }

// A word above the legends of several keys.
struct Bracket {
    std::string word;
    double x, end, y;
};
struct Board {
    std::vector<Key> keys;
    std::vector<Bracket> brackets;
    double columns = 0, rows = 0;
    double figures = 0;  // the column where the desktop models' figures begin
};

Board board_of(Shape shape, const std::string& model, const Keyboard& keyboard);
