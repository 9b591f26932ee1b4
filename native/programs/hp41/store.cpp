// The HP-41's programs in the editor.
#include "base/text.h"
#include "base/words.h"
#include "core/calculator.h"
#include "listing/hp41_assembler.h"
#include "listing/hp41_disassembler.h"
#include "listing/reader.h"
#include "listing/text.h"
#include "programs/hp41/memory.h"
#include "programs/hp41/translation.h"
#include "programs/program_store.h"

namespace {

constexpr size_t most_rows = 2304;

std::optional<qd_program_step> row_of(std::string_view text) {
    const auto bytes = qd_hp41_encode_row(text);
    if (!bytes) return std::nullopt;
    qd_program_step row;
    for (const uint8_t byte : *bytes) row.codes.push_back(hexadecimal({&byte, 1}));
    row.text = text;
    return row;
}

// Lines such as "01 LBL \"AREA\"".
std::optional<std::vector<qd_program_step>> rows_of(std::string_view listing) {
    std::vector<qd_program_step> rows;
    for (ListingLines lines(listing); lines.next();) {
        const std::string_view line = lines.line();
        if (line.empty()) continue;
        const size_t blank = line.find(' ');
        auto row = blank == line.npos ? std::nullopt : row_of(line.substr(blank + 1));
        if (!row) return std::nullopt;
        rows.push_back(std::move(*row));
    }
    return rows;
}

// A null parts two numbers that follow each other.
std::optional<hp41_bytes> code_of(const std::vector<qd_program_step>& rows) {
    hp41_bytes code;
    bool number_before = false;
    for (const auto& row : rows) {
        const auto bytes = bytes_of_hexadecimal(join(row.codes));
        if (!bytes || bytes->empty()) return std::nullopt;
        if (number_before && is_hp41_digit(bytes->front())) code.push_back(0);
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

std::string contents(const qdq_app& app, int index) {
    const auto ram = hp41_memory(app);
    return ram ? hp41_resident_text(*ram, static_cast<size_t>(index)).value_or("") : "";
}

bool read(const qdq_app& app, int index, qd_editor_draft& draft, std::string& message) {
    const auto ram = hp41_memory(app);
    if (!ram) {
        message = "Cannot read the HP-41 program memory.";
        return false;
    }
    const auto text = hp41_resident_text(*ram, static_cast<size_t>(index));
    auto rows = text ? rows_of(*text) : std::nullopt;
    if (!rows || rows->size() > most_rows) {
        message = "Could not read any program.";
        return false;
    }
    draft.rows = std::move(*rows);
    return true;
}

// A listing for another model becomes a program of its own.
std::optional<hp41_editor_listing> translated(const qdq_app& app, std::string_view text,
                                              std::string& notice, std::string& message) {
    std::string ignored;
    const auto program = qd_program_parse(text, ignored);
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
    auto listing = qd_hp41_disassemble_editor(plan->code, {std::nullopt, true});
    if (!listing) return std::nullopt;
    return hp41_editor_listing{std::move(*listing), {}};
}

bool take(const qdq_app& app, std::string_view text, qd_editor_draft& draft, std::string& message,
          std::vector<std::string>* errors) {
    auto listing = qd_hp41_compile_editor_listing(text, message, errors);
    if (!listing) {
        std::string reason;
        listing = translated(app, text, draft.notice, reason);
        if (!reason.empty() || listing) {
            message = reason;
            if (errors) errors->clear();
        }
    }
    if (!listing) return false;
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

// At the end of memory, if the name is free.
bool add(hp41_ram_image& ram, const hp41_bytes& code, std::string& message) {
    return check_new_program(ram, code, message) && append_programs(ram, code, message);
}

bool takes(const qdq_app& app, const qd_editor_draft& draft, std::string& message) {
    const auto code = code_of(draft.rows);
    auto ram = hp41_memory(app);
    if (code && ram) return add(*ram, *code, message);
    message = "Cannot read the HP-41 program memory.";
    return false;
}

bool write(qdq_app& app, int& index, const qd_editor_draft& draft, std::string& message) {
    const auto code = code_of(draft.rows);
    if (!code || code->empty()) {
        message = "Missing HP-41 program.";
        return false;
    }
    const auto change = [&](hp41_ram_image& ram, std::string& reason) {
        if (draft.imported) {
            const auto stored = import_programs(ram, *code, reason);
            if (stored) index = static_cast<int>(stored->front());
            return stored.has_value();
        }
        if (!draft.new_program) return edit_program(ram, static_cast<size_t>(index), *code, reason);
        index = static_cast<int>(hp41_chain(ram).programs.size());
        return add(ram, *code, reason);
    };
    return change_hp41_memory(app, change, message);
}

}  // namespace

const program_store hp41_store{most_rows, qd_hp41_programs, choices, read, contents, take, write,
                               takes};
