/*
 * Finds out backwards which of X, Y, Z, T and LAST X are still read, as stack_mask bits.
 * live_before carries a set back across one command: it drops what the command overwrites, moves
 * what it shifts and adds what it reads. liveness repeats this over the whole flow until nothing
 * changes, and the three functions at the end pick from its result. Given the entry states of
 * lift.cpp, it also knows at some digits and recalls that they push the stack, which makes the
 * sets smaller.
 */
#include "translation/liveness.h"

#include "base/words.h"
#include "translation/lift.h"
#include "translation/names.h"

namespace {

using namespace stack_mask;

constexpr std::string_view TWO_NUMBERS = "+ - * / Y^X H.MS+ H.MS-";
constexpr std::string_view ONE_NUMBER =
    "SIN COS TAN SIN^-1 COS^-1 TAN^-1 E^X 10^X LN LOG SQRT FACT INV H->H.MS H<-H.MS D->R D<-R";
// Not every model keeps what was in X before these.
constexpr std::string_view ONE_NUMBER_PERHAPS =
    "ABS INT FRAC X^2 RND CHS % DELTA% %T R->P R<-P OCTALTODECIMAL DECIMALTOOCTAL "
    "BTU->J BTU<-J LBM->KG LBM<-KG LBF->N LBF<-N F->C F<-C IN->MM IN<-MM FT->M FT<-M GAL->L GAL<-L";
constexpr std::string_view LEAVES_STACK =
    "R/S NOP DEG RAD GRD CLREG CL.R CLSIGMA P<>S SPACE SPACE:NO-PRINT";

// Y, Z and T are one place lower after a push.
int pushed(int live) { return (live & (y | z | t)) >> 1; }

}  // namespace

// Needs a name that is not empty; liveness answers for empty ones itself. A name that no line here
// knows makes everything live.
int live_before(std::string_view name, int after) {
    // What stays live across a command that gives X a new value.
    const int kept = after & (y | z | t | last_x);
    if (repeats_routine(name)) return all;
    // The stack drops: the new Y was Z, and the new Z and T were both T. With Y and T live behind
    // (10), all four are live before (15).
    if (has_word(TWO_NUMBERS, name)) return x | y | (after & y ? z : 0) | (after & (z | t) ? t : 0);
    // The old X goes to LAST X, so what LAST X held before is no longer needed.
    if (has_word(ONE_NUMBER, name)) return (kept & ~last_x) | x;
    if (name == "X<>Y") return (after & ~(x | y)) | (after & x ? y : 0) | (after & y ? x : 0);
    // Y gets the old X and Z the old Y, so Y and Z live behind (6) become X and Y before (3).
    if (name == "ENTER") return pushed(after) | (after & (x | last_x));
    if (name == "CLX") return kept;
    if (name == "CLSTK") return after & last_x;
    // X was Y, Y was Z, Z was T and T was X: the three low bits move up by one and T wraps round
    // to X.
    if (name == "RDOWN") return (after & last_x) | ((after & 7) << 1) | (after & t ? x : 0);
    if (name == "RUP") return (after & last_x) | pushed(after) | (after & x ? t : 0);
    // The stack lift is not known here, so both of its outcomes count.
    if (name == "LASTX") return pushed(after) | kept | (after & x ? last_x : 0);
    // RCL5 overwrites X unread, while RCL+5 computes with it and is left to a later line. With Y
    // live behind (2), the result is X from the push and Y from no push (3).
    if (name == "PI" || (name.starts_with("RCL") && !name.starts_with("RCLSIGMA") &&
                         (name.size() < 5 || name.find_first_of("+-*/") == name.npos)))
        return pushed(after) | kept;
    // The set behind is kept whole, X included, as a digit may go on with the number in X.
    if (number_entry_step(name)) return pushed(after) | after | (name == "CHS" ? x : 0);
    // LAST X stays live, since it may still hold its old value behind these.
    if (has_word(ONE_NUMBER_PERHAPS, name))
        return after | x | (has_word("% DELTA% %T R->P R<-P", name) ? y : 0);
    if (name[0] == 'X' && name.find('?') != name.npos)
        return after | x | (name.find('Y') != name.npos ? y : 0);
    if (name == "SIGMA+" || name == "SIGMA-") return (kept & ~last_x) | x | y;
    if (name == "PRTX" || name == "-X-" || name == "PSE" || name.starts_with("X<>"))
        return after | x;
    if (starts_with_any(name, {"STO", "RCL+", "RCL-", "RCL*", "RCL/"})) return after | x;
    if (has_word(LEAVES_STACK, name) || skips_instruction(name) ||
        starts_with_any(
            name, {"LBL", "GTO", "GSB", "JUMP", "RTN", "DSP", "FIX", "SCI", "ENG", "SF", "CF"}))
        return after;
    return all;
}

namespace {

// The same where it is known whether a number pushes the stack.
int live_with_lift(std::string_view name, int after, unsigned lift) {
    // CHS is no digit here: it reads X and pushes nothing.
    const bool digit = number_entry_step(name) && name != "CHS";
    if (digit && lift == entry_state::goes_on) return after | x;
    // An RCL that needs nothing with nothing live behind is a plain recall; RCL+5 needs X even
    // then.
    const bool recalls =
        name == "PI" || name == "LASTX" || (name.starts_with("RCL") && live_before(name, 0) == 0);
    // A push is certain only if it is the sole state. For a mixture such as pushes | replaces,
    // live_before counts both outcomes.
    if (!(digit || recalls) || lift != entry_state::pushes) return live_before(name, after);
    // With X and Y live behind a digit (3), only X is live before it (1): the new X is the digit,
    // and Y was X.
    return pushed(after) | (after & last_x) | (name == "LASTX" && after & x ? last_x : 0);
}

struct live_numbers {
    std::vector<int> before, after;
};

// With `lift` a user reads X alone at a stop, and brings other numbers where a program begins anew.
live_numbers liveness(const program_flow& flow, const std::vector<unsigned>* lift) {
    const int at_stops = lift ? x : all;
    std::vector<int> before(flow.size()), after(flow.size());
    for (bool changed = true; changed;) {
        changed = false;
        // A RTN leads to the user or behind any call, so what is live there is united with what
        // the user reads at a stop. Without `lift` that is already everything.
        int returned = at_stops;
        for (const source_command& command : flow.commands)
            if (lift && command.kind == command_kind::call)
                for (const int behind : {command.next, command.skip})
                    if (behind >= 0) returned |= before[behind];
        // Going from the last command to the first settles a straight run in one pass; loops and
        // calls need more.
        for (int i = flow.size() - 1; i >= 0; i--) {
            const source_command& command = flow[i];
            const command_kind kind = command.kind;
            const bool branches = kind == command_kind::jump || kind == command_kind::call;
            const bool stops = kind == command_kind::stop;
            int live = stops ? at_stops : kind == command_kind::ret ? returned : 0;
            // Where a jump or call has no known destination, anything may be read there.
            if (command.name.empty() || (branches && command.destination < 0)) live = all;
            // At an implied stop the user begins anew with other numbers, so what the first steps
            // read is not live before it.
            if (!(lift && stops && command.implied()))
                for (const int next : successors(flow, i, true)) live |= before[next];
            const int entering = command.name.empty() ? all
                                 : lift ? live_with_lift(command.name, live, (*lift)[i])
                                        : live_before(command.name, live);
            changed |= live != after[i] || entering != before[i];
            after[i] = live;
            before[i] = entering;
        }
    }
    return {before, after};
}

}  // namespace

std::vector<int> math_liveness(const program_flow& flow) { return liveness(flow, nullptr).after; }

std::vector<int> program_liveness(const program_flow& flow, const std::vector<unsigned>& lift) {
    return liveness(flow, &lift).after;
}

// Beside the entries, R/S after a RTN can start the program right behind it, so those places count
// too.
int live_at_entries(const program_flow& flow, const std::vector<unsigned>& lift) {
    const std::vector<int> before = liveness(flow, &lift).before;
    int live = 0;
    for (const int entry : entries(flow)) live |= before[entry];
    for (const source_command& command : flow.commands)
        if (command.kind == command_kind::ret && command.next >= 0) live |= before[command.next];
    return live;
}
