// What the user typed to start the program, and which calculator is meant by it.
#pragma once

#include <QString>
#include <optional>

class QCoreApplication;

namespace qdq {

struct CommandLine {
    QString faces;       // the folder with the calculators; empty when there is none
    QString calculator;  // its name or a path; empty when the user named none
    bool byName = false;
    bool newWindow = false;  // whatever the settings say of a single one
    bool sound = true;
    bool debugger = false;      // it stands still, and the debugger is open
    bool debugPacs = false;     // About tells of faceplate packs
    QString screenshot;         // where to save one
    int screenshotAfter = 600;  // ms
};

// Answers --help and mistakes by itself and ends the program.
CommandLine readCommandLine(const QStringList& arguments);

// The folder beside the program that holds the calculators; empty when there is none.
QString findFaces();

// What goes with the calculators, such as "cards": beside their folder or in it, or else the
// program's own. Empty when there is none.
QString findBeside(const QString& calculators, const QString& name);

// The file of the calculator that the user named; nothing when there is no such calculator.
std::optional<QString> findCalculator(const CommandLine& line);

}  // namespace qdq
