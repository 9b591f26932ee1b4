#include "programs/registers/voyager.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "engine/tables.h"
#include "programs/registers/builder.h"
#include "programs/registers/sheets.h"
#include "programs/registers/status_16c.h"

namespace {

constexpr int end_of_memory = 256;

struct Registers {
    std::vector<int> addresses;  // of R0, R1 and so on
    int sums = -1;               // the first Σ register
    int end_of_sums = 0;
    std::array<int, 5> financial{-1, -1, -1, -1, -1};

    void add(int first, int count) {
        for (int n = 0; n < count; ++n) addresses.push_back(first + n);
    }
    std::string name_at(int address) const;
};

std::string name(int number) {
    if (number < 10 || number >= 20) return format_text("R%d", number);
    return format_text("R.%d", number - 10);
}

std::string Registers::name_at(int address) const {
    const auto found = std::ranges::find(addresses, address);
    return found == addresses.end() ? "" : name(static_cast<int>(found - addresses.begin()));
}

Registers registers_of(const register_source& source, qd_y_kind kind) {
    const auto field = [&](int address, int bit, int count) {
        return static_cast<int>(source.bits(in_ram(address, bit, count)));
    };
    Registers all;
    const auto in_a_row = [&](int first, int count) {
        all.add(first, count);
        all.sums = first;
        all.end_of_sums = first + count;
    };
    switch (kind) {
        case y_10c:
            in_a_row(240, std::clamp(field(251, 8, 5) - 16, 0, 10));
            break;
        case y_11c: {
            const int end = field(255, 0, 8);
            in_a_row(224, end ? std::clamp(end - 224, 0, 20) : 20);
            break;
        }
        case y_12c: {
            const int count = std::max(0xE0 + field(254, 8, 5), 233) - 233;
            all.financial = {239, 238, 237, 236, 235};
            all.add(230, 1);
            all.add(224, 6);
            all.add(240, std::max(count - 7, 0));
            all.addresses.resize(static_cast<size_t>(count));
            all.sums = count > 1 ? 224 : -1;
            all.end_of_sums = 223 + count;
            break;
        }
        case y_15c: {
            const int first = field(21, 48, 8), last = field(21, 40, 8);
            const int end = last || !first ? last : end_of_memory;
            all.add(16, 2);
            all.add(first, std::max(end - first, 0));
            all.sums = first && end > first ? first : -1;
            all.end_of_sums = end;
            break;
        }
        case y_16c:
            break;
    }
    return all;
}

// --- The stack ---

// An integer of an HP-16C has its upper bits elsewhere: eight of them beside those of the others,
// and all above 64 in registers of their own.
std::vector<register_location> integer_places(const register_format& format,
                                              const register_location& low,
                                              const register_location& next,
                                              const register_location& high,
                                              const register_location& top) {
    std::vector<register_location> pieces{low};
    const auto add = [&](register_location piece, int value_bit) {
        piece.value_bit = value_bit;
        pieces.push_back(piece);
    };
    if (format.integer) add(next, 56);
    if (format.integer && format.word_size > 64) {
        add(high, 64);
        add(top, 120);
    }
    return pieces;
}

// Y, Z, T and Last X are 0 to 3; X is -1.
std::vector<register_location> stack_places(const register_format& format, int line) {
    constexpr int last_x[] = {255, 3, 234, 19, 3};
    const int first = format.kind == y_10c ? 252 : 0;
    const register_location low = line < 0    ? in_processor("n")
                                  : line == 3 ? in_ram(last_x[format.kind])
                                              : in_ram(first + line);
    return integer_places(format, low, in_ram(7, 8 * line + 12, 8), in_ram(18 + line),
                          in_ram(22, 8 * line + 8, 8));
}

void x_row(report_builder& to) {
    const std::string& display = to.source.shown();
    const auto places = stack_places(to.format, -1);
    const bool number = !to.format.entry && !display.empty() &&
                        display.find_first_not_of("0123456789-., AbCdEFhdob") == display.npos;
    to.number("X", places);
    if (!number || (!to.source.awake() && to.rows.back().value == display)) return;
    to.rows.pop_back();
    to.shown("X");
}

void stack(report_builder& to) {
    constexpr const char* names[] = {"T", "Z", "Y"};
    for (int n = 0; n < 3; ++n) to.number(names[n], stack_places(to.format, 2 - n));
    x_row(to);
    to.number("Last X", stack_places(to.format, 3));
}

void imaginary_stack(report_builder& to) {
    const bool complex = to.source.bits(in_processor("s", 3, 1)) != 0;
    const int end = static_cast<int>(to.source.bits(in_ram(21, 48, 8)));
    if (!complex || end < 5) return;
    constexpr const char* names[] = {"Im T", "Im Z", "Im Y", "Im X"};
    for (int n = 0; n < 4; ++n) to.number(names[n], in_ram(end - 4 + n));
    to.number("Im Last X", in_ram(end - 5));
}

// --- Flags and registers ---

void flags(report_builder& to) {
    to.kind = row_kind::flag;
    const auto list = [&](int count, int address, int first) {
        for (int flag = 0; flag < count; ++flag)
            to.flag(flag, 1,
                    to.format.kind == y_15c && flag == 8 ? in_processor("s", 3, 1)
                                                         : in_ram(address, first + flag, 1));
    };
    if (to.format.kind == y_11c) list(2, 7, 48);
    if (to.format.kind == y_15c) list(10, 26, 8);
    if (to.format.kind == y_16c) list(6, 6, 24);
}

void matrices(report_builder& to) {
    const int result = static_cast<int>(to.source.bits(in_ram(26, 20, 4))) - 10;
    for (int n = 0; n < 5; ++n) {
        const voyager_matrix matrix = matrix_at(to.source, n);
        if (!matrix.sound) continue;
        const char letter = static_cast<char>('A' + n);
        std::string title = format_text("Matrix %c, %d×%d", letter, matrix.rows, matrix.columns);
        if (matrix.decomposed) title += format_text(", LU decomposed (%c--)", letter);
        if (n == result) title += ", RESULT";
        to.kind = row_kind::matrix;
        to.text("", title).columns = matrix.columns;
        to.kind = row_kind::element;
        for (int k = 0; k < matrix.rows * matrix.columns; ++k) {
            const register_location at = in_ram(matrix.first + k);
            auto& row = to.number(
                format_text("%c%d,%d", letter + 32, k / matrix.columns + 1, k % matrix.columns + 1),
                at);
            if (!matrix.decomposed) continue;
            // One bit of the exponent's sign marks exchanged rows.
            uint64_t value = to.source.bits(at);
            value = (value & ~uint64_t{0xF00}) | (value >> 11 & 1 ? 0x900 : 0);
            row.value = value_text(to.source, to.numbers, value);
        }
    }
}

// Registers of an HP-16C are as wide as its words, one behind the other.
void packed_registers(report_builder& to) {
    constexpr int digits = 14;
    const int width = to.format.integer ? (to.format.word_size + 3) / 4 : digits;
    const bool extended = to.source.model().find("extended") != std::string::npos;
    const int first = extended ? 77 : 224;
    int end = static_cast<int>(to.source.bits(in_ram(255, 0, 8)));
    if (!end) end = 253;
    if (width < 1 || width > 32 || end > 253) return;
    for (int n = 0; n < (end - first) * digits / width; ++n) {
        std::vector<register_location> pieces;
        for (int taken = 0; taken < width;) {
            const int at = n * width + taken, digit = at % digits;
            const int count = std::min(width - taken, digits - digit);
            pieces.push_back(in_ram(first + at / digits, 4 * digit, 4 * count, 4 * taken));
            taken += count;
        }
        to.number(n < 16   ? format_text("R%X", static_cast<unsigned>(n))
                  : n < 32 ? format_text("R.%X", static_cast<unsigned>(n - 16))
                           : format_text("R%d", n),
                  pieces);
    }
}

void user_registers(report_builder& to) {
    to.kind = row_kind::user;
    const auto kind = to.format.kind;
    const Registers all = registers_of(to.source, kind);
    for (size_t n = 0; n < all.financial.size() && all.financial[n] >= 0; ++n)
        to.number(with_register(financial_names[n], all.name_at(all.financial[n])),
                  in_ram(all.financial[n]));
    if (kind == y_11c) to.number("I", in_ram(253));
    if (kind == y_15c) to.number("I", in_ram(18));
    if (kind == y_16c)
        to.number("I", integer_places(to.format, in_ram(253), in_ram(254, 12, 8), in_ram(23),
                                      in_ram(22, 40, 8)));
    for (size_t n = 0; n < n_first.size() && all.sums >= 0; ++n) {
        const int address = all.sums + n_first[n];
        if (address < all.end_of_sums && to.source.read(in_ram(address)))
            to.number(with_register(statistic_names[n], all.name_at(address)), in_ram(address));
    }
    for (size_t n = 0; n < all.addresses.size(); ++n)
        to.number(name(static_cast<int>(n)), in_ram(all.addresses[n]));
    if (kind == y_16c) packed_registers(to);
}

// The display tells how it shows numbers only while it shows one.
struct KnownFormat {
    mutable std::optional<qd_y_format> last;
};

}  // namespace

register_format voyager_format(const register_source& source) {
    const auto& known = source.app().attached.get<KnownFormat>();
    if (const auto now = qd_stack_y_read(source.sim())) known.last = now;
    register_format format;
    if (known.last) static_cast<qd_y_format&>(format) = *known.last;
    format.kind = qd_y_kind_of(source.model()).value_or(y_11c);
    format.entry = source.bits(in_processor("s", 0, 1)) != 0;
    format.grouped = true;
    if (!format.integer) return format;
    format.window = static_cast<int>(source.bits(in_ram(6, 35, 4)));
    if (const auto modes = known_integer_modes(source.app())) {
        format.word_size = modes->word_size;
        format.complement = modes->complement;
    }
    return format;
}

voyager_matrix matrix_at(const register_source& source, int matrix) {
    const auto byte = [&](int address, int bit) {
        return static_cast<int>(source.bits(in_ram(address, bit, 8)));
    };
    voyager_matrix found;
    const int sizes = matrix < 3 ? 25 : 26, bit = 40 - 16 * (matrix % 3);
    found.columns = byte(sizes, bit);
    found.rows = byte(sizes, bit + 8);

    // Where A to E begin, and where E ends.
    std::array<int, 6> bounds{};
    for (size_t n = 0; n < bounds.size(); ++n) {
        const int first = byte(21, 40 - 8 * static_cast<int>(n));
        bounds[n] = first ? first : end_of_memory;
    }
    int lowest = 32;
    while (lowest < end_of_memory && !source.read(in_ram(lowest))) ++lowest;
    const int start = byte(21, 48), used = byte(22, 0);
    const auto index = static_cast<size_t>(matrix);
    found.first = bounds[index];
    const int size = found.rows * found.columns;
    found.sound = size && start >= lowest && start <= bounds[0] && std::ranges::is_sorted(bounds) &&
                  (!used || used >= bounds.back()) && found.first + size <= bounds[index + 1];
    if (found.sound && found.rows == found.columns && found.rows > 1) {
        const uint64_t mark = source.bits(in_ram(found.first + size - 1, 8, 4));
        found.decomposed = mark != 0 && mark != 9;
    }
    return found;
}

std::optional<voyager_matrix> matrix_named(const register_source& source, uint64_t value) {
    const int matrix = static_cast<int>(value >> 48 & 15) - 10;
    const bool is_15c = source.platform() == platform_voyager && source.model().starts_with("15");
    if (!is_15c || value >> 52 != 1 || matrix < 0 || matrix > 4) return std::nullopt;
    return matrix_at(source, matrix);
}

void report_voyager(report_builder& to) {
    stack(to);
    to.numbers.window = -1;
    if (to.format.kind == y_15c) imaginary_stack(to);
    flags(to);
    if (to.format.kind == y_15c) matrices(to);
    user_registers(to);
}
