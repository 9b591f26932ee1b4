/*
 * Brings HP-41 programs in from files and writes them out. read_program_file turns a listing or
 * raw code into bytes; the import checks that they are usable and fit, then appends them through
 * change_hp41_memory. Every refusal leaves a reason in message, and a success reports how many
 * programs were added. The exports fetch bytes from memory and hand them to one atomic write.
 */
#include <algorithm>

#include "base/atomic_file.h"
#include "base/files.h"
#include "base/text.h"
#include "listing/hp41/assembler.h"
#include "listing/text.h"
#include "programs/hp41/changes.h"
#include "programs/hp41/code.h"
#include "programs/hp41/files.h"
#include "programs/hp41/memory.h"

namespace {

constexpr size_t file_limit = 262144;

// The dot is sought in the whole path, but one in a folder name does no harm: the rest would then
// contain a slash and match neither ending.
bool has_listing_name(const std::string& path) {
    const size_t dot = path.rfind('.');
    return dot != path.npos && (equal_ignoring_case(path.substr(dot), ".lst") ||
                                equal_ignoring_case(path.substr(dot), ".txt"));
}

// Program code begins with none of these, but for a label of one byte.
bool may_be_text(char first) {
    // The last three are the first bytes of the UTF-8 and UTF-16 byte order marks.
    constexpr std::string_view beginnings = "\t\n\r #\xEF\xFE\xFF";
    return beginnings.find(first) != beginnings.npos;
}

std::optional<hp41_bytes> assemble(std::string_view text, std::string& message) {
    auto code = qd_hp41_assemble(text, message);
    if (!code) return std::nullopt;
    return std::move(code->bytes);
}

// Without code nothing is written, so a file that exists already stays as it was.
bool write(const std::string& path, const hp41_bytes& code) {
    return !code.empty() && qd_write_file_atomic(path, std::string(code.begin(), code.end()));
}

}  // namespace

// Behind the last END there may be a checksum, and what fills up a block of the file.
std::string note_on_cut_off(hp41_code code) {
    // The first byte left over may be a checksum and is ignored. If the others are all equal they
    // are filling: 5A 00 00 00 gives no note, while 01 02 03 does.
    const hp41_code rest = code.subspan(classify(code).usable_length);
    const bool is_cut_off =
        rest.size() > 1 &&
        std::ranges::any_of(rest.subspan(1), [&](uint8_t byte) { return byte != rest.back(); });
    return is_cut_off ? " The last program has no END and was left out: the file is not whole."
                      : "";
}

// None with an empty message means that there is no special reason, such as an empty file. A
// message can also come with a result; the caller then shows it as a warning.
std::optional<hp41_bytes> read_program_file(const std::string& path, std::string& message) {
    message.clear();
    const auto bytes = read_whole(path, file_limit);
    if (!bytes || bytes->empty()) return std::nullopt;
    if (has_listing_name(path)) {
        const auto text = qd_listing_decode(*bytes, message);
        return text ? assemble(*text, message) : std::nullopt;
    }
    if (may_be_text(bytes->front())) {
        // Raw code may begin with such a byte too. A failed decoding is therefore no error here,
        // and only a listing with a model header is assembled; the rest is taken as raw bytes.
        std::string ignored;
        const auto text = qd_listing_decode(*bytes, ignored);
        if (text && qd_listing_has_model_header(*text)) return assemble(*text, message);
    }
    if (bytes->size() > hp41_code_limit) return std::nullopt;
    return hp41_bytes(bytes->begin(), bytes->end());
}

bool qd_hp41_import_raw_report(qdq_app& app, hp41_code code, std::string& message) {
    // Checked before memory is touched, so these refusals neither run nor change the calculator.
    const auto probe = qd_hp41_probe_bytes(app, code);
    if (probe.kind == qd_hp41_probe::unusable) {
        message = "The file contains no usable HP-41 program.";
        return false;
    }
    if (probe.registers_needed > 0) {
        message = format_text("Not enough program memory: %d more register(s) needed.",
                              probe.registers_needed);
        return false;
    }
    // Counted before the change, because the report gives the difference and not the programs in
    // the file.
    const size_t before = qd_hp41_programs(app).size();
    const auto append = [&](hp41_ram_image& ram, std::string& reason) {
        return append_programs(ram, code, reason);
    };
    if (!change_hp41_memory(app, append, message)) {
        message = "Could not import programs. " + message;
        return false;
    }
    const size_t count = qd_hp41_programs(app).size() - before;
    message = format_text("Imported %zu program%s.", count, count == 1 ? "" : "s");
    if (probe.kind == qd_hp41_probe::non_native)
        message +=
            " Non-native user code: jump offsets were normalized, and calculator-specific "
            "instructions may differ.";
    message += note_on_cut_off(code);
    return true;
}

bool qd_hp41_import_raw_file_report(qdq_app& app, const std::string& path, std::string& message) {
    std::string warning;
    const auto code = read_program_file(path, warning);
    // A file that gave neither code nor a reason goes on as empty code, and the refusal text comes
    // from the import itself.
    if (!code && !warning.empty()) {
        message = warning;
        return false;
    }
    const bool done = qd_hp41_import_raw_report(app, code.value_or(hp41_bytes{}), message);
    if (done && !warning.empty()) message += " Warning: " + warning;
    return done;
}

// The programs follow each other in memory order, each with its END. False when there are none, or
// no HP-41.
bool qd_hp41_export_raw(const qdq_app& app, const std::string& path) {
    return write(path, qd_hp41_all_program_bytes(app));
}

bool qd_hp41_export_program(const qdq_app& app, const std::string& path, size_t index) {
    return write(path, qd_hp41_program_bytes(app, index));
}
