/*
 * Finds which bits of the display's registers light which segments, by pressing keys on the bench
 * and comparing the bits. find_display_map first looks for the ten digit keys, as find_segments
 * and find_marks type with them. find_marks needs the segments too, because marks leaves out the
 * bits that the map already has; find_annunciators relies on a filled map in the same way. The
 * settings every_code and before of the bench stay as the search for digits left them.
 */
#include "display_map.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>

namespace {

using Codes = std::vector<int>;
using Dots = std::vector<bool>;

// Digits as segments a to g, from bit 0 up. Some have two shapes.
const std::map<int, int> shapes{{0x3F, 0}, {0x06, 1}, {0x5B, 2}, {0x4F, 3}, {0x66, 4},
                                {0x6D, 5}, {0x7D, 6}, {0x7C, 6}, {0x07, 7}, {0x27, 7},
                                {0x7F, 8}, {0x6F, 9}, {0x67, 9}};

struct Finder {
    Bench& bench;
    Codes digit;  // the key's code, by the digit

    Dots type(const Codes& codes) {
        bench.press(codes);
        return bench.dots();
    }
    static std::set<int> lit(const Dots& dots) {
        std::set<int> bits;
        for (size_t n = 0; n < dots.size(); ++n)
            if (dots[n]) bits.insert(static_cast<int>(n));
        return bits;
    }
    static std::set<int> without(std::set<int> bits, const std::set<int>& others) {
        for (const int bit : others) bits.erase(bit);
        return bits;
    }

    // Keys that write another character each time.
    Codes writing(const Codes& before) {
        Codes found;
        for (const int code : bench.codes()) {
            Codes keys = before;
            std::set<int> last;
            bool writes = true;
            for (int n = 0; n < 4 && writes; ++n) {
                keys.push_back(code);
                const auto now = lit(type(keys));
                const size_t added = without(now, last).size();
                // A digit has two to seven segments, and may move the commas.
                constexpr size_t commas = 6;
                // The first press has nothing to compare with. From the second on, a key must
                // light 2 to 13 new bits and put out at most 6, which drops keys that clear or
                // replace the display.
                writes = n == 0 ||
                         (added >= 2 && added <= 7 + commas && without(last, now).size() <= commas);
                last = now;
            }
            if (writes) found.push_back(code);
        }
        return found;
    }

    // "f FLOAT 4" on the HP-16C, which shows no more than five digits before.
    bool leave_whole_numbers() {
        bench.every_code = false;
        const Codes digits = writing({});
        if (digits.empty()) return false;
        const int any = digits[0];
        for (const int shift : bench.codes())
            for (const int key : bench.codes()) {
                // Tries pairs of keys until a ninth digit lights at least two bits that eight did
                // not. These three keys are then left in bench.before, so the later trials are
                // typed in that format, and find_digits can be run again.
                bench.before = {shift, key, any};
                const auto eight = lit(type(Codes(8, any)));
                if (without(lit(type(Codes(9, any))), eight).size() >= 2) return true;
            }
        bench.before.clear();
        return false;
    }

    // The second digit lights seven bits in ten ways; only one order of them makes all ten digits.
    bool find_digits() {
        const Codes first = writing({});
        if (first.empty()) return false;
        Codes keys;
        std::vector<std::set<int>> shown;
        std::map<int, size_t> times;  // that a bit is lit
        // Behind a first digit, zero counts as well: alone at the start, pressed again and again,
        // it may leave the display as it is.
        for (const int code : writing({first[0]})) {
            const auto now = lit(type({first[0], code}));
            if (std::count(shown.begin(), shown.end(), now)) continue;  // another code of a key
            keys.push_back(code);
            shown.push_back(now);
            for (const int bit : now) ++times[bit];
        }
        // Four digits or more have each segment. What lights up once is no part of a digit.
        std::set<int> changing;
        // A bit that is lit with each key belongs to the first digit. No segment does this, since
        // even the one that most digits have is missing in 2.
        for (const auto& [bit, count] : times)
            if (count > 1 && count < keys.size()) changing.insert(bit);
        if (keys.size() < 10 || changing.size() != 7) return false;
        std::array<int, 7> order;
        std::iota(order.begin(), order.end(), 0);
        // order starts sorted, so next_permutation goes through all 7! = 5040 ways to give the
        // seven bits to the segments.
        do {
            Codes codes(10, -1);
            for (size_t n = 0; n < keys.size(); ++n) {
                int shape = 0, place = 0;
                for (const int bit : changing)
                    shape |= static_cast<int>(shown[n].count(bit))
                             << order[static_cast<size_t>(place++)];
                if (const auto known = shapes.find(shape); known != shapes.end())
                    codes[static_cast<size_t>(known->second)] = keys[n];
            }
            if (std::find(codes.begin(), codes.end(), -1) == codes.end()) {
                digit = codes;
                return true;
            }
        } while (std::next_permutation(order.begin(), order.end()));
        return false;
    }

    // Each segment of a cell is lit by digits of its own.
    void find_segments(DisplayMap& map) {
        for (int cell = 1; cell < DisplayMap::cells; ++cell) {
            std::map<int, int> lit_by;  // bit to digits
            for (int d = 1; d < 10; ++d) {
                Codes keys(static_cast<size_t>(cell - 1), digit[8]);
                keys.push_back(digit[static_cast<size_t>(d)]);
                for (const int bit : lit(type(keys))) lit_by[bit] |= 1 << d;
            }
            for (int segment = 0; segment < 7; ++segment) {
                // needed holds the digits that have the segment in all of their shapes, possible
                // those that have it in at least one. For segment a possible is 2, 3, 5, 6, 7, 8
                // and 9, and needed is the same without 6, which may be drawn without it.
                int needed = 0, possible = 0;
                for (const auto& [shape, d] : shapes)
                    if (d && shape >> segment & 1) possible |= 1 << d;
                needed = possible;
                for (const auto& [shape, d] : shapes)
                    if (!(shape >> segment & 1)) needed &= ~(1 << d);
                // The bits of the eights on the left are lit with all nine digits. No segment is
                // possible for all nine, so they match none.
                for (const auto& [bit, digits] : lit_by)
                    if ((digits & needed) == needed && !(digits & ~possible))
                        map.bit[static_cast<size_t>(cell)][static_cast<size_t>(segment)] = bit;
            }
        }
    }

    std::set<int> marks(const DisplayMap& map, const Codes& keys) {
        auto bits = lit(type(keys));
        for (const auto& cell : map.bit)
            for (const int bit : cell) bits.erase(bit);
        return bits;
    }

    void find_marks(DisplayMap& map) {
        constexpr size_t point = 7, tail = 8, middle = 6;
        const Codes one{digit[8]};
        const auto before = marks(map, one);
        int point_key = -1;
        for (const int code : bench.codes()) {
            if (std::find(digit.begin(), digit.end(), code) != digit.end()) continue;
            const auto once = marks(map, {digit[8], code}),
                       twice = marks(map, {digit[8], code, code});
            if (without(once, before).size() == 1 && twice == before)
                map.bit[0][middle] = *without(once, before).begin();  // the sign changes back
            const auto eights = lit(type({digit[8], code, digit[8]}));
            const auto plain = lit(type({digit[8], digit[8]}));
            // The point adds one bit between two eights, and a second press of it changes nothing.
            // The first key that does so is taken.
            if (point_key < 0 && without(eights, plain).size() == 1 &&
                without(plain, eights).size() <= 1 &&
                lit(type({digit[8], code, code, digit[8]})) == eights)
                point_key = code;
        }
        for (size_t n = 1; n < 10 && point_key >= 0; ++n) {
            Codes keys(n, digit[8]);
            const auto whole = marks(map, keys);
            keys.push_back(point_key);
            keys.push_back(digit[8]);
            const auto added = without(marks(map, keys), whole);
            if (added.size() == 1) map.bit[n][point] = *added.begin();
        }
        // A comma is a point with a tail, three digits before the last one.
        for (size_t n = 4; n <= 10; ++n) {
            // The point of the comma is in the map already, so its tail is the one mark left.
            // Going upwards matters: seven eights have commas behind digits 1 and 4, and the tail
            // of the first was found with four eights.
            const auto tails = marks(map, Codes(n, digit[8]));
            if (tails.size() == 1) map.bit[n - 3][tail] = *tails.begin();
        }
    }
};

}  // namespace

std::optional<DisplayMap> find_display_map(Bench& bench, std::string& error) {
    Finder finder{bench, {}};
    // First the codes that the keyboard can give, then all of them. The loop ends with the setting
    // that worked still in force.
    for (const bool every : {false, true}) {
        bench.every_code = every;
        if (finder.find_digits()) break;
    }
    if (finder.digit.empty() && finder.leave_whole_numbers()) finder.find_digits();
    if (finder.digit.empty()) {
        error = "No ten keys write digits: the display's segments cannot be found.";
        return std::nullopt;
    }
    DisplayMap map;
    // -1 stands for a bit that was not found. Later steps fill in what they can, and a gap is not
    // reported as an error.
    for (auto& cell : map.bit) cell.fill(-1);
    finder.find_segments(map);
    finder.find_marks(map);
    return map;
}

void find_annunciators(Bench& bench, std::map<std::string, int>& keys, DisplayMap& map) {
    constexpr size_t annunciator = 9;
    Finder finder{bench, {}};
    const auto dark = finder.marks(map, {});
    // What the keys light beside the annunciators that are known, when it is one bit.
    const auto light = [&](size_t cell, const Codes& codes) {
        const auto bits = Finder::without(finder.marks(map, codes), dark);
        if (bits.size() == 1) map.bit[cell][annunciator] = *bits.begin();
        return bits.size() == 1;
    };
    struct lit_by {
        size_t cell;  // as the faces number them
        std::vector<const char*> keys;
    };
    const lit_by lights[] = {{2, {"f"}},      {3, {"g"}},          {1, {"f", "RCL"}},
                             {6, {"g", "8"}}, {5, {"g", "9"}},     {4, {"g", "7"}},
                             {7, {"g", "4"}}, {8, {"g", "4", "8"}}};
    for (const auto& [cell, names] : lights) {
        Codes codes;
        for (const char* name : names)
            if (const auto key = keys.find(name); key != keys.end()) codes.push_back(key->second);
        if (codes.size() == names.size()) light(cell, codes);
    }
    constexpr size_t program = 9;
    for (const char* shift : {"g", "f"})
        for (const int code : bench.codes()) {
            // When the code of R/S is not given, the unnamed keys are tried behind g and then f.
            // The first that lights one new bit is entered in keys for the caller as well, and
            // from then on the other codes are passed over.
            const bool known = std::any_of(keys.begin(), keys.end(),
                                           [&](const auto& key) { return key.second == code; });
            if (known || !keys.count(shift) || keys.count("R/S")) continue;
            if (light(program, {keys[shift], code})) keys["R/S"] = code;
        }
}
