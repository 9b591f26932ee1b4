// Reads damaged files of magnetic cards and of their collections, and paints what is accepted.
//
//   fuzz_card_files SECONDS [FIRST]   tries the inputs from number FIRST on
//
// The sanitizers end the program at a fault; the number of its input was printed last.
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <random>

#include "cards/card_file.h"
#include "cards/library.h"
#include "cards/library_card.h"
#include "cards/picture/card.h"
#include "cards/slot_picture.h"

namespace {

using Clock = std::chrono::steady_clock;

// The numbers depend on the seed alone, so a seed is enough to name an input.
struct Random {
    std::mt19937 numbers;
    // Gives 0 to end - 1. The end must be at least 1, as the remainder by 0 is undefined.
    int below(int end) { return static_cast<int>(numbers() % static_cast<unsigned>(end)); }
    // The text must not be empty, for the same reason.
    size_t place_in(const std::string& text) { return size_t(below(int(text.size()))); }
};

// The line feed comes first because the number of the input stands on an unfinished line. The
// flush is needed because abort need not write out what is buffered.
[[noreturn]] void fault(const char* what) {
    std::printf("\n%s\n", what);
    std::fflush(stdout);
    std::abort();
}

// Fragments that single changed bytes would hardly ever form: openings of markup without their
// ends, a number too large for a double, the smallest 32-bit integer, bytes that are not valid
// UTF-8, and a hexadecimal prefix without digits.
const std::string pieces[] = {"\\\\",
                              "\\mid{",
                              "\\boxall{",
                              "\\dot{",
                              "^{",
                              "_{",
                              "}",
                              "\\sqrt{",
                              "|",
                              "; f: ",
                              "−",
                              "≷",
                              "-2147483648",
                              "-1",
                              "winding ",
                              "graphic ",
                              "[",
                              "\n",
                              "\r",
                              "\t",
                              "&#10;",
                              "<![CDATA[",
                              "\xED\xA0\x80",
                              "1e999",
                              "M",
                              "C",
                              "Z",
                              "0x"};

// Makes 0 to 6 changes to its own copy, so now and then the text stays intact. It stops when
// nothing is left, since place_in needs a byte to choose.
std::string damaged(std::string bytes, Random& random) {
    for (int count = random.below(7); count > 0 && !bytes.empty(); --count) {
        const size_t at = random.place_in(bytes), length = size_t(random.below(40));
        switch (random.below(5)) {
            case 0:
                bytes[at] = static_cast<char>(random.below(256));
                break;
            case 1:
                // A digit in place of a byte often leaves a number a number, with another value.
                bytes[at] = static_cast<char>('0' + random.below(10));
                break;
            case 2:
                // The length may run past the end; erase and substr stop there.
                bytes.erase(at, length);
                break;
            case 3:
                // substr makes a copy before insert moves the bytes, so a text can be inserted
                // into itself.
                bytes.insert(at, bytes.substr(random.place_in(bytes), length));
                break;
            default:
                bytes.insert(at, pieces[random.below(int(std::size(pieces)))]);
        }
    }
    return bytes;
}

// A raw string, so the backslashes reach the reader as they stand here.
const std::string artwork = R"([card]
template: hp65
layout: reversible
tab-1: intact
rotate: 180
band-from: 4000
col-a: 1400
col-pitch: 1700
star: yes
title-color: gold
id-right: 8800
label-room: 1500
lettering: ee2
edge: EDGE
id: GA-17A
title: A title\\of two lines
turned: turned
f: \mid{a}b|x^{2}|\dot{x}||√x
n: \boxall{a\\b}|x_{1}|\sqrt{y}|÷|a→b
code: 799
pac: 24
card: 39
graphic: title gold M 100 100 L 900 100 L 500 300 Z
graphic: figure B gold winding M 2000 600 C 2100 500 2200 500 2300 600 L 2000 900 Z
legend: gold 100 800 200 text
legend: graphic ink 2000 800 150 x^{2}
)";

// The two literals join to one element, and the space at the end of the first parts two
// attributes. The line feed in B is written as a reference because XML turns a bare one in an
// attribute into a space.
constexpr const char* band =
    R"(<card-slot model="67" pac="p" id="i" file="f" name="n" side="2" clipped="1" labelled="1" )"
    R"(title="Title" A="SIN; f: ASIN" B="a&#10;b" C="" D="" E="x"/>)";

std::string magnetic_card() {
    std::string text =
        "<?xml version=\"1.0\"?>\n<magcard version=\"1.0\" word-size=\"28\" word-count=\"34\" "
        "write-protect=\"1\">\n";
    // 34 words, as word-count says, each of seven hexadecimal digits, which are the 28 bits of
    // word-size.
    for (int i = 0; i < 34; ++i) text += "  <word>3abcdef</word>\n";
    return text + band + "\n</magcard>\n";
}

const std::string program =
    std::string("PROG 3\n23\n012: 35  01\n24\nCARD QD-LABEL\n") + band + "\n";

// The second card names the first by its id, A-1, as its first track. Damage to either place
// breaks the reference.
const std::string manifest = R"(<library version="1" media="user"><pac id="p" name="HP-67 Pac"/>
<card kind="hp67-xml"><pac>p</pac><id>A-1</id><title>T</title><file>a</file>
<provenance>x</provenance><steps>224</steps><label key="A">a; f: b</label></card>
<card angle="rad" start="resume"><pac>p</pac><id>B</id><name>n</name><title>T</title>
<file>b</file><provenance>x</provenance><first-track>A-1</first-track></card></library>)";

// Runs the painting functions on a card that a reader has accepted. The picture has at least one
// pixel each way, but the numbers for the strip are drawn without regard to its size.
void paint(const qd_card_vector& card, Random& random) {
    Picture picture(1 + random.below(400), 1 + random.below(70));
    qd_card_vector_paint(card, picture, random.below(2) ? 0xFF123456 : 0);
    qd_card_vector_paint_key(card, random.below(6), picture);
    qd_card_vector_paint_strip(card, picture, random.below(60), random.below(80));

    // An outline of 0 to 7 points, so it may enclose nothing. The points may lie on the far edges,
    // and x even up to 0.75 beyond the width.
    qd_card_polygon window;
    window.on_stock = random.below(2);
    for (int count = random.below(8); count > 0; --count)
        window.points.push_back({random.below(picture.width + 1) + 0.25 * random.below(4),
                                 double(random.below(picture.height + 1))});
    CardHolder holder;
    holder.handheld = random.below(2);
    // Null in one case of three. Otherwise it points to the local outline, which lives until the
    // call below has returned.
    holder.window = random.below(3) ? &window : nullptr;
    holder.key_a = random.below(picture.width);
    // Drawn apart from key_a, so the two may coincide or stand in reverse order.
    holder.key_e = random.below(picture.width + 1);
    qd_card_vector_inserted_in_holder(card, picture, holder);
}

struct Fuzz {
    // mkdtemp replaces the six X in place and wants them at the end of the name, so the slash is
    // added afterwards.
    Fuzz() : folder(std::filesystem::temp_directory_path() / "card-files-XXXXXX") {
        if (!mkdtemp(folder.data())) fault("no folder");
        folder += '/';
    }
    // abort runs no destructors, so after a fault the folder remains with the last files in it.
    ~Fuzz() { std::filesystem::remove_all(folder); }
    // The stream is closed at the end of its statement, so the file is complete when the caller
    // gets its path.
    std::string write(const char* name, const std::string& bytes) const {
        std::ofstream(folder + name, std::ios::binary) << bytes;
        return folder + name;
    }

    void artworks(Random& random) const {
        auto card = qd_card_vector_read(damaged(artwork, random));
        if (!card) return;
        card->source_hp65 = random.below(2);
        card->from_slot = random.below(2);
        // The flag can be taken away here, but it is not given to a card that was read without it.
        card->hp65 = card->hp65 && random.below(2);
        paint(*card, random);
    }
    // What is accepted comes back as it was from a file of its own.
    void cards(Random& random) const {
        if (const auto card = qd_magcard_read(write("a", damaged(magnetic_card(), random)))) {
            qd_magcard_write(folder + "b", card->side, card->band ? &*card->band : nullptr, "67");
            const auto again = qd_magcard_read(folder + "b");
            // Whether the file could be read at all is asked first, because the other two
            // conditions look into the result.
            if (!again || again->band != card->band ||
                !std::ranges::equal(again->side.words, card->side.words))
                fault("a magnetic card changes in its file");
            if (card->band) paint(qd_card_vector_slot(*card->band, random.below(2)), random);
        }
        if (const auto card = qd_hp65_card_file(write("a", damaged(program, random)))) {
            // The listing is replaced by an empty program on purpose of the comparison, which is
            // about the band alone.
            qd_hp65_card_file_write(folder + "b", "PROG 0\n", card->band ? &*card->band : nullptr);
            const auto again = qd_hp65_card_file(folder + "b");
            if (!again || again->band != card->band) fault("lettering changes in its file");
        }
    }
    void collections(Random& random) const {
        std::string error;
        auto library =
            qd_card_library_open(write("manifest.xml", damaged(manifest, random)), error);
        if (!library) return;
        for (const auto& entry : library->entries)
            paint(qd_card_entry_picture(*library, entry), random);
        // Writes the library's own text over the damaged manifest and opens that. The number of
        // entries is compared, not what they contain.
        const auto again =
            qd_card_library_open(write("manifest.xml", qd_card_library_text(*library)), error);
        if (!again || again->entries.size() != library->entries.size())
            fault("a collection changes in its file");
    }

    // Ends with a slash once the constructor is done, so file names are simply appended.
    std::string folder;
};

}  // namespace

int main(int count, char** arguments) {
    if (count < 2) return 1;
    const auto end = Clock::now() + std::chrono::seconds(atoi(arguments[1]));
    const Fuzz fuzz;
    unsigned number = count > 2 ? static_cast<unsigned>(atoi(arguments[2])) : 0;
    for (; Clock::now() < end; ++number) {
        // Printed and flushed before the work begins, so that the number is visible if the input
        // ends the program.
        std::printf("\r%u", number);
        std::fflush(stdout);
        // The number is the seed, so giving it as FIRST starts with the same input again.
        Random random{std::mt19937(number)};
        const clock_t begin = clock();  // of this process, however busy the computer is
        fuzz.artworks(random);
        fuzz.cards(random);
        fuzz.collections(random);
        // The division drops fractions, so the limit is five full seconds of processor time for
        // the three tests of one input together.
        if ((clock() - begin) / CLOCKS_PER_SEC >= 5) fault("it takes too long");
    }
    std::printf("\n");
}
