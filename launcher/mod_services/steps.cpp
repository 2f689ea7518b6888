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
  UseScriptAnswers();
}

bool Updater::DoUpdateStep(const std::string& argument) {
  const std::string word = base::AsciiLower(argument);
  std::string id;
  if (HasValue(argument, "rollback", id)) {
    AskRollBack(id);
  } else if (word == "rollbackyes") {
    script_answers_[Question::kRollBack] = word;
  } else if (word == "check") {
    RequestCheck(true);
  } else if (word == "yes" || word == "always" || word == "no") {
    AnswerCheck(word != "no", word == "always" || (word == "no" && choices_.always));
  } else if (word == "get") {
    const auto item = std::ranges::find_if(items_, &Item::CanBeDownloaded);
    if (item == items_.end()) return false;
    StartDownload(*item);
  } else if (word == "install" || word == "keep") {
    script_answers_[Question::kInstall] = word;
  } else if (word == "skip") {
    script_skips_ = true;
  } else if (word == "confirmkey") {
    for (Item& item : items_) {
      if (item.offer.trust.kind == TrustVerdict::different_key) ConfirmKey(item);
    }
  } else if (word == "close") {
    script_answers_[Question::kOffers] = word;
  } else {
    return false;
  }
  return true;
}

void Updater::DoNeedsStep(const std::string& argument) {
  const std::string word = base::AsciiLower(argument);
  const bool is_answer = word == "yes" || word == "download" || word == "no";
  if (!is_answer) return BeginTurnOn(argument);
  script_answers_[Question::kNeeds] = word;
}

bool Updater::DoListStep(const std::string& argument) {
  const std::string word = base::AsciiLower(argument);
  std::string path;
  if (HasValue(argument, "export", path)) {
    ExportList(path);
  } else if (HasValue(argument, "import", path)) {
    ImportList(path);
  } else if (word == "apply" || word == "download" || word == "close") {
    script_answers_[Question::kList] = word;
  } else {
    return false;
  }
  return true;
}

void Updater::UseScriptAnswers() {
  if (script_skips_ && wanted_.contains(Question::kOffers) && !job_.Running()) {
    const auto item = std::ranges::find_if(items_, &Item::CanBeSkipped);
    script_skips_ = item == items_.end();
    if (!script_skips_) Skip(*item);
  }
  // An answer may bring up another question.
  for (;;) {
    const auto asked =
        std::ranges::find_if(script_answers_, [&](const auto& answer) { return wanted_.contains(answer.first); });
    if (asked == script_answers_.end()) return;
    const auto answer = script_answers_.extract(asked);
    Answer(answer.key(), answer.mapped());
  }
}

void Updater::Answer(Question question, const std::string& word) {
  if (word == "close" || word == "no") {
    Dismiss(question);
  } else if (question == Question::kNeeds) {
    AnswerNeeds(word);
  } else if (question == Question::kList) {
    word == "apply" ? ApplyList() : DownloadList();
  } else if (question == Question::kRollBack) {
    RollBack();
  } else if (word == "install") {
    FinishInstall();
  } else {
    download_->ConcernsSaves() ? KeepCurrent() : Dismiss(question);
  }
}

void Updater::AnswerNeeds(const std::string& word) {
  if (word == "yes") {
    if (needs_.CanBeMet()) TurnOnWithNeeds();
    return;
  }
  std::string why;
  const auto missing = std::ranges::find_if(
      needs_.missing, [&](const auto& need) { return engine::modupdate::UrlAllowed(need.link, why); });
  if (missing != needs_.missing.end()) FetchNeeded(*missing);
}

} // namespace launcher::modupd
