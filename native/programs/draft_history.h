// The versions of a program in the editor. Undo and Redo go from one to the next, also after Apply.
// Reload goes back to the one that the calculator holds, even when an edit after an Undo has taken
// its place.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "programs/program_store.h"

class draft_history {
public:
    bool empty() const { return drafts_.empty(); }
    const qd_editor_draft& now() const { return *drafts_[now_]; }
    const qd_editor_draft& held() const { return *applied_[held_]; }
    // The calculator holds another version.
    bool pending() const { return drafts_[now_] != applied_[held_]; }

    // Puts a version behind this one, in place of those that Redo would bring back.
    void edit(qd_editor_draft);
    // What Undo or Redo would do, such as "delete step 3"; empty: it has nowhere to go.
    std::string action(bool redo) const;
    void undo() { --now_; }
    void redo() { ++now_; }

    // The calculator holds this version now. What that has changed there will be taken back before
    // another one is written.
    void applied(std::vector<changed_program>);
    // Back to the version that the calculator holds, as it was read there.
    void reload(qd_editor_draft);
    // The calculator has lost the version that it held: Undo brings that back.
    void cleared(qd_editor_draft there);

private:
    using versions = std::vector<std::shared_ptr<qd_editor_draft>>;
    versions drafts_;  // Undo and Redo go along these
    size_t now_ = 0;
    versions applied_;  // the same when the calculator got one of them
    size_t held_ = 0;   // that one
};
