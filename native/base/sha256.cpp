/*
 * Computes SHA-256 over input that may come in pieces. A state is started by sha_256_init, fed by
 * any number of sha_256_write calls and finished by sha_256_close; calc_sha_256 does all three for
 * a text at hand. Input gathers in the state's block, and each time 64 bytes are complete they are
 * mixed into the hash.
 */
#include "base/sha256.h"

#include <algorithm>
#include <bit>

namespace {

constexpr uint32_t round_constants[64] = {
    0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
    0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
    0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
    0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
    0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
    0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
    0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
    0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2,
};

uint32_t big_endian(const uint8_t* bytes) {
    return uint32_t{bytes[0]} << 24 | uint32_t{bytes[1]} << 16 | uint32_t{bytes[2]} << 8 | bytes[3];
}

void hash_block(sha_256_state& state) {
    using std::rotr;
    std::array<uint32_t, 64> w;
    // SHA-256 reads its words with the high byte first, whatever the order of the machine.
    for (size_t n = 0; n < 16; ++n) w[n] = big_endian(&state.block[4 * n]);
    for (size_t n = 16; n < 64; ++n) {
        const uint32_t s0 = rotr(w[n - 15], 7) ^ rotr(w[n - 15], 18) ^ (w[n - 15] >> 3);
        const uint32_t s1 = rotr(w[n - 2], 17) ^ rotr(w[n - 2], 19) ^ (w[n - 2] >> 10);
        w[n] = w[n - 16] + s0 + w[n - 7] + s1;
    }
    // These are copies: the old hash has to survive the rounds, as their result is added to it at
    // the end.
    auto [a, b, c, d, e, f, g, h] = state.hash;
    for (size_t n = 0; n < 64; ++n) {
        const uint32_t s1 = rotr(e, 6) ^ rotr(e, 11) ^ rotr(e, 25);
        const uint32_t chosen = (e & f) ^ (~e & g);
        const uint32_t t1 = h + s1 + chosen + round_constants[n] + w[n];
        const uint32_t s0 = rotr(a, 2) ^ rotr(a, 13) ^ rotr(a, 22);
        const uint32_t majority = (a & b) ^ (a & c) ^ (b & c);
        // The order matters: each letter takes its neighbour's value before that one is
        // overwritten, and `a` comes last.
        h = g, g = f, f = e, e = d + t1;
        d = c, c = b, b = a, a = t1 + s0 + majority;
    }
    const std::array<uint32_t, 8> added{a, b, c, d, e, f, g, h};
    for (size_t n = 0; n < 8; ++n) state.hash[n] += added[n];
}

}  // namespace

sha_256_state sha_256_init() {
    sha_256_state state;
    state.hash = {0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a,
                  0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
    return state;
}

void sha_256_write(sha_256_state& state, std::string_view bytes) {
    while (!bytes.empty()) {
        // After 100 bytes, 64 are hashed and 36 wait in the block, so the next part starts at 36
        // and takes 28 at most.
        const size_t used = state.length % 64;
        const std::string_view part = bytes.substr(0, 64 - used);
        std::copy(part.begin(), part.end(), state.block.begin() + used);
        state.length += part.size();
        bytes.remove_prefix(part.size());
        if (state.length % 64 == 0) hash_block(state);
    }
}

sha_256_digest sha_256_close(sha_256_state& state) {
    // Taken before the padding is written, since sha_256_write counts those bytes too.
    const uint64_t bits = state.length * 8;
    std::string padding(1, '\x80');
    // Fills up so that 8 bytes are left in the last block for the length. With 55 bytes in it one
    // byte is enough (55 + 1 + 8 = 64); with 56 it takes 64 and another block (56 + 64 + 8 = 128).
    padding.resize(1 + (119 - state.length % 64) % 64, '\0');
    for (int shift = 56; shift >= 0; shift -= 8)
        padding.push_back(static_cast<char>(bits >> shift));
    sha_256_write(state, padding);
    sha_256_digest digest;
    // The high byte of each word goes first: byte 5 is hash[1] shifted right by 16.
    for (size_t n = 0; n < digest.size(); ++n)
        digest[n] = static_cast<uint8_t>(state.hash[n / 4] >> (24 - 8 * (n % 4)));
    return digest;
}

sha_256_digest calc_sha_256(std::string_view bytes) {
    sha_256_state state = sha_256_init();
    sha_256_write(state, bytes);
    return sha_256_close(state);
}

std::string sha_256_text(const sha_256_digest& digest) {
    std::string text;
    for (const uint8_t byte : digest) {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}
