/*
 * Starts from the ten digits, since a number typed on known keys is what later tests build on.
 * Each trial then presses the codes still in question within sums and compares the display with
 * the expected result. A key that is found leaves the pool of open codes and may make further
 * trials possible, so the list is gone through until a pass finds nothing new. Bench settings that
 * make digits appear stay in force for the trials. The search for the program flag comes
 * afterwards, as it needs the code of the 2.
 */
#include "key_search.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <sstream>

#include "base/text.h"
#include "trials.h"

namespace {

std::vector<std::string> split(const std::string& text, char at) {
    std::vector<std::string> parts;
    std::istringstream in(text);
    for (std::string part; std::getline(in, part, at);)
        if (!trim(part).empty()) parts.emplace_back(trim(part));
    return parts;
}

struct Search {
    Bench& bench;
    std::map<std::string, int> assumed;
    std::map<std::string, int> found;
    std::vector<int> left;  // codes that may still be any key

    // The codes to press, with those in question; none while a key is not known.
    std::optional<std::vector<int>> codes_of(const std::string& keys, int first, int second) const {
        // A known name goes before spelling: "12" becomes the codes of 1 and 2 unless a key of
        // that name was found. An unknown name fails at its first character that is no known key.
        std::vector<int> codes;
        for (const std::string& word : split(keys, ' ')) {
            if (word == "?") {
                codes.push_back(first);
            } else if (word == "!") {
                codes.push_back(second);
            } else if (const auto known = found.find(word); known != found.end()) {
                codes.push_back(known->second);
            } else {
                for (const char digit : word) {
                    const auto key = found.find(std::string(1, digit));
                    if (key == found.end()) return std::nullopt;
                    codes.push_back(key->second);
                }
            }
        }
        return codes;
    }

    // The zeros are never pressed; they just fill the places of "?" and "!" while the other words
    // are looked up.
    bool can_try(const std::string& sums) const {
        for (const std::string& sum : split(sums, ','))
            if (!codes_of(sum.substr(0, sum.find('=')), 0, 0)) return false;
        return true;
    }

    double answer(const std::vector<int>& codes) {
        bench.press(codes);
        std::string text = bench.text();
        // Grouping marks and blanks would spoil the parsing: "1,234.00" is read as 1234. What is
        // no number, such as an error message, becomes NAN.
        std::erase_if(text, [](char c) { return c == ',' || c == ' '; });
        return parse_number(text).value_or(NAN);
    }

    bool passes(const std::string& sums, int first, int second = -1) {
        for (const std::string& sum : split(sums, ',')) {
            const size_t equals = sum.find('=');
            const auto codes = codes_of(sum.substr(0, equals), first, second);
            // Dereferenced unchecked, so every sum in the trials needs a number behind its "=".
            const double expected = *parse_number(trim(std::string_view(sum).substr(equals + 1)));
            // Written as "not within" because comparisons with NAN are false, so an unreadable
            // display fails. The margin lets a display of two decimals pass: 0.33 for 0.3333 is
            // off by 0.0033. Above 1 it grows with the result, to 0.6 for 100.
            if (!codes ||
                !(std::abs(answer(*codes) - expected) <= 0.006 * std::max(1.0, std::abs(expected))))
                return false;
        }
        return true;
    }

    void take(const std::string& name, int code) {
        found[name] = code;
        // A code that is taken must leave the pool, or a later key could get it too.
        std::erase(left, code);
    }

    // Several codes that do the same are as good as one; that of the definition comes first.
    void take_one_of(const std::string& name, const std::vector<int>& codes) {
        if (!codes.empty()) take(name, assumed_first(name, codes)[0]);
    }

    std::vector<int> assumed_first(const std::string& name, std::vector<int> codes) const {
        // The rest keep their order: 3, 7, 9 with 7 assumed becomes 7, 3, 9.
        if (const auto own = assumed.find(name); own != assumed.end())
            std::stable_partition(codes.begin(), codes.end(),
                                  [&](int code) { return code == own->second; });
        return codes;
    }

    // Typed twice, so that a key that only leaves the number there is no digit.
    void digits() {
        // Zero comes last, as 10 % 10, because it shows only behind another digit: 1, 0, 0 must
        // give "100". By then the 1 is known, since a missing digit ends the search.
        for (int d = 1; d < 11; ++d) {
            const std::string name = std::to_string(d % 10);
            const std::string expected = d == 10 ? "100" : name + name;
            std::vector<int> codes;
            for (const int code : left) {
                std::vector<int> keys{code, code};
                if (d == 10) keys.insert(keys.begin(), found["1"]);
                bench.press(keys);
                const std::string text = bench.text();
                if (text == expected || text == expected + ".") codes.push_back(code);
            }
            take_one_of(name, codes);
            if (!found.count(name)) return;
        }
    }

    // Codes that no key has may lead the machine astray.
    void leave_out_dead_ends() {
        // A code after which four digits leave the display empty is dropped before the trials. The
        // 2 must have been found by then.
        std::erase_if(left, [&](int code) {
            const int two = found["2"];
            bench.press({code, two, two, two, two});
            return bench.text().empty();
        });
    }

    bool single(const std::string& name, const std::string& sums) {
        std::vector<int> codes;
        for (const int code : left)
            if (passes(sums, code)) codes.push_back(code);
        take_one_of(name, codes);
        return found.count(name);
    }

    bool pair(const std::string& one, const std::string& other, const std::string& sums) {
        // The first of two leaves the number as it is.
        std::vector<int> quiet;
        // Sorting these out first spares many presses: with 30 codes left, 5 of them quiet, 145
        // pairs remain instead of 870.
        for (const int code : left)
            if (const auto codes = codes_of("2 ?", code, 0); codes && answer(*codes) == 2)
                quiet.push_back(code);
        for (const int first : assumed_first(one, quiet))
            for (const int second : assumed_first(other, left))
                if (first != second && passes(sums, first, second)) {
                    take(one, first);
                    take(other, second);
                    return true;
                }
        return false;
    }
};

}  // namespace

std::map<std::string, int> find_keys(Bench& bench, const std::map<std::string, int>& assumed) {
    Search search{bench, assumed, {}, {}};
    const auto writes_numbers = [&] {
        // Each attempt starts afresh, as digits found under another setting of the bench may be
        // wrong.
        search.left = bench.codes();
        search.found.clear();
        search.digits();
        return search.found.size() == 10;
    };
    // Keys write programs where a switch says so, and numbers otherwise.
    bench.held.reset();
    bool ready = writes_numbers();
    for (const char* flag : bench.flags()) {
        if (ready) break;
        // On success the flag stays held, so that the trials run in the same mode as the digits.
        bench.held = {flag, true};
        ready = writes_numbers();
    }
    if (!ready && !bench.every_code) {
        bench.every_code = true;
        ready = writes_numbers();
    }
    // An empty map tells the caller that no setting made all ten digits appear.
    if (!ready) return {};
    search.leave_out_dead_ends();
    const auto wanted = [&](const std::string& name) {
        return assumed.count(name) && !search.found.count(name);
    };
    // Trials are remembered by address, so trials() has to return the same vector on every pass.
    std::set<const Trial*> done;
    for (bool more = true; more;) {
        more = false;
        for (const Trial& trial : trials()) {
            // A trial whose sums need an unknown key is not marked as done and gets another chance
            // in the next pass. The others run once, which also makes the loop end.
            if (done.count(&trial) || !search.can_try(trial.sums)) continue;
            done.insert(&trial);
            const auto keys = split(trial.keys, ' ');
            if (!std::all_of(keys.begin(), keys.end(), wanted)) continue;
            more |= keys.size() == 1 ? search.single(keys[0], trial.sums)
                                     : search.pair(keys[0], keys[1], trial.sums);
        }
    }
    return search.found;
}

// A flag counts when 2, 2 shows "22" under just one of its values, and that value is returned. If
// false writes the number and true does not, the result is the flag with false. The first such
// flag wins.
std::optional<Bench::Flag> find_program_flag(Bench& bench, int two) {
    const auto before = bench.held;
    std::optional<Bench::Flag> found;
    for (const char* flag : bench.flags()) {
        bool writes[2];
        for (const bool value : {false, true}) {
            bench.held = {flag, value};
            bench.press({two, two});
            writes[value] = bench.text().starts_with("22");
        }
        if (writes[0] != writes[1] && !found) found = {flag, writes[1]};
    }
    // The caller's setting comes back, whatever was tried.
    bench.held = before;
    return found;
}
