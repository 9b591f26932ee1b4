/*
 * Stores what a listing says of itself in the program, cutting long texts to their limits instead
 * of refusing them.
 */
#include "listing/limits.h"

#include "base/text.h"
#include "base/words.h"

void set_model(qd_program& program, std::string_view model) {
    if (begins(model, "HP") && model.size() > 2) {  // "HP-15C"
        // "HP-15C" has its first other character at 3, a digit, so "15C" is left and "15c" is
        // stored. Without a digit there, the name keeps its "HP".
        const size_t name = model.find_first_not_of("- _", 2);
        if (name != model.npos && is_digit(model[name])) model.remove_prefix(name);
    }
    program.model = lower_case(cut_at_character(model, model_limit));
}

void set_title(qd_program& program, std::string_view title) {
    program.title = cut_at_character(title, title_limit);
}

void add_source(qd_program& program, std::string_view source) {
    // Sources beyond the sixteenth are dropped without an error.
    if (program.sources.size() < sources_limit)
        program.sources.emplace_back(cut_at_character(source, source_limit));
}
