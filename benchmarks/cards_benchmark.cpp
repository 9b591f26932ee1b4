// How long a card's picture takes; a library shows one for each that is selected.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "cards/picture/card.h"

int main() {
    // Read once, ahead of the loop, so that parsing the text does not count.
    const auto card = qd_card_vector_read(
        "[a]\ntitle: MOVING AVERAGE\nid: SD-03A\npac: 3\ncard: 12\n"
        "f:START|\\frac{1}{2}|x^{2}|\\key{R/S}|PRINT?\nn:n|\\var{x}|\\bar{x}|s_{x}, s|AVG → σ\n");
    Picture picture(903, 140);
    std::vector<double> times;
    for (int i = 0; i < 101; ++i) {
        const auto start = std::chrono::steady_clock::now();
        // Each run paints over the same picture, so no time goes into allocating one.
        qd_card_vector_paint(*card, picture, 0);
        times.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
                .count());
    }
    std::sort(times.begin(), times.end());
    // With 101 sorted times, index 50 is the true median: 50 lie on either side.
    std::printf("a card of 903 x 140 pixels: %.3f ms\n", times[times.size() / 2]);
}
