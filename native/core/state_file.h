// Saved states (.qsv).
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/xml.h"
#include "core/snapshot.h"

struct qdq_app;

// The calculator can be saved as it is: no key is held, and no card is under way.
bool qd_save_ready(const qdq_app&);
// Nobody has done anything with it since it was opened: there is nothing to keep.
bool qd_unused(const qdq_app&);

// Lets go of every key first. A file that was there stays as it was when the new one cannot be
// written, or when it is protected and not the program's `own`.
bool qd_state_save(qdq_app&, const std::string& path, bool own = false);
// The calculator runs on unchanged, and the notice says why, when the state is refused.
bool qd_state_restore(qdq_app&, const std::string& path);

// What the user should know about the last state that was loaded, or not.
void qd_state_notice_set(std::string text);
const std::string& qd_state_notice();
// The last state that was restored is from a calculator with another ROM.
bool qd_state_of_another_rom();

// The name in the catalog of the calculator that a state belongs to.
std::optional<std::string> qd_state_model(const std::string& path);

// The state that the calculator would have with this simulator, as the text of its file.
std::string state_text(const qdq_app&, sim_handle&);

struct SavedState {
    std::string model, firmware, skin;
    MachineSnapshot machine;            // modules have no path, but the name of their file
    std::vector<xml_element> sections;  // of rooms above the core
    int64_t clock = 0;                  // the host's, when the calculator's last followed it
    std::string rom{};                  // of the machine; older states have none
};
xml_element write_state(const SavedState&);
// None with the reason, in words for the user.
std::optional<SavedState> read_state(std::string_view bytes, std::string& error);
