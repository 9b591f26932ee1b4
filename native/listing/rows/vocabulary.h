// What the rows of a listing can say on a calculator: the steps that a name or keycodes stand for.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

using step_sequence = std::vector<qd_program_step>;

class Vocabulary {
public:
    explicit Vocabulary(std::string_view model) : model(model) {}
    virtual ~Vocabulary() = default;
    const std::string model;

    // One for each meaning that the text has; none: it is no step. A number in one piece is several
    // steps where each of its keys is one. The steps before it can have a shift key at their end.
    // Where nothing is written in capitals, "gto a" is GTO A.
    virtual std::vector<step_sequence> named(std::string_view text,
                                             std::span<const qd_program_step> before,
                                             bool capitals) const = 0;
    virtual bool has_codes() const = 0;
    // Empty when these are no keycodes.
    virtual step_sequence coded(std::span<const std::string_view> codes) const = 0;
    // Why a row is refused that says nothing.
    virtual std::string unread(int line) const = 0;
};
