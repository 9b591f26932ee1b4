// The program's window: a calculator, its menus, and the timer that lets time pass for it. Each
// subject below has files of its own, main_window_<subject>.cpp, which also build its menu.
#pragma once

#include <QDeadlineTimer>
#include <QDir>
#include <QElapsedTimer>
#include <QHash>
#include <QIcon>
#include <QMainWindow>
#include <QMessageBox>
#include <QSet>
#include <QTimer>
#include <functional>
#include <map>
#include <vector>

#include "bridge/qdq.h"
#include "card_catalog.h"
#include "settings.h"
#include "state_files.h"
#include "tools/tool_host.h"
#include "zoom.h"

class QActionGroup;
class QMimeData;
class QMenu;

namespace qdq {

class BackLabelWindow;
class FaceWidget;
class OverlayMenu;
class ScreenMenu;

class MainWindow : public QMainWindow, public ToolHost {
    Q_OBJECT

public:
    // `faces` is the folder with the calculators.
    explicit MainWindow(const QString& faces, QWidget* parent = nullptr);
    ~MainWindow() override;

    // --- Frame (main_window.cpp) ---
    QString modelId() const;  // empty without a calculator
    void restorePlace();      // where the last one was closed
    // `token` is what a Wayland compositor gave to the program that the user started.
    void bringForward(const QString& token = {});
    void setSoundEnabled(bool on);
    // Says why something could not be done. Waits for the window when it is not on screen yet.
    void error(const QString& title, const QString& text) override;
    void notice(const QString& title, const QString& text) override;
    void ask(QWidget* over, QMessageBox::Icon icon, const QString& title, const QString& text,
             Answers answers) override;
    bool asksAtClose = true;  // about what would be lost
    // All that the next start goes on from. What cannot be saved is said where the program was
    // started.
    void saveUnasked();
    bool silent = false;     // whatever the settings say
    bool debugPacs = false;  // About tells where faceplate packs were looked for

    // --- Documents: choosing, opening and remembering calculators and their states ---
    bool openDocument(const QString& path);
    bool openLastOrDefault();
    void applyTitle();

    // --- Menus ---
    QMenu* menu(const QString& title) const;     // of the menu bar, when it is visible
    QAction* action(const QString& name) const;  // by its text, in any menu

    // --- Tools (main_window_tools.cpp) ---
    void startInDebugger();  // with the calculator standing still
    qdq_app* app() const override;
    unsigned serial() const override;
    const QString& calculators() const override { return calculatorsFolder; }
    CardCatalog& cards() override { return collections; }
    QWidget* widget() override { return this; }
    void calculatorChanged() override;
    void calculatorReplaced() override;
    bool replaceCalculator(const std::function<bool()>& change) override;
    ToolWindow& openTool(MakeWindow make) override;
    void choose(const QString& entry) override;
    bool offers(const QString& entry) const override;

    // --- View: how the face is shown (main_window_view.cpp, _zoom, _layout, _shape) ---
    // After a calculator was opened, in this order.
    void applyOrientation();
    void applySavedView();
    void applySavedSpeed();
    void applySavedZoom();
    void fitWindowToFace();

    double defaultZoom() const;
    void zoomTo(double zoom);
    void zoomBy(int direction);
    void rotate();
    void chooseSkin(const QString& path, bool remembered);
    void setKeymapLabels(bool on);
    void togglePause();
    void showPause();

protected:
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;  // main_window_zoom.cpp
    void changeEvent(QEvent* event) override;
    QString droppedFile(const QMimeData* data) const;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private slots:
    void tick();

private:
    // --- Frame ---
    void wake();
    void rememberWindow();
    void faceChanged();  // another calculator, or another skin for it
    QString calculatorsFolder;
    CardCatalog collections;
    FaceWidget* face;
    QTimer tickTimer;
    QElapsedTimer tickClock;
    qint64 lastTick = 0;
    bool soundOn = false;
    QList<std::function<void()>> onceShown;  // what waits for the window

    // --- Menus (main_window_menus.cpp) ---
    using Rule = std::function<bool(const qdq_app*)>;  // only asked about an open calculator
    void buildMenus();
    QAction* add(QMenu* menu, const QString& text, std::function<void()> run,
                 const QKeySequence& shortcut = {});
    // An entry for those calculators for which the rule holds; without a rule for all of them.
    QAction* addEntry(QMenu* menu, const QString& text, Rule rule, std::function<void()> run);
    void showMenusAt(QPoint position);
    void refreshEnabled();      // entries that need a calculator, and check marks that follow it
    void updateTools();         // entries with a rule of their own
    void refreshToolWindows();  // those that are visible
    QList<QAction*> calculatorEntries;  // enabled while a calculator is open
    QList<std::pair<QAction*, Rule>> ruledEntries;

    // --- Documents ---
    void buildFileMenu();
    unsigned scanCatalog();
    void refreshCatalog();
    void chooseCalculator(const QString& path);
    void openCalculatorDialog();
    void newWindow();
    // Both take the place of a calculator that has been left.
    bool openCalculator(const QString& path, bool resume);
    void afterOpen(const QString& path, const QString& document);
    void refreshModelMenus();
    void remember(const QString& path);
    void refreshRecent();
    static QString modelOf(const QString& skin);  // as its state files are called
    QString currentPath;                          // of the skin that is shown
    QMenu* chooseMenu = nullptr;
    QMenu* recentMenu = nullptr;

    // --- Saved states ---
    void startAutosave();
    void autosaveSoon();
    void autosaveTyped();
    bool keepState(const QString& path);  // with the paper, in a file of the program's own
    bool takeState(const QString& path);
    bool autosaveNow();
    bool saveCalculator();  // as the options have it; false when it could not be done
    // To be called before a calculator goes, whatever comes then. False when the user keeps it.
    bool leaveCalculator();
    bool editsMayGo(bool atEnd = false);  // to be called before another calculator comes
    void resumeLatest(const QString& model);
    bool openStateFile(const QString& path);
    void openState();
    void saveStateAs();
    void resetCalculator();
    void factoryReset();
    StateFiles states;
    QString stateFolder = StateFiles::folder(StateFiles::Saved);  // where the user looks for them
    QString saveFolder = QDir::homePath();                        // and where he saves his own
    QTimer autosaveTimer;
    QDeadlineTimer autosaveDue;  // whatever the user does

    // --- HP-41: a new one, and its exchange with other programs ---
    void addHp41Entries(QMenu* menu);
    void newHp41Session();
    bool startHp41Session(bool removeModules);
    void chooseFile(const QString& title, const QString& filter, const QString& newSuffix,
                    std::function<void(const QString&)> run);
    bool openLod(const QString& path);
    void exportLod(const QString& path);
    void importDump(const QString& path);
    void exportDump(const QString& path);

    // --- Firmware ---
    void fillFirmwareMenu(QMenu* menu);
    void chooseFirmware(const std::string& name);
    void updateGuise();
    QString missingGuise;  // that the user knows of

    // --- Edit ---
    void buildEditMenu();
    void copyDisplayValue();
    void copyDisplayText();
    void copyDisplayImage();
    void finishInput();
    void paste();
    bool pasting() const { return pasteJob != nullptr; }
    void pasteTick();
    void cancelPaste(bool tell);
    QAction* pauseEntry = nullptr;
    qdq_paste_ref pasteJob;
    QElapsedTimer pasteClock;

    // --- Settings ---
    static bool option(qdq_option option) { return setting::option(option).get(); }
    void applyOptions();
    static void keepOnTop(QWidget& own);  // a tool, or the back label
    void applyCoreSettings();
    void applyPaper();  // how the open calculator draws it
    void showSettings();

    // --- Help ---
    void buildHelpMenu();
    void fillDocumentation();
    void openDocumentation(const QString& target);
    void showKeyboardHelp();
    void showAbout();
    QMenu* documentationMenu = nullptr;
    QAction* keymapEntry = nullptr;

    // --- Tools ---
    void buildToolsMenu();
    QMenu* toolsMenu = nullptr;
    std::map<MakeWindow, ToolWindow*> toolWindows;
    QSet<ToolWindow*> putAway;  // for this calculator does not have them

    // --- View ---
    void adaptToPlatform();   // called by the constructor before buildMenus
    void buildViewMenu();     // called by buildMenus
    void refreshViewMenu();   // called by refreshEnabled: what is visible, enabled and checked
    void updateViewExtras();  // menus that few calculators have
    void windowStateChanged();
    void rememberShownOrientation();  // called when the window closes, too

    void buildSpeedMenu(QMenu* menu);
    void buildZoomMenu(QMenu* menu);
    void setSpeed(int index);
    void showBackLabel();
    void toggleMagnify();
    void buildDisplayFontMenu(QMenu* menu);
    void setHp41Font(int index);

    bool fillsScreen() const;
    QSize frameSize() const;
    ZoomGeometry zoomGeometry() const;
    void resizeWindow(QSize size);
    void keepWithin(const QRect& room, QSize size);
    // Gives the face this size in design units times the scale, and the window what it needs.
    void fitWindowToDesign(QSize design, double scale);
    QSize proportions() const;
    void tellAspect();
    void snapToProportions();
    void settleSize();
    bool keepProportions() const;
    void toggleProportions();
    void updateBoxing();

    void toggleLock();
    void toggleCompact();
    void fillSkinMenu(QMenu* menu, bool all);  // also File's "Select skin"
    void browseSkin();

    bool shapeActive() const;
    void refreshShape();
    void applyShape(const QRegion& outline);
    void applyIcon();

    QTimer settleTimer;                      // until the window's size stays
    bool snapping = false;                   // the window is resizing itself
    QSize snappedFrom, snappedTo;            // the last time that it did
    struct Drag {                            // of an edge or a corner
        std::vector<QSize> sizes{QSize()};   // of the window before it, and that it was given since
        bool width = false, height = false;  // what of it has changed
    } drag;
    // On Wayland, the window gets the keyboard back when a dialog closes, and some compositors tell
    // it its size with that: the one from before the command.
    struct {
        QSize before, size;
        QDeadlineTimer until;
    } askedFor;
    bool fitsWhenRestored = false;  // what it shows has changed while it filled the screen
    bool shapeWanted = false, boxedFace = false, rotatedLetterbox = false;
    QHash<QString, QIcon> icons;  // by model
    QList<QAction*> viewEntries;  // need a calculator
    QAction *rotateEntry = nullptr, *lockEntry = nullptr, *compactEntry = nullptr,
            *magnifyEntry = nullptr, *proportionsEntry = nullptr, *backLabelEntry = nullptr;
    QActionGroup* speeds = nullptr;
    QMenu* displayFontMenu = nullptr;
    ScreenMenu* screenMenu = nullptr;
    OverlayMenu* overlayMenu = nullptr;
    BackLabelWindow* backLabel = nullptr;
};

}  // namespace qdq
