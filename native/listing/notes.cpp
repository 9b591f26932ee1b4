/*
 * Collects the comments of a listing apart from its steps and later puts them beside those steps
 * again. Reading keys each note by the source line of its row and holds comments back until the
 * next row arrives. Settling, where a translation needs it, comes after reading, then mapping runs
 * for the steps and swaps source lines for step numbers, and finishing comes last, because it
 * gathers what mapping left over. A note that has been placed gets index 0, and mapping and
 * finishing both rely on that mark. Looking up, editing, comparing and writing work on the notes
 * by bank and step number.
 */
#include "listing/notes.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "base/words.h"
#include "listing/text.h"
#include "listing/writer.h"

namespace {
bool begins_with_any(std::string_view text, std::initializer_list<std::string_view> beginnings) {
    return std::any_of(beginnings.begin(), beginnings.end(),
                       [&](std::string_view word) { return begins(text, word); });
}
std::string comment_line(std::string_view text) { return "# " + std::string(text) + "\n"; }

// "PROG" at the start of a line: an HP-65 listing, whose program begins after that word.
bool is_prog(std::string_view text) {
    // The blank after the word keeps a longer word such as "PROGRAM" from counting as one.
    return text.starts_with("PROG") && text.size() > 4 && is_blank(text[4]);
}

// Bytes of an HP-41 that have no text say themselves what they are.
std::string_view comment_beside(std::string_view line) {
    const std::string_view comment = line.substr(inline_comment(line));
    if (line.find("BYTES ") == line.npos) return comment;
    // Such a remark belongs to the row and is no note. "; END # last" gives "# last" and a bare ";
    // END" gives nothing, but "; ENDLESS" is kept whole, since what follows the words neither is
    // empty nor begins with "#".
    for (const std::string_view own : {"; global label", "; END"}) {
        if (!comment.starts_with(own)) continue;
        const auto written = trim(comment.substr(own.size()));
        if (written.empty() || written[0] == '#') return written;
    }
    return comment;
}

class NotesReader {
public:
    // The reader keeps a view of the text and a reference to the error, so both must outlive it.
    NotesReader(std::string_view text, std::string& error) : text_(text), error_(error) {}

    bool read() {
        const auto code = qd_listing_first_code(text_);
        const bool prog = is_prog(code);
        bool counted = false, started = !prog;  // past the number of steps, in an HP-65 listing
        for (ListingLines lines(text_); lines.next();) {
            const auto line = lines.line();
            if (qd_listing_hash_comment(line) || line.starts_with(';')) {
                if (!take_comment(comment_text(line), lines.number())) return false;
            } else if (begins(line, "model:")) {
                continue;
            } else if (begins_with_any(line, {"title:", "source:"})) {
                notes.header += comment_line(line);
            } else if (!started) {
                // "PROG 12" has its count on the same line, so rows start right after it. With
                // "PROG" alone the rest is empty and only `counted` is set; the next line, "12",
                // is then passed over as the count and starts the rows.
                started = counted || !trim(line.substr(std::min<size_t>(line.size(), 4))).empty();
                counted = true;
            } else if (!(prog && line == "END")) {
                take_row(line, lines.number());
            }
        }
        // Comments still waiting here had no row after them.
        notes.tail = pending_;
        // The old card blocks need a pass of their own over the whole text, and their fields go
        // behind the header lines gathered so far.
        return qd_listing_hp65_legacy_notes(text_, notes.header, error_);
    }
    qd_listing_notes notes;

private:
    bool take_comment(std::string_view text, int line) {
        // These say what the listing is, not what someone noted in it, so they are dropped and
        // don't travel with the steps.
        if (begins_with_any(text, {"model:", "slot:"}) || text == "Quenderil program listing 1")
            return true;
        if (text.starts_with("card:") || text.starts_with("card.")) {
            const auto field = qd_listing_card_field("# " + std::string(text), card_fields_);
            if (!field)
                error_ =
                    format_text("Line %d: invalid, duplicate or unknown HP-65 card field.", line);
            notes.header += field.value_or("");
            return field.has_value();
        }
        const bool fact = begins_with_any(text, {"keyboard-statistics:", "indirect-index-max:"});
        // Only above the first row does a title belong to the program; further down it is a
        // comment like others. `steps_` is needed as well because `notes.steps` holds just the
        // rows that have notes and may still be empty after many rows.
        const bool title =
            begins_with_any(text, {"title:", "source:"}) && notes.steps.empty() && !steps_;
        (fact || title ? notes.header : pending_) += comment_line(text);
        return true;
    }

    void take_row(std::string_view line, int number) {
        steps_ = true;
        qd_listing_note note;
        // A line number for now; mapping turns it into a step number.
        note.index = number;
        note.before = std::move(pending_);
        // A string that was moved from has no certain content, so it must be cleared before the
        // next comment is added.
        pending_.clear();
        note.beside = comment_text(comment_beside(line));
        // Only the part before the comment is searched, so that a remark about "LBL" doesn't make
        // its row a label.
        note.label =
            upper_case(line.substr(0, inline_comment(line))).find("LBL") != std::string::npos;
        if (!note.before.empty() || !note.beside.empty()) notes.steps.push_back(std::move(note));
    }

    std::string_view text_;
    std::string& error_;
    std::string pending_;
    unsigned card_fields_ = 0;
    bool steps_ = false;
};

// HTML as old card files have it.
constexpr Spelling entities[] = {
    {"&delta;", "δ"},      {"&alpha;", "α"},      {"&beta;", "β"},       {"&sigma;", "σ"},
    {"&lt;", "<"},         {"&gt;", ">"},         {"&amp;", "&"},        {"&nbsp;", " "},
    {"<br>", " "},         {"<sub>0</sub>", "₀"}, {"<sub>1</sub>", "₁"}, {"<sub>2</sub>", "₂"},
    {"<sub>3</sub>", "₃"}, {"<sub>4</sub>", "₄"}, {"<sub>5</sub>", "₅"}, {"<sub>6</sub>", "₆"},
    {"<sub>7</sub>", "₇"}, {"<sub>8</sub>", "₈"}, {"<sub>9</sub>", "₉"},
};
std::string plain_text(std::string_view text) { return respelled(text, entities); }

// "CARD 3", or "CARD" with the count on the next line.
std::optional<int> take_count(ListingLines& lines, std::string_view keyword) {
    // When the count is on the next line, the reader has moved on to that line, and the caller
    // goes on after it.
    auto count = trim(lines.line().substr(keyword.size()));
    if (count.empty() && lines.next()) count = lines.line();
    // Five digits give 99999 at most, which fits an int.
    if (!all_digits(count) || count.size() > 5) return std::nullopt;
    return static_cast<int>(*parse_integer(count, 10));
}
bool is_block(std::string_view line, std::string_view keyword) {
    return line.starts_with(keyword) &&
           (line.size() == keyword.size() || is_blank(line[keyword.size()]));
}

void take_legend(std::string_view legend, std::string& header) {
    // A title becomes a card field, while other legends stay readable as plain comment lines.
    if (legend.starts_with("Title:"))
        header += qd_listing_json_field("card.title", plain_text(trim(legend.substr(6))));
    else
        header += comment_line("Legacy card legend " + plain_text(legend));
}

void take_help(ListingLines& lines, int count, std::string& header, std::string& message) {
    std::string help;
    int found = 0;
    for (; lines.next(true); ++found) {
        // The help ends at an "END" with only blanks after it, so an "END" within the text is kept
        // as a line of help. The declared count doesn't stop the loop: with 2 declared and 3
        // found, all 3 are kept and the message says so, without failing.
        if (lines.line() == "END" && trim(lines.rest()).empty()) break;
        help += (found ? "\n" : "") + plain_text(lines.line());
    }
    header += qd_listing_json_field("card.help", help);
    if (found != count)
        message = format_text("HP-65 HELP declares %d lines; retained all %d lines.", count, found);
}

// False where a block is not as it should be.
bool take_blocks(std::string_view text, std::string& header, std::string& message) {
    bool card = false;
    for (ListingLines lines(text); lines.next();) {
        const auto line = lines.line();
        if (line == "END") return true;
        // This mark ends the search. After a CARD block it must also be the last thing in the
        // text.
        if (line == "CARD QD-LABEL") return !card || trim(lines.rest()).empty();
        const bool help = is_block(line, "HELP");
        if (!help && !is_block(line, "CARD")) continue;
        // "CARD" serves for HELP too, because only the length of the keyword matters and both have
        // four letters.
        auto count = take_count(lines, "CARD");
        // One CARD block is allowed, and a HELP block may follow it or stand alone.
        if (!count || (card && !help)) return false;
        // Written once, before the first block of either kind.
        if (!card) header += qd_listing_field("card", "hp65");
        if (help) {
            take_help(lines, *count, header, message);
            return true;
        }
        card = true;
        for (; *count > 0; --*count) {
            // All declared legends must be there: "CARD 3" with two legends and then "HELP" fails.
            // By then the header has already received fields, so a caller must not use it after
            // false.
            if (!lines.next() || lines.line().starts_with("HELP") || lines.line() == "END")
                return false;
            take_legend(lines.line(), header);
        }
    }
    return true;
}

// A translation puts labels before steps that had none, and one before an HP-41's whole program.
// What stood beside a step stays there. Tells how many steps such labels have.
int labels_before(const std::vector<qd_program_step>& steps, size_t place, bool label) {
    // Steps of one row share the source line, which bounds the walk below to that row.
    const auto same_row = [&](size_t at) {
        return at < steps.size() && steps[at].line == steps[place].line;
    };
    const auto is_label = [&](size_t at) {
        return same_row(at) && steps[at].text.find("LBL") != std::string::npos;
    };
    size_t own = place;
    while (is_label(own)) {
        const size_t next = own + (steps[own].text == "LBL" ? 2 : 1);  // an HP-65's has two steps
        // A row that is a label itself keeps its last label as its own: "LBL", "A", "LBL", "B"
        // gives 2. For another row all labels before its step are passed: "LBL", "A", "STO" gives
        // 2 as well. A row of nothing but labels stops at its last one.
        if (label ? !is_label(next) : !same_row(next)) break;
        own = next;
    }
    return static_cast<int>(own - place);
}
}  // namespace

std::optional<qd_listing_notes> qd_listing_notes_read(std::string_view text, std::string& error) {
    NotesReader reader(text, error);
    if (!reader.read()) return std::nullopt;
    return std::move(reader.notes);
}

void qd_listing_notes_settle(qd_listing_notes& read, const std::set<int>& lines) {
    std::vector<qd_listing_note> settled;
    for (auto& note : read.steps) {
        const auto next = lines.lower_bound(note.index);
        if (next != lines.end() && *next != note.index) {
            note.index = *next;
            if (!note.beside.empty()) note.before += comment_line(note.beside);
            note.beside.clear();
        }
        // Notes come in order of lines, so of two with the same index the earlier one was moved
        // here and has nothing beside it. Its lines go first, which keeps the order of the source.
        if (!settled.empty() && settled.back().index == note.index) {
            note.before.insert(0, settled.back().before);
            settled.pop_back();
        }
        settled.push_back(std::move(note));
    }
    read.steps = std::move(settled);
}

void qd_listing_notes_map(qd_listing_notes& target, qd_listing_notes& read,
                          const std::vector<qd_program_step>& steps, size_t place, char bank,
                          int number) {
    const int line = steps[place].line;
    for (auto& note : read.steps) {
        if (line <= 0 || note.index != line) continue;
        // What stood above goes to the first step of the row and what stood beside to its own
        // step. For step 12 with two label steps before it, these are 12 and 14.
        const int own = number + labels_before(steps, place, note.label);
        const std::string beside_own = own == number ? "" : std::exchange(note.beside, "");
        if (!note.before.empty() || !note.beside.empty())
            target.steps.push_back({number, bank, std::move(note.before), std::move(note.beside)});
        if (!beside_own.empty()) target.steps.push_back({own, bank, "", beside_own});
        // Later steps of the same row find nothing more, so a row's first step has to be mapped
        // first.
        note.index = 0;
    }
}

void qd_listing_notes_finish(qd_listing_notes& target, const qd_listing_notes& read) {
    target.header = read.header;
    for (const auto& note : read.steps) {
        // Notes of rows that gave no step are kept in the tail, ahead of the comments that ended
        // the listing.
        if (!note.index) continue;
        target.tail += note.before;
        if (!note.beside.empty()) target.tail += comment_line(note.beside);
    }
    target.tail += read.tail;
}

qd_listing_notes qd_listing_notes_edit(const qd_listing_notes& source, char bank, int at, int delta,
                                       bool drop) {
    qd_listing_notes result = source;
    std::string above;  // the first step
    if (drop) {
        if (const auto* first = at == 1 ? qd_listing_note_at(source, bank, at) : nullptr)
            above = first->before;
        // This must come before the shift: when step 5 is removed with a delta of -1, the note of
        // step 6 becomes 5 and would be erased too.
        std::erase_if(result.steps,
                      [&](const auto& note) { return note.bank == bank && note.index == at; });
    }
    for (auto& note : result.steps)
        if (note.bank == bank && note.index >= at) note.index += delta;
    if (above.empty()) return result;
    const auto first = std::ranges::find_if(
        result.steps, [&](const auto& note) { return note.bank == bank && note.index == at; });
    // The new first step may have no note yet. One is then added at the end, so the steps of these
    // notes are not in order of number.
    if (first == result.steps.end())
        result.steps.push_back({at, bank, above, ""});
    else
        first->before.insert(0, above);
    return result;
}

// The pointer leads into `notes` and holds only until its steps are changed.
const qd_listing_note* qd_listing_note_at(const qd_listing_notes& notes, char bank, int index) {
    for (const auto& note : notes.steps)
        if (note.bank == bank && note.index == index) return &note;
    return nullptr;
}

bool qd_listing_notes_equal(const qd_listing_notes& a, const qd_listing_notes& b) {
    // The order of the steps doesn't count, since editing can leave the same notes in another
    // order.
    return a.header == b.header && a.tail == b.tail &&
           std::is_permutation(a.steps.begin(), a.steps.end(), b.steps.begin(), b.steps.end());
}

std::string qd_listing_note_write(const qd_listing_notes& notes, char bank, int index,
                                  std::string_view row) {
    const qd_listing_note* note = qd_listing_note_at(notes, bank, index);
    if (!note) return std::string(row);
    std::string text = note->before + std::string(row);
    if (!note->beside.empty()) {
        // The row must end with a line break, which is taken off and put back after the comment:
        // "RCL 1" with "rate" beside it becomes "RCL 1  # rate".
        text.pop_back();
        text += "  # " + note->beside + "\n";
    }
    return text;
}

bool qd_listing_hp65_legacy_notes(std::string_view text, std::string& header,
                                  std::string& message) {
    // Other listings pass at once, with header and message untouched.
    if (!is_prog(qd_listing_first_code(text)) || take_blocks(text, header, message)) return true;
    message = "Malformed HP-65 CARD or HELP metadata.";
    return false;
}
