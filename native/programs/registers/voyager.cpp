/*
 * Builds the register report of these calculators out of the memory they share with programs.
 * `report_voyager` looks up the model's places and memory layout, then adds rows to the builder in
 * a fixed order: stack, imaginary stack, flags, matrices and user registers. How a number is read
 * depends on the format that `voyager_format` puts together from the display, the last format seen
 * and the modes an HP-16C has told. `matrix_named` serves values that name a matrix instead of
 * being numbers.
 */
#include "programs/registers/voyager.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "core/voyager_memory.h"
#include "engine/tables.h"
#include "programs/registers/builder.h"
#include "programs/registers/sheets.h"
#include "programs/registers/status_16c.h"

namespace {

// Numbers 10 to 19 are written with a point: 7 gives R7, 13 gives R.3 and 25 gives R25.
std::string name(int number) {
    if (number < 10 || number >= 20) return format_text("R%d", number);
    return format_text("R.%d", number - 10);
}

// A register's number is its position in `registers`; an address that isn't among them gives an
// empty name.
std::string name_at(const std::vector<int>& registers, int address) {
    const auto found = std::ranges::find(registers, address);
    return found == registers.end() ? "" : name(static_cast<int>(found - registers.begin()));
}

// Refuses an empty matrix and one whose elements would run past its end, so that callers can read
// rows × columns registers from `first` on.
bool fits(const voyager_matrix& matrix) {
    const int size = matrix.rows * matrix.columns;
    return size && size <= matrix.end - matrix.first;
}

// Into L and U, which a mark in its last element tells.
bool decomposed(const register_source& source, const voyager_matrix& matrix) {
    if (!fits(matrix) || matrix.rows != matrix.columns || matrix.rows == 1) return false;
    // Bits 8 to 11 are the sign digit of the last element's exponent, 0 or 9 in an ordinary
    // number; another value is the mark. In a 3×3 matrix it is read at `first` + 8.
    const uint64_t mark =
        source.bits(in_ram(matrix.first + matrix.rows * matrix.columns - 1, 8, 4));
    return mark != 0 && mark != 9;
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
    // A word of up to 64 bits needs two pieces, the second from value bit 56 on; a longer one
    // needs all four. Outside integer mode `low` stands alone.
    if (format.integer) add(next, 56);
    if (format.integer && format.word_size > 64) {
        add(high, 64);
        add(top, 120);
    }
    return pieces;
}

// Y, Z, T and Last X are 0 to 3; X is -1.
std::vector<register_location> stack_places(const register_format& format, const voyager_places& at,
                                            int line) {
    const register_location low = line < 0    ? in_processor("n")
                                  : line == 3 ? in_ram(at.last_x)
                                              : in_ram(at.y + line);
    return integer_places(format, low, in_ram(7, 8 * line + 12, 8), in_ram(18 + line),
                          in_ram(22, 8 * line + 8, 8));
}

// The row is first made from the register, because the display is compared with its text. It stays
// while `entry` is set, when the display holds something other than a number, or when the
// processor sleeps and both texts agree. Otherwise the display's own text replaces it.
void x_row(report_builder& to, const voyager_places& at) {
    const std::string& display = to.source.shown();
    const auto places = stack_places(to.format, at, -1);
    const bool number = !to.format.entry && !display.empty() &&
                        display.find_first_not_of("0123456789-., AbCdEFhdob") == display.npos;
    to.number("X", places);
    if (!number || (!to.source.awake() && to.rows.back().value == display)) return;
    to.rows.pop_back();
    to.shown("X");
}

void stack(report_builder& to, const voyager_places& at) {
    constexpr const char* names[] = {"T", "Z", "Y"};
    for (int n = 0; n < 3; ++n) to.number(names[n], stack_places(to.format, at, 2 - n));
    x_row(to, at);
    to.number("Last X", stack_places(to.format, at, 3));
}

// These five registers lie just below `memory.data`: with data at 200, Im T is at 196, Im X at 199
// and Im Last X at 195. They are listed only while bit 3 of s is set, the same bit that `flags`
// shows as flag 8.
void imaginary_stack(report_builder& to, const voyager_memory& memory) {
    const bool complex = to.source.bits(in_processor("s", 3, 1)) != 0;
    const int end = memory.data;
    if (!complex || !memory.sound) return;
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

void matrices(report_builder& to, const voyager_memory& memory) {
    // The digit 10 stands for A. A digit below 10 wraps to a huge unsigned value, which no `n`
    // equals.
    const uint64_t result = to.source.bits(in_ram(26, 20, 4)) - 10;
    for (size_t n = 0; n < memory.matrices.size(); ++n) {
        const voyager_matrix& matrix = memory.matrices[n];
        if (!fits(matrix)) continue;
        const bool in_parts = decomposed(to.source, matrix);
        const char letter = static_cast<char>('A' + n);
        std::string title = format_text("Matrix %c, %d×%d", letter, matrix.rows, matrix.columns);
        if (in_parts) title += format_text(", LU decomposed (%c--)", letter);
        if (n == result) title += ", RESULT";
        to.kind = row_kind::matrix;
        to.text("", title).columns = matrix.columns;
        to.kind = row_kind::element;
        for (int k = 0; k < matrix.rows * matrix.columns; ++k) {
            const register_location at = in_ram(matrix.first + k);
            // Elements lie row by row: with 3 columns, k = 4 is row 2, column 2. Adding 32 makes
            // the letter a small one.
            auto& row = to.number(
                format_text("%c%d,%d", letter + 32, k / matrix.columns + 1, k % matrix.columns + 1),
                at);
            if (!in_parts) continue;
            // One bit of the exponent's sign marks exchanged rows.
            uint64_t value = to.source.bits(at);
            // The sign digit becomes 9 if its highest bit is set and 0 if not, which takes the
            // mark out before the value is written again.
            value = (value & ~uint64_t{0xF00}) | (value >> 11 & 1 ? 0x900 : 0);
            row.value = value_text(to.source, to.numbers, value);
        }
    }
}

// Registers of an HP-16C are as wide as its words, one behind the other.
void packed_registers(report_builder& to, const voyager_memory& memory) {
    constexpr int digits = 14;
    // The width counts digits of 4 bits, rounded up, so words of 13 to 16 bits take 4 digits.
    // Outside integer mode each register has its full 14.
    const int width = to.format.integer ? (to.format.word_size + 3) / 4 : digits;
    if (width < 1 || width > 32) return;
    for (int n = 0; n < (memory.data_end - memory.data) * digits / width; ++n) {
        std::vector<register_location> pieces;
        // A register may cross into the next 14 digits and then has two or more pieces. With width
        // 4, register 3 starts at digit 12: two digits come from `data`, and two from the start of
        // `data` + 1, placed at value bit 8.
        for (int taken = 0; taken < width;) {
            const int at = n * width + taken, digit = at % digits;
            const int count = std::min(width - taken, digits - digit);
            pieces.push_back(in_ram(memory.data + at / digits, 4 * digit, 4 * count, 4 * taken));
            taken += count;
        }
        to.number(n < 16   ? format_text("R%X", static_cast<unsigned>(n))
                  : n < 32 ? format_text("R.%X", static_cast<unsigned>(n - 16))
                           : format_text("R%d", n),
                  pieces);
    }
}

void user_registers(report_builder& to, int index, const voyager_memory& memory) {
    constexpr int financial[] = {239, 238, 237, 236, 235};
    to.kind = row_kind::user;
    const auto kind = to.format.kind;
    const auto label = [&](const char* quantity, int address) {
        return with_register(quantity, name_at(memory.registers, address));
    };
    for (size_t n = 0; n < std::size(financial) && kind == y_12c; ++n)
        to.number(label(financial_names[n], financial[n]), in_ram(financial[n]));
    if (kind == y_16c)
        to.number("I", integer_places(to.format, in_ram(index), in_ram(254, 12, 8), in_ram(23),
                                      in_ram(22, 40, 8)));
    else if (index >= 0)
        to.number("I", in_ram(index));
    if (kind == y_16c) return packed_registers(to, memory);
    for (size_t n = 0; n < n_first.size(); ++n)
        if (const int address = memory.data + n_first[n]; address < memory.data_end)
            to.number(label(statistic_names[n], address), in_ram(address));
    for (size_t n = 0; n < memory.registers.size(); ++n)
        to.number(name(static_cast<int>(n)), in_ram(memory.registers[n]));
}

}  // namespace

register_format voyager_format(const register_source& source) {
    const auto& known = source.app().attached.get<KnownFormat>();
    if (const auto now = qd_stack_y_read(source.sim())) known.last = now;
    register_format format;
    // Without a format seen so far the defaults stay. The copy comes before the lines below, which
    // replace parts of it with what the model and memory tell now.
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

std::optional<named_matrix> matrix_named(const register_source& source, uint64_t value) {
    // A name has 1 in its top digit and 10 to 14, for A to E, in the next: 1 and 11 name B. A
    // digit below 10 wraps to a large value, so `letter > 4` turns away both sides.
    const auto letter = (value >> 48 & 15) - 10;
    const voyager_places* places = value >> 52 == 1 ? voyager_places_of(source.sim()) : nullptr;
    if (!places || places->kind != y_15c || letter > 4) return std::nullopt;
    const auto matrix = voyager_memory_of(source.sim(), *places).matrices[letter];
    return named_matrix{matrix.rows, matrix.columns, decomposed(source, matrix)};
}

void report_voyager(report_builder& to) {
    const voyager_places* places = voyager_places_of(to.source.sim());
    if (!places) return to.shown("X");  // nobody knows where this one keeps anything
    const voyager_memory memory = voyager_memory_of(to.source.sim(), *places);
    stack(to, *places);
    // Changed only now, since the stack's rows are made with the window as it was.
    to.numbers.window = -1;
    if (to.format.kind == y_15c) imaginary_stack(to, memory);
    flags(to);
    matrices(to, memory);
    user_registers(to, places->index, memory);
}
