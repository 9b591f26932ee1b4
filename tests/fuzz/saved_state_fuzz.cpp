// Restores damaged states into calculators of every family, and runs what they accept: a state may
// put any value into a machine that passes its checks, and the machine must live with it.
//
//   fuzz_saved_state SECONDS [FIRST]   tries the inputs from number FIRST on
//
// The sanitizers end the program at a fault. The number of its input is printed then; the same
// number makes the same input again.
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>

#include "../core/families.h"
#include "core/snapshot.h"
#include "core/state_file.h"
#include "engine/memory.h"
#include "engine/sim.h"
#include "hp75/capricorn.h"
#include "hp75/plug_in.h"

namespace {

// Of the input, where it outlives the process that tries it.
uint64_t& number = *static_cast<uint64_t*>(
    mmap(nullptr, sizeof(uint64_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));

struct Subject {
    std::string definition;
    std::string state;
};

// All its microcode is noise, so that every instruction meets the registers of the state.
std::unique_ptr<sim_handle> start(const std::string& definition, std::mt19937_64& random) {
    std::string error;
    auto sim = sim_init(
        definition, [](int, const segment_words&) {}, error);
    if (!sim) abort();
    sim->silent = true;
    if (hp75_machine* m = capricorn_machine(*sim)) {
        for (uint8_t& byte : m->memory.rom) byte = static_cast<uint8_t>(random());
        return sim;
    }
    for (int address = 0; address < 4096; ++address)
        sim_write_rom(*sim, 0, address, static_cast<int>(random() & 0x3FF));
    return sim;
}

std::vector<Subject> write_subjects(const MiniCalculator& mini) {
    std::mt19937_64 random;
    std::vector<Subject> all;
    const auto add = [&](const std::string& model, const std::string& path) {
        const auto sim = start(path, random);
        sim_start(*sim);
        sim_advance(*sim, 1000);
        all.push_back({path, write_xml(write_state({model, model, "", snapshot_of(*sim), {}}))});
    };
    for (const Family& family : families()) {
        family.write(mini);
        add(family.model, mini.root + family.model + "/" + family.model + ".qcf");
    }
    add("75c", HP75_DEFINITION);
    return all;
}

constexpr std::string_view digits = "0123456789abcdef";

// A digit of the numbers between the tags.
size_t find_digit(const std::string& text, std::mt19937_64& random) {
    for (int attempt = 0; attempt < 50 && !text.empty(); ++attempt) {
        const size_t at = random() % text.size(), tag = text.find_last_of("<>", at);
        if (digits.find(text[at]) != digits.npos && tag != text.npos && text[tag] == '>') return at;
    }
    return text.npos;
}

// Mostly digits change, so that many states get past the checks.
std::string damage(std::string text, const std::string& other, std::mt19937_64& random) {
    const auto below = [&](size_t most) { return most ? random() % most : 0; };
    const bool harsh = below(4) == 0;
    for (size_t changes = 1 + below(12); changes; --changes) {
        const size_t at = below(text.size()), length = below(40);
        const size_t digit = find_digit(text, random);
        switch (harsh ? below(8) : 8) {
            case 0:
                text.erase(at, length);
                break;
            case 1:
                text.insert(at, other, below(other.size()), length);
                break;
            case 2:
                if (at < text.size()) text[at] = static_cast<char>(random());
                break;
            case 3:
                text.resize(at);
                break;
            case 4:
                if (digit != std::string::npos)
                    text.replace(digit, below(3), digits, below(16), 1 + below(3));
                break;
            default:
                if (digit != std::string::npos) text[digit] = digits[below(size_t{2} << below(4))];
        }
    }
    return text;
}

bool restore(sim_handle& sim, const SavedState& state, std::string& error) {
    restore_switches(sim, state.machine.switches);
    return restore_modules(sim, state.machine, error) &&
           restore_contents(sim, state.machine, error);
}

// True when the state was accepted.
bool try_input(const std::vector<Subject>& all) {
    std::mt19937_64 random(number);
    const Subject& subject = all[number % all.size()];
    const std::string text = damage(subject.state, all[random() % all.size()].state, random);
    std::string error;
    const auto state = read_state(text, error);
    const auto sim = state ? start(subject.definition, random) : nullptr;
    if (!state || !restore(*sim, *state, error)) {
        if (error.empty()) abort();
        return false;
    }
    sim_start(*sim);
    for (int key = 0; key < 6; ++key) {
        sim_advance(*sim, 500);
        sim_key(*sim, 10 + key / 2, key % 2 == 0);
        if (key == 3) snapshot_of(*sim);
    }
    return true;
}

}  // namespace

int main(int argc, char** argv) {
    const int seconds = argc > 1 ? std::atoi(argv[1]) : 60;
    const uint64_t first = argc > 2 ? std::strtoull(argv[2], nullptr, 10) : 0;
    if (const pid_t trying = fork()) {
        int status = 0;
        waitpid(trying, &status, 0);
        if (status) std::printf("The fault is in input %ju.\n", uintmax_t{number});
        return status != 0;
    }
    hp75_plug_in();
    const MiniCalculator mini;
    const auto all = write_subjects(mini);
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    uint64_t accepted = 0;
    for (number = first; std::chrono::steady_clock::now() < end; ++number)
        accepted += try_input(all);
    std::printf("%ju inputs, %ju accepted\n", uintmax_t{number - first}, uintmax_t{accepted});
}
