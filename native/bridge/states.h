// Saving a calculator's state and starting it afresh.
#pragma once

#include <optional>
#include <string>

struct qdq_app;

// It can be saved now: no key is held, and no card is under way.
bool qdq_save_ready(const qdq_app*);
bool qdq_unused(const qdq_app*);  // since it was opened: there is nothing to save
// Files that are protected from writing are replaced only when they are the program's `own`.
bool qdq_state_save(qdq_app*, const std::string& path, bool own = false);
// On failure the calculator runs on unchanged, and the notice says why. On success it says whether
// the calculator stands in the midst of another ROM than it has now.
bool qdq_state_restore(qdq_app*, const std::string& path);
const std::string& qdq_state_notice();  // empty when there is nothing to say
// The state that was restored last is from a calculator with another ROM, in its midst or asleep.
bool qdq_state_of_another_rom();
// The calculator that a saved state belongs to, by a name that qdq_catalog_resolve knows. None,
// with the reason in the notice, for a file that holds no state.
std::optional<std::string> qdq_state_model(const std::string& path);

void qdq_reset(qdq_app*);  // the processor; memory stays
// Both change nothing when they fail, and the error says why.
// As it left the factory. The fresh state is saved to the path first.
bool qdq_factory_reset(qdq_app*, const std::string& path, std::string& error);
// An HP-41 with clear memory.
bool qdq_hp41_new(qdq_app*, bool remove_modules, std::string& error);

// The folder of the user's own module files, where saved states look for them too.
void qdq_set_user_modules(const std::string& folder);
