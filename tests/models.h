// Real models for tests: the definitions that the program brings for owners of a ROM.
#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include "base/files.h"

// With further chips and keys, and words from address 0 on in place of the microcode.
inline std::string model_definition(const std::string& model, const std::string& chips = "",
                                    const std::vector<int>& words = {},
                                    const std::string& keys = "") {
    std::string text = read_whole(TEMPLATES "/" + model + ".qcf", 1 << 20).value();
    const auto replace = [&](const std::string& old, const std::string& now) {
        const size_t at = text.find(old);
        if (at == std::string::npos) throw std::runtime_error(model + " has no " + old);
        text.replace(at, old.size(), now);
    };
    replace("<keyboard>", chips + "<keyboard>" + keys);
    if (words.empty()) return text;
    std::string rom = "_rom\"><memory addr_space=\"inst\" base_addr=\"0\" size=\"4096\">";
    for (size_t n = 0; n < words.size(); ++n)
        rom +=
            "<loc addr=\"" + std::to_string(n) + "\" data=\"" + std::to_string(words[n]) + "\"/>";
    replace("_rom\"/>", rom + "</memory></chip>");
    return text;
}
