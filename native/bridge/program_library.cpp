/*
 * Opens a library of program listings, lists its programs by book for a calculator, and loads one
 * of them. The number in a listed row is the program's place in the whole library, not in its
 * book, and planning and loading take that same number back. The library is not changed after it
 * is opened.
 */
#include "bridge/program_library.h"

#include "base/text.h"
#include "programs/library.h"

struct qdq_programs {
    qd_program_library library;
};
void qdq_programs_close(qdq_programs* library) { delete library; }

// A library that cannot be opened gives a null handle, which the functions below accept.
qdq_programs_ref qdq_programs_open(const std::string& manifest) {
    auto library = qd_program_library_open(manifest);
    return qdq_programs_ref(library ? new qdq_programs{std::move(*library)} : nullptr);
}

std::vector<qdq_library_book> qdq_programs_books(const qdq_programs* of, const qdq_app* app,
                                                 bool all_models) {
    std::vector<qdq_library_book> books;
    if (!of || !app) return books;
    // Books are entered in the library's order, still without programs, because entry.book is used
    // as an index into this list.
    for (const auto& book : of->library.books)
        books.push_back(
            {book.id, book.title, book.part, book.edition, book.credit, book.source, {}});
    for (size_t i = 0; i < of->library.programs.size(); ++i) {
        const auto& entry = of->library.programs[i];
        if (!all_models && !qd_program_library_offers_active(entry, *app)) continue;
        const auto capacity = qd_program_library_capacity(entry, *app);
        // The first text that exists wins: the capacity's own, then steps, then bytes. With no
        // capacity text, 40 steps and 70 bytes give "40 steps".
        std::string size = capacity.row;
        if (size.empty() && entry.steps) size = format_text("%d steps", entry.steps);
        if (size.empty() && entry.bytes) size = format_text("%d bytes", entry.bytes);
        books[entry.book].programs.push_back(
            {static_cast<int>(i), qd_program_entry_name(entry), entry.model, entry.page,
             entry.as_printed ? "As printed by HP" : "", entry.note, size, capacity.message});
    }
    // Empty books go only now; removing them earlier would shift the places that entry.book points
    // to.
    std::erase_if(books, [](const auto& book) { return book.programs.empty(); });
    return books;
}

qdq_program_plan qdq_programs_plan(const qdq_programs* of, const qdq_app* app, int index) {
    if (!of || !app || index < 0) return {qdq_plan::refused, "No program is selected."};
    auto plan = qd_program_library_plan(*app, of->library, static_cast<size_t>(index));
    // The kind is cast by number, so qdq_plan must keep the order of the core's kinds.
    return {static_cast<qdq_plan>(plan.kind), std::move(plan.text)};
}

bool qdq_programs_load(const qdq_programs* of, qdq_app* app, int index, bool replace,
                       std::string& message) {
    if (!of || !app || index < 0) {
        message = "No program is selected.";
        return false;
    }
    translation_report report;
    // The core answers 0 for success. What was read back is added to the message only after a
    // failure.
    const bool done = qd_program_library_load(*app, of->library, static_cast<size_t>(index),
                                              replace, report) == 0;
    message = report.message;
    if (!done && !report.readback_text.empty())
        message += "\n\nRead back from the calculator:\n" + report.readback_text;
    return done;
}
