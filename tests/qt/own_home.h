// Folders of its own for a program with windows, which sees and changes nothing of its user's.
#pragma once

#include <QDir>
#include <QTemporaryDir>

struct OwnHome {
    OwnHome() {
        for (const char* place : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            qputenv(place, folder.path().toLocal8Bit());
        qputenv("XDG_RUNTIME_DIR", running.path().toLocal8Bit());  // where only its owner may look
    }
    QTemporaryDir folder{QDir::tempPath() + "/50%1 &Söhne-XXXXXX"}, running;
};
