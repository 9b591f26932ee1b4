#include "end_signals.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <QApplication>
#include <QSocketNotifier>

namespace qdq {
namespace {

int ends[2];  // of a pipe: in a signal's handler little more than a write is allowed

void tell(int) {
    if (write(ends[1], "", 1) < 0) _exit(1);
}

}  // namespace

void endOnSignals() {
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0) return;
    auto* told = new QSocketNotifier(ends[0], QSocketNotifier::Read, qApp);
    QObject::connect(told, &QSocketNotifier::activated, qApp, [told] {
        told->setEnabled(false);
        QApplication::quit();
    });
    signal(SIGPIPE, SIG_IGN);  // the terminal's other end may be gone when something is said there
    for (const int number : {SIGTERM, SIGHUP, SIGINT}) {
        struct sigaction now {};
        sigaction(number, nullptr, &now);
        if (now.sa_handler == SIG_IGN) continue;  // started by nohup
        now.sa_handler = tell;
        now.sa_flags = SA_RESTART;
        // Who asks twice does not want to wait. The end of a terminal always comes twice or more.
        if (number != SIGHUP) now.sa_flags |= SA_RESETHAND;
        sigaction(number, &now, nullptr);
    }
}

}  // namespace qdq
