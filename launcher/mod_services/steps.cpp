// Lets scripts answer the mod updater's questions as a player would.
#include "base/text.h"
#include "launcher/mod_services/mod_updater.h"

#include <algorithm>

namespace launcher::modupd {
namespace {

using AnswerStep = std::pair<std::string_view, Question>;

// Each entry joins a step's name and its word. The words must be in lower case, as `DoStep`
// compares them with a lowered argument.
constexpr AnswerStep kAnswers[] = {
    {"modupdate:install", Question::kInstall},
    {"modupdate:keep", Question::kInstall},
    {"modupdate:close", Question::kOffers},
    {"modupdate:skip", Question::kOffers},
    {"modupdate:rollbackyes", Question::kRollBack},
    {"modneeds:yes", Question::kNeeds},
    {"modneeds:download", Question::kNeeds},
    {"modneeds:no", Question::kNeeds},
    {"modlist:apply", Question::kList},
    {"modlist:download", Question::kList},
    {"modlist:close", Question::kList},
};

// Takes "export=/a/file" apart. The word may be in any case.
bool HasValue(const std::string& argument, std::string_view word, std::string& value) {
  // Compares in lower case but cuts the value from the argument itself, so a path keeps its case:
  // "Export=/A/File" with the word "export" gives substr(7), which is "/A/File". `word` itself
  // must be in lower case.
  if (!base::AsciiLower(argument).starts_with(std::string(word) + "=")) return false;
  value = argument.substr(word.size() + 1);
  return true;
}

} // namespace

void Updater::DoStep(const std::string& name, const std::string& argument, bool& ok) {
  const std::string word = base::AsciiLower(argument);
  // Looked up first, so "modneeds" with "yes" is an answer and not the id of a mod to turn on.
  const auto* const answer = std::ranges::find(kAnswers, name + ":" + word, &AnswerStep::first);
  std::string value;
  if (answer != std::end(kAnswers)) {
    // One answer is kept for each question; a later one replaces it. It may come before its
    // question, and then waits for a `Poll` that finds the question there.
    script_answers_[answer->second] = word;
  } else if (name == "modsort") {
    SortList();
  } else if (name == "modneeds") {
    BeginTurnOn(argument);
  } else if (name == "modlist" && HasValue(argument, "export", value)) {
    lists_.Export(value);
  } else if (name == "modlist" && HasValue(argument, "import", value)) {
    lists_.Import(value);
  } else if (name == "modupdate" && HasValue(argument, "rollback", value)) {
    AskRollBack(value);
  } else {
    // The other branches leave `ok` as the caller set it.
    ok = name == "modupdate" && updates_.DoStep(word);
  }
  UseScriptAnswers();
}

void Updater::UseScriptAnswers() {
  const auto is_asked = [this](const auto& answer) {
    const bool waits = answer.second == "skip" && updates_.Working(); // until there is something to skip
    return desk_.questions.contains(answer.first) && !waits;
  };
  // An answer may bring up another question.
  for (;;) {
    const auto asked = std::ranges::find_if(script_answers_, is_asked);
    if (asked == script_answers_.end()) return;
    // Taken out of the map before it is acted on, so it is used once only and `word` stays valid
    // whatever the action does. Each round removes an entry and none of the actions adds one,
    // which ends the loop.
    const auto answer = script_answers_.extract(asked);
    const std::string& word = answer.mapped();
    if (word == "close" || word == "no") {
      updates_.Dismiss(answer.key());
    } else if (answer.key() == Question::kNeeds) {
      switch_.Answer(word);
    } else if (answer.key() == Question::kList) {
      word == "apply" ? lists_.Apply() : lists_.Download();
    } else {
      updates_.Answer(word);
    }
  }
}

bool Updates::DoStep(const std::string& word) {
  if (word == "check") {
    RequestCheck();
  } else if (word == "yes" || word == "always" || word == "no") {
    // "always" passes true and true, "yes" true and false; "no" passes false and leaves the
    // standing choice as it was.
    AnswerCheck(word != "no", word == "always" || (word == "no" && choices_.always));
  } else if (word == "get") {
    // Takes the first item that can be downloaded. Without one the step fails, so the script
    // learns that nothing was started.
    const auto item = std::ranges::find_if(items_, &Item::CanBeDownloaded);
    if (item == items_.end()) return false;
    StartDownload(*item);
  } else if (word == "confirmkey") {
    for (Item& item : items_) {
      if (item.offer.trust.kind == engine::modupdate::TrustVerdict::different_key) ConfirmKey(item);
    }
  } else {
    return false;
  }
  return true;
}

void Updates::Answer(const std::string& word) {
  if (word == "rollbackyes") {
    RollBack();
  } else if (word == "install") {
    FinishInstall();
  } else if (word == "skip") {
    const auto item = std::ranges::find_if(items_, &Item::CanBeSkipped);
    if (item != items_.end()) Skip(*item);
  } else {
    // Follows the window's buttons: keeping the version is offered only when saves are concerned,
    // and otherwise the way out is to cancel.
    download_->ConcernsSaves() ? KeepCurrent() : Dismiss(Question::kInstall);
  }
}

void ModSwitch::Answer(const std::string& word) {
  if (word == "yes") {
    if (needs_.CanBeMet()) TurnOnWithNeeds();
    return;
  }
  std::string why;
  // Fetches just the first missing mod whose link is allowed.
  const auto missing = std::ranges::find_if(
      needs_.missing, [&](const auto& need) { return engine::modupdate::UrlAllowed(need.link, why); });
  if (missing != needs_.missing.end()) Fetch(*missing);
}

} // namespace launcher::modupd
