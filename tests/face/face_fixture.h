// Faces for tests: written in a folder that has a font.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include "base/files.h"
#include "face/load.h"

// A folder of this process with DejaVuSans.ttf in it; ends with "/".
inline const std::string& face_folder() {
    static const struct Folder {
        std::string path = std::filesystem::temp_directory_path() / "qdq-face-XXXXXX";
        Folder() {
            if (!mkdtemp(path.data())) throw std::runtime_error("no temporary folder");
            std::filesystem::create_symlink("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
                                            path + "/DejaVuSans.ttf");
            path += '/';
        }
        ~Folder() { std::filesystem::remove_all(path); }
    } folder;
    return folder.path;
}

inline std::unique_ptr<qd_face> load_face_text(const std::string& text) {
    std::string message;
    auto face = qd_face_load_bytes(face_folder() + "test.face", text, message);
    EXPECT_TRUE(face) << message;
    return face ? std::move(face) : std::make_unique<qd_face>();
}

inline std::string example_face() { return read_whole(TEST_DATA "/12c.face", 1 << 20).value(); }

// A display of two digits and two keys, of which the first can show artwork.
inline const std::string small_face =
    "face 1\n"
    "size 200 200\n"
    "font regular \"DejaVuSans.ttf\"\n"
    "display 10 10 100 40 #9ca58c #101410\n"
    "digits 2 10 10 20 40\n"
    "segment a 0 0 10 0 10 10\n"
    "key 1 10 100 40 40 cover 5 95 50 50\n"
    "key 2 60 100 40 40\n";
