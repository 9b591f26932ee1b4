/*
 * Holds the fixed list behind the tools menu: every row joins a section and a text to a rule and
 * an action. A rule is a plain function that looks at the open calculator and says whether the row
 * applies to it, so the templates below turn lists of capabilities into such functions without any
 * stored state. An action makes a tool window, runs a command on the host or fills a submenu, and
 * the variant in Tool takes its alternative from the function's signature. Callers reach the rows
 * through tools().
 */
#include "tools/table.h"

#include "bridge/capabilities.h"
#include "bridge/cards.h"
#include "bridge/debugger.h"
#include "bridge/program_debugger.h"
#include "tools/card_commands.h"
#include "tools/card_library_window.h"
#include "tools/debugger_window.h"
#include "tools/hp41_card_commands.h"
#include "tools/hp75_load_window.h"
#include "tools/hp75_loop_window.h"
#include "tools/hp75_modules_window.h"
#include "tools/link_window.h"
#include "tools/memory_edit_window.h"
#include "tools/modules_window.h"
#include "tools/nut_ram_window.h"
#include "tools/paper_commands.h"
#include "tools/paper_window.h"
#include "tools/program_debugger_window.h"
#include "tools/program_library_window.h"
#include "tools/program_memory_window.h"
#include "tools/report_window.h"
#include "tools/stack_window.h"

namespace qdq {
namespace {

// Calculators with one of these.
template <qdq_capability... wanted>
bool has(const qdq_app* app) {
    // One of the wanted capabilities is enough, and the search ends at the first that is there. So
    // has<hp41, card_reader> also holds for a calculator that has a card reader but not hp41.
    return (qdq_has_capability(app, wanted) || ...);
}

using enum qdq_capability;

// Having a reader is tested apart from the card, or readsCards<false> could take a calculator
// without a reader for one whose reader is empty. With a reader, exactly one of the two forms
// holds, so inserting a blank card and removing a card are not offered together.
template <bool with_card>
bool readsCards(const qdq_app* app) {
    return qdq_has_capability(app, card_reader) && qdq_card_present(app) == with_card;
}

// The title serves as a yes or no here; what it says plays no part.
bool holdsCard(const qdq_app* app) {
    return qdq_has_capability(app, card_reader) && qdq_card_inserted_title(app);
}

// A rule by exclusion: a calculator passes unless it has hp75, even if it has none of the other
// capabilities named in this table.
bool hasRegisters(const qdq_app* app) { return !qdq_has_capability(app, hp75); }

// The arguments after a window class are part of the factory's type: LinkWindow with hpil_tcp and
// LinkWindow with pil_box are two different functions, and so two windows. The texts are more than
// labels, since ToolHost::choose() and offers() find an entry by its text without "&".
const Tool table[] = {
    {Tool::Programs, "Program &Memory...", has<program_view>, toolWindow<ProgramMemoryWindow>},
    {Tool::Programs, "&Stack and Registers...", hasRegisters, toolWindow<StackWindow>},
    {Tool::Programs, "Program Debugger...", qdq_program_debug_supported,
     toolWindow<ProgramDebuggerWindow>},
    {Tool::Programs, "Internal Debugger...", qdq_debug_supported, toolWindow<DebuggerWindow>},
    {Tool::Libraries, "Card Library...", has<hp41, card_reader>, toolWindow<CardLibraryWindow>},
    {Tool::Libraries, "Program Library...", has<program_library>, toolWindow<ProgramLibraryWindow>},
    {Tool::Libraries, "Load Program...", has<hp75>, chooseHp75Program},
    {Tool::Modules, "HP-41 Modules...", has<hp41>, toolWindow<ModulesWindow>},
    {Tool::Modules, "HP-75 Modules...", has<hp75>, toolWindow<Hp75ModulesWindow>},
    {Tool::Memory, "Nut RAM Editor...", has<nut_ram>, toolWindow<NutRamWindow>},
    {Tool::Memory, "HP-41 ROM Page View...", has<hp41>, toolWindow<ReportWindow, RomReport::pages>},
    {Tool::Memory, "HP-41 Module Information...", has<hp41>,
     toolWindow<ReportWindow, RomReport::modules>},
    {Tool::Memory, "HP-41 Memory Editor...", has<hp41>, toolWindow<MemoryEditWindow>},
    {Tool::Cards, "Insert Card...", has<card_reader>, insertCard},
    {Tool::Cards, "Read Card...", has<hp41>, readHp41Card},
    {Tool::Cards, "Write Card...", has<hp41>, writeHp41Card},
    {Tool::Cards, "Insert Blank Card", readsCards<false>, insertBlankCard},
    {Tool::Cards, "Remove Card", readsCards<true>, removeCard},
    {Tool::Cards, "Write to Card", has<card_reader>, writeToCard},
    {Tool::Cards, "Label Card...", readsCards<true>, labelCard},
    {Tool::Cards, "Save Returned Card...", holdsCard, saveCard},
    {Tool::Links, "Virtual HP-IL...", has<hpil>, toolWindow<LinkWindow, qdq_link::hpil_tcp>},
    {Tool::Links, "PIL-Box Serial Connection...", has<hpil>,
     toolWindow<LinkWindow, qdq_link::pil_box>},
    {Tool::Links, "HP-75 HP-IL Devices...", has<hp75>, toolWindow<Hp75LoopWindow>},
    {Tool::Printer, "Infrared Printer UDP...", has<infrared>,
     toolWindow<LinkWindow, qdq_link::infrared_udp>},
    {Tool::Printer, "82143A Printer UDP...", has<printer_mode>,
     toolWindow<LinkWindow, qdq_link::printer_udp>},
    {Tool::Printer, "82143A Serial Connection...", has<printer_mode>,
     toolWindow<LinkWindow, qdq_link::printer_serial>},
    {Tool::Printer, "82143A Printer Mode", has<printer_mode>, fillPrinterModes},
    {Tool::Printer, "Printer Paper", has<printer>, toolWindow<PaperWindow>},
    {Tool::Printer, "Export Printer Paper...", has<printer>, exportPaper},
    {Tool::Printer, "Copy Printer Paper as Text", has<printer>, copyPaperText},
    {Tool::Printer, "Save Printer Paper as Text...", has<printer>, savePaperText},
    {Tool::Printer, "Clear Printer Paper", has<printer>, tearPaper},
};

}  // namespace

// The span takes its length from the array, so a new row needs no count changed, and it stays
// valid because the table is static.
std::span<const Tool> tools() { return table; }

}  // namespace qdq
