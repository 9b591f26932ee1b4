// What the debugger costs: a step up to the repainted window, and the instruction trace
// compared with the real machine.
//   debugger_benchmark CALCULATOR.kml
#include <QApplication>
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <vector>

#include "../tests/qt/own_home.h"
#include "bridge/rooms.h"
#include "core/calculator.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "inspection/trace.h"
#include "main_window.h"
#include "tools/debugger_window.h"

namespace {

// Wall-clock time, from a clock that never goes back, even if somebody sets the system's time
// meanwhile.
double seconds_for(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// A loop that the processor never leaves: a Nut's C=0 W, GONC -1.
void measure_trace(const std::string& skin) {
    std::string error;
    const auto app = qd_open(skin, error);
    // The two words written below are instructions of a Nut, so a calculator with another
    // processor is left out without a message.
    if (!app || app->machine.sim->arch != arch_nut) return;
    sim_handle& sim = *app->machine.sim;
    sim_advance(sim, 100);
    // The loop takes addresses 0 and 1: the jump back by one from address 1 lands on 0 again. It
    // is in place before the reset and the start.
    sim_write_rom(sim, 0, 0, 0x04E);
    sim_write_rom(sim, 0, 1, 0x3FB);
    sim_reset(sim);
    sim_start(sim);
    // Simulated seconds over measured ones. At one cycle a microsecond, 50 million cycles are 50
    // seconds of the real machine; done in half a second, they give 100.
    const auto times_real = [&](uint64_t cycles) {
        return static_cast<double>(cycles) / sim.cycles_per_us / 1e6 /
               seconds_for([&] { sim_advance(sim, cycles); });
    };
    std::printf("%-44s %8.0f times the real machine\n", "running", times_real(50'000'000));
    qd_trace_settings settings;
    settings.limit = size_t{1} << 30;
    // Writing to /dev/null keeps the disk out of the result. Fewer cycles do here, for the result
    // is a ratio and stays comparable with the line above.
    if (qd_trace_start(*app, "/dev/null", settings))
        std::printf("%-44s %8.0f times the real machine\n", "traced", times_real(1'000'000));
}

void measure_step(const std::string& skin) {
    qdq::MainWindow window({});
    window.show();
    if (!window.openDocument(QString::fromStdString(skin))) return;
    window.startInDebugger();
    auto* debugger = window.findChild<qdq::DebuggerWindow*>();
    // Finishes the first painting of the windows before the clock runs.
    QApplication::processEvents();
    std::vector<double> times;
    for (int n = 0; n < 101; ++n)
        times.push_back(seconds_for([&] {
            // Emits the row's own signal, as if the step had been chosen there. The events are
            // handled within the measured time, so that the repainting counts.
            emit debugger->findChild<qdq::CommandRow*>()->chosen(qdq_debug_command::step);
            QApplication::processEvents();
        }));
    std::sort(times.begin(), times.end());
    std::printf("%-44s %8.1f ms\n", "a step, to the repainted window", times[50] * 1000);
}

}  // namespace

int main(int count, char** arguments) {
    qdq_plug_in_rooms();
    // A platform that the environment names is kept, so the same measurement can also run on a
    // real screen.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const OwnHome home;
    const QApplication application(count, arguments);
    if (count < 2) {
        std::fprintf(stderr, "Name the skin file of a calculator.\n");
        return 2;
    }
    measure_trace(arguments[1]);
    measure_step(arguments[1]);
}
