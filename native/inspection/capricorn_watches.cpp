// Watches on writes to the HP-75's memory and registers.
#include "base/text.h"
#include "hp75/capricorn.h"
#include "inspection/capricorn.h"

namespace {

constexpr size_t most_ranges = 4;

// "R52", "R40-47": octal numbers. None for anything else.
std::optional<std::pair<int, int>> register_range(std::string_view text) {
    const auto take = [&]() -> std::optional<int> {
        if (text.starts_with('R') || text.starts_with('r')) text.remove_prefix(1);
        const size_t end = std::min(text.find_first_not_of("01234567"), text.size());
        const auto number = parse_integer(text.substr(0, end), 8);
        text.remove_prefix(end);
        return number && *number < 64 ? std::optional(static_cast<int>(*number)) : std::nullopt;
    };
    if (!text.starts_with('R') && !text.starts_with('r')) return std::nullopt;
    const auto first = take();
    if (!first) return std::nullopt;
    if (text.empty()) return std::pair(*first, *first + std::max(cap_dr_length(*first), 1) - 1);
    if (text.front() != '-') return std::nullopt;
    text.remove_prefix(1);
    const auto last = take();
    return last && text.empty() && *last >= *first ? std::optional(std::pair(*first, *last))
                                                   : std::nullopt;
}

std::string watched(const hp75_machine& m) {
    std::string text;
    const auto add = [&](const std::string& one) { text += (text.empty() ? "" : ", ") + one; };
    for (const hp75_memory_watch& range : m.memory.watches)
        add(range.first == range.last ? format_text("%04X", range.first)
                                      : format_text("%04X-%04X", range.first, range.last));
    for (unsigned n = 0; n < 64; ++n) {
        if (!(m.watched_registers >> n & 1)) continue;
        const unsigned first = n;
        while (n < 63 && m.watched_registers >> (n + 1) & 1) ++n;
        add(first == n ? format_text("R%o", n) : format_text("R%o-R%o", first, n));
    }
    return text.empty() ? "none" : text;
}

bool watch_memory(sim_handle& sim, hp75_machine& m, std::string_view text, std::string& answer) {
    const auto refuse = [&](std::string reason) {
        answer = std::move(reason);
        return false;
    };
    const size_t split = text.find_last_of("+-");
    const bool two = split != std::string_view::npos && split > 0;
    const auto first = qd_capricorn_resolve(sim, text.substr(0, two ? split : text.size()));
    if (!first)
        return refuse("Enter a hex address, a name or a register (R52), with +count or -last");
    int last = *first;
    if (two && text[split] == '+') {
        const auto count = parse_integer(text.substr(split + 1), 10);
        if (!count || *count < 1 || *count > 256)
            return refuse("The count after + is decimal, 1 to 256");
        last += static_cast<int>(*count) - 1;
    } else if (two) {
        const auto end = qd_capricorn_resolve(sim, text.substr(split + 1));
        if (!end) return refuse("Enter the last address after -");
        last = *end;
    }
    if (last < *first || !qd_capricorn_writable(sim, *first) || !qd_capricorn_writable(sim, last))
        return refuse("Write watches are on installed RAM (8000 up)");
    if (m.memory.watches.size() >= most_ranges)
        return refuse(format_text("%zu address ranges are watched already: clear them first",
                                  m.memory.watches.size()));
    m.memory.watches.push_back({static_cast<uint16_t>(*first), static_cast<uint16_t>(last)});
    answer = "Watching writes to " + format_text("%04X", static_cast<unsigned>(*first));
    if (last != *first) answer += format_text("-%04X", static_cast<unsigned>(last));
    if (const std::string symbol = qd_capricorn_symbol(sim, *first); !symbol.empty())
        answer += " " + symbol;
    return true;
}

}  // namespace

bool qd_capricorn_watch(sim_handle& sim, std::string_view text, std::string& answer) {
    hp75_machine* m = capricorn_machine(sim);
    text = trim(text);
    if (!m) {
        answer = "Write watches are available on the HP-75C";
        return false;
    }
    if (!m->memory.rom_loaded) {
        answer = "The HP-75's ROMs are missing";
        return false;
    }
    bool done = true;
    if (equal_ignoring_case(text.substr(0, 5), "clear")) {
        m->memory.watches.clear();
        m->watched_registers = 0;
        answer = "Write watches cleared";
    } else if (const auto range = register_range(text)) {
        for (int n = range->first; n <= range->second; ++n)
            m->watched_registers |= uint64_t{1} << n;
        answer = format_text("Watching writes to R%o-R%o", static_cast<unsigned>(range->first),
                             static_cast<unsigned>(range->second));
    } else {
        done = watch_memory(sim, *m, text, answer);
    }
    answer += " (watched: " + watched(*m) + ")";
    return done;
}
