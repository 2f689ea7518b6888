// Plays random sequences of all that a player does with saves, with the game's own hooks, and looks after every step
// that nothing is lost. ZORV_RANDOM_PLAY_SECONDS=600 plays for that long, ZORV_RANDOM_PLAY_SEED=N begins with game N.
#include "base/environment.h"
#include "base/folders.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/launcher/game_info.h"
#include "games/zorv/launcher/tests/player_data.h"
#include "launcher/app.h"
#include "testkit/saves.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

namespace zorv {
namespace {

namespace fs = std::filesystem;
namespace backups = engine::memcard::backups;
namespace slots = engine::memcard::slots;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char* kCard = "USA/Card A";
constexpr std::size_t kMostSlots = 5;

// Saves are known by their trainers, of whom no two have the same name.
using Trainers = std::vector<std::string>;

struct OnDisk {
  std::string name;
  Trainers card;    // the game loads the first
  Trainers backups; // newest first

  bool operator==(const OnDisk&) const = default;
};
using Disk = std::map<fs::path, OnDisk>; // by card root, of both editions

class RandomPlay {
public:
  explicit RandomPlay(unsigned seed) : random_(seed) {
    PlayerData().Clear();
    ForgetActiveSave();
    Start();
  }
  ~RandomPlay() {
    app_.reset();
    unsetenv("ZORV_SAVE_NAME");
    UseTessivSaves(false);
  }

  void Step() {
    static constexpr std::pair<const char*, void (RandomPlay::*)()> kSteps[] = {
        {"save", &RandomPlay::GameSaves},        {"save often", &RandomPlay::GameSavesOften},
        {"put beside", &RandomPlay::PutBeside},  {"restore", &RandomPlay::Restore},
        {"restore", &RandomPlay::Restore},       {"restore", &RandomPlay::Restore},
        {"import", &RandomPlay::Import},         {"copy", &RandomPlay::Duplicate},
        {"delete", &RandomPlay::Delete},         {"export", &RandomPlay::Export},
        {"choose", &RandomPlay::Choose},         {"rename", &RandomPlay::Rename},
        {"other disc", &RandomPlay::ChangeDisc}, {"start again", &RandomPlay::Start}};
    const auto& [name, step] = kSteps[Below(std::size(kSteps))];
    SCOPED_TRACE(name);
    if (Below(2) == 0) app_->OpenSlotIs(AnySlot());
    if (app_->open_slot.empty()) app_->OpenSlotIs(slots::kMain.id);
    before_ = Read();
    subject_.clear();
    (this->*step)();
    CheckOthers();
    CheckReports();
  }

private:
  std::size_t Below(std::size_t count) { return random_() % count; }
  fs::path Folder() const { return SaveDataFolder(tessiv_); }
  fs::path OpenRoot() const { return slots::RootOf(Folder(), app_->open_slot); }
  std::string AnySlot() { return app_->slots.slots[Below(app_->slots.slots.size())].id; }

  // ---- The disk

  base::Bytes NewSave() {
    const std::string name = "T" + std::to_string(trainers_.size());
    testkit::MadeUpSave save;
    save.trainer.assign(name.begin(), name.end());
    save.edition = tessiv_ ? save::Edition::kTessiv : save::Edition::kZorv;
    base::Bytes gci = MakeGci(testkit::MakeSaveFile(save));
    trainers_[Digest(gci)] = name;
    return gci;
  }

  static std::size_t Digest(const base::Bytes& gci) {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(gci.data()), gci.size()});
  }

  std::string TrainerOf(const fs::path& file) const {
    base::Bytes gci;
    const auto known = engine::memcard::ReadWholeFile(file, gci) ? trainers_.find(Digest(gci)) : trainers_.end();
    return known != trainers_.end() ? known->second : "no save: " + file.string();
  }

  Trainers TrainersIn(const fs::path& folder) const {
    Trainers trainers;
    base::VisitFilesBelow(folder, [&](const fs::directory_entry& file) {
      trainers.push_back(TrainerOf(file));
      return true;
    });
    return trainers;
  }

  Trainers TrainersOnCard(const fs::path& root) const {
    Trainers trainers;
    for (const fs::directory_entry& file : base::ListFolder(root / kCard)) trainers.push_back(TrainerOf(file));
    return trainers;
  }

  Disk Read() const {
    Disk disk;
    for (const fs::path& folder : {SaveDataFolder(false), SaveDataFolder(true)}) {
      for (const slots::Slot& slot : slots::Load(folder).slots) {
        const fs::path root = slots::RootOf(folder, slot.id);
        OnDisk& found = disk[root] = {slot.name, TrainersOnCard(root), {}};
        for (const backups::Backup& backup : backups::List(backups::FolderFor(root))) {
          for (const backups::File& file : backup.files) found.backups.push_back(TrainerOf(backup.folder / file.name));
        }
      }
    }
    return disk;
  }

  // As a game that starts now finds it.
  static fs::path LoadedRoot() {
    ForgetActiveSave();
    return CardRoot();
  }

  // ---- The launcher

  void Settle() {
    for (; app_->background.check.Running() || app_->background.work.Running(); std::this_thread::yield()) {
      app_->TakeWorkerEnd();
    }
  }

  void PutDiscIn() {
    app_->SelectDisc(tessiv_ ? "tessiv.iso" : "plain.iso");
    Settle();
  }

  void Start() {
    const std::string named = app_ && Below(3) > 0 ? app_->slots.Find(AnySlot())->name : "";
    app_.reset();
    setenv("ZORV_SAVE_NAME", named.c_str(), 1); // --save
    UseTessivSaves(false);
    ForgetActiveSave();
    info_ = DescribeGame({}, {});
    info_.saves.save_bin_folder = outside_ / "bin";
    info_.check_disc = [](const std::string& disc, const auto&) {
      return launcher::DiscVerdict{.type = launcher::DiscVerdict::kNotCompared,
                                   .edition = disc == "tessiv.iso" ? "Tessiv" : ""};
    };
    info_.read_disc_pictures = nullptr;
    info_.render_pictures = nullptr;
    info_.prepare_shaders = nullptr;
    app_.emplace(info_);
    app_->LoadSettings();
    app_->LookAtSlots(true);
    PutDiscIn();
  }

  // ---- The steps

  // By a clock that jumps by up to forty years either way. The game may name its file otherwise than an import does.
  void GameSaves() {
    constexpr std::int64_t kYear = 365 * 24 * 3600;
    subject_ = LoadedRoot();
    const std::int64_t now = std::time(nullptr) + (static_cast<std::int64_t>(Below(81)) - 40) * kYear;
    const std::vector<fs::directory_entry> card = base::ListFolder(subject_ / kCard);
    std::string name = Below(2) == 0 ? "alex.gci" : "01-GQVE-VorlingZORV.gci";
    if (!card.empty()) {
      const fs::path loaded = card[0];
      base::Bytes gci;
      std::string error;
      ASSERT_TRUE(engine::memcard::ReadWholeFile(loaded, gci));
      backups::Add(backups::FolderFor(subject_), "Card A", loaded.filename(), gci, now, backups::kKept, &error);
      ASSERT_EQ(error, "");
      fs::remove(loaded);
      if (card.size() > 1) name = loaded.filename();
    }
    PlayerData().Write(subject_ / kCard / name, NewSave());
    app_->LookAtSlots(true);
    app_->RereadSave();
  }

  void GameSavesOften() {
    for (std::size_t times = Below(backups::kKept + 2); times > 0; --times) GameSaves();
  }

  // Another save, by hand. The game then loads this one or the one before.
  void PutBeside() {
    subject_ = OpenRoot();
    const std::string name = (Below(2) == 0 ? "00 " : "zoe ") + std::to_string(trainers_.size()) + ".gci";
    PlayerData().Write(subject_ / kCard / name, NewSave());
    app_->LookAtSlots(true);
    app_->RereadSave();
  }

  void Restore() {
    subject_ = OpenRoot();
    app_->LookAtBackups(true);
    const OnDisk& before = before_[subject_];
    ASSERT_EQ(app_->backups.size(), before.backups.size());
    if (before.backups.empty()) return;
    const std::size_t i = Below(before.backups.size());
    app_->backup_choice = launcher::App::BackupKey(app_->backups[i], app_->backups[i].files[0]);
    app_->RestoreBackup();
    ASSERT_TRUE(app_->backup_message_ok) << app_->backup_message;
    const OnDisk after = Read()[subject_];
    Trainers card = before.card, kept = before.backups;
    if (card.empty()) card.emplace_back();
    if (!before.card.empty()) kept.push_back(card[0]);
    card[0] = before.backups[i];
    EXPECT_EQ(after.card, card);
    EXPECT_EQ(std::set(after.backups.begin(), after.backups.end()), std::set(kept.begin(), kept.end()));
  }

  void Import() {
    if (app_->slots.slots.size() >= kMostSlots) return Delete();
    const fs::path file = outside_.Write("import.gci", NewSave());
    ASSERT_TRUE(app_->ImportPick(file)) << app_->import_error;
    if (Below(4) == 0) {
      ChangeDisc();
      EXPECT_FALSE(app_->ImportConfirm(-1));
      return;
    }
    ASSERT_TRUE(app_->ImportConfirm(tessiv_ ? 1 : 0)) << app_->slot_message;
    subject_ = LoadedRoot();
    EXPECT_FALSE(before_.contains(subject_));
    EXPECT_THAT(Read()[subject_].card, ElementsAre(TrainerOf(file)));
  }

  void Duplicate() {
    if (app_->slots.slots.size() >= kMostSlots) return Delete();
    const fs::path source = OpenRoot(), loaded = LoadedRoot();
    ASSERT_TRUE(app_->DuplicateSlot()) << app_->slot_message;
    subject_ = slots::RootOf(Folder(), app_->slots.slots.back().id);
    EXPECT_FALSE(before_.contains(subject_));
    EXPECT_EQ(Read()[subject_].card, before_[source].card);
    const bool is_named = NamedSlot(Folder()) == app_->slots.slots.back().id; // by a --save that fitted no save so far
    EXPECT_EQ(LoadedRoot(), is_named ? subject_ : loaded);
  }

  void Delete() {
    subject_ = OpenRoot();
    fs::remove_all(outside_ / "bin");
    ASSERT_TRUE(app_->DeleteSlot()) << app_->slot_message;
    Trainers all = before_[subject_].backups;
    all.insert(all.end(), before_[subject_].card.begin(), before_[subject_].card.end());
    EXPECT_THAT(TrainersIn(outside_ / "bin"), testing::UnorderedElementsAreArray(all));
    EXPECT_THAT(Read()[subject_].card, IsEmpty());
  }

  void Export() {
    const bool onto_a_save = Below(2) == 0;
    const fs::path other = std::next(before_.begin(), static_cast<int>(Below(before_.size())))->first;
    const fs::path target = onto_a_save ? other / kCard / "alex.gci" : outside_ / "export.gci";
    const Trainers& card = before_[OpenRoot()].card;
    ASSERT_EQ(app_->ExportSlot(app_->open_slot, target), !onto_a_save && !card.empty()) << app_->slot_message;
    if (!app_->slot_message_ok) return;
    EXPECT_EQ(card[0], TrainerOf(target));
  }

  void Choose() {
    const std::string id = AnySlot();
    ASSERT_TRUE(app_->ChooseSlot(id)) << app_->slot_message;
    EXPECT_EQ(LoadedRoot(), slots::RootOf(Folder(), id));
  }

  void Rename() {
    subject_ = OpenRoot();
    const fs::path loaded = LoadedRoot();
    ASSERT_TRUE(app_->RenameSlot("Name " + std::to_string(random_()))) << app_->slot_message;
    EXPECT_EQ(Read()[subject_].card, before_[subject_].card);
    EXPECT_EQ(LoadedRoot(), loaded);
  }

  void ChangeDisc() {
    tessiv_ = !tessiv_;
    PutDiscIn();
  }

  // ---- After every step

  void CheckOthers() {
    Disk before = before_, after = Read();
    before.erase(subject_);
    after.erase(subject_);
    EXPECT_TRUE(before == after) << "a slot has changed that the step wasn't about";
  }

  void CheckReports() {
    Settle();
    ASSERT_EQ(app_->SavesFolder(), Folder());
    const auto shown = [&](const std::string& id) {
      const Trainers card = TrainersOnCard(slots::RootOf(Folder(), id));
      return card.empty() ? "empty" : card[0] + " (boy)";
    };
    const std::vector<slots::Slot> listed = slots::Load(Folder()).slots;
    ASSERT_EQ(app_->slot_rows.size(), listed.size());
    for (std::size_t i = 0; i < listed.size(); ++i) EXPECT_EQ(app_->slot_rows[i].trainer, shown(listed[i].id));
    if (app_->OpenSlot() != nullptr) {
      launcher::SaveSummary summary;
      while (!app_->OpenSummary(summary) || app_->summary_job.Running()) std::this_thread::yield();
      const auto trainer = std::ranges::find(summary.facts, "Trainer", &launcher::Labelled::first);
      EXPECT_EQ(trainer != summary.facts.end() ? trainer->second : "empty", shown(app_->open_slot));
    }
    EXPECT_EQ(slots::RootOf(Folder(), app_->slots.Active().id), LoadedRoot());
  }

  std::mt19937 random_;
  testkit::ScratchFolder outside_;
  std::map<std::size_t, std::string> trainers_; // by the digest of their saves
  bool tessiv_ = false;
  Disk before_;
  fs::path subject_; // the one card root that the step may change
  launcher::GameInfo info_;
  std::optional<launcher::App> app_;
};

TEST(RandomPlay, LosesNoSave) {
  constexpr int kGames = 2, kSteps = 60;
  const auto number = [](const char* variable) { return std::atoi(base::Environment(variable).c_str()); };
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(number("ZORV_RANDOM_PLAY_SECONDS"));
  int games = 0;
  for (; (games < kGames || std::chrono::steady_clock::now() < end) && !HasFailure(); ++games) {
    const int seed = number("ZORV_RANDOM_PLAY_SEED") + games;
    SCOPED_TRACE("game " + std::to_string(seed));
    RandomPlay play(static_cast<unsigned>(seed));
    for (int step = 0; step < kSteps && !HasFailure(); ++step) play.Step();
  }
  std::printf("%d games of %d steps\n", games, kSteps);
  PlayerData().Clear();
}

} // namespace
} // namespace zorv
