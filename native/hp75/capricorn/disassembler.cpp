/*
 * Turns Capricorn machine code into text, one row for each call, with the row's bytes, its effect
 * on the flow and the address where the code goes on. The state passed in carries the register
 * pointers ARP and DRP and the number of argument words still due, so rows must be read in order
 * with the same state. A reader serves one row: it joins pointer instructions to the operation
 * that uses them, then decodes the opcode by octal ranges. Addresses follow from the number of
 * bytes taken so far, which makes the order of reading matter.
 */
#include "hp75/capricorn/disassembler.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "base/text.h"

namespace {

// Each name serves two opcodes from 0200 on, the even one for a byte and the odd one for several.
// The last two, OR and XR, start at 0224 and take a second register.
constexpr const char* one_register[] = {"EL", "ER", "LL", "LR", "IC", "DC",
                                        "TC", "NC", "TS", "CL", "OR", "XR"};
constexpr const char* no_operand[] = {"BIN", "BCD", "SAD", "DCE", "ICE", "CLE", "RTN", "PAD"};
constexpr const char* jumps[] = {"JMP", "JNO", "JOD", "JEV", "JNG", "JPS", "JNZ", "JZR",
                                 "JEN", "JEZ", "JNC", "JCY", "JLZ", "JLN", "JRZ", "JRN"};

enum class operand { a_register, literal, address, indexed };
struct mode {
    operand kind;
    const char* suffix;
};
// By bits 2 to 4 of the opcode.
constexpr mode load_modes[] = {
    {operand::a_register, ""},  {operand::a_register, "D"}, {operand::literal, ""},
    {operand::a_register, "I"}, {operand::address, "D"},    {operand::indexed, "D"},
    {operand::address, "I"},    {operand::indexed, "I"},
};
// The rows come in equal pairs because bit 2 belongs to the choice between CM, AD, SB and AN; only
// bits 3 and 4 tell the mode.
constexpr mode arithmetic_modes[] = {
    {operand::a_register, ""},  {operand::a_register, ""},  {operand::literal, ""},
    {operand::literal, ""},     {operand::address, "D"},    {operand::address, "D"},
    {operand::a_register, "D"}, {operand::a_register, "D"},
};

mode mode_of(uint8_t opcode) {
    const size_t row = opcode >> 2 & 7;
    return opcode < 0300 ? load_modes[row] : arithmetic_modes[row];
}

// These opcodes lie within the ranges of the loads and sums, so they must be tested before the
// mode tables are used.
constexpr uint8_t ldm_literal = 0251, jsb_indexed = 0306, jsb = 0316, nop3 = 0326, nop1 = 0336;
constexpr int program_counter = 4;

// System routines that take their arguments from behind the call, in words.
int arguments_of(uint16_t routine) {
    constexpr uint16_t meljsb = 0x4661, sysjsb = 0x466D, romjsb = 0x4694;
    // The count becomes rows of DEF behind the call: two for 0x4694, one for the other two
    // routines.
    return routine == romjsb ? 2 : routine == meljsb || routine == sysjsb ? 1 : 0;
}

constexpr bool is_arp(uint8_t byte) { return byte < 0100; }
constexpr bool is_drp(uint8_t byte) { return byte >= 0100 && byte < 0200; }
constexpr bool is_jump(uint8_t opcode) { return opcode >= 0360; }
constexpr bool is_stack(uint8_t opcode) { return opcode >= 0340 && opcode < 0360; }

bool uses_arp(uint8_t opcode, bool drp_before) {
    // Its index register comes from ARP. If a DRP stands in front as well, the pointers are not
    // joined to the call.
    if (opcode == jsb_indexed) return !drp_before;
    if (opcode == jsb || opcode == nop3 || opcode == nop1 || opcode < 0224 || is_jump(opcode))
        return false;
    // OR and XR, from 0224 to 0227, and the stack instructions name a second register.
    if (opcode < 0230 || is_stack(opcode)) return true;
    if (opcode < 0240) return false;
    const operand kind = mode_of(opcode).kind;
    return kind == operand::a_register || kind == operand::indexed;
}

// Must agree with the operations that write dr(): a DRP in front of any other opcode gets a row of
// its own.
bool uses_drp(uint8_t opcode) {
    const bool plain = opcode >= 0230 && opcode < 0240;
    return opcode >= 0200 && !plain && opcode != jsb_indexed && opcode != jsb && opcode != nop3 &&
           opcode != nop1 && !is_jump(opcode);
}

// Reads one row from its first byte on.
class reader {
public:
    reader(const capricorn_source& source, uint16_t address, capricorn_decoder& state)
        : source(source), state(state) {
        row.address = address;
    }

    capricorn_row read() {
        // Argument words come before everything else, since their bytes would otherwise be read as
        // opcodes.
        if (state.data_words > 0)
            data_word();
        else
            instruction();
        // The next row may be reached from elsewhere, or after a routine that changed the
        // pointers, so they become unknown. A conditional jump keeps them, because the code can
        // run on past it.
        if (row.flow == capricorn_flow::jump || row.flow == capricorn_flow::call ||
            row.flow == capricorn_flow::return_)
            state.arp = state.drp = std::nullopt;
        row.text.resize(std::min<size_t>(row.text.size(), 120));
        // Steps over the argument words of a call: a JSB to 0x4694 at 0x1000 has three bytes and
        // two words, and goes on at 0x1007.
        row.continues = static_cast<uint16_t>(next_address() + 2 * state.data_words);
        // The row is moved out, so a reader can be used only once.
        return std::move(row);
    }

private:
    const capricorn_source& source;
    capricorn_decoder& state;
    capricorn_row row;

    uint16_t next_address() const { return static_cast<uint16_t>(row.address + row.bytes.size()); }
    // Looks ahead without taking the byte; only byte() adds to the row and so moves the address
    // on.
    uint8_t peek(unsigned ahead = 0) const {
        return source.read(static_cast<uint16_t>(next_address() + ahead));
    }
    uint8_t byte() {
        row.bytes.push_back(peek());
        return row.bytes.back();
    }
    uint16_t word() {
        // The low byte is read in its own statement, as the order of two reads within one
        // expression would not be fixed.
        const uint8_t low = byte();
        return static_cast<uint16_t>(low | byte() << 8);
    }

    // The function for names may be absent. Names are cut to 63 characters, and an address without
    // one is written in hexadecimal.
    std::string name(uint16_t address) const {
        const auto known = source.name ? source.name(address) : std::nullopt;
        return known ? known->substr(0, 63) : cap_hex(address, 4);
    }
    std::string dr() const { return cap_register_name(state.drp); }
    std::string ar() const { return cap_register_name(state.arp); }
    // Puts X in place of the R, so an unknown pointer reads "X#".
    std::string index() const { return "X" + ar().substr(1); }

    void go(capricorn_flow flow, uint16_t target) {
        row.flow = flow;
        row.target = target;
    }

    void data_word() {
        row.text = "DEF " + name(word());
        row.flow = capricorn_flow::data;
        --state.data_words;
    }

    // Pointer instructions in front of one that uses them belong to its row.
    void instruction() {
        std::optional<uint8_t> arp, drp;
        unsigned prefixes = 0;
        // At most one ARP and one DRP, in either order. A second of the same kind ends the loop
        // and is then taken for the opcode. So far bytes are only looked at, so that the row can
        // still turn out shorter.
        for (; prefixes < 2; ++prefixes) {
            const uint8_t next = peek(prefixes);
            if (is_arp(next) && !arp)
                arp = next;
            else if (is_drp(next) && !drp)
                drp = next & 077;
            else
                break;
        }
        const uint8_t opcode = peek(prefixes);
        // An opcode below 0200 is another pointer instruction. Then, or if the operation does not
        // use one of the pointers, only the first pointer becomes a row and the others wait for
        // the next.
        if (opcode < 0200 || (arp && !uses_arp(opcode, drp.has_value())) ||
            (drp && !uses_drp(opcode)))
            return pointer();
        // Set before the operation is decoded, since its register names and the length of a
        // literal depend on them.
        if (arp) state.arp = *arp;
        if (drp) state.drp = *drp;
        while (prefixes--) byte();
        operation(byte());
    }

    void pointer() {
        const uint8_t code = byte();
        (is_arp(code) ? state.arp : state.drp) = code & 077;
        row.text = (is_arp(code) ? "ARP " : "DRP ") + cap_register_name(code & 077);
    }

    void operation(uint8_t opcode) {
        // The lowest bit tells a byte from a multi-byte operation throughout. The ranges below
        // rise step by step, and each test counts on the earlier ones having failed.
        const char* width = opcode & 1 ? "M" : "B";
        if (opcode < 0230) {
            row.text = std::string(one_register[(opcode - 0200) / 2]) + width + " " + dr();
            if (opcode >= 0224) row.text += "," + ar();
        } else if (opcode < 0240) {
            row.text = no_operand[opcode - 0230];
            if (row.text == "RTN") row.flow = capricorn_flow::return_;
        } else if (is_jump(opcode)) {
            const auto distance = static_cast<int8_t>(byte());
            // The distance counts from behind the jump, so its byte must be taken first. At 0x1000
            // a distance of -2 leads from 0x1002 back to 0x1000.
            go(opcode == 0360 ? capricorn_flow::jump : capricorn_flow::conditional_jump,
               static_cast<uint16_t>(next_address() + distance));
            row.text = std::string(jumps[opcode - 0360]) + " " + name(*row.target);
        } else if (is_stack(opcode)) {
            // Bit 2 tells push from pop, bit 3 indirect from direct and bit 1 the direction. 0345
            // with DRP 40 and ARP 6 reads "PUMD R40,+R6".
            row.text = std::string(opcode & 4 ? "PU" : "PO") + width +
                       (opcode & 010 ? "I " : "D ") + dr() + (opcode & 2 ? ",-" : ",+") + ar();
        } else {
            two_operands(opcode, width);
        }
    }

    void two_operands(uint8_t opcode, const char* width) {
        // By the tables, 0252 and 0253 would store into a literal; they are shown as plain bytes
        // instead.
        if ((opcode & 0376) == 0252) {
            row.text = "BYT " + cap_hex(opcode, 2);
            row.flow = capricorn_flow::data;
        } else if (opcode == jsb_indexed) {
            row.text = "JSB " + index() + "," + name(word());
            // No target is given, as it depends on the index register.
            row.flow = capricorn_flow::call;
        } else if (opcode == jsb) {
            go(capricorn_flow::call, word());
            row.text = "JSB =" + name(*row.target);
            // Makes the next rows data, and lets read() place the continuation behind them.
            state.data_words = arguments_of(*row.target);
        } else if (opcode == nop3) {
            // The two bytes are taken into the row but not shown.
            word();
            row.text = "NOP3";
        } else if (opcode == nop1) {
            row.text = "NOP1";
        } else if (opcode == ldm_literal && state.drp == program_counter) {
            // Loading register 4, the program counter, is a jump, and execution goes on one byte
            // behind the literal's address: 0x1233 leads to 0x1234. This is seen only while DRP is
            // known.
            go(capricorn_flow::jump, static_cast<uint16_t>(word() + 1));
            row.text = "GTO " + name(*row.target);
        } else {
            constexpr const char* loads[] = {"LD", "ST"};
            constexpr const char* sums[] = {"CM", "AD", "SB", "AN"};
            const bool load = opcode < 0300;
            const mode m = mode_of(opcode);
            const char* stem = load ? loads[opcode >> 1 & 1] : sums[opcode >> 1 & 3];
            row.text = std::string(stem) + width + m.suffix + " " + dr() + ",";
            second_operand(m.kind, opcode);
        }
    }

    void second_operand(operand kind, uint8_t opcode) {
        switch (kind) {
            case operand::a_register:
                row.text += ar();
                return;
            case operand::address:
                row.text += "=" + name(word());
                return;
            case operand::indexed:
                row.text += index() + "," + name(word());
                return;
            case operand::literal:
                // A byte operation has one byte of literal; a multi-byte one has as many as the
                // register group still holds from DRP on.
                row.text += "=" + literal(opcode & 1 ? cap_dr_length(state.drp) : 1);
        }
    }

    std::string literal(int length) {
        // Without a known DRP the length is open. No literal byte is taken, so the next row starts
        // right behind the opcode.
        if (!length) {
            row.open_length = true;
            return "... (its length is set by DRP)";
        }
        // Two bytes may be an address. They are only looked at until a name is found, because
        // otherwise they are written as single bytes below.
        if (length == 2 && source.name)
            if (const auto known = source.name(static_cast<uint16_t>(peek() | peek(1) << 8))) {
                word();
                return known->substr(0, 63);
            }
        std::string text = cap_hex(byte(), 2);
        while (--length) text += "," + cap_hex(byte(), 2);
        return text;
    }
};

}  // namespace

capricorn_row cap_disassemble(const capricorn_source& source, uint16_t address,
                              capricorn_decoder& state) {
    return reader(source, address, state).read();
}

// Numbers are octal, so 32 is "R40". Number 1 has its own sign, and unknown or impossible numbers
// become "R#".
std::string cap_register_name(std::optional<int> number) {
    if (number == 1) return "R*";
    if (!number || *number < 0 || *number > 63) return "R#";
    return format_text("R%o", static_cast<unsigned>(*number));
}

int cap_dr_length(std::optional<int> number) {
    if (!number || *number == 1 || *number < 0 || *number > 63) return 0;
    // An operation runs to the end of its register group, of two below 040 and of eight from there
    // on. R40 gives 8, R46 gives 8 - 6 = 2, and R7 gives 1; 0 means unknown.
    return *number < 040 ? 2 - *number % 2 : 8 - *number % 8;
}

std::string cap_hex(unsigned value, int digits) {
    const std::string text = format_text("%0*XH", digits, value);
    // A number that begins with a letter gets a zero in front, so that it does not look like a
    // name: 0xFF is "0FFH", 0x46 is "46H".
    return text[0] > '9' ? "0" + text : text;
}
