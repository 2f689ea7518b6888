#include "launcher/mod_services/mod_updater.h"

#include "engine/modupdate/pack.h"
#include "engine/modupdate/signing.h"
#include "testkit/http_server.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <thread>

namespace launcher::modupd {
namespace {

using testing::Contains;
using testing::HasSubstr;

// A player with mods whose author has a server.
class ModUpdater : public testing::Test {
protected:
  ModUpdater() {
    setenv("ZORV_MODUPDATE_ALLOW_LOCAL", "1", 1);
    std::string key, error;
    engine::modcheck::MakeKeyFile(folder_ / "key", key, error);
    Host host{.mods_folder = folder_ / "mods",
              .state_folder = folder_ / "state",
              .rules = &rules_,
              .mod_list = &list_,
              .mods = &mods_};
    host.target = [] { return ""; };
    host.slots = [] { return std::vector<std::pair<std::string, std::filesystem::path>>{}; };
    host.save_mod_list = [] {};
    host.reload_mods = [this] { Reload(); };
    host.log = [this](const std::string& line) { log_.push_back(line); };
    host.notice = [this](const std::string& text) { log_.push_back(text); };
    host.failure = [this](const std::string& text) { log_.push_back("failure: " + text); };
    host.before_on = [this](const std::string& id, const std::function<void(bool)>& done) {
      checked_.push_back(id);
      done(id != "bad");
    };
    updater_.Init(host);
  }
  ~ModUpdater() override { unsetenv("ZORV_MODUPDATE_ALLOW_LOCAL"); }

  void Reload() {
    std::vector<engine::mods::Message> messages;
    mods_ = engine::mods::FindMods(folder_ / "mods", messages);
    AddNewMods(list_, mods_);
  }

  std::string Address(const std::string& id) const { return server_.Address("/" + id + ".update.json"); }

  void Write(const std::string& folder, const std::string& id, const std::string& more) {
    const std::string updates = R"(", "game": "zorv", "updates": ")" + Address(id) + "\"";
    folder_.Write(folder + "/mod.json", R"({"id": ")" + id + updates + more + "}");
    folder_.Write(folder + "/textures/a.txt", std::string("x"));
  }

  void Publish(const std::string& id) {
    Write("author/" + id, id, R"(, "version": "2")");
    const engine::modcheck::PackResult packed = engine::modcheck::PackMod({.check = {.folder = folder_ / "author" / id},
                                                                           .out_folder = folder_ / "server",
                                                                           .url_base = server_.Address(""),
                                                                           .key_file = folder_ / "key"});
    ASSERT_TRUE(packed.ok) << packed.Format();
  }

  // As a script does.
  void Do(const std::string& name, const std::string& argument) {
    bool known = true;
    updater_.DoStep(name, argument, known);
    EXPECT_TRUE(known) << name << ":" << argument;
    while (updater_.WaitPending()) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      updater_.Poll();
    }
  }

  std::string VersionOf(const std::string& id) const {
    const engine::mods::ModFolder* const mod = FindById(mods_, id);
    return mod == nullptr ? "none" : mod->manifest.version;
  }

  testkit::ScratchFolder folder_;
  testkit::HttpServer server_{[this](const std::string& path) {
    std::error_code error;
    return testkit::HttpAnswer{.body = base::ReadTextFile(folder_ / ("server" + path), ~0ULL, error).value_or("")};
  }};
  engine::modcheck::GameRules rules_;
  engine::mods::ModList list_;
  std::vector<engine::mods::ModFolder> mods_;
  std::vector<std::string> log_;
  std::vector<std::string> checked_;
  Updater updater_;
};

TEST_F(ModUpdater, InstallsWhatWasDownloadedWhateverWasAskedSince) {
  for (const char* id : {"a", "b"}) {
    Write(std::string("mods/") + id, id, R"(, "version": "1")");
    Publish(id);
  }
  Reload();
  Do("modupdate", "check");
  Do("modupdate", "yes");
  Do("modupdate", "get");
  Write("mods/a", "a", R"(, "version": "3")"); // so that only "b" is offered now
  Reload();
  Do("modupdate", "check");
  Do("modupdate", "install");
  EXPECT_EQ(VersionOf("a"), "2");
  EXPECT_EQ(VersionOf("b"), "1");

  std::string version;
  EXPECT_TRUE(updater_.Offers("B", version, nullptr));
  Do("modupdate", "get");
  Do("modupdate", "install");
  EXPECT_EQ(VersionOf("b"), "2");
  EXPECT_FALSE(updater_.Offers("B", version, nullptr));
}

TEST_F(ModUpdater, FetchesWhatAModNeedsAndThenTurnsThatOn) {
  Write("mods/my library", "library", ""); // the version isn't known
  Write("mods/patch", "patch",
        R"(, "requires": ["library >= 2"], "links": {"library": ")" + Address("library") + "\"}");
  Publish("library");
  Reload();
  Do("modneeds", "patch");
  Reload(); // as after a game, while the question is open
  Do("modneeds", "download");
  Do("modupdate", "get");
  Do("modupdate", "install");
  EXPECT_EQ(VersionOf("library"), "2");
  EXPECT_TRUE(std::filesystem::exists(folder_ / "state/previous/library/mod"));
  Do("modneeds", "yes");
  EXPECT_THAT(log_, Contains("modupdates: turned on patch + 1 required"));
}

TEST_F(ModUpdater, TellsOfADownloadThatThrows) {
  Write("mods/a", "a", R"(, "version": "1")");
  Publish("a");
  Reload();
  Do("modupdate", "check");
  Do("modupdate", "yes");
  rules_.extras.push_back({.run = [](const auto&, auto&) { throw std::bad_alloc(); }});
  Do("modupdate", "get");
  EXPECT_EQ(log_.back(), "failure: The launcher couldn't finish this (std::bad_alloc).");
  EXPECT_THAT(folder_.Files(), testing::Not(Contains(testing::Key(HasSubstr("download.zip")))));
}

TEST_F(ModUpdater, KeepsTheListThatCantBeReplaced) {
  std::filesystem::create_directories(folder_ / "list.json/x");
  Do("modlist", "export=" + (folder_ / "list.json").string());
  EXPECT_THAT(log_, testing::Not(Contains(HasSubstr("exported"))));
}

TEST_F(ModUpdater, TurnsNoModOnUnchecked) {
  for (const std::string id : {"bad", "good", "old"}) Write("mods/" + id, id, "");
  Write("mods/patch", "patch", R"(, "requires": ["good", "bad"])");
  list_.Active().entries = {{"old", true}};
  Reload();
  const auto on = [&] {
    std::vector<std::string> ids;
    for (const auto& [id, is_on] : list_.Active().entries) {
      if (is_on) ids.push_back(id);
    }
    return ids;
  };
  Do("modneeds", "patch");
  Do("modneeds", "yes");
  EXPECT_THAT(std::exchange(checked_, {}), testing::ElementsAre("patch", "good", "bad"));
  EXPECT_THAT(on(), testing::ElementsAre("old"));

  const auto list = folder_.Write("list.json", std::string(R"({"kind": "zorv-port-mod-list", "mods":
      [{"id": "bad"}, {"id": "good"}, {"id": "gone"}, {"id": "old"}, {"id": "BAD"}]})"));
  Do("modlist", "import=" + list.string());
  Do("modlist", "apply");
  EXPECT_THAT(checked_, testing::ElementsAre("bad", "good", "BAD"));
  EXPECT_THAT(on(), testing::ElementsAre("good", "old"));
}

TEST_F(ModUpdater, KeepsAScriptsAnswerUntilItsQuestionComes) {
  Write("mods/a", "a", R"(, "version": "1")");
  Publish("a");
  Reload();
  for (const char* step : {"install", "skip", "yes", "check", "get"}) Do("modupdate", step);
  EXPECT_THAT(log_, Contains("modupdates: skip a 2"));
  EXPECT_EQ(VersionOf("a"), "2");
}

} // namespace
} // namespace launcher::modupd
