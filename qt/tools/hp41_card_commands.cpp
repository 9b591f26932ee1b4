/*
 * Reads a card file into the calculator, or writes one from it, and tells the user how it went.
 * Both commands ask for a path, hand it to the bridge and end in tell(). Writing first asks
 * whether a track is wanted, and otherwise goes on only with exactly one program in memory.
 */
#include "tools/hp41_card_commands.h"

#include <QCoreApplication>
#include <QFileDialog>

#include "bridge/card41.h"
#include "new_file.h"
#include "tools/program_memory_window.h"
#include "tools/tool_host.h"

namespace qdq {
namespace {

// Free functions have no tr() of their own, so this one looks the texts up under a fixed context.
QString tr(const char* text) { return QCoreApplication::translate("qdq::Cards", text); }

// The host hears of a change before the message is shown, and on failure as well as success. The
// title comes untranslated and is translated here.
void tell(ToolHost& host, bool well, const char* title, const QString& text) {
    host.calculatorChanged();
    well ? host.notice(tr(title), text) : host.error(tr(title), text);
}

void writeTrack(ToolHost& host) {
    const QString path = chooseNewFile(host.widget(), tr("Write Card"), tr("Magnetic card (*.xml)"),
                                       tr("card") + ".xml");
    if (path.isEmpty()) return;
    std::string message;
    // The bridge fills in the message, which is shown whether the track was written or not.
    const bool written = qdq_card41_write_track(host.app(), path.toStdString(), message);
    tell(host, written, "Write Card", QString::fromStdString(message));
}

}  // namespace

void readHp41Card(ToolHost& host) {
    const QString path = QFileDialog::getOpenFileName(
        host.widget(), tr("Read Card"), {},
        inAnyCase(tr("HP-41 program card dump (*.raw)") + ";;" + tr("Magnetic card (*.xml)") +
                  ";;" + tr("All files (*)")));
    if (path.isEmpty()) return;
    std::string message;
    const bool read = qdq_card41_read(host.app(), path.toStdString(), message);
    tell(host, read, "Read Card", QString::fromStdString(message));
}

void writeHp41Card(ToolHost& host) {
    // This comes before the count of programs, so a wanted track is written even when there are
    // none.
    if (qdq_card41_wants_track(host.app())) return writeTrack(host);
    const int programs = qdq_card41_programs(host.app());
    if (programs == 0)
        return host.notice(tr("Write Card"),
                           tr("There are no programs in memory to write to a card."));
    if (programs > 1) {
        const QString hint =
            tr("Several programs: choose one, then Export... it as an HP-41 program (*.raw).");
        // The hint goes into the status of the opened window too, where it can still be read after
        // the notice is closed.
        host.open<ProgramMemoryWindow>().setStatus(hint);
        return host.notice(tr("Write Card"), hint);
    }
    const QString path = chooseNewFile(host.widget(), tr("Write Card"),
                                       tr("HP-41 program card dump (*.raw)"), tr("card") + ".raw");
    if (path.isEmpty()) return;
    const bool written = qdq_card41_write(host.app(), path.toStdString());
    tell(host, written, "Write Card",
         written ? tr("Program written to a card dump.")
                 : tr("The card dump could not be written."));
}

}  // namespace qdq
