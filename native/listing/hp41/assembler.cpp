/*
 * Turns an HP-41 listing into program bytes and notes for each byte the line that it came from.
 * Lines are first sorted into headers and rows, read_listing_rows makes steps of these, and each
 * step is then encoded, or taken from the bytes listed beside it, and appended. What is refused is
 * gathered as messages, and any refusal means that there is no result. A program that does not
 * finish with an END gets one. The editor and the plain entry share one class, whose object serves
 * a single text because its flags are not reset.
 */
#include "listing/hp41/assembler.h"

#include <algorithm>

#include "base/text.h"
#include "base/unicode.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/hp41/encoder.h"
#include "listing/hp41/vocabulary.h"
#include "listing/limits.h"
#include "listing/rows/listing_rows.h"
#include "listing/rows/page_columns.h"
#include "listing/rows/row_text.h"
#include "listing/text.h"

namespace {
constexpr size_t shown_bytes_limit = 32;

// True for an empty list too, so take_instruction turns that away before it asks.
bool is_number_entry(const hp41_bytes& bytes) {
    return std::all_of(bytes.begin(), bytes.end(), is_hp41_digit);
}

std::string shown(const hp41_bytes& bytes) {
    return hexadecimal(hp41_code(bytes).first(std::min(bytes.size(), shown_bytes_limit)));
}

// "00 { 27-Byte Prgm }" before the first line
bool is_size(std::string_view line) {
    // A line of nothing but zeros finds no other character; the min then gives an empty rest in
    // place of a position out of range.
    const auto rest = trim(line.substr(std::min(line.find_first_not_of('0'), line.size())));
    return rest.starts_with('{') && rest.ends_with('}');
}

// Keeps a view of the text and a reference to the message, so both have to outlive it.
class Assembler {
public:
    Assembler(std::string_view text, std::string& message, bool editor)
        : text_(text),
          message_(message),
          editor_(editor),
          commented_(qd_listing_has_model_header(text)) {}

    bool assemble(std::vector<std::string>* errors) {
        message_.clear();
        // The line number doubles as the answer: 0 lets the text through, another is what fail
        // then names.
        line_ = qd_hp41_line_of_other_model(text_);
        if (line_) return fail();
        std::vector<listing_row> rows;
        bool begun = false;
        for (ListingLines lines(text_); lines.next();) {
            line_ = lines.number();
            // The row without its comment serves to sort the line; what is passed on is the line
            // itself.
            const auto row = trim(lines.line().substr(0, inline_comment(lines.line())));
            if (lines.line().size() > hp41_row_limit) return fail();
            const std::string line =
                commented_ ? without_own_comment(lines.line()) : std::string(lines.line());
            if (lines.line().starts_with('#')) {
                if (!take_header(lines.line(), !begun)) return fail();
                rows.push_back({line_, 0, "", line});
            } else if (!stands_between_rows(row) && (begun || !is_size(row))) {
                begun |= !row.empty();
                // A text with a model header must have had it accepted before its first step.
                if (begun && commented_ && !headed_) return fail();
                rows.push_back({line_, 0, (lines.indented() ? "\t" : "") + line});
                auto& text = rows.back().text;
                // Narrows the gap before BYTES to one blank, a blank at a time: "SIN   BYTES 59"
                // becomes "SIN BYTES 59".
                for (size_t at; (at = text.find("  BYTES ")) != text.npos;) text.erase(at, 1);
            }
        }
        const auto read = read_listing_rows(vocabulary_, rows, !editor_);
        std::vector<std::string> refused;
        for (const auto& [line, why] : read.errors) refused.push_back(why);
        // A warning stays as the message of a good result, unless a later step writes a note over
        // it. A refusal replaces both below.
        message_ = read.warning;
        result.uncounted_line = read.uncounted_line;
        for (const auto& step : read.steps) {
            // Must be set before the step is taken, since append and the messages read it.
            line_ = step.line;
            if (!take_instruction(step.text)) refused.push_back(message_);
        }
        // Without a list for the errors, the first refusal is enough, and it becomes the message.
        for (auto& why : refused)
            if (!errors || !add_error(*errors, why)) break;
        if (!refused.empty()) {
            message_ = refused.front();
            return false;
        }
        if (read.steps.empty()) return fail();
        const auto& bytes = result.bytes;
        // The bytes are compared as well, because ends_ knows just an END that is a step by
        // itself, not one at the end of a longer row of bytes.
        const bool ended =
            ends_ ||
            (bytes.size() >= 3 && std::equal(plain_end.begin(), plain_end.end(), bytes.end() - 3));
        // append marks bytes with the current line, so it is cleared before the END that no line
        // holds goes in.
        line_ = ended ? line_ : 0;
        return ended || append(plain_end) || fail();
    }
    hp41_assembled result;

private:
    // Builds the message from line_, which has to be right by then.
    bool fail() {
        message_ = vocabulary_.unread(line_);
        return false;
    }

    // Other fields pass unread. The model may be named once, before the first step, and must be
    // one of the 41s.
    bool take_header(std::string_view line, bool first) {
        const auto model = qd_listing_field_value(line, "model");
        if (!model) return true;
        const auto name = trim(*model);
        if (headed_ || !first || !has_word("41c 41cv 41cx", name)) return false;
        return headed_ = true;
    }

    // Bytes listed beside a mnemonic win over its encoding. If the mnemonic is unknown they are
    // used with a note; if it encodes something else, the step is refused.
    bool take_instruction(std::string_view text) {
        std::optional<hp41_bytes> bytes;
        if (const auto parts = bytes_beside(text)) {
            const auto& [listed, mnemonic] = *parts;
            bytes = listed;
            if (!agree(listed, mnemonic)) return false;
        }
        if (!bytes) bytes = encode_instruction(text);
        if (!bytes || bytes->empty()) return fail();
        // 0x2D has the bit 0x20, by which the disassembler tells .END. from END.
        if ((editor_ || commented_) && equal_ignoring_case(text, ".END.")) (*bytes)[2] = 0x2D;
        const bool number = is_number_entry(*bytes);
        // Two numbers in a row would run together as one, so a null parts them: 1 and then 2 give
        // 11 00 12.
        if (number && number_before_ && !append({0x00})) return fail();
        number_before_ = number;
        // Set anew by each step, so after the last one it tells whether that was an END. A third
        // byte from 0xF0 on makes it a label.
        ends_ = bytes->size() == 3 && is_hp41_global(bytes->front()) && (*bytes)[2] < 0xF0;
        return append(*bytes) || fail();
    }

    bool agree(const hp41_bytes& listed, std::string_view mnemonic) {
        const auto encoded = encode_instruction(mnemonic);
        constexpr size_t longest_shown = 40;
        const std::string written = printable(cut_at_character(mnemonic, longest_shown));
        if (!encoded)
            message_ = format_text("Line %d: unrecognized HP-41 mnemonic %s. Used bytes %s.", line_,
                                   written.c_str(), shown(listed).c_str());
        else if (*encoded != listed)
            message_ =
                format_text("Line %d: listing has HP-41 bytes %s, but the mnemonic %s encodes %s.",
                            line_, shown(listed).c_str(), written.c_str(), shown(*encoded).c_str());
        return !encoded || *encoded == listed;
    }

    // The limit is tested first, so a failure changes nothing. The resize gives the current line
    // to the new bytes alone and keeps both lists equally long.
    bool append(const hp41_bytes& bytes) {
        if (result.bytes.size() + bytes.size() > hp41_code_limit) return false;
        result.bytes.insert(result.bytes.end(), bytes.begin(), bytes.end());
        result.lines.resize(result.bytes.size(), line_);
        return true;
    }

    Hp41Vocabulary vocabulary_;
    std::string_view text_;
    std::string& message_;
    bool editor_, commented_;
    bool headed_ = false, number_before_ = false, ends_ = false;
    int line_ = 0;
};

std::optional<hp41_assembled> assemble(std::string_view text, std::string& message, bool editor,
                                       std::vector<std::string>* errors = nullptr) {
    // The byte order mark would hide a "#" at the start of the first line.
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    Assembler assembler(text, message, editor);
    if (!assembler.assemble(errors)) return std::nullopt;
    return std::move(assembler.result);
}
}  // namespace

int qd_hp41_line_of_other_model(std::string_view text) {
    for (ListingLines lines(text); lines.next();) {
        const bool comment = lines.line().starts_with('#');
        const auto line = comment ? comment_text(lines.line()) : lines.line();
        if (begins(line, "model:")) {
            std::string first;
            for (const auto one : words(line.substr(6), "/")) {  // "HP-67/97"
                qd_program named;
                set_model(named, trim(one));
                if (named.model.starts_with("41")) return 0;  // "HP-67/97/41C"
                if (first.empty()) first = named.model;
            }
            // The first name decides when none is a 41. It counts as another calculator only if
            // there is a catalog of mnemonics for it.
            return qd_progmem_mnemonic_catalog(first).empty() ? 0 : lines.number();
        }
        // The search ends at the first line that is neither a comment nor one of these fields.
        if (!comment && !begins(line, "title:") && !begins(line, "source:")) return 0;
    }
    return 0;
}

std::optional<hp41_assembled> qd_hp41_assemble(std::string_view text, std::string& message) {
    return assemble(text, message, false);
}
std::optional<hp41_assembled> qd_hp41_assemble_editor(std::string_view text, std::string& message,
                                                      std::vector<std::string>* errors) {
    return assemble(text, message, true, errors);
}
