// Fills a calculator's definition with the words of its ROM.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/sim.h"

// A definition without words, as an XML document. Its "memory" elements say where ROM lies; when it
// has none for ROM, the words make them.
class definition {
public:
    static definition read(const std::string& path, std::string& error);
    definition(definition&&) noexcept;
    ~definition();

    int arch() const;
    // Every word goes into each memory that covers it in one of the word's banks.
    void put(const std::vector<rom_line>& words, std::string& error);
    bool write(const std::string& path) const;

private:
    struct document;
    explicit definition(std::unique_ptr<document>);
    std::unique_ptr<document> doc;
};
