// Random edits, Undo, Redo, Apply and Reload, beside a plain account of them: each version knows
// the one before it, Redo a row of those that were left.
#include "programs/draft_history.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

// Each version carries a number in its notice, which is its name in the plain account, so
// comparing notices tells at which version the history stands. The fixed seed repeats the same
// sessions on every run.
TEST(DraftHistory, GoesWhereAPlainAccountOfTheVersionsGoes) {
    std::mt19937 random(1);
    for (int session = 0; session < 200; ++session) {
        draft_history history;
        std::map<std::string, std::string> before, action;  // by the names of the versions
        std::string now, applied;
        std::vector<std::string> left, left_then;  // when one of them was applied
        std::map<std::string, size_t> applies;     // since each version was made
        int count = 0;
        const auto made = [&](const std::string& what) {
            qd_editor_draft draft;
            draft.notice = std::to_string(++count);
            draft.action = what;
            return draft;
        };
        const auto reload = [&] {
            qd_editor_draft there = made("");
            const std::string name = there.notice;
            // The reloaded version steps into the place of the applied one and takes over its
            // predecessor and action, so Undo leads where it led from there. At the first reload
            // nothing is applied, and it starts without either.
            if (!applied.empty()) {
                before[name] = before[applied];
                action[name] = action[applied];
            }
            now = applied = name;
            // The last entry of left is what Redo takes next. It now has the reloaded version
            // before it, so Redo and then Undo end there.
            left = left_then;
            if (!left.empty()) before[left.back()] = name;
            history.reload(std::move(there));
        };
        reload();
        for (int step = 0; step < 60; ++step) {
            switch (random() % 6) {
                case 0:
                case 1: {
                    qd_editor_draft next = made("edit " + std::to_string(step));
                    before[next.notice] = now;
                    action[next.notice] = next.action;
                    now = next.notice;
                    left.clear();
                    history.edit(std::move(next));
                    break;
                }
                case 2:
                    if (before[now].empty()) break;
                    left.push_back(now);
                    now = before[now];
                    history.undo();
                    break;
                case 3:
                    if (left.empty()) break;
                    now = left.back();
                    left.pop_back();
                    history.redo();
                    break;
                case 4:
                    // An Apply counts for the version shown, for all before it and for those that
                    // Redo can still reach. With 1, 2 and 3 made and one Undo, now is 2 and left
                    // holds 3, so each of the three gains one. Versions cut off by an edit gain
                    // nothing.
                    for (std::string one = now; !one.empty(); one = before[one]) ++applies[one];
                    for (const auto& one : left) ++applies[one];
                    applied = now;
                    left_then = left;
                    history.applied({{}});
                    break;
                default:
                    reload();
            }
            ASSERT_EQ(history.now().notice, now) << "session " << session << ", step " << step;
            ASSERT_EQ(history.pending(), now != applied);
            ASSERT_EQ(history.action(false), before[now].empty() ? "" : action[now]);
            ASSERT_EQ(history.action(true), left.empty() ? "" : action[left.back()]);
            ASSERT_EQ(history.now().applied_since.size(), applies[now]);
        }
    }
}
