// The flags of each model, in its handbook's words.
#include "programs/registers/flags.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/calculator.h"

namespace {

// Decides how qd_flag_question words its question: program flags get none, effect flags get the
// text for the direction of the change, and internal flags get a general warning around their
// description.
enum class use {
    program,   // nothing but programs depends on it
    effect,    // the calculator behaves otherwise
    internal,  // its own
};
// One row describes a run of neighbouring flags that share a text. Rows are filled by position, so
// a row with only a clear text, like HP-41 flag 26, has to pass nullptr for set, and by_keys can
// only follow both texts.
struct flag_row {
    // Names separated by blanks and compared as whole words, without the part after a dash: "67
    // 97" serves both models.
    std::string_view models;
    // Both ends belong to the run, so 5 and 10 cover six flags. The runs of a model must not
    // overlap, since find() takes the first row that fits.
    int first, last;
    use kind;
    // Returned unchanged by qd_flag_describe for any kind, and also placed inside the warning for
    // internal flags.
    const char* description;
    // Used for effect flags only. Null means that a change in this direction needs no question:
    // clearing HP-41 flag 11 or setting flag 26 goes ahead without one.
    const char *set = nullptr, *clear = nullptr;  // what the change does
    // Makes qd_register_set press g, 4 or 5, and the number instead of writing the bit. It is set
    // for flags 8 and 9 of the 15C and 3 to 5 of the 16C, where SF and CF do more than change a
    // bit. Such a flag needs a number of one digit, as the number is looked up as a key.
    bool by_keys = false;
};
// The three models share all their rows, so a further HP-41 name would be added here once.
constexpr std::string_view hp41 = "41c 41cv 41cx";
// HP-41 rows run from 0 to 55 without a gap. A model or number that is not listed has no
// description and no question, and its flag is written straight to memory.
constexpr flag_row flags[] = {
    {hp41, 0, 4, use::program, "User Flag. Its number shows in the display while it is set."},
    {hp41, 5, 10, use::program, "User Flag"},
    {hp41, 11, 11, use::effect,
     "Automatic execution: if it is set when the calculator is turned off, the current program "
     "runs, after a tone, when it is turned on again. Cleared each time the calculator is turned "
     "on.",
     "The calculator will run its current program the next time it is turned on.", nullptr},
    {hp41, 12, 20, use::program,
     "Special-purpose user flag: peripherals such as the printer or card reader may use or change "
     "it (see the peripheral's handbook). Cleared each time the calculator is turned on."},
    {hp41, 21, 21, use::effect,
     "Printer enable: while it is set, programs print on the HP 82143A printer; while it is clear, "
     "printing from programs is suppressed. Set to match flag 55 each time the calculator is "
     "turned on.",
     "Programs will print on the printer.", "Programs will no longer print on the printer."},
    {hp41, 22, 22, use::program,
     "Numeric input: the calculator sets it when a number is entered from the keyboard. Cleared "
     "each time the calculator is turned on."},
    {hp41, 23, 23, use::program,
     "ALPHA input: the calculator sets it when ALPHA data is entered from the keyboard. Cleared "
     "each time the calculator is turned on."},
    {hp41, 24, 24, use::effect,
     "Range error ignore: while it is set, an overflow stores ±9.999999999×10⁹⁹ and execution "
     "continues instead of stopping with OUT OF RANGE. Cleared each time the calculator is turned "
     "on.",
     "Overflows will no longer stop programs: the largest number is stored instead.",
     "Overflows will stop programs with OUT OF RANGE again."},
    {hp41, 25, 25, use::effect,
     "Error ignore: while it is set, the next improper operation (such as dividing by zero) is "
     "skipped instead of stopping with an error, and the flag is cleared. Cleared each time the "
     "calculator is turned on.",
     "The next improper operation will be skipped instead of stopping with an error.",
     "Errors will stop programs again."},
    {hp41, 26, 26, use::effect,
     "Audio enable: while it is clear, BEEP, TONE and the calculator's other tones are silent. Set "
     "each time the calculator is turned on.",
     nullptr, "The calculator's tones (BEEP, TONE) will be silent."},
    {hp41, 27, 27, use::effect,
     "USER mode: while it is set, the calculator is in USER mode (the USER annunciator is lit and "
     "the keyboard runs the key assignments).",
     "The calculator will be in USER mode: the keyboard runs the key assignments.",
     "The calculator will leave USER mode."},
    {hp41, 28, 28, use::effect,
     "Decimal point: while it is set, the radix mark is the point and the separator the comma "
     "(1,234.5); while it is clear, the reverse (1.234,5).",
     "The display will use the point as the radix mark (1,234.5).",
     "The display will use the comma as the radix mark (1.234,5)."},
    {hp41, 29, 29, use::effect,
     "Digit grouping: while it is set, the display separates groups of three digits "
     "(1,234,567.01).",
     "The display will separate groups of three digits (1,234,567.01).",
     "The display will no longer separate groups of digits (1234567.01)."},
    {hp41, 30, 30, use::internal, "Catalog flag: used while a catalog is listed."},
    {hp41, 31, 35, use::internal, "Peripheral flag: used by peripheral extensions."},
    {hp41, 36, 39, use::internal,
     "Number of digits: flags 36-39 hold, in binary (36 highest), the number of decimal places "
     "shown in FIX, SCI and ENG."},
    {hp41, 40, 40, use::internal,
     "FIX display format (flag 41 is then clear; SCI when both are clear)."},
    {hp41, 41, 41, use::internal,
     "ENG display format (flag 40 is then clear; SCI when both are clear)."},
    {hp41, 42, 42, use::internal, "GRAD mode (flag 43 is then clear; DEG when both are clear)."},
    {hp41, 43, 43, use::internal, "RAD mode (flag 42 is then clear; DEG when both are clear)."},
    {hp41, 44, 44, use::internal,
     "Continuous on: while it is set, the calculator does not turn itself off after 10 minutes."},
    {hp41, 45, 45, use::internal, "System data entry: used during data entry."},
    {hp41, 46, 46, use::internal,
     "Partial key sequence: used while a function waits for more keys."},
    {hp41, 47, 47, use::internal, "Shift set: used for shifted keys."},
    {hp41, 48, 48, use::internal, "ALPHA mode: set while the calculator is in ALPHA mode."},
    {hp41, 49, 49, use::internal,
     "Low battery: set while battery power is low (the BAT annunciator)."},
    {hp41, 50, 50, use::internal,
     "Message: set while the display shows a message instead of X or ALPHA."},
    {hp41, 51, 51, use::internal, "SST: used for single-step execution."},
    {hp41, 52, 52, use::internal, "PRGM mode: set while the calculator is in program mode."},
    {hp41, 53, 53, use::internal, "I/O: set when a peripheral is ready for input or output."},
    {hp41, 54, 54, use::internal, "Pause: set while a PSE pause is in progress."},
    {hp41, 55, 55, use::internal, "Printer existence: set when the HP 82143A printer is attached."},
    {"15c", 0, 7, use::program, "User Flag"},
    {"15c", 8, 8, use::effect,
     "Complex mode: setting it activates Complex mode (the C annunciator) and creates the "
     "imaginary stack; clearing it is the only way to leave Complex mode.",
     "As g SF 8 does, the calculator enters Complex mode: it takes five registers for the "
     "imaginary stack (Error 10 if they are not free) and lights the C annunciator.",
     "As g CF 8 does, the calculator leaves Complex mode: the imaginary stack and its contents are "
     "discarded.",
     true},
    {"15c", 9, 9, use::effect,
     "Overflow: set by an overflow, or by SF 9; while it is set the display blinks. Cleared by g "
     "CF 9, ←, or turning the calculator off.",
     "As g SF 9 does, the display will blink.", "As g CF 9 does, the display stops blinking.",
     true},
    {"16c", 0, 2, use::program, "User Flag"},
    {"16c", 3, 3, use::effect,
     "Leading zeros: while it is set, the display shows the zeros to the left of the highest "
     "nonzero digit (not in Decimal or Floating Point mode).",
     "As g SF 3 does, the display will show leading zeros.",
     "As g CF 3 does, the display will hide leading zeros.", true},
    {"16c", 4, 4, use::effect,
     "Carry: set (the C annunciator) when a shift, rotate or arithmetic operation carries or "
     "borrows in Integer mode.",
     "As g SF 4 does, the C annunciator lights.", "As g CF 4 does, the C annunciator goes out.",
     true},
    {"16c", 5, 5, use::effect,
     "Out-of-range: set (the G annunciator) when a result does not fit the word size.",
     "As g SF 5 does, the G annunciator lights.", "As g CF 5 does, the G annunciator goes out.",
     true},
    {"11c", 0, 1, use::program, "User Flag"},
    {"34c", 0, 3, use::program, "User Flag"},
    {"65", 2, 2, use::program, "User Flag"},
    {"67 97", 0, 1, use::program, "User Flag"},
    {"67 97", 2, 2, use::program, "Test-cleared user flag: testing it with F? also clears it."},
    {"67 97", 3, 3, use::program,
     "Test-cleared user flag: testing it with F? also clears it. The calculator also sets it when "
     "a number is keyed in or data is loaded from a card."},
};

// The result points into the constant table, so it stays valid and nobody has to free it. Null
// stands for a flag of which nothing is known, and each caller has to test for it.
const flag_row* find(const qdq_app& app, std::string_view flag) {
    // A copy, because the name is shortened next: "15c-192" has its dash at 3 and becomes "15c".
    // Without a dash, find gives npos and min picks the full length, which leaves "41cx" as it is.
    std::string model = qd_active_model(app);
    // Newer makes of a Voyager have a longer name.
    model.resize(std::min(model.find('-'), model.size()));
    // Text that is not a number gives an empty optional. That compares as less than every int, so
    // number >= row.first fails for each row and the search ends with null.
    const auto number = parse_integer(flag, 10);
    for (const auto& row : flags)
        if (number >= row.first && number <= row.last && has_word(row.models, model)) return &row;
    return nullptr;
}

}  // namespace

// The text is the same whether the flag is set or clear, and all flags of a run share it: 12 and
// 20 on an HP-41 read alike.
std::string qd_flag_describe(const qdq_app& app, std::string_view flag) {
    const auto* row = find(app, flag);
    return row ? row->description : "";
}

// The caller shows the returned text and changes the flag only after a yes; this function itself
// changes nothing. An empty string means that there is nothing to confirm.
std::string qd_flag_question(const qdq_app& app, std::string_view flag, bool set) {
    const auto* row = find(app, flag);
    // Unknown flags are treated like program flags here: no question.
    if (!row || row->kind == use::program) return {};
    // Serves as the closing question of both kinds, "Set flag 28?" after an effect and "Set flag
    // 44 anyway?" after a warning.
    const std::string number(flag), act = (set ? "Set flag " : "Clear flag ") + number;
    // Internal flags get the same warning for both directions, and their rows therefore carry no
    // set or clear text.
    if (row->kind == use::internal)
        return "Flag " + number +
               " is for the calculator's internal use; SF and CF cannot change it.\n\n" +
               row->description +
               "\n\nChanging it directly may leave the calculator in an unexpected state. " + act +
               " anyway?";
    // Setting HP-41 flag 28 picks the sentence about the point as radix mark, and clearing it the
    // one about the comma.
    const char* effect = set ? row->set : row->clear;
    // The null test has to come before the std::string is made, which must not be built from a
    // null pointer.
    return effect ? std::string(effect) + "\n\n" + act + "?" : "";
}

// qd_register_set asks this for rows of kind flag to choose between press_flag and store.
bool qd_flag_needs_keys(const qdq_app& app, std::string_view flag) {
    const auto* row = find(app, flag);
    // An unknown flag gives false, so it is changed directly in memory.
    return row && row->by_keys;
}
