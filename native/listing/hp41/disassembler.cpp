/*
 * Writes HP-41 bytes as a numbered listing and proves each line by assembling it again.
 * render_step cuts off one step and render words it by its first byte; if the text does not give
 * the same bytes, the line becomes BYTES with their hexadecimal form. For the editor, nulls
 * between steps are passed over, and globals are checked by the distance to the one before.
 * Compiling for the editor runs the assembler first and then this, so the text comes back in its
 * regular form, with the source line of each step.
 */
#include "listing/hp41/disassembler.h"

#include <algorithm>

#include "base/hp41_characters.h"
#include "base/text.h"
#include "listing/hp41/assembler.h"
#include "listing/hp41/encoder.h"

namespace {
// Indexed by the byte less 0x10, so 0x1A is the point, 0x1B the E and 0x1C the minus sign.
constexpr std::string_view digits = "0123456789.E-";
constexpr int last_key = 80;  // that a label can be assigned to

// A text's characters; the calculator has some that ASCII lacks.
std::string ascii_text(hp41_code characters) {
    std::string text;
    // The "?" loses which character it was; reads_back is there to notice that.
    for (const uint8_t c : characters) text += c >= 0x20 && c <= 0x7E ? static_cast<char>(c) : '?';
    return text;
}

std::string render_number(hp41_code code) {
    std::string text;
    for (const uint8_t byte : code) {
        // The exponent is set off by a blank: 11 1A 15 1B 13 gives "1.5 E3".
        if (byte == 0x1B) text += ' ';
        text += digits[static_cast<size_t>(byte - 0x10)];
    }
    return text;
}

std::string render_global(hp41_code code) {
    const int third = code[2];
    if (third < 0xF0) return third & 0x20 ? ".END." : "END";
    // The low digit counts the key byte and the name, so below two there is no name to show.
    if (third < 0xF2) return hexadecimal(code);
    const auto name = label_text(code.subspan(4));
    if (code[3] <= last_key) return "LBL \"" + name + "\"";
    if (code[3] == 0x7F && code[1] == 0) return "|-\"" + name + "\"";
    return hexadecimal(code);
}

// Labels beyond 101 are letters: A to J, then the stack's names and a to e.
std::string label_operand(int value) { return operand_text(value & 0x7F); }

// The code must not be empty. The tests run from special to general, and what has no name ends as
// hexadecimal.
std::string render(hp41_code code) {
    const int first = code[0], second = code.size() > 1 ? code[1] : 0;
    if (is_hp41_digit(first)) return render_number(code);
    if (first >= 0xF0) {
        // A leading 0x7F means that the text is appended. It is shown by the sign and left out of
        // the characters.
        const bool append = code.size() > 1 && second == 0x7F;
        return (append ? "|-\"" : "\"") + ascii_text(code.subspan(append ? 2 : 1)) + "\"";
    }
    if (is_hp41_global(first)) return render_global(code);
    if ((first == 0x1D || first == 0x1E) && code.size() > 1)
        return (first == 0x1D ? "GTO \"" : "XEQ \"") + ascii_text(code.subspan(2)) + "\"";
    if (first >= 0xA0 && first <= 0xA7) {
        // The module is split over two bytes: for A6 81, the low bits of A6 give 24 and the top
        // two of 81 give 2, so module 26, function 1, which is ADATE.
        const int module = (first * 4 & 0x1C) + (second >> 6), function = second & 0x3F;
        const auto name = hp41_xrom_fn(module, function);
        return name.empty() ? format_text("XROM %02d,%02d", module, function) : std::string(name);
    }
    // Both indirect jumps share this byte, and the top bit of the second one tells them apart.
    if (first == 0xAE)
        return (second & 0x80 ? "XEQ IND " : "GTO IND ") + operand_text(second & 0x7F);
    // FIX, SCI, ENG and TONE take one digit, so "FIX 4" and not "FIX 04".
    if (first >= 0x9C && first <= 0x9F && second < 10)
        return std::string(operand_fn(first)) + " " + std::to_string(second);
    if (const auto name = operand_fn(first); !name.empty() && first != 0xAF)
        return std::string(name) + " " + operand_text(second);
    if (first >= 0xB1 && first <= 0xBF) return format_text("GTO %02d", first - 0xB1);
    if (first == 0xCE) return "X<> " + operand_text(second);
    if (first == 0xCF) return "LBL " + label_operand(second);
    // Just the label in the third byte is shown. Whether the other bits can be left out is for
    // reads_back to find.
    if (first >= 0xD0 && first <= 0xEF)
        return (first < 0xE0 ? "GTO " : "XEQ ") + label_operand(code[2]);
    const std::string name = hp41_canonical(first);
    return name.empty() ? hexadecimal(code) : name;
}

std::string raw_line(hp41_code code, bool null_before) {
    std::string text = (null_before ? "BYTES 00 " : "BYTES ") + hexadecimal(code);
    if (code.size() >= 3 && is_hp41_global(code[0]))
        text += code[2] < 0xF0 ? " ; END" : " ; global label";
    return text;
}

// Whether the text, as a line of a listing, gives the same bytes again.
bool reads_back(hp41_code code, const std::string& text, bool editor) {
    if (text.find(';') != text.npos) return false;
    std::string message;
    // The step number is put in front so that the text is read as a line of a listing.
    const auto again = editor ? qd_hp41_assemble_editor("01 " + text, message)
                              : qd_hp41_assemble("01 " + text, message);
    // The assembler closes a program that has no END.
    return again &&
           (again->bytes.size() == code.size() || again->bytes.size() == code.size() + 3) &&
           std::equal(code.begin(), code.end(), again->bytes.begin());
}

// Globals name the distance to the one before, which the calculator sets by itself. In its memory
// it also keeps the keys that labels are assigned to.
bool global_reads_back(hp41_code code, const std::string& text, size_t distance,
                       bool accept_zero_links) {
    // The link counts in sevens plus a remainder: C2 03 has 3 in its nine upper bits and 1 in the
    // other three, so 3 * 7 + 1 = 22 bytes.
    const size_t link = static_cast<size_t>((code[0] & 1) << 8 | code[1]) * 7 + (code[0] >> 1 & 7);
    if (link != distance && !(link == 0 && accept_zero_links)) return false;
    // For an END, 0x20 and the low four bits may be set, since the text can do without them; one
    // of the others forces BYTES.
    if (code[2] < 0xF0) return (code[2] & 0xD0) == 0;
    if (code[2] < 0xF2 || code[3] > last_key) return false;
    // The text says nothing of the distance, so the link is cleared in a copy before the
    // comparison. The key is cleared too, except where zero links are accepted; there it stays in
    // the comparison.
    hp41_bytes unlinked(code.begin(), code.end());
    unlinked[0] = 0xC0;
    unlinked[1] = 0;
    if (!accept_zero_links) unlinked[3] = 0;
    return reads_back(unlinked, text, true);
}

struct Disassembler {
    hp41_code code;
    bool editor;
    hp41_editor_view view;
    std::vector<size_t>* starts;

    std::optional<std::string> text() {
        if (code.empty() || code.size() > hp41_code_limit) return std::nullopt;
        std::string listing;
        bool number_before = false, raw_before = false;
        int line = 0;
        // Where the last global begins, in positions that may lie before the code.
        std::optional<long> global;
        // Turns a distance back from the start into a position: 10 becomes -10, and a global at 4
        // is then 14 bytes away.
        if (view.previous_global) global = -static_cast<long>(*view.previous_global);
        for (size_t at = 0; at < code.size();) {
            const size_t nulls = editor ? skip_nulls(at) : 0;
            // Nulls at the very end get no line.
            if (at == code.size()) break;
            const auto step = render_step(code, at);
            // render_step shows a cut-off instruction as hexadecimal, so its size alone does not
            // reveal it; the second test refuses such code.
            if (step.size == 0 || instruction_bytes(code, at) == 0) return std::nullopt;
            const auto bytes = code.subspan(at, step.size);
            const bool number = is_hp41_digit(bytes[0]);
            bool good;
            if (editor && is_hp41_global(bytes[0])) {
                // The first global has none before it, so its distance counts as 0.
                const long distance = global ? static_cast<long>(at) - *global : 0;
                good = global_reads_back(bytes, step.text, static_cast<size_t>(distance),
                                         view.accept_zero_links);
                global = static_cast<long>(at);
            } else {
                good = reads_back(bytes, step.text, editor);
            }
            // Two numbers are parted by a null, which the assembler puts between lines by itself.
            const bool parted = nulls > 0 && number && number_before;
            // A raw line that begins with 00 is no number entry to the assembler, which would then
            // put no null before the next number. That number is therefore written raw too, with
            // its own 00.
            const bool raw = !good || (parted && raw_before);
            listing +=
                format_text("%02d ", ++line) + (raw ? raw_line(bytes, parted) : step.text) + "\n";
            // Taken after the nulls were skipped, so it points at the step itself, one for each
            // line.
            if (starts) starts->push_back(at);
            number_before = number;
            raw_before = raw;
            at += step.size;
        }
        return listing;
    }

    // Moves the caller's position to the next byte that is not null and returns how many were
    // passed.
    size_t skip_nulls(size_t& at) const {
        const size_t start = at;
        while (at < code.size() && code[at] == 0) ++at;
        return at - start;
    }
};
}  // namespace

std::string label_text(hp41_code characters) {
    std::string text;
    for (const uint8_t c : characters) {
        const bool glyph = c == 0x0D || c == 0x1D || c == 0x5E || c == 0x7E;
        text += glyph ? qd_hp41_alpha_glyph(c) : ascii_text({&c, 1});
    }
    return text;
}

hp41_rendered render_step(hp41_code code, size_t position) {
    if (position >= code.size()) return {};
    size_t size = instruction_bytes(code, position);
    // The rest is taken as one piece, so a caller that steps by the size still gets to the end.
    if (size == 0) {
        const auto rest = code.subspan(position);
        return {hexadecimal(rest), rest.size()};
    }
    // Digits next to each other are one number: 11 12 1A 15 is the single step "12.5".
    if (is_hp41_digit(code[position]))
        while (position + size < code.size() && is_hp41_digit(code[position + size])) ++size;
    return {render(code.subspan(position, size)), size};
}

std::optional<std::string> qd_hp41_disassemble(hp41_code code) {
    return Disassembler{code, false, {}, nullptr}.text();
}

std::optional<std::string> qd_hp41_disassemble_editor(hp41_code code, const hp41_editor_view& view,
                                                      std::vector<size_t>* starts) {
    return Disassembler{code, true, view, starts}.text();
}

std::optional<hp41_editor_listing> qd_hp41_compile_editor_listing(
    std::string_view text, std::string& message, std::vector<std::string>* errors) {
    const auto assembled = qd_hp41_assemble_editor(text, message, errors);
    if (!assembled) return std::nullopt;
    std::vector<size_t> starts;
    // Links that are zero are accepted here, because fresh code has not had its distances filled
    // in.
    auto listing = qd_hp41_disassemble_editor(assembled->bytes, {std::nullopt, true}, &starts);
    if (!listing) return std::nullopt;
    hp41_editor_listing result{std::move(*listing), {}, assembled->uncounted_line};
    // A start is a position in the bytes, and the assembler keeps one line for each byte, so it
    // serves as the index.
    for (const size_t start : starts) result.lines.push_back(assembled->lines[start]);
    return result;
}

bool qd_hp41_single_instruction(hp41_code code) {
    // Needed first, as the test for digits is true of an empty code. A whole run of digits counts
    // as one instruction.
    if (code.empty()) return false;
    return std::all_of(code.begin(), code.end(), is_hp41_digit) ||
           instruction_bytes(code, 0) == code.size();
}
