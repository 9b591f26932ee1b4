/*
 * Reads the text of a listing into a qd_program. qd_program_read_file loads and decodes a file,
 * qd_program_parse chooses between parse_listing and the reader here, and qd_program_read_listing
 * gives two formats to readers of their own and the rest to Reader. Reader first sorts the lines
 * into headers, remarks and rows and collects errors, then reads the rows together once the model
 * is known, and last checks length and branch targets. When reading fails or rows stay
 * unrecognized, the text may be read again as a sibling model, or as other models to word a hint
 * for the error.
 */
#include "listing/reader.h"

#include <algorithm>
#include <utility>

#include "base/files.h"
#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/formats/foreign_readers.h"
#include "listing/formats/foreign_rows.h"
#include "listing/limits.h"
#include "listing/parser.h"
#include "listing/profiles.h"
#include "listing/rows/keyed_vocabulary.h"
#include "listing/rows/listing_rows.h"
#include "listing/rows/page_columns.h"
#include "listing/rows/row_text.h"
#include "listing/text.h"
#include "listing/writer.h"

namespace {
constexpr size_t file_limit = 1048574;

// As letters quote others.
std::string_view unquoted(std::string_view line) {
    while (starts_with_any(line, {"> ", ">>"})) line = trim(line.substr(1));
    // "> > 24" loses one sign in each turn and ends as "24". A ">" directly before other text
    // stays, and so does a lone one, which take() handles.
    return line;
}

// What handbooks have their readers press before the first step and behind the last one.
bool is_no_step(std::string_view line) {
    constexpr std::string_view keys = "P/R PRGM CLPRGM CLEARPRGM CLEARPROGRAM";
    std::string text;
    // What is left is joined without blanks, so "f CLEAR PRGM 00" becomes "CLEARPRGM" and is found
    // in keys.
    for (const auto word : words(line, " \t[]"))  // and what the display shows
        if (!has_word("f g h F G H", word) && !is_digit(word[0])) text += upper_case(word);
    return has_word(keys, text);
}

// Made for one call of read(); sure(), coded() and crowded() mean something only after it. It
// keeps views of the text and of the model names and a reference to the error string, which must
// outlive it. program.model is of use even when read() failed.
class Reader {
public:
    // `taken_for` is the model of the listing, whatever it says itself; empty: what it says.
    Reader(std::string_view text, std::string_view model, std::string& error,
           std::string_view taken_for = "")
        : text_(text),
          caller_(taken_for.empty() ? model : taken_for),
          taken_for_(taken_for),
          error_(error),
          commented_(qd_listing_has_model_header(text)),
          quoted_(text.find("\n> ") != text.npos) {}

    bool read(bool draft, std::vector<std::string>* errors) {
        // done_ is looked at before the next line is fetched, so nothing behind the last line of a
        // RezirorevFile is read. A line with an error does not stop the loop, so that later errors
        // are found too.
        for (ListingLines lines(text_); !done_ && lines.next();) {
            line_ = lines.number();
            rest_ = lines.rest();
            indented_ = lines.indented();
            if (!take(lines.line())) errors_.emplace_back(line_, error_);
        }
        if (begun_ && !rows_.empty()) read_rows();
        // Errors of read_rows stand behind those of the loop though their lines may come first. A
        // stable sort by line keeps several errors of one line in the order found.
        std::ranges::stable_sort(errors_, {}, &std::pair<int, std::string>::first);
        for (auto& [line, why] : errors_)
            if (!errors || !add_error(*errors, why)) return fail(why);
        // Errors can be left here only for a caller with a list, since without one the loop
        // returned at the first. The list must be empty at the call for front() to be the first of
        // this text.
        if (!errors_.empty()) return fail(errors->front());
        if (program.model.empty()) program.model = caller_;
        if (program.model.empty()) return fail("The listing has no model header.");
        if (!draft && program.steps.empty()) return fail("The listing has no steps.");
        // Both look things up by program.model, so it has to be settled by now.
        return fits() && targets_are_safe();
    }
    bool coded() const { return read_.coded; }
    // Every row is a step of the model, as far as anybody can tell.
    bool sure() const { return read_.unrecognized == 0; }
    // Another model would lose the second step of a row, if it does not have it. A Rezirorev file
    // has one in each.
    bool crowded() const { return read_.crowded && !rezirorev_; }
    qd_program program;

private:
    bool fail(std::string message) {
        error_ = std::move(message);
        return false;
    }
    bool fail_line(const char* reason) { return fail(format_text("Line %d: %s.", line_, reason)); }

    bool take(std::string_view line) {
        const auto row = line.substr(0, inline_comment(line));
        if (stands_between_rows(line) || is_no_step(row)) return true;
        // The exchange marks this line as seen whatever take_first says, so just one line is asked
        // whether it names another emulator's file.
        if (!std::exchange(first_seen_, true) && take_first(line)) return true;
        if (rezirorev_) {
            const auto found = rezirorev_->take(line, rest_, begun_, program);
            if (found == RezirorevFile::Line::outside)
                return fail_line("expected a Rezirorev PROGRAM block");
            done_ = found == RezirorevFile::Line::last;
            if (found != RezirorevFile::Line::step) return true;
        }
        line = unquoted(line);
        if (line == ">" && quoted_) return true;  // an empty one
        if (qd_listing_hash_comment(line)) return take_comment(comment_text(line), true);
        if (!commented_ &&
            (begins(line, "model:") || begins(line, "title:") || begins(line, "source:")))
            return take_comment(line, false);
        if (nutem_ && (line[0] == '*' || line[0] == '|')) return true;
        return take_row(commented_ ? without_own_comment(line) : std::string(line));
    }

    // What names another emulator's file.
    bool take_first(std::string_view line) {
        if (const auto model = nutem_model(line); !model.empty()) {
            set_model(program, model);
            // headed_ makes a later "model:" line an error, because the file has already said its
            // model.
            return nutem_ = headed_ = true;
        }
        const auto model = RezirorevFile::model(line, caller_);
        if (model.empty()) return false;
        program.model = model;
        rezirorev_.emplace();
        return headed_ = true;
    }

    std::string_view model() const { return program.model.empty() ? caller_ : program.model; }

    bool take_comment(std::string_view text, bool hash) {
        // Without a colon find() gives npos, and npos + 1 wraps to 0, so value is the whole text.
        const auto value = trim(text.substr(std::min(text.find(':') + 1, text.size())));
        if (begins(text, "model:")) {
            if (begun_ || headed_ || value.empty() || value.size() > model_limit)
                return fail_line("expected one model identifier before the program");
            // "HP-67/97" is for both.
            auto models = words(value, "/");
            // Going backwards lets the first name win unless the caller's is among them.
            // "HP-67/97" sets 97, then 67; for the caller 97 the first one set stays.
            std::ranges::reverse(models);
            for (const auto one : models)
                if (program.model.empty() || program.model != caller_) set_model(program, one);
            // Lets read_whole_for try a model against the listing's own header.
            if (!taken_for_.empty()) program.model = taken_for_;
            return headed_ = true;
        }
        if (begins(text, "title:")) {
            set_title(program, value);
        } else if (begins(text, "source:")) {
            add_source(program, value);
        } else if (hash && begins(text, "slot:")) {
            const char letter = value.size() == 1 ? static_cast<char>(value[0] & ~0x20) : '\0';
            if (letter < 'A' || letter > 'D' || model() != "95c")
                return fail_line("expected an HP-95C slot A through D");
            // Kept until take_row gives it to the next row and clears it, so only the first row of
            // a slot carries the letter.
            slot_ = letter;
        } else if (hash && (text.starts_with("card:") || text.starts_with("card."))) {
            if (model() != "65" || !qd_listing_card_field("# " + std::string(text), card_fields_))
                return fail_line("invalid, duplicate or unknown HP-65 card field");
        } else {
            take_remark(text);
            const std::string comment = "# " + std::string(text);
            // Remarks go among the rows in their place, so read_listing_rows gets them between the
            // steps. They take no slot, which stays for the first real row.
            if (hash)
                rows_.push_back(
                    {line_, '\0', "", commented_ ? without_own_comment(comment) : comment});
        }
        return true;
    }

    void take_remark(std::string_view text) {
        if (program.model.empty() && !begun_) {
            if (const std::string named = simulator_model(text); !named.empty()) {
                // A caller's 15c-192 stays when the text names the 15c, as "-" follows the common
                // part; for a caller's 16c the text's model is taken.
                const bool variant =
                    caller_.starts_with(named) &&
                    (caller_.size() == named.size() || caller_[named.size()] == '-');
                program.model = variant ? std::string(caller_) : named;
                simulated_ = true;
                return;
            }
        }
        if (!begun_) qd_program_translation_comment(program, text);
        // "T:Title" and "D0:" are what simulators write, "#T:".
        if (text.size() > 1 && (text[1] == ':' || text[1] == '0')) simulated_ = true;
    }

    bool take_row(std::string row) {
        // Braces in other listings are comments.
        if (const std::string braced = row_of_braces(row);
            !braced.empty() && (simulated_ || !(begun_ || headed_))) {
            simulated_ = true;
            if (program.model.empty() && caller_.empty()) program.model = "15c";
            row = braced;
        }
        // inline_comment gives where the comment starts, so 0 means a row that is nothing else,
        // which does not begin the program.
        begun_ |= inline_comment(row) > 0;
        if (begun_ && program.model.empty()) program.model = caller_;
        if (begun_ && program.model.empty())
            return fail_line("choose a calculator model or provide a model header");
        if (rezirorev_) row = RezirorevFile::our_row(program.model, std::move(row));
        rows_.push_back({line_, std::exchange(slot_, '\0'), (indented_ ? "\t" : "") + row});
        return true;
    }

    void read_rows() {
        KeyedVocabulary vocabulary(program.model, rezirorev_.has_value());
        if (vocabulary.empty()) {
            errors_.emplace_back(rows_[0].line,
                                 format_text("Line %d: no keyboard listing catalog for HP-%s.",
                                             rows_[0].line, upper_case(program.model).c_str()));
            return;
        }
        // Another model than the listing's is of use only if all rows are steps of it.
        read_ = read_listing_rows(vocabulary, rows_, true, taken_for_.empty() ? errors_limit : 0);
        std::ranges::move(read_.errors, std::back_inserter(errors_));
        // The steps are moved out, but the other findings in read_ are still needed by sure(),
        // crowded() and targets_are_safe().
        program.steps = std::move(read_.steps);
        if (!read_.warning.empty()) program.warning = read_.warning;
    }

    bool fits() {
        const int most = qd_program_max_steps(program.model);
        // 49 steps fit the 25 and 50 do not. With 0, as for the 15c, the length is not checked
        // here.
        if (most == 0 || program.steps.size() <= static_cast<size_t>(most)) return true;
        return fail(format_text("The listing has %zu steps; HP-%s holds %d.", program.steps.size(),
                                program.model.c_str(), most));
    }

    // Whether a step may go to the number of another, which rows without numbers do not tell.
    bool may_target(const qd_program_step& step) const {
        const auto& model = program.model;
        const bool computed = model == "11c" || model == "34c" || model.starts_with("15c");
        return qd_program_step_target(model, step.codes) ||
               (model == "55" && step.codes[0][0] == '-') ||
               (computed && (step.text == "GTO I" || step.text == "GSB I"));
    }

    bool targets_are_safe() {
        for (const auto& step : program.steps) {
            // One step without a number makes its whole bank count as unnumbered. Steps with bank
            // 0 are compared with each other in the same way.
            const bool numbered = std::all_of(
                program.steps.begin(), program.steps.end(),
                [&](const auto& other) { return other.bank != step.bank || other.number >= 0; });
            if (numbered || !may_target(step)) continue;
            if (read_.several_line)
                return fail(format_text(
                    "Line %d holds several steps, so %s on line %d may go to another one than it "
                    "did. Give each step a line and a number of its own.",
                    read_.several_line, step.text.c_str(), step.line));
            return fail(format_text(
                "Line %d: %s can target an absolute step. Keep the original step numbers.",
                step.line, step.text.c_str()));
        }
        return true;
    }

    std::string_view text_, caller_, taken_for_, rest_;
    std::string& error_;
    int line_ = 0;
    bool indented_ = false;
    bool commented_ = false;
    bool quoted_ = false;  // as letters quote others
    bool first_seen_ = false, done_ = false;
    bool begun_ = false;   // the program, and not only with comments
    bool headed_ = false;  // the file says for which model it is
    bool nutem_ = false;
    bool simulated_ = false;  // by a simulator that writes keycodes in braces
    std::optional<RezirorevFile> rezirorev_;
    char slot_ = 0;
    unsigned card_fields_ = 0;
    std::vector<listing_row> rows_;
    std::vector<std::pair<int, std::string>> errors_;  // by line
    rows_reading read_;
};

// The program, if every row of the text is a step of that model.
std::optional<qd_program> read_whole_for(std::string_view text, std::string_view model,
                                         bool only_coded) {
    std::string error;
    Reader reader(text, model, error, model);
    if (!reader.read(false, nullptr) || !reader.sure()) return std::nullopt;
    if (only_coded && !reader.coded()) return std::nullopt;
    return std::move(reader.program);
}

std::string_view first_lines(std::string_view text, int count) {
    ListingLines lines(text);
    while (count-- > 0 && lines.next()) continue;
    // rest() is the tail of text, so the difference in size is the length of the lines read. A
    // shorter text comes back whole.
    return text.substr(0, text.size() - lines.rest().size());
}

// "It reads as one of the HP-67 or HP-97." Variants of a model have its steps.
std::string other_models(std::string_view text, std::string_view model) {
    constexpr size_t telling = 4;
    // No program is as long. To read all that in vain for each model would take long.
    constexpr size_t longest = 1 << 16;
    if (text.size() > longest) return "";
    // A model that fails on the first 40 lines is spared the reading of the whole text.
    const auto beginning = first_lines(text, 40);
    std::vector<std::string> found;
    // Catalogs are compared by address, and only with the one before, so variants that share one
    // must follow each other in the list of models.
    const std::vector<qd_program_step>* steps = &qd_progmem_mnemonic_catalog(model);
    for (const auto& other : qd_program_list_models()) {
        const auto* its_own = &qd_progmem_mnemonic_catalog(other);
        if (its_own == steps) continue;
        steps = its_own;
        if (!read_whole_for(beginning, other, false)) continue;
        // A single row would say too little.
        const auto program = read_whole_for(text, other, false);
        if (program && program->steps.front().line != program->steps.back().line)
            found.push_back(other);
        if (found.size() > telling) return "";
    }
    if (found.empty()) return "";
    // Taken before the loop rewrites the names: the sentence says "HP-67", but the header that it
    // proposes says "67".
    const std::string first = found.front();
    for (auto& name : found) name = "HP-" + upper_case(name);
    return " The listing reads as one for the " + join(found, " or ") +
           ". To say so, begin it with \"# model: " + first + "\".";
}
}  // namespace

std::optional<qd_program> qd_program_parse(std::string_view text, std::string& error) {
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    const auto start = text.substr(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    if (qd_listing_has_model_header(text) || start.starts_with("#!") || start.starts_with("PROG") ||
        start.starts_with('{'))
        return qd_program_read_listing(text, "", false, error);
    return parse_listing(text, error);
}

std::optional<qd_program> qd_program_read_file(const std::string& path, std::string_view model,
                                               std::string& error) {
    const auto bytes = read_whole(path, file_limit);
    if (!bytes) {
        // read_whole gives nothing for both causes, and only file_exists tells them apart.
        error = file_exists(path) ? path + " is larger than 1 MiB" : "cannot open " + path;
        return std::nullopt;
    }
    const auto text = qd_listing_decode(*bytes, error);
    if (!text) return std::nullopt;
    return model.empty() ? qd_program_parse(*text, error)
                         : qd_program_read_listing(*text, model, false, error);
}

std::optional<qd_program> qd_program_read_listing(std::string_view written, std::string_view model,
                                                  bool draft, std::string& error,
                                                  std::vector<std::string>* errors) {
    const auto text = qd_listing_decode(written, error);
    if (!text) return std::nullopt;
    const auto code = qd_listing_first_code(*text);
    if (code.starts_with('{')) return read_rlm_program(code, model, draft, error);
    // code[4] exists here, as the text is longer than "PROG" when the first test fails. "PROGRAM"
    // does not count, since no blank follows the four letters.
    if (code == "PROG" || (code.starts_with("PROG") && is_blank(code[4])))
        return read_prog_listing(*text, model, draft, error);
    Reader reader(*text, model, error);
    const bool read = reader.read(draft, errors);
    if (read && reader.sure()) return std::move(reader.program);
    if (reader.crowded()) return read ? std::optional(std::move(reader.program)) : std::nullopt;
    // From here the reading failed or left rows unrecognized. A sibling is taken only if it
    // recognizes all rows, and then even in place of a first reading that succeeded.
    const std::string model_read = reader.program.model;
    // Most listings of these are for the one, and most of their owners have the other.
    for (const auto& [one, other] : {std::pair{"67", "97"}, {"19c", "29c"}})
        if (model_read == one || model_read == other)
            if (auto sibling = read_whole_for(*text, model_read == one ? other : one, true)) {
                // The sibling's success makes what the first reading reported void.
                if (errors) errors->clear();
                error.clear();
                return sibling;
            }
    if (read) return std::move(reader.program);
    // The hint is added behind the reason of the first reading, and only if that model has a
    // catalog to compare.
    if (!qd_progmem_mnemonic_catalog(model_read).empty()) error += other_models(*text, model_read);
    return std::nullopt;
}
