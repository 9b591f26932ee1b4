#include "listing/limits.h"

#include "base/text.h"

void set_model(qd_program& program, std::string_view model) {
    program.model = lower_case(cut_at_character(model, model_limit));
}

void set_title(qd_program& program, std::string_view title) {
    program.title = cut_at_character(title, title_limit);
}

void add_source(qd_program& program, std::string_view source) {
    if (program.sources.size() < sources_limit)
        program.sources.emplace_back(cut_at_character(source, source_limit));
}
