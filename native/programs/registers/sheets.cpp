/*
 * Holds one table per model that says where it keeps its stack extras, display settings, flags and
 * registers, and turns register numbers into addresses and labels. The small constexpr functions
 * at the top build the places that the tables name. Callers look a sheet up by model with
 * register_sheet_of, then count registers from 0 and pass that number to address_of and name_of.
 * The number is neither the address nor always the one in the label, so the two functions must be
 * used together.
 */
#include "programs/registers/sheets.h"

#include "base/text.h"
#include "base/words.h"

namespace {

constexpr register_location cpu(const char* name) { return in_processor(name); }
// Narrows a place to one of its fourteen digits, counted from the lowest: digit 13 is bits 52 to
// 55.
constexpr register_location digit(register_location of, int number) {
    of.bit = 4 * number;
    of.count = 4;
    return of;
}
constexpr register_location bit(register_location of, int number, int count = 1) {
    of.bit = number;
    of.count = count;
    return of;
}
// For a switch, the address is its number.
constexpr register_location slide(int number) {
    return {register_location::slide, number, "", 0, 8, 0};
}
constexpr register_location status(int number, int count = 1) {
    return in_processor("s", number, count);
}

constexpr register_location f_digit = digit(cpu("f"), 0);
constexpr state_letters program_by_slide{slide(1), {}, "P-"};
// The letters are in the opposite order to those of the switch above: here P is the second state.
constexpr state_letters program_by_status{status(11), {}, "-P"};
// These lie directly behind the ten numbered registers of the 67 and 97.
constexpr std::array<named_location, 6> letters_and_i{{{"A", in_ram(10)},
                                                       {"B", in_ram(11)},
                                                       {"C", in_ram(12)},
                                                       {"D", in_ram(13)},
                                                       {"E", in_ram(14)},
                                                       {"I", in_ram(15)}}};

// --- Classic ---

constexpr register_sheet hp35{
    .models = "35 35-early",
    .memories = {{{"M", cpu("m")}}},
};
// With no place for Last X, the report says that this model has none; with none for the digits,
// the format is two decimals.
constexpr register_sheet hp80{
    .models = "80",
    .memories = {{{"M", cpu("m")}}},
};
// Address 0 is Last X, so number 0 is at address 1 and is called R1. The sums lie at 5, 7, 6 and
// 8, and -1 marks the two that this model does not keep.
constexpr register_sheet hp45{
    .models = "45",
    .last_x = in_ram(0),
    .angle = {digit(cpu("m"), 13), {}, "RG-------D-"},
    .mode = {digit(cpu("m"), 1), {}, "FS"},
    .digits = digit(cpu("m"), 2),
    .statistics = 5,
    .sums = {0, 2, 1, 3, -1, -1},
    .registers = 9,
    .first_name = 1,
    .runs = {{{0, 1}}},
};
// The two halves are swapped in memory: R0 to R9 lie at 16 to 25, and R.0 to R.9 at 0 to 9.
constexpr register_sheet hp55{
    .models = "55",
    .last_x = in_ram(32),
    .x = cpu("m"),
    .program = {slide(1), {}, "-P-"},
    .angle = {digit(cpu("c"), 6), bit(slide(1), 0), "DR-------G-"},  // in RUN mode
    .mode = {bit(cpu("c"), 32), {}, "FS"},
    .digits = digit(cpu("c"), 7),
    .statistics = 0,
    .registers = 20,
    .runs = {{{0, 16}, {10, -10}}},
};
// Registers are ten addresses apart: R1 is at 10, R2 at 20 and R9 at 90. The two flags are at bits
// 4 and 6.
constexpr register_sheet hp65{
    .models = "65",
    .last_x = in_ram(0),
    .x = cpu("c"),
    .program = {slide(1), {}, "-P-"},
    .angle = {digit(cpu("m/c"), 0), {}, "RDG-"},
    .mode = {bit(cpu("b"), 0, 12), {}, "SF"},
    .digits = digit(cpu("m/c"), 2),
    .registers = 9,
    .first_name = 1,
    .runs = {{{0, 10}}},
    .stride = 10,
    .flags = {1, 2, in_processor("hp65_flags", 4, 1), 2},
};
// The third and fourth financial values lie in the opposite order in memory, at 5 and 4.
constexpr register_sheet hp70{
    .models = "70",
    .mode = {digit(cpu("m"), 1), {}, "FS"},
    .digits = digit(cpu("m"), 2),
    .financial = {2, 3, 5, 4, 6},
    .memories = {{{"M", in_ram(0)}, {"K", in_ram(1)}}},
};

// --- Woodstock ---

constexpr register_sheet hp21{
    .models = "21",
    .angle = {slide(1), {}, "DRD"},
    .mode = {status(1), {}, "FS"},
    .digits = f_digit,
    .memories = {{{"M", cpu("m1")}}},
};
// The financial values lie behind the ten registers, so their labels name no register.
constexpr register_sheet hp22{
    .models = "22",
    .mode = {status(1), {}, "FS"},
    .digits = f_digit,
    .statistics = 5,
    .sums = {2, 4, 3, 1, -1, 0},
    .financial = {10, 11, 13, 12, 14},
    .registers = 10,
};
// In engineering mode the stored digit is two less than the digits to show, which further_digits
// makes up for.
constexpr register_sheet hp25{
    .models = "25 25c",
    .last_x = in_ram(8),
    .x = cpu("m2"),
    .program = program_by_slide,
    .angle = {digit(cpu("m1"), 13), {}, "GRD-"},
    .mode = {digit(cpu("m1"), 2), {}, "ESFE"},
    .digits = digit(cpu("m1"), 0),
    .further_digits = 2,
    .statistics = 3,
    .sums = {0, 4, 3, 1, -1, 2},
    .registers = 8,
};
constexpr register_sheet hp27{
    .models = "27",
    .last_x = in_ram(15),
    .angle = {digit(cpu("m2"), 12), {}, "DRG-"},
    .mode = {status(2), bit(cpu("m2"), 8), "EFSF"},
    .digits = f_digit,
    .further_digits = 2,
    .statistics = 4,
    .financial = {10, 11, 13, 12, 14},
    .registers = 10,
};
// Register 46 holds the angle, the mode and the digits together. name_of compares the whole text
// of models, so changing it here would also change the labels of registers 16 to 19.
constexpr register_sheet hp29c{
    .models = "19c 29c",
    .last_x = in_ram(31),
    .x = cpu("c"),
    .program = program_by_slide,
    .angle = {digit(in_ram(46), 0), {}, "DRG-"},
    .mode = {digit(in_ram(46), 13), {}, "FSEF"},
    .digits = digit(in_ram(46), 2),
    .statistics = 10,
    .registers = 30,
};

// --- Spice ---

constexpr register_sheet hp31e{
    .models = "31e",
    .last_x = cpu("m2"),
    .angle = {status(12), status(14), "DRGR"},
    .mode = {status(0), {}, "FS"},
    .digits = f_digit,
    .registers = 4,
};
// R.0 to R.5 are not listed as registers of their own; they only give the sums their names. R0 to
// R8 lie behind them and Last X, at 11 to 19.
constexpr register_sheet hp32e{
    .models = "32e",
    .last_x = in_ram(10),
    .angle = {status(12), status(14), "DRGR"},
    .mode = {status(0, 2), {}, "FSFE"},
    .digits = f_digit,
    .statistics = 0,
    .registers = 9,
    .runs = {{{0, 11}}},
    .second = {0, 6, "R.%d"},
};
constexpr register_sheet hp33{
    .models = "33c 33e",
    .last_x = cpu("m2"),
    .x = cpu("m1"),
    .program = program_by_slide,
    .angle = {digit(in_ram(8), 13), {}, "DRG-"},
    .mode = {status(0), status(14), "FSFE"},
    .digits = f_digit,
    .statistics = 2,
    .registers = 8,
};
// Register 31 is shared by the angle, the mode, the digits, the four flags from bit 20 on and, in
// its low byte, the start of the program. Address 15 is I, so the second run skips it: R.4 is at
// 14 and R.5 at 16.
constexpr register_sheet hp34c{
    .models = "34c",
    .last_x = in_ram(32),
    .x = cpu("m2"),
    .program = program_by_slide,
    .angle = {digit(in_ram(31), 13), {}, "DRG-"},
    .mode = {digit(in_ram(31), 3), {}, "FSEF"},
    .digits = digit(in_ram(31), 4),
    .statistics = 0,
    .memories = {{{"I", in_ram(15)}}},
    .registers = 20,
    .runs = {{{0, 0}, {15, 1}}},
    .flags = {0, 4, in_ram(31, 20, 1), 4},
};
// There are no mode letters, so a digit of 10 selects scientific notation in format_by_sheet. The
// financial values take the lowest five addresses, and R0 follows at 9.
constexpr register_sheet hp37e{
    .models = "37e",
    .digits = f_digit,
    .statistics = 10,
    .financial = {0, 1, 2, 3, 4},
    .registers = 7,
    .runs = {{{0, 9}}},
};
constexpr register_sheet hp38e{
    .models = "38e",
    .last_x = in_ram(30),
    .x = cpu("m2"),
    .program = program_by_status,
    .digits = f_digit,
    .statistics = 10,
    .financial = {0, 1, 2, 3, 4},
    .registers = 20,
    .runs = {{{0, 9}}},
};
// Three runs are needed: R0 is at 6, R1 to R6 are at 0 to 5, and from R7 on the addresses go from
// 16 to 28. The gap holds Last X and the financial values, which run downwards from 15.
constexpr register_sheet hp38c{
    .models = "38c",
    .last_x = in_ram(10),
    .x = cpu("m2"),
    .program = program_by_status,
    .digits = f_digit,
    .statistics = 0,
    .financial = {15, 14, 13, 12, 11},
    .registers = 20,
    .runs = {{{0, 6}, {1, -1}, {7, 9}}},
};

// --- With cards or a printer ---

constexpr register_sheet hp67{
    .models = "67",
    .last_x = cpu("m2"),
    .x = cpu("c"),
    .program = program_by_slide,
    .angle = {status(0), status(14), "DRGR"},
    .mode = {digit(in_ram(62), 5), {}, "SSFSES"},
    .digits = digit(in_ram(62), 6),
    .statistics = 52,
    .sums = n_last,
    .memories = letters_and_i,
    .registers = 10,
    .second = {48, 10, "RS%d", true},
    .flags = {0, 4, in_ram(62, 12, 1), -4},
};
// Takes everything from the 67 except the name and the switch for program mode, so a change to
// that sheet applies here as well.
constexpr register_sheet hp97 = [] {
    register_sheet sheet = hp67;
    sheet.models = "97";
    sheet.program.at = slide(2);
    return sheet;
}();
// R.0 to R.5 lie far from the first ten registers, at 51 to 56, and the sums begin at the first of
// them.
constexpr register_sheet hp95c{
    .models = "95c",
    .last_x = cpu("m2"),
    .x = cpu("c"),
    .program = {slide(2), {}, "P-"},
    .angle = {digit(in_ram(62), 3), {}, "DRG-"},
    .mode = {digit(in_ram(62), 5), {}, "SSFSES"},
    .digits = digit(in_ram(62), 6),
    .statistics = 51,
    .memories = {{{"I", in_ram(15)}}},
    .registers = 16,
    .runs = {{{0, 0}, {10, 41}}},
};
constexpr register_sheet hp91{
    .models = "91",
    .last_x = cpu("m2"),
    .angle = {slide(2), {}, "DGR-"},
    .mode = {status(1, 2), {}, "FFSE"},
    .digits = f_digit,
    .statistics = 10,
    .registers = 10,
    .second = {10, 6, "R.%d"},
};
// The sums have registers of their own at 32 to 37, apart from the twenty that are listed, and are
// named by the second set.
constexpr register_sheet hp92{
    .models = "92",
    .last_x = in_ram(15),
    .digits = f_digit,
    .statistics = 32,
    .financial = {51, 49, 50, 52, 48},
    .registers = 20,
    .runs = {{{0, 0}, {10, 6}}},
    .second = {32, 6, "RΣ%d"},
};

// A sheet is found only if it stands in this list; if two named the same model, the earlier would
// win.
constexpr const register_sheet* sheets[] = {
    &hp35,  &hp80, &hp45,  &hp55,  &hp65,  &hp70,  &hp21, &hp22, &hp25,  &hp27, &hp29c, &hp31e,
    &hp32e, &hp33, &hp34c, &hp37e, &hp38e, &hp38c, &hp67, &hp97, &hp95c, &hp91, &hp92,
};

}  // namespace

const register_sheet* register_sheet_of(std::string_view model) {
    for (const auto* sheet : sheets)
        if (has_word(sheet->models, model)) return sheet;
    return nullptr;
}

int address_of(const register_sheet& sheet, int number) {
    int distance = 0;
    // The last run that begins at or before the number decides, so runs must be in rising order.
    // Later entries that begin at 0 are unused and are passed over. Number 8 on a 38C gives 8 + 9
    // = 17, and number 2 on a 65 gives 2 * 10 + 10 = 30.
    for (const auto& run : sheet.runs)
        if (number >= run.from && (run.from || &run == &sheet.runs[0])) distance = run.distance;
    return number * sheet.stride + distance;
}

std::string name_of(const register_sheet& sheet, int number) {
    // The 19C and 29C have only R.0 to R.5, and their number 16 is called R16; elsewhere the names
    // with a point go up to R.9.
    const int dotted = sheet.models == "19c 29c" ? 16 : 20;
    if (number >= 10 && number < dotted) return format_text("R.%d", number - 10);
    // Models whose registers begin with R1 have a first_name of 1, which moves the label but not
    // the address.
    return format_text("R%d", number + sheet.first_name);
}
