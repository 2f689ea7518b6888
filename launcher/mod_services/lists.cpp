// Mod lists that players share: saves the active one, and fetches and orders mods after somebody else's.
#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/mod_services/mod_updater.h"

#include <algorithm>

namespace launcher::modupd {

using base::Fmt;
using engine::i18n::Text;
using engine::i18n::Tr;
using engine::modupdate::ImportPlan;
using engine::modupdate::ImportRow;

namespace {

constexpr std::uint64_t kMostListBytes = std::uint64_t{16} << 20; // what can be a list is far shorter

// A file with some content that is no mod list, such as a save.
bool HoldsSomethingElse(const std::string& path) {
  std::error_code error;
  const std::optional<std::string> text = base::ReadTextFile(path, kMostListBytes, error);
  if (!text) return base::IsFile(path);
  engine::modupdate::SharedList unused;
  std::string why;
  return !text->empty() && !engine::modupdate::ParseList(*text, unused, why);
}

} // namespace

void Updater::StartExport() {
  host_.choose_file("mod_list.json", true, [this](const std::string& path) { ExportList(path); });
}

void Updater::StartImport() {
  host_.choose_file("", false, [this](const std::string& path) { ImportList(path); });
}

void Updater::ExportList(const std::string& path) {
  if (const engine::i18n::Text refusal = host_.save_refusal(path); !refusal.empty()) return host_.failure(refusal);
  if (HoldsSomethingElse(path)) {
    return host_.failure(Text("%s isn't a mod list, so it wasn't replaced: choose another name.", path));
  }
  engine::mods::ModList& list = *host_.mod_list;
  const std::string text = engine::modupdate::ExportList(list.Active(), *host_.mods, list.active, host_.target());
  if (base::ReplaceFile(path, text)) {
    return host_.failure(Text("The list couldn't be saved to %s.", path));
  }
  host_.notice(Text("The mod list was saved to %s.", path));
  Log("exported the list to " + path);
}

void Updater::ImportList(const std::string& path) {
  std::error_code error;
  const std::string text = base::ReadTextFile(path, kMostListBytes, error).value_or("");
  engine::modupdate::SharedList list;
  std::string why;
  if (!engine::modupdate::ParseList(text, list, why)) {
    return host_.failure(Text("That file can't be used as a mod list: %s.", why));
  }
  shared_list_ = std::move(list);
  import_missed_.clear();
  RePlan();
  wanted_.insert(Question::kList);
  Log("read a mod list with " + std::to_string(import_plan_.rows.size()) + " mod(s)");
}

void Updater::RePlan() { import_plan_ = engine::modupdate::PlanImport(shared_list_, *host_.mods, host_.target()); }

void Updater::ApplyList() {
  wanted_.erase(Question::kList);
  RePlan(); // against the mods that are there now
  CheckListed(std::make_shared<ImportPlan>(import_plan_), host_.mod_list->active, 0);
}

void Updater::CheckListed(const std::shared_ptr<ImportPlan>& plan, const std::string& profile, std::size_t next) {
  if (next == plan->rows.size()) return ApplyChecked(*plan, profile);
  const ImportRow& row = plan->rows[next];
  if (IsOn(row.mod.id, profile) || row.state == ImportRow::missing) return CheckListed(plan, profile, next + 1);
  tools_.BeforeOn(row.mod.id, [this, plan, profile, next](bool may_go_on) {
    plan->rows[next].mod.on = may_go_on;
    CheckListed(plan, profile, next + 1);
  });
}

void Updater::ApplyChecked(const ImportPlan& plan, const std::string& profile) {
  if (host_.mod_list->Find(profile) == nullptr) return; // removed since
  const std::size_t missing = engine::modupdate::ApplyImport(host_.mod_list->Named(profile), plan).size();
  host_.save_mod_list();
  const int count = static_cast<int>(missing);
  host_.notice(count == 0 ? Text("The list was applied.")
                          : Text("The list was applied; %d mod(s) from it are missing.", count));
  Log("applied a shared list (" + std::to_string(count) + " missing)");
}

std::deque<ImportRow> Updater::DownloadableRows() const {
  std::deque<ImportRow> rows;
  for (const ImportRow& row : import_plan_.rows) {
    if (row.state != ImportRow::present && !row.link.empty()) rows.push_back(row);
  }
  return rows;
}

void Updater::DownloadList() {
  std::deque<ImportRow> rows = DownloadableRows();
  if (rows.empty()) return;
  wanted_.erase(Question::kList);
  errand_ = {.asked = true, .from_list = true, .rows = std::move(rows)};
  FetchNextOfList();
}

void Updater::FetchNextOfList() {
  if (!errand_.rows.empty()) {
    const ImportRow row = errand_.rows.front();
    errand_.rows.pop_front();
    return StartFetchNew(row.mod.id, row.link);
  }
  TellOfList();
}

// The player wants neither the mod that is fetched nor those after it.
void Updater::EndList() {
  std::vector<std::string> names = {errand_.name};
  for (const ImportRow& row : errand_.rows) names.push_back(row.mod.name.empty() ? row.mod.id : row.mod.name);
  for (const std::string& name : names) {
    errand_.missed.push_back(Fmt(Tr("%s: %s"), name.c_str(), Tr("Cancelled.")));
  }
  TellOfList();
}

// What came of the downloads.
void Updater::TellOfList() {
  import_missed_ = std::exchange(errand_, {}).missed;
  RePlan();
  for (const std::string& missed : import_missed_) Log("not from the list: " + missed);
  host_.notice(
      Text("The downloads from the list are finished. Look at the list again and apply it when you are ready."));
  wanted_.insert(Question::kList);
}

} // namespace launcher::modupd
