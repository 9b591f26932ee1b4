// Printed lines read back as characters, by their dots.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "display/paper.h"
#include "engine/sim.h"

// Printers by their characters: 1 the desktop models with a character generator of their own, 2 the
// HP-10, 3 the printers of the HP-41, the HP-75 and the low-power board, 0 a printer whose lines
// cannot be read, or none.
int qd_paper_text_kind_of(const sim_handle& sim);

struct paper_cell {
    int column = 0;          // of its first dot
    int index = -1;          // in the printer's character set
    char32_t character = 0;  // ' ' for an empty cell; 0: the dots form no character of one code
};

class PrinterCharacters {
public:
    PrinterCharacters() = default;
    explicit PrinterCharacters(const sim_handle& sim);
    int kind() const { return kind_; }

    // Cells of five columns, seven columns apart. None when dots lie outside of them: graphics.
    std::optional<std::vector<paper_cell>> cells(const paper_line& line) const;
    std::string text(const std::vector<paper_cell>& cells) const;
    // A line a line; none when no line can be read.
    std::optional<std::string> text(const Paper& paper) const;

private:
    using dots = std::array<uint8_t, 5>;
    struct character {
        dots columns;
        int index;
        char32_t code;
    };
    const character* find(const dots& columns) const;
    void tell_letters_from_digits(std::vector<paper_cell>& cells) const;

    int kind_ = 0;
    std::vector<character> characters_;
};
