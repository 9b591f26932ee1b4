/*
 * Checks SHA-256 against known digests, then checks that feeding a text in pieces gives the same
 * digest as hashing it in one go.
 */
#include "base/sha256.h"

#include <gtest/gtest.h>

namespace {

// The vectors that FIPS 180 publishes.
TEST(sha256, gives_the_published_digests) {
    const std::pair<std::string, const char*> vectors[] = {
        {"", "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855"},
        {"abc", "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
        {"abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq",
         "248d6a61d20638b8e5c026930c3e6039a33ce45964ff2167f6ecedd419db06c1"},
        {std::string(1'000'000, 'a'),
         "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0"},
    };
    for (const auto& [text, digest] : vectors)
        EXPECT_EQ(sha_256_text(calc_sha_256(text)), digest) << text.size() << " bytes";
}

TEST(sha256, does_not_care_how_its_input_is_cut) {
    // Lengths around the edges of the 64-byte blocks: after 55 bytes the padding and the length
    // still fit into the same block, with 56 they need another one; 119 and 120 repeat this one
    // block later.
    for (const size_t length : {55, 56, 63, 64, 65, 119, 120, 9000}) {
        std::string text(length, ' ');
        // The pattern repeats only after 256 bytes, so neighbouring blocks differ and a swapped or
        // repeated one would show.
        for (size_t n = 0; n < length; ++n) text[n] = static_cast<char>(n * 7);
        for (const size_t piece : {1, 63, 64, 4096}) {
            sha_256_state state = sha_256_init();
            for (size_t at = 0; at < length; at += piece)
                sha_256_write(state, std::string_view(text).substr(at, piece));
            EXPECT_EQ(sha_256_close(state), calc_sha_256(text)) << length << " by " << piece;
        }
    }
}

}  // namespace
