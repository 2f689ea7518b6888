/*
 * Checks the hex helpers and Ed25519 signing against known values, then that a signature fits one
 * message and breaks when altered.
 */
#include "engine/update/signature.h"

#include <gmock/gmock.h>

namespace engine::update {
namespace {

TEST(Hex, TakesBothCasesAndNothingElse) {
  base::Bytes bytes;
  EXPECT_TRUE(HexDecode("00aFFf", bytes));
  EXPECT_THAT(bytes, testing::ElementsAre(0x00, 0xAF, 0xFF));
  EXPECT_EQ(HexEncode(bytes), "00afff");
  EXPECT_TRUE(HexDecode("", bytes));
  for (const char* text : {"0", "0g", "12 4", "0x12"}) {
    EXPECT_FALSE(HexDecode(text, bytes)) << text;
    // In "12 4" the first byte is readable before the fault, and still nothing of it may be handed
    // back.
    EXPECT_TRUE(bytes.empty()) << text;
  }
}

// This is the second test vector of RFC 8032.
TEST(Ed25519, SignsAsThePublishersToolsDo) {
  base::Bytes bytes;
  // Has to stop the test on failure, because the bytes are copied into the seed of fixed size
  // next.
  ASSERT_TRUE(HexDecode("4ccd089b28ff96da9db6c346ec114e0f5b8a319f35aba624da8cf6ed4fb8a6fb", bytes));
  Seed seed;
  std::ranges::copy(bytes, seed.begin());
  Signature signature;
  PublicKey key;
  SignEd25519(seed, "\x72", signature, key);
  EXPECT_EQ(HexEncode(key), "3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c");
  EXPECT_EQ(HexEncode(signature), "92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da"
                                  "085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00");
  EXPECT_TRUE(VerifyEd25519(key, signature, "\x72"));
  EXPECT_FALSE(VerifyEd25519(key, signature, "\x73"));
  // Byte 40 lies in the second half of the 64 bytes, so a changed bit there has to count as well.
  signature[40] ^= 1;
  EXPECT_FALSE(VerifyEd25519(key, signature, "\x72"));
}

} // namespace
} // namespace engine::update
