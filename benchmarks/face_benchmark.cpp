// How long a calculator's window takes to show its face in another size.
//   face_benchmark CALCULATOR.kml
#include <malloc.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <vector>

#include "core/appearance.h"
#include "core/calculator.h"
#include "core/face_size.h"
#include "face/paint.h"

namespace {

// The median, for the machine has other things to do.
void measure(const char* name, const std::function<void(int)>& work, int runs = 21) {
    // The 21 runs of the default leave index 10 as the median, with ten times on either side.
    std::vector<double> times;
    for (int i = 0; i < runs; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work(i);
        const std::chrono::duration<double, std::milli> time =
            std::chrono::steady_clock::now() - start;
        times.push_back(time.count());
    }
    std::sort(times.begin(), times.end());
    std::printf("%-44s %8.3f ms\n", name, times[times.size() / 2]);
}

}  // namespace

int main(int count, char** arguments) {
    // Keeps blocks below 32 MiB on the heap, which is trimmed only when more than 128 MiB lie free
    // at its top. Otherwise large pictures could be mapped and unmapped again and again, and the
    // page faults would count.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);  // as the program does
    mallopt(M_TRIM_THRESHOLD, 128 << 20);
    // Stands as the message if no argument is given, since qd_open() is then not called.
    std::string error = "Name the skin file of a calculator.";
    const auto app = count > 1 ? qd_open(arguments[1], error) : nullptr;
    if (!app) {
        std::fprintf(stderr, "%s\n", error.c_str());
        return 1;
    }
    // No size comes twice: the runs go from 1000 x 786 to 1020 x 806.
    measure("another size, about 1000 x 786", [&](int i) {
        qd_set_render_size(*app, 1000 + i, 786 + i);
        qd_draw(*app);
    });
    // Alternates between widths of 1000 and 1001, so that from the third run on each size was in
    // use two runs earlier.
    measure("the size before", [&](int i) {
        qd_set_render_size(*app, 1000 + i % 2, 786);
        qd_draw(*app);
    });
    if (const qd_face* face = app->view.shown.face.get()) {
        const auto layout = qd_face_resolve(*face, 1000, 2000);
        Picture picture(1000, 2000);
        if (layout)
            measure("the whole face alone, 1000 x 2000",
                    [&](int) { qd_face_paint(*face, *layout, picture); });
    }
    measure("every key and digit again", [&](int) {
        // The size stays as it was, so the flag is set anew before each drawing.
        app->view.shown.repaint = true;
        qd_draw(*app);
    });
}
