/*
 * Splits UTF-8 text into runs of one font, size and height, and writes them as text statements of
 * a face file. runs_of also measures the runs in the embedded fonts; text_width adds up these
 * widths, and FaceFile::write uses them to shrink and align the text and to set one run after
 * another. Small raised and lowered signs become plain letters, made smaller and moved up or down.
 */
#include "lettering.h"

#include <algorithm>
#include <map>
#include <vector>

#include "paint/embedded_fonts.h"

namespace {

struct Run {
    std::string text;
    const char* weight;
    double size, rise, width;
};

const std::map<std::string, const char*> raised{{"ˣ", "x"}, {"ʸ", "y"}, {"⁻", "−"}, {"¹", "1"},
                                                {"²", "2"}, {"³", "3"}, {"⁰", "0"}};
const std::map<std::string, const char*> lowered{{"ₓ", "x"}, {"ᵧ", "y"}, {"₀", "0"}, {"ⱼ", "j"}};

std::vector<Run> runs_of(const std::string& text, double size) {
    static const FontRef bold = qd_embedded_font("texgyreheros-bold.otf"),
                         signs = qd_embedded_font("DejaVuSans-Bold.ttf");
    std::vector<Run> runs;
    for (size_t at = 0; at < text.size();) {
        // Takes a whole UTF-8 character: bytes that begin with the bits 10 belong to the one
        // before, so ² is taken with both of its bytes.
        size_t end = at + 1;
        while (end < text.size() && (text[end] & 0xC0) == 0x80) ++end;
        Run run{text.substr(at, end - at), "bold", size, 0, 0};
        at = end;
        if (const auto up = raised.find(run.text); up != raised.end())
            run = {up->second, "bold", size * 0.72, size * 0.3, 0};
        else if (const auto low = lowered.find(run.text); low != lowered.end())
            run = {low->second, "bold", size * 0.72, size * -0.2, 0};
        else if (!font_has_text(*bold, run.text))
            run.weight = "medium";
        if (!runs.empty() && runs.back().weight == run.weight && runs.back().rise == run.rise)
            runs.back().text += run.text;
        else
            runs.push_back(run);
    }
    for (Run& run : runs)
        run.width = qd_raster_text_width(*run.weight == 'b' ? bold : signs, run.text, run.size);
    // The limits of an integral stand one above the other.
    for (size_t n = 1; n < runs.size(); ++n)
        if (runs[n].rise < 0 && runs[n - 1].rise > 0) {
            // A lowered run right after a raised one starts at the same x, since the raised one
            // gets no width. The wider of the two counts for what follows.
            runs[n].width = std::max(runs[n].width, runs[n - 1].width);
            runs[n - 1].width = 0;
        }
    return runs;
}

double width_of(const std::vector<Run>& runs) {
    double width = 0;
    for (const Run& run : runs) width += run.width;
    return width;
}

}  // namespace

double text_width(const std::string& text, double size) { return width_of(runs_of(text, size)); }

double FaceFile::write(const std::string& start, double x, double y, double size,
                       const char* colour, const std::string& text, Align align, double room) {
    auto runs = runs_of(text, size);
    if (const double width = width_of(runs); width > room)
        runs = runs_of(text, size *= room / width);
    const double width = width_of(runs);
    x -= align == centre ? width / 2 : align == right ? width : 0;
    for (const Run& run : runs) {
        // y grows downwards, so a raised run, with its positive rise, is written further up.
        put("%stext %.1f %.1f %.2f %s left %s \"%s\"", start.c_str(), x, y - run.rise, run.size,
            colour, run.weight, run.text.c_str());
        x += run.width;
    }
    return width;
}
