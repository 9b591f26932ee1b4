// Reading a face file. A face that breaks a rule is refused with "file:line: what to change".
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "face/face.h"

std::unique_ptr<qd_face> qd_face_load(const std::string& path, std::string& message);

// The same for a text that was read already; fonts are looked for beside `path`.
std::unique_ptr<qd_face> qd_face_load_bytes(const std::string& path, std::string_view text,
                                            std::string& message);

// Also reports the line that failed; 0 when no single line after the file's start did.
std::unique_ptr<qd_face> qd_face_load_checked(const std::string& path, std::string_view text,
                                              std::string& message, int& failed_line);

// For drawings that are no calculator: needs no display, no keys, and a font only for its texts.
std::unique_ptr<qd_face> qd_face_load_artwork(const std::string& path, std::string_view text,
                                              std::string& message);

// The face that a skin names; it lies in the skin's folder.
std::unique_ptr<qd_face> qd_face_load_beside(const std::string& skin, const std::string& name,
                                             std::string& message);

// The adaptive face of another model, whose legends this calculator can take on. `folder` ends with
// "/"; `missing` is set when there is no such file.
std::unique_ptr<qd_face> guise_load(const std::string& folder, const std::string& model,
                                    const std::string& variant, bool* missing = nullptr);
