// The HP-41's programs in the editor.
#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/calculator.h"
#include "listing/hp41/assembler.h"
#include "listing/hp41/disassembler.h"
#include "listing/hp41/encoder.h"
#include "listing/reader.h"
#include "listing/text.h"
#include "programs/hp41/memory.h"
#include "programs/hp41/translation.h"
#include "programs/program_store.h"

namespace {

constexpr int most_rows = 2304;

qd_program_step row_of(const hp41_bytes& bytes, std::string_view text) {
    qd_program_step row;
    for (const uint8_t byte : bytes) row.codes.push_back(hexadecimal({&byte, 1}));
    row.text = text;
    return row;
}
std::optional<qd_program_step> row_of(std::string_view text) {
    const auto bytes = qd_hp41_encode_row(text);
    return bytes ? std::optional(row_of(*bytes, text)) : std::nullopt;
}

// Lines such as "01 LBL \"AREA\"".
std::optional<std::vector<qd_program_step>> rows_of(std::string_view listing) {
    std::vector<qd_program_step> rows;
    for (ListingLines lines(listing); lines.next();) {
        const std::string_view line = lines.line();
        if (line.empty()) continue;
        // What stands before the first blank is taken as the line number and dropped. A line with
        // no blank, or one that does not encode, fails the whole listing, so that no step is lost
        // unnoticed.
        const size_t blank = line.find(' ');
        auto row = blank == line.npos ? std::nullopt : row_of(line.substr(blank + 1));
        if (!row) return std::nullopt;
        rows.push_back(std::move(*row));
    }
    return rows;
}

// A null parts two numbers that follow each other.
std::optional<hp41_bytes> code_of(const std::vector<qd_program_step>& rows) {
    // No rows give empty code rather than nothing, and put uses that to remove a program.
    hp41_bytes code;
    bool number_before = false;
    for (const auto& row : rows) {
        const auto bytes = bytes_of_hexadecimal(join(row.codes));
        if (!bytes || bytes->empty()) return std::nullopt;
        // Rows 12 and 5 would run together as 125 without the null. A row that brings its own
        // leading null needs no second one, as its first byte is no digit.
        if (number_before && is_hp41_digit(bytes->front())) code.push_back(0);
        // Looks past leading nulls for the byte that tells whether the row is a number; the last
        // byte is taken even if it is null.
        size_t first = 0;
        while (first + 1 < bytes->size() && (*bytes)[first] == 0) ++first;
        number_before = is_hp41_digit((*bytes)[first]);
        code.insert(code.end(), bytes->begin(), bytes->end());
    }
    return code;
}

std::vector<qd_program_step> choices(const qdq_app&) {
    std::vector<qd_program_step> rows;
    const auto add = [&](const std::string& text) {
        // A text that does not encode is left out silently.
        if (auto row = row_of(text)) rows.push_back(std::move(*row));
    };
    for (const auto& command : hp41_commands()) add(command.name);
    for (int number = 0; number < 100; ++number)
        for (const char* name : {"RCL", "STO", "LBL", "GTO", "XEQ"})
            add(format_text("%s %02d", name, number));
    for (char digit = '0'; digit <= '9'; ++digit) add(std::string(1, digit));
    add("END");
    add(".END.");
    return rows;
}

bool read(const qdq_app& app, int index, qd_editor_draft& draft, std::string& message) {
    const auto ram = hp41_memory(app);
    if (!ram) {
        message = "Cannot read the HP-41 program memory.";
        return false;
    }
    const auto program = static_cast<size_t>(index);
    const auto text = hp41_resident_text(*ram, program);
    auto rows = text ? rows_of(*text) : std::nullopt;
    if (!rows || rows->size() > most_rows) {
        message = "Could not read any program.";
        return false;
    }
    // The draft changes only once everything has been read. Its origin keeps the program's bytes,
    // by which place_of finds it again after others have moved.
    draft.rows = std::move(*rows);
    draft.index = index;
    draft.origin = hp41_chain(*ram).program(program);
    return true;
}

// A listing for another model becomes a program of its own.
std::optional<hp41_editor_listing> translated(const qdq_app& app, std::string_view text,
                                              std::string& notice, std::string& message) {
    std::string ignored;
    const auto program = qd_hp41_line_of_other_model(text)
                             ? qd_program_read_listing(text, "", false, ignored)
                             : qd_program_parse(text, ignored);
    if (!program || program->model.starts_with("41")) return std::nullopt;
    translation_report report;
    const auto plan = plan_hp41(app, *program, 0, report);
    if (!plan) {
        message = report.message;
        return std::nullopt;
    }
    notice = format_text("Translated HP-%s to HP-41. Run with XEQ \"%s\". Minimum SIZE %03d.",
                         upper_case(program->model).c_str(), plan->label.c_str(), plan->size);
    if (!plan->notes.empty()) notice += "\n" + plan->notes;
    // starts gives the byte at which an editor line begins, and the plan has a source line for
    // each byte, so the two together lead from the editor line to the source. A line of 0 stands
    // for none.
    std::vector<size_t> starts;
    auto listing = qd_hp41_disassemble_editor(plan->code, {std::nullopt, true}, &starts);
    if (!listing) return std::nullopt;
    std::vector<int> lines;
    for (const size_t start : starts)
        lines.push_back(start < plan->lines.size() ? plan->lines[start] : 0);
    return hp41_editor_listing{std::move(*listing), std::move(lines)};
}

bool take(const qdq_app& app, std::string_view text, qd_editor_draft& draft, std::string& message,
          std::vector<std::string>* errors) {
    auto listing = qd_hp41_compile_editor_listing(text, message, errors);
    if (!listing) {
        std::string reason;
        // The text was read as HP-41 first. If the translation gives a listing or a reason, its
        // message takes the place of the HP-41 errors; otherwise those stay.
        listing = translated(app, text, draft.notice, reason);
        if (!reason.empty() || listing) {
            message = reason;
            if (errors) errors->clear();
        }
    }
    if (!listing) return false;
    // Into the editor's own text people insert lines without numbers. Elsewhere these are often no
    // steps, such as XEQ "AREA" below a listing.
    if (listing->uncounted_line && !qd_listing_has_model_header(text))
        draft.notice =
            format_text("Line %d became a step, though it has no number.", listing->uncounted_line);
    auto rows = rows_of(listing->text);
    if (!rows || rows->size() > most_rows) {
        message = "The listing does not fit the current calculator.";
        return false;
    }
    for (size_t i = 0; i < rows->size() && i < listing->lines.size(); ++i)
        (*rows)[i].line = listing->lines[i];
    draft.rows = std::move(*rows);
    return true;
}

// Of the program that the draft was made of, as far as it is there unchanged.
std::optional<size_t> place_of(const hp41_chain& chain, const qd_editor_draft& draft) {
    // A draft made while the calculator had no programs has an empty origin and belongs at 0.
    // Otherwise the search begins at the draft's old index and leaves key assignments out of the
    // comparison.
    if (draft.origin.empty() && chain.programs.empty()) return 0;
    return chain.find(draft.origin, static_cast<size_t>(draft.index));
}

// Writes the draft into a copy of the memory, and gives the number that the program has then.
std::optional<int> put(hp41_ram_image& ram, const qd_editor_draft& draft, std::string& message) {
    const auto refuse = [&](const char* reason) {
        message = reason;
        return std::nullopt;
    };
    const auto code = code_of(draft.rows);
    if (!code) return refuse("Missing HP-41 program.");
    // The newest change is taken back first, because an older one describes the memory as it was
    // before the newer.
    for (auto apply = draft.applied_since.rbegin(); apply != draft.applied_since.rend(); ++apply)
        if (!take_back(ram, **apply, message)) return std::nullopt;
    if (draft.imported) {
        const auto stored = import_programs(ram, *code, message);
        return stored ? std::optional(static_cast<int>(stored->front())) : std::nullopt;
    }
    const hp41_chain chain(ram);
    // A new program goes behind the others, so the count from before is its index: with 4 programs
    // it becomes number 4, counted from 0.
    const auto count = static_cast<int>(chain.programs.size());
    if (draft.new_program) {
        const bool done =
            check_new_program(ram, *code, message) && append_programs(ram, *code, message);
        return done ? std::optional(count) : std::nullopt;
    }
    if (code->empty() && draft.origin.empty()) return 0;  // there was none before the first one
    const auto index = place_of(chain, draft);
    if (!index) return refuse("Program changed on the calculator. Reload before applying.");
    if (!edit_program(ram, *index, *code, message)) return std::nullopt;
    // One that was left empty is gone.
    const auto left = static_cast<int>(hp41_chain(ram).programs.size());
    // Removing index 3 of 4 programs leaves three, and the clamp gives 2; with none left it gives
    // 0.
    return std::clamp(static_cast<int>(*index), 0, std::max(left - 1, 0));
}

int place(const qdq_app& app, const qd_editor_draft& draft) {
    const auto ram = hp41_memory(app);
    if (!ram || draft.new_program) return -1;
    const hp41_chain chain(*ram);
    if (!draft.imported)
        if (const auto index = place_of(chain, draft)) return static_cast<int>(*index);
    // Once a draft has been imported or applied, the calculator may hold its new code instead of
    // the origin, so the name is the next clue. A draft that was never applied gets no such guess,
    // since the name could belong to another program.
    if (!draft.imported && draft.applied_since.empty()) return -1;
    const std::string name = hp41_program_name(code_of(draft.rows).value_or(hp41_bytes{}));
    for (size_t index = 0; !name.empty() && index < chain.programs.size(); ++index)
        if (hp41_program_name(chain.program(index)) == name) return static_cast<int>(index);
    return -1;
}

std::optional<std::string> costs(const qdq_app& app, const qd_editor_draft& draft,
                                 std::string& message) {
    const auto before = hp41_memory(app);
    if (!before) {
        message = "Cannot read the HP-41 program memory.";
        return std::nullopt;
    }
    // put works on a second image, so this preview leaves the calculator alone and can compare
    // both states.
    auto after = std::make_unique<hp41_ram_image>(*before);
    if (!put(*after, draft, message)) return std::nullopt;
    const hp41_chain old(*before), now(*after);
    const auto programs = qd_hp41_programs(*before), left = qd_hp41_programs(*after);
    const int own = place(app, draft);
    std::vector<std::string> replaced, deleted;
    for (size_t index = 0; index < programs.size(); ++index) {
        if (now.find(old.program(index), index)) continue;
        const std::string& name = programs[index].name;
        const bool there = std::ranges::find(left, name, &program_entry::name) != left.end();
        // That this one changes is what it was edited for.
        if (there && !draft.imported && static_cast<int>(index) == own) continue;
        (there || left.size() >= programs.size() ? replaced : deleted).push_back(name);
    }
    // Both sentences start with a blank, ready to follow other text. Empty text means that there
    // is nothing to warn of, and is not a failure.
    std::string text;
    if (!replaced.empty()) text += " Replaces " + join(replaced, ", ") + ".";
    if (!deleted.empty()) text += " Deletes " + join(deleted, ", ") + ".";
    return text;
}

std::vector<hp41_bytes> codes(const qdq_app& app) {
    const auto ram = hp41_memory(app);
    return ram ? hp41_chain(*ram).all() : std::vector<hp41_bytes>{};
}

bool write(qdq_app& app, int& index, const qd_editor_draft& draft, std::string& message) {
    return change_hp41_memory(
        app,
        [&](hp41_ram_image& ram, std::string& reason) {
            const auto stored = put(ram, draft, reason);
            // A refusal leaves index as it was.
            index = stored.value_or(index);
            return stored.has_value();
        },
        message);
}

}  // namespace

std::optional<qd_program_step> hp41_row(std::string_view text) {
    const bool named = text.starts_with('=');  // such as "=50", which is no byte
    auto bytes = named ? std::nullopt : bytes_of_hexadecimal(text);
    // Hexadecimal has been tried first, so a plain 50 is a byte. With the sign the text is read as
    // a step, and substr cuts the sign off, as true counts as 1.
    if (!bytes) bytes = qd_hp41_encode_row(text.substr(named));
    if (!bytes || !qd_hp41_single_instruction(*bytes)) return std::nullopt;
    // As it is written when it comes back from the calculator.
    const auto text_there = qd_hp41_disassemble_editor(*bytes, {std::nullopt, true});
    // The codes of the row come from encoding the text that the disassembler wrote, not from what
    // was typed. Bytes that come back as several rows are refused.
    const auto rows = text_there ? rows_of(*text_there) : std::nullopt;
    return rows && rows->size() == 1 ? std::optional(rows->front()) : std::nullopt;
}

// read sets the origin and index of a draft, and write, place and costs need both to find its
// program again, so they must stay with the draft while its rows are edited. The members have to
// be named in the order in which program_store declares them.
const program_store hp41_store{.most_rows = most_rows,
                               .list = [](const qdq_app& app) { return qd_hp41_programs(app); },
                               .choices = choices,
                               .read = read,
                               .take_listing = take,
                               .write = write,
                               .place = place,
                               .costs = costs,
                               .codes = codes};
