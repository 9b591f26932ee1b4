// Writes the statements of a face file. Text is set in one typeface, with raised and lowered
// letters of its own.
#pragma once

#include <fstream>
#include <string>

#include "base/text.h"

enum Align { left, centre, right };

class FaceFile {
public:
    explicit FaceFile(const std::string& path) : out(path) {}

    template <class... Args>
    void put(const char* format, Args... args) {
        out << format_text(format, args...) << '\n';
    }
    // A text statement, or several, each with `start` in front. No wider than `room`: smaller, when
    // it has to be. Gives its width.
    double write(const std::string& start, double x, double y, double size, const char* colour,
                 const std::string& text, Align align = centre, double room = 1000);
    bool close() {
        out.close();
        return out.good();
    }

private:
    std::ofstream out;
};

double text_width(const std::string& text, double size);
