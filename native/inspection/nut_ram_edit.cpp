// Changing that memory from text.
#include "base/text.h"
#include "core/app.h"
#include "engine/memory.h"
#include "engine/nut/module_pages.h"
#include "engine/tables.h"
#include "inspection/module_ram.h"
#include "inspection/nut_ram.h"
#include "programs/redisplay.h"

namespace {

constexpr char only_digits[] = "Use hexadecimal digits 0-9 and A-F only.";
constexpr char row_form[] =
    "A row holds exactly 8 words of 3 hexadecimal digits each, such as 000 3FF 1A2 0C4 000 000 000 "
    "000.";
constexpr int row_words = 8, page_words = 4096;

// Returns nullopt so that a parser can set the error and leave in one statement, whatever its
// optional holds.
std::nullopt_t refuse(std::string& error, const char* reason) {
    error = reason;
    return std::nullopt;
}

// Also true for an empty text. The parsers find that out by counting.
bool only_digits_and_blanks(std::string_view text) {
    return text.find_first_not_of("0123456789abcdefABCDEF \t") == std::string_view::npos;
}

// X, ALPHA and the flags, which an HP-41 shows unless it is in program mode.
bool is_shown(sim_handle& sim, int address) {
    constexpr int x = 3, alpha = 5, alpha_end = 9, flags = 14;
    constexpr uint64_t program_mode = 1 << 3;
    const bool seen = address == x || (address >= alpha && address < alpha_end) || address == flags;
    // If the flags can't be read, the fallback has the program mode bit set, so the register
    // counts as not shown.
    return sim.platform == platform_coconut && seen &&
           !(sim_read_ram(sim, flags).value_or(program_mode) & program_mode);
}

// Eight words from an address on lie in the page.
const module_ram_page* find_row(const std::vector<module_ram_page>& pages, int page, int address) {
    if (page < 0 || static_cast<size_t>(page) >= pages.size()) return nullptr;
    const module_ram_page& found = pages[static_cast<size_t>(page)];
    const int offset = address - found.page * page_words;
    // The last start that fits is offset 4088, for page A the address AFF8. From AFF9 on, eight
    // words would run past the end. An address in another page gives an offset outside the range
    // too, so a number that has come to stand for a page elsewhere is refused.
    return offset >= 0 && offset <= page_words - row_words ? &found : nullptr;
}

}  // namespace

std::optional<uint64_t> qd_nut_ram_parse(std::string_view text, std::string& error) {
    constexpr int digits_of_register = 14;
    constexpr char form[] =
        "A register holds exactly 14 hexadecimal digits (7 bytes), such as 01 23 45 67 89 AB CD.";
    uint64_t value = 0;
    int digits = 0;
    for (const char c : text) {
        // This check comes first because the result of parse_integer below is used without a test.
        if (!only_digits_and_blanks({&c, 1})) return refuse(error, only_digits);
        if (c == ' ' || c == '\t') continue;
        // The 15th digit is refused before it is shifted in, so the value never exceeds 56 bits.
        // Blanks don't count and may stand anywhere, even within a byte.
        if (++digits > digits_of_register) return refuse(error, form);
        value = value << 4 | static_cast<uint64_t>(*parse_integer({&c, 1}, 16));
    }
    if (digits != digits_of_register) return refuse(error, form);
    return value;
}

std::optional<std::array<uint16_t, 8>> qd_nut_ram_parse_words(std::string_view text,
                                                              std::string& error) {
    if (!only_digits_and_blanks(text)) return refuse(error, only_digits);
    // Decided once for the whole text: with a blank in it, words end at blanks; without one, it is
    // cut after every three digits, so 0003FF starts with the words 000 and 3FF.
    const bool separated = text.find_first_of(" \t") != std::string_view::npos;
    std::array<uint16_t, 8> words;
    size_t count = 0;
    while (!(text = trim(text)).empty()) {
        const size_t end = separated ? std::min(text.find_first_of(" \t"), text.size())
                                     : std::min<size_t>(3, text.size());
        // Catches a word longer than three digits, and a ninth word before it is stored past the
        // end of the array.
        if (end > 3 || count == words.size()) return refuse(error, row_form);
        const auto word = parse_integer(text.substr(0, end), 16);
        // Three hexadecimal digits reach FFF, but a word has 10 bits: 3FF passes and 400 is
        // refused.
        if (*word > 0x3FF) return refuse(error, "A word is 10 bits: 000 to 3FF.");
        words[count++] = static_cast<uint16_t>(*word);
        text.remove_prefix(end);
    }
    // The array starts uninitialized. It is returned only when all eight words were set.
    if (count != words.size()) return refuse(error, row_form);
    return words;
}

bool qd_nut_ram_set(qdq_app& app, int address, std::string_view text, std::string& error) {
    sim_handle& sim = *app.machine.sim;
    const auto fail = [&](const char* reason) {
        error = reason;
        return false;
    };
    if (!qd_nut_ram_supported(app)) return fail("This calculator has no Nut RAM.");
    // The old value shows whether the register is installed, and later whether the write changed
    // anything.
    const auto before = sim_read_ram(sim, address);
    if (!before) return fail("That register is not installed.");
    const auto value = qd_nut_ram_parse(text, error);
    if (!value) return false;
    if (!sim_write_ram(sim, address, *value))
        return fail("The calculator's memory could not be written.");
    // Counted after a successful write only. A refused text leaves both the memory and this
    // counter as they were.
    ++app.input.touched;
    // Writing the same value again, or a register that isn't on show, leaves the display alone.
    if (*before != *value && is_shown(sim, address)) qd_register_redisplay(app);
    return true;
}

std::optional<std::array<uint16_t, 8>> qd_nut_ram_row(qdq_app& app, int page, int address) {
    sim_handle& sim = *app.machine.sim;
    // The list is built anew for each call, and it must stay alive as long as found is used, since
    // found points into it.
    const auto pages = module_ram_pages(sim);
    const module_ram_page* found = find_row(pages, page, address);
    if (!found) return std::nullopt;
    std::array<uint16_t, 8> words;
    // The address is one of the whole address space, while the module is read by the offset in its
    // page: AFF8 becomes FF8. A word that can't be read is given as 0.
    for (size_t n = 0; n < words.size(); ++n)
        words[n] =
            static_cast<uint16_t>(sim_module_page_read(sim, *found->module, found->slot,
                                                       address % page_words + static_cast<int>(n))
                                      .value_or(0));
    return words;
}

bool qd_nut_ram_set_words(qdq_app& app, int page, int address, std::string_view text,
                          std::string& error) {
    sim_handle& sim = *app.machine.sim;
    const auto pages = module_ram_pages(sim);
    const module_ram_page* found = find_row(pages, page, address);
    if (!found) {
        error = "That module RAM is no longer plugged in.";
        return false;
    }
    // The whole text is parsed before the first word is written, so a mistake in the last word
    // doesn't leave half a row changed.
    const auto words = qd_nut_ram_parse_words(text, error);
    if (!words) return false;
    for (size_t n = 0; n < words->size(); ++n)
        if (!sim_module_page_write(sim, *found->module, found->slot,
                                   address % page_words + static_cast<int>(n), (*words)[n])) {
            error = "The module's memory could not be written.";
            return false;
        }
    ++app.input.touched;
    return true;
}
