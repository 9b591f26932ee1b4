/*
 * Carries out the user's commands for the card in the reader: inserting, removing, recording,
 * labelling and saving it. Commands that would lose what is on the card first pass cardMayGo(),
 * which offers to save it and can stop them. Most then call the bridge and hand its result to
 * done(), which updates the host and reports a failure.
 */
#include "tools/card_commands.h"

#include <QCoreApplication>
#include <QFileDialog>

#include "bridge/capabilities.h"
#include "bridge/cards.h"
#include "message.h"
#include "new_file.h"
#include "tools/card_label_dialog.h"
#include "tools/tool_host.h"

namespace qdq {
namespace {

QString tr(const char* text) { return QCoreApplication::translate("qdq::Cards", text); }

// Takes the texts untranslated and translates them only on failure. The host is told in either
// case, and before the message appears.
void done(ToolHost& host, bool well, const char* title, const char* problem) {
    host.calculatorChanged();
    if (!well) host.error(tr(title), tr(problem));
}

// Both sides of a card have one title, and a file each.
QString fileName(const qdq_app* app) {
    // A slash would be taken for a folder, so it becomes a hyphen. The second side of a card
    // titled "A/B  test" gives "A-B test-2"; a blank title gives the word for card.
    const QString title =
        QString::fromStdString(qdq_card_inserted_title(app).value_or("")).simplified();
    const QString name = title.isEmpty() ? tr("card") : QString(title).replace('/', '-');
    return qdq_card_is_second_side(app) ? name + "-2" : name;
}

// True when it is in a file now.
bool saveToFile(ToolHost& host, QWidget* over) {
    const bool hp65 = qdq_is_hp65(host.app());
    NewFileDialog dialog(over, tr("Save Returned Card"), {},
                         hp65 ? tr("HP-65 program card (*.prog)") : tr("Magnetic card (*.xml)"));
    forNewFile(dialog);
    // Has to be set before the next line, which builds the proposed name from it.
    dialog.setDefaultSuffix(hp65 ? "prog" : "xml");
    dialog.selectFile(fileName(host.app()) + '.' + dialog.defaultSuffix());
    if (!dialog.exec()) return false;
    const bool saved = qdq_card_save(host.app(), dialog.selectedFiles().value(0).toStdString());
    done(host, saved, "Card reader",
         "No completed card to save, or the file could not be written.");
    return saved;
}

}  // namespace

// False stops the caller's command. Save lets the card go only once the file is written, so a
// cancelled file dialog or a failed write keeps the card where it is. The answers set goes by
// reference, so one must have been given before it is returned.
bool cardMayGo(ToolHost& host, QWidget* over) {
    if (!qdq_card_unsaved(host.app())) return true;
    bool goes = false;
    askNow(over, QMessageBox::Question, tr("Card reader"),
           tr("What is written on the card is in no file yet. Save the card before it goes?"),
           {{QMessageBox::Save, [&] { goes = saveToFile(host, over); }},
            {QMessageBox::Discard, [&] { goes = true; }},
            {QMessageBox::Cancel}});
    return goes;
}

void insertCard(ToolHost& host) {
    if (!cardMayGo(host, host.widget())) return;
    const QString cards = tr("Magnetic card (*.xml)") + ";;" + tr("All files (*)");
    const QString path = QFileDialog::getOpenFileName(
        host.widget(), tr("Insert Card"), {},
        inAnyCase(qdq_is_hp65(host.app())
                      ? tr("HP-65 program card (*.prog *.txt *.dat)") + ";;" + cards
                      : cards));
    if (path.isEmpty()) return;
    // The program that gives way to the card's may have been typed just now, and be in no file.
    bool inserted = true;  // else, the user keeps what could not be saved
    // The result is true only when the card went in and the calculator cannot record on it, which
    // is when the card's program takes the place of the old one.
    host.replaceCalculator([&] {
        inserted = qdq_card_insert(host.app(), path.toStdString());
        return inserted && !qdq_card_can_record(host.app());  // in W/PRGM it writes on the card
    });
    done(host, inserted, "Card reader",
         "Cannot insert card. Check format, reader availability, and whether a card is already in "
         "use.");
}

void insertBlankCard(ToolHost& host) {
    // With a card in the reader the same command takes it out instead, and removeCard() asks about
    // unsaved contents.
    if (qdq_card_present(host.app())) return removeCard(host);
    const auto insert = [&host] {
        const bool inserted = qdq_card_insert_blank(host.app());
        done(host, inserted, "Card reader", "Card reader unavailable or busy.");
        return inserted;
    };
    if (!qdq_card_blank_clears_program(host.app())) return void(insert());
    host.ask(host.widget(), QMessageBox::Warning, tr("Card reader"),
             tr("In RUN the calculator reads the card, and a blank one clears its program. Insert "
                "it?"),
             {{QMessageBox::No},
              {QMessageBox::Yes, [&host, insert] { host.replaceCalculator(insert); }}});
}

void removeCard(ToolHost& host) {
    if (!cardMayGo(host, host.widget())) return;
    done(host, qdq_card_remove(host.app()), "Card reader", "Card reader unavailable or busy.");
}

void writeToCard(ToolHost& host) {
    // Recording replaces what the card holds, so that may need saving first. Where recording is
    // not possible nothing would be lost, and the notice below follows without a question.
    if (qdq_card_can_record(host.app()) && !cardMayGo(host, host.widget())) return;
    const bool writes = qdq_card_record(host.app());
    host.calculatorChanged();
    if (!writes)
        host.notice(tr("Write to Card"),
                    tr("Set W/PRGM and use a writable card with the reader idle."));
}

void labelCard(ToolHost& host) {
    if (!qdq_card_present(host.app())) return;
    CardLabelDialog(host).exec();
}

// The result can be dropped, as saveToFile() has already reported a failed write.
void saveCard(ToolHost& host) { saveToFile(host, host.widget()); }

}  // namespace qdq
