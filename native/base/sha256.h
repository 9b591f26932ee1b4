// SHA-256 (FIPS 180-4), by which files and contents are recognised.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

using sha_256_digest = std::array<uint8_t, 32>;

struct sha_256_state {
    std::array<uint32_t, 8> hash{};
    std::array<uint8_t, 64> block{};
    uint64_t length = 0;  // bytes fed so far
};

sha_256_state sha_256_init();
void sha_256_write(sha_256_state&, std::string_view bytes);
sha_256_digest sha_256_close(sha_256_state&);  // the state is finished after this
sha_256_digest calc_sha_256(std::string_view bytes);

std::string sha_256_text(const sha_256_digest&);  // 64 lowercase hexadecimal digits
