// The program's window: a calculator, its menus, and the timer that lets time pass for it. Each
// subject below has a file of its own, main_window_<subject>.cpp, which also builds its menu.
#pragma once

#include <QElapsedTimer>
#include <QMainWindow>
#include <QTimer>
#include <functional>

class QMenu;

namespace qdq {

class FaceWidget;

class MainWindow : public QMainWindow {
    Q_OBJECT

public:
    // `faces` is the folder with the calculators.
    explicit MainWindow(const QString& faces, QWidget* parent = nullptr);

    // --- Frame (main_window.cpp) ---
    QString modelId() const;
    // Says why something could not be done. Waits for the window when it is not on screen yet.
    void error(const QString& title, const QString& text);

    // --- Documents: choosing, opening and remembering calculators ---
    bool openDocument(const QString& path);
    bool openLastOrDefault();
    void applyTitle();

    // --- View: how large the face is drawn ---
    double defaultZoom() const;

protected:
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;

private slots:
    void tick();

private:
    // --- Frame ---
    void wake();
    QString calculatorsFolder;
    FaceWidget* face;
    QTimer tickTimer;
    QElapsedTimer tickClock;
    qint64 lastTick = 0;
    QList<std::function<void()>> onceShown;  // what waits for the window

    // --- Menus (main_window_menus.cpp) ---
    void buildMenus();
    QAction* add(QMenu* menu, const QString& text, std::function<void()> run,
                 const QKeySequence& shortcut = {});
    void showMenusAt(QPoint position);

    // --- Documents ---
    void buildFileMenu();
    unsigned scanCatalog();
    void refreshCatalog();
    void openCalculatorDialog();
    void newWindow();
    bool afterOpen(const QString& path);
    void remember(const QString& path);
    void refreshRecent();
    QMenu* chooseMenu = nullptr;
    QMenu* recentMenu = nullptr;

    // --- View ---
    struct ZoomGeometry {
        QSizeF oneX;      // the face at zoom 1
        QSize chrome;     // what the window adds around it
        QSize available;  // the screen without its panels
        int screenHeight;
    };
    ZoomGeometry zoomGeometry() const;
    void fitWindowToFace();
};

}  // namespace qdq
