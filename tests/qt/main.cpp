// Runs the tests in a Qt application without a screen, each as its user's first start.
#include <gtest/gtest.h>

#include <QApplication>
#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>

#include "bridge/rooms.h"
#include "settings.h"

namespace {

struct Home : testing::EmptyTestEventListener {
    Home() {
        for (const char* place : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            qputenv(place, folder.path().toLocal8Bit());
        qputenv("XDG_RUNTIME_DIR", running.path().toLocal8Bit());  // where only its owner may look
    }
    void OnTestStart(const testing::TestInfo&) override {
        qdq::settings().clear();
        QDir(QStandardPaths::writableLocation(QStandardPaths::AppDataLocation)).removeRecursively();
    }
    QTemporaryDir folder, running;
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
