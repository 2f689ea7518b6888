// Lets scripts answer the mod updater's questions as a player would.
#include "base/text.h"
#include "launcher/mod_services/mod_updater.h"

#include <algorithm>

namespace launcher::modupd {
namespace {

using engine::modupdate::TrustVerdict;

// Takes "export=/a/file" apart. The word may be in any case.
bool HasValue(const std::string& argument, std::string_view word, std::string& value) {
  if (!base::AsciiLower(argument).starts_with(std::string(word) + "=")) return false;
  value = argument.substr(word.size() + 1);
  return true;
}

} // namespace

void Updater::DoStep(const std::string& name, const std::string& argument, bool& ok) {
  if (name == "modsort") {
    SortList(true);
  } else if (name == "modneeds") {
    DoNeedsStep(argument);
  } else if (name == "modlist") {
    ok = DoListStep(argument);
  } else {
    ok = name == "modupdate" && DoUpdateStep(argument);
  }
}

bool Updater::DoUpdateStep(const std::string& argument) {
  const std::string word = base::AsciiLower(argument);
  std::string id;
  if (HasValue(argument, "rollback", id)) {
    AskRollBack(id);
  } else if (word == "rollbackyes") {
    if (wanted_.contains(Question::kRollBack)) RollBack();
  } else if (word == "check") {
    RequestCheck(true);
  } else if (word == "yes" || word == "always" || word == "no") {
    AnswerCheck(word != "no", word == "always" || (word == "no" && choices_.always));
  } else if (word == "get") {
    const auto item = std::ranges::find_if(items_, &Item::CanBeDownloaded);
    if (item == items_.end()) return false;
    StartDownload(*item);
  } else if (word == "install") {
    if (wanted_.contains(Question::kInstall)) FinishInstall();
  } else if (word == "keep") {
    if (wanted_.contains(Question::kInstall)) download_->ConcernsSaves() ? KeepCurrent() : DropDownload();
  } else if (word == "skip") {
    const auto item = std::ranges::find_if(items_, &Item::CanBeSkipped);
    if (item != items_.end()) Skip(*item);
  } else if (word == "confirmkey") {
    for (Item& item : items_) {
      if (item.offer.trust.kind == TrustVerdict::different_key) ConfirmKey(item);
    }
  } else if (word == "close") {
    wanted_.erase(Question::kOffers);
  } else {
    return false;
  }
  return true;
}

void Updater::DoNeedsStep(const std::string& argument) {
  const std::string word = base::AsciiLower(argument);
  const bool is_answer = word == "yes" || word == "download" || word == "no";
  if (!is_answer) return BeginTurnOn(argument);
  if (!wanted_.contains(Question::kNeeds)) return;
  if (word == "no") {
    wanted_.erase(Question::kNeeds);
  } else if (word == "yes") {
    if (needs_.CanBeMet()) TurnOnNow(needs_.id, needs_.also_turn_on);
  } else {
    std::string why;
    const auto missing = std::ranges::find_if(
        needs_.missing, [&](const auto& need) { return engine::modupdate::UrlAllowed(need.link, why); });
    if (missing != needs_.missing.end()) FetchNeeded(*missing);
  }
}

bool Updater::DoListStep(const std::string& argument) {
  const std::string word = base::AsciiLower(argument);
  std::string path;
  if (HasValue(argument, "export", path)) {
    ExportList(path);
  } else if (HasValue(argument, "import", path)) {
    ImportList(path);
  } else if (word != "apply" && word != "download" && word != "close") {
    return false;
  } else if (!wanted_.contains(Question::kList)) {
    return true; // there is nothing to answer
  } else if (word == "apply") {
    ApplyList();
  } else if (word == "download") {
    DownloadList();
  } else {
    wanted_.erase(Question::kList);
  }
  return true;
}

} // namespace launcher::modupd
