/*
 * Keeps two lists that share their drafts: drafts_ for Undo and Redo, and applied_ as that list
 * was when the calculator last got a version, which reload and cleared build on.
 */
#include "programs/draft_history.h"

void draft_history::edit(qd_editor_draft next) {
    // Cuts off what Redo would bring back. A version must be there already; reload puts in the
    // first.
    drafts_.resize(++now_);
    drafts_.push_back(std::make_shared<qd_editor_draft>(std::move(next)));
}

std::string draft_history::action(bool redo) const {
    if (redo) return now_ + 1 < drafts_.size() ? drafts_[now_ + 1]->action : "";
    return now_ > 0 ? drafts_[now_]->action : "";
}

void draft_history::applied(std::vector<changed_program> changes) {
    const auto change = std::make_shared<const std::vector<changed_program>>(std::move(changes));
    // Versions ahead of now_ get the change too, as Redo can reach them.
    for (const auto& draft : drafts_)
        if (!change->empty()) draft->applied_since.push_back(change);
    applied_ = drafts_;
    held_ = now_;
}

void draft_history::reload(qd_editor_draft there) {
    if (applied_.empty())
        applied_.emplace_back();
    else
        there.action = applied_[held_]->action;
    applied_[held_] = std::make_shared<qd_editor_draft>(std::move(there));
    drafts_ = applied_;
    now_ = held_;
}

void draft_history::cleared(qd_editor_draft there) {
    there.action = "clear program";
    // Right behind the held version, so that one Undo leads back to it.
    const auto behind = applied_.begin() + static_cast<long>(++held_);
    applied_.insert(behind, std::make_shared<qd_editor_draft>(std::move(there)));
    drafts_ = applied_;
    now_ = held_;
}
