#include "engine/modupdate/offer.h"

#include "base/folders.h"
#include "engine/modupdate/pack.h"
#include "testkit/http_server.h"
#include "testkit/mod_shelf.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <functional>

namespace engine::modupdate {
namespace {

using modcheck::UpdateFile;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr char kUpdateFile[] = "/demo.good.update.json";

// Has an author's server with version 1.1 of a mod, and a player who has 1.0.
class Updates : public testing::Test {
protected:
  Updates() {
    setenv("ZORV_MODUPDATE_ALLOW_LOCAL", "1", 1);
    Write("1.0", "mods/demo.good/");
    Write("1.1", "author/");
    std::string error;
    modcheck::MakeKeyFile(scratch_ / "key.txt", key_, error);
    modcheck::ReadKeyFile(scratch_ / "key.txt", secret_, key_, error);
    Pack();
  }
  ~Updates() override { unsetenv("ZORV_MODUPDATE_ALLOW_LOCAL"); }

  void Write(const std::string& version, const std::string& folder) {
    for (const testkit::ShelfFile& file : testkit::GoodMod(version)) scratch_.Write(folder + file.path, file.content);
  }

  void Pack() {
    const modcheck::PackResult packed = modcheck::PackMod({.check = {.folder = scratch_ / "author", .rules = &rules_},
                                                           .out_folder = scratch_ / "server",
                                                           .url_base = server_.Address(""),
                                                           .key_file = scratch_ / "key.txt"});
    ASSERT_TRUE(packed.ok) << packed.Format();
    std::string error;
    ASSERT_TRUE(modcheck::ParseUpdateFile(scratch_.Files()["server" + std::string(kUpdateFile)], file_, error));
  }

  // Puts `file_` on the server.
  void Publish() {
    std::string key;
    scratch_.Write("server" + std::string(kUpdateFile), modcheck::SignedUpdateText(file_, secret_, key, {}));
  }

  Offer Fetch() {
    return FetchOffer(server_.Address(kUpdateFile), "demo.good", "1.0", folders_.mods / "demo.good", "", {}, &rules_,
                      {});
  }

  // Says why the download was refused. Nothing of it may stay.
  std::string Refusal() {
    const Staged staged = Download(folders_, Fetch(), &rules_, {});
    EXPECT_NE(staged.ok, !staged.error.empty());
    DropStaged(staged);
    EXPECT_THAT(base::ListFolder(folders_.Temp()), IsEmpty());
    return staged.error;
  }

  testkit::ScratchFolder scratch_;
  testkit::HttpServer server_{[this](const std::string& path) {
    if (path == "/endless") return testkit::HttpAnswer{.body = "and on", .endless = true};
    std::error_code error;
    return testkit::HttpAnswer{.body = base::ReadTextFile(scratch_ / ("server" + path), ~0ULL, error).value_or("")};
  }};
  Folders folders_{.mods = scratch_ / "mods", .state = scratch_ / "state"};
  modcheck::GameRules rules_{.name = "the game", .game_codes = {"GQVE01"}};
  update::Seed secret_{};
  std::string key_;
  UpdateFile file_;
};

TEST_F(Updates, AreOfferedAndChecked) {
  const Offer offer = Fetch();
  EXPECT_EQ(offer.error, "");
  EXPECT_TRUE(offer.newer);
  EXPECT_EQ(offer.trust.kind, TrustVerdict::first_use);
  EXPECT_THAT(offer.added_permissions, IsEmpty());

  const Staged staged = Download(folders_, offer, &rules_, {});
  ASSERT_TRUE(staged.ok) << staged.error << staged.report_text;
  EXPECT_EQ(staged.report.manifest.version, "1.1");
  EXPECT_TRUE(std::filesystem::exists(staged.mod / "mod.json"));
  DropStaged(staged);
  EXPECT_FALSE(std::filesystem::exists(staged.folder));
}

TEST_F(Updates, AreRefusedUnlessTheyAreWhatTheAuthorSigned) {
  const UpdateFile good = file_;
  struct {
    std::function<void()> change;
    const char* error;
  } const cases[] = {
      {[&] { ++file_.size; }, "The download is "},
      {[&] { --file_.size; }, "The download failed: the download is larger than expected"},
      {[&] { file_.sha256 = std::string(64, '0'); }, "so it is not the file the author published"},
      {[&] { file_.id = "demo.other"; }, "The downloaded mod's id (\"demo.good\") isn't the one in the update file"},
      {[&] { file_.version = "1.1.0"; }, "says version 1.1 but the update file says 1.1.0"},
      {[&] { file_.permissions.clear(); }, "leaves out permissions the mod really needs (Runs Luau scripts"},
  };
  for (const auto& test : cases) {
    file_ = good;
    test.change();
    Publish();
    EXPECT_THAT(Refusal(), HasSubstr(test.error));
  }
}

TEST_F(Updates, NameTheirAuthor) {
  std::string text = scratch_.Files()["author/mod.json"];
  text.insert(text.find('{') + 1, "\"author_key\": \"" + std::string(64, 'a') + "\",");
  scratch_.Write("author/mod.json", text);
  const modcheck::PackResult packed =
      modcheck::PackMod({.check = {.folder = scratch_ / "author"}, .out_folder = scratch_ / "server"});
  ASSERT_TRUE(packed.ok) << packed.Format();
  file_.sha256 = packed.sha256;
  file_.size = packed.size;
  Publish();
  EXPECT_EQ(Refusal(), "The mod names a different author key than the one that signed the update file. Refused.");
}

TEST_F(Updates, CanBeCancelled) {
  file_.url = server_.Address("/endless");
  file_.size = std::uint64_t{500} << 20;
  Publish();
  const Staged staged = Download(folders_, Fetch(), &rules_, [](std::uint64_t, std::uint64_t) { return false; });
  EXPECT_EQ(staged.error, "Cancelled.");
}

TEST_F(Updates, ArentOfferedFromOddPlaces) {
  file_.url = "http://mods.example/a.zip";
  Publish();
  EXPECT_THAT(Fetch().error, HasSubstr("names a download address that isn't allowed: only https://"));
  file_.url = server_.Address("/a.zip");
  file_.size = (std::uint64_t{512} << 20) + 1;
  Publish();
  EXPECT_THAT(Fetch().error, HasSubstr("(536870913 bytes; the most the launcher takes is 512 MB)"));
  scratch_.Write("server" + std::string(kUpdateFile), std::string("<html>"));
  EXPECT_THAT(Fetch().error, HasSubstr("can't be used: the update file is not valid JSON"));
}

TEST_F(Updates, AskAboutTheKeyWhileTheKnownOnesCantBeRead) {
  const auto trust = [&] {
    return FetchOffer(server_.Address(kUpdateFile), "demo.good", "1.0", {}, "", LoadKeys(folders_), nullptr, {}).trust;
  };
  EXPECT_EQ(trust().kind, TrustVerdict::first_use);
  std::filesystem::create_directories(folders_.state);
  for (const std::string_view damaged : {"", "{\"keys\": {", "{\"keys\": {\"demo.good\": \"12\"}}"}) {
    ASSERT_FALSE(base::ReplaceFile(folders_.Keys(), damaged));
    EXPECT_EQ(trust().kind, TrustVerdict::different_key) << damaged;
    EXPECT_THAT(trust().text, HasSubstr("is unusable"));
  }
  ASSERT_TRUE(SaveKeys(folders_, {{{"other", key_}}}));
  EXPECT_EQ(trust().kind, TrustVerdict::different_key) << "another mod's key doesn't bring this one's back";
  ASSERT_TRUE(SaveKeys(folders_, {{{"demo.good", key_}}}));
  EXPECT_EQ(trust().kind, TrustVerdict::same_key);
}

} // namespace
} // namespace engine::modupdate
