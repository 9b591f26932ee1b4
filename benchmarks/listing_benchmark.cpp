// What it takes to read a text that somebody pastes: a program as long as they get, and tables of
// names that are no program, but look like one in many ways.
#include <cstdio>
#include <ctime>
#include <random>
#include <string>
#include <string_view>

#include "listing/catalog.h"
#include "listing/reader.h"
#include "listing/writer.h"

namespace {

std::string program(size_t steps) {
    const auto& catalog = qd_progmem_mnemonic_catalog("15c");
    qd_program program;
    program.model = "15c";
    for (size_t i = 0; i < steps; ++i) program.steps.push_back(catalog[i % catalog.size()]);
    return qd_listing_text(program).value_or("");
}

std::string table(size_t rows, size_t columns) {
    const auto& catalog = qd_progmem_mnemonic_catalog("15c");
    std::string text;
    std::mt19937 random;
    for (size_t cell = 1; cell <= rows * columns; ++cell)
        text += catalog[random() % catalog.size()].text + (cell % columns ? "\t" : "\n");
    return text;
}

// A row that looks like a step with a picture of the stack, or like columns of a page.
std::string repeated(std::string_view row, size_t count) {
    std::string text;
    while (count-- > 0) text += row;
    return text;
}

void measure(const char* what, const std::string& text) {
    std::string error;
    const clock_t start = clock();
    const bool read = qd_program_read_listing(text, "15c", false, error).has_value();
    std::printf("%s: %.0f ms, %s\n", what,
                static_cast<double>(clock() - start) * 1000 / CLOCKS_PER_SEC,
                read ? "read" : error.c_str());
}

}  // namespace

int main() {
    measure("an HP-15C's program of 448 steps", program(448));
    measure("500 rows of 5 names", table(500, 5));
    measure("500 rows of 20 names", table(500, 20));
    measure("500 rows of 60 names", table(500, 60));
    measure("10,000 rows of 20 names", table(10000, 20).substr(0, 1 << 20));
    measure("10,000 steps with numbers behind them",
            repeated("RCL 1   1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20\n", 10000));
    measure("10,000 rows of prose with steps",
            repeated("now the 05 RCL 2  05 RCL 2\n", 10000) + "01 RCL 1\n02 RCL 2\n");
}
