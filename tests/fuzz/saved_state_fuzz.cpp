// Restores damaged states into calculators of every family, and runs what they accept: a state may
// put any value into a machine that passes its checks, and the machine must live with it. So must
// the next start with what is saved then, also when somebody changed registers in the debugger.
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
#include "../engine/module_writer.h"
#include "core/snapshot.h"
#include "core/state_file.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/sim.h"
#include "hp75/capricorn.h"
#include "hp75/plug_in.h"
#include "links/links.h"

namespace {

// Of the input, where it outlives the process that tries it.
uint64_t& number = *static_cast<uint64_t*>(
    mmap(nullptr, sizeof(uint64_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));

struct Subject {
    std::string definition;
    std::string state;
    std::string modules;  // their folder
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

std::string module_pages(int hardware) {
    return hardware == hardware_hepax  ? "8k1 8b2k1 8b3k1 8b4k1 8r 9r"
           : hardware == hardware_none ? "1Fr"
                                       : "1F";
}

std::vector<Subject> write_subjects(const MiniCalculator& mini) {
    std::mt19937_64 random;
    std::vector<Subject> all;
    const auto add = [&](const std::string& model, const std::string& path,
                         const std::vector<int>& modules = {}) {
        const auto sim = start(path, random);
        int port = 0;
        for (const int hardware : modules) {
            written_module module;
            module.hardware = hardware;
            const std::string file = mini.root + std::to_string(hardware) + ".mod";
            std::ofstream(file, std::ios::binary) << module.with(module_pages(hardware)).bytes();
            std::string error;
            if (!sim_install_module(*sim, file, ++port, false, error)) abort();
        }
        sim_start(*sim);
        sim_advance(*sim, 1000);
        all.push_back(
            {path, write_xml(write_state({model, model, "", snapshot_of(*sim), {}})), mini.root});
    };
    for (const Family& family : families()) {
        family.write(mini);
        add(family.model, mini.root + family.model + "/" + family.model + ".qcf");
    }
    add("75c", HP75_DEFINITION);
    const std::string hp41 = mini.root + "41c/41c.qcf";
    add("41c", hp41, {hardware_printer, hardware_card_reader, hardware_hpil, hardware_none});
    add("41c", hp41, {hardware_hepax, hardware_infrared});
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

bool restore(const Subject& subject, sim_handle& sim, SavedState state, std::string& error) {
    for (auto& module : state.machine.modules) module.path = subject.modules + module.path;
    restore_switches(sim, state.machine.switches);
    return restore_modules(sim, state.machine, error) &&
           restore_contents(sim, state.machine, error);
}

// Why the machine's state does not open, if it does not.
std::string fault_when_saved(const Subject& subject, sim_handle& sim) {
    std::mt19937_64 random;
    std::string error;
    sim_event(sim, event_save_start);
    const std::string text = write_xml(write_state({"", "", "", snapshot_of(sim), {}}));
    sim_event(sim, event_save_done);
    const auto state = read_state(text, error);
    if (!state || !restore(subject, *start(subject.definition, random), *state, error))
        return error.empty() ? "It is refused without a reason." : error;
    return {};
}

// False when the debugger would refuse the value, since the state that it makes does not open.
bool change_register(const Subject& subject, sim_handle& sim, std::mt19937_64& random) {
    chip& of = *sim.chips[random() % sim.chips.size()];
    if (of.detail->regs.empty()) return true;
    const auto index = random() % of.detail->regs.size();
    const reg_detail& reg = of.detail->regs[index];
    const uint64_t telling[] = {0,
                                1,
                                reg.highest,
                                registers::full(reg.width),
                                ~uint64_t{0},
                                random(),
                                random() % 100,
                                1ULL << (random() % 64)};
    const uint64_t value = telling[random() % std::size(telling)];
    return !sim_write_register(of, static_cast<int>(index),
                               static_cast<int>(random() % static_cast<unsigned>(reg.count)),
                               value) ||
           fault_when_saved(subject, sim).empty();
}

// True when the state was accepted.
bool try_input(const std::vector<Subject>& all) {
    std::mt19937_64 random(number);
    const Subject& subject = all[number % all.size()];
    const std::string text = damage(subject.state, all[random() % all.size()].state, random);
    std::string error;
    const auto state = read_state(text, error);
    const auto sim = state ? start(subject.definition, random) : nullptr;
    if (!state || !restore(subject, *sim, *state, error)) {
        if (error.empty()) abort();
        return false;
    }
    for (size_t changes = random() % 4 ? 0 : 4; changes; --changes)
        if (!change_register(subject, *sim, random)) return true;
    sim_start(*sim);
    for (int key = 0; key < 6; ++key) {
        sim_advance(*sim, 500);
        sim_key(*sim, 10 + key / 2, key % 2 == 0);
        if (key != 3) continue;
        error = fault_when_saved(subject, *sim);
        if (error.empty()) continue;
        std::fprintf(stderr, "It does not open again. %s\n", error.c_str());
        abort();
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
    links_plug_in();
    const MiniCalculator mini;
    const auto all = write_subjects(mini);
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    uint64_t accepted = 0;
    for (number = first; std::chrono::steady_clock::now() < end; ++number)
        accepted += try_input(all);
    std::printf("%ju inputs, %ju accepted\n", uintmax_t{number - first}, uintmax_t{accepted});
}
