/*
 * Plays through updates, required mods and shared lists with a real `Updater` and `Tools`, a
 * scratch folder and a local HTTP server. `Publish` packs version 2 of a mod into the folder that
 * the server reads, and `Do` sends a step and polls both objects until neither has work left. The
 * results are read from the reloaded mods, the active list and `log_`, where notices, failures and
 * log lines end up in one order. An update goes through the steps check, yes, get and install, and
 * a test often changes the disk, the list or the callbacks between two of them to see what the
 * later step makes of it.
 */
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
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Has a player with mods, and a server of their author.
class ModUpdater : public testing::Test {
protected:
  ModUpdater() {
    // Holds for the whole process, so the destructor removes it again.
    setenv("ZORV_MODUPDATE_ALLOW_LOCAL", "1", 1);
    const auto log = [this](const std::string& line) { log_.push_back(line); };
    std::string key, error;
    engine::modcheck::MakeKeyFile(folder_ / "key", key, error);
    ModHost host{.mods_folder = folder_ / "mods",
                 .state_folder = folder_ / "state",
                 .rules = &rules_,
                 .mod_list = &list_,
                 .mods = &mods_};
    host.target = [] { return ""; };
    host.save_refusal = [](const std::filesystem::path&) { return engine::i18n::Text(); };
    host.save_places = [] { return std::vector<SavePlace>{}; };
    host.playthrough_mods = [this] { return playthrough_mods_; };
    // An empty text means that nobody holds the mods. Any other text is the refusal that
    // `take_mods` passes on, and it comes back to the log as a failure.
    host.who_has_mods = [this] { return holder_; };
    host.take_mods = [this](engine::i18n::Text& why) {
      why = holder_;
      return why.empty();
    };
    // Looks `on_save_` up at each save, so that a test can put its own check there after `Init`.
    host.save_mod_list = [this] { on_save_(); };
    host.reload_mods = [this] { Reload(); };
    host.give_up_play = [log] { log("play is given up"); };
    host.disc_path = [] { return ""; };
    host.log = log;
    host.notice = host.aside = [log](const engine::i18n::Text& text) { log(text.Words()); };
    host.failure = [this](const engine::i18n::Text& text) { log_.push_back("failure: " + text.Words()); };
    tools_.Init(host);
    updater_.Init(host);
  }
  ~ModUpdater() override { unsetenv("ZORV_MODUPDATE_ALLOW_LOCAL"); }

  // Replaces the whole vector: pointers to mods from before are invalid afterwards. Mods that the
  // list doesn't know yet are added to it switched off.
  void Reload() {
    std::vector<engine::mods::Message> messages;
    mods_ = engine::mods::FindMods(folder_ / "mods", messages);
    AddNewMods(list_, mods_);
  }

  std::string Address(const std::string& id) const { return server_.Address("/" + id + ".update.json"); }

  // Writes a mod about which the checker has nothing to say.
  void WriteClean(const std::string& folder, const std::string& id, const std::string& more = R"(, "version": "1")") {
    const std::string about = R"(", "game": "zorv", "name": "N", "author": "A", "description": "D")";
    folder_.Write(folder + "/mod.json", R"({"id": ")" + id + about + more + "}");
    folder_.Write(folder + "/data/a.json", std::string(R"({"text": {"#1": "Hi"}})"));
  }
  // The link makes the difference to `WriteClean`: the checker has a remark about it, so such a
  // mod stops at a question when it is switched on. `more` goes into the JSON as it is and must
  // begin with a comma if it isn't empty.
  void Write(const std::string& folder, const std::string& id, const std::string& more) {
    WriteClean(folder, id, R"(, "updates": ")" + Address(id) + "\"" + more);
  }

  // Gives the author's copy version 2 whatever the player has: version 1 gets an offer, version 3
  // none.
  void Publish(const std::string& id) {
    Write("author/" + id, id, R"(, "version": "2")");
    const engine::modcheck::PackResult packed = engine::modcheck::PackMod({.check = {.folder = folder_ / "author" / id},
                                                                           .out_folder = folder_ / "server",
                                                                           .url_base = server_.Address(""),
                                                                           .key_file = folder_ / "key"});
    // Ends only this helper when packing fails. The test itself runs on.
    ASSERT_TRUE(packed.ok) << packed.Format();
  }

  // Does a step as a script would, and waits for what comes of it.
  void Do(const std::string& name, const std::string& argument) {
    bool known = true;
    name == "modtools" ? tools_.DoStep(name, argument, known) : updater_.DoStep(name, argument, known);
    EXPECT_TRUE(known) << name << ":" << argument;
    Wait();
  }

  void Wait() {
    // Both must be idle at once, because an answer from the tools can give the updater new work
    // and the other way round. An open question ends the loop.
    while (updater_.WaitPending() || tools_.WaitPending()) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      tools_.Poll();
      updater_.Poll();
    }
  }

  std::vector<std::string> ModsOn() {
    std::vector<std::string> ids;
    for (const auto& [id, is_on] : list_.Active().entries) {
      if (is_on) ids.push_back(id);
    }
    return ids;
  }

  // Returns the mods that were checked since the last call.
  std::vector<std::string> Checked() {
    std::vector<std::string> ids;
    const std::string start = "modtools: check before switching on ";
    // Empties the log as it reads. A test that also wants other lines must look at them before it
    // calls this.
    for (const std::string& line : std::exchange(log_, {})) {
      if (line.starts_with(start)) ids.push_back(line.substr(start.size()));
    }
    return ids;
  }

  std::string VersionOf(const std::string& id) const {
    const engine::mods::ModFolder* const mod = FindById(mods_, id);
    return mod == nullptr ? "none" : mod->manifest.version;
  }

  testkit::ScratchFolder folder_;
  // Read by the server's handler on another thread, hence atomic. It stands before the server so
  // that it outlives it.
  std::atomic<bool> is_silent_{true};
  testkit::HttpServer server_{[this](const std::string& path) {
    while (path == "/silent.update.json" && is_silent_) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    std::error_code error;
    // A file that isn't there gives an empty answer, which the updater must treat as a failed
    // request.
    return testkit::HttpAnswer{.body = base::ReadTextFile(folder_ / ("server" + path), ~0ULL, error).value_or("")};
  }};
  engine::modcheck::GameRules rules_;
  engine::mods::ModList list_;
  std::vector<std::string> playthrough_mods_;
  std::vector<engine::mods::ModFolder> mods_;
  std::vector<std::string> log_;
  engine::i18n::Text holder_; // of the mods
  std::function<void()> on_save_ = [] {};
  modtools::Tools tools_;
  // Is built from the tools, so it has to stay below them.
  Updater updater_{tools_};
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
  // Still version 1, so the downloaded update fits. The second check offers "b", but "install"
  // belongs to the download that is ready, and that is "a".
  WriteClean("mods/a", "a"); // without a link, so that only "b" is offered now
  Reload();
  Do("modupdate", "check");
  Do("modupdate", "install");
  EXPECT_EQ(VersionOf("a"), "2");
  EXPECT_THAT(log_, Contains("modupdates: installed a 2 (version 1 kept for roll back)"));
  EXPECT_EQ(VersionOf("b"), "1");

  std::string version;
  // Ids are compared without regard to case: "B" finds "b".
  EXPECT_TRUE(updater_.Offers("B", version, nullptr));
  list_.Active().entries = {{"a", true}, {"b", true}};
  Do("modupdate", "get");
  // "b" is gone but still on in the list. The install brings it as a new mod, which nobody has
  // agreed to use.
  std::filesystem::remove_all(folder_ / "mods/b");
  // Runs at each save during the install. The list must say "off" before the folder appears. In
  // the other order, a launcher killed in between would start next time with an unchecked mod
  // switched on.
  on_save_ = [this] {
    EXPECT_FALSE(std::filesystem::exists(folder_ / "mods/b")) << "on, if the launcher is killed now";
  };
  Do("modupdate", "install");
  EXPECT_EQ(VersionOf("b"), "2");
  EXPECT_THAT(ModsOn(), ElementsAre("a")); // "b" is new again
  EXPECT_FALSE(updater_.Offers("B", version, nullptr));
}

// Another launcher has installed the newer version, or the player has unpacked it there.
TEST_F(ModUpdater, PutsNoPreparedUpdateOverANewerVersion) {
  Write("mods/a", "a", R"(, "version": "1")");
  Publish("a");
  Reload();
  for (const char* step : {"check", "yes", "get"}) Do("modupdate", step);
  // No `Reload` follows, so `mods_` still says 1. The install has to read the folder itself, and
  // the 3 below shows that the mods were read again after the failure.
  Write("mods/a", "a", R"(, "version": "3")");
  Do("modupdate", "install");
  EXPECT_THAT(log_, Contains("failure: Couldn't install N: the mod has changed since you were asked. Nothing was "
                             "changed."));
  EXPECT_EQ(VersionOf("a"), "3");
  std::string version;
  EXPECT_FALSE(updater_.Offers("a", version, nullptr));
}

TEST_F(ModUpdater, ChangesNoModThatAGameReads) {
  Write("mods/a", "a", R"(, "version": "1")");
  Publish("a");
  Reload();
  // Sends the same steps twice, first while a game holds the mods and then when they are free. The
  // second pass works only if the refusal has kept the prepared update or the open question.
  const auto expect_change = [&](const std::vector<std::string>& steps, const char* before, const char* after) {
    holder_ = engine::i18n::Text("Close the game first.");
    for (const std::string& step : steps) Do("modupdate", step);
    EXPECT_EQ(log_.back(), "failure: Close the game first.");
    EXPECT_EQ(VersionOf("a"), before);
    holder_ = {};
    for (const std::string& step : steps) Do("modupdate", step);
    EXPECT_EQ(VersionOf("a"), after);
  };
  for (const char* step : {"check", "yes", "get"}) Do("modupdate", step);
  expect_change({"install"}, "1", "2");
  // Only asks. It stays outside `expect_change` so that the question has to survive the refusal.
  Do("modupdate", "rollback=a");
  expect_change({"rollbackyes"}, "2", "1");
}

// The mod's folder is a link to a disk that isn't there just now.
TEST_F(ModUpdater, LeavesAModOnThatCouldNotBeInstalled) {
  Write("mods/a", "a", R"(, "version": "1")");
  Publish("a");
  Reload();
  list_.Active().entries = {{"a", true}};
  for (const char* step : {"check", "yes", "get"}) Do("modupdate", step);
  std::filesystem::remove_all(folder_ / "mods/a");
  // The link exists but its target doesn't, so a plain test for existence says the mod is gone. If
  // the install took it for a deleted mod, it would switch "a" off for nothing.
  std::filesystem::create_directory_symlink(folder_ / "disk/a", folder_ / "mods/a");
  Do("modupdate", "install");
  EXPECT_THAT(log_, Contains(HasSubstr("Nothing was changed.")));
  EXPECT_THAT(ModsOn(), ElementsAre("a"));
}

TEST_F(ModUpdater, FetchesWhatAModNeedsAndThenTurnsThatOn) {
  // The folder's name differs from the id. The old version is kept under the id, as the path in
  // `previous` shows.
  Write("mods/my library", "library", ""); // the version isn't known
  Write("mods/patch", "patch",
        R"(, "requires": ["library >= 2"], "links": {"library": ")" + Address("library") + "\"}");
  Publish("library");
  Reload();
  Do("modneeds", "patch");
  EXPECT_THAT(Checked(), ElementsAre()) << "the check would find fault with what is missing";
  // Moves all mods to new memory, so the open question can't rely on pointers to them.
  Reload(); // as after a game, while the question is open
  Do("modneeds", "download");
  Do("modupdate", "get");
  Do("modupdate", "install");
  Do("modtools", "on");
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
  // Added only now, so that the search for updates runs as usual and the exception comes from the
  // check of the downloaded mod. The unfinished download must be deleted all the same.
  rules_.extras.push_back({.run = [](const auto&, auto&) { throw std::bad_alloc(); }});
  Do("modupdate", "get");
  EXPECT_EQ(log_.back(), "failure: The launcher couldn't finish this (std::bad_alloc).");
  EXPECT_THAT(folder_.Files(), testing::Not(Contains(testing::Key(HasSubstr("download.zip")))));
}

TEST_F(ModUpdater, KeepsTheListThatCantBeReplaced) {
  // A folder that isn't empty can't be replaced by a file. The export then must not report
  // success.
  std::filesystem::create_directories(folder_ / "list.json/x");
  Do("modlist", "export=" + (folder_ / "list.json").string());
  EXPECT_THAT(log_, testing::Not(Contains(HasSubstr("exported"))));
}

TEST_F(ModUpdater, ReplacesNothingButAnOlderListWithAList) {
  const std::string save = folder_.Write("alex.gci", std::string("a save")), list = folder_ / "list.json";
  // The first file isn't a list and has to stay. The second name is free, and the third export
  // finds the list that the second one wrote and may replace it: two successes.
  for (const std::string& file : {save, list, list}) Do("modlist", "export=" + file);
  EXPECT_EQ(folder_.Files()["alex.gci"], "a save");
  EXPECT_EQ(std::ranges::count(log_, "modupdates: exported the list to " + list), 2);
}

TEST_F(ModUpdater, TurnsNoModOnUnchecked) {
  for (const std::string id : {"bad", "good", "old"}) WriteClean("mods/" + id, id);
  WriteClean("mods/patch", "patch", R"(, "version": "1", "requires": ["good", "bad"])");
  folder_.Write("mods/bad/run.exe", std::string("MZ"));
  list_.Active().entries = {{"old", true}};
  Reload();
  Do("modneeds", "patch");
  Do("modneeds", "yes");
  // Refuses "bad", the last of the three. The mod and what it needs go on together or not at all,
  // so "good" stays off though nothing was found in it.
  Do("modtools", "keep");
  EXPECT_THAT(Checked(), ElementsAre("patch", "good", "bad"));
  EXPECT_THAT(ModsOn(), ElementsAre("old"));

  // "BAD" is "bad" once more, and since it was refused it is checked and asked about twice. "gone"
  // isn't installed and is passed over. Unlike required mods, those of a list stand alone: "good"
  // goes on without "bad".
  const auto list = folder_.Write("list.json", std::string(R"({"kind": "zorv-port-mod-list", "mods":
      [{"id": "bad"}, {"id": "good"}, {"id": "gone"}, {"id": "old"}, {"id": "BAD"}]})"));
  Do("modlist", "import=" + list.string());
  Do("modlist", "apply");
  Do("modtools", "keep");
  Do("modtools", "keep");
  EXPECT_THAT(Checked(), ElementsAre("bad", "bad")); // "good" is known
  EXPECT_THAT(ModsOn(), ElementsAre("good", "old"));
}

TEST_F(ModUpdater, TurnsAModOnInTheListThatWasActiveThen) {
  WriteClean("mods/a", "a");
  Reload();
  updater_.BeginTurnOn("a");
  // Comes between the request and its result. The tick belongs to the list that was active at the
  // request, not to the one that is active when the check ends.
  list_.active = "other";
  Wait();
  EXPECT_THAT(ModsOn(), ElementsAre());
  list_.active = "default";
  EXPECT_THAT(ModsOn(), ElementsAre("a"));
}

TEST_F(ModUpdater, ChecksWhatIsOnAndHasChangedBeforeTheGameStarts) {
  for (const std::string id : {"a", "b"}) WriteClean("mods/" + id, id);
  // "gone" has no folder, so there is nothing to check. It must neither block the start nor lose
  // its tick.
  list_.Active().entries = {{"a", true}, {"b", true}, {"gone", true}};
  Reload();
  // `ReadyToPlay` starts the checks that are due and says no until they are settled, so it is
  // asked again after each wait.
  const auto play = [&] {
    while (!updater_.ReadyToPlay()) Wait();
    return Checked();
  };
  EXPECT_THAT(play(), ElementsAre("a", "b"));
  EXPECT_THAT(play(), ElementsAre());
  folder_.Write("mods/b/run.exe", std::string("MZ"));
  // Is kept for the question that the next start brings.
  Do("modtools", "on");
  EXPECT_THAT(play(), ElementsAre("b"));
  EXPECT_THAT(play(), ElementsAre()); // the player was asked about these files
  // Has the same length as before, but the consent was for other contents. "keep" then switches
  // "b" off and the game can start.
  folder_.Write("mods/b/run.exe", std::string("ZM"));
  Do("modtools", "keep");
  EXPECT_THAT(play(), ElementsAre("b"));
  EXPECT_THAT(ModsOn(), ElementsAre("a", "gone"));
}

TEST_F(ModUpdater, AsksNobodyAgainAboutAVersionWhoseRemarksWereAccepted) {
  Write("mods/a", "a", R"(, "version": "1")"); // the checker wants another kind of link
  Publish("a");
  list_.Active().entries = {{"a", true}};
  Reload();
  // The first call starts the checks and the second tells how they ended. It says no as long as a
  // question is open.
  const auto starts = [&] {
    updater_.ReadyToPlay();
    Wait();
    return updater_.ReadyToPlay();
  };
  EXPECT_FALSE(starts());
  Do("modtools", "on");
  EXPECT_TRUE(starts());
  for (const char* step : {"check", "yes", "get", "install"}) Do("modupdate", step);
  EXPECT_EQ(VersionOf("a"), "2");
  EXPECT_TRUE(starts());
  // A roll back swaps the installed version with the kept one, so the first goes from 2 to 1 and
  // the second from 1 back to 2. Neither may bring a question.
  for (const char* version : {"1", "2"}) {
    Do("modupdate", "rollback=a");
    Do("modupdate", "rollbackyes");
    EXPECT_EQ(VersionOf("a"), version);
    EXPECT_TRUE(starts()) << version;
  }
}

// The game uses the mod whatever the list says. A player who leaves it out is asked again before the next game.
TEST_F(ModUpdater, ChecksWhatThePlaythroughGoesOnWithThoughItIsOff) {
  for (const std::string id : {"a", "b"}) WriteClean("mods/" + id, id);
  // Found as "a" in spite of its case. "gone" has no folder and doesn't hold up the start.
  playthrough_mods_ = {"A", "gone"};
  Reload();
  const auto play = [&](const std::string& answer) {
    if (!answer.empty()) Do("modtools", answer);
    while (!updater_.ReadyToPlay()) Wait();
    // The mod stays off, so the question can't speak of switching it on.
    EXPECT_THAT(log_, Not(Contains(HasSubstr("before switching it on"))));
    EXPECT_THAT(ModsOn(), ElementsAre());
    return Checked();
  };
  EXPECT_THAT(play(""), ElementsAre("a"));
  EXPECT_THAT(play(""), ElementsAre());
  folder_.Write("mods/a/run.exe", std::string("MZ"));
  // "keep" settles one start only, so the same files are checked in three rounds. After "on" they
  // are known.
  for (const char* answer : {"keep", "keep", "on"}) EXPECT_THAT(play(answer), ElementsAre("a")) << answer;
  EXPECT_THAT(play(""), ElementsAre());

  // The playthrough needs the mod even if that is switched off while the player is asked about it. Another save goes on
  // without the mod.
  folder_.Write("mods/a/run.exe", std::string("ZM"));
  list_.Active().entries = {{"a", true}};
  EXPECT_FALSE(updater_.ReadyToPlay());
  list_.Active().entries = {{"a", false}};
  Wait();
  tools_.Poll();
  EXPECT_FALSE(updater_.ReadyToPlay());
  EXPECT_THAT(Checked(), ElementsAre("a"));
  // Now nothing needs the mod, neither the list nor the save. The poll must drop the open
  // question, or Play would wait for an answer about a mod that isn't used.
  playthrough_mods_ = {};
  tools_.Poll();
  EXPECT_TRUE(updater_.ReadyToPlay());
}

TEST_F(ModUpdater, BringsNoListBackThatIsGone) {
  WriteClean("mods/a", "a");
  folder_.Write("mods/a/run.exe", std::string("MZ"));
  const auto shared =
      folder_.Write("list.json", std::string(R"({"kind": "zorv-port-mod-list", "mods": [{"id": "a"}]})"));
  const std::function<void()> ways[] = {[&] { updater_.ReadyToPlay(); }, [&] { updater_.BeginTurnOn("a"); },
                                        [&] {
                                          Do("modlist", "import=" + shared.string());
                                          Do("modlist", "apply");
                                        }};
  for (const auto& way : ways) {
    list_.active = "other";
    // True just for the first way, since Play checks only mods in use. The other two start with
    // the mod off, to have something to switch on.
    list_.Active().entries = {{"a", &way == ways}};
    Reload();
    way();
    Wait();
    // Deletes all lists while the question is open. The answer "on" must not create "other" again
    // in order to set a tick in it.
    list_ = {};
    Do("modtools", "on");
    EXPECT_TRUE(list_.profiles.empty()) << &way - ways;
  }
}

// The player unticks a mod that Play is checking, and may tick it again. One answer serves both; without the second
// tick nobody is asked.
TEST_F(ModUpdater, LeavesTheTickAsThePlayerSetItWhilePlayChecksTheMod) {
  WriteClean("mods/a", "a");
  folder_.Write("mods/a/run.exe", std::string("MZ"));
  for (const bool ticks_again : {false, true}) {
    for (const std::string answer : {"on", "keep"}) {
      // Gives each of the four rounds its own contents, such as "MZon" or "MZkeep+", so that no
      // answer from an earlier round counts.
      folder_.Write("mods/a/run.exe", "MZ" + answer + (ticks_again ? "+" : ""));
      list_.Active().entries = {{"a", true}};
      Reload();
      ASSERT_FALSE(updater_.ReadyToPlay());
      list_.Active().entries = {{"a", false}};
      if (ticks_again) updater_.BeginTurnOn("a");
      Do("modtools", answer);
      EXPECT_THAT(Checked(), ElementsAre("a"));
      // One round of four ends with the mod on: ticked again and answered with "on". The answer
      // alone doesn't bring back a tick that the player took away.
      EXPECT_EQ(ModsOn().size(), ticks_again && answer == "on" ? 1U : 0U);
    }
  }
  folder_.Write("mods/a/run.exe", std::string("MZ"));
  list_.Active().entries = {{"a", true}};
  ASSERT_FALSE(updater_.ReadyToPlay());
  // Here the question is already open when the tick goes. It has to vanish with the next poll,
  // without an answer.
  Wait(); // for the question
  EXPECT_FALSE(updater_.ReadyToPlay());
  list_.Active().entries = {{"a", false}};
  tools_.Poll();
  EXPECT_TRUE(updater_.ReadyToPlay());
}

// The game's loader reads what lies behind links, too.
TEST_F(ModUpdater, ChecksAgainWhatIsNewBehindALink) {
  WriteClean("mods/a", "a");
  std::filesystem::create_directories(folder_ / "elsewhere/deeper");
  std::filesystem::create_directory_symlink(folder_ / "elsewhere", folder_ / "mods/a/objects");
  // Closes a circle: the mod leads to `elsewhere`, that to `mods`, and that to the mod again.
  // Whoever follows the links has to notice this to come to an end.
  std::filesystem::create_directory_symlink(folder_ / "mods", folder_ / "elsewhere/round");
  list_.Active().entries = {{"a", true}};
  Reload();
  for (const char* file : {"elsewhere/a.json", "elsewhere/deeper/a.json"}) {
    while (!updater_.ReadyToPlay()) Do("modtools", "on");
    folder_.Write(file, std::string("{}"));
    EXPECT_FALSE(updater_.ReadyToPlay()) << file;
  }
}

// A friend's list has four mods: the player has a newer version of the first, the second one's link is dead, the player
// doesn't want the third, and the last one comes. That was on before it was deleted.
TEST_F(ModUpdater, FetchesTheModsOfAListWhateverBecomesOfEach) {
  Write("mods/newer", "newer", R"(, "version": "3")");
  for (const char* id : {"newer", "unwanted", "last"}) Publish(id);
  list_.Active().entries = {{"last", true}};
  Reload();
  std::string mods;
  for (const std::string id : {"newer", "dead", "unwanted", "last"}) {
    mods +=
        (mods.empty() ? "" : ", ") + (R"({"id": ")" + id) + R"(", "version": "1", "updates": ")" + Address(id) + "\"}";
  }
  const auto list = folder_.Write("list.json", R"({"kind": "zorv-port-mod-list", "mods": [)" + mods + "]}");
  Do("modlist", "import=" + list.string());
  Do("modlist", "download");
  // "newer" and "dead" drop out without a question. This fetches "unwanted", "keep" declines it,
  // and the next "get" and "install" are for "last".
  Do("modupdate", "get");
  Do("modupdate", "keep");
  Do("modupdate", "get");
  Do("modupdate", "install");
  EXPECT_EQ(VersionOf("unwanted"), "none");
  EXPECT_EQ(VersionOf("last"), "2");
  // "last" was on before, but comes back as a new mod and so stays off.
  EXPECT_THAT(ModsOn(), ElementsAre());
  EXPECT_THAT(log_, testing::IsSupersetOf({HasSubstr("not from the list: N [ZORV] 3: you have the newest version."),
                                           HasSubstr("not from the list: dead: The update file from"),
                                           HasSubstr("not from the list: unwanted [ZORV]: Cancelled.")}));
  EXPECT_THAT(log_.back(), HasSubstr("The downloads from the list are finished."));

  // "Close" ends it all, and tells of all: a later install brings none of them back.
  Do("modlist", "download");
  Do("modupdate", "close");
  EXPECT_THAT(log_, Contains("modupdates: not from the list: unwanted: Cancelled."));
  log_.clear();
  // Makes an ordinary update possible. If anything were left of the closed list, this install
  // would go on with its other mods.
  Write("mods/newer", "newer", R"(, "version": "1")");
  Reload();
  for (const char* step : {"check", "yes", "get", "install"}) Do("modupdate", step);
  EXPECT_EQ(VersionOf("newer"), "2");
  EXPECT_THAT(log_, Not(Contains(HasSubstr("unwanted"))));
}

TEST_F(ModUpdater, LeavesTheDownloadsOfAnotherLauncherAlone) {
  Write("mods/a", "a", R"(, "version": "1")");
  Publish("a");
  Reload();
  for (const char* step : {"check", "yes", "get"}) Do("modupdate", step);
  Updater second(tools_);
  // Starts over the same state folder while a download lies there ready. Its start must not clear
  // that away, or the install below would find nothing.
  second.Init({.mods_folder = folder_ / "mods", .state_folder = folder_ / "state"});
  Do("modupdate", "install");
  EXPECT_EQ(VersionOf("a"), "2");
}

TEST_F(ModUpdater, ForgetsWhatWaitedForACancelledDownload) {
  Write("mods/a", "a", R"(, "version": "1")");
  Write("mods/patch", "patch",
        R"(, "version": "1", "requires": ["library"], "links": {"library": ")" + Address("library") + "\"}");
  for (const char* id : {"a", "library"}) Publish(id);
  Reload();
  Do("modneeds", "patch");
  Do("modneeds", "download");
  Do("modupdate", "get");
  EXPECT_TRUE(updater_.TurnsOn());
  // Declines the library, and with it goes the wish to turn on "patch", which can't run without
  // it.
  Do("modupdate", "keep");
  EXPECT_FALSE(updater_.TurnsOn());
}

// A player who just doesn't want the mod that is needed plays without both.
TEST_F(ModUpdater, GivesUpPlayWhenAModThatIsNeededCannotBeHad) {
  Write("mods/patch", "patch",
        R"(, "version": "1", "requires": ["library"], "links": {"library": ")" + Address("library") + "\"}");
  Reload();
  // Counts exactly one line: giving up twice for one failure would be wrong as well.
  const auto gives_up = [&](const std::vector<std::string>& steps) {
    log_.clear();
    Do("modneeds", "patch");
    Do("modneeds", "download");
    for (const std::string& step : steps) Do("modupdate", step);
    return std::ranges::count(log_, "play is given up") == 1;
  };
  EXPECT_TRUE(gives_up({"close"})) << "there is no such file";
  Publish("library");
  // Now the file is there and the player says no, before the download or after it. That is a
  // choice and no failure, so Play goes on.
  EXPECT_FALSE(gives_up({"close"}));
  EXPECT_FALSE(gives_up({"get", "keep"}));
  std::filesystem::create_directory_symlink(folder_ / "disk/library", folder_ / "mods/library");
  EXPECT_TRUE(gives_up({"get", "install"})) << "the disk isn't there";
  EXPECT_FALSE(updater_.TurnsOn());
  // Clears the cause of the last failure, so that only the damaged zip can be the reason for the
  // next.
  std::filesystem::remove(folder_ / "mods/library");
  for (const auto& file : std::filesystem::directory_iterator(folder_ / "server")) {
    // Cuts the zip to 100 bytes, while the update file still describes the whole one.
    if (file.path().extension() == ".zip") std::filesystem::resize_file(file.path(), 100);
  }
  EXPECT_TRUE(gives_up({"get"})) << "the download is damaged";
}

TEST_F(ModUpdater, ChecksForUpdatesOnceACancelledDownloadHasEnded) {
  Write("mods/a", "a", R"(, "version": "1")");
  Publish("a");
  Reload();
  for (const char* step : {"check", "yes"}) Do("modupdate", step);
  log_.clear();
  bool known = true;
  // Goes past `Do`, which would wait after each step. So "close" meets a running download, and
  // "check" comes before that has ended and must be held back, not lost. The earlier "yes" still
  // counts.
  for (const char* step : {"get", "close", "check"}) updater_.DoStep("modupdate", step, known);
  Wait();
  EXPECT_THAT(log_, Contains("modupdates: checking 1 mod(s) for updates (the player said yes)"));
}

TEST_F(ModUpdater, StopsAskingAServerThatIsSilent) {
  Write("mods/silent", "silent", R"(, "version": "1")");
  Reload();
  bool known = true;
  for (const char* step : {"check", "yes", "close"}) updater_.DoStep("modupdate", step, known);
  Wait();
  // Comes after `Wait`, which proves that the updater didn't need an answer from the server.
  // Without it the handler would never return.
  is_silent_ = false;
  EXPECT_THAT(log_.back(), HasSubstr("asking")); // and no result
}

TEST_F(ModUpdater, KeepsAScriptsAnswerUntilItsQuestionComes) {
  Write("mods/a", "a", R"(, "version": "1")");
  Publish("a");
  Reload();
  // Each answer waits for its own question: "yes" for the one that "check" brings, and "install"
  // for the download that "get" starts.
  for (const char* step : {"install", "skip", "yes", "check", "get"}) Do("modupdate", step);
  EXPECT_THAT(log_, Contains("modupdates: skip a 2"));
  EXPECT_EQ(VersionOf("a"), "2");
}

} // namespace
} // namespace launcher::modupd
