/*
 * Runs the mod tools over real mod folders in a scratch directory, with lambdas in place of the
 * launcher's callbacks. A test asks for something through `BeforeOn`, `StartCheck` or `DoStep`,
 * lets `Wait` poll until the background work has ended, and then looks at the ids in `turned_on_`,
 * at the log or at the files. Answers to questions go in by `DoStep` too, as a script would give
 * them. What was checked is kept in `checked.txt`, so a second `Tools` object over the same file
 * stands for the next start of the launcher.
 */
#include "launcher/mod_services/mod_tools.h"

#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <thread>

namespace launcher::modtools {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// Mods "a" and "b" have full manifests and one text each. "bad" has a short manifest and a program
// file, so its check ends in a question.
class ModTools : public testing::Test {
protected:
  ModTools() {
    for (const char* id : {"a", "b"}) {
      folder_.Write(std::string("mods/") + id + "/mod.json",
                    std::string(R"({"id": ")") + id +
                        R"(", "name": "N", "author": "A", "description": "D", "version": "1", "game": "zorv"})");
      folder_.Write(std::string("mods/") + id + "/data/a.json", std::string("{\"text\": {\"#1\": \"Hi\"}}"));
    }
    folder_.Write("mods/bad/mod.json", std::string(R"({"id": "bad", "game": "zorv"})"));
    folder_.Write("mods/bad/run.exe", std::string("MZ"));
    std::vector<engine::mods::Message> messages;
    mods_ = engine::mods::FindMods(folder_ / "mods", messages);

    // The rules and mods are handed over by address: a test can still add a rule after `Init`, and
    // the next check runs it.
    host_ = {.mods_folder = folder_ / "mods", .rules = &rules_, .mods = &mods_};
    host_.disc_path = [this] { return disc_; };
    host_.open_disc = [](const std::string&, engine::mods::LoadOptions& out, std::string&) {
      out.disc.game = "GQVE01";
      out.build_catalog = [](const auto&, auto&, auto&) { return true; };
      return true;
    };
    host_.close_disc = [] {};
    host_.save_refusal = [](const std::filesystem::path&) { return engine::i18n::Text(); };
    host_.aside = [](const engine::i18n::Text&) {};
    host_.log = [this](const std::string& line) { log_.push_back(line); };
    host_.work_folder = folder_ / "work";
    host_.checked_file = folder_ / "checked.txt";
    tools_.Init(host_);
  }

  // Leaves a trace only if the callback says yes. Both a refusal and an open question show as a
  // missing id. The id is captured by value because the callback may run long after this returns.
  void SwitchOn(const std::string& id) {
    tools_.BeforeOn(id, [this, id](bool may_go_on) {
      if (may_go_on) turned_on_.push_back(id);
    });
  }

  void Do(const std::string& name, const std::string& argument) {
    bool known = true;
    tools_.DoStep(name, argument, known);
    EXPECT_TRUE(known) << name << ":" << argument;
  }

  // `Poll` hands results over on this thread, so callbacks run in here. An open question doesn't
  // count as pending: this returns and leaves it for the test to answer.
  void Wait() {
    while (tools_.WaitPending()) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      tools_.Poll();
    }
  }

  testkit::ScratchFolder folder_;
  engine::modcheck::GameRules rules_;
  std::string disc_;
  std::vector<engine::mods::ModFolder> mods_;
  std::vector<std::string> turned_on_;
  std::vector<std::string> log_;
  ModHost host_;
  // Declared last and so destroyed first, while the strings and vectors that the callbacks use
  // still exist.
  Tools tools_;
};

// Requests queue up behind the result of the check that was asked for. Closing that lets "a"
// through, "bad" then stops at its question, and "b" comes after the answer "keep", which leaves
// "bad" out.
TEST_F(ModTools, SwitchNoModOnUnchecked) {
  tools_.StartCheck("a");
  for (const char* id : {"a", "bad", "b"}) SwitchOn(id);
  EXPECT_THAT(turned_on_, ElementsAre());
  Wait();
  Do("modcheck", "close"); // the result that was asked for first
  Wait();
  EXPECT_THAT(turned_on_, ElementsAre("a"));
  Do("modtools", "keep");
  Wait();
  EXPECT_THAT(turned_on_, ElementsAre("a", "b"));
  // No `Wait` follows: for a known mod the callback runs inside `BeforeOn`.
  SwitchOn("b"); // it is known now
  EXPECT_THAT(turned_on_, ElementsAre("a", "b", "b"));
}

TEST_F(ModTools, KnowAModByItsFiles) {
  const engine::mods::ModFolder& mod = *FindById(mods_, "a");
  EXPECT_FALSE(tools_.WasChecked(mod));
  SwitchOn("a");
  Wait();
  Tools next; // after the launcher's end
  // Gets no rules and no callbacks, so what it knows can come only from the file that the first
  // object wrote.
  next.Init({.mods = &mods_, .checked_file = folder_ / "checked.txt"});
  EXPECT_TRUE(next.WasChecked(mod));

  // A packed mod can bring a file of the same length and time.
  const std::filesystem::path file = mod.folder / "data/a.json";
  // "Hi" becomes "Ho" and the old time is put back. Size and time are then equal, and only the
  // contents can tell the files apart.
  const auto time = last_write_time(file);
  folder_.Write("mods/a/data/a.json", std::string("{\"text\": {\"#1\": \"Ho\"}}"));
  last_write_time(file, time);
  EXPECT_FALSE(next.WasChecked(mod));
  SwitchOn("a"); // the same version, but other files
  EXPECT_THAT(turned_on_, ElementsAre("a"));
  Wait();
  EXPECT_THAT(turned_on_, ElementsAre("a", "a"));
}

TEST_F(ModTools, AskOnceAboutRemarks) {
  const std::filesystem::path mod = folder_ / "mods/a";
  // Each call is one start of the launcher: a new object that shares just the files with the one
  // before. An answer is given before the check has ended and is kept for the question.
  const auto goes_on_after_a_start = [&](const char* disc, const char* answer = "") {
    disc_ = disc;
    Tools next;
    next.Init(host_);
    bool goes_on = false, known = true;
    next.BeforeOn("a", [&](bool may_be_used) { goes_on = may_be_used; });
    if (*answer != 0) next.DoStep("modtools", answer, known);
    while (next.WaitPending()) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      next.Poll();
    }
    return goes_on;
  };
  // The first start stops at the question, the second is answered with "on", and the ten after
  // that must pass unasked. Even rounds have the disc and odd ones don't, so a start that sees
  // fewer remarks must not lose the consent.
  const auto ask_once = [&](const char* disc) {
    EXPECT_FALSE(goes_on_after_a_start(disc));
    EXPECT_TRUE(goes_on_after_a_start(disc, "on"));
    for (int i = 0; i < 10; ++i) {
      EXPECT_TRUE(goes_on_after_a_start(i % 2 == 0 ? disc : "")) << i;
      const std::filesystem::path moved = folder_ / "moved";
      rename(mod, moved); // as when it goes to another disk and back
      // The copy has the same contents but new files with new times, which must not count as a
      // change.
      copy(moved, mod, std::filesystem::copy_options::recursive);
      remove_all(moved);
      // Adds a file in each round: what lies in `.git` isn't part of what the player agreed to.
      folder_.Write("mods/a/.git/" + std::to_string(i), std::string());
    }
  };
  for (const char* file : {"mods/a/data/a.json", "mods/b/data/a.json"}) folder_.Write(file, std::string("{}"));
  // The address isn't https, and the game's loader wants another order.
  for (const std::string more : {R"(, "updates": "http://x/a")", ""}) {
    folder_.Write("mods/a/mod.json", R"({"id": "a", "game": "zorv", "only_with": "b", "before": "b")" + more + "}");
    // With the http address there is a remark even without a disc. The disc then adds another, so
    // the consent just given isn't enough and the next `ask_once` begins with a stop again.
    if (!more.empty()) ask_once("");
    ask_once("disc"); // which brings the loader's remark
  }
}

TEST_F(ModTools, PassNoModWhoseCheckThrows) {
  // An exception in a check must end as a message and never as a yes to the callback.
  rules_.extras.push_back({.run = [](const auto&, auto&) { throw std::bad_alloc(); }});
  SwitchOn("a");
  Wait();
  EXPECT_THAT(log_, Contains("modtools: done: a: The launcher couldn't finish this (std::bad_alloc)."));
  EXPECT_THAT(turned_on_, ElementsAre());
}

TEST_F(ModTools, ReplaceAZipOnlyWithAWholeOne) {
  const std::filesystem::path zip = folder_.Write("out/a.zip", std::string("old"));
  // A folder with something in it takes the name of the temporary file, so packing fails before
  // the old zip is touched.
  std::filesystem::create_directories(folder_ / "out/a.zip.part/x");
  Do("modpack", "a=" + zip.string());
  Wait();
  EXPECT_THAT(log_, Contains(HasSubstr("not packed")));
  EXPECT_EQ(folder_.Files()["out/a.zip"], "old");
  std::filesystem::remove_all(folder_ / "out/a.zip.part");
  Do("modpack", "a=" + zip.string());
  Wait();
  EXPECT_THAT(folder_.Files()["out/a.zip"], testing::StartsWith("PK"));
  // The work folder has to be gone after a success as well, or each packing would leave a copy of
  // the mod.
  EXPECT_FALSE(std::filesystem::exists(folder_ / "work/pack_a"));
}

TEST_F(ModTools, KeepAScriptsAnswerUntilItsWindowIsOpen) {
  // The answer comes while the check is still running, before there is a question to take it.
  SwitchOn("bad");
  Do("modtools", "on");
  Wait();
  EXPECT_THAT(turned_on_, ElementsAre("bad"));
}

} // namespace
} // namespace launcher::modtools
