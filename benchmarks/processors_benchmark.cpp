// Word cycles a second of the processors that have no firmware of their own here, in a loop of
// common instructions with the display on: processors_benchmark [millions of word cycles].
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <vector>

#include "engine/memory.h"

namespace {

struct program {
    const char* processor;
    double real_speed;  // word cycles a second of the real machine
    const char* definition;
    std::vector<int> words;  // from address 0
};

// clang-format off
const std::vector<int> woodstock_loop{
    00210,         // display toggle
    00532,         // a + c -> a[w]
    00756,         // c + 1 -> c[x]
    00027,         // if n/c go to 5
    00000,         // nop
    00530,         // load constant 5
    01726,         // shift right b[m]
    01416, 00011,  // if a >= c[x] then go to 11
    00201,         // jsb 40
    00350,         // c -> register 3
    00370,         // register -> c 3
    00720,         // p + 1 -> p
    00226,         // a exchange c[m]
    01136,         // a - 1 -> a[ms]
    00000,         // nop
    00007,         // go to 1
    0,     0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
    00314,         // 40: 0 -> s 3
    01020,         // return
};
const std::vector<int> classic_loop{
    00050,  // display toggle
    01716,  // a + c -> a[w]
    00752,  // c + 1 -> c[x]
    00027,  // if no carry go to 5
    00000,  // nop
    00530,  // load constant 5
    01206,  // shift right b[m]
    00112,  // if a >= c[x]
    00047,  // go to 11
    00201,  // jsb 40
    01360,  // c -> data
    01370,  // data -> c
    00074,  // p + 1 -> p
    01646,  // a exchange c[m]
    01566,  // a - 1 -> a[ms]
    00000,  // nop
    00007,  // go to 1
    0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
    00344,  // 40: 0 -> s3
    00060,  // return
};

const std::vector<int> cricket_loop{
    00734,  // display on
    00516,  // a + c -> a[w]
    00112,  // c + 1 -> c[x]
    00027,  // if no carry go to 5
    00000,  // nop
    00530,  // load constant 5
    01706,  // shift right b[m]
    00612,  // if a >= c[x]
    00047,  // go to 11
    00201,  // jsb 40
    00434,  // c -> m
    00234,  // m -> c
    00320,  // p + 1 -> p
    00406,  // a exchange c[m]
    01166,  // a - 1 -> a[ms]
    00000,  // nop
    00007,  // go to 1
    0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
    00344,  // 40: 0 -> s 3
    00520,  // return
};
// clang-format on

const program programs[] = {
    {
        "Woodstock",
        3500,
        "<calcdef version='1.0' arch='woodstock' platform='woodstock' model='loop'>"
        "<chip id='rom_0_anode_driver' type='woodstock_rom_anode_driver'><inst_clock "
        "freq='196000'/>"
        "<chargen type='segment' count='7'><char id='0'>abcdef.</char><char id='5'>a.cd.fg</char>"
        "</chargen><memory addr_space='data' base_addr='0' size='16'/></chip></calcdef>",
        woodstock_loop,
    },
    {
        "Classic",
        3500,
        "<calcdef version='1.0' arch='classic' platform='classic' model='loop'>"
        "<chip id='anode_driver' type='classic_anode_driver'><inst_clock freq='196000'/>"
        "<chargen type='segment' count='7'><char id='48'>abcdef.</char><char id='53'>a.cd.fg</char>"
        "</chargen></chip></calcdef>",
        classic_loop,
    },
    {
        "Cricket",
        3200,
        "<calcdef version='1.0' arch='cricket' platform='cricket' model='loop'>"
        "<chip id='act' type='cricket_act'><inst_clock freq='153600'/></chip></calcdef>",
        cricket_loop,
    },
};

std::unique_ptr<sim_handle> open(const program& p) {
    const std::string path = std::filesystem::temp_directory_path() /
                             ("processors-benchmark-" + std::to_string(getpid()) + ".qcf");
    std::ofstream(path) << p.definition;
    std::string error;
    auto sim = sim_init(
        path, [](int, const segment_words&) {}, error);
    unlink(path.c_str());
    if (!sim) {
        std::fprintf(stderr, "%s: %s\n", p.processor, error.c_str());
        std::exit(1);
    }
    int address = 0;
    for (const int word : p.words) sim_write_rom(*sim, 0, address++, word);
    sim_start(*sim);
    return sim;
}

}  // namespace

int main(int argc, char** argv) {
    const double cycles = 1e6 * (argc > 1 ? std::atof(argv[1]) : 200);
    for (const program& p : programs) {
        const auto sim = open(p);
        const auto start = std::chrono::steady_clock::now();
        sim_advance(*sim, static_cast<uint64_t>(cycles));
        const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
        const double speed = cycles / seconds.count();
        std::printf("%-10s %6.1f million word cycles a second, %.0f times the real machine\n",
                    p.processor, speed / 1e6, speed / p.real_speed);
    }
}
