/*
 * Turns the program's arguments into a CommandLine and finds the calculator it names.
 * readCommandLine() settles the calculators' folder first, and findCalculator() then uses that
 * folder and the name to return a path. Both scan the bridge's catalog before they list or resolve
 * names. findBeside() searches a fixed order of places for what goes with the calculators.
 */
#include "command_line.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDir>

#include "bridge/qdq.h"
#include "catalog.h"

namespace qdq {

CommandLine readCommandLine(const QStringList& arguments) {
    QCommandLineParser parser;
    parser.addHelpOption();
    parser.addPositionalArgument(
        "calculator", "A calculator name, a skin (.kml) or a saved state (.qsv) to open.",
        "[calculator]");
    parser.addOptions({
        {{"m", "model"}, "Open this calculator by name.", "name"},
        {"new-window", "Open a window even when the settings want a single one."},
        {"console",
         "Start paused with the Internal Debugger open (the HP-41CV when no calculator is named)."},
        {"debug-pacs", "Show in About which faceplate packs were found, and where."},
        {"screenshot", "Save the window as a PNG after a moment and quit (for tests).", "png"},
        {"screenshot-after", "Milliseconds to wait before the screenshot (default 600).", "ms",
         "600"},
        {{"f", "faceplates"}, "The folder with the calculators.", "folder"},
        {"no-sound", "Do not open the sound device."},
    });
    // parse() neither prints nor exits, unlike process(). The help text lists the calculators, so
    // their folder has to be known and scanned before anything is shown.
    const bool understood = parser.parse(arguments);

    CommandLine line;
    line.faces = parser.isSet("faceplates") ? parser.value("faceplates") : findFaces();
    if (parser.isSet("faceplates") && !QFileInfo(line.faces).isDir()) {
        fprintf(stderr, "quenderil-plus: there is no folder \"%s\".\n", qPrintable(line.faces));
        exit(2);
    }
    // Calculators are remembered, and shown by other windows, with the path that it gives them.
    if (!line.faces.isEmpty()) line.faces = QDir(line.faces).absolutePath();
    if (!understood || parser.isSet("help")) {
        if (!line.faces.isEmpty()) qdq_catalog_scan(line.faces.toStdString());
        parser.setApplicationDescription(
            QString("An emulator for pre-Saturn HP calculators.\n\n"
                    "A calculator is named by its model or folder (41cx, 97, 15c-adaptive) or "
                    "given as a skin (.kml) or a saved state (.qsv).\nCalculators: %1")
                .arg(QString::fromStdString(qdq_catalog_names())));
        // Parses the same arguments again, and this time prints the help or the error and ends the
        // program.
        parser.process(arguments);
    }
    line.byName = parser.isSet("model");
    // value(0) gives an empty string when there is no positional argument. With --model, a
    // positional argument is ignored.
    line.calculator = line.byName ? parser.value("model") : parser.positionalArguments().value(0);
    line.newWindow = parser.isSet("new-window");
    line.sound = !parser.isSet("no-sound");
    line.debugger = parser.isSet("console");
    line.debugPacs = parser.isSet("debug-pacs");
    line.screenshot = parser.value("screenshot");
    line.screenshotAfter = parser.value("screenshot-after").toInt();
    return line;
}

QString findFaces() {
    for (const char* place :
         {"/faceplates", "/all-calculators", "/../share/quenderil-plus/faceplates",
          "/../faceplates", "/../all-calculators"}) {
        const QString folder = QCoreApplication::applicationDirPath() + place;
        // The first place that is a folder wins, so the order of the list is the order of
        // preference.
        if (QFileInfo(folder).isDir()) return QDir::cleanPath(folder);
    }
    return {};
}

QString findBeside(const QString& calculators, const QString& name) {
    QStringList places{QCoreApplication::applicationDirPath()};
    // Each round puts its two places in front, so the last one is searched first: calculators/..,
    // calculators, then the same two for findFaces(), and the program's own folder at the end.
    for (const QString& faces : {findFaces(), calculators})
        if (!faces.isEmpty()) places = QStringList{faces + "/..", faces} + places;
    for (const QString& place : places)
        if (const QFileInfo found(place + '/' + name); found.exists())
            return found.absoluteFilePath();
    return {};
}

std::optional<QString> findCalculator(const CommandLine& line) {
    const QString& named = line.calculator;
    const auto skinIn = [](const QDir& folder) -> std::optional<QString> {
        const QStringList skins = folder.entryList({"*.kml"}, QDir::Files);
        if (skins.isEmpty()) return {};
        return folder.absoluteFilePath(skins.first());
    };
    const QFileInfo file(named);
    // Without --model, an existing file or anything with a slash or a dot counts as a path: "41cx"
    // normally goes to the catalog, "./41cx" does not. A folder stands for its first .kml. A path
    // that does not exist is returned too, so that opening it can fail with a reason.
    if (!line.byName && (file.isFile() || named.contains('/') || named.contains('.')))
        // It is remembered, and the next start has another folder.
        return (file.isDir() ? skinIn(named) : std::nullopt).value_or(file.absoluteFilePath());

    if (line.faces.isEmpty()) return {};
    qdq_catalog_scan(line.faces.toStdString());
    if (const auto skin = qdq_catalog_resolve(named.toStdString()))
        return chosenSkin(QString::fromStdString(*skin));

    // A calculator with a fault is not in the catalog. Opening it says what the fault is.
    return named.isEmpty() ? std::nullopt : skinIn(line.faces + '/' + named);
}

}  // namespace qdq
