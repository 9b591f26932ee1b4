// Statements on a printing calculator: its paper, the paper's button, and the moving printhead.
#include "face/reader/statements.h"
#include "face/reader/values.h"

namespace face_file {

void read_paper(reader& r, fields f) {
    constexpr auto wrong =
        "Give the printer one valid paper area, optionally followed by "
        "after-print.";
    // The vocabulary allows 5 or 6 words, so f[5] is read only when it exists.
    need(!r.face->paper && (f.size() == 5 || f[5].text == "after-print"), wrong);
    r.face->paper = qd_face_paper{need(box4(f.subspan(1), 8), wrong), f.size() == 6};
}

void read_paperbutton(reader& r, fields f) {
    need(!r.face->paper_button, "duplicate paperbutton");
    // Five words give a rectangle and no key; three words name a key whose hit area is used.
    if (f.size() == 5) {
        r.face->paper_button = qd_paper_button{
            std::nullopt,
            need(box4(f.subspan(1), 2), "paperbutton X Y W H or paperbutton key CODE")};
        return;
    }
    const auto code = f[1].is("key") && !f[2].quoted ? key_code(f[2]) : std::nullopt;
    const qd_face_key* key = code ? find_key(*r.face, *code) : nullptr;
    // The key must be declared earlier in the file, because it is looked up now.
    need(key && key->group == 0,
         "paperbutton key CODE requires a declared key outside compact "
         "groups");
    r.face->paper_button =
        qd_paper_button{static_cast<size_t>(key - r.face->keys.data()), key->hit};
}

// Everything drawn between the opening line and "printhead end" moves along the paper.
void read_printhead(reader& r, fields f) {
    constexpr auto wrong = "printhead AX AY X Y W H TRAVEL INK_BOTTOM ... printhead end (once)";
    auto& head = r.face->printhead;
    const size_t items = r.face->items.size();
    if (f.size() == 2) {
        // The open flag is set only once head exists, so testing it first protects
        // head->first_item. A printhead without drawings is refused.
        need(f[1].text == "end" && r.printhead_open && items > head->first_item, wrong);
        head->end_item = items;
        r.printhead_open = false;
        return;
    }
    need(!head, wrong);
    qd_face_printhead one;
    one.anchor = {need(number(f[1], 0, farthest), wrong), need(number(f[2], 0, farthest), wrong)};
    one.cover = need(box4(f.subspan(3)), wrong);
    one.travel = need(number(f[7], 1, farthest), wrong);
    one.ink_bottom = need(number(f[8], 0, farthest), wrong);
    // The count of items is the index of the next one. The range excludes its end and stays empty
    // until the closing line sets it.
    one.first_item = one.end_item = items;
    head = one;
    r.printhead_open = true;
}

}  // namespace face_file
