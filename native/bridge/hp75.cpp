/*
 * Connects windows to the fonts, sizes and key hints of the HP-75's large screen. The font is read
 * from the common settings and needs no calculator, while size and hints belong to one, and a null
 * one gives 0 x 0 or false.
 */
#include "bridge/hp75.h"

#include "core/settings.h"
#include "hp75/screen_view.h"

namespace {
qdq_screen_size as_seen(hp75_screen_size size) { return {size.columns, size.rows}; }
}  // namespace

// The pointer leads into the core's own font table, so the caller must not free it. A negative
// index is refused before the cast could turn it into a huge one.
const char* qdq_hp75_font_name(int index) {
    const auto& fonts = hp75_screen_fonts();
    const bool known = index >= 0 && static_cast<size_t>(index) < fonts.size();
    return known ? fonts[static_cast<size_t>(index)].name.c_str() : nullptr;
}
int qdq_hp75_font_find(const std::string& name) { return hp75_find_screen_font(name); }
int qdq_hp75_font() { return settings().hp75_font; }
void qdq_hp75_set_font(int index) { hp75_set_font(index); }

// Built at the first call and kept, so the reference stays good for later calls.
const std::vector<qdq_screen_size>& qdq_hp75_sizes() {
    static const std::vector<qdq_screen_size> sizes = [] {
        std::vector<qdq_screen_size> all;
        for (const hp75_screen_size size : hp75_screen_sizes) all.push_back(as_seen(size));
        return all;
    }();
    return sizes;
}
qdq_screen_size qdq_hp75_standard_size(const qdq_app* app) {
    return app && hp75_has_large_screen(*app) ? as_seen(hp75_standard_size(*app))
                                              : qdq_screen_size();
}
qdq_screen_size qdq_hp75_size(const qdq_app* app) {
    return app && hp75_has_large_screen(*app) ? as_seen(hp75_size(*app)) : qdq_screen_size();
}
// Sizes are not checked here; the core decides, and 0 x 0 goes through to it unchanged.
bool qdq_hp75_set_size(qdq_app* app, qdq_screen_size size) {
    return app && hp75_set_size(*app, {size.columns, size.rows});
}

bool qdq_hp75_key_hints(const qdq_app* app) { return app && hp75_key_hints(*app); }
void qdq_hp75_set_key_hints(qdq_app* app, bool shown) {
    if (app) hp75_set_key_hints(*app, shown);
}
