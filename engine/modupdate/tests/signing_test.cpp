/*
 * Works with signing keys on real files: making them, reading them back and changing from one key
 * to the next. Rotate leaves signed statements in the new key's file, ReadKeyChanges gets them out
 * again, and KeyChainReaches follows them from an old key to a new one. The tests pass public keys
 * around as hex texts, the form in which the statements name them.
 */
#include "engine/modupdate/signing.h"

#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::modcheck {
namespace {

using testing::HasSubstr;

class Signing : public testing::Test {
protected:
  // Uses EXPECT because ASSERT can't be used in a function that returns a value.
  std::string Make(const std::string& name) {
    std::string key, error;
    EXPECT_TRUE(MakeKeyFile(folder_ / name, key, error)) << error;
    return key;
  }

  // Gives the report, or the error.
  std::string Rotate(const std::string& from, const std::string& to) {
    std::string report, error;
    return RotateKeyFile(folder_ / from, folder_ / to, report, error) ? report : error;
  }

  // Gives the public key of a file with that content, or the error.
  std::string Read(const std::string& text) {
    update::Seed secret;
    std::string key, error;
    // Overwrites the file "written" each time, so nothing of an earlier text is left when the next
    // is read.
    return ReadKeyFile(folder_.Write("written", text), secret, key, error) ? key : error;
  }

  testkit::ScratchFolder folder_;
};

TEST_F(Signing, KeyFilesAreMadeOnceForTheirOwnerAlone) {
  const std::string key = Make("new/k1");
  EXPECT_EQ(key.size(), 64U);
  EXPECT_EQ(std::filesystem::status(folder_ / "new/k1").permissions(), std::filesystem::perms(0600));
  const std::string text = folder_.Files()["new/k1"];
  EXPECT_EQ(Read(text), key);
  // The key must also be noticed in the middle of other text.
  EXPECT_TRUE(HoldsSecretKey("my notes\n" + text));

  std::string unused, error;
  // "new" is the folder that was made along with the first key, so a folder in the way is refused
  // as well as a file.
  EXPECT_FALSE(MakeKeyFile(folder_ / "new", unused, error));
  EXPECT_THAT(error, HasSubstr("exists already"));
}

TEST_F(Signing, KeyFilesAreReadAsPeopleLeaveThem) {
  const std::string digits(64, 'A'), other(64, 'b');
  const std::string key = Read("private: " + digits);
  // The last complete line counts: blanks and line ends around the digits are dropped, and the
  // bare "private" at the end is passed over.
  EXPECT_EQ(Read("private: " + other + "\nprivate:   " + digits + "  \r\r\nprivate"), key);
  // The start of the line has to be exact. The last case has 65 digits, one too many.
  for (const std::string text : {"", " private: ", "Private: ", "private:\t", "private: 0"}) {
    EXPECT_THAT(Read(text + digits), HasSubstr("is not a signing key file")) << text;
  }
}

TEST_F(Signing, AChainOfKeysCanBeFollowed) {
  const std::string a = Make("a"), b = Make("b");
  // An editor has cut off the end of the last line.
  std::string text = folder_.Files()["b"];
  text.resize(text.size() - 2);
  folder_.Write("b", text);

  // "b" exists already, so its key is used and kept, even with two characters missing at its end.
  EXPECT_THAT(Rotate("a", "b"), HasSubstr("Used the new key"));
  EXPECT_EQ(Read(folder_.Files()["b"]), b);
  // The two are the step from a to b, which file "b" has carried since the first change, and the
  // new one from b to c. Doing it again finds both there and writes none.
  EXPECT_THAT(Rotate("b", "c"), HasSubstr("; 2 statement(s) were written"));
  EXPECT_THAT(Rotate("b", "c"), HasSubstr("; 0 statement(s) were written"));
  EXPECT_THAT(Rotate("c", "c"), HasSubstr("holds the same key"));

  const std::vector<KeyChange> changes = ReadKeyChanges(folder_ / "c");
  const std::string c = Read(folder_.Files()["c"]);
  EXPECT_TRUE(KeyChainReaches(changes, a, c));
  // Steps lead from old to new, not back.
  EXPECT_FALSE(KeyChainReaches(changes, c, a));
  // The last statement alone starts at b, so there is no way from a.
  EXPECT_FALSE(KeyChainReaches({changes.back()}, a, c));
  EXPECT_TRUE(KeyChainReaches({}, a, a));

  KeyChange forged = changes.front();
  // The signature was made for b as the new key, so naming c in its place must spoil it.
  forged.new_key = c;
  EXPECT_FALSE(VerifyKeyChange(forged));
}

TEST_F(Signing, ChainsHaveAtMostEightSteps) {
  std::vector<KeyChange> changes;
  update::Seed secret{};
  for (int step = 0; step < 10; ++step) {
    update::Signature unused;
    update::PublicKey key;
    update::Seed next = secret;
    ++next[0];
    // Signs an empty text just to get the public key that belongs to the next seed.
    update::SignEd25519(next, "", unused, key);
    std::string error;
    ASSERT_TRUE(MakeKeyChange(secret, update::HexEncode(key), changes.emplace_back(), error));
    secret = next;
  }
  // changes[0] to changes[7] are eight steps, the most that are followed; going to changes[8]
  // takes a ninth, though its statement is as good as the others.
  EXPECT_TRUE(KeyChainReaches(changes, changes[0].old_key, changes[7].new_key));
  EXPECT_FALSE(KeyChainReaches(changes, changes[0].old_key, changes[8].new_key));
}

TEST(KeyFingerprint, IsShortAndOnlyForKeys) {
  // These are the first digits of the SHA-256 of 32 zero bytes.
  EXPECT_EQ(KeyFingerprint(std::string(64, '0')), "6668-7aad-f862-bd77");
  EXPECT_EQ(KeyFingerprint(std::string(63, '0')), "(no key)");
}

} // namespace
} // namespace engine::modcheck
