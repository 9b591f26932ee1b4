// How long a letter in the search field of the card library takes, with as many cards as it lists.
//   card_library_benchmark CALCULATOR.kml    an HP-65, for which the cards are
#include <QApplication>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTreeView>
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "../tests/qt/own_home.h"
#include "bridge/rooms.h"
#include "main_window.h"
#include "tools/card_library_window.h"

namespace {

// Lays out 16 collections of 512 cards, 8,192 in all, in folders named 0 to 15 that each hold one
// manifest.xml. The number behind a title is the card's own: card 12 is "Moving average 12", for
// 12 % 4 is 0.
void write_collections(const std::filesystem::path& cards) {
    constexpr const char* subjects[] = {"Moving average", "Loan payment", "Great circle",
                                        "Prime factors"};
    for (int collection = 0; collection < 16; ++collection) {
        const auto folder = cards / std::to_string(collection);
        std::filesystem::create_directories(folder);
        // The stream closes at the end of each round, so a manifest is complete on disk before the
        // next one is begun.
        std::ofstream file(folder / "manifest.xml");
        file << "<library version='1'><pac id='p' name='HP-65 Pac " << collection << "'/>";
        for (int card = 0; card < 512; ++card)
            file << "<card><pac>p</pac><id>C-" << card << "</id><title>" << subjects[card % 4]
                 << ' ' << card << "</title><file>f</file><provenance>mine</provenance></card>";
        file << "</library>";
    }
}

}  // namespace

int main(int count, char** arguments) {
    // Must come before the QApplication, which picks its platform while it is constructed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const OwnHome home;
    const QApplication application(count, arguments);
    qdq_plug_in_rooms();
    if (count < 2) return 1;
    const QTemporaryDir folder;
    const std::filesystem::path beside = folder.path().toStdString();
    write_collections(beside / "cards");
    std::filesystem::create_directory(beside / "faceplates");

    qdq::MainWindow window(folder.path() + "/faceplates");
    window.show();
    if (!window.openDocument(arguments[1])) return 1;
    auto& library = window.open<qdq::CardLibraryWindow>();
    // Handles what opening the windows has left in the queue, or the first letter would pay for
    // it.
    QApplication::processEvents();
    auto* search = library.findChild<QLineEdit*>();
    std::printf("%d cards\n", library.findChild<QTreeView*>()->model()->rowCount());
    std::vector<double> times;
    // Ten rounds of nine letters give 90 times. Emptying the field happens before the clock
    // starts.
    for (int round = 0; round < 10; ++round) {
        search->clear();
        for (const QChar letter : QString("average 1")) {
            const auto start = std::chrono::steady_clock::now();
            search->insert(letter);
            // Belongs to the measured time: the repainting that a letter causes waits in the event
            // queue until here.
            QApplication::processEvents();
            times.push_back(
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
                    .count());
        }
    }
    std::sort(times.begin(), times.end());
    // Relies on the sorting: of 90 times, index 45 is the upper of the two middle ones, and the
    // last is the slowest.
    std::printf("a letter: %.1f ms, at most %.1f ms\n", times[times.size() / 2], times.back());
}
