// Writes random programs as people write listings, in one way from the first row to the last, and
// reads them back. A listing may be refused, but must never become another program without a word.
//
//   fuzz_written_listings SECONDS [FIRST]   tries the inputs from number FIRST on, up to the first
//                                           program that is wrong
//   fuzz_written_listings SECONDS FIRST wrong|warned|refused|read
//                                           goes on, prints all listings with this outcome, and
//                                           counts for each way of writing how they were read
#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/hp41/assembler.h"
#include "listing/hp41/encoder.h"
#include "listing/profiles.h"
#include "listing/reader.h"
#include "written_pages.h"
#include "written_programs.h"

namespace {
// The ways of writing, each with a sample or a word for it. The first one is the usual one.
constexpr const char* number_ways[] = {"01",   "none", "1",   "001",    "1.",     "12.",
                                       "01:",  "1:",   "1)",  "001-",   "001 -",  "01 -",
                                       "01 –", "1 -",  "01-", "step 1", "Step 1:"};
// choose() returns a position in these lists, and the enums Numbers, Digits, Columns and Comments
// further down name such positions. An entry cannot move without its enum.
constexpr const char* column_ways[] = {"names", "codes", "codes, names", "names, codes"};
// The third character of each sample is what written_codes() puts between keycodes: a blank, a
// comma or a point.
constexpr const char* code_ways[] = {"42 21 11", "42,21,11", "42.21.11"};
constexpr const char* zero_ways[] = {"as shown", "left out"};
constexpr const char* digit_ways[] = {"a row each", "whole", "spaced"};
constexpr const char* merged_ways[] = {"a row each", "one row"};
constexpr const char* row_ways[] = {"one", "several, commas", "several; semicolons"};
constexpr const char* counted_ways[] = {"rows", "steps"};
constexpr const char* comment_ways[] = {"none", "apart", "#", ";", "//", "("};
// The position serves as two bits: 1 is a title, 2 is column headings, 3 is both. choose_style()
// sets the second bit where a page cannot do without headings.
constexpr const char* title_ways[] = {"none", "title", "columns", "both"};
constexpr const char* remark_ways[] = {"none", "#", "prose", "blank", "rule"};
// The position is cast to Hand::Shift, and that of letter_ways to Hand::Letters, so both lists
// have to keep the order of those enums.
constexpr const char* shift_ways[] = {"as printed", "left out", "in front", "in parentheses"};
constexpr const char* letter_ways[] = {"as printed", "capitals", "small"};
constexpr const char* layout_ways[] = {"a blank",       "two blanks", "wide", "columns",
                                       "right columns", "tabs",       "bars", "Markdown",
                                       "commas",        "semicolons"};
// How line_of() joins the cells of a row. Without cells or aligned columns an empty cell leaves no
// trace, so choose_style() looks at both before it lets a number stand without its keycodes.
// framed adds bars at both ends and a rule under the heading.
constexpr struct Layout {
    std::string_view between;
    bool cells = false;                   // that may be empty
    bool quotes = false;                  // around cells with the separator
    bool aligned = false, right = false;  // keycodes end in one column
    bool framed = false;
} layouts[] = {{" "},
               {"  "},
               {"      "},
               {.between = "  ", .aligned = true},
               {.between = " ", .aligned = true, .right = true},
               {.between = "\t", .cells = true},
               {.between = "|", .cells = true},
               {.between = " | ", .cells = true, .framed = true},
               {.between = ",", .cells = true, .quotes = true},
               {.between = ";", .cells = true, .quotes = true}};
static_assert(std::size(layouts) == std::size(layout_ways));

constexpr const char* page_ways[] = {"one column", "two columns", "three columns", "two across",
                                     "three across"};
constexpr Page pages[] = {{1}, {2}, {3}, {2, true}, {3, true}};
static_assert(std::size(pages) == std::size(page_ways));
constexpr const char* gap_ways[] = {"wide", "three blanks", "a tab", "a bar"};
constexpr std::string_view gaps[] = {"             ", "   ", "\t", " | "};
static_assert(std::size(gaps) == std::size(gap_ways));

// Some of these could be steps or step numbers themselves, such as ENTER, RCL 2 and 12. "the
// first, x" holds a comma, so the layout with commas has to quote it.
constexpr std::string_view comments[] = {
    "start",    "the first, x",  "number",     "step",       "step number",   "x",   "+",
    "ENTER",    "1/x",           "B",          "RCL 2",      "the sum",       "n",   "2 numbers",
    "R1",       "in register 3", "-",          "first root", "x + y",         "A",   "to degrees",
    "12",       "interest",      "keeps y",    "x²",         "if not, go on", "end", "R/S",
    "sin of x", "75%",           "x (radius)", "12 months"};
constexpr std::string_view titles[] = {
    "Quadratic equation",        "A sum of two numbers",    "Program 1",
    "Area of a circle (r in x)", "Moon landing, version 2", "Days between dates"};
constexpr std::string_view remarks[] = {"now the sum", "main loop", "the second part", "Subroutine",
                                        "here x is the angle"};

enum Numbers { usual_numbers, no_numbers };
// merged_ways is judged by these names too: its "one row" is position 1, the same as whole.
enum Digits { each, whole, spaced };
enum Columns { names_only, codes_only, codes_first, names_first };
enum Comments { no_comments, apart, marked };  // and further marks

// What somebody chose for a listing.
struct Style {
    // The numbers are positions in the lists of ways. A way that choose_style() does not ask for
    // stays 0, the usual one.
    Hand hand;
    size_t number = 0, columns = 0, codes = 0, zeros = 0, digits = 0, merged = 0, rows = 0,
           counted = 0, comments = 0, title = 0, remarks = 0;
    Layout layout;
    Page page;
};

// Carries the steps beside the text written from them, so main() can judge a reading. ways feeds
// the counts, and prose lets main() tell a message about a title or remark from one about a step.
struct Listing {
    std::string model, text;
    std::vector<std::string> ways;
    std::vector<WrittenStep> steps;
    std::vector<std::string> prose;  // lines that are no steps
};

struct Row {
    char slot = 0;
    int number = 0;
    std::string codes, name, comment;
};

// Makes one listing: first a random program, then a style that suits it, then rows, then text. The
// order matters, since choose_style() looks at the keycodes in listing_.steps and the rows follow
// the style.
class Writer {
public:
    explicit Writer(generator& random) : random_(random) {}

    Listing write() {
        auto models = qd_program_list_models();
        models.insert(models.end(), 3, "41c");
        listing_.model = any(models, random_);
        listing_.ways.push_back("model: " + listing_.model);
        style_.hand = {random_() % spelling_hands,
                       static_cast<Hand::Shift>(choose("shift keys", shift_ways)),
                       static_cast<Hand::Letters>(choose("letters", letter_ways))};
        const auto program = random_program(listing_.model, style_.hand, random_);
        for (const auto& word : program)
            listing_.steps.insert(listing_.steps.end(), word.steps.begin(), word.steps.end());
        choose_style();
        for (const auto& word : program) add(word);
        set_text();
        // Moves the listing out, so a Writer is good for one call.
        return std::move(listing_);
    }

private:
    template <size_t count>
    size_t choose(const char* subject, const char* const (&ways)[count]) {
        // A third of the draws take the usual way outright, and the rest are spread evenly: with
        // two ways, the first comes up in 1/3 + 1/3, or two of three listings.
        const size_t way = random_() % 3 == 0 ? 0 : random_() % count;
        listing_.ways.push_back(std::string(subject) + ": " + ways[way]);
        return way;
    }

    void choose_style() {
        const std::string& model = listing_.model;
        style_.number = choose("numbers", number_ways);
        // Slots show only in the step numbers, so a listing without numbers keeps slot_ at 0,
        // which means no slots.
        if (model == "95c" && style_.number != no_numbers && random_() % 2) slot_ = 'A';
        if (model != "41c") style_.columns = choose("columns", column_ways);
        style_.layout = layouts[choose("layout", layout_ways)];
        const bool codes = style_.columns != names_only,
                   empty = style_.layout.cells || style_.layout.aligned;
        if (codes) {
            style_.zeros = choose("zeros", zero_ways);
            // Other models' keycodes would be numbers with a decimal point.
            const bool long_codes = std::ranges::any_of(listing_.steps, [](const auto& step) {
                return words(step.codes).size() == 3 &&
                       step.codes.find_first_of(".-") == std::string::npos;
            });
            const bool signs = std::ranges::any_of(listing_.steps, [](const auto& step) {
                return step.codes.find_first_of(".-") != std::string::npos;
            });
            // Offered when at least one step has three keycodes and no step has a point or a minus
            // in its codes. The separator then holds for the shorter steps as well.
            if (long_codes && !signs) style_.codes = choose("keycodes", code_ways);
        }
        // Beside keycodes, a number in one row has an empty cell.
        if (model != "41c" && (!codes || (empty && style_.columns != codes_only)))
            style_.digits = choose("digits", digit_ways);
        // "1 0" and "2 5" could as well be step 1 and step 2.
        if (style_.number == no_numbers && style_.digits == spaced) style_.digits = whole;
        if (style_.columns != codes_only && (model == "55" || model == "65"))
            style_.merged = choose("STO 1", merged_ways);
        if (!codes && !style_.layout.cells) style_.rows = choose("steps in a row", row_ways);
        if (style_.number != no_numbers) style_.counted = choose("numbers count", counted_ways);
        style_.comments = choose("comments", comment_ways);
        style_.title = choose("titles", title_ways);
        style_.remarks = choose("remarks", remark_ways);
        if (random_() % 4 == 0) style_.page = pages[choose("page", page_ways)];
        if (style_.page.columns > 1) {
            style_.page.gap = gaps[choose("between columns", gap_ways)];
            // Nobody could tell them from comments without numbers or headings.
            if (style_.number == no_numbers) style_.title |= 2;
        }
        often_ = 1 + random_() % 4;
    }

    void add(const Word& word) {
        // Decides how a word of several steps is written. The number 10 takes two rows for each,
        // "10" for whole and "1 0" for spaced; in the last two, one row counts as two steps. A
        // number in one row has no keycodes, while a merged command keeps them.
        const size_t way = word.number ? style_.digits : style_.merged;
        if (word.steps.size() == 1 || way == each) {
            for (const auto& step : word.steps) add(step.name, written_codes(step.codes), 1);
            return;
        }
        std::string keys, codes;
        for (const auto& step : word.steps) {
            keys += (keys.empty() ? "" : " ") + step.name;
            codes += (codes.empty() ? "" : " ") + written_codes(step.codes);
        }
        add(way == whole ? word.text : keys, word.number ? "" : codes, word.steps.size());
    }

    void add(const std::string& name, const std::string& codes, size_t steps) {
        // room_ is what is left of the 0 to 4 further names drawn for the last row. They get no
        // step number of their own, and codes can be ignored, because only listings of nothing but
        // names put several steps in a row.
        if (room_ > 0) {
            rows_.back().name += (style_.rows == 1 ? ", " : "; ") + name;
            --room_;
        } else {
            // A slot ends only where a new row begins, and both counts start again with it, so
            // A-12 may be followed by B-01. No slot comes after D.
            if (slot_ && slot_ < 'D' && random_() % 6 == 0) {
                ++slot_;
                steps_ = numbered_ = 0;
            }
            // If the first row holds the two steps of "10", the next row is number 2 when rows are
            // counted and number 3 when steps are.
            const size_t number = style_.counted == 0 ? numbered_ : steps_;
            ++numbered_;
            rows_.push_back({slot_, static_cast<int>(number) + 1, codes, name, ""});
            if (style_.rows) room_ = random_() % 5;
            // "31   ENTER" would be a keycode and its name.
            const bool alike = codes.empty() && style_.columns >= codes_first &&
                               style_.comments == apart && !style_.layout.cells;
            if (style_.comments && !alike && random_() % 4 < often_)
                rows_.back().comment = any(comments, random_);
        }
        steps_ += steps;
        // Notes for wanted() in which slot the steps were written. written_ runs through
        // listing_.steps in the order in which write() filled it, so each step has to pass here
        // exactly once.
        for (; steps > 0; --steps) listing_.steps[written_++].slot = slot_;
    }

    std::string written_codes(const std::string& codes) const {
        std::string text;
        for (auto code : words(codes)) {
            const bool minus = code.starts_with('-');  // "-05" and "-0"
            // The sign comes off first, so the zero can be tested at the front. With zeros left
            // out, "-05" becomes "-5" and "05" becomes "5", while a lone "0" stays.
            if (minus) code.remove_prefix(1);
            if (style_.zeros && code.size() == 2 && code[0] == '0') code.remove_prefix(1);
            // The "u" is no keycode and follows a blank whatever the separator is, as in "42,21
            // u".
            if (!text.empty()) text += code == "u" ? ' ' : code_ways[style_.codes][2];
            text += (minus ? "-" : "") + std::string(code);
        }
        return text;
    }

    // "001 -" for the step that a sample names.
    std::string written_number(char slot, int number) const {
        // The digits of the sample give the width, and what stands around them is copied: "001 -"
        // turns 7 into "007 -", or "A-007 -" in slot A, and "step 1" turns it into "step 7". If
        // nothing follows the digits, the search returns npos; std::min() makes it the length,
        // because substr() would throw.
        const std::string_view sample = number_ways[style_.number];
        const size_t from = sample.find_first_of("01"),
                     end = std::min(sample.find_first_not_of("0123456789", from), sample.size());
        return std::string(sample.substr(0, from)) + (slot ? std::string{slot, '-'} : "") +
               format_text("%0*d", static_cast<int>(end - from), number) +
               std::string(sample.substr(end));
    }

    // The heading and all rows get the same number of cells in the same order, which set_text()
    // relies on when it measures the columns. For a listing without numbers, the number made by
    // the caller is dropped here.
    std::vector<std::string> cells_of(std::string number, const Row& row) const {
        std::vector<std::string> cells;
        if (style_.number != no_numbers) cells.push_back(std::move(number));
        if (style_.columns == codes_only || style_.columns == codes_first)
            cells.push_back(row.codes);
        if (style_.columns != codes_only) cells.push_back(row.name);
        if (style_.columns == names_first) cells.push_back(row.codes);
        if (style_.comments == apart) cells.push_back(row.comment);
        return cells;
    }

    std::string line_of(const std::vector<std::string>& cells, const std::vector<size_t>& widths,
                        const std::string& comment) const {
        const auto& layout = style_.layout;
        std::string line;
        for (size_t i = 0; i < cells.size(); ++i) {
            std::string cell = cells[i];
            // Quotes inside a quoted cell are doubled: a"b becomes "a""b". Stepping on by 2 passes
            // the new quote and the old one; with less, the loop would find the same quote for
            // ever.
            if (layout.quotes &&
                cell.find_first_of(std::string(layout.between) + '"') != cell.npos) {
                for (size_t at = 0; (at = cell.find('"', at)) != cell.npos; at += 2)
                    cell.insert(at, 1, '"');
                cell = '"' + cell + '"';
            }
            const bool beside = style_.comments == apart && i + 1 == cells.size();
            // "001-42,21,11" is what a display shows.
            const bool shown = i == 1 && cells[0].ends_with('-') && !cells[0].ends_with(" -") &&
                               style_.columns != names_only && style_.columns != names_first;
            // With cells, a separator stands before each cell but the first, even an empty one, so
            // the positions hold. Otherwise an empty cell gets none, nor do keycodes behind a
            // number like "001-" unless the columns are aligned. A comment is then set off by four
            // blanks.
            if (layout.cells ? i > 0 : !line.empty() && !cell.empty() && (!shown || layout.aligned))
                line += beside && !layout.cells ? "    " : layout.between;
            const std::string gap(layout.aligned ? widths[i] - characters(cell) : 0, ' ');
            line += layout.right ? gap + cell : cell + gap;
        }
        if (layout.framed) return "| " + line + comment + " |";
        return line.substr(0, line.find_last_not_of(' ') + 1) + comment;
    }

    void set_text() {
        std::vector<std::vector<std::string>> table;
        const bool columns = style_.title >= 2;
        if (columns) table.push_back(cells_of("Step", {0, 0, "Code", "Keys", "Comment"}));
        for (const auto& row : rows_)
            table.push_back(cells_of(written_number(row.slot, row.number), row));
        // The first entry gives the number of columns, so there has to be a heading or at least
        // one row.
        std::vector<size_t> widths(table[0].size());
        for (const auto& cells : table)
            for (size_t i = 0; i < cells.size(); ++i)
                widths[i] = std::max(widths[i], characters(cells[i]));

        std::vector<std::string> heading, lines;
        for (size_t i = 0; i < table.size(); ++i) {
            const bool title = columns && i == 0;
            auto& part = title ? heading : lines;
            // columns counts as 1 when the table begins with a heading, so table[1] then belongs
            // to rows_[0].
            part.push_back(line_of(table[i], widths, title ? "" : comment_of(rows_[i - columns])));
            if (title && style_.layout.framed) {
                // Three columns give "|---|---|---|", the line that Markdown wants under a
                // heading.
                std::string& rule = part.emplace_back();
                for (size_t n = 0; n < widths.size(); ++n) rule += "|---";
                rule += "|";
            }
            if (style_.remarks && random_() % 8 == 0) part.push_back(remark());
        }
        std::string& text = listing_.text;
        if (random_() % 6 == 0) text += "# model: " + listing_.model + "\n";
        if (style_.title % 2) text += listing_.prose.emplace_back(any(titles, random_)) + "\n\n";
        for (const auto& line : set_page(style_.page, heading, lines, random_)) text += line + "\n";
    }

    std::string comment_of(const Row& row) const {
        if (style_.comments < marked || row.comment.empty()) return "";
        const std::string mark = comment_ways[style_.comments];
        return "  " + mark + (mark == "(" ? row.comment + ")" : " " + row.comment);
    }
    std::string remark() {
        // Entered in prose whichever way is chosen, though "blank" and "rule" do not show it in
        // the text. The array below goes by the positions of remark_ways.
        const std::string& text = listing_.prose.emplace_back(any(remarks, random_));
        const std::string ways[] = {"", "# " + text, text, "", "-----"};
        return ways[style_.remarks];
    }

    generator& random_;
    Listing listing_;
    Style style_;
    std::vector<Row> rows_;
    char slot_ = 0;
    size_t written_ = 0;               // steps
    size_t steps_ = 0, numbered_ = 0;  // and rows, in this slot
    size_t room_ = 0;                  // for further steps in the last row
    size_t often_ = 0;                 // so many of four rows have a comment
};

// A line for each step; the HP-41's bytes.
std::string shown(const std::string& model, const std::vector<qd_program_step>& steps) {
    // Except for the 41c, wanted() and read() both end here, so main() can compare two programs as
    // strings.
    std::string text;
    for (const auto& step : steps)
        text += format_text("%s%-9s %s\n", step.bank ? std::string{step.bank, '-'}.c_str() : "",
                            (join(step.codes) + (step.user ? " u" : "")).c_str(),
                            qd_progmem_mnemonic_label(model, step).c_str());
    return text;
}

std::string wanted(const Listing& listing) {
    std::string bytes;
    std::vector<qd_program_step> steps;
    for (const auto& step : listing.steps) {
        auto codes = words(step.codes);
        // A last word "u" is no keycode: it sets user and is then taken off. Each step needs at
        // least one word in codes, since back() of an empty vector is undefined.
        steps.emplace_back().user = codes.back() == "u";
        if (steps.back().user) codes.pop_back();
        steps.back().codes.assign(codes.begin(), codes.end());
        steps.back().bank = step.slot;
        bytes += step.codes + " ";
    }
    // The three bytes at the end belong to no step of the listing; the assembled code is expected
    // to close with them.
    return listing.model == "41c" ? bytes + "C0 00 0D\n" : shown(listing.model, steps);
}

// Empty when it was refused.
std::string read(const Listing& listing, bool editor, std::string& message) {
    if (listing.model == "41c") {
        const auto code = editor ? qd_hp41_assemble_editor(listing.text, message)
                                 : qd_hp41_assemble(listing.text, message);
        return code ? hexadecimal(code->bytes) + "\n" : "";
    }
    const auto program = qd_program_read_listing(listing.text, listing.model, false, message);
    if (!program) return "";
    // After a success, message holds the program's warning instead of anything said while reading.
    // main() tells warned from wrong by it.
    message = program->warning;
    return shown(program->model, program->steps);
}

enum Outcome { right, refused, warned, wrong };
// The words go with Outcome by position, where right is called "read". The argument that selects
// what to print is compared with them too.
constexpr std::string_view outcomes[] = {"read", "refused", "warned", "wrong"};
using Counts = std::array<size_t, std::size(outcomes)>;

void print(const std::string& subject, const Counts& counts) {
    std::printf("%-40s", subject.c_str());
    for (size_t i = 0; i < counts.size(); ++i)
        std::printf(" %8zu %s", counts[i], outcomes[i].data());
    std::printf("\n");
}
}  // namespace

int main(int count, char** arguments) {
    const double seconds = count > 1 ? std::atof(arguments[1]) : 10;
    uint64_t number = count > 2 ? std::strtoull(arguments[2], nullptr, 10) : 0;
    const std::string_view printed = count > 3 ? arguments[3] : "wrong";
    const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::map<std::string, Counts> ways;
    Counts all{};
    for (; std::chrono::steady_clock::now() < end; ++number) {
        generator random(number);
        const Listing listing = Writer(random).write();
        const std::string program = wanted(listing);
        std::string message;
        const std::string found = read(listing, random() & 1, message);
        // That a title was left out tells of no step.
        const bool of_prose = std::ranges::any_of(listing.prose, [&](const auto& line) {
            return message.find("it is no step: " + line) != message.npos;
        });
        // A message that names a title or remark as no step does not excuse a changed program,
        // unless it also says "unrecognized". Any other message counts as a warning.
        const bool told =
            message.find("unrecognized") != message.npos || (!message.empty() && !of_prose);
        // The order decides: an empty result is a refusal whatever was wanted, and a listing read
        // correctly counts as read even with a warning. What remains is another program, which is
        // wrong if no message told of it.
        const Outcome outcome = found.empty()      ? refused
                                : found == program ? right
                                : told             ? warned
                                                   : wrong;
        ++all[outcome];
        for (const auto& way : listing.ways) ++ways[way][outcome];
        if (outcomes[outcome] != printed) continue;
        std::printf("Number %llu, %s (%s)\n%s\n%s\nwanted:\n%s\nread:\n%s\n",
                    static_cast<unsigned long long>(number), outcomes[outcome].data(),
                    join(listing.ways, "; ").c_str(), listing.text.c_str(), message.c_str(),
                    program.c_str(), found.c_str());
        // Without an outcome to print, the first wrong listing ends the run. The number seeds the
        // generator, so passing it as FIRST makes the same listing again.
        if (count <= 3) return 1;
    }
    if (count > 3)
        for (const auto& [way, counts] : ways) print(way, counts);
    print("all", all);
    return all[wrong] > 0;
}
