// Reads damaged listings of every kind, and HP-41 code. Whatever is accepted must be written and
// read again as itself.
//
//   fuzz_listing SECONDS [FIRST]   tries the inputs from number FIRST on
//
// The sanitizers end the program at a fault; the number of its input was printed last.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>

#include "base/words.h"
#include "listing/catalog.h"
#include "listing/formats/formats.h"
#include "listing/hp41/assembler.h"
#include "listing/hp41/disassembler.h"
#include "listing/hp41/encoder.h"
#include "listing/notes.h"
#include "listing/profiles.h"
#include "listing/reader.h"
#include "listing/text.h"
#include "listing/writer.h"

namespace {
using generator = std::mt19937_64;

// The container must not be empty, since its size is the divisor. The result refers into the
// container, so a temporary one may be used only within the same expression.
template <class Container>
const auto& any(const Container& from, generator& random) {
    return from[random() % std::size(from)];
}

// What files of all kinds are made of.
constexpr const char* pieces[] = {"# model: ",
                                  "model: ",
                                  "#! 15C under NutEm/PC\n",
                                  "HP67\nPROGRAM 1\nNAME A\n",
                                  "PROG 3\n",
                                  "END\n",
                                  "CARD 1\n",
                                  "HELP 2\n",
                                  "{\"ID\": \"15C\", \"PRG\": {\"000\": \"\", \"001\": \"",
                                  "\"}}",
                                  "|",
                                  "\n",
                                  "\t",
                                  ", ",
                                  " { ",
                                  " } ",
                                  "# slot: B\n",
                                  "# card: hp65\n",
                                  "# card.help: \"a\\u00e4\"\n",
                                  "001 ",
                                  "12: ",
                                  "B-003 ",
                                  "LBL \"",
                                  "BYTES C0 00 ",
                                  "XEQ IND ",
                                  "|-\"A\"",
                                  "1.5 E-3",
                                  " ; ",
                                  " u",
                                  "\xE2\x86",
                                  "\xFF\xFE",
                                  "\"",
                                  "\\",
                                  "title: ",
                                  "TEST ",
                                  "DATA\n",
                                  "-14",
                                  ".1",
                                  "(i)",
                                  "x<>"};

// Writes a random program of up to eleven steps in one of the formats of its model, then makes up
// to five changes to the text. Starting from a real listing lets some inputs get far into the
// readers.
std::string damaged_listing(generator& random) {
    const auto models = qd_program_list_models();
    const std::string& model = any(models, random);
    const auto& catalog = qd_progmem_mnemonic_catalog(model);
    qd_program program;
    program.model = model;
    // The steps come from the catalog of the same model, so before the damage the program holds
    // nothing foreign to it.
    for (size_t count = random() % 12; count > 0; --count)
        program.steps.push_back(any(catalog, random));
    std::string text;
    const auto formats = qd_program_formats(model);
    std::string error;
    // If the chosen format cannot express the program, the plain listing takes its place, and an
    // empty text if that fails too. The damage below then builds on nothing but the inserted
    // pieces.
    text = qd_format_listing(any(formats, random).id, program, error)
               .value_or(qd_listing_text(program).value_or(""));
    for (size_t changes = random() % 6; changes > 0; --changes) {
        // The position may be the very end, which insert, erase and substr all allow. This also
        // makes an empty text work: its only position is 0.
        const size_t at = random() % (text.size() + 1);
        switch (random() % 4) {
            case 0:
                text.insert(at, any(pieces, random));
                break;
            case 1:
                text.erase(at, random() % 9);
                break;
            case 2:
                text.insert(at, 1, static_cast<char>(random() & 0xFF));
                break;
            default:
                // The copied part is a string of its own before insert begins, so it may overlap
                // the place where it goes.
                text.insert(at, text.substr(random() % (text.size() + 1), random() % 40));
                break;
        }
    }
    return text;
}

void check(bool good, const char* what, const std::string& text) {
    if (good) return;
    std::printf("%s:\n%s\n", what, text.c_str());
    std::abort();
}

// Reads a damaged listing, writes the program that came out and reads that again. The steps are
// compared by their codes, not the texts, since the damaged text may well spell a step differently
// from the writer.
void try_listing(generator& random) {
    const std::string text = damaged_listing(random);
    const auto models = qd_program_list_models();
    std::string error;
    std::vector<std::string> errors;
    // The results of these two calls are dropped: they only have to get through the text without a
    // fault.
    qd_listing_notes_read(text, error);
    qd_program_parse(text, error);
    // Half of the time a random model is suggested, which need not be the one of the listing, and
    // half of the time no list of errors is given. The two choices are independent, so all four
    // combinations occur.
    const auto program = qd_program_read_listing(text, random() & 1 ? any(models, random) : "",
                                                 true, error, random() & 1 ? &errors : nullptr);
    // A program whose model has an empty catalog is not held to the round trip.
    if (!program || qd_progmem_mnemonic_catalog(program->model).empty()) return;
    const auto written = qd_listing_text(*program);
    check(written.has_value(), "not written", text);
    // No model is suggested this time, so the written listing itself must say enough to be read
    // correctly.
    const auto again = qd_program_read_listing(*written, "", true, error);
    check(again && again->steps.size() == program->steps.size(), error.c_str(),
          text + "\n" + *written);
    // again can be used without a test, and with the same index as program, only because the check
    // above aborts on a refusal or on different counts.
    for (size_t i = 0; i < again->steps.size(); ++i)
        check(again->steps[i].codes == program->steps[i].codes, "another step",
              text + "\n" + *written);
}

// Goes from text to code, to a listing and back to code. The bytes put in between reach the
// disassembler with sequences that the assembler might never produce.
void try_hp41(generator& random) {
    std::string text, message;
    // A space instead of a line end joins a command to what follows, which may then be taken as
    // its operand.
    for (size_t count = random() % 12; count > 0; --count)
        text += (random() & 1 ? any(hp41_commands(), random).name : any(pieces, random)) +
                (random() & 1 ? "\n" : " ");
    std::vector<std::string> errors;
    qd_hp41_assemble_editor(text, message, &errors);
    // If the text is refused, code stays empty and consists only of the random bytes added below,
    // so the disassembler is tried in any case.
    hp41_bytes code;
    if (const auto assembled = qd_hp41_assemble(text, message)) code = assembled->bytes;
    // The divisor is one more than the size, so a byte can also go to the end, or into empty code.
    for (size_t changes = random() % 8; changes > 0; --changes)
        code.insert(code.begin() + static_cast<long>(random() % (code.size() + 1)),
                    static_cast<uint8_t>(random() & 0xFF));
    // Comes before the refusal below, so the editor's variant meets every code, also one that gets
    // no listing.
    qd_hp41_disassemble_editor(code, {random() % 9, (random() & 1) != 0});
    const auto listing = qd_hp41_disassemble(code);
    if (!listing) return;
    const auto again = qd_hp41_assemble(*listing, message);
    // The new code may be longer, but must begin with the old: 10 bytes may come back as 12 if the
    // first 10 agree. The size is compared first, since std::equal would otherwise read past the
    // end of a shorter result.
    check(again && again->bytes.size() >= code.size() &&
              std::equal(code.begin(), code.end(), again->bytes.begin()),
          "other bytes", hexadecimal(code) + "\n" + *listing);
}
}  // namespace

int main(int count, char** arguments) {
    const double seconds = count > 1 ? std::atof(arguments[1]) : 10;
    uint64_t number = count > 2 ? std::strtoull(arguments[2], nullptr, 10) : 0;
    const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
    // Each line leaves the buffer at once, so the last number and the text printed by check are
    // not lost when abort ends the program.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    for (; std::chrono::steady_clock::now() < end; ++number) {
        // A new generator for each number makes an input independent of those before it, so a run
        // can begin at any number and meet the same inputs.
        generator random(number);
        // Without FIRST the last number shown only narrows a fault down to ten thousand inputs;
        // starting again from it shows each one.
        if (count > 2 || number % 10000 == 0)
            std::printf("%llu\n", static_cast<unsigned long long>(number));
        if (random() & 1)
            try_listing(random);
        else
            try_hp41(random);
    }
    std::printf("%llu inputs\n", static_cast<unsigned long long>(number));
}
