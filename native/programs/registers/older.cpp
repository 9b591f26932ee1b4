// The calculators before the HP-41, each as its sheet says.
#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "engine/lowpower/lowpower.h"
#include "engine/tables.h"
#include "programs/registers/builder.h"
#include "programs/registers/sheets.h"

namespace {

// The limit for models where no program cuts the registers short.
constexpr int end_of_memory = 256;

bool program_mode(const register_source& source, const register_sheet& sheet) {
    // On a low-power board the engine itself knows the mode, so the switch is not read there.
    if (source.on_board() && sheet.program.at.in == register_location::slide)
        return qd_lp_program_mode(source.sim());
    return source.letter(sheet.program) == 'P';
}

void stack(report_builder& to, const register_sheet* sheet) {
    // Classic processors keep T, Z and Y in the registers f, e and d, the later ones in t, z and
    // y.
    const bool classic = to.source.sim().arch == arch_classic;
    constexpr const char* names[] = {"T", "Z", "Y"};
    constexpr const char *later[] = {"t", "z", "y"}, *first[] = {"f", "e", "d"};
    for (size_t n = 0; n < 3; ++n) to.number(names[n], in_processor(classic ? first[n] : later[n]));

    const std::string& display = to.source.shown();
    const bool number =
        !display.empty() && display.find_first_not_of("0123456789 -.,") == display.npos;
    const register_location c = in_processor("c");
    const auto& typed = to.source.app().attached.get<typed_x>();
    // While the display shows no number, or a program step that looks like one, X comes from the
    // place that the sheet names for it.
    if (sheet && sheet->x && (!number || program_mode(to.source, *sheet)))
        to.number("X", sheet->x);
    else if (number && display == typed.display && to.source.bits(c) == typed.value)
        to.number("X", c);
    else if (number)
        to.shown("X", &c);
    else
        to.text("X", "Unavailable");

    if (sheet && sheet->last_x && !qd_lp_hp55_without_ram(to.source.sim()))
        to.number("Last X", sheet->last_x);
    else
        to.text("Last X", "Unavailable on this model");
}

void angle(report_builder& to, const register_sheet& sheet) {
    // Any other letter, such as the '-' in the sheets, adds no row.
    switch (to.source.letter(sheet.angle)) {
        case 'D':
            to.text("Angle", "DEG");
            break;
        case 'R':
            to.text("Angle", "RAD");
            break;
        case 'G':
            to.text("Angle", "GRD");
            break;
    }
}

// Where a program lies in the same memory, the registers end before it.
int end_of_registers(const report_builder& to) {
    // The low byte of register 31 is the address where the program begins on a 34C; 0 means that
    // it takes nothing from the registers.
    const int end =
        to.source.model() == "34c" ? static_cast<int>(to.source.bits(in_ram(31, 0, 8))) : 0;
    return end ? end : end_of_memory;
}

std::string name_at(const register_sheet& sheet, int address) {
    // The second set is asked first, so an address in both sets gets the second name. On a 32E,
    // address 3 becomes "R.3".
    const int second = address - sheet.second.first;
    if (sheet.second.count && second >= 0 && second < sheet.second.count) {
        std::string name = sheet.second.name;
        return name.replace(name.find("%d"), 2, std::to_string(second));
    }
    for (int n = 0; n < sheet.registers; ++n)
        if (address_of(sheet, n) == address) return name_of(sheet, n);
    // An address without a register number has no name, and with_register then leaves the label as
    // it is.
    return {};
}

void user_registers(report_builder& to, const register_sheet& sheet) {
    const int end = end_of_registers(to);
    const auto named = [&](const char* name, int address) {
        // Sums that the program has displaced, or that cannot be read, are left out.
        if (address < end && to.source.read(in_ram(address)))
            to.number(with_register(name, name_at(sheet, address)), in_ram(address));
    };
    for (size_t n = 0; n < sheet.financial.size(); ++n)
        if (sheet.financial[n] >= 0)
            to.number(with_register(financial_names[n], name_at(sheet, sheet.financial[n])),
                      in_ram(sheet.financial[n]));
    for (const auto& memory : sheet.memories)
        if (memory.at) to.number(memory.label, memory.at);
    for (size_t n = 0; n < sheet.sums.size() && sheet.statistics >= 0; ++n)
        if (sheet.sums[n] >= 0) named(statistic_names[n], sheet.statistics + sheet.sums[n]);
    // Stops at the first address past the end, which works because only the 34C has a lower end
    // and its addresses rise with the numbers. With a program from address 18 on, the last one is
    // number 16 at address 17, "R.6".
    for (int n = 0; n < sheet.registers && address_of(sheet, n) < end; ++n)
        to.number(name_of(sheet, n), in_ram(address_of(sheet, n)));
    // A second set that is not listed still lends its names to the sums above.
    for (int n = 0; n < sheet.second.count && sheet.second.listed; ++n)
        to.number(name_at(sheet, sheet.second.first + n), in_ram(sheet.second.first + n));
}

// Numbers that a low-power board keeps beside the registers, for the models that it plays.
void constants(report_builder& to) {
    constexpr size_t place = 0x6FCA0, size = 8;
    constexpr int first = 20, end = 100;
    const auto flash = qd_lp_flash(to.source.sim());
    // All eighty slots must lie within the flash, or none is read.
    if (!has_word("25 25c 29c", to.source.model()) || flash.size() < place + size * (end - first))
        return;
    for (int slot = first; slot < end; ++slot) {
        uint64_t value = 0;
        // The lowest byte comes first in the flash, so the bytes are joined from the last to the
        // first.
        for (size_t byte = size; byte-- > 0;)
            value = value << 8 | flash[place + size * static_cast<size_t>(slot - first) + byte];
        // A slot of all zeros or all ones, as in erased flash, holds no constant.
        if (value == 0 || value == ~uint64_t{0}) continue;
        // Keeps the 56 bits that make up a register of fourteen digits.
        constexpr uint64_t digits = 0xFF'FFFF'FFFF'FFFF;
        to.text("Const " + std::to_string(slot), value_text(to.source, to.numbers, value & digits));
    }
}

// The seven digits that an HP-01 keeps behind the first one, and its own range of exponents.
std::string watch_memory(uint64_t value) {
    const std::string digits = format_text("%014lX", value & 0xFF'FFFF'FFFF'FFFF);
    const char sign = digits[2];
    std::string number = digits.substr(3, 8);
    // Letters in the mantissa or exponent, or a sign digit other than 0 or 9, mean that this is no
    // plain number. The test also makes sure that std::stoi below gets digits only.
    if (digits.substr(3).find_first_of("ABCDEF") != digits.npos || (sign != '0' && sign != '9'))
        return "Unavailable";
    int exponent = std::stoi(digits.substr(11));
    // Negative exponents are stored as a complement to 1000: 998 is -2.
    if (exponent > 499) exponent -= 1000;
    const std::string minus = sign == '9' ? "-" : "";
    if (exponent < -8 || exponent > 7)
        return minus + number.substr(0, 1) + "." + number.substr(1) + "E" +
               std::to_string(exponent);
    if (exponent < 0)
        number = "0." + std::string(static_cast<size_t>(-exponent - 1), '0') + number;
    else
        number.insert(static_cast<size_t>(exponent) + 1, ".");
    number.erase(number.find_last_not_of('0') + 1);
    if (number.ends_with('.')) number.pop_back();
    return minus + number;
}

}  // namespace

void report_older(report_builder& to) {
    const auto* sheet = register_sheet_of(to.source.model());
    stack(to, sheet);
    // Without a sheet only the stack is known.
    if (!sheet) return;
    angle(to, *sheet);
    to.kind = row_kind::flag;
    for (int n = 0; n < sheet->flags.count; ++n) {
        register_location at = sheet->flags.at;
        // The step may be negative: on a 67, flags 0 to 3 lie at bits 12, 8, 4 and 0.
        at.bit += n * sheet->flags.step;
        to.flag(sheet->flags.first + n, 1, at);
    }
    to.kind = row_kind::user;
    user_registers(to, *sheet);
    constants(to);
}

void report_without_stack(report_builder& to) {
    to.shown("Display");
    const std::string& model = to.source.model();
    if (model == "10") {
        to.number("M", in_ram(0));
        to.number("Accumulator", in_processor("m1"));
        // Any nonzero value of this digit counts as on.
        to.text("Auto decimal", to.source.bits(in_ram(2, 52, 4)) ? "ON" : "OFF");
        return;
    }
    if (model == "01") {
        to.kind = row_kind::user;
        to.text("M", watch_memory(to.source.bits(in_processor("m"))));
    }
    to.kind = row_kind::note;
    to.text("", "This calculator has no RPN stack.");
}
