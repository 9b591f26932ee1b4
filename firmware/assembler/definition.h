// Fills a calculator's definition with the words of its ROM.
#pragma once

#include <memory>
#include <optional>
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
    std::string model() const;
    std::optional<int> key_code(int user_keycode) const;
    // The name is for people, who read it beside the code.
    void set_key_code(int user_keycode, int code, const std::string& name);
    int arch_variant() const;
    void set_arch_variant(int);
    // The names of a slide switch's positions.
    std::vector<std::string> positions(int switch_number) const;
    // The flag that a slide switch sets in that position.
    std::string flag_of(int switch_number, int position) const;
    // Of its flags a slide switch sets none but this one in that position.
    void set_switch(int number, int position, const std::string& flag, bool value);
    // Wherever slide switches set one of them.
    void exchange_flags(const std::string& one, const std::string& other);
    // The bit of a display register that lights the segment of a digit; -1, -1 for none.
    void set_segment(int digit, char segment, int reg, int bit);
    // Every word goes into each memory that covers it in one of the word's banks.
    void put(const std::vector<rom_line>& words, std::string& error);
    bool write(const std::string& path) const;

private:
    struct document;
    explicit definition(std::unique_ptr<document>);
    std::unique_ptr<document> doc;
};
