/*
 * Sets a heading and lines as rows of text, in one column or several. Each column is appended to
 * the rows that the columns before it left, so they must be added from left to right.
 */
#include "written_pages.h"

#include <algorithm>

size_t characters(std::string_view text) {
    // Bytes 80 to BF continue a UTF-8 character and are not counted: "√x" has 4 bytes and gives 2.
    return static_cast<size_t>(
        std::ranges::count_if(text, [](char c) { return (c & 0xC0) != 0x80; }));
}

std::vector<std::string> set_page(const Page& page, const std::vector<std::string>& heading,
                                  const std::vector<std::string>& lines, generator& random) {
    // A few lines would not fill them.
    const size_t columns = lines.size() < page.columns * 2 ? 1 : page.columns;
    const size_t height =
        (lines.size() + columns - 1) / columns + (columns > 1 && !page.across ? random() % 3 : 0);
    std::vector<std::string> text(heading.size() + height);
    for (size_t column = 0; column < columns; ++column) {
        size_t width = 0;
        for (const auto& line : text) width = std::max(width, characters(line));
        const auto add = [&](std::string& row, const std::string& cell) {
            if (column > 0 && !cell.empty()) {
                if (page.gap != "\t") row.append(width - characters(row), ' ');
                row += page.gap;
            }
            row += cell;
        };
        for (size_t i = 0; i < heading.size(); ++i) add(text[i], heading[i]);
        for (size_t i = 0; i < height; ++i) {
            const size_t line = page.across ? i * columns + column : column * height + i;
            if (line < lines.size()) add(text[heading.size() + i], lines[line]);
        }
    }
    return text;
}
