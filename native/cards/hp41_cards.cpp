/*
 * Decides whether a card of the HP-65, HP-67 or HP-97 can go into the open HP-41, explains the
 * answer to the user, and carries it out on request. HP-65 programs use a proof made beforehand
 * with the plugged card reader or, on an HP-41CX without a reader, a direct translation; HP-67/97
 * tracks go through the reader at once. Program offers share one appending step, which is tried on
 * a memory image first and applied at the load. An HP-65 preview hands out a ticket, and loading
 * works out the offer anew and needs the same ticket.
 */
#include "cards/hp41_cards.h"

#include <algorithm>

#include "base/sha256.h"
#include "base/text.h"
#include "cards/card_file.h"
#include "cards/hp41_reader.h"
#include "cards/translation.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/peripherals.h"
#include "engine/modules.h"
#include "hp41/modules.h"
#include "programs/hp41/memory.h"
#include "translation/translate.h"

namespace {

// Registers 00 to 25 make 26, the SIZE that programs from the reader need.
constexpr int reader_port = 4, smallest_size = 26;
constexpr size_t longest_program = 8181;
constexpr const char* merging =
    "Warning: MRG stops with MRG ERR. The reader cannot merge this HP-67/97 program at run time.";
constexpr const char* branching =
    "Warning: An indirect branch with a negative index can stop with NONEXISTENT on the reader.";
constexpr const char* no_reader = "Plug the HP-41 Card Reader into port 4.";
constexpr const char* unreadable = "The card does not contain a readable HP-65 program.";

// Blocked is for what the user can put right, such as SIZE or a missing module; refused is for a
// card that cannot be read or translated.
hp41_card_offer blocked(std::string why) { return {hp41_answer::blocked, std::move(why), {}, {}}; }
hp41_card_offer refused(std::string why) { return {hp41_answer::refused, std::move(why), {}, {}}; }

const plugin_module* reader_of(const qdq_app& app) {
    if (!(qd_capabilities(app) & capability::hp41)) return nullptr;
    const plugin_module* module = plugin_module_get_by_port(*app.machine.sim, reader_port);
    return plugin_module_get_hardware(module) == hardware_card_reader ? module : nullptr;
}

std::string digest_of(const std::string& text) { return sha_256_text(calc_sha_256(text)); }

unsigned last_digits(const std::string& digest) {
    // The last four hexadecimal digits, 0 to 65535: an ending of 01a3 gives 419. The digest must
    // have at least four characters, or `substr` throws.
    return static_cast<unsigned>(parse_integer(digest.substr(digest.size() - 4), 16).value_or(0));
}

// --- The label that the program is found by ---

std::string label_name(const std::string& card) {
    constexpr std::string_view allowed = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcde0123456789%<>$-+*=?/^~";
    constexpr size_t longest = 7;
    std::string name;
    for (const char c : card) {
        if (c == ' ') continue;
        if (allowed.find(c) == allowed.npos) return "";
        name += c;
    }
    // Names that are too long lose their hyphens first and then their leading capitals: MATH-03A1
    // becomes MATH03A1, still eight characters, and then 03A1. A long name of capitals alone ends
    // up empty, and the caller takes a free label instead.
    if (name.size() > longest) std::erase(name, '-');
    const auto is_capital = [](char c) { return c >= 'A' && c <= 'Z'; };
    if (name.size() > longest) name.erase(name.begin(), std::ranges::find_if_not(name, is_capital));
    // On the HP-41 these single letters are local labels, not names that are found across program
    // memory.
    const bool reserved = name.size() == 1 &&
                          std::string_view("ABCDEFGHIJabcde").find(name) != std::string_view::npos;
    return name.size() > longest || reserved ? "" : name;
}

void put_label(hp41_bytes& code, const std::string& name) {
    // The HP-41's form of a global label, with its link left at zero. The third byte is F0 plus
    // the number of bytes after it, which are a zero byte and the name: F7 for a name of six.
    hp41_bytes label{0xC0, 0x00, static_cast<uint8_t>(0xF1 + name.size()), 0x00};
    label.insert(label.end(), name.begin(), name.end());
    code.insert(code.begin(), label.begin(), label.end());
}

// Puts the card's name in front of the program, or another free one.
std::string add_label(const qdq_app& app, const qd_card_entry& entry, unsigned number,
                      hp41_bytes& code) {
    // Falls back to a free CRD label when the card's name is unusable or already taken in the
    // calculator. The label goes into `code` itself, so the size and the room for it must be
    // worked out afterwards.
    std::string name = label_name(entry.shown_name());
    const auto labels = hp41_labels(qd_hp41_all_program_bytes(app));
    if (name.empty() || std::ranges::any_of(labels, [&](const auto& l) { return l.name == name; }))
        name = qd_hp41_free_label(app, "CRD", number & 0xFFFF);
    put_label(code, name);
    return name;
}

// Keys that start parts of it in USER mode: a program with labels F to J has those, too.
const char* entry_keys(hp41_code code) {
    // Goes from instruction to instruction, so that a CF byte inside a text or an operand is not
    // taken for a label. It moves on by at least one byte, since a length of 0 would loop for
    // ever.
    for (size_t at = 0; at + 1 < code.size();
         at += std::max<size_t>(1, instruction_bytes(code, at)))
        if (code[at] == 0xCF && code[at + 1] >= 107 && code[at + 1] <= 111) return "A–J";
    return "A–E";
}

// --- Program memory ---

hp41_change appending(const hp41_bytes& code) {
    // Holds a reference to the code, which must outlive the returned function. The check comes
    // first, so that nothing is appended when it fails.
    return [&code](hp41_ram_image& ram, std::string& message) {
        return check_new_program(ram, code, message) && append_programs(ram, code, message);
    };
}

// Empty when it would go in, or why not.
std::string obstacle_to(const qdq_app& app, const hp41_bytes& code) {
    // The trial runs the same change as the load, on an image read for it, and keeps just the
    // text. The text set first covers an image that could not be read.
    auto ram = hp41_memory(app);
    std::string message = "The calculator's program memory could not be read.";
    return ram && appending(code)(*ram, message) ? "" : message;
}

std::string ticket_of(const qdq_app& app, const std::string& digests, hp41_code code) {
    const auto ram = hp41_memory(app);
    // The load turns an empty ticket down, so unreadable memory cannot lead to a match.
    if (!ram) return "";
    // Takes in the digests, the program, register 13 and the registers from 0xC0 up to the
    // curtain, at most to 0x1FF, so the ticket stops matching when one of them changes. Data
    // registers lie above the curtain and are left out.
    std::string all = digests;
    all.append(code.begin(), code.end());
    const auto add = [&](uint64_t value) {
        for (int byte = 0; byte < 8; ++byte) all += static_cast<char>(value >> 8 * byte & 0xFF);
    };
    add((*ram)[13]);
    for (int address = 0xC0; address < std::min(ram->curtain(), 0x200); ++address)
        add((*ram)[address]);
    return digest_of(all);
}

// --- Cards of the HP-65 ---

// Without a reader: straight to the HP-41CX's own language.
hp41_card_offer offer_translated(const qdq_app& app, const qd_card_library& library,
                                 const qd_card_entry& entry) {
    if (qd_active_model(app) != "41cx" || !entry.hp65) return blocked(no_reader);
    const auto program = qd_card_hp65_read_program(library, entry);
    if (!program) return refused(unreadable);
    const std::string digest = qd_program_translation_digest(*program);
    const std::string label = qd_hp41_free_label(app, "CRD", last_digits(digest));
    translation_report report;
    auto made = qd_program_translate_hp41(*program, label, {}, report);
    if (!made) return blocked(no_reader + (report.message.empty() ? "" : " " + report.message));
    const auto room = qd_hp41_room_for(app, made->bytes.size());
    // SIZE is tested before the free bytes, and the trial comes last, so the user gets the exact
    // number to change where one is known.
    if (!room || room->size < made->registers)
        return blocked(
            format_text("Set SIZE %03d or higher before loading the card.", made->registers));
    if (room->registers_needed > 0)
        return blocked(format_text("The translated card needs %zu bytes and %d are free.",
                                   made->bytes.size(), room->free_bytes));
    if (auto why = obstacle_to(app, made->bytes); !why.empty()) return blocked(std::move(why));
    const char* name = label.c_str();
    // Items between braces are evaluated from left to right, so the bytes are counted and hashed
    // before the last item moves them away.
    return {hp41_answer::ready,
            format_text("Append the translated HP-65 program (%zu bytes). Run with XEQ \"%s\". For "
                        "letter entries, position with GTO \"%s\" and use XEQ 10–14 for A–E. %s",
                        made->bytes.size(), name, name, made->notes.c_str()),
            ticket_of(app, digest, made->bytes), std::move(made->bytes)};
}

hp41_card_offer offer_hp65(const qdq_app& app, const qd_card_library& library,
                           const qd_card_entry& entry, const hp41_card_proof* proof) {
    const plugin_module* reader = reader_of(app);
    if (!reader) return offer_translated(app, library, entry);
    const auto text = read_hp65_card(qd_card_data_path(library, entry));
    if (!text) return refused(unreadable);
    if (!proof) return blocked("Validate this card on the current calculator first.");
    // An empty code marks a failed proof, which brings its own answer with it.
    if (proof->code.empty()) return proof->failure;
    const std::string digest = digest_of(*text);
    // The translation comes from the proof that `qd_card_hp41_prove` made and is not worked out
    // again here. A changed card text or another reader gives another digest, and then a new proof
    // is needed.
    if (proof->card != digest || proof->reader != reader->digest)
        return blocked("Validate this card on the current calculator first.");
    if (proof->code.size() > longest_program)
        return refused("The card reader result could not be read.");

    // A copy, since the label is put in front of it and the caller's proof must stay as it was for
    // the load.
    hp41_bytes code = proof->code;
    const std::string keys = entry_keys(code);
    const std::string label = add_label(app, entry, last_digits(digest), code);
    const auto room = qd_hp41_room_for(app, code.size());
    if (!room || room->size < smallest_size)
        return blocked("Set SIZE 026 or higher before loading the card.");
    if (room->registers_needed > 0)
        return blocked(
            format_text("The program needs %zu bytes and %d are free. Make room while "
                        "keeping SIZE at least 026.",
                        code.size(), room->free_bytes));
    if (auto why = obstacle_to(app, code); !why.empty()) return blocked(std::move(why));
    return {hp41_answer::ready,
            format_text("Append an HP-41 program (%zu bytes, %d free). An open program gets an END "
                        "first. Keep SIZE at 026 or higher. Running this program can change "
                        "registers 00–25 and flags. To use it, GTO \"%s\", turn on USER, and press "
                        "%s.\n\n%s",
                        code.size(), room->free_bytes, label.c_str(), keys.c_str(),
                        library.user(entry) ? "Your own card: its answers have not been checked."
                                            : "This card has not been tested on the HP-41."),
            ticket_of(app, digest + reader->digest, code), std::move(code)};
}

// --- Cards of the HP-67 and HP-97 ---

std::string without_side(const std::string& name) {
    // MA-03A-2 becomes MA-03A. Names of two characters or fewer stay whole, so cutting the mark
    // leaves at least one character.
    if (name.size() <= 2) return name;
    const std::string_view end = std::string_view(name).substr(name.size() - 2);
    const bool side = end == "-1" || end == "-2" || end == "_1" || end == "_2";
    return name.substr(0, name.size() - (side ? 2 : 0));
}

std::optional<crc_card> track_of(const qd_card_library& library, const qd_card_entry& entry) {
    const std::string path = qd_card_data_path(library, entry);
    const auto card = path.empty() ? std::nullopt : qd_magcard_read(path);
    return card ? std::optional(card->side) : std::nullopt;
}

std::optional<crc_card> program_partner(const qd_card_library& library, const qd_card_entry& entry,
                                        track_kind wanted) {
    const std::string id = without_side(entry.id), name = without_side(entry.shown_name());
    for (const auto& other : library.entries) {
        if (&other == &entry || other.hp65 != entry.hp65 || other.pac != entry.pac) continue;
        const bool same_id = without_side(other.id) == id;
        const bool same_name = without_side(other.shown_name()) == name;
        const std::string& first = entry.first_track;
        // Side 2 is found by an id or a name that is the same without its side mark. When side 1
        // is wanted and the entry names its first track, that id alone counts and a like name does
        // not.
        const bool matches = wanted == track_kind::program_2 ? same_id || same_name
                             : first.empty()                 ? same_id || same_name
                                                             : other.id == first;
        if (!matches) continue;
        const auto track = track_of(library, other);
        // A like name is not enough: the track must be readable and be the wanted side. Otherwise
        // the search goes on, and the first that fits is taken.
        if (track && kind_of(*track) == wanted) return track;
    }
    return std::nullopt;
}

// What the HP-67 would set when it reads the card.
std::string setup_of(const crc_card& side) {
    // The first word holds the format in bits 0 to 7, the digits in 8 to 11, the angle in 12 to
    // 15, and flags 3, 2, 1 and 0 in bits 16 to 19. So 0x80222 reads as DEG, FIX 2, SF 00, CF 01,
    // CF 02.
    const uint32_t word = side.words[0];
    const uint32_t kind = word & 0xFF, digits = word >> 8 & 15, angle = word >> 12 & 15;
    const char* format = kind == 0x22 ? "FIX" : kind == 0 ? "SCI" : kind == 0x40 ? "ENG" : "";
    constexpr const char* angles[] = {"DEG, ", "RAD, ", "GRAD, "};
    const auto flag = [&](int bit) { return word >> bit & 1 ? "SF" : "CF"; };
    return format_text(" Card setup: %s%s%s 00, %s 01, %s 02.%s", angle < 3 ? angles[angle] : "",
                       *format && digits <= 9 ? format_text("%s %u, ", format, digits).c_str() : "",
                       flag(19), flag(18), flag(17),
                       word >> 16 & 1 ? " The original card has flag 3 set." : "");
}

// Cards of the HP-67's application pacs whose examples the reader's translation gets wrong.
struct KnownCard {
    const char *sides[2], *warning;
};
constexpr KnownCard known_cards[] = {
    {{"MA-03A.xml", "MA-03A-2.xml"},
     "Warning: The worked conversion gives 2,236 instead of 65,472 on the reader."},
    {{"GM-06A.xml", "GM-06A-2.xml"},
     "Warning: The worked game gives 18.62 instead of 5.62 on the reader."},
};

std::string warning_about(const std::string& file, const hp67_features& features) {
    // Gives one warning at most: merging goes before a known wrong example. Known cards are
    // matched by their exact file name, for either side.
    if (features.merges) return merging;
    for (const auto& [sides, warning] : known_cards)
        if (std::ranges::find(sides, file) != std::end(sides)) return warning;
    return "";
}

struct ReadTracks {
    std::vector<crc_card> tracks;
    hp41_bytes code;
    hp67_features features;
};

std::optional<ReadTracks> read_program(const qdq_app& app, const qd_card_library& library,
                                       const qd_card_entry& entry, const crc_card& side,
                                       std::string& message) {
    ReadTracks read{{side}, {}, {}};
    const bool second = kind_of(side) == track_kind::program_2;
    if (second) {
        const auto first = program_partner(library, entry, track_kind::program_1);
        if (!first) {
            message =
                "The 82104A needs a matching side 1. It cannot merge HP-67/97 program tracks "
                "into a program already in memory.";
            return std::nullopt;
        }
        // The reader gets side 1 first, even if the user chose side 2.
        read.tracks.insert(read.tracks.begin(), *first);
    }
    translation_report report;
    // Uses `read.tracks` as it is at the time of the call, so the second run includes the track
    // added in between.
    const auto through_reader = [&] {
        read.code = qd_hp41_card_program(app, read.tracks, report, &read.features);
    };
    through_reader();
    // The need for side 2 is told from the start of the reader's message, so this test depends on
    // that wording. A track that translates by itself does not look for a partner.
    if (read.code.empty() && !second && report.message.starts_with("Insert card side 2"))
        if (const auto other = program_partner(library, entry, track_kind::program_2)) {
            read.tracks.push_back(*other);
            report = {};
            through_reader();
        }
    message = report.message;
    return read.code.empty() ? std::nullopt : std::optional(std::move(read));
}

// Through the reader of the user's calculator, or a copy of it.
hp41_card_offer offer_hp67(qdq_app& app, const qd_card_library& library, const qd_card_entry& entry,
                           bool apply) {
    if (!reader_of(app)) return blocked(no_reader);
    const auto side = track_of(library, entry);
    if (!side) return refused("Could not read this card side.");
    const auto room = qd_hp41_room_for(app, 0);
    const bool small = !room || room->size < smallest_size;
    const track_kind kind = kind_of(*side);
    if (kind == track_kind::data_1 || kind == track_kind::data_2) {
        translation_report report;
        const bool done = qd_hp41_card_data(app, *side, apply, report);
        // SIZE matters here just when the card failed: below 26 the answer is blocked, which the
        // user can put right, instead of refused.
        return {done    ? hp41_answer::ready
                : small ? hp41_answer::blocked
                        : hp41_answer::refused,
                report.message,
                {},
                {}};
    }
    if (kind != track_kind::program_1 && kind != track_kind::program_2)
        return refused("Could not read this card side.");
    // From here on `room` holds a value, since a missing one counts as small.
    if (small) return blocked("Set SIZE 026 or higher before reading a 67/97 program card.");
    std::string message;
    auto read = read_program(app, library, entry, *side, message);
    if (!read) return refused(std::move(message));

    hp41_bytes& code = read->code;
    const std::string keys = entry_keys(code);
    // The number for a free label comes from side 1, which stands first whichever side was chosen,
    // so both sides ask for the same one.
    const std::string label = add_label(app, entry, read->tracks.front().words[33], code);
    if (!obstacle_to(app, code).empty())
        return blocked(
            format_text("The program needs %zu bytes and %d are free. Remove programs or "
                        "reduce SIZE to at least 026.",
                        code.size(), room->free_bytes));
    const size_t tracks = read->tracks.size();
    const char* many = tracks == 1 ? "" : "s";
    const std::string setup = setup_of(read->tracks.front());
    const std::string warning = warning_about(entry.file, read->features);
    const std::string indirect =
        read->features.indirect_branch ? std::string("\n") + branching : "";
    // A preview ends here, with the code and no ticket. The load reads the tracks again and makes
    // the same checks before it writes.
    if (!apply)
        return {hp41_answer::ready,
                warning + (warning.empty() ? "" : "\n\n") +
                    format_text("Append %zu bytes from %zu track%s (%d free). Keep SIZE at 026 or "
                                "higher. GTO \"%s\", turn on USER, and press %s.",
                                code.size(), tracks, many, room->free_bytes, label.c_str(),
                                keys.c_str()) +
                    setup + indirect,
                {},
                std::move(code)};
    if (!change_hp41_memory(app, appending(code), message)) return blocked(std::move(message));
    return {hp41_answer::ready,
            format_text("The 82104A read %zu track%s and appended the program. Position with GTO "
                        "\"%s\".",
                        tracks, many, label.c_str()) +
                setup + (warning.empty() ? "" : "\n") + warning + indirect,
            {},
            {}};
}

}  // namespace

// Records the HP-65 program on cards with an HP-67, or else an HP-97, and lets the calculator's
// own reader translate them. The two digests are set before those steps, so a proof that fails
// later still tells which card and reader it was for.
hp41_card_proof qd_card_hp41_prove(const qdq_app& app, const std::string& card_path) {
    hp41_card_proof proof;
    const auto failed = [&](hp41_card_offer why) {
        proof.failure = std::move(why);
        return proof;
    };
    const plugin_module* reader = reader_of(app);
    if (!reader) return failed(blocked(no_reader));
    const auto text = read_hp65_card(card_path);
    if (!text) return failed(refused(unreadable));
    proof.card = digest_of(*text);
    proof.reader = reader->digest;
    auto source = qd_hp41_card_open_model("67");
    if (!source) source = qd_hp41_card_open_model("97");
    if (!source)
        return failed(
            blocked("An HP-67 or HP-97 is needed among the calculators to record the program."));
    translation_report report;
    const auto program = qd_hp65_card_preflight(*text, qd_active_model(*source), 0, report);
    if (!program) return failed(refused(report.message));
    const auto cards = qd_magcard_stamp_program(*source, *program, report);
    if (!cards.empty()) proof.code = qd_hp41_card_program(app, cards, report);
    // Covers both a recording that gave no cards and a reader that gave no code. The steps share
    // one report, so its message can come from either.
    if (proof.code.empty())
        return failed(
            refused("The HP-41 card reader could not translate this program. " + report.message));
    return proof;
}

std::optional<hp41_plan> qd_card_hp41_plan(const qdq_app& app, const qd_program& program,
                                           unsigned number) {
    if (!reader_of(app)) return std::nullopt;
    translation_report report;
    hp67_features features;
    const auto cards = qd_hp41_card_record_listing(program, report);
    hp41_plan plan;
    // A listing that cannot be recorded gives no cards, so the code stays empty and there is no
    // plan. The reason in the report is not handed on.
    if (!cards.empty()) plan.code = qd_hp41_card_program(app, cards, report, &features);
    if (plan.code.empty()) return std::nullopt;
    plan.size = smallest_size;
    plan.label = qd_hp41_free_label(app, "CRD", number);
    // The label is put in after the translation, so the plan's code is longer than what the reader
    // gave.
    put_label(plan.code, plan.label);
    plan.notes = format_text(
        "Translated by the 82104A from %zu card track%s. A–E storage becomes R20–R24 and I becomes "
        "R25. For a letter-driven example, position with GTO \"%s\". USER mode gives A–E and "
        "shifted "
        "a–e. For repeated letter labels, use XEQ 10–14 for A–E and XEQ 15–19 for a–e with USER "
        "off. "
        "Some examples need a starting flag or display setting.",
        cards.size(), cards.size() == 1 ? "" : "s", plan.label.c_str());
    const std::pair<bool, const char*> more[] = {
        {features.prints,
         "Printing uses the HP-41 printer. 7PRTX may reformat the last keyed number."},
        {features.writes_data,
         "WDTA writes HP-41 data tracks. Record a blank track at each prompt."},
        {features.merges, merging},
        {features.indirect_branch, branching}};
    for (const auto& [applies, note] : more)
        if (applies) plan.notes += std::string("\n") + note;
    return plan;
}

std::string qd_card_hp41_environment(const qdq_app& app) {
    const plugin_module* reader = reader_of(app);
    const auto room = qd_hp41_room_for(app, 0);
    // Without a reader, the CX alone has a way to take a card. Otherwise the text joins model,
    // reader digest, SIZE and free bytes, so equal texts mean that these four are the same.
    if (!room || (!reader && qd_active_model(app) != "41cx")) return "";
    return format_text("%s %s %d %d", qd_active_model(app).c_str(),
                       reader ? reader->digest.c_str() : "", room->size, room->free_bytes);
}

bool qd_card_hp41_is_program(const qd_card_library& library, const qd_card_entry& entry) {
    // An HP-65 card counts as a program without a look at its file; for the others the kind of
    // track has to be read from it.
    if (entry.hp65) return true;
    const auto side = track_of(library, entry);
    return side &&
           (kind_of(*side) == track_kind::program_1 || kind_of(*side) == track_kind::program_2);
}

hp41_card_offer qd_card_hp41_preview(qdq_app& app, const qd_card_library& library,
                                     const qd_card_entry& entry, const hp41_card_proof* proof) {
    return entry.hp65 ? offer_hp65(app, library, entry, proof)
                      : offer_hp67(app, library, entry, false);
}

bool qd_card_hp41_load(qdq_app& app, const qd_card_library& library, const qd_card_entry& entry,
                       const hp41_card_proof* proof, const std::string& ticket,
                       std::string& message) {
    if (!entry.hp65) {
        // The preview runs the same function with the flag off, so both go through the same
        // checks.
        const auto done = offer_hp67(app, library, entry, true);
        message = done.message;
        return done.answer == hp41_answer::ready;
    }
    // The offer is worked out again from the present card and memory. An equal ticket shows that
    // the program and the registers it covers are those of the preview.
    const auto offer = offer_hp65(app, library, entry, proof);
    message = offer.message;
    if (offer.answer != hp41_answer::ready) return false;
    // Set before the test, so that it stands when the ticket is empty or differs.
    message = "The card, reader or program memory changed. Preview the translation again.";
    if (ticket.empty() || ticket != offer.ticket) return false;
    if (!change_hp41_memory(app, appending(offer.code), message)) return false;
    message = "Translated card appended to program memory.";
    if (entry.title.find("Random Number") != std::string::npos)
        message += " The random number sequence can differ for the same seed.";
    return true;
}
