// What the rows of the HP-41's listings can say.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "listing/rows/vocabulary.h"

class Hp41Vocabulary : public Vocabulary {
public:
    Hp41Vocabulary() : Vocabulary("41") {}

    // A step's keycode is its bytes.
    std::vector<step_sequence> named(std::string_view text, std::span<const qd_program_step> before,
                                     bool capitals) const override;
    bool has_codes() const override { return false; }
    step_sequence coded(std::span<const std::string_view>) const override { return {}; }
    std::string unread(int line) const override;

private:
    mutable std::map<std::string, std::vector<step_sequence>> known_[2];  // also without capitals
};
