/*
 * Makes a digest of a program's keys that does not depend on how their codes are padded or
 * capitalized.
 */
#include "base/sha256.h"
#include "base/text.h"
#include "base/words.h"
#include "translation/translate.h"

namespace {

// "05" and "5" are the same key.
std::string plain_code(std::string_view code) {
    std::string plain;
    if (code.starts_with('-')) {
        plain = "-";
        code.remove_prefix(1);
    }
    while (code.size() > 1 && code[0] == '0' && is_digit(code[1])) code.remove_prefix(1);
    return plain + upper_case(code.substr(0, 4));
}

}  // namespace

std::string qd_program_translation_digest(const qd_program& program) {
    std::string keys;
    for (const qd_program_step& step : program.steps) {
        // Bank, user flag and number of codes come first and a zero byte ends each code, so keys
        // cannot run together across steps.
        keys += step.bank;
        keys += static_cast<char>(step.user);
        keys += static_cast<char>(step.codes.size());
        for (const std::string& code : step.codes) keys += plain_code(code) + '\0';
    }
    return sha_256_text(calc_sha_256(keys));
}
