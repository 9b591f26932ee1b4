// Runs the tests in a Qt application without a screen, each as its user's first start.
#include <gtest/gtest.h>

#include <QApplication>
#include <QDir>
#include <QStandardPaths>

#include "bridge/rooms.h"
#include "own_home.h"
#include "settings.h"

namespace {

struct Home : testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        qdq::settings().clear();
        QDir(QStandardPaths::writableLocation(QStandardPaths::AppDataLocation)).removeRecursively();
    }
    OwnHome home;
};

}  // namespace

int main(int argc, char** argv) {
    auto* home = new Home;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    testing::InitGoogleTest(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(home);
    qdq_plug_in_rooms();
    QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
