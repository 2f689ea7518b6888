/*
 * Checks the decisions made before an update is used: which addresses may be asked, whether the
 * key of an update file fits the keys known for the mod, and which permissions are new. The
 * address tests set or clear an environment variable first, as it changes what is allowed. The key
 * tests fill in an update file by hand, including whether its signature is right, so that
 * EvaluateTrust is tested without parsing.
 */
#include "engine/modupdate/trust.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace engine::modupdate {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::string WhyNot(const std::string& url) {
  std::string why;
  return UrlAllowed(url, why) ? "" : why;
}

TEST(Addresses, AreOnlyTakenWithHttps) {
  unsetenv("ZORV_MODUPDATE_ALLOW_LOCAL");
  // The scheme may be in capitals, a port is fine, and an "@" in the path is not a name and
  // password.
  for (const char* url : {"https://server/m.update.json", "HTTPS://Server/x", "https://server/a@b", "https://s:8443"}) {
    EXPECT_EQ(WhyNot(url), "") << url;
  }
  // The backslash does not end the server name, so the "@" behind it still counts as part of it.
  struct {
    const char* url;
    const char* why;
  } const cases[] = {
      {"https:///path", "the address has no server name"},
      {"https://", "the address has no server name"},
      {"https://name@server", "the address has a name and password in it"},
      {"https://good.example\\@server/x", "the address has a name and password in it"},
      {"http://127.0.0.1/x",
       "only https:// addresses are used for mod updates (this one is http://, which anyone on the "
       "way could change)"},
      {"server", "only https:// addresses are used for mod updates"},
      {"", "only https:// addresses are used for mod updates"},
  };
  for (const auto& test : cases) EXPECT_EQ(WhyNot(test.url), test.why) << test.url;
}

TEST(Addresses, OnThisComputerServeTests) {
  setenv("ZORV_MODUPDATE_ALLOW_LOCAL", "1", 1);
  EXPECT_EQ(WhyNot("http://127.0.0.1:8080/x"), "");
  EXPECT_EQ(WhyNot("http://LocalHost/x"), "");
  // The whole host has to match, not just its start, and what stands before an "@" is not the
  // host.
  for (const char* url : {"http://localhost.other.host/x", "http://127.0.0.1.other.host", "http://localhost@other/x"}) {
    EXPECT_NE(WhyNot(url), "") << url;
  }
  // The environment belongs to the whole process, so the tests that run later would see it too.
  unsetenv("ZORV_MODUPDATE_ALLOW_LOCAL");
}

TEST(Addresses, TellTheirHost) {
  // The host begins after the last "@" and ends at the "?", even without a path. Its case and port
  // are kept.
  EXPECT_EQ(HostOf("https://a@b@server?x=1"), "server");
  EXPECT_EQ(HostOf("https://Server:8443/x"), "Server:8443");
  EXPECT_EQ(HostOf("server"), "");
}

class Trust : public testing::Test {
protected:
  // The same number gives the same key pair: the seed has it as first byte and zeros behind.
  static std::string KeyOf(std::uint8_t seed) {
    update::Signature signature;
    update::PublicKey key;
    update::SignEd25519({seed}, "", signature, key);
    return update::HexEncode(key);
  }

  Trust() : file_{.signed_ = true, .signature_ok = true, .public_key = k2_, .id = "demo"} {}

  void Announce() {
    std::string error;
    // {1} is the seed that k1_ comes from, so this is a real statement by the old key that k2_
    // follows it.
    ASSERT_TRUE(modcheck::MakeKeyChange({1}, k2_, file_.key_changes.emplace_back(), error));
  }

  // These have to stand before file_, since members are set up in this order and file_ takes its
  // public key from k2_.
  const std::string k1_ = KeyOf(1), k2_ = KeyOf(2), k3_ = KeyOf(3);
  modcheck::UpdateFile file_;
};

TEST_F(Trust, GoesByTheKeysThatAreKnown) {
  // The ids differ in case alone and count as the same mod.
  EXPECT_EQ(EvaluateTrust(file_, "Demo", k2_, "").kind, TrustVerdict::same_key);
  EXPECT_EQ(EvaluateTrust(file_, "", "", "").kind, TrustVerdict::first_use);
  // A match with the last argument alone is still a first use, as no key is given in the one
  // before it.
  EXPECT_EQ(EvaluateTrust(file_, "demo", "", k2_).kind, TrustVerdict::first_use);

  const TrustVerdict stranger = EvaluateTrust(file_, "demo", k1_, "");
  EXPECT_EQ(stranger.kind, TrustVerdict::different_key);
  EXPECT_EQ(stranger.old_key, k1_);
  EXPECT_EQ(stranger.new_key, k2_);
  Announce();
  EXPECT_EQ(EvaluateTrust(file_, "demo", k1_, k2_).kind, TrustVerdict::planned_change);
  // When one key did not announce the change, the other doesn't help.
  EXPECT_EQ(EvaluateTrust(file_, "demo", k1_, k3_).kind, TrustVerdict::different_key);
  // The first key fits here, so the one reported as old is k3_, which is the one that doesn't.
  EXPECT_EQ(EvaluateTrust(file_, "demo", k2_, k3_).old_key, k3_);
}

TEST_F(Trust, NeedsASignatureForThisMod) {
  EXPECT_THAT(EvaluateTrust(file_, "other", "", "").text, HasSubstr("is for another mod (\"demo\"), not \"other\""));
  file_.signature_ok = false;
  // Knowing the key doesn't help when the signature is wrong; the same goes for a missing one
  // below.
  EXPECT_THAT(EvaluateTrust(file_, "demo", k2_, "").text, HasSubstr("signature is wrong"));
  file_.signed_ = false;
  const TrustVerdict verdict = EvaluateTrust(file_, "demo", k2_, "");
  EXPECT_EQ(verdict.kind, TrustVerdict::refused);
  EXPECT_THAT(verdict.text, HasSubstr("isn't signed"));
}

TEST(Permissions, AreComparedByCode) {
  // "textures" is asked for twice but listed once, and the order is that of the new version.
  EXPECT_THAT(AddedPermissions({"scripts"}, {"scripts", "textures", "b", "textures"}), ElementsAre("textures", "b"));
  EXPECT_EQ(PermissionText("textures"), "Replaces pictures (textures)");
  // Codes are compared with their case, and one that isn't known is shown as it stands.
  EXPECT_EQ(PermissionText("Textures"), "Textures");
}

} // namespace
} // namespace engine::modupdate
