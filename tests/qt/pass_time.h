// Time for windows whose timers come late when the machine is busy.
#pragma once

#include <gtest/gtest.h>

#include <QTest>
#include <QTimer>

// Until all timers have come that were due before.
inline void passTime(int milliseconds) {
    QTimer last;
    last.setSingleShot(true);
    last.start(milliseconds);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !last.isActive(); }, 60000));
}
