// The program editor by words, for scripts: a command, a number and a text in, a text out.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class qd_editor;
struct qdq_app;

// Commands that change the draft answer with its rows: number, keycodes, mnemonic and "u", parted
// by tabs. Nothing when one is refused; the editor's message says why.
std::optional<std::string> qd_editor_command(qd_editor&, qdq_app&, std::string_view command,
                                             int number, std::string_view text);
