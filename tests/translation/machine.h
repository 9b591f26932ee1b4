// A calculator that runs listings, for proving that a translation does what its source does. It
// knows a step by the label that its model's keys give it, and an HP-41 program by its bytes;
// nothing here comes from the translator, or a mistake there would hide on both sides.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "decimal.h"
#include "listing/program.h"
#include "search.h"

// What the models differ in.
struct machine_model {
    std::string_view models;
    int calls;            // return addresses that it keeps
    bool return_goes_on;  // behind a RTN without a caller, not at the top
    char end;             // past the last step: 's'top to top, 'S'top for good, 'w'rap, 'r'eturn
    std::array<int, 6> sums;  // registers of n, Σx, Σx², Σy, Σy², Σxy
    bool statistics_replace;  // results take the place of X and Y and leave LAST X; else they push
    bool clear_sums_clears_stack;
    int lettered_labels;  // the number that selects label A through I
    int display;          // digits of FIX at the start
};

// Registers: R0 to R9, R.0 to R.9, A to E, I, S0 to S9, and what only indirect access reaches.
namespace machine_register {
constexpr int dotted = 10, letters = 20, i = 25, secondary = 26, further = 40;
}

struct machine_step {
    std::string what;  // the function, in words of this interpreter
    int operand = 0;   // a register, a label, a digit, a flag, a step
    char op = 0;       // of storage arithmetic
    bool indirect = false;
    int width = 1;  // steps
};

enum class event_kind {
    stop,         // R/S, RTN without a caller, or the end of the program
    show,         // PSE and printing; the value is `shown`
    error,        // as the calculator says it, such as a division by zero
    unsupported,  // the interpreter cannot tell what the calculator does
    endless,
};

struct event {
    event_kind kind;
    decimal shown;
    std::string why;
};

class machine {
public:
    explicit machine(const qd_program& program);
    // HP-41 bytes that begin with a global label or with the first command.
    explicit machine(const std::vector<uint8_t>& hp41_program);

    decimal x, y, z, t, last_x;
    int size = 128;  // registers that the HP-41 has
    std::array<decimal, 128> registers{};
    std::array<bool, 64> flags{};
    std::array<bool, 128> selected{};  // registers that I has selected
    bool selected_beyond_r9() const;
    bool selected_letter = false;  // as a label
    bool selected_below_zero = false;
    bool lost_digits = false;  // by a fraction, a large angle, or 59.99 seconds
    bool odd_times = false;    // have been added: too long, or finer than seconds are
    bool counted_fraction = false;
    bool factorial_of_fraction = false;
    bool banks_exchanged = false;  // by P<>S
    bool joins_keyed = true;       // an HP-25 goes on with what the user keyed
    // Registers by their own numbers, and as they were before any P<>S.
    std::array<bool, 128> touched{};
    bool lift = true;
    // Whether pauses and printing turn the stack lift on. Prove with both: the manuals do
    // not say it of every model.
    bool neutral_enables_lift = true;
    int angle = 0;  // DEG, RAD, GRD
    char display_mode = 'F';
    int display_digits = 4;

    void start(int step);                       // from 0
    bool start(std::string_view label);         // "A", "e", "3", ".3", or a step's number with "@"
    bool start_at_label(int number);            // of the HP-41
    int find_label(int label, int from) const;  // its step; -1: there is none
    void key(std::string_view number);          // as a user keys it at a stop: "12.5"
    void clear_x();
    void enter();
    void exchange_banks();        // P<>S
    void place_sums(int first) {  // ΣREG of the HP-41
        sums = {first + 5, first, first + 1, first + 2, first + 3, first + 4};
    }
    bool shows_its_number() const { return name == "65" && !entry.empty(); }  // keyed by a program
    event run(int limit = 20000);  // until something can be seen
    bool has_ended() const;        // nothing but stops follows

    // "4", ".4", "A", "I" or "S4"; on the HP-41 a number.
    decimal& memory(std::string_view name);
    // Where the register is now that had this number before any P<>S.
    int place_after_exchange(int index) const;
    const machine_model& model() const { return *row; }
    const std::string& model_name() const { return name; }
    const std::vector<machine_step>& program() const { return steps; }
    const std::array<int, 6>& sum_registers() const { return sums; }

private:
    friend struct step_functions;

    void execute(const machine_step& step);
    bool entry_key(const std::string& what);
    void end_entry();
    void push(decimal value);
    void replace_x(decimal value);  // by a function of one argument
    void drop(decimal value);       // by a function of two
    void fail(event_kind kind, std::string why);
    void skip_unless(bool holds);
    void jump(int step);
    void call(int step);
    void return_from_call();
    void start_search(int routine, bool integral);
    void go_on_searching();
    int selected_by_i(bool for_label);
    int register_number(const machine_step& step);
    void touch(int index);
    void statistics(const machine_step& step);
    void finance(const machine_step& step);
    void cash_flows(const std::string& what);
    void count(int index, int by, bool classic);
    bool test(const std::string& relation);
    void reach_end();
    int slot_start(int slot) const;
    int slot_end(int slot) const;
    int slot_of(int step) const;
    bool is_behind_slot() const;  // of the step before

    const machine_model* row;
    std::string name;
    std::vector<machine_step> steps;  // one for each program step; width 0 inside a longer command
    std::vector<int> slots;           // of the HP-95C
    int pc = 0;
    std::vector<int> returns;
    struct running_search {
        search what;
        int routine, behind;  // steps
    };
    std::vector<running_search> searches;
    std::deque<event> seen;
    std::array<int, 6> sums;
    std::string entry;  // the number being keyed; empty: none
    bool at_end = false;
    bool branched = false;  // by the last step, where that did not go straight on
    bool financial_last = false;
    bool begin_mode = false;
    std::array<int, 20> times{};  // that each cash flow comes in a row
};

// Decoding, by labels and by bytes.
const machine_model* machine_model_of(std::string_view model);
std::vector<machine_step> decode_steps(const qd_program& program);
std::vector<machine_step> decode_hp41(const std::vector<uint8_t>& bytes);
