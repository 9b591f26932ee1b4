/*
 * Turns the text of a face file into a qd_face, or into a null pointer and a message. The loaders
 * differ in where the text comes from and whether the artwork rules apply. Once a text is at hand
 * they all end in load_face, which feeds it line by line to the reader and then checks the face as
 * a whole. A broken rule is thrown as a face_file::fault and caught there.
 */
#include "face/load.h"

#include "base/files.h"
#include "base/text.h"
#include "base/unicode.h"
#include "face/reader/reader.h"
#include "face/reader/values.h"

namespace {

// 4 MiB. load_face tests it again, since some callers bring a text that read_text did not fetch.
constexpr size_t largest_file = 4 << 20;

void read_lines(face_file::reader& r, std::string_view text) {
    // With `<=` the text after the last newline is a line too, even when empty: "a\n" gives "a"
    // and "". The counter rises before the line is parsed, so a fault names the line it stands on.
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        ++r.line;
        const std::string line = as_utf8(text.substr(start, end - start));
        const auto tokens = face_file::split_line(line);
        face_file::need(tokens.has_value(),
                        "Close any quoted text and check the number of fields on this line.");
        if (!tokens->empty()) face_file::statement(r, *tokens);
        start = end + 1;
    }
}

std::unique_ptr<qd_face> load_face(const std::string& path, std::string_view text, bool artwork,
                                   std::string& message, int& failed_line) {
    message.clear();
    failed_line = 0;
    face_file::reader r;
    r.path = path;
    r.artwork = artwork;
    bool reading = false;
    try {
        face_file::need(text.size() <= largest_file && text.find('\0') == text.npos,
                        "invalid path, file too large or embedded NUL");
        reading = true;
        read_lines(r, text);
        reading = false;
        check_face(r);
        // r.face is a member and no local variable, so it would not be moved without being told.
        return std::move(r.face);
    } catch (const face_file::fault& fault) {
        // Faults of the whole text or from check_face leave 0 here, as do those before both face
        // and size were seen. The message still gets a line number.
        if (reading && r.face_seen && r.size_seen) failed_line = r.line;
        message = printable(real_path(path) + format_text(":%d: ", fault.line.value_or(r.line)) +
                            fault.message);
        return nullptr;
    }
}

}  // namespace

std::unique_ptr<qd_face> qd_face_load(const std::string& path, std::string& message) {
    const auto text = read_text(path, largest_file);
    if (text) return qd_face_load_bytes(path, *text, message);
    message = printable(path) + ": Cannot read face file";
    return nullptr;
}

std::unique_ptr<qd_face> qd_face_load_bytes(const std::string& path, std::string_view text,
                                            std::string& message) {
    int failed_line;
    return qd_face_load_checked(path, text, message, failed_line);
}

std::unique_ptr<qd_face> qd_face_load_checked(const std::string& path, std::string_view text,
                                              std::string& message, int& failed_line) {
    return load_face(path, text, false, message, failed_line);
}

std::unique_ptr<qd_face> qd_face_load_artwork(const std::string& path, std::string_view text,
                                              std::string& message) {
    int failed_line;
    return load_face(path, text, true, message, failed_line);
}

std::unique_ptr<qd_face> qd_face_load_beside(const std::string& skin, const std::string& name,
                                             std::string& message) {
    if (name.empty() || name.find("..") != name.npos || name.find_first_of("/\\:") != name.npos) {
        message = "The face must be a plain file name beside the KML.";
        return nullptr;
    }
    // Without a separator, npos + 1 wraps to 0 and the folder is empty; "skins/a.kml" gives
    // "skins/".
    return qd_face_load(named_file(skin.substr(0, skin.find_last_of("/\\") + 1), name), message);
}

std::unique_ptr<qd_face> guise_load(const std::string& folder, const std::string& model,
                                    const std::string& variant, bool* missing) {
    std::string path = folder + model + "-adaptive/" + model + variant + ".face";
    if (!file_exists(path)) path = folder + model + "/" + model + variant + ".face";
    std::string message;
    auto face = qd_face_load(path, message);
    // Set but never cleared, so the caller initialises it. A file that exists but is refused
    // leaves it alone.
    if (!face && missing && !file_exists(path)) *missing = true;
    return face;
}
