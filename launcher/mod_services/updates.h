// Looks for newer versions of mods, installs them, and brings the earlier ones back.
#pragma once

#include "engine/modupdate/install.h"
#include "launcher/mod_services/desk.h"
#include "launcher/sys/job.h"

namespace launcher::modupd {

using engine::modupdate::PreviousInfo;

// An update goes from `StartAsking` by way of `TakeOffers`, `StartDownload` and `TakeOutcome` to `FinishInstall`. The
// player says yes before the download and before the install. However it ends, `GoOn` tells whoever wanted the mod.
//
// All of it belongs to the UI thread; jobs get copies.
class Updates {
public:
  // The player's aim with what is asked for or downloaded. `GoOn` ends it.
  struct Errand {
    bool asked = false;   // by the player, who waits for what comes of it
    std::string name;     // of the mod that is fetched
    bool of_list = false; // whose window tells at the end what became of each mod
    // Continues a list, or turns the mod on that needs this one. `missed` says why it isn't installed, and is empty if
    // it is. `ends_list`: the player wants none of the others either.
    std::function<void(const std::string& missed, bool ends_list)> then;
  };

  // A mod as the last job saw it.
  struct Item {
    std::string id;
    std::string name;
    std::string version; // the installed one
    std::filesystem::path folder;
    std::string author_key;
    std::string updates; // the address that is asked
    bool is_new = false;
    engine::modupdate::Offer offer{};
    bool key_confirmed = false; // by the player, where the old key didn't announce the new one

    std::string Label() const;
    std::string WhyNothing() const; // there is to install; empty when there is something
    bool IsNews() const { return offer.error.empty() && offer.newer; }
    bool CanBeSkipped() const;
    bool CanBeDownloaded() const;
  };

  struct Download {
    Item item;
    engine::modupdate::Staged staged;
    engine::modupdate::Change change{};
    std::vector<engine::modupdate::Playthrough> playthroughs{};
    std::vector<std::string> remarks{}; // that the player accepts with the install

    bool ConcernsSaves() const;
  };

  explicit Updates(Desk& desk) : desk_(desk) {}

  void Init();
  void OnStart() {
    if (choices_.always) StartCheck();
  }
  bool Working() const { return job_.Running(); }
  void Poll();
  void EndWork() { job_.Drop(); }

  void RequestCheck();
  void Fetch(const std::string& id, const std::string& updates, Errand errand);
  bool FetchesNeeded() const { return errand_.then && !errand_.of_list; }
  bool Offers(const std::string& id, std::string& version, std::string* text) const;
  PreviousInfo Previous(const std::string& id) const { return engine::modupdate::Previous(Folders(), id); }
  void AskRollBack(const std::string& id);

  bool DoStep(const std::string& word);
  void Answer(const std::string& word); // of a script
  void Dismiss(Question question);

  void DrawCheck(const Ui& ui, Window& window);
  void DrawOffers(const Ui& ui, Window& window);
  void DrawInstall(const Ui& ui, Window& window);
  void DrawRefused(const Ui& ui, Window& window);
  void DrawRollBack(const Ui& ui, Window& window);

private:
  struct Outcome {
    std::vector<Item> items;
    std::optional<Download> download;
  };

  // A mod and the version that the player may want back.
  struct Return {
    std::string id;
    PreviousInfo kept;
    std::vector<engine::modupdate::Playthrough> playthroughs;
  };

  engine::modupdate::Folders Folders() const {
    return {desk_.mods_folder, desk_.state_folder, temp_folder_, desk_.to_trash};
  }
  void FindTempFolder();
  void SaveChoices() const;

  // Jobs (updates.cpp)
  void StartCheck();
  void StartAsking(std::vector<Item> items);
  void ShowProgress();
  void StartDownload(const Item& item);
  Download FetchDownload(const Item& item, const std::vector<SavePlace>& save_places, const std::string& disc,
                         engine::modupdate::Update update, const StopFlag& stop);
  void TakeOutcome(Outcome outcome);
  void TakeOffers();

  // Answers of the player (install.cpp)
  void AnswerCheck(bool yes, bool always);
  void Skip(Item item);
  void ConfirmKey(Item& item);
  void FinishInstall();
  void KeepCurrent();
  void DropDownload();
  void GoOn(const std::string& missed, bool ends_list = false);
  // The player learns why a mod that is to go on can't be had, before any game starts without it.
  void GiveUpPlay() const {
    if (FetchesNeeded()) desk_.give_up_play();
  }
  void RollBack();

  // Windows (update_windows.cpp)
  void DrawProgress(const Ui& ui, Window& window);
  void DrawOffer(const Ui& ui, Item& item);

  Desk& desk_;
  std::string temp_folder_ = "tmp";
  engine::modupdate::Choices choices_;
  std::vector<Item> items_;
  std::optional<Download> download_; // waits for the player's answer
  Errand errand_;
  bool check_next_ = false; // once the download that the player has given up has ended
  Return return_;
  bool downloading_ = false; // otherwise a running job asks for updates
  std::atomic<std::uint64_t> done_bytes_{0};
  std::uint64_t total_bytes_ = 0;
  Job<Outcome> job_; // the last member: its work uses the others
};

} // namespace launcher::modupd
