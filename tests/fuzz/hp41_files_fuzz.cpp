// Reads damaged files of the HP-41: raw programs, memory dumps and configurations. What is accepted
// must leave a sound memory, and what is refused must change nothing.
//
//   fuzz_hp41_files raw|dump|lod SECONDS [FIRST]   tries the inputs from number FIRST on
//
// The sanitizers end the program at a fault; the number of its input was printed last.
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "../inspection/own_hp41.h"
#include "../programs/made_up_hp41.h"
#include "base/files.h"
#include "core/settings.h"
#include "core/state_file.h"
#include "programs/hp41/files.h"
#include "programs/hp41/lod.h"

namespace {

[[noreturn]] void fault(const char* what) {
    std::printf("%s\n", what);
    std::abort();
}

void expect(bool holds, const char* what) {
    if (!holds) fault(what);
}

// Walks the code one whole instruction at a time. The link of a global must be its distance in
// bytes from the global before it, or 0 for the first: globals at 0, 12 and 20 need the links 0,
// 12 and 8.
void check_sound(const hp41_ram_image& ram) {
    const hp41_chain chain(ram);
    expect(valid_layout(ram) && chain.sound, "the memory is damaged");
    expect(keys_of(ram).has_value(), "two have one key, or the calculator does not know of it");
    // Empty until a global is met, since 0 is itself a possible place for one and could not mean
    // "none yet".
    std::optional<size_t> before;
    // Stepping by whole instructions keeps a byte inside one from being taken for the start of a
    // global.
    for (size_t at = 0; at < chain.code.size(); at += instruction_bytes(chain.code, at))
        if (is_hp41_global(chain.code[at])) {
            expect(hp41_link(chain.code, at) == (before ? at - *before : 0), "a link is wrong");
            before = at;
        }
}

// Makes one to six random changes on its own copy, so the caller's text stays whole for the next
// input. It stops early once everything is erased, because no position is left to choose.
std::string damaged(std::string bytes, RandomCode& random) {
    for (int count = 1 + random.below(6); count > 0 && !bytes.empty(); --count) {
        const auto at = static_cast<size_t>(random.below(static_cast<int>(bytes.size())));
        const auto from = static_cast<size_t>(random.below(static_cast<int>(bytes.size())));
        const auto length = static_cast<size_t>(random.below(60));
        switch (random.below(5)) {
            case 0:
                bytes[at] = static_cast<char>(random.below(256));
                break;
            case 1:
                // Unlike case 0, this puts in only characters that a text can hold. 31 is the
                // length of the literal without its final zero and must change with it.
                bytes[at] = "0123456789ABCDEFabcdef \n:;*$%./"[random.below(31)];
                break;
            case 2:
                // A length that runs past the end is cut by erase, and by substr below, so it
                // needs no check here.
                bytes.erase(at, length);
                break;
            case 3:
                bytes.insert(at, bytes.substr(from, length));
                break;
            default:
                bytes.insert(at, std::string(length, static_cast<char>(random.below(256))));
        }
    }
    return bytes;
}

struct Fuzz {
    // Prepares the one calculator that serves all inputs. The texts lod and dump are taken last,
    // when both modules are installed, and are only copied from then on.
    Fuzz() {
        own.mini.write("user/empty", "");
        settings().user_modules = own.mini.root + "user";
        std::string error;
        const written_module rom = written_module{.title = "ROM"}.with("A");
        const written_module ram = written_module{.title = "RAM"}.with("Cr");
        expect(sim_install_module(own.sim(), own.module("rom.mod", rom), 2, false, error) &&
                   sim_install_module(own.sim(), own.module("ram.mod", ram), 3, false, error),
               error.c_str());
        // The length is given because the third byte is zero: a string made from the bare literal
        // would end after two bytes.
        own.mini.write("one.raw", std::string("\x72\xC0\x00\x0D", 4));
        expect(qd_hp41_export_lod(*own.app, own.mini.root + "all.lod", error), error.c_str());
        lod = read_whole(own.mini.root + "all.lod", longest_lod).value() + "$GET one\n";
        dump = hp41_dump_text(own.sim()).value();
    }

    // Loads up to three damaged programs into one memory. Each attempt changes the copy next,
    // which replaces ram only after it was accepted and found sound, so a refused attempt cannot
    // spoil the following ones.
    void raw(RandomCode& random) {
        hp41_ram_image ram = fresh_hp41(random.below(300));
        std::string message;
        for (int count = random.below(4); count > 0; --count) {
            const hp41_bytes code = random.program(30, true);
            const std::string bytes = damaged({code.begin(), code.end()}, random);
            own.mini.write("a.raw", bytes);
            const auto read = read_program_file(own.mini.root + "a.raw", message);
            if (!read) continue;
            hp41_ram_image next = ram;
            const int way = random.below(3);
            const bool done = way == 0   ? append_programs(next, *read, message)
                              : way == 1 ? edit_program(next, 0, *read, message)
                                         : import_programs(next, *read, message).has_value();
            expect(done || !message.empty(), "refused without a reason");
            if (!done) continue;
            check_sound(next);
            // The result is dropped: the call only has to get through the accepted memory.
            hp41_resident_text(next, 0);
            ram = next;
        }
    }

    // The calculator is not renewed between inputs, so what one input loads is the starting point
    // of the next.
    void text(RandomCode& random, const std::string& whole, bool is_dump) {
        const std::string input = damaged(whole, random), before = state();
        std::string error;
        own.mini.write("a.lod", input);
        const bool done = is_dump ? qd_hp41_import_dump(*own.app, input, error)
                                  : qd_hp41_import_lod(*own.app, own.mini.root + "a.lod", error);
        expect(done || !error.empty(), "refused without a reason");
        // This must come before qd_tick, which lets the calculator run and may change its state
        // without any import.
        expect(done || state() == before, "refused, and something has changed");
        qd_tick(*own.app, 0.01);
        if (!done) return;
        // The state after the tick, not the one just loaded, has to open again.
        own.mini.write("a.qsv", state());
        expect(qd_state_restore(*own.app, own.mini.root + "a.qsv"), qd_state_notice().c_str());
    }
    std::string state() { return state_text(*own.app, own.sim()); }

    OwnHp41 own;
    std::string lod, dump;
};

}  // namespace

int main(int count, char** arguments) {
    if (count < 3) return 1;
    const std::string what = arguments[1];
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(atoi(arguments[2]));
    Fuzz fuzz;
    unsigned number = count > 3 ? static_cast<unsigned>(atoi(arguments[3])) : 0;
    for (; std::chrono::steady_clock::now() < end; ++number) {
        std::printf("\r%u", number);
        // No line end follows the number, so without the flush it could still be in the buffer
        // when the program dies.
        std::fflush(stdout);
        RandomCode random{std::mt19937(number)};
        if (what == "raw")
            fuzz.raw(random);
        else
            fuzz.text(random, what == "dump" ? fuzz.dump : fuzz.lod, what == "dump");
    }
    std::printf("\n");
}
