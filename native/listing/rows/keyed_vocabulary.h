// The vocabulary of calculators whose steps are keycodes.
#pragma once

#include <array>
#include <map>
#include <string>

#include "listing/rows/vocabulary.h"

class KeyedVocabulary : public Vocabulary {
public:
    // With the spellings of the Rezirorev emulators, if asked.
    KeyedVocabulary(std::string_view model, bool rezirorev);
    bool empty() const { return instructions_.empty(); }

    std::vector<step_sequence> named(std::string_view text, std::span<const qd_program_step> before,
                                     bool capitals) const override;
    bool has_codes() const override { return true; }
    step_sequence coded(std::span<const std::string_view> codes) const override;
    std::string unread(int line) const override;

private:
    struct Names;
    using Places = std::vector<size_t>;  // of instructions

    static const std::vector<Names>& names_of(std::string_view model, bool rezirorev);
    Places look_up(std::string_view text, size_t shift, bool capitals = true) const;
    qd_program_step step_at(size_t place, size_t shift) const;
    size_t shift_of(std::span<const qd_program_step> before) const;
    std::vector<step_sequence> keys_of(std::string_view text,
                                       std::span<const qd_program_step> before,
                                       bool capitals) const;
    step_sequence digits_of(std::string_view text) const;
    step_sequence hexadecimal_digits_of(std::string_view text) const;
    bool ends_with_digit(std::span<const qd_program_step> before) const;

    const std::vector<qd_program_step>& instructions_;
    const std::vector<Names>& names_;  // on the HP-55 and HP-65 also after each shift key
    mutable std::array<std::map<std::string, Places, std::less<>>, 8>
        known_;  // also without capitals
};
